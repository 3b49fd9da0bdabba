#include "governance/manager.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "governance/record.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "net/timedata.h"
#include "util/arith_uint256.h"
#include "util/time.h"

#include <utility>

CGovernanceManager governance;

ObjectValidity CGovernanceManager::AddGovernanceObject(const CGovernanceObject& object,
                                                       CConnman& connman)
{
    LOCK2(cs_main, cs);
    const ObjectValidity validity = object.IsValidLocally(true);
    if (validity) return StoreObject(object, connman, nullptr);
    LogPrintMessage(
        "CGovernanceManager::AddGovernanceObject -- invalid governance object - %s - "
        "(nCachedBlockHeight %d) \n",
        validity.strError, nCachedBlockHeight);
    return validity;
}

ObjectValidity CGovernanceManager::StoreObject(const CGovernanceObject& object, CConnman& connman,
                                               CNode* from)
{
    const uint256& hash = object.GetHash();
    if (mapGovernanceObjects.contains(hash)) {
        LogPrintMessage(
            "CGovernanceManager::AddGovernanceObject -- already have governance object %s\n",
            hash.ToString());
        if (!from) setExtraRelayObjects.insert(hash);  // perhaps nobody has heard of it yet
        return {};
    }
    // No peer would take it either.
    if (mapErasedGovernanceObjects.contains(hash)) {
        return {ObjectValidity::INVALID, "Object was deleted"};
    }
    LogPrintCategory(
        "gobject",
        "CGovernanceManager::AddGovernanceObject -- Adding object: hash = %s, type = %d\n",
        hash.ToString(), object.GetObjectType());
    if (object.GetObjectType() == GOVERNANCE_OBJECT_WATCHDOG) {
        if (const ObjectValidity admitted = AdmitWatchdog(object, from); !admitted) return admitted;
    }

    CGovernanceObject& stored = mapGovernanceObjects.emplace(hash, object).first->second;
    stored.UpdateSentinelVariables(mnodeman.CountEnabled());
    if (stored.GetObjectType() == GOVERNANCE_OBJECT_TRIGGER) triggerman.AddNewTrigger(stored);
    LogPrintMessage("AddGovernanceObject -- %s new, received form %s\n", hash.ToString(),
                    from ? from->addrName : "NULL");

    stored.Relay(connman);
    mapMasternodeRateRecords.Update(stored);
    if ((!from && !HasListeners(connman)) ||
        (stored.NeedsMasternode() &&
         stored.GetCreationTime() > GetTime() + GOVERNANCE_RELIABLE_TIME_AHEAD)) {
        setExtraRelayObjects.insert(hash);
    }
    masternodeSync.BumpStageTime("CGovernanceManager::AddGovernanceObject");
    CheckOrphanVotes(stored, connman);
    return {};
}

ObjectValidity CGovernanceManager::AdmitWatchdog(const CGovernanceObject& watchdog, CNode* from)
{
    const auto log = [&](const char* text) {
        LogPrintCategory("gobject", "CGovernanceManager::AddGovernanceObject -- %s: hash = %s\n",
                         text, watchdog.GetHash().ToString());
    };
    const auto refuse = [&](const char* reason) {
        log(reason);
        return ObjectValidity{ObjectValidity::INVALID, reason};
    };
    const int64_t now = GetAdjustedTime();
    const int64_t created = watchdog.GetCreationTime();
    if (created < now - GOVERNANCE_WATCHDOG_EXPIRATION_TIME ||
        created > now + GOVERNANCE_WATCHDOG_EXPIRATION_TIME) {
        return refuse("CreationTime is out of bounds");
    }
    if (!UpdateCurrentWatchdog(watchdog)) {
        if (from) from->PushInventory(CInv(MSG_GOVERNANCE_OBJECT, hashActiveWatchdog));
        return refuse("Watchdog not better than current");
    }
    mapWatchdogs[watchdog.GetHash()] = created + GOVERNANCE_WATCHDOG_EXPIRATION_TIME;
    log("Added watchdog to map");
    return {};
}

