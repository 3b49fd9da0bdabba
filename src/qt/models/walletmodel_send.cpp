#include "qt/models/walletmodel.h"

#include "assets/queries.h"
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "consensus/limits.h"
#include "consensus/sporkhooks.h"
#include "keys/address.h"
#include "payload/limits.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "qt/models/walletmodeltransaction.h"
#include "script/standard.h"
#include "serialize/streams.h"
#include "storage/indexrecords.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "validation/tx_check.h"
#include "wallet/balances.h"
#include "wallet/fees.h"
#include "wallet/spend/payloadsend.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <optional>
#include <set>

namespace
{
constexpr size_t MANY_QUICKLOCK_INPUTS = 100;

using enum WalletModel::SendStatus;
using Status = WalletModel::SendStatus;

// Checks the recipients of one transaction and has the wallet build it. What the user should be
// told is only collected: it is shown when the locks are released.
class Preparation
{
public:
    struct Notice {
        QString text;
        unsigned int style;
    };
    std::vector<Notice> notices;

    // With an asset name it pays that asset.
    Preparation(const WalletModel& model, WalletModelTransaction& transaction,
                std::optional<std::string> assetName)
        : model(model),
          wallet(*model.getWallet()),
          transaction(transaction),
          assetName(std::move(assetName)),
          wishes(this->assetName ? CoinWishes{} : transaction.getWishes())
    {
    }

    Status run()
    {
        if (wallet.IsLocked()) return CreationFailed;
        LOCK2(cs_main, wallet.cs_wallet);
        // Without a selection the whole balance counts, frozen coins included: the wallet then says
        // what keeps it from spending them.
        const bool selected = wishes.control && wishes.control->HasSelected();
        coinBalance = model.getBalance(selected ? wishes.control : nullptr);
        for (const SendCoinsRecipient& recipient : transaction.getRecipients()) {
            if (const Status status = add(recipient); status != Ok) return status;
        }
        if (addressRepeated) return AddressRepeated;
        if (coinTotal > coinBalance) return AmountAboveBalance;
        if (wishes.quicklock && !withinQuicklockLimit(coinTotal)) return CreationFailed;
        return create();
    }

    // The wallet's reason, or that of an exception.
    Status fail(const std::string& reason)
    {
        notices.push_back({QString::fromStdString(reason), CClientUIInterface::STYLE_ERROR});
        return assetName ? AssetCreationReported : CreationFailed;
    }

private:
    struct Asset {
        uint256 id;
        int decimals;
        CAmount balance;
    };

    Status add(const SendCoinsRecipient& recipient)
    {
        if (!assetName) subtractFee |= recipient.fSubtractFee;
        if (!assetName && recipient.paymentRequest.IsInitialized()) return addRequest(recipient);

        const CQuenaryAddress address(recipient.address.toStdString());
        if (!address.IsValid()) return assetName ? AssetAddressInvalid : AddressInvalid;
        addressRepeated |= !addresses.insert(address).second;
        const CScript script = GetScriptForDestination(address.Get());
        return assetName ? addUnits(recipient, script)
                         : addCoins(recipient, script, recipient.amount, recipient.nLockedMonths);
    }

    Status addCoins(const SendCoinsRecipient& recipient, const CScript& script, CAmount amount,
                    int lockMonths)
    {
        if (amount <= 0) return AmountNotPositive;
        outputs.push_back({script, amount, lockMonths, recipient.fSubtractFee, false,
                           recipient.remarks.toStdString()});
        // More than all the money there is counts as one unit more.
        coinTotal += std::min(amount, MAX_MONEY + 1 - coinTotal);
        return Ok;
    }

    Status addRequest(const SendCoinsRecipient& recipient)
    {
        Status status = AmountNotPositive;
        for (const auto& [script, amount] : recipient.paymentRequest.getPayTo()) {
            if (amount == 0) continue;
            status = addCoins(recipient, script, amount, 0);
            if (status != Ok) break;
        }
        return status;
    }

