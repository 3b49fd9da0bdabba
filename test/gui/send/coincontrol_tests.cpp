#include "gui/send/sendtest.h"

#include "masternode/config.h"
#include "qt/models/optionsmodel.h"
#include "qt/pages/send/coincontroldialog.h"
#include "qt/pages/send/coincontroltreewidget.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QMenu>
#include <QScreen>
#include <QSettings>
#include <QTimer>

#include <future>

namespace
{
using Tree = CoinControlTreeWidget;

class CoinControlTest : public SendTest
{
protected:
    CoinControlTest() { settings["fCoinControlFeatures"] = true; }

    void inDialog(const std::function<void(QWidget*, Tree*)>& act)
    {
        expectDialog([&](QWidget* dialog) {
            auto* tree = find<Tree>("treeWidget", dialog);
            act(dialog, tree);
            QTest::keyClick(tree, Qt::Key_Escape);
        });
        click(find("pushButtonCoinControl", page));
        EXPECT_TRUE(waitForDialogs());
    }

    static CoinRow* rowWith(Tree* tree, CAmount amount)
    {
        for (int i = 0; i < tree->topLevelItemCount(); ++i) {
            if (tree->row(i)->coin.amount == amount) return tree->row(i);
        }
        throw std::runtime_error("No coin of that amount is listed");
    }

    static void clickTick(Tree* tree, CoinRow* row)
    {
        tree->scrollToItem(row);
        const QRect place = tree->visualItemRect(row);
        QTest::mouseClick(tree->viewport(), Qt::LeftButton, {},
                          QPoint(place.left() + 10, place.center().y()));
    }

    // False when the menu does not offer that entry for the row.
    static bool chooseFromMenu(Tree* tree, CoinRow* row, const QString& entry)
    {
        bool offered = false;
        QTimer::singleShot(0, tree, [&] {
            auto* menu = tree->window()->findChild<QMenu*>("contextMenu");
            for (QAction* action : menu->actions()) {
                if (action->text() == entry && (offered = action->isEnabled())) action->trigger();
            }
            menu->close();
        });
        tree->scrollToItem(row);
        Q_EMIT tree->customContextMenuRequested(tree->visualItemRect(row).center());
        return offered;
    }

    void setFeatures(bool on)
    {
        OptionsModel* options = walletModel()->getOptionsModel();
        options->setData(options->index(OptionsModel::CoinControlFeatures), on);
    }

    const CCoinControl& chosen = *CoinControlDialog::coinControl;
};
}  // namespace

TEST_F(CoinControlTest, SpendsTheChosenCoinAndSendsTheChangeWhereTold)
{
    openPage();
    rpc("sendtoaddress", {rpc("getnewaddress", {"Savings"}).get_str(), "7"});
    mine();
    const QString payee = strangersAddress();
    fillRow(0, payee, "8");
    click(find("checkUseMixwell", page));

    COutPoint seven;
    inDialog([&](QWidget* dialog, Tree* tree) {
        EXPECT_LE(dialog->width(), dialog->screen()->availableGeometry().width());
        screenshot("coins-none", dialog);
        seven = rowWith(tree, 7 * COIN)->coin.outpoint;
        expectBox("Mixwell will be disabled");
        clickTick(tree, rowWith(tree, 7 * COIN));
        mine();  // a block does not switch Mixwell on again
        EXPECT_EQ(textOf("labelCoinControlAmount", dialog), coins(7 * COIN));
        click(find("radioTreeMode", dialog));
        tree->expandAll();
        screenshot("coins-tree", dialog);
    });
    EXPECT_FALSE(QSettings().value("nCoinControlMode").toBool());
    EXPECT_EQ(QSettings().value("nCoinControlSortColumn").toInt(), 9);
    EXPECT_FALSE(find<QCheckBox>("checkUseMixwell", page)->isChecked());
    EXPECT_TRUE(find("labelCoinControlInsuffFunds", page)->isVisible());
    fillRow(0, payee, "2");
    EXPECT_FALSE(find("labelCoinControlInsuffFunds", page)->isVisible());

    const QString change = QString::fromStdString(rpc("getnewaddress", {"<i>Mine"}).get_str());
    click(find("checkBoxCoinControlChange", page));
    for (const auto& [text, verdict] : {std::pair{payee.left(9), "Warning: Invalid Kova address"},
                                        {payee, "Warning: Unknown change address"},
                                        {change, "<i>Mine"}}) {
        type(find("lineEditCoinControlChange", page), text);
        const QString expected = verdict;
        EXPECT_TRUE(waitUntil([&] { return textOf("labelCoinControlChangeLabel") == expected; }));
    }
    click(find("buttonChooseFee", page));
    click(find("radioCustomFee", page));
    click(find("radioCustomAtLeast", page));
    type(find("customFee", page), "0.001");
    EXPECT_EQ(textOf("labelCoinControlFee"), coins(100000));
    screenshot("send-coincontrol");
    EXPECT_LE(page->minimumSizeHint().height(), 400) << "the window outgrows a small screen";

    // Off and on again forgets the coins, and nothing that stays shown.
    setFeatures(false);
    EXPECT_FALSE(chosen.HasSelected() || find("frameCoinControl", page)->isVisible());
    EXPECT_EQ(textOf("labelFeeMinimized"), coins(100000) + "/KB");
    EXPECT_EQ(chosen.nMinimumTotalFee, 0);
    setFeatures(true);
    EXPECT_EQ(textOf("labelFeeMinimized"), coins(100000));
    inDialog([&](QWidget* dialog, Tree* tree) {
        click(find("radioListMode", dialog));
        clickTick(tree, rowWith(tree, 7 * COIN));
    });

    EXPECT_SAYS(send(), coins(100000) + " are added");
    const CTransaction tx = minePayment();
    ASSERT_EQ(tx.vin.size(), 1u);
    EXPECT_EQ(tx.vin[0].prevout, seven);
    EXPECT_EQ(outputTo(tx, payee).nValue, 2 * COIN);
    EXPECT_EQ(outputTo(tx, change).nValue, 5 * COIN - 100000);
    EXPECT_FALSE(chosen.HasSelected());
    EXPECT_TRUE(find("labelCoinControlAutomaticallySelected", page)->isVisible());
}

