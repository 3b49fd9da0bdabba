// One connection to a peer, and the messages that come and go over it.
//
// Threads and locks: the socket thread reads and frames messages, the message thread handles them
// and sends what is due, any thread may queue a message. A field without a remark is either atomic,
// fixed before the peer is published, or used by the message thread alone. Times are in
// microseconds of the steady clock.
#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <limits>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "net/bloom.h"
#include "net/netbase.h"
#include "net/protocol.h"
#include "serialize/streams.h"
#include "util/sync.h"
#include "util/uint256.h"

class CConnman;

// Never used again, however many connections there are.
using NodeId = int64_t;

inline constexpr uint32_t MAX_PROTOCOL_MESSAGE_LENGTH =
    3 * 1024 * 1024;  // payload of a received message
inline constexpr size_t MAX_ADDR_TO_SEND = 1000;
// The counter of all commands that are not in getAllNetMessageTypes().
inline constexpr const char* NET_MESSAGE_COMMAND_OTHER = "*other*";

// A message as it comes in. Start bytes, command and checksum are the message thread's business.
class CNetMessage
{
public:
    CNetMessage(const CMessageHeader::MessageStart& messageStart, int nType, int nVersion)
        : hdr(messageStart), vRecv(nType, nVersion)
    {
    }

    // Take bytes of the header or of the payload and say how many, or -1 when the header cannot be.
    int readHeader(const char* pch, unsigned int nBytes);
    int readData(const char* pch, unsigned int nBytes);

    bool complete() const { return in_data && nDataPos == hdr.nMessageSize; }
    size_t TotalSize() const { return hdr.nMessageSize + CMessageHeader::HEADER_SIZE; }
    void SetVersion(int nVersion) { vRecv.SetVersion(nVersion); }

    bool in_data = false;  // the header is complete
    char hdrbuf[CMessageHeader::HEADER_SIZE];
    CMessageHeader hdr;
    uint32_t nHdrPos = 0;
    CDataStream vRecv;  // the payload
    uint32_t nDataPos = 0;
    int64_t nTime = 0;  // of completion, in microseconds of the steady clock
};

// What the peer lists of commands and windows show.
struct CNodeStats {
    NodeId nPeerId;
    uint64_t nPeerServices;
    bool fPeerRelaysTxes;
    int64_t nLastSendTime;  // a date in seconds, like the next two
    int64_t nLastRecvTime;
    int64_t nConnTime;
    int64_t nPeerTimeOffset;
    std::string strAddrName;
    int nPeerVersion;
    std::string strCleanSubVer;
    bool fInbound;
    int nPeerStartHeight;
    uint64_t nBytesSent;
    std::map<std::string, uint64_t> mapBytesSentPerMsg;  // by command, headers included
    uint64_t nBytesRecv;
    std::map<std::string, uint64_t> mapBytesRecvPerMsg;
    bool fPeerWhitelisted;
    double dPingSeconds;
    double dPingWaitSeconds;  // age of the ping that is not answered yet, or 0
    double dMinPingSeconds;
    std::string strAddrLocal;  // how the peer sees us; empty until it said so
    CAddress peerAddr;
};

// Lives as long as there is a reference (CNodeRef); the connection manager holds one while the peer
// is connected. A function that gets a plain pointer uses it during that call only.
//
// The locks of a peer are taken after the node list's. Under cs_vSend only cs_hSocket and cs_stats
// are taken, and nothing is called; so a message may be sent while any other lock is held.
class CNode
{
public:
    CNode(NodeId id, ServiceFlags nLocalServices, int nMyStartingHeight, SOCKET hSocket,
          const CAddress& addr, const std::string& addrName = "", bool fInbound = false,
          bool fNetworkNode = false);
    ~CNode();
    CNode(const CNode&) = delete;
    CNode& operator=(const CNode&) = delete;

    CNode* AddRef();
    void Release();
    int GetRefCount() const { return nRefCount; }

    // For the socket thread. False when the peer must be disconnected.
    bool ReceiveMsgBytes(const char* pch, unsigned int nBytes, bool& complete);
    // For the socket thread: what the peer makes us keep, of its messages and of our answers.
    size_t GetWaitingBytes();
    // The oldest complete message, or nothing. Lets the socket thread read on when the queue is
    // back within the limit; fMore tells whether another message waits.
    std::optional<CNetMessage> TakeMessage(size_t nReceiveFloodSize, bool& fMore);