    Status addUnits(const SendCoinsRecipient& recipient, const CScript& script)
    {
        if (const Status status = asset ? Ok : findAsset(); status != Ok) return status;

        CAmount amount = 0;
        bool tooLarge = false;
        if (!ParseFixedPoint(recipient.assetAmount.toStdString(), asset->decimals, &amount,
                             &tooLarge)) {
            return tooLarge ? AssetAmountOutOfRange : AssetAmountInvalid;
        }
        if (amount < 0 || amount > MAX_ASSETS) return AssetAmountOutOfRange;
        const int months = recipient.nLockedMonths;
        if (months < 0 || months > MAX_LOCK_MONTHS) return LockedMonthInvalid;
        const std::string remarks = recipient.remarks.toStdString();
        if (remarks.size() > MAX_REMARKS_BYTES) return RemarksInvalid;

        if (wallet.IsLocked()) return WalletLocked;
        if (wallet.GetBroadcastTransactions() && !g_connman) return PeerToPeerDisabled;
        if (coinBalance <= 0) return InsufficientCoinFunds;
        if (amount > asset->balance) return InsufficientAssetFunds;

        outputs.push_back({script, amount, months, false, true, remarks});
        unitTotal += amount;
        return unitTotal > asset->balance ? AmountAboveBalance : Ok;
    }

    Status findAsset()
    {
        uint256 id;
        if (!GetAssetIdByAssetName(*assetName, id, false)) return AssetIdLookupFailed;
        if (id.IsNull()) return AssetIdInvalid;
        CAssetId_AssetInfo_IndexValue info;
        if (!GetAssetInfoByAssetId(id, info, false)) return AssetIdNonexistent;
        asset = Asset{id, info.assetData.decimals, GetBalance(wallet, id)};
        return Ok;
    }

    bool withinQuicklockLimit(CAmount amount)
    {
        const qint64 limit = GetSporkValue(SPORK_5_QUICKLOCK_MAX_VALUE);
        if (amount <= static_cast<__int128>(limit) * COIN) return true;
        notices.push_back(
            {WalletModel::tr("Quicklock doesn't support sending high values of transaction inputs "
                             "yet. Values of transaction inputs are currently limited to %1 KOVA.")
                 .arg(limit),
             CClientUIInterface::STYLE_ERROR});
        return false;
    }

    Status create()
    {
        transaction.newPossibleKeyChange(&wallet);
        CAmount fee = 0;
        int changePosition = -1;
        std::string reason;
        const bool created = build(fee, changePosition, reason);
        transaction.setTransactionFee(fee);
        if (!created) {
            return !subtractFee && coinTotal + fee > coinBalance ? TotalWithFeeExceedsBalance
                                                                 : fail(reason);
        }

        if (subtractFee) transaction.reassignAmounts(changePosition);
        const CWalletTx& wtx = *transaction.getTransaction();
        if (wishes.quicklock && !withinQuicklockLimit(wtx.GetValueOut(false)))
            return CreationFailed;
        if (wishes.quicklock && wtx.vin.size() > MANY_QUICKLOCK_INPUTS) {
            notices.push_back({WalletModel::tr("Used way too many inputs (>%1) for this Quicklock "
                                               "transaction, fees could be huge.")
                                   .arg(MANY_QUICKLOCK_INPUTS),
                               CClientUIInterface::STYLE_WARNING});
        }
        return fee > maxTxFee ? FeeTooHigh : Ok;
    }

    bool build(CAmount& fee, int& changePosition, std::string& reason)
    {
        CWalletTx& wtx = *transaction.getTransaction();
        CReserveKey& changeKey = *transaction.getPossibleKeyChange();
        if (!asset) {
            return wallet.CreateTransaction(outputs, wtx, changeKey, fee, changePosition, reason,
                                            wishes);
        }
        const CCommonData transfer{asset->id, outputs.back().nAmount, outputs.back().strRemarks};
        return wallet.CreateAssetTransaction(GetAssetHeader(PAYLOAD_TRANSFER_ASSET), transfer,
                                             outputs, nullptr, wtx, changeKey, fee, changePosition,
                                             reason);
    }

    const WalletModel& model;
    CWallet& wallet;
    WalletModelTransaction& transaction;
    const std::optional<std::string> assetName;
    const CoinWishes wishes;

