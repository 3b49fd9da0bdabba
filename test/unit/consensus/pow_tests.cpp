#include "consensus/pow.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <string_view>

#include "consensus/chainparams.h"
#include "header_chain.h"
#include "primitives/block.h"

namespace
{
constexpr uint32_t START_TIME = 1400000000;
constexpr uint32_t MAIN_LIMIT = 0x1e0fffff;
constexpr uint32_t REGTEST_LIMIT = 0x207fffff;

// Blocks that arrive unevenly and whose targets drift.
HeaderChain Uneven(int count, int tipHeight, int spacing, uint32_t nBits)
{
    uint32_t time = START_TIME;
    return HeaderChain(count, tipHeight, [&](CBlockIndex& entry) {
        time += spacing + int(int64_t(entry.nHeight) * 7919 % 101) - 50;
        entry.nTime = time;
        entry.nBits = nBits - int64_t(entry.nHeight) * 31 % 997;
    });
}

HeaderChain Steady(int count, int tipHeight, uint32_t nBits)
{
    return HeaderChain(count, tipHeight, [&](CBlockIndex& entry) {
        entry.nTime = START_TIME + entry.nHeight * 150;
        entry.nBits = nBits;
    });
}

uint32_t NextBits(const std::string& network, const CBlockIndex& tip, uint32_t headerDelay = 150)
{
    SelectParams(network);
    CBlockHeader header;
    header.nTime = tip.nTime + headerDelay;
    return GetNextWorkRequired(&tip, &header, Params().GetConsensus());
}
}  // namespace

// The expected values come from a separate calculation with numbers of unlimited size.
TEST(NextWork, GravityRules)
{
    const struct {
        int tipHeight, spacing;
        uint32_t nBits;
    } cases[] = {
        {20000, 150, 0x1c7ff9bf},  // steady pace: the whole window of 4032 blocks
        {20000, 100, 0x1c51e375},  {20000, 400, 0x1d0140a8},  {34138, 150, 0x1c7ff5f5},
        {34139, 150, 0x1c7b8b7d},  {807083, 150, 0x1c7b7004}, {807184, 150, 0x1c7ff733},
        {807283, 100, 0x1c531912}, {807284, 100, 0x1c5157da}, {900000, 400, 0x1d01443b},
    };
    for (const auto& test : cases) {
        HeaderChain chain = Uneven(5000, test.tipHeight, test.spacing, 0x1c7fff00);
        EXPECT_EQ(NextBits("main", chain.Tip()), test.nBits) << test.tipHeight;
    }
}

// Kept back for two hours, with the work of the 48 blocks that others mine meanwhile. The stamps
// may be two hours ahead, which is worth as many blocks again.
TEST(NextWork, NoTimesMakeABranchCheap)
{
    constexpr int BEFORE = 100, MOST = 1000, HONEST = 48;
    constexpr uint32_t HONEST_BITS = 0x1c7fff00;
    constexpr uint32_t LATEST = START_TIME + 4 * 3600;
    constexpr std::string_view IS_LATE = "110011000011001100100";
    const auto countBlocks = [&](const std::function<int64_t(const CBlockIndex&)>& earliestAfter) {
        int next = -BEFORE, made = 0;
        arith_uint256 work;
        const HeaderChain branch(BEFORE + MOST, 902000, [&](CBlockIndex& entry) {
            const int number = next++;
            entry.nTime = START_TIME + number * 150;
            entry.nBits = HONEST_BITS;
            if (number < 0) return;
            const CBlockIndex& prev = *entry.pprev;
            entry.nBits = NextBits("main", prev);
            entry.nTime = IS_LATE[number % IS_LATE.size()] == '1' ? LATEST : earliestAfter(prev);
            work += GetBlockProof(entry);
            CBlockIndex honest;
            honest.nBits = HONEST_BITS;
            if (work <= GetBlockProof(honest) * HONEST) ++made;
        });
        return made;
    };
    const auto byMedian = [](const CBlockIndex& prev) { return prev.GetPastMedianTime() + 1; };
    EXPECT_EQ(countBlocks(byMedian), MOST) << "these times are no danger";
    EXPECT_LT(countBlocks(GetEarliestTime), 2 * HONEST);
}

TEST(NextWork, TargetsThatFill256Bits)
{
    EXPECT_EQ(NextBits("regtest", Steady(5000, 15199, REGTEST_LIMIT).Tip()), 0x207ff7deU);
    EXPECT_EQ(NextBits("regtest", Steady(50, 40000, REGTEST_LIMIT).Tip()), 0x207aaaa9U);
}

