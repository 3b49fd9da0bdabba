#include "connections/eviction.h"

#include <algorithm>
#include <map>
#include <tuple>

std::optional<NodeId> SelectNodeToEvict(std::vector<NodeEvictionCandidate> candidates)
{
    using Candidate = NodeEvictionCandidate;
    // The best by an order come last, and are taken out.
    const auto protect = [&](size_t count, auto&& key) {
        std::ranges::sort(candidates, {}, key);
        candidates.resize(candidates.size() - std::min(count, candidates.size()));
    };
    protect(4, [](const Candidate& c) { return c.vchKeyedNetGroup; });
    protect(8, [](const Candidate& c) { return -c.nMinPingUsecTime; });
    protect(4, [](const Candidate& c) {
        return std::tuple(c.nLastTXTime, c.fRelayTxes, c.fBloomFilter, -c.nTimeConnected);
    });
    protect(4, [](const Candidate& c) {
        return std::tuple(c.nLastBlockTime, c.fNetworkNode, -c.nTimeConnected);
    });
    protect(candidates.size() / 2, [](const Candidate& c) { return -c.nTimeConnected; });
    if (candidates.empty()) return std::nullopt;

    // From the newest to the oldest, so the first of a group is its newest.
    std::map<std::vector<unsigned char>, std::vector<const Candidate*>> groups;
    const std::vector<const Candidate*>* largest = nullptr;
    const auto rank = [](const auto& group) {
        return std::pair(group.size(), group.front()->nTimeConnected);
    };
    for (const Candidate& candidate : candidates) {
        auto& group = groups[candidate.vchNetGroup];
        group.push_back(&candidate);
        if (!largest || rank(group) > rank(*largest)) largest = &group;
    }
    return largest->front()->id;
}
