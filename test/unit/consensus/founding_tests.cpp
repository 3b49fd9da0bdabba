// A founder runs these (docs/founding.md): with the values that fail here no network can live. What
// is at stake on the main network alone is checked there.
#include <gtest/gtest.h>

#include <set>
#include <string>

#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/deployment.h"
#include "consensus/heights.h"
#include "keys/ecc_context.h"
#include "keys/pubkey.h"
#include "primitives/block.h"
#include "primitives/transaction.h"
#include "util/arith_uint256.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"

namespace
{
const std::string MAIN = "main";
const std::string NETWORKS[] = {MAIN, "test", "regtest"};
}  // namespace

TEST(Founding, GenesisBlocksHaveTheirNonces)
{
    for (const std::string& name : NETWORKS) {
        const CBlock& genesis = Params(name).GenesisBlock();
        CBlock block = genesis;
        const arith_uint256 target = arith_uint256().SetCompact(block.nBits);
        while (UintToArith256(block.GetHash()) > target) {
            ++block.nNonce;
            block.UpdateHash();
        }
        EXPECT_EQ(genesis.nNonce, block.nNonce)
            << "The network \"" << name << "\" needs\n        "
            << tinyformat::format("SetGenesis(%u, %u, 0x%08x);", block.nTime, block.nNonce,
                                  block.nBits);
    }
}

TEST(Founding, KeysAreUsable)
{
    const ECCVerifyHandle verify;
    for (const char* name : {"main", "test"}) {
        EXPECT_TRUE(CPubKey(Params(name).AlertKey()).IsFullyValid());
        EXPECT_TRUE(CPubKey(ParseHex(Params(name).SporkKeyHex())).IsFullyValid());
    }
    EXPECT_TRUE(CPubKey(ParseHex(deployment::GENESIS_KEY)).IsFullyValid());
}

TEST(Founding, ProductionCanBegin)
{
    const Consensus::Params& params = Params(MAIN).GetConsensus();
    const int start = g_nStartJPOSHeight;
    EXPECT_EQ(start % g_nMasternodeJPosCount, 1) << "nobody is selected for the first block";
    EXPECT_LT(g_nSaveMasternodePayeeHeight, start)
        << "no masternode has been paid when the first producers are selected";
    EXPECT_GT(start - GetMaturityHeight(1),
              g_nMasternodeCanBeSelectedTime / params.nJposBlockSpacing)
        << "no collateral is old enough for the first block";

    const int superblock = start - start % params.nSuperblockCycleBlocks;
    EXPECT_EQ(nPOWBeforeJPOSLastSuperblock, superblock) << "superblocks are lost";
    EXPECT_EQ(nPOWAfterJPOSfirstSuperblock, superblock + params.nSuperblockCycleBlocks)
        << "superblocks are lost";
}

// With the checkpoints of another chain nobody gets past the first one, and its official
// masternodes never produce.
TEST(Founding, CheckpointsAndMasternodesAreOfThisChain)
{
    for (const std::string& name : NETWORKS) {
        const CChainParams& params = Params(name);
        const auto& checkpoints = params.Checkpoints().mapHeightHash;
        if (checkpoints.empty() && params.OfficialMasternodes().empty()) continue;
        const uint256& genesis = params.GetConsensus().hashGenesisBlock;
        EXPECT_TRUE(checkpoints.contains(0) && checkpoints.at(0) == genesis)
            << "mapHeightHash of the network \"" << name << "\" has to begin with {0, \""
            << genesis.ToString() << "\"}, its genesis block";
    }
    const auto& listed = Params(MAIN).OfficialMasternodes();
    const int official = std::set<COutPoint>(listed.begin(), listed.end()).size();
    EXPECT_TRUE(official == 0 || official >= g_nMasternodeMinCount)
        << official << " different official masternodes cannot produce alone";
}

// Some rules repeat the history of an old chain. Checkpoints pin the blocks that they allowed; on a
// chain without them they invite anybody to make such blocks.
TEST(Founding, NoRuleOfAnOldChainIsOpen)
{
    const CChainParams& params = Params(MAIN);
    const Consensus::Params& consensus = params.GetConsensus();
    const auto& checkpoints = params.Checkpoints().mapHeightHash;
    const int pinned = checkpoints.empty() ? 0 : checkpoints.rbegin()->first;
    EXPECT_LE(g_nProtocolV1Height - 1, pinned) << "nobody can mine the blocks below it";
    EXPECT_LE(g_nCriticalHeight, pinned) << "coins from below it are lost later";
    EXPECT_LE(consensus.nLastTolerantHeight, pinned)
        << "a single miner can set the difficulty up to it";
    EXPECT_LE(consensus.nGravityWellHeight - 1, pinned)
        << "a single miner can stop the chain below it";
    EXPECT_LE(consensus.nGravityWaveHeight - 1, pinned)
        << "a single wrong clock can stop the chain below it";
    if (g_nOlvashDiffOffset > 0) {
        EXPECT_LE(g_nCriticalHeight + 2 * g_nOlvashDiffOffset - 1, pinned)
            << "a single wrong clock can stop the chain after g_nCriticalHeight";
    }
    if (consensus.nBudgetPayStartHeight < consensus.nSuperblockStartHeight) {
        EXPECT_LE(consensus.nSuperblockStartHeight - 1, pinned)
            << "from nBudgetPayStartHeight up to it a block may pay any amount";
    }
    EXPECT_TRUE(pinned > 0 || consensus.nMinChainWork.IsNull())
        << "nMinChainWork is the work of another chain, so no node ever has enough";
    for (const auto deployment : {Consensus::DEPLOY_CSV, Consensus::DEPLOY_VIP0001}) {
        EXPECT_GT(consensus.vDeploy[deployment].nExpireTime, params.GenesisBlock().nTime)
            << "entry " << deployment + 1 << " of vDeploy ended before the first block, so coins "
            << "under a relative lock time are not locked";
    }
}