// Of the watchdogs of one hour all nodes settle on that with the highest hash.
bool CGovernanceManager::UpdateCurrentWatchdog(const CGovernanceObject& watchdog)
{
    const int64_t now = GetAdjustedTime();
    const int64_t anHourAgo = now - GOVERNANCE_WATCHDOG_EXPIRATION_TIME / 2;
    const bool fBetter = watchdog.GetCreationTime() > anHourAgo &&
                         (nActiveWatchdogTime < anHourAgo ||
                          UintToArith256(watchdog.GetHash()) > UintToArith256(hashActiveWatchdog));
    if (!hashActiveWatchdog.IsNull() && !fBetter) return false;

    const auto previous = mapGovernanceObjects.find(hashActiveWatchdog);
    if (previous != mapGovernanceObjects.end()) {
        LogPrintCategory("gobject",
                         "CGovernanceManager::UpdateCurrentWatchdog -- Expiring previous current "
                         "watchdog, hash = %s\n",
                         hashActiveWatchdog.ToString());
        previous->second.Expire(now);
    }
    hashActiveWatchdog = watchdog.GetHash();
    nActiveWatchdogTime = watchdog.GetCreationTime();
    LogPrintCategory(
        "gobject",
        "CGovernanceManager::UpdateCurrentWatchdog -- Current watchdog updated to: hash = %s\n",
        hashActiveWatchdog.ToString());
    return true;
}

void CGovernanceManager::AddPostponedObject(const CGovernanceObject& object)
{
    LOCK(cs);
    mapWaitingObjects.try_emplace(object.GetHash(), object);
}

bool CGovernanceManager::MasternodeRateCheck(const CGovernanceObject& object)
{
    LOCK(cs);
    return mapMasternodeRateRecords.Check(object, false);
}

bool CGovernanceManager::ProcessVote(CNode* from, const CGovernanceVote& vote,
                                     CGovernanceException& exception, CConnman& connman)
{
    const auto refuse = [&](const char* reason, int penalty) {
        const std::string text =
            std::string("CGovernanceManager::ProcessVote -- ") + reason + vote.DescribeOrigin();
        LogPrintMessage("%s\n", text);
        exception = CGovernanceException(text, GOVERNANCE_EXCEPTION_PERMANENT_ERROR, penalty);
        return false;
    };
    if (!vote.IsWellFormed()) return refuse("Malformed vote ", GOVERNANCE_PENALTY);

    LOCK(cs);
    const auto parent = mapGovernanceObjects.find(vote.GetParentHash());
    if (parent == mapGovernanceObjects.end()) {
        exception = ParkVote(from, vote, connman);
        return false;
    }
    CGovernanceObject& object = parent->second;
    // With another signature it may be the true vote, which a forger sent first. The stored copy is
    // verified again only when its masternode has a new key.
    const CGovernanceVote* invalid = votes.cacheInvalidVotes.Find(vote.GetHash());
    if (invalid && invalid->GetSignature() == vote.GetSignature() && !invalid->IsValid(true)) {
        object.NoteRefusal();
        mnodeman.AskForMN(from, vote.GetMasternodeOutpoint(), connman);
        return refuse("Old invalid vote ", 0);
    }
    if (object.IsSetExpired()) {
        LogPrintCategory(
            "gobject",
            "CGovernanceObject::ProcessVote -- ignoring vote for expired object, hash = "
            "%s\n",
            parent->first.ToString());
        return false;
    }
    if (!object.ProcessVote(from, vote, exception, votes, connman)) return false;
    // What peers tell a node that still synchronises, they tell the others, too.
    if (!from || IsFullySynced()) votesToRelay.insert(vote.GetHash());
    if (!from) RelayVotes(connman);  // its owner may close the wallet at once
    if (object.GetObjectType() == GOVERNANCE_OBJECT_WATCHDOG) {
        mnodeman.UpdateWatchdogVoteTime(vote.GetMasternodeOutpoint(), 0);
        LogPrintCategory(
            "gobject", "CGovernanceObject::ProcessVote -- GOVERNANCE_OBJECT_WATCHDOG vote for %s\n",
            parent->first.ToString());
    }
    return true;
}

const CGovernanceObject* CGovernanceManager::FindGovernanceObject(const uint256& hash) const
{
    const auto found = mapGovernanceObjects.find(hash);
    return found == mapGovernanceObjects.end() ? nullptr : &found->second;
}

const CGovernanceObject* CGovernanceManager::FindServableObject(const uint256& hash) const
{
    if (const CGovernanceObject* stored = FindGovernanceObject(hash)) return stored;
    const auto waiting = mapWaitingObjects.find(hash);
    return waiting == mapWaitingObjects.end() ? nullptr : &waiting->second;
}

