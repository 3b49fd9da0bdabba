#pragma once

#include "script/standard.h"
#include "support/testchain.h"
#include "util/args.h"
#include "validation/signals.h"
#include "wallet/storage/store.h"
#include "wallet/wallet.h"

#include <cstdint>
#include <memory>
#include <set>
#include <string>

inline std::set<int64_t> NumbersOf(const KeyPool::Entries& pool)
{
    std::set<int64_t> numbers;
    for (const auto& [nIndex, entry] : pool) numbers.insert(nIndex);
    return numbers;
}

// A wallet with a file, beside a chain whose coinbases pay a foreign address.
class WalletTest : public ChainTest
{
protected:
    WalletTest()
    {
        SetArg("-keypool", "3");
        Load();
    }
    ~WalletTest() override
    {
        Close();
        CWallet::Flush(true);
        EraseArg("-keypool");
    }

    // Reads the file as the next start would.
    void Load()
    {
        Close();
        wallet = std::make_unique<CWallet>("wallet.dat");
        bool firstRun;
        ASSERT_EQ(wallet->LoadWallet(firstRun), WALLET_LOAD_OK);
        RegisterValidationInterface(wallet.get());
    }
    void Close()
    {
        if (wallet) UnregisterValidationInterface(wallet.get());
        wallet.reset();
    }

    // While it exists, nothing can be written to the wallet's file.
    class BrokenFile
    {
    public:
        explicit BrokenFile(CWallet& wallet) : wallet(wallet), name(wallet.strWalletFile)
        {
            wallet.strWalletFile = "missing.dat";
        }
        ~BrokenFile() { wallet.strWalletFile = name; }

    private:
        CWallet& wallet;
        const std::string name;
    };

    CScript NewScript(bool change = false)
    {
        CPubKey pubkey;
        EXPECT_TRUE(wallet->GetKeyFromPool(pubkey, change));
        return GetScriptForDestination(pubkey.GetID());
    }

    std::unique_ptr<CWallet> wallet;
};
