// How a request becomes a candidate, and what the pool's verdict makes of it.
#include "quicklock/quicklock.h"

#include "assets/permissions.h"
#include "chain/chain.h"
#include "messages/txrelay.h"
#include "util/log.h"
#include "util/time.h"

bool CQuicklock::CanRequestLock(const CTxLockRequest& request) const
{
    if (IsAvailable() && HasOnlyPayments(request, true) && !DependsOnPermission(request) &&
        request.DeservesVotes()) {
        return true;
    }
    LogPrintMessage("CQuicklock::CanRequestLock -- cannot be locked, txid=%s\n",
                    request.GetHash().ToString());
    return false;
}

// Neither refuses the request: the votes decide.
void CQuicklock::WarnOfRivals(const CTxLockRequest& request) const
{
    const uint256& txid = request.GetHash();
    for (const CTxIn& in : request.vin) {
        if (uint256 owner; GetLockedOutPointTxHash(in.prevout, owner) && owner != txid) {
            LogPrintMessage(
                "CQuicklock::ProcessTxLockRequest -- WARNING: Found conflicting completed "
                "Transaction Lock, txid=%s, completed lock txid=%s\n",
                txid.ToString(), owner.ToString());
        }
    }
    for (const CTxIn& in : request.vin) {
        const auto voted = mapOutpointVoteTxs.find(in.prevout);
        if (voted == mapOutpointVoteTxs.end()) continue;
        for (const uint256& other : voted->second) {
            if (other == txid) continue;
            LogPrintCategory("quicklock",
                             "CQuicklock::ProcessTxLockRequest -- Double spend attempt! %s\n",
                             in.prevout.ToStringShort());
        }
    }
}

bool CQuicklock::ProcessTxLockRequest(const CTxLockRequest& request, CConnman&)
{
    LOCK2(cs_main, cs_quicklock);
    const uint256 txid = request.GetHash();
    WarnOfRivals(request);
    if (!CreateTxLockCandidate(request)) {
        LogPrintMessage(
            "CQuicklock::ProcessTxLockRequest -- CreateTxLockCandidate failed, txid=%s\n",
            txid.ToString());
        return false;
    }
    LogPrintMessage("CQuicklock::ProcessTxLockRequest -- accepted, txid=%s\n", txid.ToString());
    // The pool has judged a request that is kept.
    if (AlreadyHave(txid)) CountEarlyVotes(txid);
    return true;
}

bool CQuicklock::CreateTxLockCandidate(const CTxLockRequest& request)
{
    if (!request.IsValid()) return false;
    const std::string id = request.GetHash().ToString();
    const auto [place, fNew] = mapLockCandidates.try_emplace(request.GetHash());
    CTxLockCandidate& candidate = place->second;
    if (candidate.HasRequest()) {
        LogPrintCategory("quicklock", "CQuicklock::CreateTxLockCandidate -- seen, txid=%s\n", id);
        return true;
    }
    candidate.txLockRequest = request;
    candidate.nTimeCreated = GetSteadyTime();  // early votes take nothing of its time
    LogPrintMessage("CQuicklock::CreateTxLockCandidate -- %s, txid=%s\n",
                    fNew ? "new" : "update empty", id);
    for (const CTxIn& in : request.vin) candidate.AddOutPointLock(in.prevout);
    return true;
}

void CQuicklock::CountEarlyVotes(const uint256& txid)
{
    const auto found = mapLockCandidates.find(txid);
    if (found == mapLockCandidates.end()) return;
    CountOrphanVotes(found->second);
    TryToFinalizeLockCandidate(txid);
}

void CQuicklock::AcceptLockRequest(const CTxLockRequest& request)
{
    LOCK(cs_main);
    {
        LOCK(cs_quicklock);
        mapAcceptedLockRequests.try_emplace(request.GetHash(), KeptRequest{request, {}});
        CountEarlyVotes(request.GetHash());
    }
    AnnounceLocks();
}

void CQuicklock::KeepAsRejected(const CTxLockRequest& request)
{
    mapRejectedLockRequests.try_emplace(request.GetHash(), KeptRequest{request, {}});
    for (const CTxIn& in : request.vin) mapRejectedSpends.emplace(in.prevout, request.GetHash());
}

void CQuicklock::RejectLockRequest(const CTxLockRequest& request)
{
    LOCK(cs_main);
    {
        LOCK(cs_quicklock);
        KeepAsRejected(request);
        CountEarlyVotes(request.GetHash());
    }
    AnnounceLocks();
}

void CQuicklock::ForgetLockRequest(const uint256& txid)
{
    LOCK(cs_main);
    {
        LOCK(cs_quicklock);
        // A lock binds this node also when its own pool is stricter than the masternodes'.
        const CTxLockCandidate* candidate = FindCandidate(txid);
        if (candidate && HasEnoughOrphanVotes(candidate->txLockRequest)) CountEarlyVotes(txid);
        if (!AlreadyHave(txid) && !HoldsItsInputs(txid)) EraseCandidateAndVotes(txid);
    }
    AnnounceLocks();
}
