#include "net/netaddress.h"

#include <netdb.h>
#include <netinet/in.h>

#include <algorithm>
#include <cstring>
#include <initializer_list>

#include "crypto/hash.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"

namespace
{
constexpr unsigned char IPV4_PREFIX[12] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0xFF};
constexpr unsigned char ONION_PREFIX[6] = {0xFD, 0x87, 0xD8, 0x7E, 0xEB, 0x43};

bool StartsWith(const unsigned char* bytes, std::initializer_list<unsigned char> prefix)
{
    return std::equal(prefix.begin(), prefix.end(), bytes);
}

std::string DottedText(const unsigned char* bytes)
{
    return tinyformat::format("%u.%u.%u.%u", bytes[0], bytes[1], bytes[2], bytes[3]);
}

std::string ColonText(const unsigned char* bytes)
{
    std::string text;
    for (int i = 0; i < 16; i += 2) {
        if (i > 0) text += ':';
        text += tinyformat::format("%x", bytes[i] << 8 | bytes[i + 1]);
    }
    return text;
}
}  // namespace

CNetAddr::CNetAddr(const in_addr& ipv4)
{
    std::memcpy(ip, IPV4_PREFIX, 12);
    std::memcpy(ip + 12, &ipv4, 4);
}

CNetAddr::CNetAddr(const in6_addr& ipv6)
{
    std::memcpy(ip, &ipv6, 16);
}

bool CNetAddr::SetSpecial(const std::string& name)
{
    constexpr std::string_view SUFFIX = ".onion";
    if (name.size() <= SUFFIX.size() || !name.ends_with(SUFFIX)) return false;
    const std::string encoded = name.substr(0, name.size() - SUFFIX.size());
    const std::vector<unsigned char> key = DecodeBase32(encoded.c_str());
    if (key.size() != 16 - sizeof(ONION_PREFIX)) return false;
    std::memcpy(ip, ONION_PREFIX, sizeof(ONION_PREFIX));
    std::copy(key.begin(), key.end(), ip + sizeof(ONION_PREFIX));
    return true;
}

bool CNetAddr::IsIPv4() const
{
    return std::memcmp(ip, IPV4_PREFIX, sizeof(IPV4_PREFIX)) == 0;
}

bool CNetAddr::IsTor() const
{
    return std::memcmp(ip, ONION_PREFIX, sizeof(ONION_PREFIX)) == 0;
}

bool CNetAddr::IsIPv6() const
{
    return !IsIPv4() && !IsTor();
}

bool CNetAddr::IsRFC1918() const
{
    return IsIPv4() && (ip[12] == 10 || StartsWith(ip + 12, {192, 168}) ||
                        (ip[12] == 172 && (ip[13] & 0xF0) == 16));
}

bool CNetAddr::IsRFC2544() const
{
    return IsIPv4() && ip[12] == 198 && (ip[13] & 0xFE) == 18;
}

bool CNetAddr::IsRFC3927() const
{
    return IsIPv4() && StartsWith(ip + 12, {169, 254});
}

bool CNetAddr::IsRFC6598() const
{
    return IsIPv4() && ip[12] == 100 && (ip[13] & 0xC0) == 64;
}

bool CNetAddr::IsRFC5737() const
{
    return IsIPv4() && (StartsWith(ip + 12, {192, 0, 2}) || StartsWith(ip + 12, {198, 51, 100}) ||
                        StartsWith(ip + 12, {203, 0, 113}));
}

bool CNetAddr::IsRFC3849() const
{
    return StartsWith(ip, {0x20, 0x01, 0x0D, 0xB8});
}

bool CNetAddr::IsRFC3964() const
{
    return StartsWith(ip, {0x20, 0x02});
}

bool CNetAddr::IsRFC6052() const
{
    return StartsWith(ip, {0, 0x64, 0xFF, 0x9B, 0, 0, 0, 0, 0, 0, 0, 0});
}

bool CNetAddr::IsRFC6145() const
{
    return StartsWith(ip, {0, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0xFF, 0, 0});
}

bool CNetAddr::IsRFC4380() const
{
    return StartsWith(ip, {0x20, 0x01, 0, 0});
}

bool CNetAddr::IsRFC4862() const
{
    return StartsWith(ip, {0xFE, 0x80, 0, 0, 0, 0, 0, 0});
}

bool CNetAddr::IsRFC4193() const
{
    return (ip[0] & 0xFE) == 0xFC;
}

