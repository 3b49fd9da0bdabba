#include "governance/vote.h"

#include "crypto/hash.h"
#include "governance/record.h"
#include "keys/message_signer.h"
#include "masternode/list.h"
#include "masternode/signing.h"
#include "net/protocol.h"
#include "net/timedata.h"
#include "util/log.h"

#include <boost/lexical_cast.hpp>

#include <utility>

std::string CGovernanceVoting::ConvertOutcomeToString(vote_outcome_enum_t outcome)
{
    constexpr const char* NAMES[] = {"NONE", "YES", "NO", "ABSTAIN"};
    return IsSupportedOutcome(outcome) ? NAMES[outcome] : "error";
}

std::string CGovernanceVoting::ConvertSignalToString(vote_signal_enum_t signal)
{
    constexpr const char* NAMES[] = {"NONE", "FUNDING", "VALID", "DELETE", "ENDORSED"};
    if (IsSupportedSignal(signal)) return NAMES[signal];
    if (signal < 0 || signal > VOTE_SIGNAL_CUSTOM20) return "NONE";
    return signal < VOTE_SIGNAL_CUSTOM1
               ? "NOOP" + std::to_string(signal - VOTE_SIGNAL_NOOP1 + 1)
               : "CUSTOM" + std::to_string(signal - VOTE_SIGNAL_CUSTOM1 + 1);
}

vote_outcome_enum_t CGovernanceVoting::ConvertVoteOutcome(const std::string& word)
{
    if (word == "yes") return VOTE_OUTCOME_YES;
    if (word == "no") return VOTE_OUTCOME_NO;
    if (word == "abstain") return VOTE_OUTCOME_ABSTAIN;
    return VOTE_OUTCOME_NONE;
}

vote_signal_enum_t CGovernanceVoting::ConvertVoteSignal(const std::string& word)
{
    if (word == "funding") return VOTE_SIGNAL_FUNDING;
    if (word == "valid") return VOTE_SIGNAL_VALID;
    if (word == "delete") return VOTE_SIGNAL_DELETE;
    if (word == "endorsed") return VOTE_SIGNAL_ENDORSED;
    try {
        const auto signal = vote_signal_enum_t(boost::lexical_cast<int32_t>(word));
        if (signal >= VOTE_SIGNAL_CUSTOM1 && signal <= VOTE_SIGNAL_CUSTOM20) return signal;
    } catch (const boost::bad_lexical_cast& e) {
        LogPrintMessage("CGovernanceVote::ConvertVoteSignal: error : %s\n", e.what());
    }
    return VOTE_SIGNAL_NONE;
}

CGovernanceVote::CGovernanceVote(const COutPoint& masternode, const uint256& nParentHash,
                                 vote_signal_enum_t signal, vote_outcome_enum_t outcome)
    : nVoteSignal(signal),
      vinMasternode(masternode),
      nParentHash(nParentHash),
      nVoteOutcome(outcome),
      nTime(GetAdjustedTime())
{
    FieldsChanged();
}

void CGovernanceVote::FieldsChanged()
{
    CHashWriter writer(SER_GETHASH, PROTOCOL_VERSION);
    writer << vinMasternode << nParentHash << nVoteSignal << nVoteOutcome << nTime;
    hash = writer.GetHash();
    signer.reset();
}

std::string CGovernanceVote::ToString() const
{
    return tinyformat::format("%s:%d:%s:%s", vinMasternode.ToString(), nTime,
                              CGovernanceVoting::ConvertOutcomeToString(GetOutcome()),
                              CGovernanceVoting::ConvertSignalToString(GetSignal()));
}

std::string CGovernanceVote::DescribeOrigin() const
{
    return ", MN outpoint = " + vinMasternode.prevout.ToStringShort() +
           ", governance object hash = " + nParentHash.ToString();
}

void CGovernanceVote::SetTime(int64_t nTimeIn)
{
    nTime = nTimeIn;
    FieldsChanged();
}

