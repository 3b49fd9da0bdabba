#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/chainrules.h"
#include "mempool/txmempool.h"
#include "paymentrequest.pb.h"
#include "qt/models/addresstablemodel.h"
#include "qt/models/walletmodeltransaction.h"
#include "storage/indexrecords.h"
#include "support/sporks.h"
#include "wallet/fees.h"
#include "walletmodel_fixture.h"

#include <future>

namespace
{
using W = WalletModel;
using Recipients = QList<SendCoinsRecipient>;

class Sending : public WalletModelTest
{
protected:
    Sending()
    {
        // A box must not open under a lock.
        QObject::connect(model.get(), &W::message, [this] {
            EXPECT_TRUE(std::async(std::launch::async, [this] {
                            TRY_LOCK(cs_main, chainLock);
                            TRY_LOCK(wallet->cs_wallet, walletLock);
                            return chainLock && walletLock;
                        }).get());
        });
    }

    static SendCoinsRecipient To(unsigned char who, CAmount amount, bool subtractFee = false)
    {
        SendCoinsRecipient recipient;
        recipient.address = Stranger(who);
        recipient.amount = amount;
        recipient.fSubtractFee = subtractFee;
        return recipient;
    }
    static SendCoinsRecipient UnitsTo(unsigned char who, const QString& amount, int months = 0,
                                      const QString& remarks = {})
    {
        SendCoinsRecipient recipient = To(who, 0);
        recipient.assetAmount = amount;
        recipient.nLockedMonths = months;
        recipient.remarks = remarks;
        return recipient;
    }
    // All its outputs pay the same stranger.
    static SendCoinsRecipient Request(const std::vector<uint64_t>& amounts, int64_t expires = 0)
    {
        payments::PaymentDetails details;
        details.set_time(0);
        if (expires != 0) details.set_expires(expires);
        const CScript script = StrangersScript(7);
        for (const uint64_t amount : amounts) {
            payments::Output* const output = details.add_outputs();
            output->set_amount(amount);
            output->set_script(std::string(script.begin(), script.end()));
        }
        payments::PaymentRequest message;
        message.set_serialized_payment_details(details.SerializeAsString());
        SendCoinsRecipient recipient;
        recipient.paymentRequest.parse(QByteArray::fromStdString(message.SerializeAsString()));
        return recipient;
    }

    W::SendStatus Prepare(const Recipients& recipients, const std::string& asset = {},
                          const CoinWishes& wishes = {})
    {
        sent = std::make_unique<WalletModelTransaction>(recipients, wishes);
        return model->prepareTransaction(*sent, !asset.empty(), asset).status;
    }
    CAmount PaidTo(unsigned char who) const
    {
        CAmount total = 0;
        for (const CTxOut& out : sent->getTransaction()->vout) {
            if (out.scriptPubKey == StrangersScript(who)) total += out.nValue;
        }
        return total;
    }

    // 100,000,000 whole units of "Leaf", with 4 decimals.
    uint256 IssueAsset()
    {
        chain.Mine(20);
        CMutableTransaction funds;
        while (nSpent < 20) funds.vin.emplace_back(chain.Coinbase(++nSpent).GetHash(), 0);
        funds.vout.assign(1, CTxOut(600 * COIN, mine));
        chain.Mine(1, {chain.Sign(funds)});

        CAssetData asset;
        asset.shortName = asset.assetName = asset.assetDesc = asset.assetUnit = "Leaf";
        asset.decimals = 4;
        asset.totalAmount = asset.firstIssueAmount = asset.firstActualAmount = 1000000000000;
        const CQuenaryAddress burnt(OnSelectedNetwork(g_strCancelledKovaAddress));
        const CAppHeader header{g_nAppHeaderVersion, uint256S(g_strKovaAssetId),
                                PAYLOAD_ISSUE_ASSET};
        CWalletTx issue;
        CReserveKey key(wallet.get());
        CAmount fee;
        int change;
        std::string reason;
        EXPECT_TRUE(
            wallet->CreateAssetTransaction(header, asset,
                                           {{GetScriptForDestination(burnt.Get()), 500 * COIN},
                                            {.nAmount = asset.totalAmount, .fAssetOutput = true}},
                                           nullptr, issue, key, fee, change, reason))
            << reason;
        EXPECT_TRUE(wallet->CommitTransaction(issue, key, nullptr));
        chain.Mine(1, {issue});
        return asset.GetId();
    }

