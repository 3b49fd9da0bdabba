// What a transaction lock is made of: the request, the masternodes' votes, and their tallies.
//
// Plain values without a lock of their own; those that the manager keeps are under its lock.
#pragma once

#include "keys/destination.h"
#include "primitives/amount.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

class CConnman;
class CNode;

inline constexpr int MIN_QUICKLOCK_PROTO_VERSION = 70210;
// So many masternodes may vote on an input, and so many of them lock it.
inline constexpr int QUICKLOCK_VOTERS = 10;
inline constexpr int QUICKLOCK_VOTES_REQUIRED = 6;
// How long a candidate takes votes and a vote waits for its request.
inline constexpr int64_t QUICKLOCK_TIMEOUT_SECONDS = 15;
// How long the remains of an attempt that failed are kept.
inline constexpr int64_t QUICKLOCK_FAILED_SECONDS = 60;

// The rank of a masternode among those that judge a coin of that height; false when it has none.
// Takes cs_main.
bool GetLockVoterRank(const COutPoint& masternode, int nCoinHeight, int& nRankRet);

// What a payment costs at least so that masternodes vote for it: something for each input, on which
// they vote, and what nodes relay its size for, or it might never be mined.
CAmount GetLockFee(size_t nInputs, size_t nBytes);

// Whether the inputs of a transaction could be locked: they are confirmed, its amount is within the
// limit and its fee is high enough. Runs no script. Takes cs_main.
bool IsLockable(const CTransaction& tx);
// Whether masternodes vote for it, too: it pays the whole fee for a lock.
bool DeservesVotes(const CTransaction& tx);
// The votes that it has when every masternode that may vote has voted.
int GetMaxSignatures(const CTransaction& tx);

// What votes and candidates are aged by. Never sent.
struct LockAge {
    LockAge();

    int nConfirmedHeight = -1;  // of the block that holds the transaction
    int64_t nTimeCreated;

    bool IsOlderThan(int64_t nSeconds) const;
    bool IsTimedOut() const { return IsOlderThan(QUICKLOCK_TIMEOUT_SECONDS); }
    // The transaction is so deep at that height that its lock is of no more use.
    bool IsExpired(int nHeight) const;
};

// One masternode's vote for one input of one transaction.
class CTxLockVote : public LockAge
{
public:
    uint256 txHash;
    COutPoint outpoint;
    COutPoint outpointMasternode;
    std::vector<unsigned char> vchMasternodeSig;
    CKeyID signer;  // memory only: whose signature CheckSignature found

    CTxLockVote() = default;
    CTxLockVote(const uint256& txHash, const COutPoint& outpoint, const COutPoint& masternode)
        : txHash(txHash), outpoint(outpoint), outpointMasternode(masternode)
    {
    }

    // Leaves the signature out: a forgery has the hash of the true vote.
    uint256 GetHash() const;
    std::string GetSignedText() const;

    // With the key of this node's masternode.
    bool Sign();
    bool CheckSignature();
    // Whether a masternode that may vote on the unspent input signed it. The peer (or null) is
    // asked for a masternode that is not listed. Takes cs_main.
    bool IsValid(CNode* from, CConnman& connman);

    SERIALIZATION_OP
    {
        READ_WRITE(self.txHash, self.outpoint, self.outpointMasternode, self.vchMasternodeSig);
    }
};

// What a tally needs of a vote. Anybody can pay for a hundred thousand locks, with ten votes each.
struct CountedVote : LockAge {
    COutPoint masternode;
    CKeyID signer;
};

// To which payment each voter on a coin gave it.
class CoinVoters
{
public:
    CoinVoters() { voters.reserve(QUICKLOCK_VOTERS); }

    void Note(const CTxLockVote& vote);
    // Whether who cast that vote for the payment gave the coin to nothing else.
    bool StandBehind(const CountedVote& vote, const uint256& txid) const;

private:
    struct Voter {
        COutPoint masternode;
        CKeyID signer;
        uint256 txid;  // null for several payments
    };
    std::vector<Voter> voters;
};

// The votes on one input.
class COutPointLock
{
public:
    explicit COutPointLock(const COutPoint& outpoint) : outpoint(outpoint)
    {
        votes.reserve(QUICKLOCK_VOTERS);
    }

    COutPoint outpoint;
    // A masternode gave this input to two transactions: no vote on it counts any more.
    bool fAttacked = false;

    // False when that masternode has voted; its first vote stays.
    bool AddVote(const CTxLockVote& vote);
    const CountedVote* FindVote(const COutPoint& masternode) const;
    bool HasMasternodeVoted(const COutPoint& masternode) const { return FindVote(masternode); }
    // One for each key: the signed text does not name the masternode, and any wallet can announce
    // one with the key of another.
    int CountVotes() const;
    bool IsReady() const { return CountVotes() >= QUICKLOCK_VOTES_REQUIRED; }
    // Whether enough of them stand behind that payment, also when the input is attacked.
    bool HasBacking(const CoinVoters& voters, const uint256& txid) const;
    const std::vector<CountedVote>& GetVotes() const { return votes; }

private:
    std::vector<CountedVote> votes;
    int nSigners = 0;
};

// How far the lock of one transaction has come.
class CTxLockCandidate : public LockAge
{
public:
    CTransactionPtr request;                              // null while only votes have come
    bool fAskedFor = false;                               // peers were asked for the request
    bool fAccepted = false;                               // it was in the pool
    std::map<COutPoint, COutPointLock> mapOutPointLocks;  // of the inputs that have votes
    bool fAnnounced = false;                              // the listeners were told of its lock

    bool Spends(const COutPoint& outpoint) const;
    COutPointLock& GetTally(const COutPoint& outpoint);
    bool HasMasternodeVoted(const COutPoint& outpoint, const COutPoint& masternode) const;
    int CountVotes() const;
    bool IsFullyVoted() const;
};
