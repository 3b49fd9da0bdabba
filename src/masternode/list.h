// The masternode list: one entry for each collateral, and the traffic that keeps it current.
//
// Any thread may call. Every operation takes the list's lock itself. Those marked "cs_main" take
// that lock first, so their caller holds it already or holds no lock that comes after it. Those
// marked "no lock" may connect or call governance or the local masternode: the caller holds none.
#pragma once

#include "masternode/broadcast.h"
#include "masternode/entry.h"
#include "masternode/ping.h"
#include "masternode/verification.h"
#include "util/sync.h"

#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

class CAddress;
class CBlockIndex;
class CConnman;
class CDataStream;
class CInv;
class CNode;

class CMasternodeMan
{
public:
    using rank_pair_t = std::pair<int, CMasternode>;
    using rank_pair_vec_t = std::vector<rank_pair_t>;

    static const std::string SERIALIZATION_VERSION_STRING;

    // Guards all members and the entries. Held from outside only around Find.
    mutable CCriticalSection cs;

    // --- The entries (list.cpp). False, null or nothing for an outpoint that is not listed. ---

    // Without any check; false when the outpoint is listed.
    bool Add(const CMasternode& mn);
    // False as well once its collateral is spent. Such an entry stays for a while, since another
    // branch may win, but has no rank, vote or payment.
    bool Has(const COutPoint& outpoint) const;
    // Valid while the caller holds cs. Leave the collateral, its key and its block as they are.
    CMasternode* Find(const COutPoint& outpoint);
    bool Get(const COutPoint& outpoint, CMasternode& mnRet) const;
    bool GetMasternodeInfo(const COutPoint& outpoint, masternode_info_t& infoRet) const;
    // Of several that match, the one with the lowest outpoint.
    bool GetMasternodeInfo(const CScript& payee, masternode_info_t& infoRet) const;
    // Another entry whose collateral has that key, so that the two are paid like one.
    bool GetPayeeRival(const COutPoint& outpoint, const CKeyID& collateralKeyID,
                       masternode_info_t& infoRet) const;
    std::map<COutPoint, CMasternode> CopyMasternodeMap() const;
    // In the order of the outpoints, without a copy, under the list's lock.
    void ForEachMasternode(const std::function<void(const CMasternode&)>& visit) const;

    int size() const;
    // Grows whenever one comes or has a new broadcast.
    int64_t CountChanges() const;
    // Those of at least a protocol version; -1 is the least that is paid.
    int CountMasternodes(int nProtocolVersion = -1) const;
    int CountEnabled(int nProtocolVersion = -1) const;

    // It announced a mixing queue, which GetUbqCount counts.
    bool AllowMixing(const COutPoint& outpoint);
    bool DisallowMixing(const COutPoint& outpoint);
    int64_t GetUbqCount() const;
    // Its next check bans it.
    bool PoSeBan(const COutPoint& outpoint);

    bool IsWatchdogActive() const;
    // 0 stands for now.
    void UpdateWatchdogVoteTime(const COutPoint& outpoint, uint64_t nVoteTime = 0);

    // Forgets the entries, the messages seen of them and the peers that were asked.
    void Clear();
    std::string ToString() const;

    // --- Keeping them current (upkeep.cpp) ---

    // Checks every entry. cs_main.
    void Check();
    // Checks the entry of the masternode that this node runs, and gives it: of several the one that
    // was announced last. cs_main.
    bool CheckOwnEntry(masternode_info_t& infoRet);
    // Whether there are connections: to be told each second. Without them for an hour, asleep, or
    // with peers that hear no more than it does, this node misses so many pings that it hears some
    // new ones before it judges by them.
    void NoteContact(bool fConnected);
    bool HasMissedPings() const;
    // There has been no such contact for an hour.
    bool IsCutOff() const;
    // Also removes spent entries, recovers lost ones and forgets what is old. No lock.
    void CheckAndRemove(CConnman& connman);
    // Tells governance of the entries that came, changed or went since the last call. No lock.
    void NotifyMasternodeUpdates(CConnman& connman);

