// Network addresses, addresses with a port, and ranges of addresses. Plain values without locks.
#pragma once

#include <sys/socket.h>

#include <compare>
#include <cstdint>
#include <string>
#include <vector>

#include "serialize/serialize.h"
#include "util/endian.h"

struct in_addr;
struct in6_addr;

// The kinds of network that have settings of their own.
enum Network {
    NET_UNROUTABLE = 0,
    NET_IPV4,
    NET_IPV6,
    NET_TOR,
    NET_MAX,
};

// An IPv6 address, or an IPv4 address or Tor hidden service in the form that IPv6 has for it. The
// default, all zeros, is invalid.
class CNetAddr
{
public:
    CNetAddr() = default;
    explicit CNetAddr(const in_addr& ipv4);
    explicit CNetAddr(const in6_addr& ipv6);

    void SetIP(const CNetAddr& from) { *this = from; }
    // Takes a name that ends in ".onion". False, and no change, for any other text.
    bool SetSpecial(const std::string& name);

    bool IsIPv4() const;
    bool IsIPv6() const;  // neither IPv4 nor Tor
    bool IsTor() const;
    bool IsRFC1918() const;  // IPv4 private networks
    bool IsRFC2544() const;  // IPv4 between networks under test
    bool IsRFC3849() const;  // IPv6 documentation
    bool IsRFC3927() const;  // IPv4 link-local
    bool IsRFC3964() const;  // IPv6 6to4 tunnel
    bool IsRFC4193() const;  // IPv6 unique local, Tor included
    bool IsRFC4380() const;  // IPv6 Teredo tunnel
    bool IsRFC4843() const;  // IPv6 ORCHID
    bool IsRFC4862() const;  // IPv6 link-local
    bool IsRFC5737() const;  // IPv4 documentation
    bool IsRFC6052() const;  // IPv4 behind a translator, well-known prefix
    bool IsRFC6145() const;  // IPv4 behind a translator
    bool IsRFC6598() const;  // IPv4 shared by the customers of a provider
    bool IsLocal() const;
    bool IsValid() const;
    bool IsRoutable() const;
    Network GetNetwork() const;

    // What addresses under one administration have in common. All unroutable ones share a group.
    std::vector<unsigned char> GetGroup() const;
    uint64_t GetHash() const;
    // How well a partner can reach this address, from 0 (not at all) to 6. Null: any partner.
    int GetReachabilityFrom(const CNetAddr* partner) const;

    // With the flag in the system's form, which shortens IPv6 addresses.
    std::string ToStringIP(bool fUseGetnameinfo = true) const;
    std::string ToString() const { return ToStringIP(); }

    // By the bytes, in network order.
    auto operator<=>(const CNetAddr&) const = default;

    SERIALIZATION_OP { READ_WRITE(CFlatData(self.ip)); }

protected:
    friend class CSubNet;
    unsigned char ip[16] = {};
};

class CService : public CNetAddr
{
public:
    CService() = default;
    CService(const CNetAddr& addr, uint16_t port) : CNetAddr(addr), port(port) {}
    CService(const in_addr& ipv4, uint16_t port) : CNetAddr(ipv4), port(port) {}
    CService(const in6_addr& ipv6, uint16_t port) : CNetAddr(ipv6), port(port) {}

    uint16_t GetPort() const { return port; }
    // `len` holds the room at `out` and gets the length used. False for Tor or too little room.
    bool GetSockAddr(sockaddr* out, socklen_t* len) const;
    // False, and no change, for anything but an IPv4 or IPv6 address.
    bool SetSockAddr(const sockaddr* from);
    // 16 bytes of address, 2 of port.
    std::vector<unsigned char> GetKey() const;

    std::string ToStringPort() const;
    std::string ToStringIPPort(bool fUseGetnameinfo = true) const;
    std::string ToString(bool fUseGetnameinfo = true) const
    {
        return ToStringIPPort(fUseGetnameinfo);
    }

    auto operator<=>(const CService&) const = default;

    SERIALIZATION_OP
    {
        uint16_t bigEndian = ByteSwap(self.port);
        READ_WRITE(AsBase<CNetAddr>(self), bigEndian);
        if constexpr (action.ForRead()) self.port = ByteSwap(bigEndian);
    }

private:
    uint16_t port = 0;
};

// The addresses that agree with a network in all bits of a mask. The default is invalid and holds
// none.
class CSubNet
{
public:
    CSubNet() = default;
    // Just this address.
    explicit CSubNet(const CNetAddr& addr);
    // Counted from the start of the IPv4 or IPv6 address; invalid when there are not that many
    // bits.
    CSubNet(const CNetAddr& addr, int bits);
    // Any mask will do, also one with gaps.
    CSubNet(const CNetAddr& addr, const CNetAddr& mask);

    bool Match(const CNetAddr& addr) const;
    bool IsValid() const { return valid; }
    std::string ToString() const;

    bool operator==(const CSubNet& other) const { return (*this <=> other) == 0; }
    std::strong_ordering operator<=>(const CSubNet& other) const;

    SERIALIZATION_OP { READ_WRITE(self.network, CFlatData(self.netmask), self.valid); }

private:
    void MaskNetwork();

    CNetAddr network;  // only bits of the mask are set
    unsigned char netmask[16] = {};
    bool valid = false;
};