    CAmount coinBalance = 0;
    std::optional<Asset> asset;
    std::vector<CRecipient> outputs;
    CAmount coinTotal = 0;
    CAmount unitTotal = 0;
    bool subtractFee = false;
    std::set<CQuenaryAddress> addresses;
    bool addressRepeated = false;
};

// What the wallet keeps about the payment beside the transaction.
std::vector<std::pair<std::string, std::string>> OrderForm(
    const QList<SendCoinsRecipient>& recipients)
{
    std::vector<std::pair<std::string, std::string>> form;
    for (const SendCoinsRecipient& recipient : recipients) {
        if (std::string request; recipient.paymentRequest.SerializeToString(&request)) {
            form.emplace_back("PaymentRequest", request);
        } else if (!recipient.message.isEmpty()) {
            form.emplace_back("Message", recipient.message.toStdString());
        }
    }
    return form;
}

// The caller holds cs_main and the wallet's lock.
bool SpendsSealedCoins(const CWallet& wallet, const CTransaction& tx)
{
    std::vector<int> heights;
    for (const CTxIn& txin : tx.vin) {
        if (const CWalletTx* const from = wallet.GetWalletTx(txin.prevout.hash)) {
            heights.push_back(static_cast<int>(from->nCachedHeight));
        }
    }
    return ExistForbidTxin(g_nChainHeight + 1, heights);
}

void RememberLabel(CWallet& wallet, const SendCoinsRecipient& recipient)
{
    const CTxDestination destination = CQuenaryAddress(recipient.address.toStdString()).Get();
    const std::string label = recipient.label.toStdString();
    LOCK(wallet.cs_wallet);
    const CAddressBookData* known = wallet.addressBook.Find(destination);
    if (!known) {
        wallet.SetAddressBook(destination, label, "send");
    } else if (known->name != label && (known->name.empty() || !recipient.fLabelFilledIn)) {
        // Named again, since the notice of the change tells the table the entry's kind by it.
        const std::string purpose = known->purpose;
        wallet.SetAddressBook(destination, label, purpose);
    }
}
}  // namespace

WalletModel::SendCoinsReturn WalletModel::prepareTransaction(WalletModelTransaction& transaction,
                                                             bool asset,
                                                             const std::string& assetName)
{
    if (transaction.getRecipients().isEmpty()) return Ok;
    if (!IsBlockchainSynced()) return NotSynchronized;
    Preparation preparation(*this, transaction, asset ? std::optional(assetName) : std::nullopt);
    SendStatus status = UnlockRefused;
    // The unlock ends before the user is told anything: no message box keeps the wallet open.
    if (const UnlockContext unlocked = requestUnlock(); unlocked.isValid()) {
        try {
            status = preparation.run();
        } catch (const std::exception& e) {
            status = preparation.fail(e.what());
        }
    }
    for (const auto& [text, style] : preparation.notices) {
        Q_EMIT message(tr("Send Coins"), text, style);
    }
    return status;
}

WalletModel::SendCoinsReturn WalletModel::sendCoins(WalletModelTransaction& transaction)
{
    return commit(transaction, false);
}

WalletModel::SendCoinsReturn WalletModel::sendAssets(WalletModelTransaction& transaction)
{
    return pwalletMain ? commit(transaction, true) : WalletUnavailable;
}

WalletModel::SendStatus WalletModel::commit(WalletModelTransaction& transaction, bool asset)
{
    const QList<SendCoinsRecipient>& recipients = transaction.getRecipients();
    CWalletTx& wtx = *transaction.getTransaction();
    const SendStatus rejected = asset ? AssetCommitRejected : CommitRejected;
    if (wtx.vin.empty()) return rejected;  // it was never prepared
    for (const SendCoinsRecipient& recipient : recipients) {
        if (recipient.paymentRequest.isExpired()) return RequestExpired;
    }

    wtx.vOrderForm = OrderForm(recipients);
    const CoinWishes wishes = asset ? CoinWishes{} : transaction.getWishes();
    try {
        LOCK2(cs_main, wallet->cs_wallet);
        const CommitResult result = wallet->CommitTransaction(
            wtx, *transaction.getPossibleKeyChange(), g_connman.get(), wishes);
        if (result.state == CommitResult::NOT_STORED) return NotStored;
        if (!result) return !asset && SpendsSealedCoins(*wallet, wtx) ? AmountSealed : rejected;
    } catch (const std::exception& e) {
        LogPrintError("WalletModel: the transaction was not sent: %s", e.what());
        return rejected;
    }

    // The payment is made, whatever becomes of its labels.
    try {
        CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
        stream << static_cast<const CTransaction&>(wtx);
        const QByteArray bytes(stream.data(), static_cast<int>(stream.size()));
        for (const SendCoinsRecipient& recipient : recipients) {
            if (!recipient.paymentRequest.IsInitialized()) RememberLabel(*wallet, recipient);
            Q_EMIT coinsSent(wallet, recipient, bytes);
        }
    } catch (const std::exception& e) {
        LogPrintError("WalletModel: after the payment: %s", e.what());
    }
    return Ok;
}
