#pragma once

#include "chain/chain.h"
#include "gui/fixture.h"
#include "keys/address.h"
#include "keys/key.h"
#include "keys/pubkey.h"
#include "primitives/transaction.h"
#include "qt/models/clientmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/send/sendcoinsdialog.h"
#include "qt/pages/send/sendcoinsentry.h"
#include "qt/util/units.h"
#include "qt/window/quenarygui.h"
#include "script/standard.h"
#include "wallet/wallet.h"

#include <QAbstractButton>
#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QTest>
#include <QTextDocument>

// The send page of a wallet that has coins.
class SendTest : public GuiTest
{
protected:
    void openPage()
    {
        startWithCoins();
        page = qobject_cast<SendCoinsDialog*>(gotoPage("send"));
    }

    // An address whose key is not kept.
    static QString strangersAddress()
    {
        CKey key;
        key.MakeNewKey(true);
        return QString::fromStdString(CQuenaryAddress(key.GetPubKey().GetID()).ToString());
    }

    static QString coins(CAmount amount)
    {
        return QuenaryUnits::formatWithUnit(QuenaryUnits::Coin, amount).simplified();
    }

    int rowCount() const { return find<QBoxLayout>("entries", page)->count(); }
    SendCoinsEntry* row(int index) const
    {
        return static_cast<SendCoinsEntry*>(
            find<QBoxLayout>("entries", page)->itemAt(index)->widget());
    }
    void fillRow(int index, const QString& address, const QString& amount)
    {
        if (index == rowCount()) click(find("addButton", page));
        type(find("payTo", row(index)), address);
        type(find("payAmount", row(index)), amount);
    }
    QString textOf(const QString& name, QObject* within = nullptr) const
    {
        return find(name, within ? within : page)->property("text").toString();
    }

    // Presses Send and answers the confirmation; after "Yes" the payment must succeed. Gives what
    // the confirmation said, on one line.
    QString send(const QString& answer = "Yes", const QString& picture = "confirm")
    {
        QTextDocument question;
        expectDialog([&](QWidget* dialog) {
            auto* box = qobject_cast<QMessageBox*>(dialog);
            ASSERT_TRUE(box);
            question.setHtml(box->text() + box->informativeText());
            screenshot(picture, box);
            for (QAbstractButton* button : box->buttons()) {
                if (button->text() == answer) button->click();
            }
        });
        if (answer == "Yes" &&
            (rpc("getconnectioncount").get_int() == 0 || clientModel()->inInitialBlockDownload())) {
            expectBox("The payment leaves once a peer takes it");
        }
        click(find("sendButton", page));
        EXPECT_TRUE(waitForDialogs());
        return question.toPlainText().simplified();
    }

    // Mines the only transaction of the pool, and gives it.
    CTransaction minePayment()
    {
        const UniValue pool = rpc("getrawmempool");
        if (pool.size() != 1) throw std::runtime_error("The pool holds " + pool.write());
        mine();
        const std::string id = pool[0].get_str();
        EXPECT_EQ(rpc("gettransaction", {id})["confirmations"].get_int(), 1);
        return *walletModel()->getWallet()->GetWalletTx(uint256S(id));
    }

    static CTxOut outputTo(const CTransaction& tx, const QString& address)
    {
        const CScript script =
            GetScriptForDestination(CQuenaryAddress(address.toStdString()).Get());
        for (const CTxOut& out : tx.vout) {
            if (out.scriptPubKey == script) return out;
        }
        throw std::runtime_error("No output pays " + address.toStdString());
    }

    CAmount feeOf(const CTransaction& tx) const
    {
        const CWallet& wallet = *walletModel()->getWallet();
        LOCK2(cs_main, wallet.cs_wallet);
        return wallet.GetDebit(tx, MINE_ALL) - tx.GetValueOut(false);
    }

    SendCoinsDialog* page = nullptr;
};

#define EXPECT_SAYS(text, part) \
    EXPECT_TRUE(QString(text).contains(part)) << QString(text).toStdString()
