// The heights at which the chain's rules change, and the constants of block production.
//
// They are the same on every network. The program only reads them; the test support library lowers
// them before anything runs, so that a test chain reaches every rule within seconds.
#pragma once

#include <cstdint>
#include <vector>

struct COutPointData;

// The fork block: made without proof of work, it creates g_nCriticalReward. Outputs from below it
// may not be spent from g_nProtocolV2Height on.
extern int g_nCriticalHeight;
extern int64_t g_nCriticalReward;
// Length of each of the two difficulty windows that follow the fork block.
extern int g_nOlvashDiffOffset;

// Here the rules for transaction versions change.
extern int g_nProtocolV1Height;
// From here registrations and issues burn coins.
extern int g_nProtocolV2Height;
// Peers of old versions are refused once the active chain is this high.
extern int g_nForbidOldVersionHeight;

// The first block that a masternode produces in its turn. Blocks below it are mined.
extern int g_nStartJPOSHeight;
// From here the payees of masternodes are recorded.
extern int g_nSaveMasternodePayeeHeight;

// The base incentive of a produced block, before and from the adjustment height (compared with the
// previous block's height).
extern int g_nAdjustMiningRewardHeight;
extern int64_t nMiningIncentives;
extern int64_t nJPOSAdjustMiningIncentives;

// The last superblock of the mined chain, and the one that its schedule would have had next.
extern int nPOWBeforeJPOSLastSuperblock;
extern int nPOWAfterJPOSfirstSuperblock;

// Seats of one production loop, and the fewest that a loop may have.
extern int g_nMasternodeJPosCount;
extern int g_nMasternodeMinCount;
// A producer's collateral is this many seconds old, and it was paid within this many blocks.
extern int g_nMasternodeCanBeSelectedTime;
extern int g_nCanSelectMasternodeHeight;
// The loop starts at the time of the block this far below the tip; each timeout moves the block
// that seeds the scores back by g_nTimeoutPushForwardHeight.
extern int g_nPushForwardHeight;
extern int g_nTimeoutPushForwardHeight;
// Seconds without a new block that count as one timeout, and the timeouts after which only official
// masternodes produce.
extern int g_nMinerBlockTimeout;
extern int g_nMaxTimeoutCount;

// Seconds that a produced block's time may run ahead of the local clock, and that it must keep from
// its parent's.
extern int64_t g_nAllowableErrorTime;
extern int g_nAdjacentBlockInterval;
// Who signed one of so many produced blocks is known to the chain; see validation/signers.h.
extern int g_nKnownSignerBlocks;
// Milliseconds between two looks of the production threads.
extern int nJposSleeptime;
// On a network that makes blocks on demand, a producer thread ends after its first block.
extern bool g_fProduceOnceOnDemand;

// Milliseconds between two rounds of the masternode maintenance thread.
extern int g_nMaintenanceSleeptime;

// What the regression-test network is without: the public spork key in hexadecimal, the collaterals
// of official masternodes, the size of a mixing session, and a height at which produced blocks
// begin to be signed whole. SelectParams hands them to Params().
extern const char* g_pszRegTestSporkKey;
extern std::vector<COutPointData> g_vRegTestOfficialMasternodes;
extern int g_nRegTestMixwellMaxPoolTx;
extern int g_nRegTestSignedBlocksHeight;

// True below g_nProtocolV1Height.
bool IsProtocolV0(const int& nHeight);
