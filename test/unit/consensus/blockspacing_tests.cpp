#include "consensus/blockspacing.h"

#include <gtest/gtest.h>

#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/superblocks.h"

TEST(BlockSpacing, CountsAroundTheStartOfProduction)
{
    constexpr int START = 1092826;
    constexpr int FIRST_SUPERBLOCK = START + (1096656 - START) * 5;
    const struct {
        std::string network;
        int height, confirmations, masternodeConfirmations, superblockCycle;
    } cases[] = {
        {"main", START - 16, 1, 15, 16616},
        {"main", START - 15, 1, 75, 16616},
        {"main", START - 1, 1, 75, 16616},
        {"main", START, 5, 75, 31936},
        {"main", FIRST_SUPERBLOCK, 5, 75, 31936},
        {"main", FIRST_SUPERBLOCK + 1, 5, 75, 83080},
        {"test", START - 2, 1, 1, 24},
        {"test", START - 1, 1, 5, 24},
        {"regtest", FIRST_SUPERBLOCK + 1, 5, 5, 50},
    };
    for (const auto& test : cases) {
        SelectParams(test.network);
        EXPECT_EQ(ConvertBlockNum(), 5);
        EXPECT_EQ(ConvertBlockConfirmationsByHeight(test.height), test.confirmations);
        EXPECT_EQ(ConvertMasternodeConfirmationsByHeight(test.height, Params().GetConsensus()),
                  test.masternodeConfirmations)
            << test.height;
        EXPECT_EQ(ConvertSuperblockCycle(test.height), test.superblockCycle) << test.height;
    }
}

TEST(Superblocks, AreFoundAcrossTheStartOfProduction)
{
    SelectParams("main");
    const std::pair<int, std::array<int, 2>> cases[] = {
        {-1, {0, 631408}},
        {631407, {0, 631408}},
        {631408, {631408, 648024}},
        // In between a cycle of another length holds, of which no multiple lies there.
        {1080040, {1080040, 1163120}},
        {1100000, {1080040, 1163120}},
        {1163120, {1163120, 1246200}},
    };
    for (const auto& [height, around] : cases) {
        EXPECT_EQ((std::array{GetLastSuperblockHeight(height), GetNextSuperblockHeight(height)}),
                  around)
            << height;
    }
}

TEST(Heights, FirstProtocolEndsBelowItsSuccessor)
{
    EXPECT_TRUE(IsProtocolV0(809219));
    EXPECT_FALSE(IsProtocolV0(809220));
}
