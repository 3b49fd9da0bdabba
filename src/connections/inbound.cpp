// The connections that others open.
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <cerrno>

#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/eviction.h"
#include "connections/local.h"
#include "connections/role.h"
#include "util/log.h"
#include "util/paths.h"
#include "util/translation.h"

namespace
{
constexpr int BACKLOG = 128;
// Of those that are spared for the node itself.
constexpr int FILES_FOR_REPLACED = 8;

void SetOption(SOCKET s, int level, int option)
{
    const int on = 1;
    setsockopt(s, level, option, &on, sizeof(on));
}

// Outside commands may outlive this node: they would keep the port taken and connections open.
void KeepFromCommands(SOCKET s)
{
    fcntl(s, F_SETFD, FD_CLOEXEC);
}
}  // namespace

bool CConnman::BindListenPort(const CService& addrBind, std::string& strError, bool fWhitelisted)
{
    strError.clear();
    SOCKET s = INVALID_SOCKET;
    const auto fail = [&](const std::string& error) {
        if (s != INVALID_SOCKET) CloseSocket(s);
        strError = error;
        LogPrintMessage("%s\n", strError);
        return false;
    };

    sockaddr_storage address;
    socklen_t length = sizeof(address);
    auto* bindTo = reinterpret_cast<sockaddr*>(&address);
    if (!addrBind.GetSockAddr(bindTo, &length)) {
        return fail(tinyformat::format("Error: Bind address family for %s not supported",
                                       addrBind.ToString()));
    }
    s = socket(bindTo->sa_family, SOCK_STREAM, IPPROTO_TCP);
    if (s == INVALID_SOCKET) {
        return fail(
            tinyformat::format("Error: Couldn't open socket for incoming connections (socket "
                               "returned error %s)",
                               NetworkErrorString(errno)));
    }
    KeepFromCommands(s);
#ifdef SO_NOSIGPIPE
    SetOption(s, SOL_SOCKET, SO_NOSIGPIPE);
#endif
    SetOption(s, SOL_SOCKET, SO_REUSEADDR);
    SetOption(s, IPPROTO_TCP, TCP_NODELAY);
    if (!SetSocketNonBlocking(s, true)) {
        return fail(tinyformat::format(
            "BindListenPort: Setting listening socket to non-blocking failed, error %s\n",
            NetworkErrorString(errno)));
    }
    // IPv4 has a socket of its own.
    if (addrBind.IsIPv6()) SetOption(s, IPPROTO_IPV6, IPV6_V6ONLY);

    if (bind(s, bindTo, length) != 0) {
        const int error = errno;
        if (error == EADDRINUSE) {
            return fail(tinyformat::format(_("Unable to bind to %s on this computer. Kova Core is "
                                             "probably already running."),
                                           addrBind.ToString()));
        }
        return fail(
            tinyformat::format(_("Unable to bind to %s on this computer (bind returned error %s)"),
                               addrBind.ToString(), NetworkErrorString(error)));
    }
    LogPrintMessage("Bound to %s\n", addrBind.ToString());
    if (listen(s, BACKLOG) != 0) {
        return fail(tinyformat::format(
            _("Error: Listening for incoming connections failed (listen returned error %s)"),
            NetworkErrorString(errno)));
    }
    vhListenSocket.push_back({s, fWhitelisted});
    if (addrBind.IsRoutable() && fDiscover && !fWhitelisted) AddLocal(addrBind, LOCAL_BIND);
    return true;
}

void CConnman::AcceptConnection(const ListenSocket& listenSocket)
{
    sockaddr_storage from;
    socklen_t length = sizeof(from);
    SOCKET s = accept(listenSocket.socket, reinterpret_cast<sockaddr*>(&from), &length);
    if (s == INVALID_SOCKET) {
        const int error = errno;
        if (error != EWOULDBLOCK && error != EAGAIN) {
            LogPrintMessage("socket error accept failed: %s\n", NetworkErrorString(error));
            // The connection still waits: without a free descriptor we would be back at once.
            interruptNet.sleep_for(std::chrono::milliseconds(50));
        }
        return;
    }
    KeepFromCommands(s);
    CAddress addr;
    if (!addr.SetSockAddr(reinterpret_cast<sockaddr*>(&from))) {
        LogPrintMessage("Warning: Unknown socket family\n");
    }

    if (!fNetworkActive) {
        LogPrintMessage("connection from %s dropped: not accepting new connections\n",
                        addr.ToString());
        CloseSocket(s);
        return;
    }
    SetOption(s, IPPROTO_TCP, TCP_NODELAY);
    const bool fWhitelisted = listenSocket.whitelisted || IsWhitelistedRange(addr);
    if (!fWhitelisted && IsBanned(addr)) {
        LogPrintMessage("connection from %s dropped (banned)\n", addr.ToString());
        CloseSocket(s);
        return;
    }
    const int nMaxInbound = nMaxConnections - nMaxOutbound - nMaxFeeler;
    const bool full =
        static_cast<int>(GetNodeCount(CONNECTIONS_IN)) >= nMaxInbound || FilesRunShort();
    // Whoever is evicted leaves a moment later, and an RPC client may take the file. The new peer
    // must not take one of the node's for it.
    if ((full && !AttemptToEvictConnection()) || FilesRunShort(-FILES_FOR_REPLACED)) {
        LogPrintCategory("net",
                         "failed to find an eviction candidate - connection dropped (full)\n");
        CloseSocket(s);
        return;
    }
    // Without a peer to learn from it would wait for others that wait likewise.
    if (fMasterNode && !IsFullySynced() && GetNodeCount(CONNECTIONS_OUT) > 0) {
        LogPrintMessage(
            "AcceptConnection -- masternode is not synced yet, skipping inbound "
            "connection attempt\n");
        CloseSocket(s);
        return;
    }

    auto* node = new CNode(nLastNodeId++, nLocalServices, nBestHeight, s, addr, "", true);
    node->fWhitelisted = fWhitelisted;
    LogPrintCategory("net", "connection from %s accepted\n", addr.ToString());
    PublishNode(node);
}

bool CConnman::AttemptToEvictConnection()
{
    LOCK(cs_vNodes);
    std::vector<NodeEvictionCandidate> candidates;
    for (CNode* node : vNodes) {
        if (!node->fInbound || node->fWhitelisted || node->fDisconnect) continue;
        LOCK(node->cs_filter);
        candidates.push_back({
            .id = node->id,
            .nTimeConnected = node->nTimeConnected,
            .nMinPingUsecTime = node->nMinPingUsecTime,
            .nLastBlockTime = node->nLastBlockTime,
            .nLastTXTime = node->nLastTXTime,
            .fNetworkNode = node->fNetworkNode,
            .fRelayTxes = node->fRelayTxes,
            .fBloomFilter = node->pfilter != nullptr,
            .vchNetGroup = node->addr.GetGroup(),
            .vchKeyedNetGroup = node->vchKeyedNetGroup,
        });
    }
    const std::optional<NodeId> evicted = SelectNodeToEvict(std::move(candidates));
    return evicted && DisconnectNode(*evicted);
}