    // The version in which messages to the peer are written. It can be set once.
    void SetSendVersion(int nVersion);
    int GetSendVersion() const;

    // Queue for the next "inv" and "addr" message.
    void PushInventory(const CInv& inv);
    void PushAddress(const CAddress& addr);
    void PushBlockHash(const uint256& hash);
    void PushBlockHashFromINV(const uint256& hash);
    // The peer has it, so it is not told.
    void AddInventoryKnown(const CInv& inv);

    // The socket thread then removes the peer.
    void CloseSocketDisconnect();
    void copyStats(CNodeStats& stats) const;

    // A hash of the address's group and a secret of this process: no peer can predict it.
    static std::vector<unsigned char> CalculateKeyedNetGroup(const CAddress& address);

    const NodeId id;
    const CAddress addr;
    const std::string addrName;  // the name it was reached by, or "ip:port"
    const bool fInbound;
    const bool fNetworkNode;  // opened by our connection threads
    const std::vector<unsigned char> vchKeyedNetGroup;
    const ServiceFlags nLocalServices;  // ours, as told to this peer
    const int nMyStartingHeight;
    const uint64_t nLocalHostNonce;  // in our "version", to notice connections to ourselves

    // Fixed before the peer is published.
    ServiceFlags nServicesExpected = NODE_NONE;
    bool fWhitelisted = false;
    bool fFeeler = false;  // only tests the address

    std::atomic<bool> fDisconnect{false};             // only ever set
    std::atomic<bool> fSuccessfullyConnected{false};  // the handshake is complete
    std::atomic<bool> fOneShot{false};                // only asks for addresses, and has got none
    std::atomic<bool> fMasternode{
        false};  // holds one more reference; set under the node list's lock
    std::atomic<ServiceFlags> nServices{NODE_NONE};
    std::atomic<int> nVersion{0};
    std::atomic<int> nRecvVersion{INIT_PROTO_VERSION};
    std::atomic<int> nStartingHeight{-1};
    std::atomic<bool> fClient{false};     // does not serve full blocks
    std::atomic<int64_t> nTimeOffset{0};  // of its clock, in seconds
    std::atomic<int64_t> nTimeConnected;
    std::atomic<int64_t> nLastSend{0};
    std::atomic<int64_t> nLastRecv{0};
    std::atomic<int64_t> nLastBlockTime{0};  // when it last gave us a new block or transaction
    std::atomic<int64_t> nLastTXTime{0};
    std::atomic<uint64_t> nSendBytes{0};
    std::atomic<uint64_t> nRecvBytes{0};

    // The socket: for every use and for closing it.
    mutable std::mutex cs_hSocket;
    SOCKET hSocket;

    // Sending
    CCriticalSection cs_vSend;
    std::deque<CDataStream> vSendMsg;     // under cs_vSend, like the next two
    size_t nSendSize = 0;                 // of all messages in the queue
    size_t nSendOffset = 0;               // what of the first one is written
    std::atomic<bool> fPauseSend{false};  // the queue is full: give the peer no more work

    // Receiving
    std::list<CNetMessage> vRecvMsg;  // of the socket thread; only the last may be incomplete
    CCriticalSection cs_vProcessMsg;
    std::list<CNetMessage> vProcessMsg;  // complete ones; under cs_vProcessMsg, like the next two
    size_t nProcessQueueSize = 0;
    bool IsProcessQueueFull(size_t nReceiveFloodSize) const;
    std::atomic<bool> fPauseRecv{false};
    std::deque<CInv> vRecvGetData;            // asked for by the peer and not served yet
    std::atomic<size_t> nRequestsWaiting{0};  // their number, for other threads
    uint256 hashContinue;  // the block after which a long answer to "getblocks" goes on

    // What the peer lists copy and is neither atomic nor fixed.
    mutable std::mutex cs_stats;
    std::string strSubVer;  // as received: never to be shown or logged
    std::string cleanSubVer;
    CService addrLocal;  // our address as the peer sees it
    std::map<std::string, uint64_t> mapSendBytesPerMsgCmd;
    std::map<std::string, uint64_t> mapRecvBytesPerMsgCmd;

    // Which transactions the peer wants to hear of
    mutable CCriticalSection cs_filter;
    std::unique_ptr<CBloomFilter> pfilter;  // under cs_filter; never null
    std::atomic<bool> fRelayTxes{false};    // written under cs_filter

