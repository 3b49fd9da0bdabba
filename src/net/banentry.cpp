#include "net/banentry.h"

#include <algorithm>
#include <utility>
#include <vector>

void BoundBans(banmap_t& bans)
{
    constexpr size_t MAX_AUTOMATIC_BANS = 10000;

    std::vector<std::pair<int64_t, CSubNet>> automatic;
    for (const auto& [subnet, ban] : bans) {
        if (ban.banReason == BanReasonNodeMisbehaving)
            automatic.emplace_back(ban.nBanUntil, subnet);
    }
    if (automatic.size() <= MAX_AUTOMATIC_BANS) return;
    const auto kept = automatic.end() - MAX_AUTOMATIC_BANS;
    std::ranges::nth_element(automatic, kept);
    for (auto ban = automatic.begin(); ban != kept; ++ban) bans.erase(ban->second);
}
