#include "consensus/versionbits.h"

#include <cassert>
#include <vector>

#include "chain/blockindex.h"
#include "consensus/blockversion.h"

const std::array<DeploymentInfo, Consensus::DEPLOY_COUNT> VersionBitsDeploymentInfo = {{
    {"testdummy", true, false},
    {"csv", true, false},
    {"vip0001", true, true},
}};

namespace
{
class VersionBitsConditionChecker : public AbstractThresholdConditionChecker
{
public:
    explicit VersionBitsConditionChecker(Consensus::DeploymentPos pos) : pos(pos) {}

protected:
    bool IsSignalling(const CBlockIndex* pindex, const Consensus::Params& params) const override
    {
        return (SignalsOf(pindex->nVersion) & VersionBitsMask(params, pos)) != 0;
    }
    int64_t StartTime(const Consensus::Params& params) const override
    {
        return params.vDeploy[pos].nBeginTime;
    }
    int64_t TimeoutTime(const Consensus::Params& params) const override
    {
        return params.vDeploy[pos].nExpireTime;
    }
    int WindowBlocks(const Consensus::Params& params) const override
    {
        return VersionBitsWindow(params, pos);
    }
    int ThresholdBlocks(const Consensus::Params& params) const override
    {
        const int64_t own = params.vDeploy[pos].nThresholdBlocks;
        return own != 0 ? own : params.nActivationThreshold;
    }

private:
    const Consensus::DeploymentPos pos;
};
}  // namespace

void VersionBitsCache::Clear()
{
    for (ThresholdConditionCache& map : maps) map.clear();
}

ThresholdState AbstractThresholdConditionChecker::GetStateFor(const CBlockIndex* pindexPrev,
                                                              const Consensus::Params& params,
                                                              ThresholdConditionCache& cache) const
{
    const int window = WindowBlocks(params);
    const int threshold = ThresholdBlocks(params);
    const int64_t start = StartTime(params);
    const int64_t timeout = TimeoutTime(params);

    // All blocks of a window share the state that the window before it ended with.
    if (pindexPrev) {
        const int height = pindexPrev->nHeight;
        pindexPrev = pindexPrev->GetAncestor(height - (height + 1) % window);
    }

    std::vector<const CBlockIndex*> unknown;
    while (cache.count(pindexPrev) == 0) {
        // Before the start nothing can have happened.
        if (!pindexPrev || pindexPrev->GetPastMedianTime() < start) {
            cache[pindexPrev] = THRESHOLD_DEFINED;
            break;
        }
        unknown.push_back(pindexPrev);
        pindexPrev = pindexPrev->GetAncestor(pindexPrev->nHeight - window);
    }
    assert(cache.count(pindexPrev));
    ThresholdState state = cache[pindexPrev];

    for (; !unknown.empty(); unknown.pop_back()) {
        const CBlockIndex* last = unknown.back();
        if (state == THRESHOLD_DEFINED || state == THRESHOLD_STARTED) {
            const int64_t time = last->GetPastMedianTime();
            if (time >= timeout) {
                state = THRESHOLD_FAILED;
            } else if (state == THRESHOLD_DEFINED) {
                if (time >= start) state = THRESHOLD_STARTED;
            } else {
                int signalling = 0;
                const CBlockIndex* block = last;
                for (int i = 0; i < window; ++i, block = block->pprev) {
                    if (IsSignalling(block, params)) ++signalling;
                }
                if (signalling >= threshold) state = THRESHOLD_LOCKED_IN;
            }
        } else if (state == THRESHOLD_LOCKED_IN) {
            state = THRESHOLD_ACTIVE;
        }
        cache[last] = state;
    }
    return state;
}

ThresholdState VersionBitsState(const CBlockIndex* pindexPrev, const Consensus::Params& params,
                                Consensus::DeploymentPos pos, VersionBitsCache& cache)
{
    return VersionBitsConditionChecker(pos).GetStateFor(pindexPrev, params, cache.maps[pos]);
}

int VersionBitsWindow(const Consensus::Params& params, Consensus::DeploymentPos pos)
{
    const int64_t own = params.vDeploy[pos].nWindowBlocks;
    return own != 0 ? own : params.nConfirmationWindow;
}

uint32_t VersionBitsMask(const Consensus::Params& params, Consensus::DeploymentPos pos)
{
    return uint32_t(1) << params.vDeploy[pos].nBit;
}
