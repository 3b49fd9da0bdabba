// Locks the inputs of a transaction by masternode votes before it is mined.
//
// A request makes a candidate, votes fill its tallies, and with six on every input the inputs are
// locked: pool and blocks then refuse whatever else spends them, even if it came first. Nothing is
// kept on disk.
//
// Any thread may call, and every operation takes cs_quicklock itself. The queries take nothing
// else. The other operations take cs_main first and may call the wallet, so their caller holds no
// lock that comes after the wallet's.
#pragma once

#include "quicklock/records.h"
#include "util/sync.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

class CBlock;
class CBlockIndex;
class CConnman;
class CDataStream;
class CNode;

class CQuicklock
{
public:
    // --- Queries (queries.cpp) ---

    // Whether the network could lock a transaction now.
    bool IsAvailable() const;
    // Votes alone make no request.
    bool HasTxLockRequest(const uint256& txid) const;
    // Null when there is none.
    CTransactionPtr GetTxLockRequest(const uint256& txid) const;
    bool GetTxLockVote(const uint256& hash, CTxLockVote& voteRet) const;
    // An accepted, rejected or locked request, or a valid vote.
    bool AlreadyHave(const uint256& hash) const;
    // The transaction to which a completed lock gave the outpoint; false when none did.
    bool GetLockedOutPointTxHash(const COutPoint& outpoint, uint256& txid) const;
    // Whether the masternodes have given it all its coins. The caller holds cs_main.
    bool HasAllVotes(const uint256& txid) const;
    // What users are told. False also while locks cannot be trusted: they are switched off, the
    // network disagrees, or too many of the voters have voted for a rival, too. Pool and blocks
    // honour the lock all the same.
    bool IsLockedQuicklockTransaction(const uint256& txid) const;
    // What a lock adds to the confirmations of a transaction.
    int GetConfirmations(const uint256& txid) const;
    // The votes that its candidate has; negative when there is none or Quicklock is not in force.
    int GetTransactionLockSignatures(const uint256& txid) const;
    // Whether its candidate has waited too long for the missing votes.
    bool IsTxLockCandidateTimedOut(const uint256& txid) const;
    // Whether a rejected request is kept that spends one of the same inputs.
    bool HasRejectedRival(const CTransaction& tx) const;
    // Whether votes that came before the request suffice for one of its inputs. Those on the others
    // are on their way then.
    bool HasVotedCoin(const CTransaction& request) const;
    std::string ToString() const;

    // --- Requests (requests.cpp) ---
    // Holding cs_main throughout, the caller processes a request, offers its transaction to the
    // pool, and then accepts, rejects or forgets it. Votes that came earlier wait for that verdict:
    // a cheat can name another user's coin in a transaction that he cannot sign.

    // Whether peers would take this request of our own, and masternodes could lock it.
    bool CanRequestLock(const CTransaction& request) const;
    // Starts or joins the vote on a request. False when there can be none.
    bool ProcessTxLockRequest(const CTransaction& request, CConnman& connman);
    // Its transaction is in the pool.
    void AcceptLockRequest(const CTransaction& request);
    // The pool refused its transaction, mostly for another one. Its votes still count: they may
    // decide against the pool, and catch masternodes that vote for both.
    void RejectLockRequest(const CTransaction& request);
    // Its transaction is of no use, and leaves no trace but votes. A request that was accepted,
    // rejected or locked stays.
    void ForgetLockRequest(const uint256& txid);

    // --- Votes (votes.cpp) ---

    // To be told when the program starts. Its masternode may have voted just before and knows
    // nothing of that, so it votes again only when those payments should be in the chain.
    void AbstainAfterStart();
    // This node's own votes on an accepted request, when it is a masternode.
    void Vote(const uint256& txid, CConnman& connman);
    // "txlvote". The caller holds no lock.
    void ProcessMessage(CNode* from, const std::string& command, CDataStream& payload,
                        CConnman& connman);

    // --- Upkeep (upkeep.cpp) ---

    // The transaction entered that block, or with null is in none.
    void SyncTransaction(const CTransaction& tx, const CBlock* block);
    void UpdatedBlockTip(const CBlockIndex* tip);
    // Removes what has expired or failed, and returns to the pool what it should hold, once the
    // masternode list is synchronised.
    void CheckAndRemove();
    // Forgets everything.
    void Clear();

private:
    struct RejectedRequest {
        CTransactionPtr request;
        LockAge age;
    };
    using VoteMap = std::map<uint256, CTxLockVote>;

    // Unless they say otherwise, the steps below run under cs_main and cs_quicklock.

    // queries.cpp; these need no cs_main
    const CTxLockCandidate* FindCandidate(const uint256& txid) const;
    // Whether all its inputs are locked to it, whatever the switches say.
    bool HoldsItsInputs(const uint256& txid) const;
    // Whether one input of a candidate, or each, has enough voters who gave it to nothing else.
    bool HasBacking(const uint256& txid, const COutPointLock& input) const;
    bool HasBacking(const uint256& txid) const;

    // requests.cpp
    void WarnOfRivals(const CTransaction& request) const;
    bool CreateTxLockCandidate(const CTransaction& request);
    void KeepAsRejected(const CTransactionPtr& request);
    // Counts the votes that have waited for the pool's verdict.
    void CountEarlyVotes(const uint256& txid);

