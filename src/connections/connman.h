// The connection manager: who this node is connected to, and all traffic with them.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "connections/node.h"
#include "net/banentry.h"
#include "util/sync.h"
#include "util/threadinterrupt.h"

class CAddrMan;
class CClientUIInterface;
class CScheduler;
class CTransaction;

// An entry of the added-node list and the connection it has.
struct AddedNodeInfo {
    std::string strAddedNode;
    CService resolvedAddress;  // of the peer; invalid when it is not connected
    bool fConnected = false;
    bool fInbound = false;
};

// Created at start-up, started once everything that handles messages is there, interrupted and then
// stopped at shutdown. Any thread may call the public operations at any time between. Opening a
// connection blocks the caller; everything else returns at once.
class CConnman
{
public:
    enum NumConnections {
        CONNECTIONS_NONE = 0,
        CONNECTIONS_IN = 1,
        CONNECTIONS_OUT = 2,
        CONNECTIONS_ALL = 3,
    };

    struct Options {
        ServiceFlags nLocalServices = NODE_NONE;
        ServiceFlags nRelevantServices = NODE_NONE;  // what we want of outbound peers
        int nMaxConnections = 0;
        int nMaxOutbound = 0;
        int nMaxFeeler = 0;
        int nBestHeight = 0;
        CClientUIInterface* uiInterface = nullptr;
        unsigned int nSendBufferMaxSize = 0;  // bytes waiting for one peer
        unsigned int nReceiveFloodSize = 0;   // bytes of one peer waiting to be handled
        size_t nMaxWaitingBytes = 150000000;  // bytes waiting for all peers, either way
    };

    CConnman();
    ~CConnman();
    CConnman(const CConnman&) = delete;
    CConnman& operator=(const CConnman&) = delete;

    // Reads the address and ban files and starts the threads. The scheduler's own have ended before
    // the manager goes.
    bool Start(CScheduler& scheduler, std::string& strNodeError, Options options);
    // Tells the threads to end and returns at once.
    void Interrupt();
    // Waits for the threads, writes the files and deletes every peer, even if references to it are
    // left.
    void Stop();

    // Called before Start. On false the text tells the user why.
    bool BindListenPort(const CService& addrBind, std::string& strError, bool fWhitelisted = false);
    // Peers from there are never refused, evicted or banned by the node itself.
    void AddWhitelistedRange(const CSubNet& subnet);
    bool IsWhitelistedRange(const CNetAddr& addr) const;

    // Switching off closes every connection.
    void SetNetworkActive(bool active);
    bool GetNetworkActive() const { return fNetworkActive; }
    void SetBestHeight(int height) { nBestHeight = height; }
    int GetBestHeight() const { return nBestHeight; }
    ServiceFlags GetLocalServices() const { return nLocalServices; }
    unsigned int GetReceiveFloodSize() const { return nReceiveFloodSize; }

    // --- Connecting ---

    // Connects to an address, or to a name when there is one. Gives the peer that is already
    // connected, if any, and null on failure. A masternode connection may lead to ourselves; the
    // masternode code closes it.
    CNodeRef ConnectNode(const CAddress& addrConnect, const char* pszDest = nullptr,
                         bool fConnectToMasternode = false);
    // One attempt for the connection threads. True when there is a new peer, which then owns the
    // slot. Local, banned and connected addresses are not tried.
    bool OpenNetworkConnection(const CAddress& addrConnect,
                               CSemaphoreGrant* grantOutbound = nullptr,
                               const char* pszDest = nullptr, bool fOneShot = false,
                               bool fFeeler = false);
    // Connects once, when there is a slot and the delay in seconds is over, to ask for addresses;
    // again when none came and no outbound peers are there but others of this kind.
    void AddOneShot(const std::string& strDest, int64_t nDelay = 0);
    // False when the nonce of a received "version" shows that we connected to ourselves.
    bool CheckIncomingNonce(uint64_t nonce) const;

    // Destinations to stay connected to, as the user wrote them. False for one that is listed, or
    // is not.
    bool AddNode(const std::string& strNode);
    bool RemoveAddedNode(const std::string& strNode);
    std::vector<AddedNodeInfo> GetAddedNodeInfo() const;

    // --- Peers ---

    // The connected peers in the order of their connection. Preferred for longer work: the list is
    // not locked meanwhile.
    std::vector<CNodeRef> CopyNodeVector() const;
    void ForEachNode(const std::function<void(CNode*)>& func) const;
    // Acts on the peer with an address, if the condition holds for it; false without one. Holds the
    // node list's lock.
    bool ForNode(const CService& addr, const std::function<bool(const CNode*)>& cond,
                 const std::function<bool(CNode*)>& func) const;
    // Two conditions.
    static bool AllNodes(const CNode*) { return true; }
    static bool NodeFullyConnected(const CNode* node)
    {
        return node && node->fSuccessfullyConnected && !node->fDisconnect;
    }

