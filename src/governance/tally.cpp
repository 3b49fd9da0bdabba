// The votes on one object: which are taken, how they count, and the flags that follow from them.
#include "consensus/chainparams.h"
#include "governance/object.h"
#include "governance/record.h"
#include "masternode/list.h"
#include "net/timedata.h"
#include "validation/objections.h"

#include <algorithm>
#include <utility>

namespace
{

enum class Log { DEBUG_ONLY, ALWAYS };

CGovernanceException Refusal(Log log, const std::string& reason,
                             governance_exception_type_enum_t type, int penalty = 0)
{
    const std::string text = "CGovernanceObject::ProcessVote -- " + reason;
    if (log == Log::ALWAYS || LogAcceptCategory("gobject")) LogPrintMessage("%s\n", text);
    return CGovernanceException(text, type, penalty);
}

CGovernanceException InvalidVote(const CGovernanceVote& vote, governance_exception_type_enum_t type,
                                 int penalty)
{
    return Refusal(
        Log::ALWAYS,
        "Invalid vote" + vote.DescribeOrigin() + ", vote hash = " + vote.GetHash().ToString(), type,
        penalty);
}

// The vote that counts so far; all zero when the masternode has not voted on that signal.
vote_instance_t CurrentVote(const std::map<COutPoint, vote_rec_t>& tally,
                            const CGovernanceVote& vote)
{
    const auto record = tally.find(vote.GetMasternodeOutpoint());
    if (record == tally.end()) return {};
    const auto instance = record->second.mapInstances.find(vote.GetSignal());
    return instance == record->second.mapInstances.end() ? vote_instance_t() : instance->second;
}

// Of two votes of one second the same one counts on every node, whichever came first.
bool IsOlder(const CGovernanceVote& vote, const vote_instance_t& than)
{
    return std::pair(vote.GetTimestamp(), int32_t{vote.GetOutcome()}) <
           std::pair(than.nCreationTime, than.eOutcome);
}

}  // namespace

bool CGovernanceObject::ProcessVote(CNode* from, const CGovernanceVote& vote,
                                    CGovernanceException& exception, VoteCaches& caches,
                                    CConnman& connman)
{
    const COutPoint& masternode = vote.GetMasternodeOutpoint();
    if (!mnodeman.Has(masternode)) {
        fVotesRefused = true;
        mnodeman.AskForMN(from, masternode, connman);
        exception =
            Refusal(Log::DEBUG_ONLY, "Masternode index not found", GOVERNANCE_EXCEPTION_WARNING);
        return false;
    }
    if (!CheckVote(vote, exception)) return false;
    if (!vote.IsValid(true)) {
        const bool fSigned = vote.IsSigned();
        exception = InvalidVote(vote, GOVERNANCE_EXCEPTION_PERMANENT_ERROR,
                                fSigned ? 0 : GOVERNANCE_PENALTY);
        if (!fSigned) return false;
        // Its masternode may have a new key, of which this node has not heard.
        fVotesRefused = true;
        mnodeman.AskForMN(from, masternode, connman);
        caches.cacheInvalidVotes.Insert(vote.GetHash(), vote);
        return false;
    }
    if (!mnodeman.AddGovernanceVote(masternode, hash)) {
        exception =
            Refusal(Log::DEBUG_ONLY, "Unable to add governance vote" + vote.DescribeOrigin(),
                    GOVERNANCE_EXCEPTION_PERMANENT_ERROR);
        return false;
    }
    RecordVote(vote, caches);
    return true;
}

// All but the signature. A penalty is due only for what no clock and no list excuses.
bool CGovernanceObject::CheckVote(const CGovernanceVote& vote,
                                  CGovernanceException& exception) const
{
    if (vote.GetSignal() == VOTE_SIGNAL_NONE) {
        exception = Refusal(Log::DEBUG_ONLY, "Vote signal: none", GOVERNANCE_EXCEPTION_WARNING);
    } else if (!IsSupportedSignal(vote.GetSignal())) {
        exception = Refusal(Log::ALWAYS,
                            "Unsupported vote signal: " +
                                CGovernanceVoting::ConvertSignalToString(vote.GetSignal()),
                            GOVERNANCE_EXCEPTION_PERMANENT_ERROR, GOVERNANCE_PENALTY);
    } else if (!IsSupportedOutcome(vote.GetOutcome())) {
        exception = InvalidVote(vote, GOVERNANCE_EXCEPTION_PERMANENT_ERROR, GOVERNANCE_PENALTY);
    } else if (IsOlder(vote, CurrentVote(mapCurrentMNVotes, vote))) {
        exception = Refusal(Log::DEBUG_ONLY, "Obsolete vote", GOVERNANCE_EXCEPTION_NONE);
    } else if (vote.IsTooFarAhead()) {
        exception = InvalidVote(vote, GOVERNANCE_EXCEPTION_TEMPORARY_ERROR, 0);
    } else {
        return true;
    }
    return false;
}

