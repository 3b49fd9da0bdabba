#include "consensus/checkpoints.h"

#include <gtest/gtest.h>

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "header_chain.h"
#include "util/time.h"

TEST(Checkpoints, LastKnownOne)
{
    LOCK(cs_main);
    CCheckpointData data;
    data.mapHeightHash = {{10, uint256S("a")}, {20, uint256S("b")}, {30, uint256S("c")}};
    EXPECT_EQ(Checkpoints::GetLastCheckpoint(data), nullptr);
    mapBlockIndex.Add(uint256S("a"));
    const CBlockIndex* middle = mapBlockIndex.Add(uint256S("b"));
    EXPECT_EQ(Checkpoints::GetLastCheckpoint(data), middle);
    mapBlockIndex.clear();
}

TEST(Checkpoints, VerificationProgress)
{
    const int64_t now = GetSystemTimeInSeconds();
    CCheckpointData data;
    data.nLastCheckpointTime = now - 10 * 86400;
    data.nLastCheckpointTxs = 1000;
    data.dTxPerDay = 100;
    const struct {
        unsigned int txs;
        bool sigchecks;
        double progress;
    } cases[] = {
        {500, true, 500.0 / (1000 + 5 * 1000)},
        {500, false, 500.0 / (1000 + 1000)},
        {1000, true, 1000.0 / (1000 + 5 * 1000)},
        {1200, true, (1000 + 5 * 200.0) / (1000 + 5 * 200 + 5 * 400)},  // four days old
        {0, true, 0.0},
    };
    for (const auto& test : cases) {
        CBlockIndex tip;
        tip.nChainTx = test.txs;
        tip.nTime = now - 4 * 86400;
        EXPECT_NEAR(Checkpoints::GuessVerificationProgress(data, &tip, test.sigchecks),
                    test.progress, 1e-4)
            << test.txs;
    }
    EXPECT_EQ(Checkpoints::GuessVerificationProgress(data, nullptr), 0.0);

    // A network without figures: done, or not begun.
    CBlockIndex tip;
    tip.nTime = now + 60;
    EXPECT_EQ(Checkpoints::GuessVerificationProgress(CCheckpointData(), &tip), 0.0);
    tip.nChainTx = 1;
    EXPECT_EQ(Checkpoints::GuessVerificationProgress(CCheckpointData(), &tip), 1.0);
}
