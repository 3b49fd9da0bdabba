// The state of the rule changes that block versions signal, one window of blocks at a time.
#pragma once

#include <array>
#include <cstdint>
#include <map>

#include "consensus/params.h"

class CBlockIndex;

enum ThresholdState : int {
    THRESHOLD_DEFINED,
    THRESHOLD_STARTED,
    THRESHOLD_LOCKED_IN,
    THRESHOLD_ACTIVE,
    THRESHOLD_FAILED,
};

// The state for the blocks that follow the last block of a window; null stands for the time before
// the genesis block.
using ThresholdConditionCache = std::map<const CBlockIndex*, ThresholdState>;

struct DeploymentInfo {
    const char* name;
    // A block template may be used by clients that do not know the rules.
    bool fForceInTemplate;
    // New blocks signal only when the masternode that is paid next knows the rules.
    bool fCheckMasternodeProtocol;
};

extern const std::array<DeploymentInfo, Consensus::DEPLOY_COUNT> VersionBitsDeploymentInfo;

// Known states of all deployments. Guarded by cs_main, and cleared with the block index, to whose
// entries it points.
struct VersionBitsCache {
    std::array<ThresholdConditionCache, Consensus::DEPLOY_COUNT> maps;

    void Clear();
};

// A rule change that becomes active once enough blocks of one window have signalled it.
class AbstractThresholdConditionChecker
{
public:
    virtual ~AbstractThresholdConditionChecker() = default;

    // The state for the block that follows pindexPrev. Fills the cache, whose lock the
    // caller holds.
    ThresholdState GetStateFor(const CBlockIndex* pindexPrev, const Consensus::Params& params,
                               ThresholdConditionCache& cache) const;

protected:
    virtual bool IsSignalling(const CBlockIndex* pindex, const Consensus::Params& params) const = 0;
    virtual int64_t StartTime(const Consensus::Params& params) const = 0;
    virtual int64_t TimeoutTime(const Consensus::Params& params) const = 0;
    virtual int WindowBlocks(const Consensus::Params& params) const = 0;
    virtual int ThresholdBlocks(const Consensus::Params& params) const = 0;
};

// The state of a deployment for the block that follows pindexPrev, null for the genesis block.
ThresholdState VersionBitsState(const CBlockIndex* pindexPrev, const Consensus::Params& params,
                                Consensus::DeploymentPos pos, VersionBitsCache& cache);

// The state of a deployment only changes at heights that are a multiple of this many blocks.
int VersionBitsWindow(const Consensus::Params& params, Consensus::DeploymentPos pos);

// The bit of the block version that signals a deployment.
uint32_t VersionBitsMask(const Consensus::Params& params, Consensus::DeploymentPos pos);
