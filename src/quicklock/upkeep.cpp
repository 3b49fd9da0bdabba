// Follows transactions into and out of blocks, and removes what has expired or failed.
#include "quicklock/quicklock.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/role.h"
#include "consensus/validation_state.h"
#include "mempool/limits.h"
#include "mempool/txmempool.h"
#include "primitives/block.h"
#include "util/log.h"
#include "util/random.h"
#include "util/time.h"
#include "validation/lookups.h"
#include "validation/objections.h"
#include "validation/pool/accept.h"

#include <algorithm>

namespace
{
// How long a lock binds blocks for a transaction that is not mined: as long as pools keep any,
// whatever this one holds. Else a flood of payments would undo it, and nodes with different pools
// would refuse each other's blocks.
constexpr int64_t LOCKED_SECONDS = 72 * 60 * 60;
// How long a request without a candidate stays known.
constexpr int64_t STRANDED_SECONDS = 60 * 60;
constexpr int64_t RETURN_MILLISECONDS = 1000;

void EraseIfOwned(std::map<COutPoint, uint256>& owners, const COutPoint& outpoint,
                  const uint256& owner)
{
    const auto found = owners.find(outpoint);
    if (found != owners.end() && found->second == owner) owners.erase(found);
}
}  // namespace

void CQuicklock::SyncTransaction(const CTransaction& tx, const CBlock* block)
{
    if (tx.IsCoinBase()) return;
    const uint256& txid = tx.GetHash();
    LOCK2(cs_main, cs_quicklock);
    if (block) DropLocksAgainst(tx);
    // Orphan votes have a candidate too, so most transactions cost this one look-up.
    const auto found = mapLockCandidates.find(txid);
    if (found == mapLockCandidates.end() && !LogAcceptCategory("quicklock")) return;

    int nHeight = -1;
    if (block) {
        // By its parent: hashing the block for each of its transactions would cost more than all
        // the rest.
        const CBlockIndex* parent = LookupBlockIndex(block->hashPrevBlock);
        if (!parent) {
            LogPrintCategory("quicklock",
                             "CTxLockRequest::SyncTransaction -- Failed to find block %s\n",
                             block->GetHash().ToString());
            return;
        }
        nHeight = parent->nHeight + 1;
    }
    LogPrintCategory("quicklock", "CQuicklock::SyncTransaction -- txid=%s nHeightNew=%d\n",
                     txid.ToString(), nHeight);
    if (found == mapLockCandidates.end()) return;

    LogPrintCategory(
        "quicklock",
        "CQuicklock::SyncTransaction -- txid=%s nHeightNew=%d lock candidate updated\n",
        txid.ToString(), nHeight);
    found->second.nConfirmedHeight = nHeight;
    for (const VoteMap::iterator& stored : FindVotes(txid)) {
        LogPrintCategory("quicklock",
                         "CQuicklock::SyncTransaction -- txid=%s nHeightNew=%d vote %s updated\n",
                         txid.ToString(), nHeight, stored->first.ToString());
        stored->second.nConfirmedHeight = nHeight;
    }
    // The pool gave it up: no further block can hold it.
    if (!block && HoldsItsInputs(txid) && !mempool.exists(txid)) DropLock(txid);
}

void CQuicklock::DropLocksAgainst(const CTransaction& tx)
{
    for (const CTxIn& in : tx.vin) {
        uint256 owner;
        if (!GetLockedOutPointTxHash(in.prevout, owner) || owner == tx.GetHash()) continue;
        LogPrintMessage("CQuicklock::SyncTransaction -- the chain took %s against the lock of %s\n",
                        tx.GetHash().ToString(), owner.ToString());
        DropLock(owner);
    }
}

void CQuicklock::DropLock(uint256 txid)
{
    const CTransactionPtr request = mapLockCandidates.at(txid).request;
    EraseCandidate(txid);
    KeepAsRejected(request);
}