    // Enters a broadcast that was made here, without relaying it. When peers would not take it, it
    // is not entered and the reason is given. When it is this node's own, the local masternode's
    // ManageState runs. No lock.
    std::string UpdateMasternodeList(CMasternodeBroadcast mnb, CConnman& connman);
    // That reason alone; empty when there is none. cs_main.
    std::string FindObstacle(CMasternodeBroadcast mnb);
    bool IsMasternodePingedWithin(const COutPoint& outpoint, int nSeconds,
                                  int64_t nTimeToCheckAt = -1) const;
    // For the local masternode's own ping.
    void SetMasternodeLastPing(const COutPoint& outpoint, const CMasternodePing& mnp);
    // Makes a checked ping the entry's last and offers it to peers. The caller holds cs.
    void StorePing(CMasternode& mn, const CMasternodePing& mnp);

    // cs_main, on a masternode.
    void UpdatedBlockTip(const CBlockIndex* pindex);
    // Looks back from a block for each entry's last payment. cs_main, but not while it reads
    // blocks.
    void UpdateLastPaid(const CBlockIndex* pindex);

    bool AddGovernanceVote(const COutPoint& outpoint, const uint256& hashObject);
    void RemoveGovernanceObject(const uint256& hashObject);
    // The entries that came, left or have a new key.
    void AddDirtyVoter(const COutPoint& outpoint);
    std::set<COutPoint> GetAndClearDirtyVoters();

    // --- Ranks and the payment queue (ranks.cpp) ---
    // Rank 1 has the highest score against the block at a height (-1: the tip); entries of every
    // state take part. There are none before the list is synchronised. The last orders are kept, so
    // asking again for a block costs no hashing. All cs_main, except the random pick.

    // False, with rank -1, when it has none.
    bool GetMasternodeRank(const COutPoint& outpoint, int& nRankRet, int nBlockHeight = -1,
                           int nMinProtocol = 0) const;
    // Copies every entry.
    bool GetMasternodeRanks(rank_pair_vec_t& ranksRet, int nBlockHeight = -1,
                            int nMinProtocol = 0) const;

    // Who should be paid at a height, and how many qualify. The filter leaves out those announced
    // lately, unless too few remain.
    bool GetNextMasternodeInQueueForPayment(int nBlockHeight, bool fFilterSigTime, int& nCountRet,
                                            masternode_info_t& infoRet) const;
    // For the height of the last tip that the list was told of.
    bool GetNextMasternodeInQueueForPayment(bool fFilterSigTime, int& nCountRet,
                                            masternode_info_t& infoRet) const;
    // For an entry whose score has changed.
    void ForgetRanks();
    // An enabled one; not valid when there is none.
    masternode_info_t FindRandomNotInVec(const std::vector<COutPoint>& vecToExclude,
                                         int nProtocolVersion = -1) const;

    // --- Peers (exchange.cpp) ---

    // "mnb", "mnp", "ubeg" and "mnv". No lock.
    void ProcessMessage(CNode* pfrom, const std::string& strCommand, CDataStream& vRecv,
                        CConnman& connman);
    // Checks a broadcast from a peer (or null), enters and relays it. True also for one that was
    // accepted before. No lock.
    bool CheckMnbAndUpdateMasternodeList(CNode* pfrom, CMasternodeBroadcast mnb, int& nDos,
                                         CConnman& connman);
    // Whether the entry's present broadcast came a moment ago. Then this checked one is kept until
    // it may follow, unless a newer one is waiting. The caller holds cs.
    bool MustWait(const CMasternode& mn, const CMasternodeBroadcast& mnb);
    // Those whose time has come: to be called each second. No lock.
    void AcceptWaitingBroadcasts(CConnman& connman);
    // Sends an entry's broadcast to all peers, as a rule within a minute. They may have another
    // one, or none, if it came to them at an unlucky moment or its owner wants it so.
    void TellAgain(const COutPoint& outpoint);
    // Asks a peer for its whole list.
    void UbegUpdate(CNode* pnode, CConnman& connman);
    // Asks a peer for one entry, unless it was asked lately. Without a peer it does nothing.
    void AskForMN(CNode* pnode, const COutPoint& outpoint, CConnman& connman);
    // Closes the connections that were opened to masternodes. No lock.
    void ProcessMasternodeConnections(CConnman& connman);
    // Broadcasts, pings and verifications as inventory.
    bool HaveItem(const CInv& inv) const;
    bool ServeItem(const CInv& inv, CNode* pto, CConnman& connman) const;

