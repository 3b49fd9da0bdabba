#pragma once

#include "keys/destination.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class CConnman;
class CKey;
class CPubKey;

enum vote_outcome_enum_t : int32_t {
    VOTE_OUTCOME_NONE = 0,
    VOTE_OUTCOME_YES = 1,
    VOTE_OUTCOME_NO = 2,
    VOTE_OUTCOME_ABSTAIN = 3,
};

// What a vote is about. Those after VOTE_SIGNAL_ENDORSED have names, but no vote may carry them.
enum vote_signal_enum_t : int32_t {
    VOTE_SIGNAL_NONE = 0,
    VOTE_SIGNAL_FUNDING = 1,
    VOTE_SIGNAL_VALID = 2,
    VOTE_SIGNAL_DELETE = 3,
    VOTE_SIGNAL_ENDORSED = 4,
    VOTE_SIGNAL_NOOP1 = 5,
    VOTE_SIGNAL_CUSTOM1 = 16,
    VOTE_SIGNAL_CUSTOM20 = 35,
};

constexpr bool IsSupportedOutcome(int32_t outcome)
{
    return outcome >= VOTE_OUTCOME_NONE && outcome <= VOTE_OUTCOME_ABSTAIN;
}
constexpr bool IsSupportedSignal(int32_t signal)
{
    return signal >= VOTE_SIGNAL_NONE && signal <= VOTE_SIGNAL_ENDORSED;
}

// The names of outcomes and signals, and the words that users type for them.
class CGovernanceVoting
{
public:
    static std::string ConvertOutcomeToString(vote_outcome_enum_t outcome);
    static std::string ConvertSignalToString(vote_signal_enum_t signal);
    // NONE for a word that means nothing.
    static vote_outcome_enum_t ConvertVoteOutcome(const std::string& word);
    static vote_signal_enum_t ConvertVoteSignal(const std::string& word);
};

// One masternode's signed opinion on one signal of one governance object.
//
// A value without a lock. The first check of the signature remembers in the vote who signed it, so
// threads that share one check it under their owner's lock.
class CGovernanceVote
{
public:
    CGovernanceVote() = default;
    // Dated now, and not signed yet.
    CGovernanceVote(const COutPoint& masternode, const uint256& nParentHash,
                    vote_signal_enum_t signal, vote_outcome_enum_t outcome);

    const COutPoint& GetMasternodeOutpoint() const { return vinMasternode.prevout; }
    const uint256& GetParentHash() const { return nParentHash; }
    vote_signal_enum_t GetSignal() const { return vote_signal_enum_t(nVoteSignal); }
    vote_outcome_enum_t GetOutcome() const { return vote_outcome_enum_t(nVoteOutcome); }
    int64_t GetTimestamp() const { return nTime; }
    const std::vector<unsigned char>& GetSignature() const { return vchSig; }
    // Does not cover the signature: a forged copy has the hash of the true vote.
    const uint256& GetHash() const { return hash; }
    std::string ToString() const;
    // Masternode and object, as the texts of refusals end.
    std::string DescribeOrigin() const;

    void SetTime(int64_t nTimeIn);
    void SetSignature(std::vector<unsigned char> vchSigIn);
    bool Sign(const CKey& key, const CPubKey& pubkey);

    // Has the shape of a vote that a masternode made; see IsPlainInput.
    bool IsWellFormed() const;
    bool IsTooFarAhead() const;
    // Whether any key at all can have made the signature.
    bool IsSigned() const;
    // Time, signal and outcome are acceptable and the masternode is listed. Takes the list's lock.
    bool IsValid(bool fSignatureCheck) const;
    // Whether its masternode is listed, and with the key that signed it. Likewise.
    bool IsSignedByListedKey() const;

    void Relay(CConnman& connman) const;

    SERIALIZATION_OP
    {
        READ_WRITE(self.vinMasternode, self.nParentHash, self.nVoteOutcome, self.nVoteSignal,
                   self.nTime, self.vchSig);
        if constexpr (action.ForRead()) self.FieldsChanged();
    }

private:
    void FieldsChanged();
    std::string GetSignatureMessage() const;
    const CKeyID& GetSigner() const;
    bool IsSignedBy(const CKeyID& key) const;

    int32_t nVoteSignal = VOTE_SIGNAL_NONE;
    CTxIn vinMasternode;
    uint256 nParentHash;
    int32_t nVoteOutcome = VOTE_OUTCOME_NONE;
    int64_t nTime = 0;
    std::vector<unsigned char> vchSig;

    uint256 hash;                          // null in a default vote
    mutable std::optional<CKeyID> signer;  // once it was looked for; null when no key fits
};

// A vote that waits for its object.
struct OrphanVote {
    CGovernanceVote vote;
    int64_t nExpiryTime = 0;

    static OrphanVote FromNow(const CGovernanceVote& vote);
    bool IsExpired(int64_t now) const { return nExpiryTime < now; }

    SERIALIZATION_OP { READ_WRITE(self.vote, self.nExpiryTime); }
};
