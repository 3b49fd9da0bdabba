// All traffic between the sockets and the message queues, and the thread that serves the sockets.
#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <cassert>
#include <cerrno>
#include <cstring>

#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "crypto/hash.h"
#include "util/endian.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "util/time.h"
#include "util/ui_interface.h"

namespace
{
constexpr int POLL_TIMEOUT = 50;  // milliseconds
constexpr size_t READ_BUFFER_SIZE = 0x10000;

constexpr int64_t SECOND = 1000000;  // times are in microseconds
constexpr int64_t FIRST_MESSAGE_TIMEOUT = 60 * SECOND;
constexpr int64_t TIMEOUT_INTERVAL = 20 * 60 * SECOND;
constexpr int64_t OLD_PEER_TIMEOUT = 90 * 60 * SECOND;  // peers up to this version send no pings
constexpr int OLD_PEER_VERSION = 60000;
constexpr int64_t SEED_CALL_INTERVAL = 60 * SECOND;

// Whether a failed read or write says nothing about the connection and may be tried again.
bool IsPassingError(int error)
{
    return error == EWOULDBLOCK || error == EAGAIN || error == EMSGSIZE || error == EINTR ||
           error == EINPROGRESS;
}
}  // namespace

CDataStream CConnman::BeginMessage(const CNode* node, int nVersion, int flags,
                                   const std::string& sCommand) const
{
    CDataStream strm(SER_NETWORK, (nVersion != 0 ? nVersion : node->GetSendVersion()) | flags);
    strm << CMessageHeader(Params().MessageStart(), sCommand, 0);
    return strm;
}

void CConnman::EndMessage(CDataStream& strm) const
{
    assert(strm.size() >= CMessageHeader::HEADER_SIZE);
    const char* payload = strm.begin() + CMessageHeader::HEADER_SIZE;
    WriteLE(strm.begin() + CMessageHeader::MESSAGE_SIZE_OFFSET,
            static_cast<uint32_t>(strm.end() - payload));
    const uint256 hash = Hash(payload, static_cast<const char*>(strm.end()));
    memcpy(strm.begin() + CMessageHeader::CHECKSUM_OFFSET, hash.begin(), 4);
}

void CConnman::PushMessage(CNode* node, CDataStream&& strm, const std::string& sCommand)
{
    const size_t nSize = strm.size();
    LogPrintCategory("net", "sending %s (%d bytes) peer=%d\n", SanitizeString(sCommand),
                     nSize - CMessageHeader::HEADER_SIZE, node->id);

    size_t nWritten = 0;
    {
        LOCK(node->cs_vSend);
        {
            std::lock_guard lock(node->cs_hSocket);
            if (node->hSocket == INVALID_SOCKET) return;
        }
        {
            std::lock_guard lock(node->cs_stats);
            node->mapSendBytesPerMsgCmd[sCommand] += nSize;
        }
        const bool fWasEmpty = node->vSendMsg.empty();
        node->vSendMsg.push_back(std::move(strm));
        node->nSendSize += nSize;
        if (node->nSendSize > nSendBufferMaxSize) node->fPauseSend = true;
        // Most messages leave at once, without waiting for the socket thread.
        if (fWasEmpty) nWritten = SocketSendData(*node);
    }
    if (nWritten > 0) RecordBytesSent(nWritten);
}

size_t CConnman::SocketSendData(CNode& node)
{
    size_t nTotal = 0;
    while (!node.vSendMsg.empty()) {
        const CDataStream& msg = node.vSendMsg.front();
        assert(node.nSendOffset < msg.size());
        ssize_t nWritten;
        int error;
        {
            std::lock_guard lock(node.cs_hSocket);
            if (node.hSocket == INVALID_SOCKET) break;
            nWritten = send(node.hSocket, msg.data() + node.nSendOffset,
                            msg.size() - node.nSendOffset, MSG_NOSIGNAL | MSG_DONTWAIT);
            error = errno;
        }
        if (nWritten <= 0) {
            if (nWritten < 0 && !IsPassingError(error)) {
                LogPrintMessage("socket send error %s\n", NetworkErrorString(error));
                node.fDisconnect = true;
            }
            break;
        }
        node.nLastSend = GetSteadyMicros();
        node.nSendBytes += nWritten;
        node.nSendOffset += nWritten;
        nTotal += nWritten;
        if (node.nSendOffset < msg.size()) break;
        node.nSendOffset = 0;
        node.nSendSize -= msg.size();
        node.fPauseSend = node.nSendSize > nSendBufferMaxSize;
        node.vSendMsg.pop_front();
    }
    return nTotal;
}