    // --- Asking other masternodes about entries that seem to need a new start (recovery.cpp) ---

    bool HasOpenRecoveryRequest(const uint256& hashBroadcast) const;
    // The next address to ask and the broadcasts to ask it for; both empty when there is none.
    std::pair<CService, std::set<uint256>> PopScheduledMnbRequestConnection();

    // --- Proof of service (verification.cpp) ---

    // Challenges the masternodes that fall to this one. No lock.
    void DoFullVerificationStep(CConnman& connman);
    // True when the challenge was sent. No lock.
    bool SendVerifyRequest(const CAddress& addr, CConnman& connman);

    // The body of mncache.dat.
    SERIALIZATION_OP
    {
        LOCK(self.cs);
        if constexpr (action.ForRead()) self.scoreOrders.clear();
        std::string strVersion = SERIALIZATION_VERSION_STRING;
        READ_WRITE(strVersion);
        if constexpr (action.ForRead()) {
            // What follows may have any form.
            if (strVersion != SERIALIZATION_VERSION_STRING) return self.Clear();
        }
        std::map<CNetAddr, int64_t> mPeersAskedUsForList;  // only in the files of older programs
        READ_WRITE(self.mapMasternodeEntries, mPeersAskedUsForList, self.mPeersWeAskedForList,
                   self.mEntriesWeAskedFor, self.mMnbRecoveryAsked, self.mMnbRecoveryGoodReplies,
                   self.nLastWatchdogVoteTime, self.nUbqCount, self.mapSeenBroadcasts,
                   self.mapSeenPings);
    }

private:
    // All entries from the highest score to the lowest.
    struct ScoreOrder {
        uint256 blockHash;
        bool fVIP0001;  // the scoring rule
        std::vector<const CMasternode*> entries;
    };
    struct SeenBroadcast {
        int64_t nTime = 0;
        CMasternodeBroadcast mnb;
        // Not stored.
        int64_t nFirstTime = 0;  // when the first copy came, on the steady clock
        bool fDoubted = false;   // a peer passed on what the entry's key did not sign
        SERIALIZATION_OP { READ_WRITE(self.nTime, self.mnb); }
    };
    struct RecoveryRequest {
        int64_t nDeadline = 0;
        std::set<CNetAddr> setAsked;  // the masternodes that have not answered
        SERIALIZATION_OP { READ_WRITE(self.nDeadline, self.setAsked); }
    };
    enum class Acceptance { REFUSED, ACCEPTED, ACCEPTED_OURS };

    // list.cpp
    const CMasternode* FindEntry(const COutPoint& outpoint) const;
    static int ResolveProtocol(int nProtocolVersion);
    void RememberBroadcast(const CMasternodeBroadcast& mnb);
    void RememberPing(const CMasternodePing& mnp);
    bool RememberIfApplied(const CMasternodeBroadcast& mnb, const CMasternode& mn,
                           const uint256& hashOld);

    // upkeep.cpp
    bool HearsMost() const;
    void RemoveSpentEntries();
    void ForgetOldRecords();

    // ranks.cpp
    const ScoreOrder& GetScoreOrder(const uint256& blockHash) const;
    std::vector<const CMasternode*> GetRanked(int nBlockHeight, int nMinProtocol) const;
    const ScoreOrder* GetScoreOrderAt(const char* caller, int nBlockHeight) const;
    std::vector<const CMasternode*> GetPaymentCandidates(int nBlockHeight, bool fFilterSigTime,
                                                         int nMnCount) const;

    // exchange.cpp
    bool HasNewBroadcast(const CMasternode& mn) const;
    void ProcessBroadcast(CNode* pfrom, const CMasternodeBroadcast& mnb, CConnman& connman);
    void ProcessPing(CNode* pfrom, const CMasternodePing& mnp, CConnman& connman);
    void ProcessListRequest(CNode* pfrom, CDataStream& vRecv, CConnman& connman);
    Acceptance AcceptBroadcast(CNode* pfrom, CMasternodeBroadcast& mnb, int& nDos,
                               CConnman& connman);
    void AcceptRepeat(CNode* pfrom, const CMasternodeBroadcast& mnb, SeenBroadcast& seen,
                      CConnman& connman);
    void TellOfEntries(CConnman& connman);
    // Asks all peers for theirs in the place of those from a fast clock, which they never took.
    void AskForEntriesOfOthers(CConnman& connman);
    Acceptance AcceptUpdate(CMasternode& mn, const CMasternodeBroadcast& mnb, int& nDos,
                            CConnman& connman);
    Acceptance AcceptNewEntry(CMasternodeBroadcast& mnb, int& nDos, CConnman& connman);
    bool AnnounceEntry(CNode* pto, const CMasternode& mn);
    void SendList(CNode* pto, CConnman& connman);
    void SendEntry(CNode* pto, const CTxIn& vin);