    // votes.cpp
    void Vote(CTxLockCandidate& candidate, CConnman& connman);
    bool MayVoteOn(const uint256& txid, const COutPoint& outpoint, int nCoinHeight,
                   const COutPoint& self) const;
    bool CastVote(CTxLockCandidate& candidate, CTxLockVote vote, CConnman& connman);
    // For a vote that is valid and new.
    void ReceiveVote(const CTxLockVote& vote, CConnman& connman);
    // Whether it counts, or waits for its request in good order.
    bool ProcessTxLockVote(const CTxLockVote& vote, CConnman& connman);
    void StoreAndRelay(const CTxLockVote& vote, CConnman& connman);
    bool CountVote(CTxLockCandidate& candidate, const CTxLockVote& vote);
    // The transactions whose tallies hold a vote of that masternode on the outpoint.
    std::vector<uint256> GetVotedTransactions(const COutPoint& outpoint,
                                              const COutPoint& masternode) const;

    // orphans.cpp
    bool ProcessOrphanVote(const CTxLockVote& vote, CConnman& connman);
    void AskForRequest(const uint256& txid, CConnman& connman);
    void CreateEmptyTxLockCandidate(const uint256& txid);
    bool ReprocessIfEnoughOrphanVotes(const uint256& txid, CConnman& connman);
    bool HasEnoughOrphanVotes(const CTransaction& request) const;
    bool IsEnoughOrphanVotesForTxAndOutPoint(const uint256& txid, const COutPoint& outpoint) const;
    bool CheckOrphanVoteRate(const CTxLockVote& vote);
    int64_t GetAverageMasternodeOrphanVoteTime() const;
    void CountOrphanVotes(CTxLockCandidate& candidate);
    bool IsOrphan(const VoteMap::value_type& stored) const;
    // The vote stays stored, but waits no longer.
    void ReleaseOrphan(const VoteMap::value_type& stored);

    // completion.cpp. The first two remove the candidate when they find a double lock.
    void TryToFinalizeLockCandidate(const uint256& txid);
    bool ResolveConflicts(const CTxLockCandidate& candidate);
    void DropDoubleLock(uint256 txid, uint256 rival);
    void LockTransactionInputs(const CTxLockCandidate& candidate);
    // Under cs_main, but WITHOUT cs_quicklock: the wallet's lock comes before it.
    void ReplaceRivals(const CTransaction& request);
    void AnnounceLocks();

    // upkeep.cpp
    // The chain has decided for another spend of the same coin.
    void DropLocksAgainst(const CTransaction& tx);
    // The request and its votes stay known, so that peers do not bring them back.
    void DropLock(uint256 txid);
    // Offers the pool the locked payments that it had no room for. Takes the locks itself.
    void ReturnToPool();
    void RemoveWhatIsOver();
    void RemoveOldCandidates();
    void RemoveOldVotes();
    // With its requests and its entries for its inputs; its votes stay known.
    void EraseCandidate(uint256 txid);
    void EraseCandidateAndVotes(uint256 txid);
    void ForgetRejected(uint256 txid);
    // Those of a candidate that count or wait for its request. What came too late goes by its age.
    std::vector<VoteMap::iterator> FindVotes(const uint256& txid);
    VoteMap::iterator EraseVote(VoteMap::iterator stored);

    std::atomic<int> nCachedBlockHeight{0};
    std::atomic<int64_t> nStartTime{0};

    mutable CCriticalSection cs_quicklock;  // guards the rest
    std::map<uint256, CTxLockCandidate> mapLockCandidates;
    std::map<uint256, RejectedRequest> mapRejectedLockRequests;
    std::map<COutPoint, uint256> mapRejectedSpends;

    // Only valid votes, by their hash.
    VoteMap mapLockVotes;
    // The hashes of the votes that wait for their request, by transaction and coin: one request can
    // have thousands.
    std::map<uint256, std::set<std::pair<COutPoint, uint256>>> mapOrphanLockVotes;
    std::map<COutPoint, size_t> mapMasternodeOrphanVoteCount;
    std::map<COutPoint, int64_t> mapMasternodeOrphanVoteExpiry;

    // Of all valid votes, whether their payment is known or not, while votes on the coin are
    // stored.
    std::map<COutPoint, CoinVoters> mapCoinVoters;
    std::map<COutPoint, std::set<uint256>> mapOutpointVoteTxs;
    std::map<COutPoint, uint256> mapLockedOutpointTxs;
    // The transaction to which this node's masternode gave a coin, until the coin is spent. It
    // outlives the candidate: peers may hold the vote longer, and ban a masternode that votes for a
    // rival.
    std::map<COutPoint, uint256> mapOwnVotes;
    // They have all their votes, and the pool has not been asked yet to give up their rivals.
    std::vector<CTransactionPtr> vecContested;
    // Locked, and the listeners have not been told yet.
    std::vector<CTransactionPtr> vecCompletedLocks;
    // Locked payments that users may see in another light, and the wallet has not been told yet.
    std::vector<uint256> vecChangedLocks;
};

extern CQuicklock quicklock;

// Hands votes and both inventory types to quicklock. Called before the network starts.
void RegisterQuicklockHandlers();

// Changes with what users are told of the locks of the wallet's transactions. The windows watch it.
inline std::atomic<int> nCompleteTXLocks{0};

// Settings, written from the options at start-up.
inline std::atomic<bool> fEnableQuicklock{true};
inline std::atomic<int> nQuicklockDepth{5};  // the confirmations that a lock is worth
