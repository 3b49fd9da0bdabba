#include "storage/databases.h"
#include "validation/accept.h"
#include "validation/activate.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "primitives/merkle.h"
#include "serialize/streams.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "util/random.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "validation/disk/blockfiles.h"
#include "validation/globals.h"
#include "validation/reach.h"
#include "validation/tip.h"

namespace
{
std::string AcceptHeader(const CBlockHeader& header)
{
    LOCK(cs_main);
    CValidationState state;
    if (AcceptBlockHeader(header, state, Params())) return "";
    int score = 0;
    state.IsInvalid(score);
    return FormatStateMessage(state) + " " + std::to_string(score);
}

bool Accept(const CBlock& block, bool requested, bool& stored)
{
    LOCK(cs_main);
    CValidationState state;
    CBlockIndex* index = nullptr;
    const bool accepted = AcceptBlock(block, state, Params(), &index, requested, nullptr, nullptr);
    stored = index && index->nStatus & BLOCK_HAVE_DATA;
    return accepted;
}

class AcceptTest : public ChainTest
{
};

// Past the start of masternode production, and caught up.
class AcceptProducedTest : public testing::Test
{
protected:
    AcceptProducedTest()
    {
        tip = chain.Mine(g_nStartJPOSHeight + 10);
        EXPECT_FALSE(IsInitialBlockDownload());
    }

    // A header on top of another, told apart from the next one by its root.
    static CBlockHeader HeaderOn(const CBlockIndex* prev, int seconds = 30)
    {
        CBlockHeader header;
        header.nVersion = 4;
        header.hashPrevBlock = prev->GetBlockHash();
        header.hashMerkleRoot = GetRandHash();
        header.nTime = prev->nTime + seconds;
        header.nNonce = 1;
        return header;
    }

    const ScopedHeights heights{LowHeights()};
    TestChain chain;
    CBlockIndex* tip;
};
}  // namespace

TEST_F(AcceptTest, HeadersNeedASoundPredecessor)
{
    const CBlock first = chain.MakeBlock();
    EXPECT_EQ(AcceptHeader(first), "");
    EXPECT_EQ(AcceptHeader(first), "");
    CBlockIndex* index = LookupBlockIndex(first.GetHash());
    const CBlock second = chain.MakeBlock({}, index);

    index->nStatus |= BLOCK_FAILED_SELF;
    EXPECT_EQ(AcceptHeader(first), "duplicate (code 0) 0");
    EXPECT_EQ(AcceptHeader(second), "bad-prevblk (code 16) 100");
    index->nStatus &= ~BLOCK_FAILED_SELF;
    EXPECT_EQ(AcceptHeader(second), "");

    CBlock orphan = second;
    orphan.hashPrevBlock = GetRandHash();
    TestChain::Solve(orphan);
    EXPECT_EQ(AcceptHeader(orphan), "bad-prevblk (code 0) 0");
    // Without work in it, a header is not judged by its work.
    orphan.nBits = 0;
    EXPECT_EQ(AcceptHeader(orphan), "bad-prevblk (code 0) 0");
    orphan.nBits = 0x1d00ffff;
    EXPECT_EQ(AcceptHeader(orphan), "high-hash (code 16) 50");
}

TEST_F(AcceptTest, ABatchOfHeadersIsAnnouncedOnce)
{
    struct Listener : CValidationInterface {
        std::vector<const CBlockIndex*> best;
        void NotifyHeaderTip(const CBlockIndex* index, bool) override { best.push_back(index); }
    } listener;
    NotifyHeaderTip();
    RegisterValidationInterface(&listener);

    const CBlock first = chain.MakeBlock();
    AcceptHeader(first);
    const CBlock second = chain.MakeBlock({}, LookupBlockIndex(first.GetHash()));
    CBlockIndex* last = nullptr;
    CValidationState state;
    EXPECT_TRUE(ProcessNewBlockHeaders({first, second}, state, Params(), &last));
    EXPECT_EQ(last->GetBlockHash(), second.GetHash());
    EXPECT_TRUE(ProcessNewBlockHeaders({first}, state, Params()));
    EXPECT_EQ(listener.best, std::vector<const CBlockIndex*>{last});

    CBlock bad = chain.MakeBlock({}, last);
    bad.nBits = 0x1d00ffff;
    EXPECT_FALSE(ProcessNewBlockHeaders({bad}, state, Params(), &last));
    EXPECT_EQ(state.GetRejectReason(), "high-hash");
    UnregisterValidationInterface(&listener);
}

