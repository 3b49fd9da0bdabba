/*
 * Copies the program's switch heights, offers tests lowered sets of them, and swaps such a set
 * into the globals for the life of a ScopedHeights. LowHeights and MinedHeights start from the
 * values in force and return a changed copy without touching the globals. Here PutInForce does the
 * writing, once when a ScopedHeights begins and once when it ends.
 */
#include "support/heights.h"

#include "consensus/deployment.h"
#include "consensus/heights.h"

SwitchHeights::SwitchHeights()
    : critical(g_nCriticalHeight),
      protocolV1(g_nProtocolV1Height),
      protocolV2(g_nProtocolV2Height),
      forbidOldVersion(g_nForbidOldVersionHeight),
      savePayees(g_nSaveMasternodePayeeHeight),
      startJpos(g_nStartJPOSHeight),
      adjustReward(g_nAdjustMiningRewardHeight),
      lastMinedSuperblock(nPOWBeforeJPOSLastSuperblock),
      firstProducedSuperblock(nPOWAfterJPOSfirstSuperblock),
      selectableAge(g_nMasternodeCanBeSelectedTime),
      selectablePayment(g_nCanSelectMasternodeHeight),
      minerTimeout(g_nMinerBlockTimeout),
      knownSignerBlocks(g_nKnownSignerBlocks),
      produceOnce(g_fProduceOnceOnDemand),
      maintenanceSleep(g_nMaintenanceSleeptime),
      sporkKey(g_pszRegTestSporkKey),
      official(g_vRegTestOfficialMasternodes),
      mixingPoolSize(g_nRegTestMixwellMaxPoolTx),
      signedBlocks(g_nRegTestSignedBlocksHeight),
      exactRules(deployment::g_nRegTestExactRulesHeight)
{
}

SwitchHeights LowHeights()
{
    // Fields not set below, such as minerTimeout and sporkKey, keep the value in force at the time
    // of the call.
    SwitchHeights heights;
    heights.critical = 0;
    heights.protocolV1 = 5;
    heights.protocolV2 = 10;
    heights.savePayees = 20;
    // One above a multiple of the seats in a loop, as on the main network.
    heights.startJpos = 199;
    heights.forbidOldVersion = 208;
    heights.adjustReward = 217;
    // The two superblock heights lie on either side of startJpos: 190 is still below 199, and 200
    // is above it.
    heights.lastMinedSuperblock = 190;
    heights.firstProducedSuperblock = 200;
    heights.selectableAge = 300;
    // Nobody is paid before the first coinbase has matured.
    heights.selectablePayment = 60;
    heights.produceOnce = false;
    heights.maintenanceSleep = 1;
    heights.mixingPoolSize = 3;
    return heights;
}

SwitchHeights MinedHeights()
{
    SwitchHeights heights = LowHeights();
    heights.startJpos = heights.forbidOldVersion = heights.adjustReward = 1000000;
    // Left at 200, it would lie far below startJpos, among the mined blocks.
    heights.firstProducedSuperblock = heights.startJpos;
    return heights;
}

static void PutInForce(const SwitchHeights& heights)
{
    g_nCriticalHeight = heights.critical;
    g_nProtocolV1Height = heights.protocolV1;
    g_nProtocolV2Height = heights.protocolV2;
    g_nForbidOldVersionHeight = heights.forbidOldVersion;
    g_nSaveMasternodePayeeHeight = heights.savePayees;
    g_nStartJPOSHeight = heights.startJpos;
    g_nAdjustMiningRewardHeight = heights.adjustReward;
    nPOWBeforeJPOSLastSuperblock = heights.lastMinedSuperblock;
    nPOWAfterJPOSfirstSuperblock = heights.firstProducedSuperblock;
    g_nMasternodeCanBeSelectedTime = heights.selectableAge;
    g_nCanSelectMasternodeHeight = heights.selectablePayment;
    g_nMinerBlockTimeout = heights.minerTimeout;
    g_nKnownSignerBlocks = heights.knownSignerBlocks;
    g_fProduceOnceOnDemand = heights.produceOnce;
    g_nMaintenanceSleeptime = heights.maintenanceSleep;
    g_pszRegTestSporkKey = heights.sporkKey;
    g_vRegTestOfficialMasternodes = heights.official;
    g_nRegTestMixwellMaxPoolTx = heights.mixingPoolSize;
    g_nRegTestSignedBlocksHeight = heights.signedBlocks;
    deployment::g_nRegTestExactRulesHeight = heights.exactRules;
}

ScopedHeights::ScopedHeights(const SwitchHeights& heights)
{
    // The member that keeps the old values is built ahead of this body, so it copies the globals
    // before they are overwritten.
    PutInForce(heights);
}

ScopedHeights::~ScopedHeights()
{
    // Scopes that overlap must end in reverse order, as each puts back what it found when it
    // began.
    PutInForce(before);
}
