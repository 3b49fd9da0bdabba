/*
 * Checks the rules a block must meet: those on the block alone, those on its header and
 * transactions given its parent, and those on time, version majorities and checkpoints. Begin
 * selects a network, builds a synthetic chain up to prev and sets the mock clock to the time that
 * MakeBlock gives its blocks. A test then spoils one thing and compares the text that Outcome
 * makes of the result. Network parameters, clock and version-bits cache are global, so what a test
 * sets there reaches the checks without being passed on.
 */
#include "validation/block_check.h"

#include "consensus/pow.h"
#include "consensus/validation_state.h"
#include "net/timedata.h"
#include "primitives/merkle.h"
#include "support/heights.h"
#include "support/syntheticchain.h"
#include "validation/globals.h"

namespace
{
// After so many seconds the regression-test network takes a block of the least difficulty.
constexpr int LATE = 301;

class BlockCheckTest : public SyntheticChain
{
protected:
    BlockCheckTest() { Begin("regtest", 100); }

    void Begin(const std::string& network, int tipHeight)
    {
        SelectParams(network);
        // The second argument is 101 for a tip at 100, as many as the heights from 0, but stops at
        // 1100 for a tip at 68588.
        prev = MakeChain(tipHeight, std::min(tipHeight + 1, 1100));
        SetMockTime(prev->nTime + LATE);
    }

    CBlock MakeBlock() const
    {
        CMutableTransaction coinbase;
        coinbase.vin.emplace_back(COutPoint(), CScript() << int64_t{prev->nHeight + 1} << OP_0);
        coinbase.vout.emplace_back(COIN, CScript() << OP_1);
        CBlock block;
        block.nVersion = 4;
        block.hashPrevBlock = prev->GetBlockHash();
        block.nTime = prev->nTime + LATE;
        // The time goes in first because the difficulty asked for may depend on it. Root and nonce
        // stay unset, so a test that needs them calls BlockMerkleRoot and then Mine.
        block.nBits = GetNextWorkRequired(prev, &block, Params().GetConsensus());
        block.vtx = {coinbase};
        return block;
    }

    // A payment whose signature script is as given.
    static CTransaction Payment(const CScript& scriptSig = CScript() << OP_1)
    {
        CMutableTransaction tx;
        tx.vin.emplace_back(GetRandHash(), 0, scriptSig);
        tx.vout.emplace_back(COIN, CScript() << OP_1);
        return tx;
    }

    // Comes after the edits and the merkle root, for both change the hash that has to meet the
    // target.
    static void Mine(CBlock& block)
    {
        do {
            ++block.nNonce;
            block.UpdateHash();
        } while (UintToArith256(block.GetHash()) > arith_uint256().SetCompact(block.nBits));
    }

    static CScript Repeated(opcodetype opcode, size_t count)
    {
        CScript script;
        script.resize(count);
        std::fill(script.begin(), script.end(), opcode);
        return script;
    }

    // Adds a transaction that brings the block to exactly that size.
    static void PadTo(CBlock& block, size_t size)
    {
        // Measures the block with a script of 100000 bytes, then corrects the length by the
        // difference: were the block 100300 bytes and 1000000 wanted, the script would get 999700.
        // Both lengths must be at least 65536, so that their own encoding takes the same five
        // bytes.
        block.vtx.push_back(Payment(Repeated(OP_NOP, 100000)));
        const size_t now = GetSerializeSize(block, SER_NETWORK, PROTOCOL_VERSION);
        block.vtx.back() = Payment(Repeated(OP_NOP, 100000 + size - now));
        ASSERT_EQ(GetSerializeSize(block, SER_NETWORK, PROTOCOL_VERSION), size);
    }

    // Empty for a pass, else the reason, the score and perhaps the mark for corruption. Also makes
    // sure that the return value and the state agree.
    static std::string Outcome(bool passed, const CValidationState& state)
    {
        int score = 0;
        state.IsInvalid(score);
        EXPECT_EQ(passed, state.IsValid());
        return passed ? ""
                      : state.GetRejectReason() + " " + std::to_string(score) +
                            (state.MayBeCorrupted() ? " corrupted" : "");
    }
    std::string Check(const CBlock& block) const
    {
        CValidationState state;
        return Outcome(CheckBlock(block, prev->nHeight + 1, state), state);
    }
    std::string CheckInContext(const CBlock& block) const
    {
        CValidationState state;
        return Outcome(ContextualCheckBlock(block, state, prev), state);
    }
    std::string CheckHeaderInContext(const CBlockHeader& header) const
    {
        CValidationState state;
        return Outcome(ContextualCheckBlockHeader(header, state, prev), state);
    }

