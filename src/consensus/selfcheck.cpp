#include "consensus/selfcheck.h"

#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "consensus/heights.h"
#include "consensus/limits.h"
#include "keys/ecc_context.h"
#include "keys/pubkey.h"
#include "primitives/block.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"

#include <algorithm>
#include <vector>

using tinyformat::format;

namespace
{
std::string FindFaultOfHeights(const Consensus::Params& params)
{
    const int start = g_nStartJPOSHeight;
    if (start % g_nMasternodeJPosCount != 1) {
        return format("g_nStartJPOSHeight (%d) is not one above a multiple of %d, so nobody is "
                      "selected to produce the first block",
                      start, g_nMasternodeJPosCount);
    }
    if (g_nSaveMasternodePayeeHeight >= start) {
        return format("g_nSaveMasternodePayeeHeight (%d) is not below g_nStartJPOSHeight (%d), so no "
                      "masternode has been paid when the first producers are selected",
                      g_nSaveMasternodePayeeHeight, start);
    }
    if (nPOWBeforeJPOSLastSuperblock >= start || nPOWAfterJPOSfirstSuperblock < start) {
        return format("g_nStartJPOSHeight (%d) does not lie between nPOWBeforeJPOSLastSuperblock "
                      "(%d) and nPOWAfterJPOSfirstSuperblock (%d)",
                      start, nPOWBeforeJPOSLastSuperblock, nPOWAfterJPOSfirstSuperblock);
    }
    const int age = g_nMasternodeCanBeSelectedTime / params.nJposBlockSpacing;
    if (start <= age) {
        return format("no collateral is %d blocks old at g_nStartJPOSHeight (%d), so nobody may "
                      "produce the first block",
                      age, start);
    }
    return "";
}

// Rules that repeat the history of an old chain. Checkpoints pin the blocks that they allowed; on a
// chain without them they invite anybody to make such blocks.
std::string FindRuleOfOldChain(const CChainParams& params)
{
    const Consensus::Params& consensus = params.GetConsensus();
    const auto& checkpoints = params.Checkpoints().mapHeightHash;
    const int pinned = checkpoints.empty() ? 0 : checkpoints.rbegin()->first;
    const bool anyValue = consensus.nBudgetPayStartHeight < consensus.nSuperblockStartHeight;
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
        {"nSuperblockStartHeight", anyValue ? consensus.nSuperblockStartHeight - 1 : 0,
         "from nBudgetPayStartHeight up to it a block may pay any amount"},
    };
    for (const auto& rule : rules) {
        if (rule.lastHeight <= pinned) continue;
        return format("%s is above the last checkpoint (%d): %s", rule.name, pinned, rule.harm);
    }
    return "";
}

bool IsUsableKey(const std::vector<unsigned char>& key)
{
    const ECCVerifyHandle verify;
    return CPubKey(key).IsFullyValid();
}
}  // namespace

std::string FindFaultOfValues(const CChainParams& params)
{
    const Consensus::Params& consensus = params.GetConsensus();
    if (std::string fault = FindFaultOfHeights(consensus); !fault.empty()) return fault;
    if (params.NetworkName() != CBaseChainParams::MAIN) return "";

    if (std::string fault = FindRuleOfOldChain(params); !fault.empty()) return fault;
    if (params.Checkpoints().mapHeightHash.empty() && !consensus.nMinChainWork.IsNull()) {
        return "nMinChainWork is the work of another chain, so no node ever has enough";
    }
    for (const auto deployment : {Consensus::DEPLOY_CSV, Consensus::DEPLOY_VIP0001}) {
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
    const int official = params.OfficialMasternodes().size();
    if (official > 0 && official < g_nMasternodeMinCount) {
        return format("there are %d official masternodes, and fewer than %d cannot produce alone",
                      official, g_nMasternodeMinCount);
    }
    return "";
}
