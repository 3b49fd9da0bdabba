// Outgoing connections and the proxies that they take.
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <array>
#include <cassert>
#include <cerrno>

#include "net/netbase.h"
#include "util/log.h"
#include "util/random.h"
#include "util/sync.h"
#include "util/time.h"

namespace
{
constexpr int64_t SOCKS5_RECV_TIMEOUT = 20000;  // milliseconds
// After another address or a VPN, dead connections would take every place for a quarter of an hour.
// Peers that read nothing for this long lose theirs, too.
constexpr unsigned UNANSWERED_TIMEOUT = 120000;  // milliseconds

CCriticalSection cs_proxyInfos;
std::array<proxyType, NET_MAX> proxyInfo;
proxyType nameProxy;

std::atomic<bool> interruptSocks5Recv{false};

struct ProxyCredentials {
    std::string username;
    std::string password;
};

bool MustWait(int error)
{
    return error == EAGAIN || error == EWOULDBLOCK || error == EINPROGRESS || error == EINVAL;
}

// Positive when the socket is ready for the events or broken, 0 when it was not in time, negative
// for an error.
int WaitForSocket(SOCKET s, short events, int64_t milliseconds)
{
    const int64_t end = GetSteadyMillis() + milliseconds;
    pollfd descriptor{s, events, 0};
    int result;
    do {
        result =
            poll(&descriptor, 1, static_cast<int>(std::max<int64_t>(0, end - GetSteadyMillis())));
    } while (result < 0 && errno == EINTR);
    return result;
}

// Reads exactly that many bytes. False when the peer closes, time runs out or shutdown interrupts.
bool InterruptibleRecv(void* buffer, size_t length, SOCKET s)
{
    auto* next = static_cast<char*>(buffer);
    const int64_t end = GetSteadyMillis() + SOCKS5_RECV_TIMEOUT;
    int64_t left = SOCKS5_RECV_TIMEOUT;
    while (length > 0 && left > 0) {
        const ssize_t received = recv(s, next, length, 0);
        if (received > 0) {
            next += received;
            length -= received;
        } else if (received == 0 || !MustWait(errno) ||
                   WaitForSocket(s, POLLIN, std::min<int64_t>(left, 1000)) < 0) {
            return false;
        }
        if (interruptSocks5Recv) return false;
        left = end - GetSteadyMillis();
    }
    return length == 0;
}

bool SendAll(SOCKET s, const std::string& bytes)
{
    return send(s, bytes.data(), bytes.size(), MSG_NOSIGNAL) == static_cast<ssize_t>(bytes.size());
}

const char* Socks5ErrorText(unsigned char reply)
{
    switch (reply) {
        case 1:
            return "Proxy error: general failure";
        case 2:
            return "Proxy error: connection not allowed";
        case 3:
            return "Proxy error: network unreachable";
        case 4:
            return "Proxy error: host unreachable";
        case 5:
            return "Proxy error: connection refused";
        case 6:
            return "Proxy error: TTL expired";
        case 7:
            return "Proxy error: protocol error";
        case 8:
            return "Proxy error: address type not supported";
        default:
            return "Proxy error: unknown";
    }
}

std::string WithLength(const std::string& text)
{
    return static_cast<char>(text.size()) + text;
}

// Makes the proxy at the other end of the socket connect to the destination (RFC 1928 and 1929).
// The destination always goes as a name. Returns what went wrong, nothing on success.
std::string Socks5(const std::string& dest, uint16_t port, const ProxyCredentials* credentials,
                   SOCKET s)
{
    constexpr char VERSION = 5, NO_AUTHENTICATION = 0, PASSWORD = 2;
    constexpr char CONNECT = 1, IPV4 = 1, DOMAIN_NAME = 3, IPV6 = 4;
    constexpr size_t LONGEST = 255;

    if (dest.size() > LONGEST) return "Hostname too long";
    const std::string greeting = credentials ? std::string{VERSION, 2, NO_AUTHENTICATION, PASSWORD}
                                             : std::string{VERSION, 1, NO_AUTHENTICATION};
    if (!SendAll(s, greeting)) return "Error sending to proxy";
    char method[2];
    if (!InterruptibleRecv(method, 2, s)) return "Error reading proxy response";
    if (method[0] != VERSION) return "Proxy failed to initialize";

    if (method[1] == PASSWORD && credentials) {
        if (credentials->username.size() > LONGEST || credentials->password.size() > LONGEST) {
            return "Proxy username or password too long";
        }
        if (!SendAll(
                s, '\1' + WithLength(credentials->username) + WithLength(credentials->password))) {
            return "Error sending authentication to proxy";
        }
        LogPrintCategory("proxy", "SOCKS5 sending proxy authentication %s\n",
                         credentials->username);
        char answer[2];
        if (!InterruptibleRecv(answer, 2, s)) return "Error reading proxy authentication response";
        if (answer[0] != 1 || answer[1] != 0) return "Proxy authentication unsuccessful";
    } else if (method[1] != NO_AUTHENTICATION) {
        return tinyformat::format("Proxy requested wrong authentication method %02x",
                                  static_cast<unsigned char>(method[1]));
    }

    const std::string portBytes{static_cast<char>(port >> 8), static_cast<char>(port & 0xFF)};
    const std::string request{VERSION, CONNECT, 0, DOMAIN_NAME};
    if (!SendAll(s, request + WithLength(dest) + portBytes)) return "Error sending to proxy";
    char reply[4];
    if (!InterruptibleRecv(reply, 4, s)) return "Error reading proxy response";
    if (reply[0] != VERSION) return "Proxy failed to accept request";
    if (reply[1] != 0) return Socks5ErrorText(reply[1]);
    if (reply[2] != 0) return "Error: malformed proxy response";

    // The address from which the proxy connects is of no use to us.
    unsigned char length;
    switch (reply[3]) {
        case IPV4:
            length = 4;
            break;
        case IPV6:
            length = 16;
            break;
        case DOMAIN_NAME:
            if (!InterruptibleRecv(&length, 1, s)) return "Error reading from proxy";
            break;
        default:
            return "Error: malformed proxy response";
    }
    char bound[LONGEST + 2];
    if (!InterruptibleRecv(bound, length + 2, s)) return "Error reading from proxy";
    return "";
}

// Waits for a connection that was begun. Logs why it failed.
bool FinishConnecting(const CService& addr, SOCKET s, int nTimeout)
{
    const int ready = WaitForSocket(s, POLLOUT, nTimeout);
    if (ready == 0) {
        LogPrintCategory("net", "connection to %s timeout\n", addr.ToString());
        return false;
    }
    if (ready < 0) {
        LogPrintMessage("select() for %s failed: %s\n", addr.ToString(), NetworkErrorString(errno));
        return false;
    }
    int error;
    socklen_t size = sizeof(error);
    if (getsockopt(s, SOL_SOCKET, SO_ERROR, &error, &size) != 0) {
        LogPrintMessage("getsockopt() for %s failed: %s\n", addr.ToString(),
                        NetworkErrorString(errno));
        return false;
    }
    if (error != 0) {
        LogPrintMessage("connect() to %s failed after select(): %s\n", addr.ToString(),
                        NetworkErrorString(error));
        return false;
    }
    return true;
}

bool ConnectSocketDirectly(const CService& addr, SOCKET& out, int nTimeout)
{
    out = INVALID_SOCKET;
    sockaddr_storage storage;
    auto* address = reinterpret_cast<sockaddr*>(&storage);
    socklen_t length = sizeof(storage);
    if (!addr.GetSockAddr(address, &length)) {
        LogPrintMessage("Cannot connect to %s: unsupported network\n", addr.ToString());
        return false;
    }

    SOCKET s = socket(address->sa_family, SOCK_STREAM, IPPROTO_TCP);
    if (s == INVALID_SOCKET) return false;
    // Outside commands would keep the connection open.
    fcntl(s, F_SETFD, FD_CLOEXEC);
    const int on = 1;
#ifdef SO_NOSIGPIPE
    setsockopt(s, SOL_SOCKET, SO_NOSIGPIPE, &on, sizeof(on));
#endif
    setsockopt(s, IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
#ifdef TCP_USER_TIMEOUT
    setsockopt(s, IPPROTO_TCP, TCP_USER_TIMEOUT, &UNANSWERED_TIMEOUT, sizeof(UNANSWERED_TIMEOUT));
#endif
    if (!SetSocketNonBlocking(s, true)) {
        return LogPrintError(
            "ConnectSocketDirectly: Setting socket to non-blocking failed, error %s\n",
            NetworkErrorString(errno));
    }

    if (connect(s, address, length) != 0) {
        const int error = errno;
        if (!MustWait(error)) {
            LogPrintMessage("connect() to %s failed: %s\n", addr.ToString(),
                            NetworkErrorString(error));
        }
        if (!MustWait(error) || !FinishConnecting(addr, s, nTimeout)) {
            CloseSocket(s);
            return false;
        }
    }
    out = s;
    return true;
}

bool ConnectThroughProxy(const proxyType& proxy, const std::string& dest, uint16_t port,
                         SOCKET& out, int nTimeout, bool* outProxyConnectionFailed)
{
    if (!ConnectSocketDirectly(proxy.proxy, out, nTimeout)) {
        if (outProxyConnectionFailed) *outProxyConnectionFailed = true;
        return false;
    }
    ProxyCredentials credentials;
    if (proxy.randomize_credentials) {
        credentials.username = std::to_string(static_cast<int32_t>(insecure_rand()));
        credentials.password = std::to_string(static_cast<int32_t>(insecure_rand()));
    }
    LogPrintMessage("SOCKS5 connecting %s\n", dest);
    const std::string error =
        Socks5(dest, port, proxy.randomize_credentials ? &credentials : nullptr, out);
    if (!error.empty()) {
        CloseSocket(out);
        return LogPrintError(error);
    }
    LogPrintMessage("SOCKS5 connected %s\n", dest);
    return true;
}
}  // namespace

bool SetProxy(Network net, const proxyType& proxy)
{
    assert(net >= 0 && net < NET_MAX);
    if (!proxy.IsValid()) return false;
    LOCK(cs_proxyInfos);
    proxyInfo[net] = proxy;
    return true;
}

bool GetProxy(Network net, proxyType& out)
{
    assert(net >= 0 && net < NET_MAX);
    LOCK(cs_proxyInfos);
    if (!proxyInfo[net].IsValid()) return false;
    out = proxyInfo[net];
    return true;
}

bool SetNameProxy(const proxyType& proxy)
{
    if (!proxy.IsValid()) return false;
    LOCK(cs_proxyInfos);
    nameProxy = proxy;
    return true;
}

bool GetNameProxy(proxyType& out)
{
    LOCK(cs_proxyInfos);
    if (!nameProxy.IsValid()) return false;
    out = nameProxy;
    return true;
}

bool HaveNameProxy()
{
    LOCK(cs_proxyInfos);
    return nameProxy.IsValid();
}

bool IsProxy(const CNetAddr& addr)
{
    LOCK(cs_proxyInfos);
    return std::any_of(proxyInfo.begin(), proxyInfo.end(),
                       [&](const proxyType& entry) { return addr == entry.proxy; });
}

bool ConnectSocket(const CService& dest, SOCKET& out, int nTimeout, bool* outProxyConnectionFailed)
{
    if (outProxyConnectionFailed) *outProxyConnectionFailed = false;
    proxyType proxy;
    if (!GetProxy(dest.GetNetwork(), proxy)) return ConnectSocketDirectly(dest, out, nTimeout);
    return ConnectThroughProxy(proxy, dest.ToStringIP(), dest.GetPort(), out, nTimeout,
                               outProxyConnectionFailed);
}

bool ConnectSocketByName(CService& addr, SOCKET& out, const char* dest, int portDefault,
                         int nTimeout, bool* outProxyConnectionFailed)
{
    if (outProxyConnectionFailed) *outProxyConnectionFailed = false;
    out = INVALID_SOCKET;
    int port = portDefault;
    std::string host;
    SplitHostPort(dest, port, host);
    proxyType proxy;
    const bool byProxy = IsOnionName(host) ? GetProxy(NET_TOR, proxy) : GetNameProxy(proxy);
    std::vector<CService> found;
    if (Lookup(dest, found, portDefault, fNameLookup && !byProxy, 256)) {
        addr = found[GetRand(found.size())];
        return ConnectSocket(addr, out, nTimeout);
    }

    addr = CService();
    if (!byProxy) return false;
    return ConnectThroughProxy(proxy, host, port, out, nTimeout, outProxyConnectionFailed);
}

void InterruptSocks5(bool interrupt)
{
    interruptSocks5Recv = interrupt;
}