std::vector<const CGovernanceObject*> CGovernanceManager::GetAllNewerThan(int64_t time) const
{
    std::vector<const CGovernanceObject*> objects;
    for (const auto& [hash, object] : mapGovernanceObjects) {
        if (object.GetCreationTime() >= time) objects.push_back(&object);
    }
    return objects;
}

std::vector<CGovernanceVote> CGovernanceManager::GetCurrentVotes(const uint256& hash,
                                                                 const COutPoint& masternode) const
{
    LOCK(cs);
    const CGovernanceObject* object = FindGovernanceObject(hash);
    if (!object) return {};
    const auto& tally = object->GetCurrentMNVotes();
    const auto [first, last] =
        masternode.IsNull() ? std::pair(tally.begin(), tally.end()) : tally.equal_range(masternode);

    std::vector<CGovernanceVote> current;
    for (auto record = first; record != last; ++record) {
        if (!mnodeman.Has(record->first)) continue;
        for (const auto& [signal, instance] : record->second.mapInstances) {
            current.emplace_back(record->first, hash, vote_signal_enum_t(signal),
                                 vote_outcome_enum_t(instance.eOutcome));
            current.back().SetTime(instance.nCreationTime);
        }
    }
    return current;
}

bool CGovernanceManager::HaveObjectForHash(const uint256& hash) const
{
    LOCK(cs);
    return FindServableObject(hash) != nullptr;
}

bool CGovernanceManager::IsObjectKnown(const uint256& hash) const
{
    return FindServableObject(hash) || mapErasedGovernanceObjects.contains(hash) ||
           mapOrphanObjectsByMasternode.contains(hash);
}

const CGovernanceVote* CGovernanceManager::FindVote(const uint256& hash) const
{
    const auto object = votes.cacheVoteToObject.Find(hash);
    return object ? (*object)->GetVoteFile().GetVote(hash) : nullptr;
}

bool CGovernanceManager::HaveVoteForHash(const uint256& hash) const
{
    LOCK(cs);
    const CGovernanceVote* vote = FindVote(hash);
    return vote && vote->IsSignedByListedKey();
}

int CGovernanceManager::GetVoteCount() const
{
    LOCK(cs);
    return static_cast<int>(votes.cacheVoteToObject.Size());
}

int64_t CGovernanceManager::ExchangeLastDiffTime(int64_t time)
{
    LOCK(cs);
    return std::exchange(nTimeLastDiff, time);
}

std::string CGovernanceManager::ToString() const
{
    LOCK(cs);
    std::map<int32_t, size_t> byType;
    for (const auto& [hash, object] : mapGovernanceObjects) ++byType[object.GetObjectType()];
    const size_t proposals = byType[GOVERNANCE_OBJECT_PROPOSAL];
    const size_t triggers = byType[GOVERNANCE_OBJECT_TRIGGER];
    const size_t watchdogs = byType[GOVERNANCE_OBJECT_WATCHDOG];
    return tinyformat::format(
        "Governance Objects: %d (Proposals: %d, Triggers: %d, Watchdogs: %d/%d, Other: %d; Erased: "
        "%d), Votes: %d",
        mapGovernanceObjects.size(), proposals, triggers, watchdogs, mapWatchdogs.size(),
        mapGovernanceObjects.size() - proposals - triggers - watchdogs,
        mapErasedGovernanceObjects.size(), GetVoteCount());
}

void CGovernanceManager::ForgetObjects()
{
    triggerman.Clear();
    votes.cacheVoteToObject.Clear();
    votesToRelay.clear();
    mapAskedRecently.clear();
    mapGovernanceObjects.clear();
}

void CGovernanceManager::Clear()
{
    LOCK(cs);
    LogPrintCategory("gobject", "Governance object manager was cleared\n");
    ForgetObjects();
    mapErasedGovernanceObjects.clear();
    mapWatchdogs.clear();
    hashActiveWatchdog.SetNull();
    nActiveWatchdogTime = 0;
    votes.cacheInvalidVotes.Clear();
    cacheOrphanVotes.Clear();
    mapMasternodeRateRecords.Clear();
    mapWaitingObjects.clear();
    mapOrphanObjectsByMasternode.clear();
    mapMasternodeOrphanCounts.clear();
    setExtraRelayObjects.clear();
}

void CGovernanceManager::CheckHashes() const
{
    for (const auto& [hash, object] : mapGovernanceObjects) {
        if (hash != object.GetHash()) ThrowStreamFailure("governance object under a wrong hash");
    }
}
