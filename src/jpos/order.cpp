#include "jpos/order.h"

#include "crypto/hash.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <utility>

namespace
{
uint256 Score(const CPubKey& collateralKey, uint32_t scoreTime)
{
    CHashWriter hasher(SER_GETHASH, 0);
    hasher << Hash(collateralKey.begin(), collateralKey.end()) << scoreTime;
    return hasher.GetHash();
}

// The output function of xorshift64*, on a counter instead of a running state.
void Shuffle(JposTier& candidates, uint32_t scoreTime)
{
    constexpr uint64_t MULTIPLIER = 0x2545F4914F6CDD1D;
    for (uint64_t i = 0; i < candidates.size(); ++i) {
        uint64_t x = (uint64_t{scoreTime} << 32) + i * MULTIPLIER;
        x ^= x >> 12;
        x ^= x << 25;
        x ^= x >> 27;
        std::swap(candidates[i], candidates[i + x * MULTIPLIER % (candidates.size() - i)]);
    }
}

void LogOrder(const JposTier& candidates, uint32_t scoreTime, const char* label)
{
    LogPrintMessage("JPOS_Message:%s(size:%d) after sort:\n", label, candidates.size());
    for (size_t i = 0; i < candidates.size(); ++i) {
        const char* mark = GetLogMark(i);
        if (!mark) return;
        const JposCandidate& mn = *candidates[i];
        LogPrintMessage(
            "JPOS_Info:%s%s[%d]:ip:%s,collateralAddress:%s,nScoreTime:%d,nPayeeBlockTime:%d,"
            "nPayeeTimes:%d,lastHeight:%d,nState:%d\n",
            mark, label, i, mn.addr.ToStringIP(), mn.pubKeyCollateralAddress.GetID().ToString(),
            scoreTime, mn.paid.blockTime, mn.paid.nPayeeTimes, mn.paid.nHeight, mn.nState);
    }
}
}  // namespace

void SortMasternodeByScore(JposTier& candidates, uint32_t scoreTime, const char* label)
{
    // No two scores are equal, since no two candidates share their key.
    std::vector<std::pair<uint256, const JposCandidate*>> scored;
    scored.reserve(candidates.size());
    for (const JposCandidate* mn : candidates) {
        scored.emplace_back(Score(mn->pubKeyCollateralAddress, scoreTime), mn);
    }
    std::ranges::sort(scored, [](const auto& a, const auto& b) {
        return std::memcmp(a.first.begin(), b.first.begin(), a.first.size()) < 0;
    });
    std::ranges::transform(scored, candidates.begin(), [](const auto& s) { return s.second; });
    LogOrder(candidates, scoreTime, label);
    Shuffle(candidates, scoreTime);
}

std::array<JposTier, JPOS_TIERS> SplitIntoTiers(const JposTier& candidates, int height)
{
    const uint32_t half = candidates.size() / 2;
    std::array<JposTier, JPOS_TIERS> tiers;
    for (const JposCandidate* mn : candidates) {
        const uint32_t sincePaid = height - mn->paid.nHeight;
        tiers[sincePaid <= half ? 0 : sincePaid <= 2 * half ? 1 : 2].push_back(mn);
    }
    return tiers;
}

std::array<TierSeats, JPOS_TIERS> DivideSeats(const std::array<int, JPOS_TIERS>& sizes, int seats)
{
    const int total = std::reduce(sizes.begin(), sizes.end());
    std::array<TierSeats, JPOS_TIERS> tiers;
    int left = seats;
    for (size_t i = 0; i < JPOS_TIERS; ++i) {
        // In floating point and dividing first: its rounding is part of the rule.
        tiers[i].share = static_cast<int>(static_cast<double>(sizes[i]) / total * seats);
        left -= tiers[i].share;
    }
    for (size_t i = 0; i < JPOS_TIERS; ++i) {
        if (left > 0) tiers[i].increase = std::min(left, sizes[i] - tiers[i].share);
        left -= tiers[i].increase;
        tiers[i].taken = std::min(tiers[i].share + tiers[i].increase, sizes[i]);
    }
    return tiers;
}
