#pragma once

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "chain_commands.h"
#include "connections/connman.h"
#include "keys/address.h"
#include "masternode/sync.h"
#include "script/standard.h"
#include "util/args.h"
#include "validation/signals.h"
#include "wallet/wallet.h"

#include <gmock/gmock.h>

#include <memory>

// Runs commands on a wallet with a file, beside a chain whose coinbases pay a foreign address.
class WalletCommandTest : public CommandTest
{
protected:
    WalletCommandTest()
    {
        SetArg("-keypool", "3");
        wallet = std::make_unique<CWallet>("wallet.dat");
        bool firstRun;
        EXPECT_EQ(wallet->LoadWallet(firstRun), WALLET_LOAD_OK);
        wallet->SetBroadcastTransactions(true);
        RegisterValidationInterface(wallet.get());
        pwalletMain = wallet.get();
        g_connman = std::make_unique<CConnman>();
        while (!IsBlockchainSynced()) masternodeSync.SwitchToNextStage(nullptr);
    }
    ~WalletCommandTest() override
    {
        masternodeSync.Reset();
        g_connman.reset();
        pwalletMain = nullptr;
        UnregisterValidationInterface(wallet.get());
        wallet.reset();
        CWallet::Flush(true);
        EraseArg("-keypool");
    }

    static std::string NewAddress(const std::string& account = "")
    {
        return Run("getnewaddress", '"' + account + '"').get_str();
    }
    static CScript ScriptOf(const std::string& address)
    {
        return GetScriptForDestination(CQuenaryAddress(address).Get());
    }
    // An address of another wallet.
    std::string StrangeAddress() const
    {
        CTxDestination destination;
        ExtractDestination(chain.script, destination);
        return CQuenaryAddress(destination).ToString();
    }

    // Blocks that pay the address, with so many others on top that the wallet can spend them.
    void MineFor(const std::string& address, int blocks = 1)
    {
        const CScript other = std::exchange(chain.script, ScriptOf(address));
        chain.Mine(blocks);
        chain.script = other;
        chain.Mine(100);
    }

    // The members of the object, or of the only element of the array, as text.
    static std::string Member(const UniValue& value, const std::string& key)
    {
        const UniValue& object = value.isArray() ? value[0] : value;
        const UniValue& member = find_value(object, key);
        return member.isStr() ? member.get_str() : member.write();
    }

    std::unique_ptr<CWallet> wallet;
};