void CGovernanceVote::SetSignature(std::vector<unsigned char> vchSigIn)
{
    vchSig = std::move(vchSigIn);
    signer.reset();
}

std::string CGovernanceVote::GetSignatureMessage() const
{
    return vinMasternode.prevout.ToStringShort() + "|" + nParentHash.ToString() + "|" +
           std::to_string(nVoteSignal) + "|" + std::to_string(nVoteOutcome) + "|" +
           std::to_string(nTime);
}

bool CGovernanceVote::Sign(const CKey& key, const CPubKey& pubkey)
{
    signer.reset();
    return SignAndVerify("CGovernanceVote::Sign", GetSignatureMessage(), key, pubkey, vchSig);
}

bool CGovernanceVote::IsWellFormed() const
{
    return IsPlainInput(vinMasternode) && vchSig.size() == GOVERNANCE_SIGNATURE_SIZE;
}

bool CGovernanceVote::IsSigned() const
{
    return !GetSigner().IsNull();
}

bool CGovernanceVote::IsTooFarAhead() const
{
    return nTime > GetAdjustedTime() + GOVERNANCE_MAX_TIME_AHEAD;
}

bool CGovernanceVote::IsValid(bool fSignatureCheck) const
{
    if (IsTooFarAhead()) {
        LogPrintCategory("gobject",
                         "CGovernanceVote::IsValid -- vote is too far ahead of current time - %s - "
                         "nTime %lli - Max Time %lli\n",
                         hash.ToString(), nTime, GetAdjustedTime() + GOVERNANCE_MAX_TIME_AHEAD);
        return false;
    }
    if (!IsSupportedSignal(nVoteSignal)) {
        LogPrintCategory(
            "gobject",
            "CGovernanceVote::IsValid -- Client attempted to vote on invalid signal(%d) - %s\n",
            nVoteSignal, hash.ToString());
        return false;
    }
    if (!IsSupportedOutcome(nVoteOutcome)) {
        LogPrintCategory(
            "gobject",
            "CGovernanceVote::IsValid -- Client attempted to vote on invalid outcome(%d) - %s\n",
            nVoteOutcome, hash.ToString());
        return false;
    }
    masternode_info_t masternode;
    if (!mnodeman.GetMasternodeInfo(vinMasternode.prevout, masternode)) {
        LogPrintCategory("gobject", "CGovernanceVote::IsValid -- Unknown Masternode - %s\n",
                         vinMasternode.prevout.ToStringShort());
        return false;
    }
    return !fSignatureCheck || IsSignedBy(masternode.pubKeyMasternode.GetID());
}

bool CGovernanceVote::IsSignedByListedKey() const
{
    masternode_info_t masternode;
    return mnodeman.GetMasternodeInfo(vinMasternode.prevout, masternode) &&
           IsSignedBy(masternode.pubKeyMasternode.GetID());
}

// Any peer can have all votes of an object checked, as often as it likes, and each new key those of
// its masternode: only the first time costs.
const CKeyID& CGovernanceVote::GetSigner() const
{
    if (!signer) signer = CMessageSigner::FindSigner(vchSig, GetSignatureMessage());
    return *signer;
}

bool CGovernanceVote::IsSignedBy(const CKeyID& key) const
{
    if (GetSigner() == key) return true;
    LogPrintCategory("gobject",
                     "CGovernanceVote::IsValid -- VerifyMessage() failed, error: Keys don't match: "
                     "keyid=%s, pubkeyFromSig=%s\n",
                     key.ToString(), GetSigner().ToString());
    return false;
}

void CGovernanceVote::Relay(CConnman& connman) const
{
    RelayRecord("CGovernanceVote::Relay", CInv(MSG_GOVERNANCE_OBJECT_VOTE, hash), connman);
}

OrphanVote OrphanVote::FromNow(const CGovernanceVote& vote)
{
    return {vote, GetAdjustedTime() + GOVERNANCE_ORPHAN_EXPIRATION_TIME};
}