bool CNetAddr::IsRFC4843() const
{
    return StartsWith(ip, {0x20, 0x01, 0}) && (ip[3] & 0xF0) == 0x10;
}

bool CNetAddr::IsLocal() const
{
    if (IsIPv4()) return ip[12] == 127 || ip[12] == 0;
    return StartsWith(ip, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1});
}

bool CNetAddr::IsValid() const
{
    // An IPv4 address from a record that was read three bytes out of step.
    if (std::memcmp(ip, IPV4_PREFIX + 3, sizeof(IPV4_PREFIX) - 3) == 0) return false;
    if (*this == CNetAddr() || IsRFC3849()) return false;
    return !IsIPv4() ||
           (!StartsWith(ip + 12, {0, 0, 0, 0}) && !StartsWith(ip + 12, {255, 255, 255, 255}));
}

bool CNetAddr::IsRoutable() const
{
    return IsValid() && !IsRFC1918() && !IsRFC2544() && !IsRFC3927() && !IsRFC4862() &&
           !IsRFC6598() && !IsRFC5737() && !(IsRFC4193() && !IsTor()) && !IsRFC4843() && !IsLocal();
}

Network CNetAddr::GetNetwork() const
{
    if (!IsRoutable()) return NET_UNROUTABLE;
    return IsIPv4() ? NET_IPV4 : IsTor() ? NET_TOR : NET_IPV6;
}

std::vector<unsigned char> CNetAddr::GetGroup() const
{
    constexpr unsigned char UNROUTABLE = 0, IPV4 = 1, IPV6 = 2, TOR = 3;
    if (!IsRoutable()) return {UNROUTABLE};
    // The tunnels belong to the IPv4 network at their end.
    if (IsIPv4() || IsRFC6145() || IsRFC6052()) return {IPV4, ip[12], ip[13]};
    if (IsRFC3964()) return {IPV4, ip[2], ip[3]};
    if (IsRFC4380()) {
        return {IPV4, static_cast<unsigned char>(~ip[12]), static_cast<unsigned char>(~ip[13])};
    }
    if (IsTor()) return {TOR, static_cast<unsigned char>(ip[6] | 0x0F)};
    std::vector<unsigned char> group = {IPV6, ip[0], ip[1], ip[2], ip[3]};
    // Here one provider gives a /36 to every customer who asks.
    if (StartsWith(ip, {0x20, 0x01, 0x04, 0x70})) group.push_back(ip[4] | 0x0F);
    return group;
}

uint64_t CNetAddr::GetHash() const
{
    return ReadLE<uint64_t>(Hash(ip, ip + sizeof(ip)).begin());
}

int CNetAddr::GetReachabilityFrom(const CNetAddr* partner) const
{
    enum { UNREACHABLE, DEFAULT, TEREDO, IPV6_WEAK, IPV4, IPV6_STRONG, PRIVATE };

    if (!IsRoutable()) return UNREACHABLE;
    const Network ours = GetNetwork();
    const bool teredo = IsRFC4380();
    if (ours == NET_IPV4) return IPV4;

    const Network theirs = partner ? partner->GetNetwork() : NET_UNROUTABLE;
    if (partner && partner->IsRFC4380()) {
        return ours == NET_TOR ? DEFAULT : teredo ? TEREDO : IPV6_WEAK;
    }
    switch (theirs) {
        case NET_IPV4:
            return DEFAULT;
        case NET_IPV6:
            if (ours == NET_TOR) return DEFAULT;
            if (teredo) return TEREDO;
            return IsRFC3964() || IsRFC6052() || IsRFC6145() ? IPV6_WEAK : IPV6_STRONG;
        case NET_TOR:
            return ours == NET_TOR ? PRIVATE : DEFAULT;
        default:
            return ours == NET_TOR ? PRIVATE : teredo ? TEREDO : IPV6_WEAK;
    }
}

std::string CNetAddr::ToStringIP(bool fUseGetnameinfo) const
{
    if (IsTor()) return EncodeBase32(ip + 6, 10) + ".onion";
    if (fUseGetnameinfo) {
        sockaddr_storage socketAddress;
        socklen_t length = sizeof(socketAddress);
        auto* generic = reinterpret_cast<sockaddr*>(&socketAddress);
        char name[NI_MAXHOST];
        if (CService(*this, 0).GetSockAddr(generic, &length) &&
            getnameinfo(generic, length, name, sizeof(name), nullptr, 0, NI_NUMERICHOST) == 0) {
            return name;
        }
    }
    return IsIPv4() ? DottedText(ip + 12) : ColonText(ip);
}

