#pragma once

#include "consensus/chainparams.h"

#include <vector>

// The switch heights and production constants of consensus/heights.h that a test chain cannot reach
// as they are. A default value holds what is in force.
struct SwitchHeights {
    SwitchHeights();

    int critical;
    int protocolV1;
    int protocolV2;
    int forbidOldVersion;
    int savePayees;
    int startJpos;
    int adjustReward;
    int lastMinedSuperblock;
    int firstProducedSuperblock;
    // Of a masternode that may produce: the age of its collateral in seconds, and the blocks within
    // which it was paid.
    int selectableAge;
    int selectablePayment;
    int minerTimeout;
    int knownSignerBlocks;
    bool produceOnce;
    int maintenanceSleep;
    // Of the regression-test network, from its next selection on (a TestChain selects it). The
    // text of the public spork key must last as long as it is in force.
    const char* sporkKey;
    std::vector<COutPointData> official;
    int mixingPoolSize;
    int signedBlocks;
    int exactRules;
};

// Every rule within 200 blocks. There is no fork block: the whole chain lies behind it.
SwitchHeights LowHeights();

// The same, but all blocks are mined.
SwitchHeights MinedHeights();

// Puts other heights in force until it goes. The only code that writes them; no thread may read
// them meanwhile, and no chain outlives the change.
class ScopedHeights
{
public:
    explicit ScopedHeights(const SwitchHeights& heights);
    ~ScopedHeights();
    ScopedHeights(const ScopedHeights&) = delete;
    ScopedHeights& operator=(const ScopedHeights&) = delete;

private:
    const SwitchHeights before;
};