TEST_F(AcceptTest, ADamagedCopyDoesNotSpoilTheBlock)
{
    const CBlock block = chain.MakeBlock({}, chain.Mine());
    CMutableTransaction payment;
    payment.vin.emplace_back(GetRandHash(), 0);
    payment.vout.emplace_back(COIN, chain.script);
    const CTransaction& coinbase = block.vtx[0];
    const std::pair<std::vector<CTransaction>, std::string> copies[] = {
        {{coinbase, payment}, "bad-txnmrklroot"},
        {{}, "bad-cb-missing"},
        {{payment}, "bad-cb-missing"},
        {{coinbase, coinbase}, "bad-cb-multiple"},
    };
    for (const auto& [txs, reason] : copies) {
        CBlock damaged = block;
        damaged.vtx = txs;
        EXPECT_FALSE(chain.Submit(damaged));
        EXPECT_EQ(chain.RejectReason(), reason);
    }
    EXPECT_TRUE(chain.Submit(block));
    EXPECT_EQ(chainActive.Tip()->GetBlockHash(), block.GetHash());

    CBlock invalid = chain.MakeBlock();
    invalid.vtx.push_back(payment);
    invalid.vtx.push_back(invalid.vtx[0]);
    TestChain::Solve(invalid);
    EXPECT_FALSE(chain.Submit(invalid));
    EXPECT_EQ(chain.RejectReason(), "bad-cb-multiple");
    EXPECT_FALSE(chain.Submit(invalid));
    EXPECT_EQ(chain.RejectReason(), "duplicate");
}

TEST_F(AcceptTest, TheInnerNodesOfItsTreeDoNotSpoilABlock)
{
    // A producer can search for two ids that together read as one transaction.
    CMutableTransaction pair;
    pair.nVersion = 1;
    pair.vin.emplace_back(GetRandHash(), 0);
    pair.vout.emplace_back(COIN, CScript() << OP_1 << OP_1 << OP_1 << OP_1);
    CDataStream bytes(SER_NETWORK, PROTOCOL_VERSION);
    bytes << pair;
    std::vector<uint256> ids(2);
    bytes >> ids[0] >> ids[1];

    CBlock copy = chain.MakeBlock({}, chain.Mine());
    copy.vtx = {pair};
    TestChain::Solve(copy);
    ASSERT_EQ(copy.hashMerkleRoot, ComputeMerkleRoot(ids));
    EXPECT_FALSE(chain.Submit(copy));
    EXPECT_EQ(chain.RejectReason(), "bad-cb-missing");
    EXPECT_EQ(AcceptHeader(copy), "");
}

TEST_F(AcceptTest, BlocksThatNobodyAskedForMustBeWorthIt)
{
    const CBlockIndex* fork = chain.Mine();
    chain.Mine(2);
    bool stored;
    const CBlock weaker = chain.MakeBlock({}, fork);
    EXPECT_TRUE(Accept(weaker, false, stored));
    EXPECT_FALSE(stored);
    EXPECT_TRUE(Accept(weaker, true, stored));
    EXPECT_TRUE(stored);

    CBlockIndex* prev = chainActive.Tip();
    for (int ahead = 1; ahead < PRUNE_KEEP_BLOCKS; ++ahead) {
        const CBlock block = chain.MakeBlock({}, prev);
        SetMockTime(block.nTime);
        ASSERT_EQ(AcceptHeader(block), "");
        prev = LookupBlockIndex(block.GetHash());
    }
    const CBlock last = chain.MakeBlock({}, prev);
    EXPECT_TRUE(Accept(last, false, stored));
    EXPECT_TRUE(stored);
    EXPECT_TRUE(Accept(chain.MakeBlock({}, LookupBlockIndex(last.GetHash())), false, stored));
    EXPECT_FALSE(stored);
}

TEST_F(AcceptTest, BlocksWaitForTheirAncestors)
{
    const CBlock parent = chain.MakeBlock();
    AcceptHeader(parent);
    CBlockIndex* parentIndex = LookupBlockIndex(parent.GetHash());
    std::vector<CBlockIndex*> children;
    for (int i = 0; i < 2; ++i) {
        const CBlock child = chain.MakeBlock({}, parentIndex);
        EXPECT_TRUE(chain.Submit(child));
        children.push_back(LookupBlockIndex(child.GetHash()));
        EXPECT_EQ(children[i]->nChainTx, 0u);
    }
    EXPECT_EQ(mapBlocksUnlinked.count(parentIndex), 2u);
    EXPECT_EQ(chainActive.Height(), 0);

    EXPECT_TRUE(chain.Submit(parent));
    EXPECT_TRUE(mapBlocksUnlinked.empty());
    EXPECT_EQ(chainActive.Tip(), children[0]);  // the first to arrive
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(children[i]->nChainTx, parentIndex->nChainTx + 1);
        EXPECT_EQ(children[i]->nSequenceId, parentIndex->nSequenceId + 1 + i);
    }
}