bool CService::GetSockAddr(sockaddr* out, socklen_t* len) const
{
    if (IsTor()) return false;
    const auto fill = [&](auto address) {
        if (*len < sizeof(address)) return false;
        *len = sizeof(address);
        std::memcpy(out, &address, sizeof(address));
        return true;
    };
    if (IsIPv4()) {
        sockaddr_in ipv4{};
        ipv4.sin_family = AF_INET;
        ipv4.sin_port = htons(port);
        std::memcpy(&ipv4.sin_addr, ip + 12, 4);
        return fill(ipv4);
    }
    sockaddr_in6 ipv6{};
    ipv6.sin6_family = AF_INET6;
    ipv6.sin6_port = htons(port);
    std::memcpy(&ipv6.sin6_addr, ip, 16);
    return fill(ipv6);
}

bool CService::SetSockAddr(const sockaddr* from)
{
    if (from->sa_family == AF_INET) {
        const auto* ipv4 = reinterpret_cast<const sockaddr_in*>(from);
        *this = CService(ipv4->sin_addr, ntohs(ipv4->sin_port));
    } else if (from->sa_family == AF_INET6) {
        const auto* ipv6 = reinterpret_cast<const sockaddr_in6*>(from);
        *this = CService(ipv6->sin6_addr, ntohs(ipv6->sin6_port));
    } else {
        return false;
    }
    return true;
}

std::vector<unsigned char> CService::GetKey() const
{
    std::vector<unsigned char> key(ip, ip + sizeof(ip));
    key.push_back(port >> 8);
    key.push_back(port & 0xFF);
    return key;
}

std::string CService::ToStringPort() const
{
    return std::to_string(port);
}

std::string CService::ToStringIPPort(bool fUseGetnameinfo) const
{
    const std::string host = ToStringIP(fUseGetnameinfo);
    return (IsIPv6() ? "[" + host + "]:" : host + ":") + ToStringPort();
}

// Where the bits of the mask begin to count.
static int MaskStart(const CNetAddr& network)
{
    return network.IsIPv4() ? 12 : 0;
}

CSubNet::CSubNet(const CNetAddr& addr) : network(addr), valid(addr.IsValid())
{
    std::fill(std::begin(netmask), std::end(netmask), 0xFF);
}

CSubNet::CSubNet(const CNetAddr& addr, int bits) : network(addr), valid(true)
{
    std::fill(std::begin(netmask), std::end(netmask), 0xFF);
    const int start = MaskStart(addr) * 8;
    valid = bits >= 0 && bits <= 128 - start;
    if (!valid) return;
    for (int bit = start + bits; bit < 128; ++bit) netmask[bit / 8] &= ~(0x80 >> bit % 8);
    MaskNetwork();
}

CSubNet::CSubNet(const CNetAddr& addr, const CNetAddr& mask) : network(addr), valid(true)
{
    const int start = MaskStart(addr);
    std::fill(netmask, netmask + start, 0xFF);
    std::copy(mask.ip + start, mask.ip + 16, netmask + start);
    MaskNetwork();
}

void CSubNet::MaskNetwork()
{
    for (int i = 0; i < 16; ++i) network.ip[i] &= netmask[i];
}

bool CSubNet::Match(const CNetAddr& addr) const
{
    if (!valid || !addr.IsValid()) return false;
    for (int i = 0; i < 16; ++i) {
        if ((addr.ip[i] & netmask[i]) != network.ip[i]) return false;
    }
    return true;
}

std::string CSubNet::ToString() const
{
    const int start = MaskStart(network);
    int bits = 0;
    while (start * 8 + bits < 128 && netmask[start + bits / 8] & 0x80 >> bits % 8) ++bits;
    const bool contiguous = CSubNet(network, bits) == *this;
    const std::string mask = contiguous  ? std::to_string(bits)
                             : start > 0 ? DottedText(netmask + start)
                                         : ColonText(netmask);
    return network.ToString() + "/" + mask;
}

std::strong_ordering CSubNet::operator<=>(const CSubNet& other) const
{
    if (const auto order = network <=> other.network; order != 0) return order;
    return std::memcmp(netmask, other.netmask, sizeof(netmask)) <=> 0;
}
