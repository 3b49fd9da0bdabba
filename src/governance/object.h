#pragma once

#include "governance/cache.h"
#include "governance/data.h"
#include "governance/exception.h"
#include "governance/vote.h"
#include "governance/votefile.h"
#include "primitives/amount.h"
#include "primitives/transaction.h"
#include "util/log.h"

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

class CGovernanceObject;
class CNode;

enum GovernanceObjectType : int32_t {
    GOVERNANCE_OBJECT_UNKNOWN = 0,
    GOVERNANCE_OBJECT_PROPOSAL = 1,  // paid for by a fee transaction
    GOVERNANCE_OBJECT_TRIGGER = 2,   // signed by a masternode, like the next
    GOVERNANCE_OBJECT_WATCHDOG = 3,
};

inline constexpr CAmount GOVERNANCE_PROPOSAL_FEE_TX = 5 * COIN;
// Seconds for which a watchdog is of interest.
inline constexpr int64_t GOVERNANCE_WATCHDOG_EXPIRATION_TIME = 7200;

// A masternode's latest vote on one signal.
struct vote_instance_t {
    int32_t eOutcome = VOTE_OUTCOME_NONE;
    int64_t nTime = 0;          // stays 0: a limit by arrival would let a cheat part the nodes
    int64_t nCreationTime = 0;  // the vote's own stamp

    SERIALIZATION_OP { READ_WRITE(self.eOutcome, self.nTime, self.nCreationTime); }
};

struct vote_rec_t {
    std::map<int32_t, vote_instance_t> mapInstances;  // by signal

    SERIALIZATION_OP { READ_WRITE(self.mapInstances); }
};

// What is known of the votes on all objects, by their hashes. The manager owns it, and each object
// keeps it true for its own votes.
struct VoteCaches {
    static constexpr uint32_t CAPACITY = 1000000;
    // Any peer can forge them at no cost.
    static constexpr uint32_t INVALID_CAPACITY = 10000;

    CacheMap<uint256, const CGovernanceObject*> cacheVoteToObject{CAPACITY};
    // Their signatures did not fit the key that was listed when they came.
    CacheMap<uint256, CGovernanceVote> cacheInvalidVotes{INVALID_CAPACITY};
};

// What a check found out about an object.
struct ObjectValidity {
    enum State {
        VALID,
        INVALID,
        MISSING_MASTERNODE,     // the signer's collateral is good, but it is not listed yet
        MISSING_CONFIRMATIONS,  // the fee is in the chain, but not deep enough yet
        OUT_OF_SIGHT,           // not acceptable here, though a node that sees more may accept it
    };

    State state = VALID;
    std::string strError;

    explicit operator bool() const { return state == VALID; }
};

// A record that masternodes vote on: a budget proposal, a superblock trigger or a watchdog.
//
// It has no lock. One that the manager holds is guarded by the manager's.
class CGovernanceObject
{
public:
    // --- object.cpp: the record ---

    CGovernanceObject() = default;
    // Takes the type from the data.
    CGovernanceObject(const uint256& nParentHash, int32_t nRevision, int64_t nTime,
                      const uint256& nCollateralHash, std::string strData);

    int32_t GetObjectType() const { return nObjectType; }
    // Triggers and watchdogs.
    bool NeedsMasternode() const;
    int64_t GetCreationTime() const { return nTime; }
    const uint256& GetCollateralHash() const { return nCollateralHash; }
    const CTxIn& GetMasternodeVin() const { return vinMasternode; }
    const std::string& GetDataAsHex() const { return strData; }
    std::string GetDataAsString() const { return DecodeGovernanceData(strData); }
    // The attributes; none when there is no data. Throws when the data does not parse.
    UniValue GetJSONObject() const;
    // Covers the signature, but neither the type nor the fee transaction.
    const uint256& GetHash() const { return hash; }

    void SetMasternodeVin(const COutPoint& masternode);
    bool Sign(const CKey& key, const CPubKey& pubkey);
    bool CheckSignature(const CPubKey& pubkey) const;
    // Whether any key at all can have made the signature.
    bool IsSigned() const;
    // Input and signature are in the one form that nobody but the signer could have given them.
    bool IsWellFormed() const;

    void Relay(CConnman& connman) const;

    // --- validity.cpp ---

    // Data and type; with fCheckCollateral also the masternode's signature or the fee, for which
    // the caller holds cs_main.
    ObjectValidity IsValidLocally(bool fCheckCollateral) const;
    CAmount GetMinCollateralFee() const;

    // --- tally.cpp: the votes, and what follows from them ---

