#include "qt/window/syncestimate.h"

#include "consensus/chainparams.h"
#include "consensus/heights.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr int64_t SPAN_MILLISECONDS = 500'000;
constexpr size_t MAX_SAMPLES = 5000;
// Keeps the quotient of a tiny progress within what an integer holds.
constexpr double MAX_SECONDS_LEFT = 1e12;
}  // namespace

std::optional<SyncEstimate::Rate> SyncEstimate::add(int64_t milliseconds, double progress)
{
    samples.push_front({milliseconds, progress});
    const Sample earlier = *std::find_if(samples.begin(), samples.end() - 1, [&](const Sample& s) {
        return s.milliseconds < milliseconds - SPAN_MILLISECONDS;
    });
    if (samples.size() > MAX_SAMPLES) samples.pop_back();

    const double seconds = (milliseconds - earlier.milliseconds) / 1000.0;
    if (seconds <= 0 || progress <= samples.back().progress) return std::nullopt;
    const double gain = progress - earlier.progress;
    Rate rate{std::abs(gain) / seconds * 3600, std::nullopt};
    if (gain > 0) rate.secondsLeft = std::min(seconds * (1 - progress) / gain, MAX_SECONDS_LEFT);
    return rate;
}

int64_t BlocksExpectedIn(int64_t seconds, int height)
{
    const auto& rules = Params().GetConsensus();
    return seconds /
           (height < g_nStartJPOSHeight ? rules.nPowBlockSpacing : rules.nJposBlockSpacing);
}
