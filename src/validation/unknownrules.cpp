#include "validation/unknownrules.h"

#include "chain/chain.h"
#include "consensus/blockversion.h"
#include "consensus/chainparams.h"
#include "consensus/versionbits.h"
#include "util/log.h"
#include "util/misc_warning.h"
#include "util/tinyformat.h"
#include "util/translation.h"
#include "validation/tip.h"
#include "validation/warnings.h"

#include <algorithm>
#include <array>
#include <bit>
#include <limits>
#include <map>
#include <utility>
#include <vector>

namespace
{
constexpr int SIGNAL_BITS = 29;
// Versions up to this one are older than signalling.
constexpr int32_t LAST_PLAIN_VERSION = 4;
constexpr int VERSION_CHECK_BLOCKS = 100;

// The rules that blocks signal and we do not know, as they stand after a window of blocks; one bit
// each.
struct UnknownRules {
    uint32_t lockedIn = 0;
    uint32_t active = 0;
};
// By the last block of the window.
std::map<const CBlockIndex*, UnknownRules> unknownRules;
// The alert command runs only for the first warning about versions.
bool fVersionWarned = false;
std::string versionWarning;  // the present one

// The version that our own block would have. It changes only where the window of a deployment ends,
// so a walk down a chain computes it once a window.
class ExpectedVersion
{
public:
    uint32_t Of(const CBlockIndex* block)
    {
        if (block->nHeight < validFrom) {
            const Consensus::Params& params = Params().GetConsensus();
            version = ComputeBlockVersion(block->pprev, params, true);
            validFrom = 0;
            for (int pos = 0; pos < Consensus::DEPLOY_COUNT; ++pos) {
                const int window =
                    VersionBitsWindow(params, static_cast<Consensus::DeploymentPos>(pos));
                validFrom = std::max(validFrom, block->nHeight - block->nHeight % window);
            }
        }
        return version;
    }

private:
    uint32_t version = 0;
    int validFrom = std::numeric_limits<int>::max();
};

// The unknown bits that enough blocks of the window ending here signal.
uint32_t SignalledBits(const CBlockIndex* last, int window, int threshold)
{
    std::array<int, SIGNAL_BITS> counts{};
    ExpectedVersion expected;
    for (int i = 0; i < window; ++i, last = last->pprev) {
        const uint32_t signals = SignalsOf(last->nVersion);
        uint32_t unknown = signals ? signals & ~expected.Of(last) : 0;
        for (; unknown != 0; unknown &= unknown - 1) ++counts[std::countr_zero(unknown)];
    }
    uint32_t signalled = 0;
    for (int bit = 0; bit < SIGNAL_BITS; ++bit) {
        if (counts[bit] >= threshold) signalled |= uint32_t{1} << bit;
    }
    return signalled;
}

UnknownRules GetUnknownRules(const CBlockIndex* tip)
{
    const Consensus::Params& params = Params().GetConsensus();
    const int window = params.nConfirmationWindow;
    std::vector<const CBlockIndex*> unjudged;
    const CBlockIndex* last = tip->GetAncestor(tip->nHeight - (tip->nHeight + 1) % window);
    for (; last && !unknownRules.count(last); last = last->GetAncestor(last->nHeight - window)) {
        unjudged.push_back(last);
    }
    UnknownRules rules = last ? unknownRules[last] : UnknownRules();
    for (; !unjudged.empty(); unjudged.pop_back()) {
        last = unjudged.back();
        rules.active |= rules.lockedIn;
        // Signals count from the second window on.
        rules.lockedIn =
            last->nHeight < window
                ? 0
                : SignalledBits(last, window, params.nActivationThreshold) & ~rules.active;
        unknownRules[last] = rules;
    }
    return rules;
}

// Empty when there is nothing to warn of any more.
void WarnOfVersions(const std::string& warning)
{
    if (!warning.empty() || (!versionWarning.empty() && GetMiscWarning() == versionWarning)) {
        SetMiscWarning(warning);
    }
    versionWarning = warning;
    if (!warning.empty() && !std::exchange(fVersionWarned, true)) AlertNotify(warning);
}
}  // namespace

void CheckBlockVersions(const CBlockIndex* tip)
{
    std::string warning;
    const UnknownRules rules = GetUnknownRules(tip);
    for (int bit = 0; bit < SIGNAL_BITS; ++bit) {
        if (rules.active >> bit & 1) {
            warning = tinyformat::format(
                _("Warning: unknown new rules activated (versionbit %i)").c_str(), bit);
        } else if (rules.lockedIn >> bit & 1) {
            LogPrintMessage("%s: unknown new rules are about to activate (versionbit %i)\n",
                            "UpdateTip", bit);
        }
    }

    int unexpected = 0;
    ExpectedVersion expected;
    const CBlockIndex* block = tip;
    for (int i = 0; i < VERSION_CHECK_BLOCKS && block; ++i, block = block->pprev) {
        if (block->nVersion > LAST_PLAIN_VERSION && (block->nVersion & ~expected.Of(block)) != 0) {
            ++unexpected;
        }
    }
    if (unexpected > 0) {
        LogPrintMessage("%s: %d of last 100 blocks have unexpected version\n", "UpdateTip",
                        unexpected);
    }
    if (unexpected > VERSION_CHECK_BLOCKS / 2) {
        warning =
            _("Warning: Unknown block versions being mined! It's possible unknown rules are in "
              "effect");
    }
    WarnOfVersions(warning);
}

void ForgetBlockVersions()
{
    unknownRules.clear();
}
