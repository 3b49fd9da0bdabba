#include "consensus/versionbits.h"

#include <gtest/gtest.h>

#include <climits>

#include "consensus/chainparams.h"
#include "header_chain.h"

using Consensus::DeploymentPos;
using enum Consensus::DeploymentPos;

namespace
{
constexpr int SIGNAL_CSV = 0x20000001;

ThresholdState StateAt(HeaderChain& chain, int height, const Consensus::Params& params,
                       DeploymentPos pos)
{
    VersionBitsCache cache;
    return VersionBitsState(height == 0 ? nullptr : &chain[height - 1], params, pos, cache);
}

// Regtest: windows of 144 blocks, 108 of which must signal. The second window signals so often.
HeaderChain Signalling(int blocks)
{
    return HeaderChain(600, 599, [=](CBlockIndex& entry) {
        entry.nTime = 1000 + entry.nHeight;
        const bool signals = entry.nHeight >= 144 && entry.nHeight < 144 + blocks;
        entry.nVersion = signals ? SIGNAL_CSV : 0x20000000;
    });
}
}  // namespace

TEST(VersionBits, StatesChangeWithTheWindows)
{
    const Consensus::Params params = Params("regtest").GetConsensus();
    HeaderChain enough = Signalling(108);
    HeaderChain tooFew = Signalling(107);
    const struct {
        int height;
        ThresholdState enough, tooFew;
    } cases[] = {
        {0, THRESHOLD_DEFINED, THRESHOLD_DEFINED},
        {143, THRESHOLD_DEFINED, THRESHOLD_DEFINED},
        {144, THRESHOLD_STARTED, THRESHOLD_STARTED},
        {287, THRESHOLD_STARTED, THRESHOLD_STARTED},
        {288, THRESHOLD_LOCKED_IN, THRESHOLD_STARTED},
        {431, THRESHOLD_LOCKED_IN, THRESHOLD_STARTED},
        {432, THRESHOLD_ACTIVE, THRESHOLD_STARTED},
        {599, THRESHOLD_ACTIVE, THRESHOLD_STARTED},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(StateAt(enough, test.height, params, DEPLOY_CSV), test.enough) << test.height;
        EXPECT_EQ(StateAt(tooFew, test.height, params, DEPLOY_CSV), test.tooFew) << test.height;
        // No block signals this deployment.
        EXPECT_LE(StateAt(enough, test.height, params, DEPLOY_VIP0001), THRESHOLD_STARTED);
    }
}

TEST(VersionBits, TimeLimitsComeBeforeSignals)
{
    HeaderChain chain = Signalling(144);
    Consensus::Params params = Params("regtest").GetConsensus();
    // The median time of a block is that of the sixth last one.
    params.vDeploy[DEPLOY_CSV].nExpireTime = 1000 + 287 - 5;
    EXPECT_EQ(StateAt(chain, 288, params, DEPLOY_CSV), THRESHOLD_FAILED);
    EXPECT_EQ(StateAt(chain, 599, params, DEPLOY_CSV), THRESHOLD_FAILED);
    ++params.vDeploy[DEPLOY_CSV].nExpireTime;
    EXPECT_EQ(StateAt(chain, 288, params, DEPLOY_CSV), THRESHOLD_LOCKED_IN);

    params.vDeploy[DEPLOY_CSV].nExpireTime = 5000;
    params.vDeploy[DEPLOY_CSV].nBeginTime = 1000 + 287 - 4;
    EXPECT_EQ(StateAt(chain, 288, params, DEPLOY_CSV), THRESHOLD_DEFINED);
    EXPECT_EQ(StateAt(chain, 432, params, DEPLOY_CSV), THRESHOLD_STARTED);
}

TEST(VersionBits, OwnWindow)
{
    // The test network: 50 of 100 blocks for this deployment.
    Consensus::Params params = Params("test").GetConsensus();
    HeaderChain chain(400, 399, [&](CBlockIndex& entry) {
        entry.nTime = params.vDeploy[DEPLOY_VIP0001].nBeginTime + entry.nHeight;
        entry.nVersion = entry.nHeight % 2 ? 0x20000002 : 4;
    });
    EXPECT_EQ(StateAt(chain, 199, params, DEPLOY_VIP0001), THRESHOLD_STARTED);
    EXPECT_EQ(StateAt(chain, 200, params, DEPLOY_VIP0001), THRESHOLD_LOCKED_IN);
    EXPECT_EQ(StateAt(chain, 300, params, DEPLOY_VIP0001), THRESHOLD_ACTIVE);
}

TEST(VersionBits, WhichVersionsSignal)
{
    Consensus::Params params = Params("regtest").GetConsensus();
    params.nConfirmationWindow = params.nActivationThreshold = 1;
    const struct {
        uint32_t version;
        DeploymentPos pos;
        bool signals;
    } cases[] = {
        {0x20000001, DEPLOY_CSV, true},       {0x20000002, DEPLOY_VIP0001, true},
        {0x30000000, DEPLOY_TESTDUMMY, true}, {0x20000002, DEPLOY_CSV, false},
        {0x60000002, DEPLOY_VIP0001, false},  {0x00000002, DEPLOY_VIP0001, false},
    };
    for (const auto& test : cases) {
        HeaderChain chain(3, 2, [&](CBlockIndex& entry) {
            entry.nTime = 1000;
            entry.nVersion = test.version;
        });
        EXPECT_EQ(StateAt(chain, 2, params, test.pos) == THRESHOLD_LOCKED_IN, test.signals)
            << std::hex << test.version;
    }
    EXPECT_EQ(VersionBitsMask(params, DEPLOY_TESTDUMMY), 0x10000000U);
}
