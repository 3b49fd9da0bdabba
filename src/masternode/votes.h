// Who is paid in which block: the votes of the best-ranked masternodes, and their tallies.
#pragma once

#include "primitives/amount.h"
#include "primitives/script.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"
#include "util/sync.h"
#include "util/uint256.h"

#include <atomic>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

class CBlockIndex;
class CConnman;
class CDataStream;
class CKey;
class CNode;
class CPubKey;

// So many of the best-ranked masternodes vote for a height; with so many votes a payee binds it.
inline constexpr int PAYMENT_VOTERS_TOTAL = 10;
inline constexpr int PAYMENT_VOTES_REQUIRED = 6;
// The voters of a height, and the draw among the longest unpaid, follow from the block this far
// below it.
inline constexpr int PAYMENT_SCORE_DEPTH = 101;
// The lowest protocol version that is paid, and the lowest once a spork demands the update.
inline constexpr int MIN_PAYMENT_PROTO_VERSION = 70206;
inline constexpr int UPDATED_PAYMENT_PROTO_VERSION = 70210;

// The address that a script pays.
std::string PayeeToString(const CScript& payee);

// The message "mnw": a masternode names the payee of a coming block.
class CMasternodePaymentVote
{
public:
    CTxIn vinVoter;
    int nBlockHeight = 0;
    CScript payee;
    std::vector<unsigned char> vchSig;  // by the voter's masternode key

    CMasternodePaymentVote() = default;
    CMasternodePaymentVote(const COutPoint& voter, int height, const CScript& payee)
        : vinVoter(voter), nBlockHeight(height), payee(payee)
    {
    }

    SERIALIZATION_OP { READ_WRITE(self.vinVoter, self.nBlockHeight, self.payee, self.vchSig); }

    // Does not cover the signature, so any peer can make a forgery with the hash of a true vote.
    uint256 GetHash() const;
    bool Sign(const CKey& key, const CPubKey& pubkey);
    // On false, nDos is what the sender deserves: nothing for another key, which may be a new one.
    bool CheckSignature(const CPubKey& pubkey, int& nDos) const;
    // Whether the voter may vote for this height. Asks the sender for a voter that is not listed.
    // The caller holds no lock.
    bool IsValid(CNode* from, int nValidationHeight, std::string& error, CConnman& connman) const;
    void Relay(CConnman& connman) const;

private:
    std::string GetSignedText() const;
};

// A candidate of one height, with the hashes of its votes in the order of their arrival.
struct CMasternodePayee {
    CScript payee;
    std::vector<uint256> vecVoteHashList;
    int nVoid = 0;  // how many of them do not count; not stored

    SERIALIZATION_OP { READ_WRITE(self.payee, self.vecVoteHashList); }

    int GetVoteCount() const { return static_cast<int>(vecVoteHashList.size()) - nVoid; }
};

// The tally of one height. Guarded by the lock of its manager.
class CMasternodeBlockPayees
{
public:
    int nBlockHeight = 0;
    std::vector<CMasternodePayee> vecPayees;  // in the order of their first votes

    SERIALIZATION_OP { READ_WRITE(self.nBlockHeight, self.vecPayees); }

    void AddPayee(const CMasternodePaymentVote& vote);
    // The first of those with the most votes.
    bool GetBestPayee(CScript& payee) const;
    // So many votes are there that no peer needs to be asked for more.
    bool IsWellCovered() const;

    // False when payees bind this height and the coinbase pays none of them exactly its share.
    bool IsTransactionValid(const CTransaction& coinbase) const;
    // "address:votes, address:votes", or "Unknown".
    std::string GetRequiredPaymentsString() const;
};

// All votes for a window of heights around the tip. It holds verified votes only, and is kept in
// mnpayments.dat while the node is down.
//
// A masternode that names two payees for one height has no say in it: so all nodes agree, whichever
// vote came first. Two votes prove that; they are kept and passed on, and no third one is.
//
// Any thread may call. Its one lock comes after the masternode list's, and nothing is called under
// it; the operations marked "list" ask the list, and those marked "chain" take cs_main too.
class CMasternodePayments
{
public:
    // The lowest protocol version of a masternode that is paid. Takes no lock.
    int GetMinMasternodePaymentsProto() const;
    // For how many heights below the tip votes are kept. (list)
    int GetStorageLimit() const;

