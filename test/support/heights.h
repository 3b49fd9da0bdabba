#pragma once

#include "consensus/chainparams.h"
#include "consensus/deployment.h"
#include "consensus/heights.h"

// The switch heights and production constants of consensus/heights.h: the name in the tests, the
// program's global, and the value that brings its rule into reach of a test chain.
#define SWITCH_HEIGHTS(X)                                                           \
    X(critical, g_nCriticalHeight, 0)                                               \
    X(criticalReward, g_nCriticalReward, g_nCriticalReward)                         \
    X(olvashOffset, g_nOlvashDiffOffset, g_nOlvashDiffOffset)                       \
    X(protocolV1, g_nProtocolV1Height, 5)                                           \
    X(protocolV2, g_nProtocolV2Height, 10)                                          \
    X(savePayees, g_nSaveMasternodePayeeHeight, 20)                                 \
    X(lastMinedSuperblock, nPOWBeforeJPOSLastSuperblock, 190)                       \
    /* One above a multiple of the seats in a loop, as on the main network. */      \
    X(startJpos, g_nStartJPOSHeight, 199)                                           \
    X(firstProducedSuperblock, nPOWAfterJPOSfirstSuperblock, 200)                   \
    X(forbidOldVersion, g_nForbidOldVersionHeight, 208)                             \
    X(adjustReward, g_nAdjustMiningRewardHeight, 217)                               \
    X(incentives, nMiningIncentives, nMiningIncentives)                             \
    X(adjustedIncentives, nJPOSAdjustMiningIncentives, nJPOSAdjustMiningIncentives) \
    X(seats, g_nMasternodeJPosCount, g_nMasternodeJPosCount)                        \
    X(fewestSeats, g_nMasternodeMinCount, g_nMasternodeMinCount)                    \
    X(selectableAge, g_nMasternodeCanBeSelectedTime, 300)                           \
    /* Nobody is paid before the first coinbase has matured. */                     \
    X(selectablePayment, g_nCanSelectMasternodeHeight, 60)                          \
    X(loopStart, g_nPushForwardHeight, g_nPushForwardHeight)                        \
    X(timeoutStep, g_nTimeoutPushForwardHeight, g_nTimeoutPushForwardHeight)        \
    X(minerTimeout, g_nMinerBlockTimeout, g_nMinerBlockTimeout)                     \
    X(mostTimeouts, g_nMaxTimeoutCount, g_nMaxTimeoutCount)                         \
    X(allowedError, g_nAllowableErrorTime, g_nAllowableErrorTime)                   \
    X(blockInterval, g_nAdjacentBlockInterval, g_nAdjacentBlockInterval)            \
    X(knownSignerBlocks, g_nKnownSignerBlocks, 50)                                  \
    X(producerSleep, nJposSleeptime, nJposSleeptime)                                \
    X(produceOnce, g_fProduceOnceOnDemand, false)                                   \
    X(maintenanceSleep, g_nMaintenanceSleeptime, 1)                                 \
    /* Of the regression-test network, from its next selection on (a TestChain      \
       selects it). The text of the key must last as long as it is in force. */     \
    X(sporkKey, g_pszRegTestSporkKey, g_pszRegTestSporkKey)                         \
    X(official, g_vRegTestOfficialMasternodes, g_vRegTestOfficialMasternodes)       \
    X(mixingPoolSize, g_nRegTestMixwellMaxPoolTx, 3)                                \
    X(signedBlocks, g_nRegTestSignedBlocksHeight, g_nRegTestSignedBlocksHeight)     \
    X(exactRules, deployment::g_nRegTestExactRulesHeight, deployment::g_nRegTestExactRulesHeight)

// A default value holds what is in force.
struct SwitchHeights {
#define DECLARE_HEIGHT(name, global, low) decltype(global) name = global;
    SWITCH_HEIGHTS(DECLARE_HEIGHT)
#undef DECLARE_HEIGHT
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
