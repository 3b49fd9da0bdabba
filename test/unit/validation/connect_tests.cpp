#include "validation/connect.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/subsidy.h"
#include "consensus/validation_state.h"
#include "keys/address.h"
#include "script/standard.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/chainstate.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "util/time.h"
#include "validation/accept.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/inputs.h"
#include "validation/payee_feed.h"

#include <boost/thread/thread.hpp>

#include <fstream>

namespace
{
// With every optional index.
class ConnectTest : public ChainTest
{
protected:
    ConnectTest() { fAddressIndex = fSpentIndex = fTimestampIndex = true; }
    ~ConnectTest() override
    {
        fAddressIndex = fSpentIndex = fTimestampIndex = false;
        nScriptCheckThreads = 0;
    }

    bool Invalidate(CBlockIndex* index)
    {
        LOCK(cs_main);
        CValidationState state;
        return InvalidateBlock(state, Params().GetConsensus(), index);
    }

    // Spends a coinbase that is old enough, with a signature that does not fit.
    CTransaction Forge(int height) const
    {
        CMutableTransaction tx(chain.Spend(chain.Coinbase(height)));
        tx.vout[0].nValue -= 1;
        return tx;
    }
};

// The block's masternode gets its share in the second output.
void PayMasternode(CBlock& block, int height, const CKeyID& key)
{
    CMutableTransaction coinbase(block.vtx[0]);
    const CAmount payment = GetMasternodePayment(height, coinbase.vout[0].nValue);
    coinbase.vout[0].nValue -= payment;
    coinbase.vout.emplace_back(payment, GetScriptForDestination(key));
    block.vtx[0] = coinbase;
    TestChain::Solve(block);
}
}  // namespace

TEST_F(ConnectTest, DisconnectionRestoresEverything)
{
    chain.Mine(103);
    std::vector<ChainState> states{ChainState::Now()};
    std::vector<CBlockIndex*> blocks;
    // Spends whole transactions and parts of them, within one block and across blocks.
    const CTransaction split = chain.Spend(chain.Coinbase(1), 100000, 0, 3);
    const CTransaction first = chain.Spend(split, 100000, 1);
    const CTransaction second = chain.Spend(chain.Coinbase(2));
    const std::vector<std::vector<CTransaction>> contents{
        {split, first}, {second, chain.Spend(second), chain.Spend(split, 100000, 0)}, {}};
    for (const auto& txs : contents) {
        blocks.push_back(chain.Mine(1, txs));
        states.push_back(ChainState::Now());
    }
    for (size_t i = blocks.size(); i-- > 0;) {
        EXPECT_NE(states[i], states[i + 1]);
        EXPECT_TRUE(Invalidate(blocks[i]));
        EXPECT_EQ(ChainState::Now(), states[i]) << i;
    }
}

TEST_F(ConnectTest, RefusesWithReasonAndLeavesNoTrace)
{
    chain.Mine(104);
    const CTransaction good = chain.Spend(chain.Coinbase(1));
    CMutableTransaction unknown(good);
    unknown.vin[0].prevout.n = 7;
    const struct {
        const char* reason;
        std::vector<CTransaction> txs;
        CAmount extraReward = 0;
        int threads = 0;
    } cases[] = {
        {"3-bad-txns-inputs-spent", {unknown}},
        {"3-bad-txns-inputs-spent", {good, chain.Spend(chain.Coinbase(1), 5)}},
        {"3-bad-txns-inputs-spent", {chain.Spend(good), good}},
        {"bad-cb-amount", {good}, 100001},
        {"bad-txns-premature-spend-of-coinbase", {chain.Spend(chain.Coinbase(50))}},
        {"mandatory-script-verify-flag-failed (Script evaluated without error but finished with a "
         "false/empty top stack element)",
         {good, Forge(2)}},
        {"", {good, Forge(2)}, 0, 2},
    };
    const ChainState before = ChainState::Now();
    boost::thread_group workers;
    for (int i = 0; i < 2; ++i) workers.create_thread(ThreadScriptCheck);
    for (const auto& test : cases) {
        nScriptCheckThreads = test.threads;
        CBlock block = chain.MakeBlock(test.txs);
        CMutableTransaction coinbase(block.vtx[0]);
        coinbase.vout[0].nValue += test.extraReward;
        block.vtx[0] = coinbase;
        TestChain::Solve(block);
        chain.Submit(block);
        EXPECT_EQ(chain.RejectReason(), test.reason);
        LOCK(cs_main);
        EXPECT_TRUE(LookupBlockIndex(block.GetHash())->nStatus & BLOCK_FAILED_SELF) << test.reason;
        EXPECT_EQ(ChainState::Now(), before);
    }
    // The fee may be claimed to the last unit.
    CBlock block = chain.MakeBlock({good});
    CMutableTransaction coinbase(block.vtx[0]);
    coinbase.vout[0].nValue += 100000;
    block.vtx[0] = coinbase;
    TestChain::Solve(block);
    EXPECT_TRUE(chain.Submit(block));
    workers.interrupt_all();
    workers.join_all();
}