TEST_F(CoinControlTest, FreezesCoinsAndLeavesLockedOnesAlone)
{
    openPage();
    const QString own = QString::fromStdString(newAddress());
    fillRow(0, own, "3");
    click(find("lockedMonthCheckBox", row(0)));
    fillRow(1, QString::fromStdString(newAddress()), "5");
    send();  // and not mined

    inDialog([&](QWidget* dialog, Tree* tree) {
        const size_t free = tree->topLevelItemCount() - 1;
        CoinRow* locked = rowWith(tree, 3 * COIN);
        CoinRow* five = rowWith(tree, 5 * COIN);
        EXPECT_FALSE(find("labelFrozen", dialog)->isVisible());
        EXPECT_FALSE(chooseFromMenu(tree, locked, "Freeze unspent"));
        EXPECT_TRUE(chooseFromMenu(tree, locked, "Copy address"));
        EXPECT_EQ(QApplication::clipboard()->text(), own);

        click(find("pushButtonSelectAll", dialog));
        EXPECT_EQ(chosen.setSelected.size(), free);
        EXPECT_FALSE(chooseFromMenu(tree, five, "Unfreeze unspent"));
        EXPECT_TRUE(chooseFromMenu(tree, five, "Freeze unspent"));
        EXPECT_EQ(textOf("labelCoinControlQuantity", dialog), QString::number(free - 1));
        EXPECT_EQ(textOf("labelFrozen", dialog), "(1 frozen)");
        screenshot("coins-list", dialog);

        // Coins that are frozen already stay so when the ticked ones are frozen.
        click(find("pushButtonToggleFreeze", dialog));
        EXPECT_EQ(textOf("labelFrozen", dialog), QString("(%1 frozen)").arg(free));
        EXPECT_FALSE(chosen.HasSelected());
        click(find("pushButtonSelectAll", dialog));
        click(find("pushButtonToggleFreeze", dialog));
        EXPECT_EQ(textOf("labelFrozen", dialog), QString("(%1 frozen)").arg(free));

        five = rowWith(tree, 5 * COIN);
        const COutPoint coin = five->coin.outpoint;
        masternodeConfig.add("harbour", "240.0.0.1:19994", "no key", coin.hash.ToString(),
                             std::to_string(coin.n));
        for (const auto& [answer, frozen] : {std::pair{"Cancel", true}, {"Yes", false}}) {
            expectBox("the collateral of your masternode harbour", answer);
            EXPECT_TRUE(chooseFromMenu(tree, five, "Unfreeze unspent"));
            EXPECT_EQ(five->isDisabled(), frozen);
        }
    });
    page->clear();
    fillRow(0, own, "50");
    expectBox("The free coins do not suffice. Others are frozen.");
    expectBox("");
    click(find("sendButton", page));
    EXPECT_TRUE(waitForDialogs());
}

TEST_F(CoinControlTest, TypingDoesNotWaitForABusyWallet)
{
    openPage();
    const QString change = QString::fromStdString(newAddress());
    inDialog([&](QWidget* dialog, Tree*) { click(find("pushButtonSelectAll", dialog)); });
    click(find("checkBoxCoinControlChange", page));

    std::promise<void> holding, typed;
    auto holder = std::async(std::launch::async, [&] {
        LOCK2(cs_main, walletModel()->getWallet()->cs_wallet);
        holding.set_value();
        return typed.get_future().wait_for(std::chrono::seconds(60));
    });
    holding.get_future().wait();
    fillRow(0, change, "0.00000001");
    fillRow(1, strangersAddress(), "2");
    type(find("lineEditCoinControlChange", page), change);
    page->setBalance({});
    click(find("checkUseMixwell", page));
    EXPECT_EQ(textOf("labelCoinControlLowOutput"), "yes");
    typed.set_value();
    EXPECT_EQ(holder.get(), std::future_status::ready);

    EXPECT_TRUE(waitUntil([&] { return textOf("labelCoinControlChangeLabel") == "(no label)"; }));
}