    // recovery.cpp
    void StartRecoveries();
    bool StartRecovery(const CMasternode& mn, const std::vector<const CMasternode*>& ranked);
    void CountRecoveryReply(const CNode& node, const CMasternodeBroadcast& mnb,
                            const CMasternodeBroadcast& known);
    std::vector<CMasternodeBroadcast> FinishRecoveries();

    // verification.cpp
    void ProcessVerification(CNode* pfrom, CMasternodeVerification mnv, CConnman& connman);
    std::optional<std::vector<CService>> ChooseAddressesToVerify(const COutPoint& self) const;
    void SendVerifyReply(CNode* pnode, CMasternodeVerification& mnv, CConnman& connman);
    void ProcessVerifyReply(CNode* pnode, CMasternodeVerification& mnv, CConnman& connman);
    bool IsReplyToOurRequest(const CNode& node, const CMasternodeVerification& mnv) const;
    bool PublishVerification(CMasternodeVerification& mnv, const CMasternode& verified,
                             const uint256& blockHash, CConnman& connman);
    void ProcessVerifyBroadcast(CNode* pnode, CMasternodeVerification& mnv, CConnman& connman);
    bool IsVerifierEntitled(const CNode& node, const CMasternodeVerification& mnv,
                            uint256& blockHashRet) const;
    bool GetVerificationKeys(const CMasternodeVerification& mnv, CPubKey& key1Ret,
                             CPubKey& key2Ret) const;
    std::vector<CMasternode*> FindByAddress(const CService& addr);
    bool HasVerdict(const CMasternodeVerification& mnv) const;

    int nCachedBlockHeight = 0;
    std::map<COutPoint, CMasternode> mapMasternodeEntries;
    // The last used first. They point into the entries, so they go when one comes or leaves.
    mutable std::list<ScoreOrder> scoreOrders;

    // Until when a request for the whole list is not repeated.
    std::map<CNetAddr, int64_t> mPeersWeAskedForList;
    // The same for single entries, and how often one was missing.
    std::map<COutPoint, std::map<CNetAddr, int64_t>> mEntriesWeAskedFor;
    uint64_t nMissingEntries = 0;
    std::map<CNetAddr, CMasternodeVerification> mPeersWeAskedToVerify;

    // By the hash of the broadcast.
    std::map<uint256, RecoveryRequest> mMnbRecoveryAsked;
    std::map<uint256, std::vector<CMasternodeBroadcast>> mMnbRecoveryGoodReplies;
    std::map<CService, std::set<uint256>> listMnbRequestConnections;

    int64_t nChanges = 0;
    int64_t nChangesTold = 0;  // of which governance knows
    bool fEntriesRemoved = false;
    bool fLastPaidScanned = false;  // the long scan has run once
    std::set<COutPoint> dirtyVoters;
    int64_t nLastWatchdogVoteTime = 0;
    int64_t nUbqCount = 0;
    int64_t nLastContactTime = 0;
    int64_t nReturnTime = 0;  // since then there has been contact

    // Only what passed its checks: none of these hashes covers a signature.
    std::map<uint256, SeenBroadcast> mapSeenBroadcasts;
    std::map<COutPoint, CMasternodeBroadcast> waitingBroadcasts;
    std::vector<COutPoint> entriesToTell;  // each once
    std::map<uint256, CMasternodePing> mapSeenPings;
    std::map<uint256, CMasternodeVerification> mapSeenVerifications;
};

extern CMasternodeMan mnodeman;

// Hands the list's messages and inventory types to mnodeman. Called before the network starts.
void RegisterMasternodeListHandlers();
