// Votes that came before their object, and objects that came before their masternode. Each
// masternode has a few places, so that none takes those of others.
#include "chain/chain.h"
#include "connections/connman.h"
#include "governance/manager.h"
#include "governance/record.h"
#include "masternode/list.h"
#include "net/timedata.h"

#include <algorithm>

namespace
{

constexpr int MAX_ORPHAN_OBJECTS_PER_MASTERNODE = 10;
// The votes on a new object are asked for anyway.
constexpr int MAX_ORPHAN_VOTES_PER_MASTERNODE = 10;
// Each is asked of every peer.
constexpr size_t MAX_PARENTS_PER_PASS = 1000;

}  // namespace

CGovernanceException CGovernanceManager::ParkVote(CNode* from, const CGovernanceVote& vote,
                                                  CConnman& connman)
{
    const std::string text =
        "CGovernanceManager::ProcessVote -- Unknown parent object " + vote.DescribeOrigin();
    const auto isOfThisMasternode = [&](const auto& item) {
        return item.value.vote.GetMasternodeOutpoint() == vote.GetMasternodeOutpoint();
    };
    // Only a masternode may take memory and make this node ask around.
    if (!cacheOrphanVotes.Contains(vote.GetParentHash()) &&
        std::ranges::count_if(cacheOrphanVotes.Items(), isOfThisMasternode) <
            MAX_ORPHAN_VOTES_PER_MASTERNODE &&
        vote.IsValid(true)) {
        cacheOrphanVotes.Insert(vote.GetParentHash(), OrphanVote::FromNow(vote));
        if (from) RequestGovernanceObject(from, vote.GetParentHash(), connman, false);
        LogPrintMessage("%s\n", text);
    } else {
        LogPrintCategory("gobject", "%s\n", text);
    }
    return CGovernanceException(text, GOVERNANCE_EXCEPTION_WARNING);
}

void CGovernanceManager::CheckOrphanVotes(CGovernanceObject& object, CConnman& connman)
{
    const OrphanVote* orphan = cacheOrphanVotes.Find(object.GetHash());
    if (!orphan) return;
    if (!orphan->IsExpired(GetAdjustedTime())) {
        CGovernanceException exception;
        if (!object.ProcessVote(nullptr, orphan->vote, exception, votes, connman)) return;
        votesToRelay.insert(orphan->vote.GetHash());
    }
    cacheOrphanVotes.Erase(object.GetHash());
}

void CGovernanceManager::CleanOrphanObjects()
{
    LOCK(cs);
    const int64_t now = GetAdjustedTime();
    cacheOrphanVotes.EraseIf([now](const auto& item) { return item.value.IsExpired(now); });
}

void CGovernanceManager::RequestOrphanObjects(CConnman& connman) const
{
    std::vector<uint256> parents;
    {
        LOCK(cs);
        for (const auto& item : cacheOrphanVotes.Items()) {
            if (parents.size() == MAX_PARENTS_PER_PASS) break;
            if (!mapGovernanceObjects.contains(item.key)) parents.push_back(item.key);
        }
    }
    LogPrintCategory("gobject", "CGovernanceObject::RequestOrphanObjects -- number objects = %d\n",
                     parents.size());
    for (const CNodeRef& peer : connman.CopyNodeVector()) {
        if (peer->fMasternode || !peer->fSuccessfullyConnected) continue;
        for (const uint256& hash : parents)
            RequestGovernanceObject(peer.get(), hash, connman, false);
    }
}

void CGovernanceManager::ParkObject(CNode* from, const CGovernanceObject& object,
                                    const std::string& strError, CConnman& connman)
{
    const COutPoint& signer = object.GetMasternodeVin().prevout;
    int& count = mapMasternodeOrphanCounts[signer];
    if (count >= MAX_ORPHAN_OBJECTS_PER_MASTERNODE) {
        LogPrintCategory("gobject",
                         "MNGOVERNANCEOBJECT -- Too many orphan objects, missing masternode=%s\n",
                         signer.ToStringShort());
        return;
    }
    ++count;
    mapOrphanObjectsByMasternode.emplace(
        object.GetHash(),
        OrphanObject{object, GetAdjustedTime() + GOVERNANCE_ORPHAN_EXPIRATION_TIME});
    mnodeman.AskForMN(from, signer, connman);
    LogPrintMessage("MNGOVERNANCEOBJECT -- Missing masternode for: %s, strError = %s\n",
                    object.GetHash().ToString(), strError);
}

// False while it has to wait on.
bool CGovernanceManager::RetryOrphanObject(const OrphanObject& orphan, CConnman& connman)
{
    if (orphan.nExpiryTime < GetAdjustedTime()) return true;
    const ObjectValidity validity = orphan.object.IsValidLocally(true);
    if (validity) StoreObject(orphan.object, connman, nullptr);
    return validity.state != ObjectValidity::MISSING_MASTERNODE;
}

void CGovernanceManager::CheckMasternodeOrphanObjects(CConnman& connman)
{
    LOCK2(cs_main, cs);
    std::erase_if(mapOrphanObjectsByMasternode, [&](const auto& entry) {
        if (!RetryOrphanObject(entry.second, connman)) return false;
        const COutPoint& signer = entry.second.object.GetMasternodeVin().prevout;
        if (--mapMasternodeOrphanCounts[signer] == 0) mapMasternodeOrphanCounts.erase(signer);
        return true;
    });
}
