// From text to addresses, and from addresses to connections, directly or through SOCKS5 proxies.
//
// Failure is a false result, never an exception. Those of connections are logged; those of look-ups
// are not. Look-ups and connections block the caller.
#pragma once

#include <sys/time.h>

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "net/netaddress.h"

using SOCKET = int;
inline constexpr SOCKET INVALID_SOCKET = -1;

// Written at start-up.
extern std::atomic<int> nConnectTimeout;  // milliseconds
extern std::atomic<bool> fNameLookup;     // whether names of peers may be looked up at all

// "ipv4", "ipv6", "tor" or "onion" in any case; NET_UNROUTABLE for other names.
Network ParseNetwork(std::string name);
// Empty for a network without a name.
std::string GetNetworkName(Network net);

// Splits "host:port", "[host]:port" or a host alone. Without a valid port the number stays as it
// is.
void SplitHostPort(std::string in, int& portOut, std::string& hostOut);

// Whether a host can be found through Tor only. No name server may hear of it.
bool IsOnionName(const std::string& host);

// Addresses of a name; without fAllowLookup only of an address written out. At most nMaxSolutions,
// 0 for all. The forms with one result leave it untouched when they fail.
bool LookupHost(const char* name, std::vector<CNetAddr>& out, unsigned int nMaxSolutions,
                bool fAllowLookup);
bool LookupHost(const char* name, CNetAddr& out, bool fAllowLookup);
bool Lookup(const char* name, std::vector<CService>& out, int portDefault, bool fAllowLookup,
            unsigned int nMaxSolutions);
bool Lookup(const char* name, CService& out, int portDefault, bool fAllowLookup);
// An invalid service when the text is no address.
CService LookupNumeric(const char* name, int portDefault = 0);
// "address", "address/bits" or "address/mask".
bool LookupSubNet(const char* text, CSubNet& out);

// A SOCKS5 proxy. With randomised credentials every connection has its own, which makes Tor use
// separate circuits.
struct proxyType {
    CService proxy;
    bool randomize_credentials = false;

    proxyType() = default;
    explicit proxyType(const CService& proxy, bool randomize_credentials = false)
        : proxy(proxy), randomize_credentials(randomize_credentials)
    {
    }
    bool IsValid() const { return proxy.IsValid(); }
};

// The proxy of each network, and the one for connections by name. Invalid proxies are refused and
// change nothing.
bool SetProxy(Network net, const proxyType& proxy);
bool GetProxy(Network net, proxyType& out);
bool SetNameProxy(const proxyType& proxy);
bool GetNameProxy(proxyType& out);
bool HaveNameProxy();
// Whether the address is that of a network's proxy, on any port.
bool IsProxy(const CNetAddr& addr);

// Connect within nTimeout milliseconds (a proxy takes its time on top) and give a non-blocking
// socket, which the caller owns. The flag, which may be null, tells that not even the proxy could
// be reached.
bool ConnectSocket(const CService& dest, SOCKET& out, int nTimeout,
                   bool* outProxyConnectionFailed = nullptr);
// Tells in `addr` which address was taken; it is invalid when the proxy looks the name up.
bool ConnectSocketByName(CService& addr, SOCKET& out, const char* dest, int portDefault,
                         int nTimeout, bool* outProxyConnectionFailed = nullptr);
// While set, exchanges with proxies fail within a second.
void InterruptSocks5(bool interrupt);

// Closes the socket when it fails.
bool SetSocketNonBlocking(SOCKET& s, bool fNonBlocking);
// Forgets the socket, too.
bool CloseSocket(SOCKET& s);
std::string NetworkErrorString(int err);
timeval MillisToTimeval(int64_t ms);