void CQuicklock::UpdatedBlockTip(const CBlockIndex* tip)
{
    nCachedBlockHeight = tip->nHeight;
    // A lite node has no maintenance thread and no list to wait for, but takes requests.
    if (fLiteMode) RemoveWhatIsOver();
}

void CQuicklock::CheckAndRemove()
{
    if (!IsMasternodeListSynced()) return;
    RemoveWhatIsOver();
    ReturnToPool();
}

void CQuicklock::ReturnToPool()
{
    std::vector<CTransactionPtr> dropped;
    {
        LOCK2(cs_main, cs_quicklock);
        for (const auto& [txid, candidate] : mapLockCandidates) {
            if (candidate.nConfirmedHeight == -1 && HoldsItsInputs(txid) && !mempool.exists(txid)) {
                dropped.push_back(candidate.request);
            }
        }
    }
    // There can be many, and others wait for cs_main: the rest has its turn in a minute.
    std::shuffle(dropped.begin(), dropped.end(), InsecureRand());
    const int64_t end = GetSteadyMillis() + RETURN_MILLISECONDS;
    for (const CTransactionPtr& tx : dropped) {
        if (GetSteadyMillis() >= end) return;
        LOCK(cs_main);
        const bool hasRoom = mempool.DynamicMemoryUsage() < GetMaxMempoolBytes() / 2;
        CValidationState state;
        if (AcceptToMemoryPool(mempool, state, *tx, true, nullptr, hasRoom)) AcceptLockRequest(*tx);
    }
}

void CQuicklock::RemoveWhatIsOver()
{
    // Without cs_main a transaction could be caught between the pool and its block.
    LOCK2(cs_main, cs_quicklock);
    RemoveOldCandidates();
    RemoveOldVotes();
    std::erase_if(mapOwnVotes, [](const auto& own) { return GetUTXOHeight(own.first) < 0; });

    std::vector<uint256> stranded;
    for (const auto& [txid, rejected] : mapRejectedLockRequests) {
        if (rejected.age.IsOlderThan(STRANDED_SECONDS) && !HasTxLockRequest(txid)) {
            stranded.push_back(txid);
        }
    }
    for (const uint256& txid : stranded) ForgetRejected(txid);

    std::erase_if(mapMasternodeOrphanVoteExpiry, [now = GetSteadyTime()](const auto& entry) {
        if (entry.second >= now) return false;
        LogPrintCategory("quicklock",
                         "CQuicklock::CheckAndRemove -- Removing timed out orphan masternode vote: "
                         "masternode=%s\n",
                         entry.first.ToStringShort());
        return true;
    });
    LogPrintMessage("CQuicklock::CheckAndRemove -- %s\n", ToString());
}

void CQuicklock::RemoveOldCandidates()
{
    for (auto next = mapLockCandidates.begin(); next != mapLockCandidates.end();) {
        const auto& [txid, candidate] = *next++;
        if (candidate.IsExpired(nCachedBlockHeight)) {
            LogPrintMessage(
                "CQuicklock::CheckAndRemove -- Removing expired Transaction Lock Candidate: "
                "txid=%s\n",
                txid.ToString());
            EraseCandidate(txid);
        } else if (candidate.nConfirmedHeight == -1 &&
                   (HoldsItsInputs(txid) ? candidate.IsOlderThan(LOCKED_SECONDS)
                                         : candidate.IsOlderThan(QUICKLOCK_FAILED_SECONDS) &&
                                               !mempool.exists(txid))) {
            LogPrintCategory("quicklock",
                             "CQuicklock::CheckAndRemove -- Removing unmined Transaction Lock "
                             "Candidate: txid=%s\n",
                             txid.ToString());
            EraseCandidateAndVotes(txid);
        }
    }
}

