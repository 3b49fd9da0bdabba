// How a request becomes a candidate, and what the pool's verdict makes of it.
#include "quicklock/quicklock.h"

#include "assets/permissions.h"
#include "chain/chain.h"
#include "mempool/txmempool.h"
#include "messages/txrelay.h"
#include "util/log.h"
#include "util/time.h"

// The pool's copy, if it has the transaction: a request takes no memory beside it.
static CTransactionPtr Share(const CTransaction& tx)
{
    CTransactionPtr pooled = mempool.get(tx.GetHash());
    return pooled ? pooled : std::make_shared<const CTransaction>(tx);
}

bool CQuicklock::CanRequestLock(const CTransaction& request) const
{
    if (IsAvailable() && HasOnlyPayments(request, true) && !DependsOnPermission(request) &&
        DeservesVotes(request)) {
        return true;
    }
    LogPrintMessage("CQuicklock::CanRequestLock -- cannot be locked, txid=%s\n",
                    request.GetHash().ToString());
    return false;
}

// Neither refuses the request: the votes decide.
void CQuicklock::WarnOfRivals(const CTransaction& request) const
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

bool CQuicklock::ProcessTxLockRequest(const CTransaction& request, CConnman&)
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

bool CQuicklock::CreateTxLockCandidate(const CTransaction& request)
{
    if (!IsLockable(request)) return false;
    const std::string id = request.GetHash().ToString();
    const auto [place, fNew] = mapLockCandidates.try_emplace(request.GetHash());
    CTxLockCandidate& candidate = place->second;
    if (candidate.request) {
        LogPrintCategory("quicklock", "CQuicklock::CreateTxLockCandidate -- seen, txid=%s\n", id);
        return true;
    }
    candidate.request = Share(request);
    candidate.nTimeCreated = GetSteadyTime();  // early votes take nothing of its time
    LogPrintMessage("CQuicklock::CreateTxLockCandidate -- %s, txid=%s\n",
                    fNew ? "new" : "update empty", id);
    return true;
}

void CQuicklock::CountEarlyVotes(const uint256& txid)
{
    const auto found = mapLockCandidates.find(txid);
    if (found == mapLockCandidates.end()) return;
    CountOrphanVotes(found->second);
    TryToFinalizeLockCandidate(txid);
}

void CQuicklock::AcceptLockRequest(const CTransaction& request)
{
    LOCK(cs_main);
    {
        LOCK(cs_quicklock);
        // There is none when its votes made a double lock.
        const auto candidate = mapLockCandidates.find(request.GetHash());
        if (candidate != mapLockCandidates.end()) {
            candidate->second.fAccepted = true;
            candidate->second.request = Share(request);
        }
        CountEarlyVotes(request.GetHash());
    }
    AnnounceLocks();
}

void CQuicklock::KeepAsRejected(const CTransactionPtr& request)
{
    const uint256& txid = request->GetHash();
    mapRejectedLockRequests.try_emplace(txid, RejectedRequest{request, {}});
    for (const CTxIn& in : request->vin) mapRejectedSpends.emplace(in.prevout, txid);
}

void CQuicklock::RejectLockRequest(const CTransaction& request)
{
    LOCK(cs_main);
    {
        LOCK(cs_quicklock);
        const CTxLockCandidate* candidate = FindCandidate(request.GetHash());
        if (candidate) KeepAsRejected(candidate->request);
        CountEarlyVotes(request.GetHash());
    }
    AnnounceLocks();
}

void CQuicklock::ForgetLockRequest(const uint256& txid)
{
    LOCK2(cs_main, cs_quicklock);
    const auto found = mapLockCandidates.find(txid);
    if (found == mapLockCandidates.end() || AlreadyHave(txid)) return;
    if (found->second.fAskedFor) {
        found->second.request = nullptr;  // or each further vote would fetch it again
    } else {
        EraseCandidate(txid);
    }
}
