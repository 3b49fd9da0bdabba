#include "rpc/json/blockjson.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/checkpoints.h"
#include "consensus/versionbits.h"
#include "primitives/block.h"
#include "rpc/json/rows.h"
#include "rpc/json/txjson.h"
#include "rpc/util.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/tinyformat.h"
#include "validation/disk/blockfiles.h"
#include "validation/tip.h"

namespace
{
// What headers and blocks have in common, before and after the parts of their own.

int Confirmations(const CBlockIndex* index)
{
    return chainActive.Contains(index) ? chainActive.Height() - index->nHeight + 1 : -1;
}

void PushTimesAndWork(UniValue& result, const CBlockHeaderFields& header, const CBlockIndex* index)
{
    PushKey(result, "time", header.nTime);
    PushKey(result, "mediantime", index->GetPastMedianTime());
    PushKey(result, "nonce", header.nNonce);
    PushKey(result, "bits", tinyformat::format("%08x", header.nBits));
    PushKey(result, "difficulty", GetDifficulty(index));
    PushKey(result, "chainwork", index->GetChainWork().GetHex());
    if (index->pprev) {
        PushKey(result, "previousblockhash", index->pprev->GetBlockHash().GetHex());
    }
    if (const CBlockIndex* next = chainActive.Next(index)) {
        PushKey(result, "nextblockhash", next->GetBlockHash().GetHex());
    }
}

UniValue MajorityToJSON(int version, int required, const Consensus::Params& params)
{
    int found = 0;
    const CBlockIndex* index = chainActive.Tip();
    for (int i = 0; i < params.nVersionWindowBlocks && index; ++i, index = index->pprev) {
        if (index->nVersion >= version) ++found;
    }
    UniValue result(UniValue::VOBJ);
    PushKey(result, "status", found >= required);
    PushKey(result, "found", found);
    PushKey(result, "required", required);
    PushKey(result, "window", params.nVersionWindowBlocks);
    return result;
}

UniValue SoftForkToJSON(const char* name, int version, const Consensus::Params& params)
{
    UniValue result(UniValue::VOBJ);
    PushKey(result, "id", name);
    PushKey(result, "version", version);
    PushKey(result, "enforce", MajorityToJSON(version, params.nVersionEnforceCount, params));
    PushKey(result, "reject", MajorityToJSON(version, params.nVersionRejectCount, params));
    return result;
}

const char* StateName(ThresholdState state)
{
    switch (state) {
        case THRESHOLD_DEFINED:
            return "defined";
        case THRESHOLD_STARTED:
            return "started";
        case THRESHOLD_LOCKED_IN:
            return "locked_in";
        case THRESHOLD_ACTIVE:
            return "active";
        case THRESHOLD_FAILED:
            return "failed";
    }
    return nullptr;
}

UniValue DeploymentToJSON(Consensus::DeploymentPos pos, const Consensus::Params& params)
{
    UniValue result(UniValue::VOBJ);
    PushKey(result, "id", VersionBitsDeploymentInfo[pos].name);
    if (const char* state = StateName(VersionBitsTipState(params, pos))) {
        PushKey(result, "status", state);
    }
    return result;
}

// The lowest block of the unbroken run of stored ones that ends at the tip.
int PruneHeight()
{
    const CBlockIndex* index = chainActive.Tip();
    while (index->pprev && (index->pprev->nStatus & BLOCK_HAVE_DATA)) index = index->pprev;
    return index->nHeight;
}
}  // namespace

double GetDifficulty(const CBlockIndex* index)
{
    // The compact target of difficulty 1 is this number with this exponent.
    constexpr double MANTISSA = 0xffff;
    constexpr int EXPONENT = 29;

    if (!index) index = chainActive.Tip();
    if (!index) return 1.0;
    // A header whose target is zero is worth no work, whatever its exponent says.
    const uint32_t mantissa = index->nBits & 0xffffff;
    if (mantissa == 0) return 0.0;

    double difficulty = MANTISSA / mantissa;
    int exponent = index->nBits >> 24;
    for (; exponent < EXPONENT; ++exponent) difficulty *= 256;
    for (; exponent > EXPONENT; --exponent) difficulty /= 256;
    return difficulty;
}