    size_t GetNodeCount(NumConnections flags) const;
    void GetNodeStats(std::vector<CNodeStats>& stats) const;
    // By connection name or id; false without such a peer. It is gone a moment later.
    bool DisconnectNode(const std::string& name);
    bool DisconnectNode(NodeId id);

    // --- Sending ---

    // Writes the arguments as one message and queues it. Version 0 stands for the peer's; the flags
    // are joined to it.
    template <typename... Args>
    void PushMessageWithVersionAndFlag(CNode* node, int nVersion, int flags,
                                       const std::string& sCommand, const Args&... args)
    {
        CDataStream strm = BeginMessage(node, nVersion, flags, sCommand);
        (void)(strm << ... << args);
        EndMessage(strm);
        PushMessage(node, std::move(strm), sCommand);
    }

    // Announces a transaction to every peer that wants to hear of it, and keeps it for those that
    // ask (see connections/relay.h).
    void RelayTransaction(const CTransaction& tx);
    // Announces anything else to all peers from a protocol version on.
    void RelayInv(const CInv& inv, int nMinVersion = MIN_PEER_PROTO_VERSION);

    // --- Known addresses ---

    size_t GetAddressCount() const;
    void SetServices(const CService& addr, ServiceFlags nServices);
    void MarkAddressGood(const CAddress& addr);
    void AddNewAddress(const CAddress& addr, const CAddress& addrFrom, int64_t nTimePenalty = 0);
    void AddNewAddresses(const std::vector<CAddress>& addrs, const CAddress& addrFrom,
                         int64_t nTimePenalty = 0);
    std::vector<CAddress> GetAddresses();

    // --- Bans ---

    // Closes all connections from there and refuses new ones. The time counts from now, or is an
    // end in seconds since the epoch; 0 stands for -bantime from now. A longer ban is never
    // shortened.
    void Ban(const CNetAddr& addr, BanReason reason, int64_t bantimeoffset = 0,
             bool sinceUnixEpoch = false);
    void Ban(const CSubNet& subnet, BanReason reason, int64_t bantimeoffset = 0,
             bool sinceUnixEpoch = false);
    // False when there is no ban of exactly this address or subnet.
    bool Unban(const CNetAddr& addr);
    bool Unban(const CSubNet& subnet);
    void ClearBanned();
    // For an address, whether any ban covers it; for a subnet, whether it is banned itself.
    bool IsBanned(const CNetAddr& addr) const;
    bool IsBanned(const CSubNet& subnet) const;
    void GetBanned(banmap_t& out) const;
    void SetBanned(const banmap_t& bans);
    void SweepBanned();
    bool BannedSetIsDirty() const;
    // Writes the list when it changed.
    void DumpBanlist();

    // --- Traffic, in bytes and seconds ---

    uint64_t GetTotalBytesRecv() const;
    uint64_t GetTotalBytesSent() const;
    // What we want to send at most in a cycle of a day; 0 for no limit.
    void SetMaxOutboundTarget(uint64_t limit);
    uint64_t GetMaxOutboundTarget() const;
    uint64_t GetMaxOutboundTimeframe() const;
    uint64_t GetMaxOutboundTimeLeftInCycle() const;
    uint64_t GetOutboundTargetBytesLeft() const;
    // Old blocks are refused early, so that new ones can be sent until the end of the cycle.
    bool OutboundTargetReached(bool historicalBlockServingLimit) const;

    // Lets the message thread look after every peer at once, where it would rest for a moment.
    void WakeMessageHandler();

private:
    struct ListenSocket {
        SOCKET socket;
        bool whitelisted;
    };

    // connman.cpp
    void LoadAddresses();
    void DumpAddresses();
    void DumpData();
    void ThreadMessageHandler();
    void DeleteDisconnectedNodes();
    void DeleteNode(CNode* node);

    // sockets.cpp
    CDataStream BeginMessage(const CNode* node, int nVersion, int flags,
                             const std::string& sCommand) const;
    void EndMessage(CDataStream& strm) const;
    void PushMessage(CNode* node, CDataStream&& strm, const std::string& sCommand);
    size_t SocketSendData(CNode& node);  // under the peer's cs_vSend; gives the bytes written
    void ThreadSocketHandler();
    void DisconnectNodes();
    void NotifyNumConnections(size_t& nPrevious);
    void ReceiveFrom(CNode& node);
    void SendTo(CNode& node);
    void InactivityCheck(CNode& node, int64_t now);
    void LimitWaitingBytes(const std::vector<CNodeRef>& nodes);