void CConnman::ThreadSocketHandler()
{
    size_t nConnections = 0;
    std::vector<pollfd> descriptors;
    while (!interruptNet) {
        DisconnectNodes();
        NotifyNumConnections(nConnections);

        descriptors.clear();
        for (const ListenSocket& listening : vhListenSocket) {
            descriptors.push_back({listening.socket, POLLIN, 0});
        }
        const std::vector<CNodeRef> nodes = CopyNodeVector();
        for (const CNodeRef& node : nodes) {
            // A peer that does not read what we send is not read from either.
            TRY_LOCK(node->cs_vSend, lockSend);
            const short events = lockSend && !node->vSendMsg.empty() ? POLLOUT
                                 : node->fPauseRecv                  ? 0
                                                                     : POLLIN;
            std::lock_guard lock(node->cs_hSocket);
            descriptors.push_back({node->hSocket, events, 0});
        }

        const int nReady = poll(descriptors.data(), descriptors.size(), POLL_TIMEOUT);
        if (interruptNet) return;
        if (nReady < 0) {
            if (errno == EINTR) continue;
            LogPrintMessage("socket select error %s\n", NetworkErrorString(errno));
            if (!interruptNet.sleep_for(std::chrono::milliseconds(POLL_TIMEOUT))) return;
            continue;
        }

        auto descriptor = descriptors.cbegin();
        for (const ListenSocket& listening : vhListenSocket) {
            if (descriptor++->revents & POLLIN) AcceptConnection(listening);
        }
        const int64_t now = GetSteadyMicros();
        for (const CNodeRef& node : nodes) {
            if (interruptNet) return;
            const short ready = descriptor++->revents;
            if (ready & (POLLIN | POLLERR | POLLHUP)) ReceiveFrom(*node);
            if (ready & POLLOUT) SendTo(*node);
            InactivityCheck(*node, now);
        }
        LimitWaitingBytes(nodes);
    }
}

void CConnman::DisconnectNodes()
{
    LOCK(cs_vNodes);
    const bool fAlone = std::ranges::none_of(vNodes, [](const CNode* node) {
        return !node->fInbound && !node->fMasternode && !node->fOneShot && !node->fDisconnect;
    });
    std::erase_if(vNodes, [&](CNode* node) {
        if (!node->fDisconnect) return false;
        // Nobody else may be known. One that is full hangs up at once, and needs a rest.
        if (fAlone && node->fOneShot) {
            const int64_t nConnected = GetSteadyMicros() - node->nTimeConnected;
            AddOneShot(node->addrName, (SEED_CALL_INTERVAL - nConnected) / SECOND);
        }
        LogPrintMessage(
            "ThreadSocketHandler -- removing node: peer=%d addr=%s nRefCount=%d "
            "fNetworkNode=%d fInbound=%d fMasternode=%d\n",
            node->id, node->addr.ToString(), node->GetRefCount(), node->fNetworkNode,
            node->fInbound, node->fMasternode);
        node->grantOutbound.Release();
        node->grantMasternodeOutbound.Release();
        node->CloseSocketDisconnect();
        // Deletion may have to wait; the memory of messages that will not be handled must not.
        node->vRecvMsg.clear();
        {
            LOCK(node->cs_vProcessMsg);
            node->vProcessMsg.clear();
            node->nProcessQueueSize = 0;
        }
        vNodesDisconnected.push_back(node);
        if (node->fMasternode) node->Release();
        node->Release();
        return true;
    });
}

void CConnman::NotifyNumConnections(size_t& nPrevious)
{
    const size_t nConnections = GetNodeCount(CONNECTIONS_ALL);
    if (nConnections == nPrevious) return;
    nPrevious = nConnections;
    if (clientInterface) clientInterface->NotifyNumConnectionsChanged(nConnections);
}

