// Votes that came before their request.
#include "quicklock/quicklock.h"

#include "connections/connman.h"
#include "messages/itemrequests.h"
#include "messages/txrelay.h"
#include "util/log.h"
#include "util/time.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr size_t MAX_ORPHAN_VOTES_PER_MASTERNODE = 1000;
// How long an orphan vote is held against its masternode.
constexpr int64_t ORPHAN_VOTE_MEMORY_SECONDS = 600;

void LogOrphan(const char* format, const CTxLockVote& vote)
{
    LogPrintCategory("quicklock", format, vote.txHash.ToString(),
                     vote.outpointMasternode.ToStringShort());
}
}  // namespace

bool CQuicklock::ProcessOrphanVote(const CTxLockVote& vote, CConnman& connman)
{
    size_t& nWaiting = mapMasternodeOrphanVoteCount[vote.outpointMasternode];
    if (nWaiting >= MAX_ORPHAN_VOTES_PER_MASTERNODE) {
        LogOrphan("CQuicklock::ProcessTxLockVote -- Orphan vote: txid=%s  masternode=%s dropped\n",
                  vote);
        // Or a masternode could fill its places first, so that nobody sees it vote for a rival.
        const auto voters = mapCoinVoters.find(vote.outpoint);
        if (voters != mapCoinVoters.end()) voters->second.Note(vote);
        return false;
    }
    ++nWaiting;
    CreateEmptyTxLockCandidate(vote.txHash);
    StoreAndRelay(vote, connman);
    mapOrphanLockVotes[vote.txHash].emplace(vote.outpoint, vote.GetHash());
    LogOrphan("CQuicklock::ProcessTxLockVote -- Orphan vote: txid=%s  masternode=%s new\n", vote);
    if (IsEnoughOrphanVotesForTxAndOutPoint(vote.txHash, vote.outpoint)) {
        AskForRequest(vote.txHash, connman);
    }
    return ReprocessIfEnoughOrphanVotes(vote.txHash, connman) || CheckOrphanVoteRate(vote);
}

// A rival that came first can have kept it out. Once, or each of a thousand votes could bring the
// whole transaction again.
void CQuicklock::AskForRequest(const uint256& txid, CConnman& connman)
{
    if (std::exchange(mapLockCandidates.at(txid).fAskedFor, true)) return;
    connman.ForEachNode([inv = CInv(MSG_TXLOCK_REQUEST, txid)](CNode* node) {
        if (AcceptsTransactionsFrom(*node)) itemRequests.Add(*node, inv);
    });
}

void CQuicklock::CreateEmptyTxLockCandidate(const uint256& txid)
{
    if (!mapLockCandidates.try_emplace(txid).second) return;
    LogPrintMessage("CQuicklock::CreateEmptyTxLockCandidate -- new, txid=%s\n", txid.ToString());
}

bool CQuicklock::ReprocessIfEnoughOrphanVotes(const uint256& txid, CConnman& connman)
{
    const auto rejected = mapRejectedLockRequests.find(txid);
    if (rejected == mapRejectedLockRequests.end()) return false;
    const CTransactionPtr request = rejected->second.request;  // a double lock erases that record
    if (!HasEnoughOrphanVotes(*request)) return false;
    LogPrintCategory("quicklock",
                     "CQuicklock::ProcessTxLockVote -- Found enough orphan votes, reprocessing "
                     "Transaction Lock Request: txid=%s\n",
                     txid.ToString());
    ProcessTxLockRequest(*request, connman);
    return true;
}

bool CQuicklock::HasEnoughOrphanVotes(const CTransaction& request) const
{
    return std::ranges::all_of(request.vin, [&](const CTxIn& in) {
        return IsEnoughOrphanVotesForTxAndOutPoint(request.GetHash(), in.prevout);
    });
}

bool CQuicklock::HasVotedCoin(const CTransaction& request) const
{
    LOCK(cs_quicklock);
    return std::ranges::any_of(request.vin, [&](const CTxIn& in) {
        return IsEnoughOrphanVotesForTxAndOutPoint(request.GetHash(), in.prevout);
    });
}

bool CQuicklock::IsEnoughOrphanVotesForTxAndOutPoint(const uint256& txid,
                                                     const COutPoint& outpoint) const
{
    const auto orphans = mapOrphanLockVotes.find(txid);
    if (orphans == mapOrphanLockVotes.end()) return false;
    COutPointLock tally(outpoint);
    for (auto vote = orphans->second.lower_bound({outpoint, uint256()});
         vote != orphans->second.end() && vote->first == outpoint; ++vote) {
        tally.AddVote(mapLockVotes.at(vote->second));
    }
    return tally.IsReady();
}

// False when the masternode sends orphan votes more often than the average.
bool CQuicklock::CheckOrphanVoteRate(const CTxLockVote& vote)
{
    const int64_t now = GetSteadyTime();
    const auto last = mapMasternodeOrphanVoteExpiry.find(vote.outpointMasternode);
    if (last != mapMasternodeOrphanVoteExpiry.end() && last->second > now &&
        last->second > GetAverageMasternodeOrphanVoteTime()) {
        LogOrphan(
            "CQuicklock::ProcessTxLockVote -- masternode is spamming orphan Transaction Lock "
            "Votes: txid=%s  masternode=%s\n",
            vote);
        return false;
    }
    mapMasternodeOrphanVoteExpiry[vote.outpointMasternode] = now + ORPHAN_VOTE_MEMORY_SECONDS;
    return true;
}

int64_t CQuicklock::GetAverageMasternodeOrphanVoteTime() const
{
    if (mapMasternodeOrphanVoteExpiry.empty()) return 0;
    int64_t nTotal = 0;
    for (const auto& [masternode, nExpiry] : mapMasternodeOrphanVoteExpiry) nTotal += nExpiry;
    return nTotal / std::ssize(mapMasternodeOrphanVoteExpiry);
}

// The request has come. Peers have heard of these votes already.
void CQuicklock::CountOrphanVotes(CTxLockCandidate& candidate)
{
    const auto orphans = mapOrphanLockVotes.find(candidate.request->GetHash());
    if (orphans == mapOrphanLockVotes.end()) return;
    const auto votes = orphans->second;
    for (const auto& [outpoint, hash] : votes) {
        const VoteMap::value_type& stored = *mapLockVotes.find(hash);
        ReleaseOrphan(stored);
        CountVote(candidate, stored.second);
    }
}

bool CQuicklock::IsOrphan(const VoteMap::value_type& stored) const
{
    const auto orphans = mapOrphanLockVotes.find(stored.second.txHash);
    return orphans != mapOrphanLockVotes.end() &&
           orphans->second.contains({stored.second.outpoint, stored.first});
}

void CQuicklock::ReleaseOrphan(const VoteMap::value_type& stored)
{
    const auto& [hash, vote] = stored;
    const auto orphans = mapOrphanLockVotes.find(vote.txHash);
    if (orphans == mapOrphanLockVotes.end()) return;
    if (orphans->second.erase({vote.outpoint, hash}) == 0) return;
    if (orphans->second.empty()) mapOrphanLockVotes.erase(orphans);
    if (--mapMasternodeOrphanVoteCount.at(vote.outpointMasternode) == 0) {
        mapMasternodeOrphanVoteCount.erase(vote.outpointMasternode);
    }
}
