#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "log_capture.h"
#include "support/testchain.h"
#include "util/args.h"
#include "util/misc_warning.h"
#include "util/random.h"
#include "util/time.h"
#include "validation/globals.h"
#include "validation/tip.h"
#include "validation/unknownrules.h"
#include "validation/warnings.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <functional>

using testing::HasSubstr;
using testing::Not;

namespace
{
constexpr int WINDOW = 144;
constexpr int THRESHOLD = 108;
constexpr int32_t SIGNALLING = 0x20000000;

class TipTest : public ChainTest
{
protected:
    // Headers from the genesis height on, with the versions that the function gives.
    const CBlockIndex* MakeHeaders(int count, const std::function<int32_t(int)>& version)
    {
        CBlockIndex* tip = nullptr;
        for (int height = 0; height < count; ++height) {
            CBlockIndex* entry = mapBlockIndex.Add(GetRandHash());
            entry->pprev = tip;
            entry->nHeight = height;
            entry->nVersion = version(height);
            entry->BuildSkip();
            tip = entry;
        }
        return tip;
    }
};
}  // namespace

// The answer is given once for the whole process, so the test has one of its own.
TEST(InitialDownload, EndsForGoodWithARecentTip)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto run = [] {
        fImporting = true;
        TestChain chain;
        const int64_t time = GetTime();
        bool passed = IsInitialBlockDownload();
        fImporting = false;
        SetMockTime(time + 21601);
        passed &= IsInitialBlockDownload();
        SetMockTime(time + 21600);
        passed &= !IsInitialBlockDownload();
        SetMockTime(time + 1000000);
        fImporting = true;
        passed &= !IsInitialBlockDownload();
        std::_Exit(passed ? 0 : 1);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

TEST_F(TipTest, WakesThoseWhoWaitForABlock)
{
    const CBlockIndex* tip = chain.Mine(2);
    std::lock_guard lock(csBestBlock);
    EXPECT_EQ(hashBestBlock, tip->GetBlockHash());
    EXPECT_EQ(g_nChainHeight, 2);
}

TEST_F(TipTest, WarnsOfRulesItDoesNotKnow)
{
    // In the second and third window just enough and not quite enough blocks signal.
    const CBlockIndex* tip = MakeHeaders(4 * WINDOW, [](int height) {
        const int place = height % WINDOW;
        int32_t version = SIGNALLING;
        if (height < WINDOW) version |= 1 << 7;
        if (height / WINDOW == 1 && place < THRESHOLD) version |= 1 << 5;
        if (height / WINDOW == 2 && place < THRESHOLD - 1) version |= 1 << 6;
        return version;
    });
    const CBlockIndex* lockedIn = tip->GetAncestor(2 * WINDOW - 1);
    EXPECT_THAT(LogOf([&] { CheckBlockVersions(lockedIn->pprev); }), Not(HasSubstr("versionbit")));
    EXPECT_THAT(LogOf([&] { CheckBlockVersions(lockedIn); }),
                HasSubstr("unknown new rules are about to activate (versionbit 5)"));
    EXPECT_THAT(GetMiscWarning(), Not(HasSubstr("new rules")));

    CheckBlockVersions(tip);
    EXPECT_EQ(GetMiscWarning(), "Warning: unknown new rules activated (versionbit 5)");
}

TEST_F(TipTest, WarnsOfUnexpectedVersions)
{
    const CBlockIndex* tip = MakeHeaders(121, [](int height) {
        if (height < 20) return 4;
        return height <= 70 ? SIGNALLING | 1 << 9 : SIGNALLING;
    });
    // The last hundred blocks hold 50 such versions, then 51.
    EXPECT_THAT(LogOf([&] { CheckBlockVersions(tip); }),
                HasSubstr("50 of last 100 blocks have unexpected version"));
    EXPECT_EQ(GetMiscWarning(), "");
    CheckBlockVersions(tip->pprev);
    EXPECT_THAT(GetMiscWarning(), HasSubstr("Unknown block versions being mined"));
    CheckBlockVersions(tip);
    EXPECT_EQ(GetMiscWarning(), "");
}

TEST_F(TipTest, SignalsTheDeploymentsThatAreUnderWay)
{
    chain.Mine(WINDOW);
    const Consensus::Params& params = Params().GetConsensus();
    constexpr int32_t DUMMY_AND_CSV = 1 << 28 | 1 << 0;
    EXPECT_EQ(VersionBitsTipState(params, Consensus::DEPLOY_CSV), THRESHOLD_STARTED);
    // No payee is known who could know the third one's rules.
    EXPECT_EQ(ComputeBlockVersion(chainActive.Tip(), params), SIGNALLING | DUMMY_AND_CSV);
    EXPECT_EQ(ComputeBlockVersion(chainActive.Tip(), params, true),
              SIGNALLING | DUMMY_AND_CSV | 1 << 1);
    EXPECT_EQ(ComputeBlockVersion(nullptr, params, true), SIGNALLING);
}

TEST_F(TipTest, WarnsOfLongForks)
{
    const CBlockIndex* base = chain.Mine(10);
    chain.Mine(9);
    CBlockIndex* fork = chain.MineOn(base, 7);
    CheckForkWarningConditionsOnNewFork(fork);
    EXPECT_EQ(GetWarnings("rpc"), "");
    fork = chain.MineOn(fork, 1);
    CheckForkWarningConditionsOnNewFork(fork);
    for (const char* audience : {"rpc", "statusbar", "gui"}) {
        EXPECT_THAT(GetWarnings(audience), HasSubstr("The network does not appear to fully agree"));
    }
    // Forgotten when the chain is 72 blocks above it.
    chain.Mine(70);
    EXPECT_NE(GetWarnings("rpc"), "");
    chain.Mine(1);
    EXPECT_EQ(GetWarnings("rpc"), "");
}

TEST_F(TipTest, WarnsOfABetterInvalidChain)
{
    const CBlockIndex* fork = chain.Mine(10);
    // Its first block comes last, and only then proves invalid.
    const CBlock greedy = chain.MakeGreedyBlock();
    chain.MineOn(chain.SubmitHeader(greedy), 7);
    EXPECT_FALSE(chain.Submit(greedy));
    EXPECT_EQ(chainActive.Tip(), fork);

    chain.Mine(1);
    EXPECT_THAT(GetWarnings("rpc"), HasSubstr("We do not appear to fully agree with our peers"));
    chain.Mine(1);
    EXPECT_EQ(GetWarnings("rpc"), "");
}

TEST_F(TipTest, TellsEachAudienceWhatItAsksFor)
{
    SetMiscWarning("disk trouble");
    EXPECT_EQ(GetWarnings("gui"), "disk trouble");
    EXPECT_EQ(GetWarnings("statusbar"), "disk trouble");
    EXPECT_EQ(GetWarnings("rpc"), "");
    SetArg("-testsafemode", "1");
    EXPECT_EQ(GetWarnings("rpc"), "testsafemode enabled");
    EXPECT_EQ(GetWarnings("gui"), "disk trouble");
    EraseArg("-testsafemode");
}
