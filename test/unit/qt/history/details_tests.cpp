#include "history_fixture.h"

#include "qt/models/history/transactiondesc.h"
#include "qt/pages/history/transactiondescdialog.h"

#include <QStandardItemModel>
#include <QTemporaryDir>
#include <QTextEdit>

namespace
{
class Details : public HistoryTest
{
protected:
    // Of the last row of that kind and, where one is given, of that type.
    QString Of(const CTransaction& tx, ModelKind kind = ModelKind::History,
               std::optional<Record::Type> type = {})
    {
        LOCK2(cs_main, wallet->cs_wallet);
        QString text;
        for (const Record& row : Rows(tx)) {
            if (!row.belongsTo(kind) || row.type != type.value_or(row.type)) continue;
            text = ReadAs(
                TransactionDesc::toHTML(*wallet, wallet->mapWallet.at(tx.GetHash()), row, 0, kind));
        }
        return text;
    }
    // The lines between the date and the id.
    static QStringList Body(const QString& text)
    {
        return text.section("\nTransaction ID: ", 0, 0).split('\n').mid(2);
    }
};

#define EXPECT_HOLDS(text, part) EXPECT_TRUE((text).contains(part)) << (text).toStdString()

TEST_F(Details, OfPaymentsInCoins)
{
    SetLabel(mine, "Till");
    SetLabel(chain.script, "Mill");
    const QString till = AddressOf(mine).c_str();
    const QString mill = AddressOf(chain.script).c_str();

    const CTransaction received = Insert({Coins(2 * COIN)});
    EXPECT_TRUE(Of(received).startsWith("Status: 1 of 6 recommended confirmations\nDate: 20"));
    EXPECT_HOLDS(Of(received) + "\n",
                 "Transaction ID: " + QString(received.GetHash().ToString().c_str()) + "\n");
    EXPECT_EQ(Body(Of(received)),
              QStringList({"From: unknown", "To: " + till + " (own address, label: “Till”)",
                           "Credit: 2.00000000 tKOVA", "Net amount: +2.00000000 tKOVA"}));

    EXPECT_EQ(Body(Of(Insert({Coins(50), Foreign(Coins(40))}, {Own(100)}))),
              QStringList({"To: “Mill” " + mill, "Debit: -0.00000040 tKOVA",
                           "Transaction fee: -0.00000010 tKOVA", "Net amount: -0.00000050 tKOVA"}));

    const CTransaction locked = Insert({Foreign(Coins(40, InMonths(1)))}, {Own(100)});
    const QString lock = "for 1 month(s) from the payment on";
    EXPECT_EQ(
        Body(Of(locked, ModelKind::Locked)),
        QStringList({"To: “Mill” " + mill, "Locked: " + lock, "Locked amount: -0.00000040 tKOVA",
                     "Unlocked height: " + QString::number(InMonths(1))}));
    EXPECT_EQ(Body(Of(locked)),
              QStringList({"To: “Mill” " + mill, "Debit: -0.00000040 tKOVA",
                           "Transaction fee: -0.00000060 tKOVA", "Locked: 0.00000040 tKOVA " + lock,
                           "Net amount: -0.00000100 tKOVA"}));
    EXPECT_EQ(Body(Of(Insert({Coins(COIN, InMonths(60))}))).mid(2),
              QStringList({"Credit: 1.00000000 tKOVA",
                           "Locked: 1.00000000 tKOVA for 60 month(s) from the payment on",
                           "Net amount: +1.00000000 tKOVA"}));

    chain.script = mine;
    chain.Mine();
    const QString reward = Of(chain.Coinbase(g_nChainHeight));
    EXPECT_HOLDS(reward, "Source: Generated");
    EXPECT_HOLDS(reward, "tKOVA (matures in 100 more block");
    EXPECT_HOLDS(reward, "must mature 101 blocks");
}

TEST_F(Details, OfALockOnOnesOwnCoins)
{
    const QString details = Of(Insert({Coins(60), Coins(30, InMonths(2))}, {Own(100)}));
    EXPECT_HOLDS(details, "\nLocked: 0.00000030 tKOVA for 2 month(s) from the payment on\n");
    EXPECT_HOLDS(details, "\nNet amount: -0.00000010 tKOVA\n");
}

TEST_F(Details, SayWhatHappenedToTheUnits)
{
    const uint256 id = Issue(true).GetId();
    const QString issue = Of(wtx, ModelKind::History, Record::FirstDistribute);
    EXPECT_HOLDS(issue, "\nFirst Distribute: 1 100.0000 “piece”\n");
    EXPECT_HOLDS(issue, "\nNet amount: +1 100.0000 “piece”\n");
    EXPECT_FALSE(issue.contains("Debit") || issue.contains("\nTo: ")) << issue.toStdString();
    const QString candy = Of(wtx, ModelKind::History, Record::PutCandy);
    EXPECT_HOLDS(candy, "\nGiven as candy: 100.0000 “piece”\n");
    EXPECT_HOLDS(candy, "\nNet amount: -100.0000 “piece”\n");

    ASSERT_TRUE(BuildAsset(PAYLOAD_TRANSFER_ASSET, CCommonData{id, 0, ""},
                           {To(chain.script, 20000, true), To(chain.script, 30000, true)}));
    Confirm();
    const QString payee = QString("To: ") + AddressOf(chain.script).c_str();
    EXPECT_HOLDS(Of(wtx), payee + "\nDebit: -2.0000 “piece”\n" + payee +
                              "\nDebit: -3.0000 “piece”\nTransaction fee: ");
    EXPECT_HOLDS(Of(wtx), "\nNet amount: -5.0000 “piece”\n");

    const CScript nobody = ScriptOf(OnSelectedNetwork(g_strCancelledAssetAddress));
    ASSERT_TRUE(
        BuildAsset(PAYLOAD_DESTROY_ASSET, CCommonData{id, 500, ""}, {To(nobody, 500, true)}));
    Confirm();
    EXPECT_HOLDS(Of(wtx), "\nDestroyed: 0.0500 “piece”\n");
}

TEST_F(Details, OutsideTextIsShownLetterForLetter)
{
    const std::string markup = "<img src='/dev/zero'> %2 &amp;";
    const std::string hostile = markup + "\nCredit: 9000 tKOVA";
    const std::string boxed = "\n> " + markup + "\n> Credit: 9000 tKOVA\n";
    const uint256 id = Issue(false, "Leaf", "<!--").GetId();
    const QString issue = Of(wtx, ModelKind::AssetDistribution);
    EXPECT_HOLDS(issue,
                 "\nCurrency: asset “Leaf” " + QString(id.ToString().c_str()).left(16) + "\n");
    EXPECT_HOLDS(issue, "Assets Unit: “<!--”\nAssets Total Amount: 10 000.0000 “<!--”\n");
    EXPECT_HOLDS(issue, "Assets ID: " + QString(id.ToString().c_str()));

    ASSERT_TRUE(
        BuildAsset(PAYLOAD_ADD_ISSUE, CCommonData{id, 500, hostile}, {To(mine, 500, true)}, mine));
    Confirm();
    const QString added = Of(wtx, ModelKind::AssetDistribution);
    EXPECT_HOLDS(added, QString::fromStdString("Add Assets Remarks:" + boxed));
    EXPECT_HOLDS(added, "Add Assets Amount: 0.0500 “<!--”\n");

    const CScript jar = ScriptOf(OnSelectedNetwork(g_strPutCandyAddress));
    ASSERT_TRUE(BuildAsset(PAYLOAD_PUT_CANDY, CPutCandyData{id, 200000, 3, hostile},
                           {To(jar, 200000, true)}, CScript(), mine));
    Confirm();
    EXPECT_HOLDS(Of(wtx), QString::fromStdString("Comment:" + boxed));

    EXPECT_HOLDS(Of(Insert({Units(9, id, PAYLOAD_GET_CANDY)}), ModelKind::Candy),
                 "Get Candy Amount: 0.0009 “<!--”\n");
    // Units beside coins are credited as units.
    EXPECT_HOLDS(Of(Insert({Coins(1), Units(70000, id)})), "Credit: 7.0000 “<!--”\n");

    SetLabel(chain.script, hostile);
    EXPECT_HOLDS(Of(Insert({Foreign(Coins(1))}, {Own(2)})),
                 QString::fromStdString("To: “" + markup + " Credit: 9000 tKOVA” "));
}

TEST_F(Details, OfAnApplication)
{
    const CAppData app{"Notes", "Keeps\n<b>notes", 2, "Somebody", "", "", ""};
    ASSERT_TRUE(
        BuildApp(PAYLOAD_REGISTER_APP, app.GetId(), app, {Burnt(), To(CScript(), APP_OUT_VALUE)}));
    Confirm();
    EXPECT_HOLDS(
        Of(wtx, ModelKind::ApplicationRegistration),
        QString::fromStdString("Application Name: “Notes”\nApplication Dev Type: Personal\n"
                               "Personal Name: “Somebody”\nApplication Desc:\n> Keeps\n> <b>notes\n"
                               "Application ID: " +
                               app.GetId().ToString() + "\nManager Address: " + AddressOf(mine)));
    EXPECT_HOLDS(Of(wtx), "Cost of the application: “Notes”\n");
}

TEST(DetailsDialog, OpensNoFile)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("tall.png");
    QImage tall(10, 2000, QImage::Format_RGB32);
    tall.fill(Qt::red);
    ASSERT_TRUE(tall.save(file));

    QStandardItemModel rows(1, 1);
    rows.setData(rows.index(0, 0), "<img src='" + file + "'>", Model::DetailsHtmlRole);
    TransactionDescDialog dialog(rows.index(0, 0));
    dialog.show();
    EXPECT_LT(dialog.findChild<QTextEdit*>("detailText")->document()->size().height(), 1000);
}
}  // namespace