TEST_F(ConnectTest, RefusesAStoredBlockThatIsOlderThanItsParent)
{
    {
        SwitchHeights older;
        older.exactRules = 1000;
        const ScopedHeights scope(older);
        SelectParams("regtest");
        chain.Mine(5);
        CBlock block = chain.MakeBlock();
        block.nTime = chainActive.Tip()->nTime - 1;
        TestChain::Solve(block);
        ASSERT_TRUE(chain.Submit(block)) << chain.RejectReason();
    }
    SelectParams("regtest");
    CBlockIndex* const stored = chainActive.Tip();
    EXPECT_TRUE(Invalidate(stored));
    CValidationState state;
    EXPECT_TRUE(ReconsiderBlock(state, stored));
    EXPECT_TRUE(ActivateBestChain(state, Params()));
    EXPECT_EQ(chainActive.Height(), 5);
}

TEST_F(ConnectTest, ATestedTemplateLeavesNoTrace)
{
    chain.Mine(101);
    const ChainState before = ChainState::Now();
    LOCK(cs_main);
    for (const bool valid : {true, false}) {
        const CBlock block = chain.MakeBlock({valid ? chain.Spend(chain.Coinbase(1)) : Forge(1)});
        CValidationState state;
        EXPECT_EQ(TestBlockValidity(state, Params(), block, chainActive.Tip()), valid);
    }
    EXPECT_EQ(ChainState::Now(), before);
}

TEST_F(ConnectTest, DamagedUndoDataChangesNothing)
{
    chain.Mine(102);
    CBlockIndex* tip = chain.Mine(1, {chain.Spend(chain.Coinbase(1))});
    const ChainState before = ChainState::Now();
    LOCK(cs_main);
    CBlock block;
    ASSERT_TRUE(ReadBlockFromDisk(block, tip, Params().GetConsensus()));
    const auto disconnect = [&](CCoinsViewCache& view) {
        CValidationState state;
        return DisconnectBlock(block, state, tip, view);
    };
    {
        // The coins are not those that the block left.
        CCoinsViewCache view(pcoinsTip.get());
        view.ModifyCoins(block.vtx[1].GetHash())->vout[0].nValue += 1;
        EXPECT_FALSE(disconnect(view));
        bool clean = true;
        CCoinsViewCache checked(pcoinsTip.get());
        checked.ModifyCoins(block.vtx[1].GetHash())->vout[0].nValue += 1;
        CValidationState state;
        EXPECT_TRUE(DisconnectBlock(block, state, tip, checked, &clean));
        EXPECT_FALSE(clean);
    }
    EXPECT_EQ(ChainState::Now(), before);

    const auto path = GetBlockPosFilename(CDiskBlockPos(tip->nFile, 0), "rev");
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(pblocktree->ReadUndoPos(*tip) + 5);
    file.put('\x55');
    file.close();
    CCoinsViewCache view(pcoinsTip.get());
    EXPECT_FALSE(disconnect(view));
    EXPECT_EQ(ChainState::Now(), before);
}

