#include "net/banentry.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace
{
constexpr size_t MAX_BANS_IN_NETWORK = 16;
constexpr size_t MAX_AUTOMATIC_BANS = 10000;

bool IsAutomatic(const banmap_t::value_type& ban)
{
    return ban.second.banReason == BanReasonNodeMisbehaving;
}

// One customer has up to 48 bits. What holds more is a provider's: sixteen strangers there must not
// shut out all its other customers.
bool CountsIn(const CSubNet& inside, int bits)
{
    return bits >= 48 || inside == CSubNet(inside.GetNetwork(), 48);
}

// The owner of an IPv6 network has more addresses than any list.
void JoinWithNeighbours(banmap_t& bans, const CNetAddr& addr)
{
    for (const int bits : {64, 48, 32}) {
        const CSubNet network(addr, bits);
        std::vector<CSubNet> inside;
        size_t counted = 0;
        CBanEntry joined;
        for (auto ban = bans.lower_bound(network);
             ban != bans.end() && network.Match(ban->first.GetNetwork()); ++ban) {
            if (!IsAutomatic(*ban)) continue;
            inside.push_back(ban->first);
            counted += CountsIn(ban->first, bits);
            if (ban->second.nBanUntil > joined.nBanUntil) joined = ban->second;
        }
        if (counted < MAX_BANS_IN_NETWORK) continue;
        for (const CSubNet& subnet : inside) bans.erase(subnet);
        bans.emplace(network, joined);
    }
}
void ForgetThoseThatEndFirst(banmap_t& bans)
{
    std::vector<std::pair<int64_t, CSubNet>> automatic;
    for (const auto& ban : bans) {
        if (IsAutomatic(ban)) automatic.emplace_back(ban.second.nBanUntil, ban.first);
    }
    if (automatic.size() <= MAX_AUTOMATIC_BANS) return;
    const auto kept = automatic.end() - MAX_AUTOMATIC_BANS;
    std::ranges::nth_element(automatic, kept);
    for (auto ban = automatic.begin(); ban != kept; ++ban) bans.erase(ban->second);
}
}  // namespace

void BoundBans(banmap_t& bans, const CNetAddr& added)
{
    if (added.IsIPv6()) JoinWithNeighbours(bans, added);
    ForgetThoseThatEndFirst(bans);
}
