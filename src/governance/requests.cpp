// Answering a peer that synchronises, and asking peers for objects and their votes.
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "consensus/chainparams.h"
#include "governance/manager.h"
#include "governance/record.h"
#include "masternode/list.h"
#include "masternode/rules.h"
#include "messages/itemrequests.h"
#include "net/bloom.h"
#include "util/random.h"
#include "util/time.h"

#include <algorithm>

namespace
{

// What "ssc" counts.
constexpr int32_t SYNC_ITEM_OBJECTS = 10;
constexpr int32_t SYNC_ITEM_VOTES = 11;

constexpr double VOTE_FILTER_FALSE_RATE = 0.001;
constexpr int VOTE_FILTER_TWEAKS = 999999;

// For the votes on one object.
constexpr int MAX_PEERS_ASKED = 3;
constexpr int64_t SECONDS_UNTIL_ASKED_AGAIN = 3600;
constexpr int PROJECTED_VOTES = 2000;

bool AnnounceObject(CNode* peer, const CGovernanceObject& object)
{
    const std::string strHash = object.GetHash().ToString();
    LogPrintCategory("gobject",
                     "CGovernanceManager::Sync -- attempting to sync govobj: %s, peer=%d\n",
                     strHash, peer->id);
    if (object.IsDeletedOrExpired()) {
        LogPrintMessage(
            "CGovernanceManager::Sync -- not syncing deleted/expired govobj: %s, peer=%d\n",
            strHash, peer->id);
        return false;
    }
    LogPrintCategory("gobject", "CGovernanceManager::Sync -- syncing govobj: %s, peer=%d\n",
                     strHash, peer->id);
    peer->PushInventory(CInv(MSG_GOVERNANCE_OBJECT, object.GetHash()));
    return true;
}

int32_t AnnounceVotes(CNode* peer, const CGovernanceObject& object, const CBloomFilter& filter)
{
    int32_t count = 0;
    for (const CGovernanceVote& vote : object.GetVoteFile().GetVotes()) {
        if (filter.contains(vote.GetHash()) || !object.IsCounted(vote) || !vote.IsValid(true)) {
            continue;
        }
        peer->PushInventory(CInv(MSG_GOVERNANCE_OBJECT_VOTE, vote.GetHash()));
        ++count;
    }
    return count;
}

int GetObjectsPerRequest()
{
    if (IsMainNetwork()) return 1;
    return std::max(1, PROJECTED_VOTES / std::max(1, mnodeman.size()));
}

bool MayBeAskedForVotes(CNode* peer)
{
    // Connections to and from masternodes that serve other work end soon.
    if (peer->fMasternode || (fMasterNode && peer->fInbound)) return false;
    if (peer->nVersion < MIN_GOVERNANCE_PEER_PROTO_VERSION) return false;
    return itemRequests.HasRoomFor(PROJECTED_VOTES, *peer);
}

}  // namespace

void CGovernanceManager::Sync(CNode* peer, const uint256& nProp, const CBloomFilter& filter,
                              CConnman& connman) const
{
    if (!IsFullySynced()) return;
    LogPrintCategory("gobject", "CGovernanceManager::Sync -- syncing to peer=%d, nProp = %s\n",
                     peer->id, nProp.ToString());
    int32_t nObjects = 0;
    int32_t nVotes = 0;
    {
        LOCK(cs);
        if (nProp.IsNull()) {
            for (const auto& [hash, object] : mapGovernanceObjects) {
                nObjects += AnnounceObject(peer, object);
            }
        } else if (const CGovernanceObject* object = FindGovernanceObject(nProp)) {
            if (!AnnounceObject(peer, *object)) return;
            nObjects = 1;
            nVotes = AnnounceVotes(peer, *object, filter);
        } else {
            LogPrintCategory(
                "gobject", "CGovernanceManager::Sync -- no matching object for hash %s, peer=%d\n",
                nProp.ToString(), peer->id);
            return;
        }
    }
    connman.PushMessageWithVersionAndFlag(peer, 0, 0, NetMsgType::SYNCSTATUSCOUNT,
                                          SYNC_ITEM_OBJECTS, nObjects);
    connman.PushMessageWithVersionAndFlag(peer, 0, 0, NetMsgType::SYNCSTATUSCOUNT, SYNC_ITEM_VOTES,
                                          nVotes);
    LogPrintMessage("CGovernanceManager::Sync -- sent %d objects and %d votes to peer=%d\n",
                    nObjects, nVotes, peer->id);
}

