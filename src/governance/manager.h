#pragma once

#include "connections/node.h"
#include "governance/object.h"
#include "governance/ratecheck.h"
#include "governance/triggers.h"
#include "util/sync.h"

#include <cstdint>
#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

class CBlockIndex;
class CBloomFilter;
class CDataStream;

// Holds every governance object that the node knows, with its votes, and exchanges both with the
// peers. Kept in governance.dat while the node is down.
//
// `cs` guards everything, the objects too. Any thread may call; each function takes `cs` itself,
// and cs_main before it where a line says so. A caller that holds `cs` alone calls none of those.
class CGovernanceManager
{
public:
    static constexpr const char* SERIALIZATION_VERSION_STRING = "CGovernanceManager-Version-12";

    mutable CCriticalSection cs;

    // --- manager.cpp: taking objects and votes, and looking them up ---

    // Checks an object, stores it and announces it. Valid also when it was there already. Takes
    // cs_main.
    ObjectValidity AddGovernanceObject(const CGovernanceObject& object, CConnman& connman);
    // For a proposal whose fee lacks confirmations: it is looked at again with every block.
    void AddPostponedObject(const CGovernanceObject& object);
    // Whether peers would take one more object of that masternode. Changes nothing.
    bool MasternodeRateCheck(const CGovernanceObject& object);
    // Counts a vote, or says why not. `from` is null for this node's own, which is announced at
    // once if anybody hears; RelayVotes passes on the others.
    bool ProcessVote(CNode* from, const CGovernanceVote& vote, CGovernanceException& exception,
                     CConnman& connman);

    // Of these two the caller holds `cs`, and keeps no pointer beyond it. Null when not stored.
    const CGovernanceObject* FindGovernanceObject(const uint256& hash) const;
    // Created at that time or later, in the order of their hashes.
    std::vector<const CGovernanceObject*> GetAllNewerThan(int64_t time) const;

    // The votes that count, of one listed masternode or, for a null outpoint, of all. They are
    // rebuilt from the tally and carry no signature.
    std::vector<CGovernanceVote> GetCurrentVotes(const uint256& hash,
                                                 const COutPoint& masternode) const;
    // Stored, or waiting for confirmations.
    bool HaveObjectForHash(const uint256& hash) const;
    // With the signature of the key that is listed now.
    bool HaveVoteForHash(const uint256& hash) const;
    int GetVoteCount() const;
    // Sets the time at which the objects were last listed, and gives the one before.
    int64_t ExchangeLastDiffTime(int64_t time);
    // The caller holds `cs`.
    CGovernanceTriggerManager& Triggers() { return triggerman; }
    std::string ToString() const;
    void Clear();

    // --- messages.cpp: what peers send ---

    // A peer's record is taken only if the peer announced it. Takes cs_main for objects and for
    // penalties.
    void ProcessMessage(CNode* from, const std::string& command, CDataStream& payload,
                        CConnman& connman);
    // Whether an item that a peer announces should be asked for.
    bool ConfirmInventoryRequest(const CInv& inv) const;
    // Both send the item; false when it is not there.
    bool ServeObject(const CInv& inv, CNode* to, CConnman& connman) const;
    bool ServeVote(const CInv& inv, CNode* to, CConnman& connman) const;

    // --- orphans.cpp: votes before their object, objects before their masternode ---

    void CheckMasternodeOrphanObjects(CConnman& connman);  // takes cs_main

    // --- requests.cpp: the synchronisation ---

    // Announces all objects for a null hash, else that object with the votes that the filter lacks.
    void Sync(CNode* peer, const uint256& nProp, const CBloomFilter& filter,
              CConnman& connman) const;
    // See masternode/governancehooks.h.
    int RequestGovernanceObjectVotes(std::span<CNode* const> peers, CConnman& connman);

    // --- upkeep.cpp ---

    void DoMaintenance(CConnman& connman);
    // Announces the votes that came since the last call and still count, so that a masternode which
    // changes its vote all the time has the network pass on few of them. They wait until somebody
    // hears.
    void RelayVotes(CConnman& connman);
    // Counts anew the votes of those that the list names: they came, left or have a new key. Has
    // the votes asked for again that this can make good. Called without `cs`.
    void RecountVotes();
    // Lets watchdogs and triggers expire, derives the flags anew and erases what is over.
    void UpdateCachesAndClean();
    void UpdatedBlockTip(const CBlockIndex* tip, CConnman& connman);  // takes cs_main
    // After the file was read: builds what is not stored.
    void InitOnLoad();

