#include "validation/block_check.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/checkpoints.h"
#include "consensus/heights.h"
#include "consensus/limits.h"
#include "consensus/pow.h"
#include "consensus/validation_state.h"
#include "mempool/locktime.h"
#include "net/timedata.h"
#include "primitives/block.h"
#include "primitives/merkle.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/criticalblock.h"
#include "validation/globals.h"
#include "validation/inputs.h"
#include "validation/jpos_check.h"
#include "validation/tx_check.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace
{
constexpr int64_t MAX_FUTURE_SECONDS = 7200;

bool ExceedsSize(const CBlock& block, size_t limit)
{
    return block.vtx.empty() || block.vtx.size() > limit ||
           GetSerializeSize(block, SER_NETWORK, PROTOCOL_VERSION) > limit;
}

// How many times harder than the easiest target a compact value is.
double ConvertBitsToDouble(uint32_t bits)
{
    constexpr int EASIEST_EXPONENT = 29;
    const double mantissa = bits & 0x00ffffff;
    return std::ldexp(0x0000ffff / mantissa, 8 * (EASIEST_EXPONENT - int(bits >> 24)));
}

bool CheckDifficulty(const CBlockHeader& header, CValidationState& state, const CBlockIndex* prev)
{
    const int height = prev->nHeight + 1;
    const Consensus::Params& params = Params().GetConsensus();
    const uint32_t required = GetNextWorkRequired(prev, &header, params);
    if (height <= params.nLastTolerantHeight) {
        const double given = ConvertBitsToDouble(header.nBits);
        const double wanted = ConvertBitsToDouble(required);
        const double difference = std::abs(given - wanted);
        if (difference <= given * 0.5) return true;
        LogPrintError("%s : incorrect proof of work (DGW pre-fork) - %f %f %f at %d",
                      "ContextualCheckBlockHeader", difference, given, wanted, height);
    } else {
        if (header.nBits == required || CheckCriticalBlock(header)) return true;
        LogPrintError("%s : incorrect proof of work at %d", "ContextualCheckBlockHeader", height);
    }
    return state.DoS(100, false, REJECT_INVALID, "bad-diffbits");
}

// Without a coinbase in its place. Any peer can put such transactions under an honest header, which
// must not make that block invalid.
bool RejectCoinbase(const CBlock& block, CValidationState& state, const char* reason)
{
    // A pair of hashes from the honest tree, read as a transaction, leads to the same root.
    const bool mayBeInnerNodes = std::ranges::any_of(
        block.vtx, [](const CTransaction& tx) { return tx.GetTotalSize() == 2 * uint256::WIDTH; });
    return state.DoS(100, false, REJECT_INVALID, reason,
                     mayBeInnerNodes || BlockMerkleRoot(block) != block.hashMerkleRoot);
}

bool CheckMerkleRoot(const CBlock& block, CValidationState& state)
{
    bool mutated = false;
    if (BlockMerkleRoot(block, &mutated) != block.hashMerkleRoot) {
        LogPrintError("CheckBlock(): hashMerkleRoot mismatch");
        return state.DoS(100, false, REJECT_INVALID, "bad-txnmrklroot", true);
    }
    // Repeated transactions can be hidden behind the root of the block without them.
    if (mutated) {
        LogPrintError("CheckBlock(): duplicate transaction");
        return state.DoS(100, false, REJECT_INVALID, "bad-txns-duplicate", true);
    }
    return true;
}

// Counts the blocks of a version or a newer one in the window that ends with `last`. A chain is
// checked one block after the other, so the last answer is kept: it holds for that block whatever
// becomes of the chain, and its child's differs by the two blocks that enter and leave.
int CountBlocksOfVersion(int version, const CBlockIndex* last, int window)
{
    struct Answer {
        uint256 last;  // null before the first one
        int window = 0;
        int blocks = 0;  // fewer than the window has near the beginning of the chain
        int found = 0;
    };
    thread_local std::map<int, Answer> answers;  // by version
    if (!last) return 0;

    Answer& answer = answers[version];
    const bool usable = !answer.last.IsNull() && answer.window == window;
    if (usable && answer.last == last->GetBlockHash()) return answer.found;

    const auto add = [&](const CBlockIndex* block) {
        ++answer.blocks;
        if (block->nVersion >= version) ++answer.found;
    };
    if (usable && last->pprev && answer.last == last->pprev->GetBlockHash()) {
        add(last);
        if (answer.blocks > window) {
            --answer.blocks;
            if (last->GetAncestor(last->nHeight - window)->nVersion >= version) --answer.found;
        }
    } else {
        answer = {.window = window};
        for (const CBlockIndex* block = last; block && answer.blocks < window;
             block = block->pprev) {
            add(block);
        }
    }
    answer.last = last->GetBlockHash();
    return answer.found;
}
}  // namespace

