#include "net/netbase.h"

#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <unistd.h>

#include <algorithm>
#include <system_error>
#include <utility>

#include "util/strencodings.h"
#include "util/tinyformat.h"

std::atomic<int> nConnectTimeout{5000};
std::atomic<bool> fNameLookup{true};

static std::string ToLower(std::string name)
{
    std::ranges::transform(name, name.begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; });
    return name;
}

Network ParseNetwork(std::string name)
{
    name = ToLower(std::move(name));
    if (name == "ipv4") return NET_IPV4;
    if (name == "ipv6") return NET_IPV6;
    if (name == "tor" || name == "onion") return NET_TOR;
    return NET_UNROUTABLE;
}

std::string GetNetworkName(Network net)
{
    switch (net) {
        case NET_IPV4:
            return "ipv4";
        case NET_IPV6:
            return "ipv6";
        case NET_TOR:
            return "onion";
        default:
            return "";
    }
}

static bool IsBracketed(const std::string& text)
{
    return text.size() >= 2 && text.front() == '[' && text.back() == ']';
}

void SplitHostPort(std::string in, int& portOut, std::string& hostOut)
{
    const size_t colon = in.rfind(':');
    if (colon != std::string::npos) {
        const bool afterBrackets = colon > 0 && in[0] == '[' && in[colon - 1] == ']';
        const bool onlyColon = colon == 0 || in.rfind(':', colon - 1) == std::string::npos;
        int32_t port;
        if ((afterBrackets || onlyColon) && ParseInt32(in.substr(colon + 1), &port) && port > 0 &&
            port <= 0xFFFF) {
            portOut = port;
            in.resize(colon);
        }
    }
    hostOut = IsBracketed(in) ? in.substr(1, in.size() - 2) : in;
}

bool IsOnionName(const std::string& host)
{
    const std::string name = ToLower(host);
    return name.ends_with(".onion") || name.ends_with(".onion.");
}

static bool LookupIntern(const std::string& name, std::vector<CNetAddr>& out,
                         unsigned int nMaxSolutions, bool fAllowLookup)
{
    out.clear();
    CNetAddr special;
    if (special.SetSpecial(name)) {
        out.push_back(special);
        return true;
    }
    if (IsOnionName(name)) return false;

    addrinfo hints{};
    hints.ai_family = AF_UNSPEC;
    hints.ai_socktype = SOCK_STREAM;
    hints.ai_protocol = IPPROTO_TCP;
    addrinfo* results = nullptr;
    const auto ask = [&](int flags) {
        hints.ai_flags = flags;
        return getaddrinfo(name.c_str(), nullptr, &hints, &results) == 0;
    };
    // As a name, 1.2.3.4 is unknown as long as the machine has IPv6 addresses alone.
    if (!ask(AI_NUMERICHOST) && !(fAllowLookup && ask(AI_ADDRCONFIG))) return false;
    for (const addrinfo* result = results; result; result = result->ai_next) {
        if (nMaxSolutions != 0 && out.size() == nMaxSolutions) break;
        CService service;
        if (service.SetSockAddr(result->ai_addr)) out.push_back(service);
    }
    freeaddrinfo(results);
    return !out.empty();
}

bool LookupHost(const char* name, std::vector<CNetAddr>& out, unsigned int nMaxSolutions,
                bool fAllowLookup)
{
    std::string host = name;
    if (host.empty()) return false;
    if (IsBracketed(host)) host = host.substr(1, host.size() - 2);
    return LookupIntern(host, out, nMaxSolutions, fAllowLookup);
}

bool LookupHost(const char* name, CNetAddr& out, bool fAllowLookup)
{
    std::vector<CNetAddr> found;
    if (!LookupHost(name, found, 1, fAllowLookup)) return false;
    out = found.front();
    return true;
}

bool Lookup(const char* name, std::vector<CService>& out, int portDefault, bool fAllowLookup,
            unsigned int nMaxSolutions)
{
    if (name[0] == '\0') return false;
    int port = portDefault;
    std::string host;
    SplitHostPort(name, port, host);
    std::vector<CNetAddr> found;
    if (!LookupIntern(host, found, nMaxSolutions, fAllowLookup)) return false;
    out.clear();
    for (const CNetAddr& addr : found) out.emplace_back(addr, port);
    return true;
}

bool Lookup(const char* name, CService& out, int portDefault, bool fAllowLookup)
{
    std::vector<CService> found;
    if (!Lookup(name, found, portDefault, fAllowLookup, 1)) return false;
    out = found.front();
    return true;
}

CService LookupNumeric(const char* name, int portDefault)
{
    CService service;
    Lookup(name, service, portDefault, false);
    return service;
}

bool LookupSubNet(const char* text, CSubNet& out)
{
    const std::string subnet = text;
    const size_t slash = subnet.rfind('/');
    CNetAddr network;
    if (!LookupHost(subnet.substr(0, slash).c_str(), network, false)) return false;
    if (slash == std::string::npos) {
        out = CSubNet(network);
        return out.IsValid();
    }

    const std::string range = subnet.substr(slash + 1);
    int32_t bits;
    CNetAddr mask;
    if (ParseInt32(range, &bits)) {
        out = CSubNet(network, bits);
    } else if (LookupHost(range.c_str(), mask, false)) {
        out = CSubNet(network, mask);
    } else {
        return false;
    }
    return out.IsValid();
}

bool SetSocketNonBlocking(SOCKET& s, bool fNonBlocking)
{
    const int flags = fcntl(s, F_GETFL, 0);
    const int wanted = fNonBlocking ? flags | O_NONBLOCK : flags & ~O_NONBLOCK;
    if (flags != -1 && fcntl(s, F_SETFL, wanted) != -1) return true;
    CloseSocket(s);
    return false;
}

bool CloseSocket(SOCKET& s)
{
    if (s == INVALID_SOCKET) return false;
    const bool closed = close(s) == 0;
    s = INVALID_SOCKET;
    return closed;
}

std::string NetworkErrorString(int err)
{
    return tinyformat::format("%s (%d)", std::system_category().message(err), err);
}

timeval MillisToTimeval(int64_t ms)
{
    timeval result;
    result.tv_sec = ms / 1000;
    result.tv_usec = ms % 1000 * 1000;
    return result;
}
