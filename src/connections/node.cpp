#include "connections/node.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cstring>

#include "consensus/chainparams.h"
#include "crypto/sha256.h"
#include "util/log.h"
#include "util/random.h"
#include "util/time.h"

namespace
{
constexpr size_t MAX_INVENTORY_BEFORE_VERACK = 1000;
constexpr uint32_t MAX_ANNOUNCED_SIZE = 0x2000000;
constexpr uint32_t RECEIVE_BUFFER_STEP = 256 * 1024;
constexpr size_t MAX_DELAYED_BLOCK_HASHES = 8;  // the headers of the newest bring the others

uint64_t RandomNonce()
{
    uint64_t nonce;
    GetRandBytes(reinterpret_cast<unsigned char*>(&nonce), sizeof(nonce));
    return nonce;
}
}  // namespace

int CNetMessage::readHeader(const char* pch, unsigned int nBytes)
{
    const unsigned int copied = std::min<unsigned int>(sizeof(hdrbuf) - nHdrPos, nBytes);
    memcpy(hdrbuf + nHdrPos, pch, copied);
    nHdrPos += copied;
    if (nHdrPos < sizeof(hdrbuf)) return copied;

    CDataStream(hdrbuf, hdrbuf + sizeof(hdrbuf), SER_NETWORK, INIT_PROTO_VERSION) >> hdr;
    if (hdr.nMessageSize > MAX_ANNOUNCED_SIZE) return -1;
    in_data = true;
    return copied;
}

int CNetMessage::readData(const char* pch, unsigned int nBytes)
{
    const uint32_t copied = std::min(hdr.nMessageSize - nDataPos, nBytes);
    // Memory follows what was really sent, not what the header promises.
    if (vRecv.size() < nDataPos + copied) {
        const uint32_t size = std::min(hdr.nMessageSize, nDataPos + copied + RECEIVE_BUFFER_STEP);
        // And no more at first; what is reserved later takes no memory before it is used.
        vRecv.reserve(nDataPos == 0 ? size : hdr.nMessageSize);
        vRecv.resize(size);
    }
    memcpy(vRecv.data() + nDataPos, pch, copied);
    nDataPos += copied;
    return copied;
}

CNode::CNode(NodeId id, ServiceFlags nLocalServices, int nMyStartingHeight, SOCKET hSocket,
             const CAddress& addr, const std::string& addrName, bool fInbound, bool fNetworkNode)
    : id(id),
      addr(addr),
      addrName(addrName.empty() ? addr.ToStringIPPort() : addrName),
      fInbound(fInbound),
      fNetworkNode(fNetworkNode),
      vchKeyedNetGroup(CalculateKeyedNetGroup(addr)),
      nLocalServices(nLocalServices),
      nMyStartingHeight(nMyStartingHeight),
      nLocalHostNonce(RandomNonce()),
      nTimeConnected(GetSteadyMicros()),
      hSocket(hSocket),
      pfilter(std::make_unique<CBloomFilter>()),
      filterInventoryKnown(50000, 0.000001),
      addrKnown(5000, 0.001)
{
    for (const std::string& command : getAllNetMessageTypes()) mapRecvBytesPerMsgCmd[command] = 0;
    mapRecvBytesPerMsgCmd[NET_MESSAGE_COMMAND_OTHER] = 0;
    if (fInbound || fNetworkNode) AddRef();

    if (fLogIPs) {
        LogPrintCategory("net", "Added connection to %s peer=%d\n", this->addrName, id);
    } else {
        LogPrintCategory("net", "Added connection peer=%d\n", id);
    }
}

CNode::~CNode()
{
    if (hSocket != INVALID_SOCKET) CloseSocket(hSocket);
}

CNode* CNode::AddRef()
{
    ++nRefCount;
    return this;
}

void CNode::Release()
{
    // Without the last reference the peer may be deleted at once: touch nothing after this.
    const int nLeft = --nRefCount;
    assert(nLeft >= 0);
}

