#include "wallet/owncoins.h"

#include <algorithm>
#include <functional>

const OwnCoins::value_type* OwnCoins::Find(const COutPoint& outpoint) const
{
    const Part& part = parts[PartOf(outpoint)];
    const auto found = std::ranges::lower_bound(part, outpoint, std::less(), &value_type::first);
    return found != part.end() && found->first == outpoint ? &*found : nullptr;
}

void OwnCoins::Set(const COutPoint& outpoint, const OwnCoin& coin)
{
    Part& part = parts[PartOf(outpoint)];
    const auto found = std::ranges::lower_bound(part, outpoint, std::less(), &value_type::first);
    if (found != part.end() && found->first == outpoint) {
        found->second = coin;
        return;
    }
    part.emplace(found, outpoint, coin);
    ++count;
}

void OwnCoins::Erase(const COutPoint& outpoint)
{
    Part& part = parts[PartOf(outpoint)];
    const auto found = std::ranges::lower_bound(part, outpoint, std::less(), &value_type::first);
    if (found == part.end() || found->first != outpoint) return;
    part.erase(found);
    --count;
}