    // traffic.cpp
    void RecordBytesRecv(uint64_t bytes);
    void RecordBytesSent(uint64_t bytes);

    // nodelist.cpp
    void PublishNode(CNode* node);
    // The first peer that fits, or null. All under cs_vNodes.
    CNode* FindNode(const std::function<bool(const CNode&)>& matches) const;
    CNode* FindNode(const CNetAddr& addr) const;
    CNode* FindNode(const std::string& addrName) const;
    CNode* FindNode(const CService& addr) const;

    // banlist.cpp
    void LoadBanlist();

    // inbound.cpp
    void AcceptConnection(const ListenSocket& listenSocket);
    bool AttemptToEvictConnection();

    // outbound.cpp
    struct ConnectionPurpose;
    enum class ConnectionResult;
    CNodeRef ReuseConnection(const CService& addr, bool fMasternode);
    CNodeRef Connect(CAddress addrConnect, const char* pszDest, const ConnectionPurpose& purpose,
                     bool& fNew);
    ConnectionResult TryConnection(const CAddress& addrConnect, const char* pszDest,
                                   const ConnectionPurpose& purpose);
    void ProcessOneShot();
    CAddress ChooseAddress(const std::set<std::vector<unsigned char>>& groupsInUse, bool fFeeler);
    void AddFixedSeeds();
    void ThreadDNSAddressSeed();
    void ThreadOpenConnections();
    void ThreadOpenAddedConnections();
    void ThreadMnbRequestConnections();

    // From the options; fixed while the threads run.
    ServiceFlags nLocalServices = NODE_NONE;
    ServiceFlags nRelevantServices = NODE_NONE;
    int nMaxConnections = 0;
    int nMaxOutbound = 0;
    int nMaxFeeler = 0;
    unsigned int nSendBufferMaxSize = 0;
    unsigned int nReceiveFloodSize = 0;
    size_t nMaxWaitingBytes = 0;
    CClientUIInterface* clientInterface = nullptr;

    std::atomic<bool> fNetworkActive{true};
    std::atomic<int> nBestHeight{0};
    std::atomic<NodeId> nLastNodeId{0};
    std::vector<ListenSocket> vhListenSocket;
    const std::unique_ptr<CAddrMan> addrman;
    bool fAddressesInitialized = false;  // the files were read, so Stop writes them

    mutable CCriticalSection cs_vNodes;
    std::vector<CNode*> vNodes;
    // Of outbound peers that are greeted before they stand in vNodes.
    std::set<uint64_t> setGreetingNonces;
    std::list<CNode*> vNodesDisconnected;   // closed; the message thread deletes them when unused
    std::unique_ptr<CNode> pnodeLocalHost;  // stands for this node itself; never connected

    CCriticalSection cs_mapOneShots;
    std::multimap<int64_t, std::string> mapOneShots;  // by the time from which they may be called
    mutable CCriticalSection cs_addedNodeNames;
    std::vector<std::string> vAddedNodeNames;
    std::unique_ptr<CSemaphore> semOutbound;
    std::unique_ptr<CSemaphore> semMasternodeOutbound;

    mutable CCriticalSection cs_setBanned;
    banmap_t setBanned;
    bool setBannedIsDirty = false;
    std::mutex cs_banlistFile;  // held for a whole dump, so that the newest list is written last
    mutable CCriticalSection cs_vWhitelistedRange;
    std::vector<CSubNet> vWhitelistedRange;

    mutable CCriticalSection cs_bytesRecv;
    uint64_t nBytesRecvTotal = 0;
    static constexpr uint64_t nUploadCycleLength = 24 * 60 * 60;  // seconds
    mutable CCriticalSection cs_bytesSent;                        // the rest
    uint64_t nBytesSentTotal = 0;
    uint64_t nUploadTarget = 0;
    uint64_t nUploadCycleStart = 0;  // 0: nothing was sent yet
    uint64_t nUploadCycleBytes = 0;

    std::mutex mutexMsgProc;
    std::condition_variable condMsgProc;
    bool fMsgProcWake = false;
    std::atomic<bool> flagInterruptMsgProc{false};
    CThreadInterrupt interruptNet;
    std::vector<std::thread> threads;
};

extern std::unique_ptr<CConnman> g_connman;

// A time after now, in microseconds, so that events come at random with this mean distance.
int64_t PoissonNextSend(int64_t nNow, int average_interval_seconds);