    CBlockIndex* prev = nullptr;
};
}  // namespace

TEST_F(BlockCheckTest, EachRuleGivesItsReason)
{
    const struct {
        const char* expected;
        std::function<void(CBlock&)> edit;
    } cases[] = {
        {"", [](CBlock&) {}},
        {"bad-cb-missing 100", [](CBlock& block) { block.vtx.clear(); }},
        {"bad-cb-missing 100", [](CBlock& block) { block.vtx[0] = Payment(); }},
        {"bad-cb-multiple 100", [](CBlock& block) { block.vtx.push_back(block.vtx[0]); }},
        // Two equal transactions at the end have the root of one.
        {"bad-txns-duplicate 100 corrupted",
         [](CBlock& block) {
             // Coinbase, A, B, B: with three transactions the tree pairs B with itself, so both
             // lists have one root. The header may thus belong to a good block, which is why the
             // failure is marked as corruption.
             block.vtx.push_back(Payment());
             block.vtx.push_back(Payment());
             block.vtx.push_back(block.vtx[2]);
         }},
        {"bad-txns-oversize 100", [](CBlock& block) { PadTo(block, 2000000); }},
        {"bad-blk-length 100", [](CBlock& block) { PadTo(block, 2000001); }},
        {"", [](CBlock& block) { block.vtx.push_back(Payment(Repeated(OP_CHECKSIG, 40000))); }},
        {"bad-blk-sigops 100",
         [](CBlock& block) { block.vtx.push_back(Payment(Repeated(OP_CHECKSIG, 40001))); }},
    };
    for (const auto& c : cases) {
        CBlock block = MakeBlock();
        c.edit(block);
        // Redone after the edit, root before nonce, so that the edited rule is what fails.
        block.hashMerkleRoot = BlockMerkleRoot(block);
        Mine(block);
        EXPECT_EQ(Check(block), c.expected) << &c - cases;
    }

    CBlock block = MakeBlock();
    Mine(block);
    EXPECT_EQ(Check(block), "bad-txnmrklroot 100 corrupted");
    // The block is not mined again, so its hash misses the new target. This is reported before the
    // root, which is still wrong.
    block.nBits = 0x1d00ffff;
    EXPECT_EQ(Check(block), "high-hash 50");
}

TEST_F(BlockCheckTest, NewBlocksWaitForTheirTime)
{
    const auto check = [this](const CBlockIndex* parent, int secondsAhead) {
        CBlockHeader header;
        header.hashPrevBlock = parent->GetBlockHash();
        header.nTime = GetTime() + secondsAhead;
        CValidationState state;
        return Outcome(CheckBlockTime(header, state), state);
    };
    EXPECT_EQ(check(prev, 7200), "");
    // No score and a mark for corruption, since the same block may become acceptable as the clock
    // moves on.
    EXPECT_EQ(check(prev, 7201), "time-too-new 0 corrupted");
}

TEST_F(BlockCheckTest, APassedBlockIsNotCheckedAgain)
{
    CBlock block = MakeBlock();
    CValidationState state;
    EXPECT_TRUE(CheckBlock(block, 101, state, false, false));
    // The pass above left out proof of work and merkle root, so it must not be remembered as a
    // full one.
    EXPECT_FALSE(CheckBlock(block, 101, state));
    block.hashMerkleRoot = BlockMerkleRoot(block);
    Mine(block);
    EXPECT_EQ(Check(block), "");
    // Without transactions a new block gives bad-cb-missing, but this one remembers that it has
    // passed. For another case make a new block instead of editing one that was checked.
    block.vtx.clear();
    EXPECT_EQ(Check(block), "");
}