    // After a read that throws, the manager must be cleared.
    SERIALIZATION_OP
    {
        LOCK(self.cs);
        std::string strVersion = SERIALIZATION_VERSION_STRING;
        READ_WRITE(strVersion);
        if constexpr (action.ForRead()) {
            // What follows may have any form.
            if (strVersion != SERIALIZATION_VERSION_STRING) return self.Clear();
            self.ForgetObjects();
        }
        // Votes on unknown objects wait for minutes only, and older versions stored any number.
        CacheMultiMap<uint256, OrphanVote> orphanVotes{VoteCaches::CAPACITY};
        READ_WRITE(self.mapErasedGovernanceObjects, self.votes.cacheInvalidVotes, orphanVotes,
                   self.mapGovernanceObjects, self.mapWatchdogs, self.hashActiveWatchdog,
                   self.nActiveWatchdogTime, self.mapMasternodeRateRecords);
        if constexpr (action.ForRead()) self.CheckHashes();
    }

private:
    // A trigger or watchdog whose signer is not listed yet.
    struct OrphanObject {
        CGovernanceObject object;
        int64_t nExpiryTime;
    };

    // The callers of the following hold `cs`, unless a line says otherwise.

    // For an object that is valid.
    ObjectValidity StoreObject(const CGovernanceObject& object, CConnman& connman, CNode* from);
    ObjectValidity AdmitWatchdog(const CGovernanceObject& watchdog, CNode* from);
    bool UpdateCurrentWatchdog(const CGovernanceObject& watchdog);
    const CGovernanceObject* FindServableObject(const uint256& hash) const;
    const CGovernanceVote* FindVote(const uint256& hash) const;
    // Here, erased for good, or waiting for its masternode.
    bool IsObjectKnown(const uint256& hash) const;
    void ForgetObjects();
    // Throws when an object was read under a hash that is not its own.
    void CheckHashes() const;

    // These three are called without a lock.
    void ProcessSyncRequest(CNode* from, CDataStream& payload, CConnman& connman) const;
    void ProcessObjectMessage(CNode* from, CDataStream& payload, CConnman& connman);
    void ProcessVoteMessage(CNode* from, CDataStream& payload, CConnman& connman);
    // These two with cs_main as well.
    void ReceiveObject(CNode* from, const CGovernanceObject& object, CConnman& connman);
    void ParkObject(CNode* from, const CGovernanceObject& object, const std::string& strError,
                    CConnman& connman);

    CGovernanceException ParkVote(CNode* from, const CGovernanceVote& vote, CConnman& connman);
    void CheckOrphanVotes(CGovernanceObject& object, CConnman& connman);
    bool RetryOrphanObject(const OrphanObject& orphan, CConnman& connman);
    // These two take `cs` themselves.
    void CleanOrphanObjects();
    void RequestOrphanObjects(CConnman& connman) const;

    // With fUseFilter, which alone needs `cs`, the peer also announces the votes that we lack.
    void RequestGovernanceObject(CNode* peer, const uint256& hash, CConnman& connman,
                                 bool fUseFilter) const;
    // These two take `cs` themselves.
    bool FindObjectsToAskAbout(const std::set<NodeId>& connected, std::vector<uint256>& triggers,
                               std::vector<uint256>& others);
    bool AskForVotes(const uint256& hash, std::span<CNode* const> peers, CConnman& connman);

    void ExpireWatchdogs(int64_t now);
    static bool IsDueForErasure(const CGovernanceObject& object);
    void EraseObject(GovernanceObjectMap::iterator entry);
    void CheckPostponedObjects(CConnman& connman);
    void RelayOnceMore(CConnman& connman);

    // Stored.
    GovernanceObjectMap mapGovernanceObjects;
    std::map<uint256, int64_t> mapErasedGovernanceObjects;  // until when each is refused
    std::map<uint256, int64_t> mapWatchdogs;                // when each expires
    uint256 hashActiveWatchdog;
    int64_t nActiveWatchdogTime = 0;
    VoteCaches votes;  // the invalid ones; the index is rebuilt
    CMasternodeRateRecords mapMasternodeRateRecords;

    // Not stored.
    CacheMultiMap<uint256, OrphanVote> cacheOrphanVotes;  // by their object
    std::set<uint256> votesToRelay;
    CGovernanceTriggerManager triggerman;
    GovernanceObjectMap mapWaitingObjects;
    std::map<uint256, OrphanObject> mapOrphanObjectsByMasternode;
    std::map<COutPoint, int> mapMasternodeOrphanCounts;  // of the former, by signer
    // Nobody heard of them, or they are dated so far ahead that a peer with a slower clock refused
    // them.
    std::set<uint256> setExtraRelayObjects;
    // For each stored object, until when a peer is not asked for its votes again. One that connects
    // anew may know others. Those that came by themselves are counted apart: they may be silent.
    using AskedPeers = std::map<std::pair<bool, NodeId>, int64_t>;  // by fInbound first
    static bool HaveEnoughBeenAsked(const AskedPeers& asked, bool fInbound);
    std::map<uint256, AskedPeers> mapAskedRecently;
    int nCachedBlockHeight = 0;
    int64_t nTimeLastDiff = 0;
};

extern CGovernanceManager governance;

// Makes `governance` take part in the peer protocol. Called before the connection manager starts.
void RegisterGovernanceHandlers();
