// What validation, the peers, the wallet and the windows ask about locks.
#include "quicklock/quicklock.h"

#include "assets/permissions.h"
#include "consensus/sporkhooks.h"
#include "util/log.h"
#include "validation/warnings.h"

#include <algorithm>

CQuicklock quicklock;

const CTxLockCandidate* CQuicklock::FindCandidate(const uint256& txid) const
{
    const auto found = mapLockCandidates.find(txid);
    return found == mapLockCandidates.end() ? nullptr : &found->second;
}

bool CQuicklock::HoldsItsInputs(const uint256& txid) const
{
    const CTxLockCandidate* candidate = FindCandidate(txid);
    if (!candidate || candidate->mapOutPointLocks.empty()) return false;
    return std::ranges::all_of(candidate->mapOutPointLocks, [&](const auto& input) {
        uint256 owner;
        return GetLockedOutPointTxHash(input.first, owner) && owner == txid;
    });
}

bool CQuicklock::HasBacking(const uint256& txid, const COutPointLock& input) const
{
    const auto voters = mapCoinVoters.find(input.outpoint);
    return voters != mapCoinVoters.end() && input.HasBacking(voters->second, txid);
}

bool CQuicklock::HasBacking(const uint256& txid) const
{
    return std::ranges::all_of(FindCandidate(txid)->mapOutPointLocks,
                               [&](const auto& input) { return HasBacking(txid, input.second); });
}

bool CQuicklock::IsAvailable() const
{
    return IsSporkActive(SPORK_2_QUICKLOCK_ENABLED);
}

bool CQuicklock::HasTxLockRequest(const uint256& txid) const
{
    return GetTxLockRequest(txid) != nullptr;
}

CTransactionPtr CQuicklock::GetTxLockRequest(const uint256& txid) const
{
    LOCK(cs_quicklock);
    const CTxLockCandidate* candidate = FindCandidate(txid);
    return candidate ? candidate->request : nullptr;
}

bool CQuicklock::GetTxLockVote(const uint256& hash, CTxLockVote& voteRet) const
{
    LOCK(cs_quicklock);
    const auto found = mapLockVotes.find(hash);
    if (found == mapLockVotes.end()) return false;
    voteRet = found->second;
    return true;
}

bool CQuicklock::AlreadyHave(const uint256& hash) const
{
    LOCK(cs_quicklock);
    const CTxLockCandidate* candidate = FindCandidate(hash);
    return (candidate && candidate->fAccepted) || HoldsItsInputs(hash) ||
           mapRejectedLockRequests.contains(hash) || mapLockVotes.contains(hash);
}

bool CQuicklock::GetLockedOutPointTxHash(const COutPoint& outpoint, uint256& txid) const
{
    LOCK(cs_quicklock);
    const auto found = mapLockedOutpointTxs.find(outpoint);
    if (found == mapLockedOutpointTxs.end()) return false;
    txid = found->second;
    return true;
}

bool CQuicklock::HasAllVotes(const uint256& txid) const
{
    LOCK(cs_quicklock);
    const CTxLockCandidate* candidate = FindCandidate(txid);
    // Only what no later block can forbid is as good as mined.
    return candidate && candidate->IsFullyVoted() && IsAvailable() &&
           !DependsOnPermission(*candidate->request);
}

bool CQuicklock::IsLockedQuicklockTransaction(const uint256& txid) const
{
    if (!fEnableQuicklock || IsLargeWorkConflictFound()) return false;
    LOCK(cs_quicklock);
    return HoldsItsInputs(txid) && HasBacking(txid) &&
           IsSporkActive(SPORK_3_QUICKLOCK_BLOCK_FILTERING);
}

int CQuicklock::GetConfirmations(const uint256& txid) const
{
    return IsLockedQuicklockTransaction(txid) ? nQuicklockDepth.load() : 0;
}

int CQuicklock::GetTransactionLockSignatures(const uint256& txid) const
{
    if (!fEnableQuicklock) return -1;
    if (IsLargeWorkConflictFound()) return -2;
    if (!IsAvailable()) return -3;
    LOCK(cs_quicklock);
    const CTxLockCandidate* candidate = FindCandidate(txid);
    return candidate ? candidate->CountVotes() : -1;
}

bool CQuicklock::IsTxLockCandidateTimedOut(const uint256& txid) const
{
    if (!fEnableQuicklock) return false;
    LOCK(cs_quicklock);
    const CTxLockCandidate* candidate = FindCandidate(txid);
    return candidate && candidate->IsTimedOut() && !(candidate->IsFullyVoted() && HasBacking(txid));
}

bool CQuicklock::HasRejectedRival(const CTransaction& tx) const
{
    LOCK(cs_quicklock);
    return std::ranges::any_of(
        tx.vin, [this](const CTxIn& in) { return mapRejectedSpends.contains(in.prevout); });
}

std::string CQuicklock::ToString() const
{
    LOCK(cs_quicklock);
    return tinyformat::format("Lock Candidates: %llu, Votes %llu", mapLockCandidates.size(),
                              mapLockVotes.size());
}