void CConnman::ReceiveFrom(CNode& node)
{
    char buffer[READ_BUFFER_SIZE];
    ssize_t nRead;
    int error;
    {
        std::lock_guard lock(node.cs_hSocket);
        if (node.hSocket == INVALID_SOCKET) return;
        nRead = recv(node.hSocket, buffer, sizeof(buffer), MSG_DONTWAIT);
        error = errno;
    }
    if (nRead <= 0) {
        if (nRead < 0 && IsPassingError(error)) return;
        if (!node.fDisconnect) {
            if (nRead == 0) {
                LogPrintCategory("net", "socket closed\n");
            } else {
                LogPrintMessage("socket recv error %s\n", NetworkErrorString(error));
            }
        }
        node.CloseSocketDisconnect();
        return;
    }

    bool fComplete = false;
    if (!node.ReceiveMsgBytes(buffer, nRead, fComplete)) node.CloseSocketDisconnect();
    RecordBytesRecv(nRead);
    if (!fComplete) return;

    size_t nSize = 0;
    auto incomplete = node.vRecvMsg.begin();
    for (; incomplete != node.vRecvMsg.end() && incomplete->complete(); ++incomplete) {
        nSize += incomplete->TotalSize();
    }
    {
        LOCK(node.cs_vProcessMsg);
        node.vProcessMsg.splice(node.vProcessMsg.end(), node.vRecvMsg, node.vRecvMsg.begin(),
                                incomplete);
        node.nProcessQueueSize += nSize;
        node.fPauseRecv = node.IsProcessQueueFull(nReceiveFloodSize);
    }
    WakeMessageHandler();
}

void CConnman::SendTo(CNode& node)
{
    const bool fWasPaused = node.fPauseSend;
    size_t nWritten = 0;
    {
        TRY_LOCK(node.cs_vSend, lock);
        if (lock) nWritten = SocketSendData(node);
    }
    if (nWritten > 0) RecordBytesSent(nWritten);
    // The peer may have more to ask for than fitted into the queue.
    if (fWasPaused && !node.fPauseSend) WakeMessageHandler();
}

void CConnman::InactivityCheck(CNode& node, int64_t now)
{
    if (node.fDisconnect || now - node.nTimeConnected <= FIRST_MESSAGE_TIMEOUT) return;

    const int64_t nSinceSend = now - node.nLastSend;
    const int64_t nSinceRecv = now - node.nLastRecv;
    // The answer comes after the blocks that were asked for before, which may take long.
    const int64_t nPingTime = now - std::max<int64_t>(node.nPingUsecStart, node.nLastBlockTime);
    if (node.nLastRecv == 0 || node.nLastSend == 0) {
        LogPrintCategory("net", "socket no message in first 60 seconds, %d %d from %d\n",
                         node.nLastRecv != 0, node.nLastSend != 0, node.id);
    } else if (nSinceSend > TIMEOUT_INTERVAL) {
        LogPrintMessage("socket sending timeout: %is\n", nSinceSend / SECOND);
    } else if (nSinceRecv >
               (node.nVersion > OLD_PEER_VERSION ? TIMEOUT_INTERVAL : OLD_PEER_TIMEOUT)) {
        LogPrintMessage("socket receive timeout: %is\n", nSinceRecv / SECOND);
    } else if (node.nPingNonceSent != 0 && nPingTime > TIMEOUT_INTERVAL) {
        LogPrintMessage("ping timeout: %fs\n", nPingTime / 1e6);
    } else if (!node.fSuccessfullyConnected && now - node.nTimeConnected > TIMEOUT_INTERVAL) {
        // It is asked for nothing and gets no pings, so a byte now and then would keep its place.
        LogPrintMessage("handshake timeout: %is\n", (now - node.nTimeConnected) / SECOND);
    } else {
        return;
    }
    node.fDisconnect = true;
}

// Many inbound peers may each stay within the limits of one. Those that take the most memory go.
void CConnman::LimitWaitingBytes(const std::vector<CNodeRef>& nodes)
{
    size_t nTotal = 0;
    std::vector<std::pair<size_t, CNode*>> strangers;
    for (const CNodeRef& node : nodes) {
        if (node->fDisconnect) continue;
        const size_t nWaiting = node->GetWaitingBytes();
        nTotal += nWaiting;
        if (node->fInbound && !node->fWhitelisted) strangers.emplace_back(nWaiting, node.get());
    }
    if (nTotal <= nMaxWaitingBytes) return;
    std::ranges::sort(strangers, std::greater());
    for (const auto& [nWaiting, node] : strangers) {
        LogPrintMessage("too many bytes waiting, %u of them for peer=%d, disconnecting\n", nWaiting,
                        node->id);
        node->CloseSocketDisconnect();
        nTotal -= nWaiting;
        if (nTotal <= nMaxWaitingBytes) return;
    }
}