TEST(NextWork, IntervalRule)
{
    // Main: the target moves at multiples of 576 only, by at most a factor of four.
    HeaderChain chain = Steady(577, 1151, 0x1c0fff00);
    EXPECT_EQ(NextBits("main", chain[575]), 0x1c0fff00U);
    EXPECT_EQ(NextBits("main", chain.Tip()), 0x1c0ff7e4U);
    chain.Tip().nTime += 10'000'000;
    EXPECT_EQ(NextBits("main", chain.Tip()), 0x1c3ffc00U);
    chain.Tip().nTime = START_TIME;
    EXPECT_EQ(NextBits("main", chain.Tip()), 0x1c03ffc0U);
    EXPECT_EQ(NextBits("main", Steady(577, 1151, MAIN_LIMIT - 1).Tip(), 150), 0x1e0ff8e1U);
    // Regtest never moves it.
    EXPECT_EQ(NextBits("regtest", Steady(577, 1151, 0x1c0fff00).Tip()), 0x1c0fff00U);
    // Around the fork block the rule comes back and repeats the easy target of that block.
    EXPECT_EQ(NextBits("main", Steady(30, 807084, 0x1e0ffff0).Tip()), 0x1e0ffff0U);
    EXPECT_EQ(NextBits("main", Steady(30, 807183, 0x1e0ffff0).Tip()), 0x1e0ffff0U);
}

TEST(NextWork, LateBlocksOfTheTestNetwork)
{
    HeaderChain chain = Steady(100, 1000, 0x1c0fff00);
    EXPECT_EQ(NextBits("test", chain.Tip(), 300), 0x1c0fff00U);
    EXPECT_EQ(NextBits("test", chain.Tip(), 301), MAIN_LIMIT);
    // Easy exceptions do not set the target of those that follow.
    for (int i = 90; i < 100; ++i) chain[i].nBits = MAIN_LIMIT;
    EXPECT_EQ(NextBits("test", chain.Tip(), 300), 0x1c0fff00U);

    // Its gravity rule begins at 4001.
    EXPECT_EQ(NextBits("test", Steady(100, 3999, 0x1c0fff00).Tip()), 0x1c0fff00U);
    EXPECT_NE(NextBits("test", Steady(100, 4000, 0x1c0fff00).Tip()), 0x1c0fff00U);
}

TEST(ProofOfWork, Check)
{
    SelectParams("main");
    const Consensus::Params& params = Params().GetConsensus();
    const uint256 target = ArithToUint256(arith_uint256().SetCompact(0x1c7fff00));
    const uint256 above = ArithToUint256(arith_uint256().SetCompact(0x1c7fff00) + 1);
    const struct {
        const char* name;
        uint256 hash;
        uint32_t nBits;
        bool valid;
    } cases[] = {
        {"on the target", target, 0x1c7fff00, true},
        {"above the target", above, 0x1c7fff00, false},
        {"the limit", uint256(), MAIN_LIMIT, true},
        {"above the limit", uint256(), MAIN_LIMIT + 1, false},
        {"zero", uint256(), 0, false},
        {"negative", uint256(), 0x1c800001, false},
        {"too large", uint256(), 0xff7fffff, false},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(CheckProofOfWork(test.hash, test.nBits, params), test.valid) << test.name;
    }
}

TEST(ProofOfWork, WorkAndTime)
{
    SelectParams("main");
    const Consensus::Params& params = Params().GetConsensus();
    CBlockIndex easy, produced, low, high;
    easy.nBits = REGTEST_LIMIT;
    EXPECT_EQ(GetBlockProof(easy), 2);
    EXPECT_EQ(GetBlockProof(produced), 0);

    low.SetMinedWork(100);
    high.SetMinedWork(110);
    EXPECT_EQ(GetBlockProofEquivalentTime(high, low, easy, params), 750);
    EXPECT_EQ(GetBlockProofEquivalentTime(low, high, easy, params), -750);
    constexpr int64_t LONGEST = std::numeric_limits<int64_t>::max();
    EXPECT_EQ(GetBlockProofEquivalentTime(high, low, produced, params), LONGEST);
    EXPECT_EQ(GetBlockProofEquivalentTime(low, high, produced, params), -LONGEST);
    EXPECT_EQ(GetBlockProofEquivalentTime(low, low, produced, params), 0);
    high.SetMinedWork(arith_uint256(1) << 100);
    EXPECT_EQ(GetBlockProofEquivalentTime(high, low, easy, params), LONGEST);

    low.nTime = 10;
    high.nTime = 4000000000;
    EXPECT_EQ(GetBlockJPOSEquivalentTime(high, low), 3999999990);
    EXPECT_EQ(GetBlockJPOSEquivalentTime(low, high), -3999999990);
}
