#include "consensus/chainparams.h"
#include "qt/pages/send/coincontrolfigures.h"
#include "qt/pages/send/coincontrolsummary.h"
#include "qt/pages/send/coincontroltreewidget.h"
#include "qt/util/units.h"
#include "script/standard.h"
#include "wallet/fees.h"
#include "wallet/types.h"

#include <gtest/gtest.h>

#include <QAction>
#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QLabel>
#include <QSignalSpy>
#include <QTest>
#include <QTextDocument>

namespace
{
using Tree = CoinControlTreeWidget;

// 100 base units a byte; dust is what lies below 5460.
class Summary : public testing::Test
{
protected:
    Summary()
    {
        SelectParams("main");
        payTxFee = CFeeRate(100'000);
        control.fUseMixwell = false;
    }
    ~Summary() override
    {
        payTxFee = CFeeRate();
        fSendFreeTransactions = false;
    }

    CoinControlSummary pay(const QList<CAmount>& amounts, bool subtractFee = false) const
    {
        return summarizePayment(inputs, control, amounts, subtractFee);
    }

    SelectedInputs inputs{1, COIN, 148, 0, 1.0 * COIN};
    CCoinControl control;
};

ListedCoin coin(uint32_t number, CAmount amount)
{
    ListedCoin result;
    result.outpoint = COutPoint(uint256(), number);
    result.address = "A";
    result.amount = amount;
    result.depth = static_cast<int>(number);
    return result;
}
}  // namespace

TEST_F(Summary, SettlesFeeAndChange)
{
    const struct {
        const char* what;
        CAmount pay;
        bool subtract, mixed;
        unsigned int bytes;
        CAmount fee, change;
    } cases[] = {
        {"plain", COIN / 2, false, false, 252, 25200, COIN / 2 - 25200},
        {"no amount yet", 0, false, false, 252, 25200, 0},
        {"exact", COIN - 25200, false, false, 205, 25200, 0},
        {"dust goes to the fee", COIN - 25200 - 5459, false, false, 205, 30659, 0},
        {"the least change", COIN - 25200 - 5460, false, false, 252, 25200, 5460},
        {"too little", COIN, false, false, 252, 25200, -25200},
        {"all, less the fee", COIN, true, false, 205, 20500, 0},
        {"recipients fill up dust", COIN - 1, true, false, 252, 25200, 5460},
        {"mixed leaves no change", COIN / 2, false, true, 205, COIN / 2, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        control.fUseMixwell = c.mixed;
        const CoinControlSummary summary = pay({c.pay}, c.subtract);
        EXPECT_EQ(summary.bytes, c.bytes);
        EXPECT_EQ(summary.fee, c.fee);
        EXPECT_EQ(summary.change, c.change);
        EXPECT_EQ(summary.afterFee, COIN - c.fee);
    }
}

TEST_F(Summary, ReckonsWithTheSizeOfAPayment)
{
    CMutableTransaction payment;
    payment.vout.assign(2, CTxOut(0, GetScriptForDestination(CKeyID())));
    for (const unsigned int coins : {1, 300}) {
        inputs.quantity = coins;
        inputs.bytes = 148 * coins;
        payment.vin.resize(coins);
        for (CTxIn& txin : payment.vin) txin.scriptSig.resize(107);
        EXPECT_EQ(pay({COIN / 2}).bytes, CTransaction(payment).GetTotalSize());
    }
}

TEST_F(Summary, FollowsTheFeeChoices)
{
    control.nMinimumTotalFee = 50000;
    EXPECT_EQ(pay({1000}).fee, 50000);
    EXPECT_FALSE(pay({1000}).feeIsEstimate);
    EXPECT_TRUE(pay({1000}).dust);
    EXPECT_FALSE(pay({0, 5460}).dust);

    inputs = {5, COIN, 5 * 148, 0, 1.0 * COIN};
    control.fUseQuicklock = true;
    EXPECT_EQ(pay({COIN / 2}).fee, 500000);

    fSendFreeTransactions = true;
    inputs.priority = 57'600'000.0 * 104 - 1;
    EXPECT_EQ(pay({COIN / 2}).fee, 500000);
    inputs.priority += 1;
    EXPECT_EQ(pay({COIN / 2}).fee, 0);
}

TEST_F(Summary, CopiesBareFigures)
{
    inputs.amount = 12345 * COIN;
    CoinControlFigures figures;
    figures.showSummary(pay({COIN}), QuenaryUnits::Coin);
    const std::pair<QString, QString> cases[] = {{"Bytes", "252"},
                                                 {"Fee", "0.00025200"},
                                                 {"Amount", "12\u2009345.00000000"},
                                                 {"LowOutput", "no"}};
    for (const auto& [name, copied] : cases) {
        figures.findChild<QLabel*>("labelCoinControl" + name)->actions().at(0)->trigger();
        EXPECT_EQ(QApplication::clipboard()->text().toStdString(), copied.toStdString());
    }
    const auto* fee = figures.findChild<QLabel*>("labelCoinControlFee");
    EXPECT_TRUE(fee->text().startsWith("≈"));
    EXPECT_EQ(fee->toolTip(), "Can vary +/- 100 vund(s) per input.");
}

TEST(CoinTree, SortsByNumber)
{
    CCoinControl selection;
    Tree tree(selection);
    tree.fill(
        {{"A", "", {coin(9, 999'999'999'999'999), coin(10, 5), coin(2, 1'000'000'000'000'000)}}},
        false, QuenaryUnits::Coin);
    const auto order = [&] {
        return std::vector{tree.row(0)->coin.depth, tree.row(1)->coin.depth,
                           tree.row(2)->coin.depth};
    };
    EXPECT_EQ(order(), (std::vector{2, 9, 10}));
    Q_EMIT tree.header()->sectionClicked(Tree::COLUMN_AMOUNT);
    Q_EMIT tree.header()->sectionClicked(Tree::COLUMN_CHECKBOX);
    EXPECT_EQ(order(), (std::vector{10, 9, 2}));
    Q_EMIT tree.header()->sectionClicked(Tree::COLUMN_CONFIRMATIONS);
    Q_EMIT tree.header()->sectionClicked(Tree::COLUMN_CONFIRMATIONS);
    EXPECT_EQ(order(), (std::vector{2, 9, 10}));
}

TEST(CoinTree, TicksAnAddressAtOnceAndNeverWhatCannotBeSpent)
{
    CoinGroup group{"A", "<b>%2", {coin(0, 4), coin(1, 3), coin(2, 2), coin(3, 1)}};
    group.coins[0].frozen = true;
    group.coins[1].timeLocked = true;
    group.coins[2].rounds = 3;
    group.coins[3].rounds = 2;
    group.coins[3].address = "Change";
    CCoinControl selection;
    selection.Select(group.coins[0].outpoint);
    Tree tree(selection);
    tree.fill({group}, true, QuenaryUnits::Coin);
    EXPECT_FALSE(selection.HasSelected());

    QSignalSpy changes(&tree, &Tree::ticksChanged);
    CoinRow* address = tree.row(0);
    address->setCheckState(0, Qt::Checked);
    EXPECT_EQ(selection.setSelected, (std::set{group.coins[2].outpoint, group.coins[3].outpoint}));
    EXPECT_EQ(address->checkState(0), Qt::PartiallyChecked);
    ASSERT_EQ(changes.size(), 1);
    EXPECT_EQ(changes[0][0], 2);

    tree.setCurrentItem(address);
    QTest::keyClick(&tree, Qt::Key_Space);
    EXPECT_FALSE(selection.HasSelected());
    tree.toggleAll();
    EXPECT_EQ(selection.setSelected.size(), 2u);
    selection.Select(COutPoint(uint256(), 77));
    tree.toggleAll();
    EXPECT_FALSE(selection.HasSelected());

    QTextDocument toolTip;
    toolTip.setHtml(address->child(3)->toolTip(Tree::COLUMN_LABEL));
    EXPECT_EQ(toolTip.toPlainText().toStdString(), "change from <b>%2 (A)");
}