TEST_F(BlockCheckTest, HeadersFitTheirPredecessor)
{
    CBlock block = MakeBlock();
    EXPECT_EQ(CheckHeaderInContext(block), "");
    block.nTime = prev->GetPastMedianTime();
    EXPECT_EQ(CheckHeaderInContext(block), "time-too-old 0");
    block = MakeBlock();
    block.nBits -= 1;
    EXPECT_EQ(CheckHeaderInContext(block), "bad-diffbits 100");
}

TEST_F(BlockCheckTest, NoMinedBlockIsOlderThanItsParent)
{
    for (const int exactRules : {101, 102}) {
        SwitchHeights heights;
        heights.exactRules = exactRules;
        const ScopedHeights scope(heights);
        // The block stands at height 101, so it falls under the exact rules when they begin at 101
        // and not when they begin at 102. The network is selected again once the heights are set.
        SelectParams("regtest");
        CBlock block = MakeBlock();
        for (const int seconds : {0, 1}) {
            block.nTime = prev->nTime - seconds;
            // The required difficulty may follow the time, so it is renewed and the time alone can
            // fail.
            block.nBits = GetNextWorkRequired(prev, &block, Params().GetConsensus());
            const bool isRefused = seconds > 0 && exactRules == 101;
            EXPECT_EQ(CheckHeaderInContext(block), isRefused ? "time-too-old 0" : "");
        }
    }
}

TEST_F(BlockCheckTest, OldVersionsEndWithTheMajority)
{
    Begin("regtest", 1200);
    const Consensus::Params& params = Params().GetConsensus();
    EXPECT_TRUE(IsSuperMajority(4, prev, 1000, params));
    EXPECT_FALSE(IsSuperMajority(4, prev, 1001, params));  // beyond the window
    EXPECT_FALSE(IsSuperMajority(5, prev, 1, params));

    CBlock block = MakeBlock();
    block.nVersion = 3;
    CValidationState state;
    EXPECT_FALSE(ContextualCheckBlockHeader(block, state, prev));
    EXPECT_EQ(FormatStateMessage(state), "bad-version (code 17)");

    block = MakeBlock();
    EXPECT_EQ(CheckInContext(block), "");
    CMutableTransaction coinbase(block.vtx[0]);
    coinbase.vin[0].scriptSig = CScript() << int64_t{1200} << OP_0;
    block.vtx[0] = coinbase;
    EXPECT_EQ(CheckInContext(block), "bad-cb-height 100");
}

// The result does not depend on earlier checks, on that branch or on another one.
TEST_F(BlockCheckTest, VersionsAreCountedOnTheBranchOfEachBlock)
{
    constexpr int WINDOW = 10;
    Consensus::Params params = Params().GetConsensus();
    params.nVersionWindowBlocks = WINDOW;
    // Pins the count from both sides: that many are found and one more is not.
    const auto expectCount = [&](int version, const CBlockIndex* last, int count) {
        EXPECT_TRUE(IsSuperMajority(version, last, count, params)) << last->nHeight;
        EXPECT_FALSE(IsSuperMajority(version, last, count + 1, params)) << last->nHeight;
    };
    for (int height = 0; height <= prev->nHeight; ++height) {
        expectCount(4, prev->GetAncestor(height), std::min(height + 1, WINDOW));
    }

    std::vector<CBlockIndex*> older{prev}, newer{prev};
    for (int i = 1; i <= WINDOW + 2; ++i) {
        older.push_back(AddEntry(older.back(), prev->nHeight + i, prev->nTime + i));
        older.back()->nVersion = 3;
        newer.push_back(AddEntry(newer.back(), prev->nHeight + i, prev->nTime + i));
        newer.back()->nVersion = 5;
        // At i = 3 the window holds three entries of version 3 and seven of version 4, so 7 are at
        // least 4. On the newer branch all ten are at least 4 and three are at least 5.
        expectCount(4, older.back(), std::max(WINDOW - i, 0));
        expectCount(4, newer.back(), WINDOW);
        expectCount(5, newer.back(), std::min(i, WINDOW));
    }
    // Asks again from the fork upwards, now that the later entries exist and have been counted.
    for (int i = 0; i <= WINDOW + 2; ++i) expectCount(4, older[i], std::max(WINDOW - i, 0));
    for (int i = 0; i <= WINDOW + 2; ++i) expectCount(5, newer[i], std::min(i, WINDOW));
}

