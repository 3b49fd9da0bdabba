#pragma once

#include "connections/connman.h"
#include "keys/address.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "support/heights.h"
#include "unit/qt/helpers.h"
#include "unit/wallet/spend_fixture.h"

// Before the chain begins.
struct EarlyRules {
    const ScopedHeights heights{MinedHeights()};
};

// The model of a real wallet on a real chain.
class WalletModelTest : private EarlyRules, public SpendTest
{
protected:
    WalletModelTest()
    {
        g_connman = std::make_unique<CConnman>();
        Restart();
    }
    ~WalletModelTest() override
    {
        model.reset();
        pwalletMain = nullptr;
        g_connman.reset();
    }

    // With what the wallet file holds.
    void Restart()
    {
        model.reset();
        Load();
        wallet->SetBroadcastTransactions(true);
        pwalletMain = wallet.get();
        model = std::make_unique<WalletModel>(wallet.get(), &options);
        QObject::connect(model.get(), &WalletModel::message,
                         [this](const QString&, const QString& text) { messages << text; });
    }

    static QString AddressOf(const CScript& script)
    {
        CTxDestination destination;
        ExtractDestination(script, destination);
        return QString::fromStdString(CQuenaryAddress(destination).ToString());
    }
    static CScript StrangersScript(unsigned char n)
    {
        return GetScriptForDestination(CKeyID(uint160(std::vector<unsigned char>(20, n))));
    }
    static QString Stranger(unsigned char n) { return AddressOf(StrangersScript(n)); }

    OptionsModel options;
    std::unique_ptr<WalletModel> model;
    QStringList messages;
};
