/*
 * Looks for contradictions among a network's parameters, the global heights and the keys, and
 * describes the first one found as text. FindFaultOfValues runs the helpers in turn; an empty
 * string means that a helper found nothing, and the first other one is returned at once. The
 * genesis block, the heights and the origin of the checkpoints are examined on every network, the
 * rest only on the main one. Nothing is changed, so a caller sees one fault at a time and must ask
 * again after correcting it.
 */
#include "consensus/selfcheck.h"

#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "keys/ecc_context.h"
#include "keys/pubkey.h"
#include "primitives/block.h"
#include "primitives/transaction.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"

#include <algorithm>
#include <set>
#include <vector>

using tinyformat::format;

namespace
{
// Compares the globals with each other and with the spacing of produced blocks. The tests run on
// all networks, so lowered heights must keep these relations, too.
std::string FindFaultOfHeights(const Consensus::Params& params)
{
    const int start = g_nStartJPOSHeight;
    if (start % g_nMasternodeJPosCount != 1) {
        return format("g_nStartJPOSHeight (%d) is not one above a multiple of %d, so nobody is "
                      "selected to produce the first block",
                      start, g_nMasternodeJPosCount);
    }
    if (g_nSaveMasternodePayeeHeight >= start) {
        return format("g_nSaveMasternodePayeeHeight (%d) is not below g_nStartJPOSHeight (%d), so "
                      "no masternode has been paid when the first producers are selected",
                      g_nSaveMasternodePayeeHeight, start);
    }
    // The last mined superblock must be strictly below the start, while the next one may fall on
    // it.
    if (nPOWBeforeJPOSLastSuperblock >= start || nPOWAfterJPOSfirstSuperblock < start) {
        return format("g_nStartJPOSHeight (%d) does not lie between nPOWBeforeJPOSLastSuperblock "
                      "(%d) and nPOWAfterJPOSfirstSuperblock (%d)",
                      start, nPOWBeforeJPOSLastSuperblock, nPOWAfterJPOSfirstSuperblock);
    }
    // The age in blocks: 259200 seconds at 30 seconds a block are 8640. The start must be above
    // that plus GetMaturityHeight(1); equality is refused.
    const int age = g_nMasternodeCanBeSelectedTime / params.nJposBlockSpacing;
    if (start <= age + GetMaturityHeight(1)) {
        return format("no collateral is %d blocks old at g_nStartJPOSHeight (%d), so nobody may "
                      "produce the first block",
                      age, start);
    }
    return "";
}

std::string FindFaultOfSuperblocks(const Consensus::Params& params)
{
    const int cycle = params.nSuperblockCycleBlocks;
    // Rounds the start down to a multiple of the cycle: for 1092826 and 16616 the remainder is
    // 12786, which gives 1080040. A start that is itself a multiple cannot pass, because
    // FindFaultOfHeights wants the last mined superblock below it.
    const int before = g_nStartJPOSHeight - g_nStartJPOSHeight % cycle;
    if (nPOWBeforeJPOSLastSuperblock == before && nPOWAfterJPOSfirstSuperblock == before + cycle) {
        return "";
    }
    return format("nPOWBeforeJPOSLastSuperblock (%d) and nPOWAfterJPOSfirstSuperblock (%d) are not "
                  "%d and %d, the multiples of %d around g_nStartJPOSHeight, so superblocks are "
                  "lost",
                  nPOWBeforeJPOSLastSuperblock, nPOWAfterJPOSfirstSuperblock, before,
                  before + cycle, cycle);
}

// The 0 stands both for an empty list and for one with the genesis block alone. In either case no
// later block is pinned, which is what the callers ask.
int LastCheckpoint(const CChainParams& params)
{
    const auto& checkpoints = params.Checkpoints().mapHeightHash;
    return checkpoints.empty() ? 0 : checkpoints.rbegin()->first;
}

// The genesis block among the checkpoints tells whose they are. With those of another chain nobody
// gets past the first one, and its official masternodes never produce.
std::string FindDataOfOtherChain(const CChainParams& params)
{
    const auto& checkpoints = params.Checkpoints().mapHeightHash;
    // With neither checkpoints nor official masternodes there is nothing to mistake. Official
    // masternodes without a checkpoint at height 0 are reported, as nothing ties them to this
    // chain.
    if (checkpoints.empty() && params.OfficialMasternodes().empty()) return "";
    const uint256& genesis = params.GetConsensus().hashGenesisBlock;
    if (const auto first = checkpoints.find(0);
        first != checkpoints.end() && first->second == genesis) {
        return "";
    }
    return format("mapHeightHash of the network \"%s\" does not begin with {0, \"%s\"}, its "
                  "genesis block, so its checkpoints and official masternodes may be those of "
                  "another chain",
                  params.NetworkName(), genesis.ToString());
}

// Rules that repeat the history of an old chain. Checkpoints pin the blocks that they allowed; on a
// chain without them they invite anybody to make such blocks.
std::string FindRuleOfOldChain(const CChainParams& params)
{
    const Consensus::Params& consensus = params.GetConsensus();
    const int pinned = LastCheckpoint(params);
    // Only if budgets start before superblocks is there a stretch to pin; otherwise the last row
    // gets 0 and passes.
    const bool anyValue = consensus.nBudgetPayStartHeight < consensus.nSuperblockStartHeight;
    // Each lastHeight is the last block under its rule, hence the - 1 where the named height is
    // the first one free of it. For the difficulty windows 807085 + 2 * 100 - 1 = 807284, the last
    // block before GravityWave in pow.cpp.
    const struct {
        const char* name;
        int lastHeight;
        const char* harm;
    } rules[] = {
        {"g_nProtocolV1Height", g_nProtocolV1Height - 1, "nobody can mine the blocks below it"},
        {"g_nCriticalHeight", g_nCriticalHeight, "coins from below it are lost later"},
        {"nLastTolerantHeight", consensus.nLastTolerantHeight,
         "a single miner can set the difficulty up to it"},
        {"nGravityWellHeight", consensus.nGravityWellHeight - 1,
         "a single miner can stop the chain below it"},
        {"nGravityWaveHeight", consensus.nGravityWaveHeight - 1,
         "a single wrong clock can stop the chain below it"},
        {"g_nOlvashDiffOffset",
         g_nOlvashDiffOffset > 0 ? g_nCriticalHeight + 2 * g_nOlvashDiffOffset - 1 : 0,
         "a single wrong clock can stop the chain in the blocks after g_nCriticalHeight"},
        {"nSuperblockStartHeight", anyValue ? consensus.nSuperblockStartHeight - 1 : 0,
         "from nBudgetPayStartHeight up to it a block may pay any amount"},
    };
    for (const auto& rule : rules) {
        // A rule passes if the last checkpoint is at or above its end. Without checkpoints only
        // ends of 0 or less pass, so a new chain needs low heights. The first row that fails is
        // the one reported.
        if (rule.lastHeight <= pinned) continue;
        return format("%s is above the last checkpoint (%d): %s", rule.name, pinned, rule.harm);
    }
    return "";
}

bool IsUsableKey(const std::vector<unsigned char>& key)
{
    // The handle must live until the key has been examined, because the check of the curve point
    // uses the verification context that it holds.
    const ECCVerifyHandle verify;
    return CPubKey(key).IsFullyValid();
}
}  // namespace