bool CheckBlockHeader(const CBlockHeader& header, CValidationState& state)
{
    if (CheckCriticalBlock(header)) return true;
    if (GetPrevBlockHeight(header.hashPrevBlock) + 1 < g_nStartJPOSHeight &&
        !CheckProofOfWork(header.GetHash(), header.nBits, Params().GetConsensus())) {
        LogPrintError("CheckBlockHeader(): proof of work failed");
        return state.DoS(50, false, REJECT_INVALID, "high-hash");
    }
    return true;
}

bool CheckHeaderTime(const CBlockHeader& header, CValidationState& state)
{
    if (header.nTime <= GetAdjustedTime() + MAX_FUTURE_SECONDS) return true;
    LogPrintError("CheckBlockHeader(): block timestamp too far in the future");
    return state.DoS(0, false, REJECT_INVALID, "time-too-new", true);
}

bool CheckBlockTime(const CBlockHeader& header, CValidationState& state)
{
    if (!CheckHeaderTime(header, state)) return false;
    const int height = GetPrevBlockHeight(header.hashPrevBlock) + 1;
    const int64_t time = header.nTime;
    const int64_t now = GetTime();
    if (height < g_nStartJPOSHeight || time - now <= g_nAllowableErrorTime) return true;
    constexpr const char* DATE = "%Y-%m-%d %H:%M:%S";
    LogPrintError(
        "JPOS_Warning CheckJPOSBlock():Block time(block.nTime:%lld,%s) minus local "
        "time(now:%lld,%s) exceeds allowable time error range(allowableErrorTime:%d),height:%d",
        time, DateTimeStrFormat(DATE, time), now, DateTimeStrFormat(DATE, now),
        g_nAllowableErrorTime, height);
    return state.DoS(0, false, REJECT_INVALID, "bad-nTime", true);
}

bool CheckBlock(const CBlock& block, int height, CValidationState& state, bool checkPOW,
                bool checkMerkleRoot)
{
    if (block.fBlockChecked) return true;

    const auto isCoinBase = [](const CTransaction& tx) { return tx.IsCoinBase(); };
    if (block.vtx.empty() || !isCoinBase(block.vtx[0])) {
        LogPrintError("CheckBlock(): first tx is not coinbase");
        return RejectCoinbase(block, state, "bad-cb-missing");
    }
    if (std::any_of(block.vtx.begin() + 1, block.vtx.end(), isCoinBase)) {
        LogPrintError("CheckBlock(): more than one coinbase");
        return RejectCoinbase(block, state, "bad-cb-multiple");
    }
    if (checkPOW && !CheckBlockHeader(block, state)) return false;
    if (checkMerkleRoot && !CheckMerkleRoot(block, state)) return false;
    if (height >= g_nStartJPOSHeight && !CheckJPOSBlock(block, state, height)) return false;
    if (ExceedsSize(block, MAX_BLOCK_BYTES)) {
        LogPrintError("%s: size limits failed", "CheckBlock");
        return state.DoS(100, false, REJECT_INVALID, "bad-blk-length");
    }

    unsigned int sigOps = 0;
    for (const CTransaction& tx : block.vtx) {
        if (!CheckTransaction(tx, state, TX_SRC_BLOCK, height)) {
            return LogPrintError("CheckBlock(): CheckTransaction of %s failed with %s",
                                 tx.GetHash().ToString(), FormatStateMessage(state));
        }
        sigOps += GetLegacySigOpCount(tx);
    }
    if (sigOps > MAX_BLOCK_SIGOPS) {
        LogPrintError("CheckBlock(): out-of-bounds SigOpCount");
        return state.DoS(100, false, REJECT_INVALID, "bad-blk-sigops");
    }
    block.fBlockChecked = checkPOW && checkMerkleRoot;
    return true;
}

bool IsSuperMajority(int version, const CBlockIndex* prev, int required,
                     const Consensus::Params& params)
{
    return CountBlocksOfVersion(version, prev, params.nVersionWindowBlocks) >= required;
}

