#include "consensus/checkpoints.h"

#include <algorithm>
#include <iterator>

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "util/time.h"

namespace
{
constexpr double SIGCHECK_FACTOR = 5.0;
}  // namespace

double Checkpoints::GuessVerificationProgress(const CCheckpointData& data,
                                              const CBlockIndex* pindex, bool fSigchecks)
{
    if (!pindex) return 0.0;
    const double factor = fSigchecks ? SIGCHECK_FACTOR : 1.0;
    const double done = pindex->nChainTx;
    const double pinned = data.nLastCheckpointTxs;
    const auto expectedSince = [&](int64_t time) {
        return factor * (double(GetSystemTimeInSeconds() - time) / 86400.0 * data.dTxPerDay);
    };

    double before;
    double after;
    if (done <= pinned) {
        before = done;
        after = pinned - done + expectedSince(data.nLastCheckpointTime);
    } else {
        before = pinned + factor * (done - pinned);
        after = expectedSince(pindex->GetBlockTime());
    }
    // A block's time may run ahead of the clock, and a header alone has no transactions.
    return before > 0 ? before / (before + std::max(0.0, after)) : 0.0;
}

bool Checkpoints::IsBeside(const std::map<int, uint256>& checkpoints, const CBlockIndex& prev,
                           const uint256& hash)
{
    const int height = prev.nHeight + 1;
    const auto after = checkpoints.upper_bound(height);
    if (after == checkpoints.begin()) return false;
    const auto& [pinned, expected] = *std::prev(after);
    if (pinned == height) return hash != expected;
    return (prev.nStatus & BLOCK_FAILED_MASK) &&
           prev.GetAncestor(pinned)->GetBlockHash() != expected;
}

CBlockIndex* Checkpoints::GetLastCheckpoint(const CCheckpointData& data)
{
    for (auto i = data.mapHeightHash.rbegin(); i != data.mapHeightHash.rend(); ++i) {
        if (CBlockIndex* index = LookupBlockIndex(i->second)) return index;
    }
    return nullptr;
}
