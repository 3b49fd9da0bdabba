// What happens to objects as time passes and blocks arrive.
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/role.h"
#include "governance/manager.h"
#include "governance/record.h"
#include "masternode/list.h"
#include "masternode/rules.h"
#include "mempool/txmempool.h"
#include "net/timedata.h"
#include "util/time.h"
#include "validation/objections.h"

#include <algorithm>
#include <limits>
#include <set>
#include <utility>

namespace
{

// Seconds from an object's deletion or expiry until it is erased.
constexpr int64_t GOVERNANCE_DELETION_DELAY = 600;

// Until when the hash of an erased object is refused.
int64_t GetRememberedTime(const CGovernanceObject& object)
{
    constexpr int64_t FOR_GOOD = std::numeric_limits<int64_t>::max();
    if (!object.NeedsMasternode()) return FOR_GOOD;
    // After this the rate check refuses it as too old.
    const int64_t span = 2 * GetSuperblockCycleSeconds() + GOVERNANCE_DELETION_DELAY;
    return std::min(object.GetCreationTime(), FOR_GOOD - span) + span;
}

}  // namespace

void CGovernanceManager::DoMaintenance(CConnman& connman)
{
    if (fLiteMode || !IsFullySynced()) return;
    CleanOrphanObjects();
    RequestOrphanObjects(connman);
    UpdateCachesAndClean();
}

void CGovernanceManager::RelayVotes(CConnman& connman)
{
    if (!HasListeners(connman)) return;
    LOCK(cs);
    for (const uint256& hash : std::exchange(votesToRelay, {})) {
        const CGovernanceVote* vote = FindVote(hash);
        if (!vote) continue;
        const CGovernanceObject* object = FindGovernanceObject(vote->GetParentHash());
        if (object && object->IsCounted(*vote) && vote->IsValid(true)) vote->Relay(connman);
    }
}

void CGovernanceManager::RecountVotes()
{
    // Before that the list may lack masternodes that voted.
    if (!IsFullySynced()) return;
    const std::set<COutPoint> voters = mnodeman.GetAndClearDirtyVoters();
    if (voters.empty()) return;
    for (const COutPoint& voter : voters) {
        // One by one: after a start all signatures are checked anew.
        LOCK(cs);
        for (auto& [hash, object] : mapGovernanceObjects) {
            // Others may have them with the signature of the key in between.
            votesToRelay.merge(object.RecountVotes(voter, votes));
        }
    }
    ReviewObjections();
    LOCK(cs);
    for (auto& [hash, object] : mapGovernanceObjects) {
        if (object.TakeRefusals()) mapAskedRecently.erase(hash);
    }
}

void CGovernanceManager::UpdateCachesAndClean()
{
    LogPrintCategory("gobject", "CGovernanceManager::UpdateCachesAndClean\n");
    RecountVotes();

    LOCK(cs);
    const int64_t now = GetAdjustedTime();
    const int enabled = mnodeman.CountEnabled();
    ExpireWatchdogs(now);
    triggerman.CleanAndRemove(nCachedBlockHeight);
    for (auto next = mapGovernanceObjects.begin(); next != mapGovernanceObjects.end();) {
        const auto entry = next++;
        CGovernanceObject& object = entry->second;
        // For a moment too few masternodes may seem to be enabled, and nothing brings back an
        // object that is erased.
        if (object.IsSetDirtyCache() || object.IsSetCachedDelete()) {
            object.UpdateSentinelVariables(enabled);
        }
        if (object.IsSetCachedDelete() && entry->first == hashActiveWatchdog) {
            hashActiveWatchdog.SetNull();
        }
        if (IsDueForErasure(object)) EraseObject(entry);
    }
    std::erase_if(mapErasedGovernanceObjects,
                  [now](const auto& entry) { return entry.second < now; });
    LogPrintMessage("CGovernanceManager::UpdateCachesAndClean -- %s\n", ToString());
}

void CGovernanceManager::ExpireWatchdogs(int64_t now)
{
    LogPrintCategory("gobject",
                     "CGovernanceManager::UpdateCachesAndClean -- Number watchdogs in map: %d, "
                     "current time = %d\n",
                     mapWatchdogs.size(), now);
    if (mapWatchdogs.size() <= 1) return;
    std::erase_if(mapWatchdogs, [&](const auto& entry) {
        const auto log = [&](const char* step) {
            LogPrintCategory("gobject",
                             "CGovernanceManager::UpdateCachesAndClean -- %s watchdog: %s, "
                             "expiration time = %d\n",
                             step, entry.first.ToString(), entry.second);
        };
        log("Checking");
        if (entry.second >= now) return false;
        log("Attempting to expire");
        const auto watchdog = mapGovernanceObjects.find(entry.first);
        if (watchdog != mapGovernanceObjects.end()) {
            log("Expiring");
            watchdog->second.Expire(now);
        }
        if (entry.first == hashActiveWatchdog) hashActiveWatchdog.SetNull();
        return true;
    });
}