bool CNode::ReceiveMsgBytes(const char* pch, unsigned int nBytes, bool& complete)
{
    complete = false;
    const int64_t now = GetSteadyMicros();
    nLastRecv = now;
    nRecvBytes += nBytes;
    while (nBytes > 0) {
        if (vRecvMsg.empty() || vRecvMsg.back().complete()) {
            vRecvMsg.emplace_back(Params().MessageStart(), SER_NETWORK, INIT_PROTO_VERSION);
        }
        CNetMessage& msg = vRecvMsg.back();
        const int taken = msg.in_data ? msg.readData(pch, nBytes) : msg.readHeader(pch, nBytes);
        if (taken < 0) return false;
        if (msg.in_data && msg.hdr.nMessageSize > MAX_PROTOCOL_MESSAGE_LENGTH) {
            LogPrintCategory("net", "Oversized message from peer=%i, disconnecting\n", id);
            return false;
        }
        pch += taken;
        nBytes -= taken;
        if (!msg.complete()) continue;

        std::lock_guard lock(cs_stats);
        auto counter = mapRecvBytesPerMsgCmd.find(msg.hdr.GetCommand());
        if (counter == mapRecvBytesPerMsgCmd.end()) {
            counter = mapRecvBytesPerMsgCmd.find(NET_MESSAGE_COMMAND_OTHER);
        }
        counter->second += msg.TotalSize();
        msg.nTime = now;
        complete = true;
    }
    return true;
}

size_t CNode::GetWaitingBytes()
{
    constexpr size_t MESSAGE_OVERHEAD = 256;
    size_t nBytes = nRequestsWaiting * sizeof(CInv);
    if (!vRecvMsg.empty()) nBytes += vRecvMsg.back().vRecv.size();
    {
        LOCK(cs_vProcessMsg);
        nBytes += nProcessQueueSize + vProcessMsg.size() * MESSAGE_OVERHEAD;
    }
    LOCK(cs_vSend);
    return nBytes + nSendSize;
}

std::optional<CNetMessage> CNode::TakeMessage(size_t nReceiveFloodSize, bool& fMore)
{
    LOCK(cs_vProcessMsg);
    fMore = vProcessMsg.size() > 1;
    if (vProcessMsg.empty()) return std::nullopt;
    std::optional<CNetMessage> msg(std::move(vProcessMsg.front()));
    vProcessMsg.pop_front();
    nProcessQueueSize -= msg->TotalSize();
    fPauseRecv = IsProcessQueueFull(nReceiveFloodSize);
    return msg;
}

bool CNode::IsProcessQueueFull(size_t nReceiveFloodSize) const
{
    // The smallest messages take ten times as much memory as they have bytes.
    constexpr size_t MAX_WAITING_MESSAGES = 10000;
    return nProcessQueueSize > nReceiveFloodSize || vProcessMsg.size() > MAX_WAITING_MESSAGES;
}

void CNode::SetSendVersion(int nVersion)
{
    int unset = 0;
    if (!nSendVersion.compare_exchange_strong(unset, nVersion)) {
        LogPrintError("Send version already set for node: %i. Refusing to change from %i to %i", id,
                      unset, nVersion);
    }
}

int CNode::GetSendVersion() const
{
    const int nVersion = nSendVersion;
    if (nVersion != 0) return nVersion;
    LogPrintError("Requesting unset send version for node: %i. Using %i", id, INIT_PROTO_VERSION);
    return INIT_PROTO_VERSION;
}

void CNode::PushInventory(const CInv& inv)
{
    LOCK(cs_inventory);
    // Nothing is announced before the peer's "verack", which it may never send.
    if (!fSuccessfullyConnected && vInventoryToSend.size() >= MAX_INVENTORY_BEFORE_VERACK) return;
    if (inv.type == MSG_TX && filterInventoryKnown.contains(inv.hash)) {
        LogPrintCategory("net", "PushInventory --  filtered inv: %s peer=%d\n", inv.ToString(), id);
        return;
    }
    LogPrintCategory("net", "PushInventory --  inv: %s peer=%d\n", inv.ToString(), id);
    vInventoryToSend.push_back(inv);
}

