#include "connections/eviction.h"

#include <gtest/gtest.h>

namespace
{
using Group = std::vector<unsigned char>;

// Peers that differ in nothing but their age and groups; the last is the newest.
std::vector<NodeEvictionCandidate> Peers(int count)
{
    std::vector<NodeEvictionCandidate> peers;
    for (int i = 0; i < count; ++i) {
        const auto byte = static_cast<unsigned char>(i);
        peers.push_back({.id = i,
                         .nTimeConnected = 1000 + i,
                         .nMinPingUsecTime = 100,
                         .nLastBlockTime = 0,
                         .nLastTXTime = 0,
                         .fNetworkNode = false,
                         .fRelayTxes = false,
                         .fBloomFilter = true,
                         .vchNetGroup = Group{byte},
                         .vchKeyedNetGroup = Group{byte}});
    }
    return peers;
}
}  // namespace

TEST(Eviction, SparesEveryoneAmongFew)
{
    EXPECT_EQ(SelectNodeToEvict({}), std::nullopt);
    EXPECT_EQ(SelectNodeToEvict(Peers(20)), std::nullopt);
    EXPECT_NE(SelectNodeToEvict(Peers(21)), std::nullopt);
}

TEST(Eviction, SparesPeersThatStandOut)
{
    // Each of the first four would otherwise be the one to go.
    const std::vector<std::function<void(NodeEvictionCandidate&)>> merits = {
        [](auto& peer) { peer.vchKeyedNetGroup = Group{255}; },
        [](auto& peer) { peer.nMinPingUsecTime = 1; },
        [](auto& peer) { peer.nLastTXTime = 5; },
        [](auto& peer) { peer.fRelayTxes = true; },
        [](auto& peer) { peer.nLastBlockTime = 5; },
        [](auto& peer) { peer.fNetworkNode = true; },
        [](auto& peer) { peer.nTimeConnected = 1; },
    };
    auto peers = Peers(100);
    for (auto& peer : peers) peer.vchKeyedNetGroup = Group{1};
    for (auto& peer : peers) peer.nMinPingUsecTime = 100 + peer.id;
    auto& newest = peers.back();
    EXPECT_EQ(SelectNodeToEvict(peers), newest.id);
    for (size_t i = 0; i < merits.size(); ++i) {
        const NodeEvictionCandidate before = newest;
        merits[i](newest);
        EXPECT_NE(SelectNodeToEvict(peers), newest.id) << i;
        newest = before;
    }
}

TEST(Eviction, TakesTheNewestOfTheLargestGroup)
{
    auto peers = Peers(100);
    for (int id : {70, 80, 75}) peers[id].vchNetGroup = Group{200};
    EXPECT_EQ(SelectNodeToEvict(peers), 80);
    // Of equal groups the one with the newer member suffers.
    for (int id : {71, 81, 76}) peers[id].vchNetGroup = Group{201};
    EXPECT_EQ(SelectNodeToEvict(peers), 81);
}