    // Counts and files the vote, or says why not. `from` is null for a vote that no peer sent just
    // now.
    bool ProcessVote(CNode* from, const CGovernanceVote& vote, CGovernanceException& exception,
                     VoteCaches& caches, CConnman& connman);
    // Whether votes were refused since the last call that a change of the list can make good: their
    // masternode was not listed, or with another key. Nothing about them can be checked, so they do
    // not wait here but are to be asked for again.
    bool TakeRefusals() { return std::exchange(fVotesRefused, false); }
    void NoteRefusal() { fVotesRefused = true; }
    // Follows a change of the list: forgets the votes of a masternode that left it, else counts the
    // latest that its listed key signed. Gives the hashes of those that did not count before.
    std::set<uint256> RecountVotes(const COutPoint& masternode, VoteCaches& caches);
    // Whether it is the vote that counts for its masternode and signal.
    bool IsCounted(const CGovernanceVote& vote) const;

    int GetYesCount(vote_signal_enum_t signal) const { return Count(signal, VOTE_OUTCOME_YES); }
    int GetNoCount(vote_signal_enum_t signal) const { return Count(signal, VOTE_OUTCOME_NO); }
    int GetAbstainCount(vote_signal_enum_t signal) const;
    int GetAbsoluteYesCount(vote_signal_enum_t signal) const;
    int GetAbsoluteNoCount(vote_signal_enum_t signal) const { return -GetAbsoluteYesCount(signal); }
    const std::map<COutPoint, vote_rec_t>& GetCurrentMNVotes() const { return mapCurrentMNVotes; }
    const CGovernanceObjectVoteFile& GetVoteFile() const { return fileVotes; }

    // Derives the four flags from the counts and the number of enabled masternodes; 0 changes none.
    void UpdateSentinelVariables(int enabled);
    bool IsSetDirtyCache() const { return fDirtyCache; }
    bool IsSetCachedFunding() const { return fCachedFunding; }
    bool IsSetCachedValid() const { return fCachedValid; }
    bool IsSetCachedDelete() const { return fCachedDelete; }
    bool IsSetCachedEndorsed() const { return fCachedEndorsed; }

    // --- The end of an object ---

    bool IsSetExpired() const { return fExpired; }
    // It is offered to no peer and will be erased. Until then other votes can save a deleted one.
    bool IsDeletedOrExpired() const { return fCachedDelete || fExpired; }
    int64_t GetDeletionTime() const { return nDeletionTime; }
    void SetDeletionTime(int64_t time) { nDeletionTime = time; }
    // An earlier deletion time stays.
    void Expire(int64_t now);

    SERIALIZATION_OP
    {
        READ_WRITE(self.nParentHash, self.nRevision, self.nTime, self.nCollateralHash,
                   LimitedString<MAX_GOVERNANCE_DATA_SIZE>(self.strData), self.nObjectType,
                   self.vinMasternode, self.vchSig);
        if constexpr (action.ForRead()) self.UpdateHash();
        if (!(nType & SER_DISK)) {
            if constexpr (action.ForRead()) self.CheckReceivedData();
            return;
        }
        LogPrintCategory("gobject",
                         "CGovernanceObject::SerializationOp Reading/writing votes from/to disk\n");
        READ_WRITE(self.nDeletionTime, self.fExpired, self.mapCurrentMNVotes, self.fileVotes);
        if constexpr (action.ForRead()) self.Recount();
        LogPrintCategory("gobject",
                         "CGovernanceObject::SerializationOp hash = %s, vote count = %d\n",
                         self.hash.ToString(), self.fileVotes.GetVoteCount());
    }

private:
    void UpdateHash();
    // The type that the data names; sets fUnparsable when it names none.
    int32_t LoadData();
    void CheckReceivedData();
    std::string GetSignatureMessage() const;

    ObjectValidity IsSignerValid() const;
    ObjectValidity IsCollateralValid() const;

    bool CheckVote(const CGovernanceVote& vote, CGovernanceException& exception) const;
    void SetCurrentVote(const CGovernanceVote& vote);
    void RecordVote(const CGovernanceVote& vote, VoteCaches& caches);
    int Count(vote_signal_enum_t signal, vote_outcome_enum_t outcome) const;
    void AddToCount(int32_t signal, int32_t outcome, int change);
    void Recount();

    int32_t nObjectType = GOVERNANCE_OBJECT_UNKNOWN;
    uint256 nParentHash;
    int32_t nRevision = 0;
    int64_t nTime = 0;
    uint256 nCollateralHash;
    std::string strData;
    CTxIn vinMasternode;
    std::vector<unsigned char> vchSig;
    uint256 hash;  // null in a default object
    bool fUnparsable = false;

    int64_t nDeletionTime = 0;
    bool fExpired = false;

    bool fCachedFunding = false;
    bool fCachedValid = true;
    bool fCachedDelete = false;
    bool fCachedEndorsed = false;
    bool fDirtyCache = true;  // the votes changed since the flags were derived

    std::map<COutPoint, vote_rec_t> mapCurrentMNVotes;
    int counts[VOTE_SIGNAL_ENDORSED + 1][VOTE_OUTCOME_ABSTAIN + 1] = {};  // of mapCurrentMNVotes
    bool fVotesRefused = false;
    CGovernanceObjectVoteFile fileVotes;
};

using GovernanceObjectMap = std::map<uint256, CGovernanceObject>;