UniValue blockheaderToJSON(const CBlockIndex* index)
{
    return blockheaderToJSON(index, pblocktree->ReadHeader(*index));
}

UniValue blockheaderToJSON(const CBlockIndex* index, const CBlockHeaderFields& header)
{
    UniValue result(UniValue::VOBJ);
    PushKey(result, "hash", index->GetBlockHash().GetHex());
    PushKey(result, "confirmations", Confirmations(index));
    PushKey(result, "height", index->nHeight);
    PushKey(result, "version", index->nVersion);
    PushKey(result, "merkleroot", header.hashMerkleRoot.GetHex());
    PushTimesAndWork(result, header, index);
    return result;
}

UniValue blockToJSON(const CBlock& block, const CBlockIndex* index, bool txDetails)
{
    int nConfirmations;
    UniValue timesAndWork(UniValue::VOBJ);
    {
        LOCK(cs_main);
        nConfirmations = Confirmations(index);
        PushTimesAndWork(timesAndWork, block, index);
    }
    UniValue result(UniValue::VOBJ);
    PushKey(result, "hash", block.GetHash().GetHex());
    PushKey(result, "confirmations", nConfirmations);
    PushKey(result, "size", GetSerializeSize(block, SER_NETWORK, PROTOCOL_VERSION));
    PushKey(result, "height", index->nHeight);
    PushKey(result, "version", block.nVersion);
    PushKey(result, "merkleroot", block.hashMerkleRoot.GetHex());
    JSONRows txs(UniValue::VARR);
    TxLookups lookups;
    for (const CTransaction& tx : block.vtx) {
        if (!txDetails) {
            txs.Add(tx.GetHash().GetHex());
            continue;
        }
        UniValue entry(UniValue::VOBJ);
        TxToJSON(tx, index->nHeight, entry, lookups);
        txs.Add(entry);
    }
    PushKey(result, "tx", txs.Finish());
    result.pushKVs(timesAndWork);
    return result;
}

UniValue chainInfoToJSON()
{
    const CChainParams& chain = Params();
    const Consensus::Params& params = chain.GetConsensus();
    const CBlockIndex* tip = chainActive.Tip();

    UniValue result(UniValue::VOBJ);
    PushKey(result, "chain", chain.NetworkName());
    PushKey(result, "blocks", chainActive.Height());
    PushKey(result, "headers", pindexBestHeader ? pindexBestHeader->nHeight : -1);
    PushKey(result, "bestblockhash", tip->GetBlockHash().GetHex());
    PushKey(result, "difficulty", GetDifficulty());
    PushKey(result, "mediantime", tip->GetPastMedianTime());
    PushKey(result, "verificationprogress",
            Checkpoints::GuessVerificationProgress(chain.Checkpoints(), tip));
    PushKey(result, "chainwork", tip->GetChainWork().GetHex());
    PushKey(result, "pruned", fPruneMode);

    UniValue softForks(UniValue::VARR);
    softForks.push_back(SoftForkToJSON("bip34", 2, params));
    softForks.push_back(SoftForkToJSON("bip66", 3, params));
    softForks.push_back(SoftForkToJSON("bip65", 4, params));
    PushKey(result, "softforks", softForks);
    UniValue deployments(UniValue::VARR);
    deployments.push_back(DeploymentToJSON(Consensus::DEPLOY_CSV, params));
    deployments.push_back(DeploymentToJSON(Consensus::DEPLOY_VIP0001, params));
    PushKey(result, "bip9_softforks", deployments);

    if (fPruneMode) PushKey(result, "pruneheight", PruneHeight());
    return result;
}
