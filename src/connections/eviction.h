// Which inbound peer makes room for a new one.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "connections/node.h"

struct NodeEvictionCandidate {
    NodeId id;
    int64_t nTimeConnected;
    int64_t nMinPingUsecTime;
    int64_t nLastBlockTime;
    int64_t nLastTXTime;
    bool fNetworkNode;
    bool fRelayTxes;
    bool fBloomFilter;
    std::vector<unsigned char> vchNetGroup;
    std::vector<unsigned char> vchKeyedNetGroup;
};

// Spares the peers that stand out by what an attacker cannot easily fake: a group that he cannot
// predict, short pings, new transactions and blocks, a long connection. Of the rest the newest peer
// of the largest network group goes. Nothing when all are spared.
std::optional<NodeId> SelectNodeToEvict(std::vector<NodeEvictionCandidate> candidates);