bool CGovernanceManager::IsDueForErasure(const CGovernanceObject& object)
{
    const int64_t sinceDeletion = SecondsBetween(object.GetDeletionTime(), GetAdjustedTime());
    LogPrintCategory(
        "gobject",
        "CGovernanceManager::UpdateCachesAndClean -- Checking object for deletion: %s, "
        "deletion time = %d, time since deletion = %d, delete flag = %d, expired flag "
        "= %d\n",
        object.GetHash().ToString(), object.GetDeletionTime(), sinceDeletion,
        object.IsSetCachedDelete(), object.IsSetExpired());
    return object.IsDeletedOrExpired() && sinceDeletion >= GOVERNANCE_DELETION_DELAY;
}

void CGovernanceManager::EraseObject(GovernanceObjectMap::iterator entry)
{
    const auto& [hash, object] = *entry;
    LogPrintMessage("CGovernanceManager::UpdateCachesAndClean -- erase obj %s\n", hash.ToString());
    mnodeman.RemoveGovernanceObject(hash);
    for (const CGovernanceVote& vote : object.GetVoteFile().GetVotes()) {
        votes.cacheVoteToObject.Erase(vote.GetHash());
    }
    triggerman.Remove(hash);
    mapWatchdogs.erase(hash);
    mapAskedRecently.erase(hash);
    mapErasedGovernanceObjects.try_emplace(hash, GetRememberedTime(object));
    mapGovernanceObjects.erase(entry);
}

void CGovernanceManager::UpdatedBlockTip(const CBlockIndex* tip, CConnman& connman)
{
    if (!tip) return;
    LOCK2(cs_main, cs);
    nCachedBlockHeight = tip->nHeight;
    LogPrintCategory("gobject", "CGovernanceManager::UpdatedBlockTip -- nCachedBlockHeight: %d\n",
                     nCachedBlockHeight);
    if (!IsFullySynced()) return;
    CheckPostponedObjects(connman);
    RelayOnceMore(connman);
}

void CGovernanceManager::CheckPostponedObjects(CConnman& connman)
{
    std::erase_if(mapWaitingObjects, [&](const auto& entry) {
        const ObjectValidity validity = entry.second.IsValidLocally(true);
        if (validity.state == ObjectValidity::MISSING_CONFIRMATIONS) return false;
        // When the block with the fee was replaced, the next one may hold it.
        if (!validity && mempool.exists(entry.second.GetCollateralHash())) return false;
        if (!validity || !StoreObject(entry.second, connman, nullptr)) {
            LogPrintMessage("CGovernanceManager::CheckPostponedObjects -- %s invalid\n",
                            entry.first.ToString());
        }
        return true;
    });
}

void CGovernanceManager::RelayOnceMore(CConnman& connman)
{
    if (!HasListeners(connman)) return;
    const int64_t now = GetAdjustedTime();
    std::erase_if(setExtraRelayObjects, [&](const uint256& hash) {
        const CGovernanceObject* object = FindGovernanceObject(hash);
        if (!object) {
            LogPrintMessage(
                "CGovernanceManager::CheckPostponedObjects -- additional relay of unknown object: "
                "%s\n",
                hash.ToString());
            return true;
        }
        const int64_t created = object->GetCreationTime();
        if (created > now + GOVERNANCE_MAX_TIME_AHEAD) return true;
        if (created < now - 2 * GetSuperblockCycleSeconds()) return true;
        if (created > now + GOVERNANCE_RELIABLE_TIME_AHEAD) return false;
        LogPrintMessage(
            "CGovernanceManager::CheckPostponedObjects -- additional relay: hash = %s\n",
            hash.ToString());
        object->Relay(connman);
        return true;
    });
}

void CGovernanceManager::InitOnLoad()
{
    LOCK(cs);
    const int64_t nStart = GetSteadyMillis();
    LogPrintMessage("Preparing masternode indexes and governance triggers...\n");
    votes.cacheVoteToObject.Clear();
    for (auto& [hash, object] : mapGovernanceObjects) {
        for (const CGovernanceVote& vote : object.GetVoteFile().GetVotes()) {
            votes.cacheVoteToObject.Insert(vote.GetHash(), &object);
            // It may have a new key since.
            mnodeman.AddDirtyVoter(vote.GetMasternodeOutpoint());
        }
        if (object.GetObjectType() == GOVERNANCE_OBJECT_TRIGGER) triggerman.AddNewTrigger(object);
    }
    LogPrintMessage("Masternode indexes and governance triggers prepared  %dms\n",
                    GetSteadyMillis() - nStart);
    LogPrintMessage("     %s\n", ToString());
}
