#include "wallet/storage/walletdb.h"

#include "chain/chain.h"
#include "node/steps.h"
#include "primitives/block.h"
#include "support/testchain.h"
#include "util/args.h"
#include "util/scheduler.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

namespace
{
// A wallet file that knows the genesis block, and a chain that has grown since.
class WalletStart : public ChainTest
{
protected:
    WalletStart()
    {
        SetArg("-keypool", "2");
        SetArg("-createwalletbackups", "0");
        EXPECT_TRUE(VerifyWallet(start));
        EXPECT_TRUE(LoadWallet(start));
        Close();
        known = BestBlock();
        chain.Mine(3);
    }
    ~WalletStart() override
    {
        Close();
        FlushWallet(true);
        bitdb.Flush(true);
        ParseParameters(0, nullptr);
    }

    void Close()
    {
        if (pwalletMain) UnregisterValidationInterface(pwalletMain);
        FreeWallet();
    }
    static std::vector<uint256> BestBlock()
    {
        CBlockLocator locator;
        EXPECT_TRUE(CWalletDB("wallet.dat").ReadBestBlock(locator));
        return locator.vHave;
    }
    void ExpectRefusal(const std::string& message)
    {
        EXPECT_FALSE(LoadWallet(start));
        ASSERT_FALSE(chain.messages.empty());
        EXPECT_EQ(chain.messages.back(), message);
        Close();
        EXPECT_EQ(BestBlock(), known);
    }

    boost::thread_group threads;
    CScheduler scheduler;
    StartUp start{threads, scheduler};
    std::vector<uint256> known;
};
}  // namespace

TEST_F(WalletStart, CatchesUpWithTheChain)
{
    EXPECT_TRUE(LoadWallet(start));
    Close();
    EXPECT_EQ(BestBlock().front(), chainActive.Tip()->GetBlockHash());
}

TEST_F(WalletStart, LeavesAFileThatItCannotReadAsItIs)
{
    constexpr int NEWER = 99999999;
    CWalletDB("wallet.dat").WriteMinVersion(NEWER);
    SetArg("-upgradewallet", "");
    ExpectRefusal("Error loading wallet.dat: Wallet requires newer version of Kova Core");
    int version = 0;
    EXPECT_TRUE(CWalletDB("wallet.dat").Read(std::string("minversion"), version));
    EXPECT_EQ(version, NEWER);
}

// One damaged key costs itself alone; without the master key all are out of reach.
TEST_F(WalletStart, DoesNotGoOnWithoutItsMasterKey)
{
    CWalletDB("wallet.dat").Write(std::make_pair(std::string("mkey"), 1), 'x');
    ExpectRefusal("Error loading wallet.dat: Wallet corrupted");
}

TEST_F(WalletStart, RefusesWhatDoesNotFitTheFile)
{
    SetArg("-upgradewallet", "40000");
    ExpectRefusal("Cannot downgrade wallet");
    EraseArg("-upgradewallet");
    SetArg("-usehd", "1");
    ExpectRefusal(
        "Error loading wallet.dat: You can't enable HD on a already existing non-HD wallet\n"
        "Start it with -usehd=0.");
}