    std::unique_ptr<WalletModelTransaction> sent;
};

TEST_F(Sending, CoinsArriveAndTheirLabelsAreKept)
{
    Fund({10 * COIN});
    AddressTableModel& book = *model->getAddressTableModel();
    wallet->SetAddressBook(CQuenaryAddress(Stranger(2).toStdString()).Get(), "old", "refund");
    Recipients recipients{To(1, 2 * COIN), To(2, COIN), Request({3 * COIN, 0})};
    recipients[0].label = "Ann";
    recipients[0].message = "rent";
    recipients[1].label = "Bob";
    QList<QByteArray> reports;
    QObject::connect(
        model.get(), &W::coinsSent,
        [&](CWallet*, const SendCoinsRecipient&, const QByteArray& bytes) { reports << bytes; });

    ASSERT_EQ(Prepare(recipients), W::Ok);
    ASSERT_EQ(model->sendCoins(*sent).status, W::Ok);
    const CWalletTx& stored = *wallet->GetWalletTx(sent->getTransaction()->GetHash());
    EXPECT_TRUE(mempool.exists(stored.GetHash()));
    chain.Mine(1, {stored});
    EXPECT_EQ(PaidTo(7), 3 * COIN);
    EXPECT_EQ(model->getBalance(), 4 * COIN - sent->getTransactionFee());
    ASSERT_EQ(stored.vOrderForm.size(), 2u);
    EXPECT_EQ(stored.vOrderForm[0].second + stored.vOrderForm[1].first, "rentPaymentRequest");
    ASSERT_EQ(reports.size(), 3);
    EXPECT_EQ(reports[0].size(), int(sent->getTransactionSize()));

    QCoreApplication::processEvents();
    EXPECT_EQ(book.rowCount(), 3) << "with the wallet's own address, which was paid";
    EXPECT_EQ(book.labelForAddress(Stranger(1)) + book.labelForAddress(Stranger(2)), "AnnBob");
    EXPECT_FALSE(book.index(book.lookupAddress(Stranger(2)), 0).data(book.EntryTypeRole).isValid());
}

TEST_F(Sending, WhatIsConfirmedIsWhatIsPaid)
{
    Fund({20 * COIN});
    SendCoinsRecipient request = Request({COIN, 2 * COIN});
    request.fSubtractFee = true;
    ASSERT_EQ(Prepare({To(1, 5 * COIN, true), To(2, COIN), request, To(7, 2 * COIN)}), W::Ok);
    const Recipients& shown = sent->getRecipients();
    EXPECT_EQ(shown[0].amount, PaidTo(1));
    EXPECT_EQ(shown[1].amount, COIN);
    EXPECT_EQ(shown[2].amount, PaidTo(7) - 2 * COIN);
    EXPECT_EQ(shown[3].amount, 2 * COIN);
    EXPECT_GT(sent->getTransactionFee(), 0);
    EXPECT_EQ(sent->getTotalTransactionAmount() + sent->getTransactionFee(), 11 * COIN);
}

TEST_F(Sending, CoinPaymentsThatAreRefused)
{
    const CTransaction funds = Fund({COIN, 9 * COIN});
    SendCoinsRecipient nobody = To(1, COIN);
    nobody.address.chop(1);
    SendCoinsRecipient spaced = To(1, COIN);
    spaced.address += ' ';
    const std::pair<Recipients, W::SendStatus> cases[] = {
        {{}, W::Ok},
        {{To(1, 0)}, W::AmountNotPositive},
        {{nobody}, W::AddressInvalid},
        {{To(1, COIN), spaced}, W::AddressRepeated},
        {{To(1, 10 * COIN + 1)}, W::AmountAboveBalance},
        {{To(1, 10 * COIN)}, W::TotalWithFeeExceedsBalance},
        {{To(1, 10 * COIN, true)}, W::Ok},
        {{Request({})}, W::AmountNotPositive},
        {{Request({5 * COIN, uint64_t(-COIN)})}, W::AmountNotPositive},
        {{Request({INT64_MAX, INT64_MAX, COIN})}, W::AmountAboveBalance},
    };
    for (const auto& c : cases) EXPECT_EQ(Prepare(c.first), c.second) << &c - cases;
    EXPECT_TRUE(messages.isEmpty());

    EXPECT_EQ(Prepare({To(1, 1)}), W::CreationFailed);
    EXPECT_EQ(messages, QStringList{"Transaction amount too small"});
    EXPECT_EQ(model->sendCoins(*sent).status, W::CommitRejected);

    CCoinControl chosen;
    chosen.Select({funds.GetHash(), 1});
    EXPECT_EQ(Prepare({To(1, 2 * COIN)}, {}, {.control = &chosen}), W::AmountAboveBalance);
    chosen.nMinimumTotalFee = maxTxFee + 1;
    EXPECT_EQ(Prepare({To(1, COIN / 100)}, {}, {.control = &chosen}), W::FeeTooHigh);

    const ScopedSpork limit(SPORK_5_QUICKLOCK_MAX_VALUE, 2);
    EXPECT_EQ(Prepare({To(1, 2 * COIN + 1)}, {}, {.quicklock = true}), W::CreationFailed);
    EXPECT_TRUE(messages.last().endsWith("currently limited to 2 KOVA."));

    ASSERT_TRUE(model->setWalletEncrypted(true, "secret"));
    EXPECT_EQ(Prepare({To(1, COIN)}), W::UnlockRefused);
}

TEST_F(Sending, WhatChangesDuringTheConfirmationStopsThePayment)
{
    Fund({10 * COIN});
    ASSERT_EQ(Prepare({Request({COIN}, GetTime())}), W::Ok);
    SetMockTime(GetTime() + 1);
    EXPECT_EQ(model->sendCoins(*sent).status, W::RequestExpired);
    EXPECT_EQ(mempool.size(), 0u);

    ASSERT_EQ(Prepare({To(1, COIN)}), W::Ok);
    const auto first = std::move(sent);
    ASSERT_EQ(Prepare({To(2, COIN)}), W::Ok);
    EXPECT_EQ(model->sendCoins(*sent).status, W::Ok);
    EXPECT_EQ(model->sendCoins(*first).status, W::CommitRejected);
}

TEST_F(Sending, WhatCannotBeStoredIsNotSent)
{
    Fund({10 * COIN});
    ASSERT_EQ(Prepare({To(1, COIN)}), W::Ok);
    {
        const BrokenFile broken(*wallet);
        EXPECT_EQ(model->sendCoins(*sent).status, W::NotStored);
    }
    EXPECT_EQ(mempool.size(), 0u);
    EXPECT_EQ(model->sendCoins(*sent).status, W::Ok);
}

TEST_F(Sending, APaymentIsMadeWhateverBecomesOfItsLabel)
{
    Fund({10 * COIN});
    ASSERT_EQ(Prepare({To(1, COIN)}), W::Ok);
    wallet->NotifyAddressBookChanged.connect(
        [](auto&&...) { throw std::runtime_error("no memory"); });
    EXPECT_EQ(model->sendCoins(*sent).status, W::Ok);
    EXPECT_EQ(mempool.size(), 1u);
}

TEST_F(Sending, Assets)
{
    const uint256 id = IssueAsset();
    EXPECT_EQ(Prepare({UnitsTo(1, "1")}, "Twig"), W::AssetIdLookupFailed);
    const std::pair<Recipients, W::SendStatus> cases[] = {
        {{SendCoinsRecipient()}, W::AssetAddressInvalid},
        {{UnitsTo(1, "x")}, W::AssetAmountInvalid},
        {{UnitsTo(1, "0.00001")}, W::AssetAmountInvalid},
        {{UnitsTo(1, "-1")}, W::AssetAmountOutOfRange},
        {{UnitsTo(1, "200000000000000.0001")}, W::AssetAmountOutOfRange},
        {{UnitsTo(1, "1", 121)}, W::LockedMonthInvalid},
        {{UnitsTo(1, "1", 0, QString(167, QChar(0x91d1)))}, W::RemarksInvalid},
        {{UnitsTo(1, "1", 120, QString(500, 'x'))}, W::Ok},
        {{UnitsTo(1, "100000001")}, W::InsufficientAssetFunds},
        {{UnitsTo(1, "60000000"), UnitsTo(2, "60000000")}, W::AmountAboveBalance},
        {{UnitsTo(1, "1"), UnitsTo(1, "2")}, W::AddressRepeated},
    };
    for (const auto& c : cases) EXPECT_EQ(Prepare(c.first, "Leaf"), c.second) << &c - cases;

    // More units than the wallet has of the coin, and than Quicklock allows of it.
    Recipients recipients{UnitsTo(1, "90000000"), UnitsTo(2, "0.5", 0, "thanks")};
    masternodeSync.Reset();
    EXPECT_EQ(Prepare(recipients, "Leaf", {.quicklock = true}), W::NotSynchronized);
    while (!IsBlockchainSynced()) masternodeSync.SwitchToNextStage(nullptr);

    ASSERT_EQ(Prepare(recipients, "Leaf", {.quicklock = true}), W::Ok);
    EXPECT_EQ(sent->getTotalTransactionAmount(true, 4), 900000005000);
    ASSERT_EQ(model->sendAssets(*sent).status, W::Ok);
    chain.Mine(1, {*sent->getTransaction()});
    EXPECT_EQ(PaidTo(2), 5000);
    EXPECT_EQ(model->countBalances(id).balance, 99999995000);
}
}  // namespace