TEST_F(BlockCheckTest, TheMainNetworkToleratedRoundingOnce)
{
    for (const int tip : {68588, 68589}) {
        Begin("main", tip);
        const CBlock block = MakeBlock();
        const uint32_t mantissa = block.nBits & 0x7fffff;
        for (const auto& [share, tolerated] :
             {std::pair(0.4, false), {0.6, true}, {1.0, true}, {1.4, true}, {1.6, false}}) {
            CBlock other = block;
            other.nBits = block.nBits - mantissa + uint32_t(mantissa * share);
            // Block 68589 may miss the required target by some margin, 0.6 to 1.4 of it here,
            // while block 68590 must match it. A share of 1.0 gives back the exact mantissa, as a
            // double holds 23 bits without loss.
            const bool passes = tip == 68588 ? tolerated : share == 1.0;
            EXPECT_EQ(CheckHeaderInContext(other), passes ? "" : "bad-diffbits 100")
                << tip << " " << share;
        }
    }
}

TEST_F(BlockCheckTest, LimitsGrowWithTheDeployment)
{
    const auto withPayment = [this](const CScript& script) {
        CBlock block = MakeBlock();
        block.vtx.push_back(Payment(script));
        return block;
    };
    const auto ofSize = [this](size_t size) {
        CBlock block = MakeBlock();
        PadTo(block, size);
        return block;
    };
    EXPECT_EQ(CheckInContext(ofSize(1000000)), "");
    EXPECT_EQ(CheckInContext(ofSize(1000001)), "bad-blk-length 100");
    EXPECT_EQ(CheckInContext(withPayment(Repeated(OP_CHECKSIG, 20000))), "");
    EXPECT_EQ(CheckInContext(withPayment(Repeated(OP_CHECKSIG, 20001))), "bad-blk-sigops 100");

    // The state of the first window.
    versionbitscache.maps[Consensus::DEPLOY_VIP0001][nullptr] = THRESHOLD_ACTIVE;
    EXPECT_EQ(CheckInContext(withPayment(Repeated(OP_CHECKSIG, 40000))), "");
    EXPECT_EQ(CheckInContext(withPayment(Repeated(OP_CHECKSIG, 40001))), "bad-blk-sigops 100");
    // The length of the block passes now, and the limit on a single transaction refuses the
    // padding instead.
    EXPECT_EQ(CheckInContext(ofSize(1000001)), "bad-txns-oversized 100");
}

TEST_F(BlockCheckTest, TransactionsAreFinalByTheBlocksTimeOrTheMedian)
{
    CBlock block = MakeBlock();
    CMutableTransaction tx(Payment());
    // With the highest sequence number in all inputs the lock time would be ignored.
    tx.vin[0].nSequence = 0;
    tx.nLockTime = block.nTime - 1;
    block.vtx.push_back(tx);
    EXPECT_EQ(CheckInContext(block), "");
    versionbitscache.maps[Consensus::DEPLOY_CSV][nullptr] = THRESHOLD_ACTIVE;
    // The lock time is now held against the median time of the earlier blocks, which lies before
    // the block's own time.
    EXPECT_EQ(CheckInContext(block), "bad-txns-nonfinal 10");
}

TEST_F(BlockCheckTest, NoForksBelowACheckpoint)
{
    const CChainParams params = Params("main");
    const auto& [height, hash] = *params.Checkpoints().mapHeightHash.rbegin();
    CValidationState state;
    // A child of this entry would stand one below the checkpoint. It is refused once the
    // checkpoint's block is in the index, and not before.
    CBlockIndex* before = AddEntry(nullptr, height - 2, 0);
    EXPECT_TRUE(CheckIndexAgainstCheckpoint(before, state, params));
    mapBlockIndex.Add(hash)->nHeight = height;
    EXPECT_FALSE(CheckIndexAgainstCheckpoint(before, state, params));
    EXPECT_EQ(Outcome(false, state), "checkpoint mismatch 0");
    // The child now stands at the checkpoint's height and no longer below it.
    before->nHeight = height - 1;
    CValidationState passed;
    EXPECT_TRUE(CheckIndexAgainstCheckpoint(before, passed, params));
}