void CQuicklock::RemoveOldVotes()
{
    for (auto stored = mapLockVotes.begin(); stored != mapLockVotes.end();) {
        const CTxLockVote& vote = stored->second;
        const char* what = nullptr;
        if (vote.IsExpired(nCachedBlockHeight)) {
            what = "expired vote";
        } else if (vote.IsTimedOut() && IsOrphan(*stored)) {
            what = "timed out orphan vote";
        } else if (vote.IsOlderThan(QUICKLOCK_FAILED_SECONDS) && !HoldsItsInputs(vote.txHash)) {
            what = "vote for failed lock attempt";
        } else {
            ++stored;
            continue;
        }
        LogPrintCategory("quicklock",
                         "CQuicklock::CheckAndRemove -- Removing %s: txid=%s  masternode=%s\n",
                         what, vote.txHash.ToString(), vote.outpointMasternode.ToStringShort());
        stored = EraseVote(stored);
    }
    std::set<COutPoint> voted;
    for (const auto& [hash, vote] : mapLockVotes) voted.insert(vote.outpoint);
    std::erase_if(mapCoinVoters, [&](const auto& coin) { return !voted.contains(coin.first); });
}

void CQuicklock::EraseCandidate(uint256 txid)
{
    for (const auto& [outpoint, tally] : mapLockCandidates.at(txid).mapOutPointLocks) {
        EraseIfOwned(mapLockedOutpointTxs, outpoint, txid);
        const auto voted = mapOutpointVoteTxs.find(outpoint);
        if (voted == mapOutpointVoteTxs.end()) continue;
        voted->second.erase(txid);
        if (voted->second.empty()) mapOutpointVoteTxs.erase(voted);
    }
    ForgetRejected(txid);
    mapLockCandidates.erase(txid);
    ReviewObjections();
}

void CQuicklock::EraseCandidateAndVotes(uint256 txid)
{
    if (!FindCandidate(txid)) return;
    for (const VoteMap::iterator& stored : FindVotes(txid)) EraseVote(stored);
    EraseCandidate(txid);
}

void CQuicklock::ForgetRejected(uint256 txid)
{
    const auto rejected = mapRejectedLockRequests.find(txid);
    if (rejected == mapRejectedLockRequests.end()) return;
    for (const CTxIn& in : rejected->second.request->vin) {
        EraseIfOwned(mapRejectedSpends, in.prevout, txid);
    }
    mapRejectedLockRequests.erase(rejected);
}

std::vector<CQuicklock::VoteMap::iterator> CQuicklock::FindVotes(const uint256& txid)
{
    std::vector<VoteMap::iterator> votes;
    const auto add = [&](const uint256& hash) {
        if (const auto stored = mapLockVotes.find(hash); stored != mapLockVotes.end()) {
            votes.push_back(stored);
        }
    };
    for (const auto& [outpoint, tally] : mapLockCandidates.at(txid).mapOutPointLocks) {
        for (const CountedVote& vote : tally.GetVotes()) {
            add(CTxLockVote(txid, outpoint, vote.masternode).GetHash());
        }
    }
    if (const auto orphans = mapOrphanLockVotes.find(txid); orphans != mapOrphanLockVotes.end()) {
        for (const auto& [outpoint, hash] : orphans->second) add(hash);
    }
    return votes;
}

CQuicklock::VoteMap::iterator CQuicklock::EraseVote(VoteMap::iterator stored)
{
    ReleaseOrphan(*stored);
    return mapLockVotes.erase(stored);
}

void CQuicklock::Clear()
{
    LOCK(cs_quicklock);
    nCachedBlockHeight = 0;
    mapLockCandidates.clear();
    mapRejectedLockRequests.clear();
    mapRejectedSpends.clear();
    mapLockVotes.clear();
    mapOrphanLockVotes.clear();
    mapMasternodeOrphanVoteCount.clear();
    mapMasternodeOrphanVoteExpiry.clear();
    mapCoinVoters.clear();
    mapOutpointVoteTxs.clear();
    mapLockedOutpointTxs.clear();
    mapOwnVotes.clear();
    vecContested.clear();
    vecCompletedLocks.clear();
    vecChangedLocks.clear();
}