    // --- The tallies: votes.cpp ---

    // Takes a vote whose signature has passed. False when it is known, its voter has two for that
    // height, or the block that chooses the voters is not there yet. (chain)
    bool AddPaymentVote(const CMasternodePaymentVote& vote);
    bool HasVerifiedPaymentVote(const uint256& hash) const;
    // Whether that masternode has not voted for that height yet.
    bool CanVote(const COutPoint& voter, int height) const
    {
        return CountVotesOf(voter, height) == 0;
    }
    std::optional<CMasternodePaymentVote> GetVote(const uint256& hash) const;
    std::vector<CMasternodePaymentVote> GetVotes(int height) const;
    bool HasVotes(int height) const;

    // The payee with the most votes; false when there are none.
    bool GetBlockPayee(int height, CScript& payee) const;
    std::vector<CScript> GetPayeesWithVotes(int height, int leastVotes) const;
    // The best payees from the tip to eight blocks beyond it, but for one height. Empty until the
    // list is synchronised.
    std::set<CScript> GetScheduledPayees(int exceptHeight) const;

    // The whole window is filled. (list)
    bool IsEnoughData() const;
    // Forgets what has left the window. (list)
    void CheckAndRemove();
    void Clear();
    std::string ToString() const;

    SERIALIZATION_OP
    {
        LOCK(self.cs);
        READ_WRITE(self.mapMasternodePaymentVotes, self.mapMasternodeBlocks);
        if constexpr (action.ForRead()) {
            self.DropUnverifiedVotes();
            for (auto& [height, tally] : self.mapMasternodeBlocks) self.FindVoidVotes(tally);
        }
    }

    // --- Peers and the own vote: voting.cpp (chain) ---

    // "mnw" and "mnget". The caller holds no lock.
    void ProcessMessage(CNode* from, const std::string& command, CDataStream& payload,
                        CConnman& connman);
    // Offers a peer the votes for the coming blocks.
    void Sync(CNode* to, CConnman& connman) const;
    // Asks a peer for the votes of all heights in the window that have too few.
    void RequestLowDataPaymentBlocks(CNode* from, CConnman& connman) const;
    void UpdatedBlockTip(const CBlockIndex* tip, CConnman& connman);
    // Casts this node's vote for a height, if it is among the voters.
    bool ProcessBlock(int height, CConnman& connman);

    // --- The coinbase: blockpayee.cpp ---

    // True as well when nothing is known of the height.
    bool IsTransactionValid(const CTransaction& coinbase, int height) const;
    // Splits the masternode's share off the first output; a null payment when no masternode is due.
    // (chain)
    void FillBlockPayee(CMutableTransaction& coinbase, int height, CAmount blockReward,
                        CTxOut& payment) const;
    std::string GetRequiredPaymentsString(int height) const;

private:
    static constexpr int MAX_VOTES_PER_VOTER = 2;  // for one height

    int CountVotesOf(const COutPoint& voter, int height) const;

    // Under the lock.
    const CMasternodeBlockPayees* FindTally(int height) const;
    std::vector<const CMasternodePaymentVote*> FindVotes(int height) const;
    void FindVoidVotes(CMasternodeBlockPayees& tally) const;
    // Older files hold votes without a signature, to mark them as seen.
    void DropUnverifiedVotes();

    void ProcessSyncRequest(CNode* from, CDataStream& payload, CConnman& connman);
    void ProcessVote(CNode* from, const CMasternodePaymentVote& vote, CConnman& connman);
    // Logs which masternodes should have voted for a height, and which did.
    void CheckPreviousBlockVotes(int height);

    std::atomic<int> nCachedBlockHeight{0};

    mutable CCriticalSection cs;  // the rest
    std::map<uint256, CMasternodePaymentVote> mapMasternodePaymentVotes;
    std::map<int, CMasternodeBlockPayees> mapMasternodeBlocks;
    std::map<COutPoint, int> mapMissedVotes;  // for the log alone
};

extern CMasternodePayments mnpayments;

// Lets the payments take part in the peer protocol.
void RegisterPaymentHandlers();

// What a block must pay, for people: its superblock's payees, else the voted ones.
std::string GetRequiredPaymentsString(int height);