void CGovernanceObject::SetCurrentVote(const CGovernanceVote& vote)
{
    vote_instance_t& instance =
        mapCurrentMNVotes[vote.GetMasternodeOutpoint()].mapInstances[vote.GetSignal()];
    AddToCount(vote.GetSignal(), instance.eOutcome, -1);
    AddToCount(vote.GetSignal(), vote.GetOutcome(), 1);
    instance.eOutcome = vote.GetOutcome();
    instance.nCreationTime = vote.GetTimestamp();
}

void CGovernanceObject::RecordVote(const CGovernanceVote& vote, VoteCaches& caches)
{
    SetCurrentVote(vote);
    for (const uint256& dropped : fileVotes.AddVote(vote)) caches.cacheVoteToObject.Erase(dropped);
    caches.cacheVoteToObject.Insert(vote.GetHash(), this);
    caches.cacheInvalidVotes.Erase(vote.GetHash());
    fDirtyCache = true;
    ReviewObjections();
}

// All nodes agree on what follows from the votes and the list alone. A vote of another key stays,
// since that key may come back, and so may a collateral that a replaced block spent.
std::set<uint256> CGovernanceObject::RecountVotes(const COutPoint& masternode, VoteCaches& caches)
{
    const std::vector<const CGovernanceVote*> votes = fileVotes.GetVotes(masternode);
    if (votes.empty()) return {};
    std::set<uint256> counted;
    for (const CGovernanceVote* vote : votes) {
        if (IsCounted(*vote)) counted.insert(vote->GetHash());
    }
    for (const auto& [signal, instance] : mapCurrentMNVotes[masternode].mapInstances) {
        AddToCount(signal, instance.eOutcome, -1);
    }
    mapCurrentMNVotes.erase(masternode);
    fDirtyCache = true;

    masternode_info_t listed;
    if (!mnodeman.GetMasternodeInfo(masternode, listed)) {
        for (const uint256& dropped : fileVotes.RemoveVotesFromMasternode(masternode)) {
            caches.cacheVoteToObject.Erase(dropped);
        }
        return {};
    }
    if (!mnodeman.Has(masternode)) return {};

    for (const CGovernanceVote* vote : votes) {
        if (vote->IsSignedByListedKey() && !IsOlder(*vote, CurrentVote(mapCurrentMNVotes, *vote))) {
            SetCurrentVote(*vote);
        }
    }
    std::set<uint256> back;
    for (const CGovernanceVote* vote : votes) {
        if (IsCounted(*vote) && !counted.contains(vote->GetHash())) back.insert(vote->GetHash());
    }
    return back;
}

bool CGovernanceObject::IsCounted(const CGovernanceVote& vote) const
{
    const vote_instance_t current = CurrentVote(mapCurrentMNVotes, vote);
    return current.nCreationTime == vote.GetTimestamp() && current.eOutcome == vote.GetOutcome();
}

int CGovernanceObject::Count(vote_signal_enum_t signal, vote_outcome_enum_t outcome) const
{
    return IsSupportedSignal(signal) ? counts[signal][outcome] : 0;
}

int CGovernanceObject::GetAbstainCount(vote_signal_enum_t signal) const
{
    return Count(signal, VOTE_OUTCOME_ABSTAIN);
}

int CGovernanceObject::GetAbsoluteYesCount(vote_signal_enum_t signal) const
{
    return GetYesCount(signal) - GetNoCount(signal);
}

// A stored tally may hold any numbers.
void CGovernanceObject::AddToCount(int32_t signal, int32_t outcome, int change)
{
    if (IsSupportedSignal(signal) && IsSupportedOutcome(outcome) && outcome != VOTE_OUTCOME_NONE) {
        counts[signal][outcome] += change;
    }
}

void CGovernanceObject::Recount()
{
    for (auto& bySignal : counts) std::ranges::fill(bySignal, 0);
    for (const auto& [masternode, record] : mapCurrentMNVotes) {
        for (const auto& [signal, instance] : record.mapInstances) {
            AddToCount(signal, instance.eOutcome, 1);
        }
    }
}

void CGovernanceObject::UpdateSentinelVariables(int enabled)
{
    if (enabled == 0) return;
    const int quorum = Params().GetConsensus().nGovernanceQuorum;
    const int voteThreshold = std::max(quorum, enabled / 10);
    const int deleteThreshold = std::max(quorum, 2 * enabled / 3);

    fCachedFunding = GetAbsoluteYesCount(VOTE_SIGNAL_FUNDING) >= voteThreshold;
    fCachedEndorsed = GetAbsoluteYesCount(VOTE_SIGNAL_ENDORSED) >= voteThreshold;
    fCachedValid = GetAbsoluteNoCount(VOTE_SIGNAL_VALID) < voteThreshold;
    fCachedDelete = GetAbsoluteYesCount(VOTE_SIGNAL_DELETE) >= deleteThreshold;
    if (!IsDeletedOrExpired()) {
        nDeletionTime = 0;
    } else if (nDeletionTime == 0) {
        nDeletionTime = GetAdjustedTime();
    }
    fDirtyCache = false;
}