void CGovernanceManager::RequestGovernanceObject(CNode* peer, const uint256& hash,
                                                 CConnman& connman, bool fUseFilter) const
{
    LogPrintCategory("gobject",
                     "CGovernanceObject::RequestGovernanceObject -- hash = %s (peer=%d)\n",
                     hash.ToString(), peer->id);
    if (peer->nVersion < MIN_GOVERNANCE_PEER_PROTO_VERSION) {
        connman.PushMessageWithVersionAndFlag(peer, 0, 0, NetMsgType::MNGOVERNANCESYNC, hash);
        return;
    }
    CBloomFilter filter;
    int nVoteCount = 0;
    if (const CGovernanceObject* object = fUseFilter ? FindGovernanceObject(hash) : nullptr) {
        filter = CBloomFilter(Params().GetConsensus().nGovernanceFilterSize, VOTE_FILTER_FALSE_RATE,
                              GetRandInt(VOTE_FILTER_TWEAKS), BLOOM_UPDATE_ALL);
        for (const CGovernanceVote& vote : object->GetVoteFile().GetVotes()) {
            // The same vote may have been signed again with a new key.
            if (vote.IsSignedByListedKey()) filter.insert(vote.GetHash());
        }
        nVoteCount = object->GetVoteFile().GetVoteCount();
    }
    LogPrintCategory(
        "gobject",
        "CGovernanceManager::RequestGovernanceObject -- nHash %s nVoteCount %d peer=%d\n",
        hash.ToString(), nVoteCount, peer->id);
    connman.PushMessageWithVersionAndFlag(peer, 0, 0, NetMsgType::MNGOVERNANCESYNC, hash, filter);
}

int CGovernanceManager::RequestGovernanceObjectVotes(std::span<CNode* const> peers,
                                                     CConnman& connman)
{
    if (peers.empty()) return -1;
    std::vector<uint256> triggers;
    std::vector<uint256> others;
    std::set<NodeId> connected;
    connman.ForEachNode([&](const CNode* node) { connected.insert(node->id); });
    if (!FindObjectsToAskAbout(connected, triggers, others)) return -2;

    const auto logProgress = [&](const char* when) {
        LOCK(cs);
        LogPrintCategory("gobject",
                         "CGovernanceManager::RequestGovernanceObjectVotes -- %s: "
                         "vpGovObjsTriggersTmp %d vpGovObjsTmp %d mapAskedRecently %d\n",
                         when, triggers.size(), others.size(), mapAskedRecently.size());
    };
    logProgress("start");
    InsecureRand random;
    int nLeftToAsk = GetObjectsPerRequest();
    // Triggers first: blocks depend on their votes.
    for (std::vector<uint256>* hashes : {&triggers, &others}) {
        std::shuffle(hashes->begin(), hashes->end(), random);
        for (; nLeftToAsk > 0 && !hashes->empty(); hashes->pop_back()) {
            nLeftToAsk -= AskForVotes(hashes->back(), peers, connman);
        }
    }
    logProgress("end");
    return static_cast<int>(triggers.size() + others.size());
}

bool CGovernanceManager::HaveEnoughBeenAsked(const AskedPeers& asked, bool fInbound)
{
    return std::ranges::count_if(asked, [=](const auto& peer) {
               return peer.first.first == fInbound;
           }) >= MAX_PEERS_ASKED;
}

// False when there are no objects at all.
bool CGovernanceManager::FindObjectsToAskAbout(const std::set<NodeId>& connected,
                                               std::vector<uint256>& triggers,
                                               std::vector<uint256>& others)
{
    LOCK(cs);
    const int64_t now = GetSteadyTime();
    for (const auto& [hash, object] : mapGovernanceObjects) {
        if (const auto asked = mapAskedRecently.find(hash); asked != mapAskedRecently.end()) {
            std::erase_if(asked->second, [&](const auto& peer) {
                return peer.second < now || !connected.contains(peer.first.second);
            });
            if (HaveEnoughBeenAsked(asked->second, false)) continue;
        }
        (object.GetObjectType() == GOVERNANCE_OBJECT_TRIGGER ? triggers : others).push_back(hash);
    }
    return !mapGovernanceObjects.empty();
}

// False when no peer was asked.
bool CGovernanceManager::AskForVotes(const uint256& hash, std::span<CNode* const> peers,
                                     CConnman& connman)
{
    LOCK(cs);
    if (!mapGovernanceObjects.contains(hash)) return false;
    bool fAsked = false;
    for (CNode* peer : peers) {
        if (!MayBeAskedForVotes(peer)) continue;
        AskedPeers& asked = mapAskedRecently[hash];
        if (HaveEnoughBeenAsked(asked, peer->fInbound)) continue;
        const std::pair key(peer->fInbound, peer->id);
        if (!asked.try_emplace(key, GetSteadyTime() + SECONDS_UNTIL_ASKED_AGAIN).second) continue;
        RequestGovernanceObject(peer, hash, connman, true);
        fAsked = true;
    }
    return fAsked;
}
