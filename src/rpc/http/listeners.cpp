#include "rpc/http/listeners.h"

#include <event2/http.h>
#include <event2/listener.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <string>
#include <utility>
#include <vector>

#include "consensus/chainparamsbase.h"
#include "net/netbase.h"
#include "rpc/http/eventloop.h"
#include "util/args.h"
#include "util/log.h"
#include "util/translation.h"
#include "util/ui_interface.h"

namespace
{
std::vector<CSubNet> allowedSubnets;  // constant while the server runs
std::vector<evhttp_bound_socket*> boundSockets;

void ShowError(const std::string& message)
{
    uiInterface.ThreadSafeMessageBox(message, "", CClientUIInterface::STYLE_ERROR);
}

std::vector<std::pair<std::string, int>> Endpoints()
{
    const int port = GetArg("-rpcport", static_cast<int64_t>(BaseParams().RPCPort()));
    const std::vector<std::string> binds = GetArgs("-rpcbind");
    if (!IsArgSet("-rpcallowip")) {
        if (!binds.empty()) {
            LogPrintMessage(
                "WARNING: option -rpcbind was ignored because -rpcallowip was not specified, "
                "refusing to allow everyone to connect\n");
        }
        return {{"::1", port}, {"127.0.0.1", port}};
    }
    if (binds.empty()) return {{"::", port}, {"0.0.0.0", port}};

    std::vector<std::pair<std::string, int>> endpoints;
    for (const std::string& bind : binds) {
        std::string host;
        int ownPort = port;
        SplitHostPort(bind, ownPort, host);
        if (host == "localhost") {
            // Clients take either of the two.
            endpoints.emplace_back("::1", ownPort);
            host = "127.0.0.1";
        }
        if (host == "*") host.clear();
        endpoints.emplace_back(host, ownPort);
    }
    return endpoints;
}

bool IsIPv6Only(int file)
{
    int only = 0;
    socklen_t size = sizeof(only);
    return getsockopt(file, IPPROTO_IPV6, IPV6_V6ONLY, &only, &size) == 0 && only;
}

// Whether a socket of ours takes the connections to this address, alone or with many others.
bool IsServed(const std::string& host, int port)
{
    CService address;
    if (!Lookup(host.empty() ? "0.0.0.0" : host.c_str(), address, port, true)) return false;
    return std::ranges::any_of(boundSockets, [&](evhttp_bound_socket* socket) {
        const int file = evhttp_bound_socket_get_fd(socket);
        sockaddr_storage storage{};
        auto* const name = reinterpret_cast<sockaddr*>(&storage);
        socklen_t size = sizeof(storage);
        CService own;
        if (getsockname(file, name, &size) != 0 || !own.SetSockAddr(name)) return false;
        if (own == address) return true;
        if (address.IsIPv4() && own == LookupNumeric("0.0.0.0", port)) return true;
        return own == LookupNumeric("::", port) && !(address.IsIPv4() && IsIPv6Only(file));
    });
}

// The library's own way refuses 127.0.0.1 while the machine has IPv6 addresses alone, as at boot
// before the router has answered, and ::1 while it has none.
evhttp_bound_socket* Bind(evhttp* server, const std::string& host, int port)
{
    addrinfo hints{};
    hints.ai_socktype = SOCK_STREAM;
    // Every IPv4 address, or every IPv6 address where the machine has no others.
    if (host.empty()) hints.ai_flags = AI_PASSIVE | AI_ADDRCONFIG;
    addrinfo* found;
    if (getaddrinfo(host.empty() ? nullptr : host.c_str(), std::to_string(port).c_str(), &hints,
                    &found) != 0) {
        return nullptr;
    }
    constexpr unsigned OPTIONS = LEV_OPT_REUSEABLE | LEV_OPT_CLOSE_ON_EXEC | LEV_OPT_CLOSE_ON_FREE;
    // Whoever finds the queue full tries again after a second.
    evconnlistener* const listener = evconnlistener_new_bind(
        EventBase(), nullptr, nullptr, OPTIONS, SOMAXCONN, found->ai_addr, found->ai_addrlen);
    freeaddrinfo(found);
    return listener ? evhttp_bind_listener(server, listener) : nullptr;
}
}  // namespace

bool ReadAllowedAddresses()
{
    allowedSubnets.assign(2, CSubNet());
    LookupSubNet("127.0.0.0/8", allowedSubnets[0]);
    LookupSubNet("::1", allowedSubnets[1]);
    for (const std::string& value : GetArgs("-rpcallowip")) {
        CSubNet subnet;
        if (!LookupSubNet(value.c_str(), subnet) || !subnet.IsValid()) {
            ShowError(tinyformat::format(
                "Invalid -rpcallowip subnet specification: %s. Valid are a single IP (e.g. "
                "1.2.3.4), a network/netmask (e.g. 1.2.3.4/255.255.255.0) or a network/CIDR (e.g. "
                "1.2.3.4/24).",
                value));
            return false;
        }
        allowedSubnets.push_back(subnet);
    }
    std::string list;
    for (const CSubNet& subnet : allowedSubnets) list += subnet.ToString() + " ";
    LogPrintCategory("http", "Allowing HTTP connections from: %s\n", list);
    return true;
}

bool IsAllowedAddress(const CNetAddr& address)
{
    return address.IsValid() && std::ranges::any_of(allowedSubnets, [&](const CSubNet& subnet) {
               return subnet.Match(address);
           });
}

bool BindListeners(evhttp* server, evconnlistener_errorcb onFailure)
{
    std::vector<std::pair<std::string, int>> endpoints = Endpoints();
    // The widest first, since they leave no room for each other.
    std::ranges::stable_sort(endpoints, {}, [](const auto& endpoint) {
        const std::string& host = endpoint.first;
        return host == "::" ? 0 : host == "0.0.0.0" || host.empty() ? 1 : 2;
    });
    for (const auto& [host, port] : endpoints) {
        LogPrintCategory("http", "Binding RPC on address %s port %i\n", host, port);
        errno = 0;
        evhttp_bound_socket* const socket =
            port > 0 && port <= 0xFFFF ? Bind(server, host, port) : nullptr;
        if (socket) {
            boundSockets.push_back(socket);
            // Its connections inherit this.
            const int file = evhttp_bound_socket_get_fd(socket);
            setsockopt(file, IPPROTO_TCP, TCP_NOTSENT_LOWAT, &MAX_UNSENT_BYTES,
                       sizeof(MAX_UNSENT_BYTES));
            // Without it the loop would try again, and log, without end.
            evconnlistener_set_error_cb(evhttp_bound_socket_get_listener(socket), onFailure);
            continue;
        }
        const bool taken = errno == EADDRINUSE;
        if (taken && IsServed(host, port)) continue;
        LogPrintMessage("Binding RPC on address %s port %i failed.\n", host, port);
        if (taken) {
            ShowError(tinyformat::format(
                _("Another program already listens for commands on address %s port %i. It would "
                  "get the passwords that are meant for this one. End it, or choose another port "
                  "with -rpcport."),
                host, port));
            return false;
        }
    }
    return !boundSockets.empty();
}

void AcceptConnections(bool enable)
{
    for (evhttp_bound_socket* socket : boundSockets) {
        evconnlistener* const listener = evhttp_bound_socket_get_listener(socket);
        if (enable) {
            evconnlistener_enable(listener);
        } else {
            evconnlistener_disable(listener);
        }
    }
}

void CloseListeners(evhttp* server)
{
    for (evhttp_bound_socket* socket : std::exchange(boundSockets, {})) {
        evhttp_del_accept_socket(server, socket);
    }
}