TEST(AssumedValid, ScriptsAreSkippedOnceABlockIsOld)
{
    const ScopedHeights heights(LowHeights());
    TestChain chain;
    chain.Mine(g_nStartJPOSHeight);
    CMutableTransaction forged(chain.Spend(chain.Coinbase(50)));
    forged.vout[0].nValue -= 1;
    const CBlock block = chain.MakeBlock({forged});
    CBlockHeader next;
    next.nVersion = block.nVersion;
    next.hashPrevBlock = block.GetHash();

    // Two weeks later to the second, and a second more.
    for (const int64_t age : {1209600, 1209601}) {
        next.nTime = block.nTime + age;
        next.nNonce = 1;
        pindexBestHeader = chainActive.Tip();  // or the first sibling would stay the best
        next.UpdateHash();
        SetMockTime(next.nTime);
        CValidationState state;
        ASSERT_TRUE(ProcessNewBlockHeaders({block, next}, state, Params()));
        hashAssumeValid = next.GetHash();
        LOCK(cs_main);
        CCoinsViewCache view(pcoinsTip.get());
        EXPECT_EQ(ConnectBlock(block, state, LookupBlockIndex(block.GetHash()), view, true),
                  age > 1209600);
    }
    hashAssumeValid.SetNull();
}

TEST(PayeeRecords, FollowTheActiveChain)
{
    const ScopedHeights heights(LowHeights());
    TestChain chain;
    const CKeyID a(uint160(std::vector<unsigned char>(20, 1)));
    const CKeyID b(uint160(std::vector<unsigned char>(20, 2)));
    chain.Mine(g_nSaveMasternodePayeeHeight);
    EXPECT_TRUE(gAllPayeeInfoMap.empty());
    // The history is complete, wherever the first payment stands.
    const int firstHeight = g_nSaveMasternodePayeeHeight;
    EXPECT_EQ(g_nLocalStartSavePayeeHeight, firstHeight);

    std::map<const CBlockIndex*, std::map<std::string, CMasternodePayee_IndexValue>> moments;
    const auto pay = [&](const CKeyID& key) {
        CBlock block = chain.MakeBlock();
        PayMasternode(block, chainActive.Height() + 1, key);
        EXPECT_TRUE(chain.Submit(block));
        moments[chainActive.Tip()] = gAllPayeeInfoMap;
        return chainActive.Tip();
    };
    const auto expectEarlierMoments = [&] {
        LOCK(cs_main);
        for (const auto& [block, payees] : moments) {
            EXPECT_EQ(GetPayeesAt(*block), payees) << block->nHeight;
        }
    };
    chain.Mine(3);
    pay(a);
    CBlockIndex* second = pay(a);
    const auto afterSecond = gAllPayeeInfoMap;
    EXPECT_EQ(afterSecond, (std::map<std::string, CMasternodePayee_IndexValue>{
                               {a.ToString(), {second->nHeight, second->GetBlockTime(), 2}}}));
    EXPECT_EQ(g_nLocalStartSavePayeeHeight, firstHeight);

    CBlockIndex* third = pay(b);
    pay(a);
    expectEarlierMoments();
    {
        LOCK(cs_main);
        CValidationState state;
        EXPECT_TRUE(InvalidateBlock(state, Params().GetConsensus(), third));
    }
    EXPECT_EQ(gAllPayeeInfoMap, afterSecond) << "the stale blocks left nothing behind";
    expectEarlierMoments();

    gAllPayeeInfoMap.clear();
    g_nLocalStartSavePayeeHeight = 0;
    FlushStateToDisk();
    ASSERT_TRUE(chain.Restart());
    EXPECT_EQ(gAllPayeeInfoMap, afterSecond);
    EXPECT_EQ(g_nLocalStartSavePayeeHeight, firstHeight);
}
