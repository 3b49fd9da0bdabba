#include "gui/send/sendtest.h"

#include "connections/connman.h"
#include "keys/message_signer.h"
#include "masternode/list.h"
#include "qt/pages/send/coincontroldialog.h"
#include "quicklock/quicklock.h"
#include "support/sporks.h"
#include "util/time.h"

#include <QCheckBox>
#include <QTableView>
#include <QTextEdit>

namespace
{
// A masternode joins the list, without a collateral, and a peer brings its vote.
void receiveVote(uint32_t number, const CTransaction& tx)
{
    CTxLockVote vote(tx.GetHash(), tx.vin[0].prevout, COutPoint(uint256S("01"), number));
    CKey key;
    key.MakeNewKey(true);
    CMessageSigner::SignMessage(vote.GetSignedText(), vote.vchMasternodeSig, key);
    CMasternode entry(CService(), vote.outpointMasternode, key.GetPubKey(), key.GetPubKey(),
                      PROTOCOL_VERSION);
    entry.fTestEntry = true;
    // Only who runs has a say.
    entry.lastPing = CMasternodePing(vote.outpointMasternode);
    EXPECT_TRUE(entry.lastPing.Sign(GetTime(), key, key.GetPubKey()));
    mnodeman.Add(entry);

    CNode peer(1000, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true);
    peer.nVersion = PROTOCOL_VERSION;
    CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
    payload << vote;
    quicklock.ProcessMessage(&peer, NetMsgType::TXLOCKVOTE, payload, *g_connman);
}
}  // namespace

TEST_F(SendTest, TheHistoryFollowsAQuicklockPaymentToItsLock)
{
    openPage();
    finishSync();
    const QString address = strangersAddress();
    fillRow(0, address, "3");
    click(find("checkUseQuicklock", page));
    screenshot("send-quicklock");
    // The clock stands, or a busy machine would miss the time for the votes.
    SetMockTime(GetTime());
    EXPECT_SAYS(send("Yes", "confirm-quicklock"), "and Quicklock");
    const CTransactionPtr request =
        quicklock.GetTxLockRequest(uint256S(rpc("getrawmempool")[0].get_str()));
    ASSERT_TRUE(request);
    ASSERT_EQ(request->vin.size(), 1u);

    QTableView* table = gotoPage("history")->findChild<QTableView*>();
    QModelIndex payment;
    const auto findPayment = [&] {
        const QAbstractItemModel* rows = table->model();
        for (int column = 0; column < rows->columnCount(); ++column) {
            const QModelIndexList found =
                rows->match(rows->index(0, column), Qt::DisplayRole, address, 1, Qt::MatchContains);
            if (!found.isEmpty()) return (payment = found.first()).isValid();
        }
        return false;
    };
    const auto details = [&] {
        QString text;
        expectDialog([&](QWidget* dialog) {
            text = find<QTextEdit>("detailText", dialog)->toPlainText();
            screenshot("details-quicklock", dialog);
            dialog->close();
        });
        table->selectRow(payment.row());
        Q_EMIT table->doubleClicked(payment);
        EXPECT_TRUE(waitForDialogs());
        return text;
    };
    const auto status = [&] {
        return findPayment() ? payment.siblingAtColumn(0).data(Qt::ToolTipRole).toString() : "";
    };

    for (uint32_t number = 0; number < 5; ++number) receiveVote(number, *request);
    ASSERT_TRUE(waitUntil([&] { return status().contains("Will be sent"); }));
    EXPECT_SAYS(details(), "Quicklock verification in progress - 5 of 10 signatures");

    receiveVote(5, *request);
    ASSERT_TRUE(waitUntil([&] { return status().contains("(5 of"); })) << status().toStdString();
    screenshot("history-quicklock");
    EXPECT_SAYS(details(), "verified via Quicklock");
}

TEST_F(SendTest, TheChoiceOfQuicklockIsKeptWhileTheNetworkIsWithoutIt)
{
    openPage();
    auto* const box = find<QCheckBox>("checkUseQuicklock", page);
    click(box);
    {
        const ScopedSpork off(SPORK_2_QUICKLOCK_ENABLED, ScopedSpork::OFF);
        mine();
        EXPECT_TRUE(waitUntil([&] { return !box->isVisible(); }));
        EXPECT_FALSE(CoinControlDialog::coinControl->fUseQuicklock);
    }
    mine();
    EXPECT_TRUE(waitUntil([&] { return box->isVisible() && box->isChecked(); }));
}