void CNode::PushAddress(const CAddress& addr)
{
    if (!addr.IsValid() || addrKnown.contains(addr.GetKey())) return;
    if (vAddrToSend.size() >= MAX_ADDR_TO_SEND) {
        vAddrToSend[insecure_rand() % vAddrToSend.size()] = addr;
    } else {
        vAddrToSend.push_back(addr);
    }
}

void CNode::PushBlockHash(const uint256& hash)
{
    LOCK(cs_inventory);
    vBlockHashesToAnnounce.push_back(hash);
}

void CNode::PushBlockHashFromINV(const uint256& hash)
{
    LOCK(cs_inventory);
    if (std::ranges::count(vBlockHashesFromINV, hash) != 0) return;
    if (vBlockHashesFromINV.size() == MAX_DELAYED_BLOCK_HASHES) {
        vBlockHashesFromINV.erase(vBlockHashesFromINV.begin());
    }
    vBlockHashesFromINV.push_back(hash);
}

void CNode::AddInventoryKnown(const CInv& inv)
{
    LOCK(cs_inventory);
    filterInventoryKnown.insert(inv.hash);
}

void CNode::CloseSocketDisconnect()
{
    fDisconnect = true;
    std::lock_guard lock(cs_hSocket);
    if (hSocket == INVALID_SOCKET) return;
    LogPrintCategory("net", "disconnecting peer=%d\n", id);
    CloseSocket(hSocket);
}

void CNode::copyStats(CNodeStats& stats) const
{
    const int64_t now = GetSteadyMicros();
    const auto toDate = [nOffset = GetTimeMicros() - now](int64_t micros) {
        return micros == 0 ? 0 : (micros + nOffset) / 1000000;
    };
    const int64_t nPingStart = nPingUsecStart;
    stats.nPeerId = id;
    stats.nPeerServices = nServices;
    stats.fPeerRelaysTxes = fRelayTxes;
    stats.nLastSendTime = toDate(nLastSend);
    stats.nLastRecvTime = toDate(nLastRecv);
    stats.nConnTime = toDate(nTimeConnected);
    stats.nPeerTimeOffset = nTimeOffset;
    stats.strAddrName = addrName;
    stats.nPeerVersion = nVersion;
    stats.fInbound = fInbound;
    stats.nPeerStartHeight = nStartingHeight;
    stats.nBytesSent = nSendBytes;
    stats.nBytesRecv = nRecvBytes;
    stats.fPeerWhitelisted = fWhitelisted;
    stats.dPingSeconds = nPingUsecTime / 1e6;
    stats.dPingWaitSeconds = nPingNonceSent != 0 && nPingStart != 0 ? (now - nPingStart) / 1e6 : 0;
    stats.dMinPingSeconds = nMinPingUsecTime / 1e6;
    stats.peerAddr = addr;

    std::lock_guard lock(cs_stats);
    stats.strCleanSubVer = cleanSubVer;
    stats.mapBytesSentPerMsg = mapSendBytesPerMsgCmd;
    stats.mapBytesRecvPerMsg = mapRecvBytesPerMsgCmd;
    stats.strAddrLocal = addrLocal.IsValid() ? addrLocal.ToString() : "";
}

std::vector<unsigned char> CNode::CalculateKeyedNetGroup(const CAddress& address)
{
    static const auto vchSecretKey = [] {
        std::array<unsigned char, 32> key;
        GetRandBytes(key.data(), key.size());
        return key;
    }();
    const std::vector<unsigned char> group = address.GetGroup();
    std::vector<unsigned char> hash(CSHA256::OUTPUT_SIZE);
    CSHA256()
        .Write(group.data(), group.size())
        .Write(vchSecretKey.data(), vchSecretKey.size())
        .Finalize(hash.data());
    return hash;
}

CNodeSignals& GetNodeSignals()
{
    static CNodeSignals signals;
    return signals;
}