bool ContextualCheckBlockHeader(const CBlockHeader& header, CValidationState& state,
                                const CBlockIndex* prev)
{
    constexpr const char* NAME = "ContextualCheckBlockHeader";
    const Consensus::Params& params = Params().GetConsensus();
    const int height = prev->nHeight + 1;
    if (height < g_nStartJPOSHeight && !CheckDifficulty(header, state, prev)) return false;
    // No collateral is older than the chain.
    if (height >= g_nStartJPOSHeight && header.nNonce > height * params.nJposBlockSpacing) {
        LogPrintError("%s: active time %u is too great for height %d", NAME, header.nNonce, height);
        return state.DoS(100, false, REJECT_INVALID, "bad-nNonce");
    }
    if (header.nTime < GetEarliestTime(*prev)) {
        LogPrintError("%s: block's timestamp is too early", NAME);
        return state.Invalid(false, REJECT_INVALID, "time-too-old");
    }
    for (const int version : {2, 3, 4}) {
        if (header.nVersion < version &&
            IsSuperMajority(version, prev, params.nVersionRejectCount, params)) {
            LogPrintError("%s: rejected nVersion=%d block", NAME, version - 1);
            return state.Invalid(false, REJECT_OBSOLETE, "bad-version");
        }
    }
    return true;
}

bool ContextualCheckBlock(const CBlock& block, CValidationState& state, const CBlockIndex* prev)
{
    constexpr const char* NAME = "ContextualCheckBlock";
    const Consensus::Params& params = Params().GetConsensus();
    const int height = prev ? prev->nHeight + 1 : 0;
    const auto isActive = [&](Consensus::DeploymentPos deployment) {
        return VersionBitsState(prev, params, deployment, versionbitscache) == THRESHOLD_ACTIVE;
    };
    const int64_t cutoff =
        isActive(Consensus::DEPLOY_CSV) ? prev->GetPastMedianTime() : int64_t{block.nTime};
    const bool vip0001 = isActive(Consensus::DEPLOY_VIP0001);

    if (ExceedsSize(block, MaxBlockBytes(vip0001))) {
        LogPrintError("%s: size limits failed", NAME);
        return state.DoS(100, false, REJECT_INVALID, "bad-blk-length");
    }
    unsigned int sigOps = 0;
    for (const CTransaction& tx : block.vtx) {
        if (!IsFinalTx(tx, height, cutoff)) {
            LogPrintError("%s: contains a non-final transaction", NAME);
            return state.DoS(10, false, REJECT_INVALID, "bad-txns-nonfinal");
        }
        if (vip0001 && tx.GetTotalSize() > MaxTxBytes(true)) {
            LogPrintError("%s: contains an over-sized transaction", NAME);
            return state.DoS(100, false, REJECT_INVALID, "bad-txns-oversized");
        }
        sigOps += GetLegacySigOpCount(tx);
    }
    if (sigOps > MaxBlockSigOps(vip0001)) {
        LogPrintError("%s: out-of-bounds SigOpCount", NAME);
        return state.DoS(100, false, REJECT_INVALID, "bad-blk-sigops");
    }

    if (block.nVersion >= 2 && IsSuperMajority(2, prev, params.nVersionEnforceCount, params)) {
        const CScript expected = CScript() << int64_t{height};
        const CScript& script = block.vtx[0].vin[0].scriptSig;
        if (script.size() < expected.size() ||
            !std::equal(expected.begin(), expected.end(), script.begin())) {
            LogPrintError("%s: block height mismatch in coinbase", NAME);
            return state.DoS(100, false, REJECT_INVALID, "bad-cb-height");
        }
    }
    return true;
}

bool CheckIndexAgainstCheckpoint(const CBlockIndex* prev, CValidationState& state,
                                 const CChainParams& params)
{
    if (prev->GetBlockHash() == params.GetConsensus().hashGenesisBlock) return true;
    const int height = prev->nHeight + 1;
    const CBlockIndex* checkpoint = Checkpoints::GetLastCheckpoint(params.Checkpoints());
    if (!checkpoint || height >= checkpoint->nHeight) return true;
    LogPrintError("%s: forked chain older than last checkpoint (height %d)",
                  "CheckIndexAgainstCheckpoint", height);
    // The peer may have followed that branch before there was a checkpoint.
    return state.Invalid(false, 0, "checkpoint mismatch");
}