TEST_F(AcceptTest, ABlockThatCannotBeStoredStopsTheNode)
{
    const std::filesystem::path file = GetBlockPosFilename(CDiskBlockPos(0, 0), "blk");
    std::filesystem::remove(file);
    std::filesystem::create_directory(file);
    const CBlock block = chain.MakeBlock();
    EXPECT_FALSE(chain.Submit(block));
    EXPECT_TRUE(ShutdownRequested());
    EXPECT_FALSE(LookupBlockIndex(block.GetHash())->nStatus & BLOCK_HAVE_DATA);
}

TEST_F(AcceptTest, TemplatesAreTestedWithoutATrace)
{
    CBlockIndex* tip = chain.Mine();
    const auto test = [&](const CBlock& block, CBlockIndex* prev) {
        LOCK(cs_main);
        CValidationState state;
        const bool valid = TestBlockValidity(state, Params(), block, prev, false, false);
        EXPECT_EQ(valid, state.GetRejectReason().empty() && prev == chainActive.Tip());
        return state.GetRejectReason();
    };
    CBlock block = chain.MakeBlock();
    EXPECT_EQ(test(block, tip), "");
    EXPECT_EQ(test(block, tip->pprev), "");
    CMutableTransaction greedy(block.vtx[0]);
    greedy.vout[0].nValue += 1;
    block.vtx[0] = greedy;
    EXPECT_EQ(test(block, tip), "bad-cb-amount");
    EXPECT_EQ(LookupBlockIndex(block.GetHash()), nullptr);
    EXPECT_FALSE(pcoinsTip->HaveCoins(block.vtx[0].GetHash()));
}

TEST_F(AcceptProducedTest, HeadersKeepTheirDistance)
{
    EXPECT_EQ(AcceptHeader(HeaderOn(tip, 27)), "bad-prevblk (code 16) 100");
    EXPECT_EQ(AcceptHeader(HeaderOn(tip, 28)), "");

    // Far below the tip a header brings the peer no penalty: the network may have left this chain.
    fCheckBlockIndex = false;
    tip = chain.Mine(1001);
    pblocktree->WriteSettledHeight(tip->nHeight);
    LoadSettledHeight();
    EXPECT_EQ(AcceptHeader(HeaderOn(chainActive[tip->nHeight - 1001])), "bad-prevblk (code 16) 0");
    EXPECT_EQ(AcceptHeader(HeaderOn(chainActive[tip->nHeight - 1000])), "");
    // Nor does a mined one, which is cheap by now.
    const CBlock mined = chain.MakeBlock({}, chainActive[50]);
    EXPECT_EQ(AcceptHeader(mined), "bad-prevblk (code 16) 0");
    EXPECT_EQ(LookupBlockIndex(mined.GetHash()), nullptr);
}

TEST_F(AcceptProducedTest, AFloodOfHeadersDoesNotKeepBlocksOut)
{
    int taken = 0;
    std::string refusal;
    while (refusal.empty() && taken < 100) {
        refusal = AcceptHeader(HeaderOn(tip));
        ++taken;
    }
    EXPECT_EQ(refusal, "too many headers at one height (code 259) 0");
    EXPECT_LT(taken, 30);

    const CBlock block = chain.MakeBlock();
    EXPECT_EQ(AcceptHeader(block), refusal);
    const size_t known = mapBlockIndex.size();
    CBlock forged = block;
    forged.vtx.clear();
    EXPECT_FALSE(chain.Submit(forged));
    EXPECT_EQ(mapBlockIndex.size(), known);
    EXPECT_TRUE(chain.Submit(block));
    EXPECT_EQ(chainActive.Tip()->GetBlockHash(), block.GetHash());

    // No producer forks at a height two days old, so fewer headers are taken there.
    tip = chainActive.Tip();
    SetMockTime(tip->nTime + 2 * 86400);
    EXPECT_EQ(AcceptHeader(HeaderOn(tip)), "");
    EXPECT_EQ(AcceptHeader(HeaderOn(tip)), "");
    EXPECT_EQ(AcceptHeader(HeaderOn(tip)), refusal);
}