    // Inventory
    CCriticalSection cs_inventory;
    CRollingBloomFilter filterInventoryKnown;  // all under cs_inventory
    std::vector<CInv> vInventoryToSend;
    std::vector<uint256> vBlockHashesToAnnounce;
    std::vector<uint256> vBlockHashesFromINV;  // announced blocks whose headers are asked for later
    std::set<uint256> setKnown;                // alerts
    int64_t nNextInvSend = 0;

    // Addresses
    std::vector<CAddress> vAddrToSend;
    CRollingBloomFilter addrKnown;
    bool fGetAddr = false;  // asked, not answered yet
    int64_t nNextAddrSend = 0;
    int64_t nNextLocalAddrSend = 0;

    // Pings
    std::atomic<uint64_t> nPingNonceSent{0};  // 0: none is under way
    std::atomic<int64_t> nPingUsecStart{0};
    std::atomic<int64_t> nPingUsecTime{0};
    std::atomic<int64_t> nMinPingUsecTime{std::numeric_limits<int64_t>::max()};
    std::atomic<bool> fPingQueued{false};

    // Sporks and alerts that the peer sent with a signature that is none here. Those of another
    // release know another key and pass them on in good faith, so that costs a peer nothing; but
    // once there are so many, it is not listened to in these matters.
    static constexpr int MAX_FOREIGN_SIGNATURES = 100;
    int nForeignSignatures = 0;

    int nLinesAboutBroken = 0;  // in the log, about messages of the peer that cannot be handled

    // When the peer was given long lists of the services, by the command that asks for them.
    std::map<std::string, int64_t> mapListsGiven;

private:
    friend class CConnman;

    std::atomic<int> nRefCount{0};
    std::atomic<int> nSendVersion{0};  // 0: not set
    bool fInitialized = false;         // the handlers know the peer; see CConnman

    // Slots that the connection takes; under the node list's lock.
    CSemaphoreGrant grantOutbound;
    CSemaphoreGrant grantMasternodeOutbound;
};

struct CNodeReleaser {
    void operator()(CNode* node) const { node->Release(); }
};
// Keeps a peer alive, and tells nothing about the connection: it may be closed at any time.
using CNodeRef = std::unique_ptr<CNode, CNodeReleaser>;
inline CNodeRef MakeNodeRef(CNode* node)
{
    return CNodeRef(node ? node->AddRef() : nullptr);
}

// What message processing does for the connections.
//
// The calls for one peer never overlap, and no lock is held. InitializeNode comes first: for an
// outbound peer before others can see it, for an inbound one on the message thread.
class CNodeHandler
{
public:
    virtual ~CNodeHandler() = default;

    // Handles at most one message. True when the peer has more work waiting.
    virtual bool ProcessMessages(CNode* node, CConnman& connman, std::atomic<bool>& fInterrupt) = 0;
    // Sends what is due.
    virtual bool SendMessages(CNode* node, CConnman& connman, std::atomic<bool>& fInterrupt) = 0;
    virtual void InitializeNode(CNode* node, CConnman& connman) = 0;
    // The peer is about to be deleted. The flag, false at first, asks to note in the address
    // manager that the peer was connected until now.
    virtual void FinalizeNode(NodeId id, bool& fUpdateConnectionTime) = 0;
};

// The way to the handler of all peers. Without one nothing happens.
class CNodeSignals
{
public:
    bool ProcessMessages(CNode* node, CConnman& connman, std::atomic<bool>& fInterrupt) const
    {
        return handler && handler.load()->ProcessMessages(node, connman, fInterrupt);
    }
    bool SendMessages(CNode* node, CConnman& connman, std::atomic<bool>& fInterrupt) const
    {
        return !handler || handler.load()->SendMessages(node, connman, fInterrupt);
    }
    void InitializeNode(CNode* node, CConnman& connman) const
    {
        if (handler) handler.load()->InitializeNode(node, connman);
    }
    void FinalizeNode(NodeId id, bool& fUpdateConnectionTime) const
    {
        if (handler) handler.load()->FinalizeNode(id, fUpdateConnectionTime);
    }

    // Set before the connection manager starts, and outlives it.
    std::atomic<CNodeHandler*> handler{nullptr};
};

CNodeSignals& GetNodeSignals();