std::string FindFaultOfValues(const CChainParams& params)
{
    const Consensus::Params& consensus = params.GetConsensus();
    const CBlock& genesis = params.GenesisBlock();
    if (!CheckProofOfWork(genesis.GetHash(), genesis.nBits, consensus)) {
        return format(
            "the genesis block of the network \"%s\" has no proof of work: find its "
            "nonce as docs/founding.md says",
            params.NetworkName());
    }
    // The heights come before FindFaultOfSuperblocks, which relies on their order.
    if (std::string fault = FindFaultOfHeights(consensus); !fault.empty()) return fault;
    if (std::string fault = FindDataOfOtherChain(params); !fault.empty()) return fault;
    if (params.NetworkName() != CBaseChainParams::MAIN) return "";

    if (std::string fault = FindFaultOfSuperblocks(consensus); !fault.empty()) return fault;
    if (std::string fault = FindRuleOfOldChain(params); !fault.empty()) return fault;
    // A chain without checkpoints beyond its genesis block must leave this at zero, since a new
    // chain begins with hardly any work.
    if (LastCheckpoint(params) == 0 && !consensus.nMinChainWork.IsNull()) {
        return "nMinChainWork is the work of another chain, so no node ever has enough";
    }
    for (const auto deployment : {Consensus::DEPLOY_CSV, Consensus::DEPLOY_VIP0001}) {
        // An end equal to the genesis time counts as over, too.
        if (consensus.vDeploy[deployment].nExpireTime <= params.GenesisBlock().nTime) {
            return format("entry %d of vDeploy ended before the first block, so coins under a "
                          "relative lock time are not locked",
                          deployment + 1);
        }
    }
    if (!IsUsableKey(ParseHex(params.SporkKeyHex()))) {
        return "MAIN_SPORK_KEY is no public key, so no masternode is ever paid";
    }
    if (!IsUsableKey(params.AlertKey())) return "MAIN_ALERT_KEY is no public key";
    const auto& listed = params.OfficialMasternodes();
    // The set drops repeated entries, so one collateral listed three times counts once. None at
    // all is accepted; with a minimum of 3, one or two are a fault.
    const int official = std::set<COutPoint>(listed.begin(), listed.end()).size();
    if (official > 0 && official < g_nMasternodeMinCount) {
        return format("there are %d different official masternodes, and fewer than %d cannot "
                      "produce alone",
                      official, g_nMasternodeMinCount);
    }
    return "";
}
