// What happens when a candidate has all its votes.
#include "quicklock/quicklock.h"

#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "mempool/limits.h"
#include "mempool/txmempool.h"
#include "util/log.h"
#include "util/process.h"
#include "validation/lookups.h"
#include "validation/pool/accept.h"
#include "validation/signals.h"
#include "wallet/wallet.h"

#include <boost/algorithm/string/replace.hpp>

#include <algorithm>

namespace
{
bool IsSpentInPoolByAnother(const COutPoint& outpoint, const uint256& txid)
{
    LOCK(mempool.cs_pool);
    const auto spend = mempool.mapNextTx.find(outpoint);
    return spend != mempool.mapNextTx.end() && spend->second.ptx->GetHash() != txid;
}

bool IsMinedOrSpendsCoins(const CTransaction& tx)
{
    const uint256& txid = tx.GetHash();
    CTransaction found;
    uint256 hashBlock;
    if (GetTransaction(txid, found, Params().GetConsensus(), hashBlock, true) &&
        !hashBlock.IsNull()) {
        LogPrintCategory("quicklock",
                         "CQuicklock::ResolveConflicts -- Done, %s is included in block %s\n",
                         txid.ToString(), hashBlock.ToString());
        return true;
    }
    for (const CTxIn& in : tx.vin) {
        if (GetUTXOHeight(in.prevout) >= 0) continue;
        LogPrintMessage(
            "CQuicklock::ResolveConflicts -- ERROR: Failed to find UTXO %s, can't complete "
            "Transaction Lock\n",
            in.prevout.ToStringShort());
        return false;
    }
    LogPrintCategory("quicklock", "CQuicklock::ResolveConflicts -- Done, txid=%s\n",
                     txid.ToString());
    return true;
}

// True when the wallet holds it.
bool UpdateWallet(const uint256& txid)
{
    if (!pwalletMain || !pwalletMain->UpdatedTransaction(txid)) return false;
    ++nCompleteTXLocks;
    return true;
}

void UpdateLockedTransaction(const CTransaction& tx)
{
    const std::string id = tx.GetHash().GetHex();
    if (UpdateWallet(tx.GetHash())) {
        RunNotifyCommand("-quicklocknotify", id);
    }
    GetMainSignals().NotifyTransactionLock(tx);
    LogPrintCategory("quicklock", "CQuicklock::UpdateLockedTransaction -- done, txid=%s\n", id);
}
}  // namespace

void CQuicklock::TryToFinalizeLockCandidate(const uint256& txid)
{
    if (!HasAllVotes(txid)) return;
    CTxLockCandidate& candidate = mapLockCandidates.at(txid);
    if (candidate.fAnnounced) return;
    LogPrintCategory("quicklock",
                     "CQuicklock::TryToFinalizeLockCandidate -- Transaction Lock is ready to "
                     "complete, txid=%s\n",
                     txid.ToString());
    if (!ResolveConflicts(candidate)) return;
    LockTransactionInputs(candidate);
    if (!IsLockedQuicklockTransaction(txid)) return;
    candidate.fAnnounced = true;
    vecCompletedLocks.push_back(candidate.request);
}

bool CQuicklock::ResolveConflicts(const CTxLockCandidate& candidate)
{
    const CTransaction& request = *candidate.request;
    const uint256& txid = request.GetHash();
    for (const CTxIn& in : request.vin) {
        if (uint256 owner; GetLockedOutPointTxHash(in.prevout, owner) && owner != txid) {
            DropDoubleLock(txid, owner);
            return false;
        }
    }
    if (!IsMinedOrSpendsCoins(request)) return false;
    const bool fContested = std::ranges::any_of(
        request.vin, [&](const CTxIn& in) { return IsSpentInPoolByAnother(in.prevout, txid); });
    if (fContested) vecContested.push_back(candidate.request);
    return !fContested;
}

// The votes decide, not which payment came here first: else this node would put the rival into a
// block that all others refuse.
void CQuicklock::ReplaceRivals(const CTransaction& request)
{
    CValidationState state;
    if (AcceptToMemoryPool(mempool, state, request, false, nullptr, true)) {
        LimitMempoolSize(mempool, GetMaxMempoolBytes(), GetMempoolExpirySeconds());
        AcceptLockRequest(request);
    } else {
        LogPrintMessage(
            "CQuicklock::ResolveConflicts -- ERROR: Failed to complete Transaction Lock, "
            "conflicts with mempool, txid=%s\n",
            request.GetHash().ToString());
    }
}

// The chain decides.
void CQuicklock::DropDoubleLock(uint256 txid, uint256 rival)
{
    LogPrintMessage(
        "CQuicklock::ResolveConflicts -- WARNING: Found conflicting completed Transaction Lock, "
        "dropping both, txid=%s, conflicting txid=%s\n",
        txid.ToString(), rival.ToString());
    DropLock(txid);
    DropLock(rival);
    vecChangedLocks.push_back(rival);
}

void CQuicklock::LockTransactionInputs(const CTxLockCandidate& candidate)
{
    const uint256& txid = candidate.request->GetHash();
    for (const auto& [outpoint, tally] : candidate.mapOutPointLocks) {
        mapLockedOutpointTxs.emplace(outpoint, txid);
    }
    LogPrintCategory("quicklock", "CQuicklock::LockTransactionInputs -- done, txid=%s\n",
                     txid.ToString());
}

void CQuicklock::AnnounceLocks()
{
    std::vector<CTransactionPtr> contested, completed;
    std::vector<uint256> changed;
    {
        LOCK(cs_quicklock);
        contested.swap(vecContested);
        completed.swap(vecCompletedLocks);
        changed.swap(vecChangedLocks);
    }
    for (const CTransactionPtr& tx : contested) ReplaceRivals(*tx);
    for (const CTransactionPtr& tx : completed) UpdateLockedTransaction(*tx);
    for (const uint256& txid : changed) UpdateWallet(txid);
}
