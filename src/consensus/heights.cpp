/*
 * Gives the heights and production constants their values. Several depend on each other, and
 * FindFaultOfHeights and FindFaultOfSuperblocks in selfcheck.cpp compare them, so change them
 * together.
 */
#include "consensus/heights.h"

#include "consensus/chainparams.h"

int g_nCriticalHeight = 807085;
int64_t g_nCriticalReward = 2'100'000'000'000'000;
int g_nOlvashDiffOffset = 100;

int g_nProtocolV1Height = 809220;
int g_nProtocolV2Height = 943809;
int g_nForbidOldVersionHeight = 1101183;

// Must be one above a multiple of g_nMasternodeJPosCount: 1092826 = 9 * 121425 + 1.
int g_nStartJPOSHeight = 1092826;
int g_nSaveMasternodePayeeHeight = 1088804;

int g_nAdjustMiningRewardHeight = 1109103;
int64_t nMiningIncentives = 310'662'692;
int64_t nJPOSAdjustMiningIncentives = 345'180'768;

// Neighbouring multiples of the superblock cycle, one on each side of g_nStartJPOSHeight: 65 *
// 16616 and 66 * 16616.
int nPOWBeforeJPOSLastSuperblock = 1080040;
int nPOWAfterJPOSfirstSuperblock = 1096656;

int g_nMasternodeJPosCount = 9;
int g_nMasternodeMinCount = 3;
int g_nMasternodeCanBeSelectedTime = 259200;
int g_nCanSelectMasternodeHeight = 10000;
int g_nPushForwardHeight = 18;
int g_nTimeoutPushForwardHeight = 30;
int g_nMinerBlockTimeout = 600;
int g_nMaxTimeoutCount = 3;

int64_t g_nAllowableErrorTime = 60;
int g_nAdjacentBlockInterval = 28;
int g_nKnownSignerBlocks = 1000;
int nJposSleeptime = 50;
bool g_fProduceOnceOnDemand = true;

int g_nMaintenanceSleeptime = 1000;

const char* g_pszRegTestSporkKey = "";
constinit std::vector<COutPointData> g_vRegTestOfficialMasternodes;
int g_nRegTestMixwellMaxPoolTx = 0;
int g_nRegTestSignedBlocksHeight = 0;

bool IsProtocolV0(const int& nHeight)
{
    return nHeight < g_nProtocolV1Height;
}
