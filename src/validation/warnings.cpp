#include "validation/warnings.h"

#include "chain/chain.h"
#include "consensus/blockversion.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "consensus/versionbits.h"
#include "util/log.h"
#include "util/misc_warning.h"
#include "util/options.h"
#include "util/time.h"
#include "util/tinyformat.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "validation/alerthooks.h"
#include "validation/choice.h"
#include "validation/globals.h"
#include "validation/tip.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cassert>
#include <limits>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

namespace
{
// A fork is forgotten once the chain is this much higher.
constexpr int FORK_WATCH_BLOCKS = 72;
// A fork counts from more than this many blocks' worth on, an invalid chain that much above ours.
constexpr int MIN_FORK_BLOCKS = 7;
constexpr int INVALID_LEAD_BLOCKS = 6;

std::atomic<bool> fLargeWorkForkFound{false};
std::atomic<bool> fLargeWorkInvalidChainFound{false};
// The highest recent fork and where it leaves our chain; set and cleared together.
const CBlockIndex* pindexBestForkTip = nullptr;
const CBlockIndex* pindexBestForkBase = nullptr;

// So many blocks make a payment final for most people, who then have a day to read that it is not.
constexpr int FINAL_BLOCKS = 6;
constexpr int64_t NOTICE_SECONDS = 86400;
int replacedBlocks = 0;
int replacedHeight = 0;  // of the one before them
int64_t replacedTime = 0;
const CBlockIndex* farFork = nullptr;

std::mutex chainWarningMutex;
std::string chainWarning;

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
// so whoever walks down a chain computes it once a window.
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

bool IsClearlyBetter(const CBlockIndex* invalid, const CBlockIndex* tip)
{
    if (invalid->nHeight >= g_nStartJPOSHeight) {
        return invalid->nHeight > tip->nHeight + INVALID_LEAD_BLOCKS;
    }
    return tip->nHeight < g_nStartJPOSHeight &&
           invalid->GetMinedWork() > tip->GetMinedWork() + GetBlockProof(*tip) * INVALID_LEAD_BLOCKS;
}

bool IsLongFork(const CBlockIndex* forkTip, const CBlockIndex* base)
{
    if (forkTip->nHeight >= g_nStartJPOSHeight) {
        return forkTip->nHeight - base->nHeight > MIN_FORK_BLOCKS;
    }
    return forkTip->GetMinedWork() - base->GetMinedWork() > GetBlockProof(*base) * MIN_FORK_BLOCKS;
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

void CheckForkWarningConditions()
{
    if (IsInitialBlockDownload()) return;
    const CBlockIndex* tip = chainActive.Tip();
    if (pindexBestForkTip && tip->nHeight - pindexBestForkTip->nHeight >= FORK_WATCH_BLOCKS) {
        pindexBestForkTip = pindexBestForkBase = nullptr;
    }
    const bool invalidIsBetter =
        pindexBestInvalidBlock && IsClearlyBetter(pindexBestInvalidBlock, tip);
    if (!pindexBestForkTip && !invalidIsBetter) {
        fLargeWorkForkFound = fLargeWorkInvalidChainFound = false;
        return;
    }

    if (pindexBestForkTip) {
        const std::string base = pindexBestForkBase->GetBlockHash().ToString();
        if (!fLargeWorkForkFound) {
            AlertNotify("'Warning: Large-work fork detected, forking after block " + base + "'");
        }
        LogPrintMessage(
            "%s: Warning: Large valid fork found\n  forking the chain at height %d (%s)\n  lasting "
            "to height %d (%s).\nChain state database corruption likely.\n",
            "CheckForkWarningConditions", pindexBestForkBase->nHeight, base,
            pindexBestForkTip->nHeight, pindexBestForkTip->GetBlockHash().ToString());
        fLargeWorkForkFound = true;
    } else {
        LogPrintMessage(
            pindexBestInvalidBlock->nHeight > tip->nHeight + INVALID_LEAD_BLOCKS
                ? "%s: Warning: Found invalid chain at least ~6 blocks longer than our best "
                  "chain.\nChain state database corruption likely.\n"
                : "%s: Warning: Found invalid chain which has higher work (at least ~6 blocks "
                  "worth of work) than our best chain.\nChain state database corruption likely.\n",
            "CheckForkWarningConditions");
        fLargeWorkInvalidChainFound = true;
    }
}

void CheckForkWarningConditionsOnNewFork(CBlockIndex* forkTip)
{
    const CBlockIndex* base = chainActive.FindFork(forkTip);
    if (base && (!pindexBestForkTip || forkTip->nHeight > pindexBestForkTip->nHeight) &&
        chainActive.Height() - forkTip->nHeight < FORK_WATCH_BLOCKS && IsLongFork(forkTip, base)) {
        pindexBestForkTip = forkTip;
        pindexBestForkBase = base;
    }
    CheckForkWarningConditions();
}

void ForgetForks()
{
    pindexBestForkTip = pindexBestForkBase = farFork = nullptr;
    replacedBlocks = 0;
    {
        std::lock_guard lock(chainWarningMutex);
        chainWarning.clear();
    }
    unknownRules.clear();
}

bool IsLargeWorkConflictFound()
{
    return fLargeWorkForkFound || fLargeWorkInvalidChainFound;
}

void NoteReplacedBlocks(int height, int count)
{
    if (count < FINAL_BLOCKS) return;
    replacedBlocks = count;
    replacedHeight = height;
    replacedTime = GetTime();
}

void NoteFarBranch(const CBlockIndex* fork)
{
    farFork = fork;
}

void TellOwner()
{
    std::string warning;
    const bool isLeft = farFork && chainActive.Contains(farFork) && farFork != chainActive.Tip();
    if (isLeft && !HasWayBackTo(*farFork)) {
        warning = tinyformat::format(
            _("Warning: The network has left this node's chain after block %d. The blocks since "
              "then were pruned, so this node has to load the chain anew: restart it with "
              "-reindex."),
            farFork->nHeight);
    } else if (isLeft) {
        warning = tinyformat::format(
            _("Warning: The network has left this node's chain after block %d. To follow it, enter "
              "in the console: invalidateblock %s"),
            farFork->nHeight, chainActive.Next(farFork)->GetBlockHash().ToString());
    } else if (replacedBlocks > 0 && GetTime() - replacedTime < NOTICE_SECONDS) {
        warning = tinyformat::format(
            _("Warning: The network has replaced the %d blocks after block %d. Payments in them "
              "may be gone, so look through your transactions."),
            replacedBlocks, replacedHeight);
    }
    {
        std::lock_guard lock(chainWarningMutex);
        if (chainWarning == warning) return;
        chainWarning = warning;
    }
    uiInterface.NotifyAlertChanged(uint256(), CHANGE_UPDATED);
    if (warning.empty()) return;
    LogPrintMessage("%s\n", warning);
    AlertNotify(warning);
}

std::string GetWarnings(const std::string& audience)
{
    constexpr const char* FORK_WARNING =
        "Warning: The network does not appear to fully agree! Some miners appear to be "
        "experiencing issues.";
    constexpr const char* INVALID_CHAIN_WARNING =
        "Warning: We do not appear to fully agree with our peers! You may need to upgrade, or "
        "other nodes may need to upgrade.";

    int priority = 0;
    std::string statusBar;
    std::string rpc;
    std::string gui;
    {
        std::lock_guard lock(chainWarningMutex);
        statusBar = gui = chainWarning;
    }
    if (GetBoolOption("-testsafemode")) statusBar = rpc = gui = "testsafemode enabled";
    if (const std::string warning = GetMiscWarning(); !warning.empty()) {
        priority = 1000;
        statusBar = gui = warning;
    }
    if (IsLargeWorkConflictFound()) {
        const char* const warning = fLargeWorkForkFound ? FORK_WARNING : INVALID_CHAIN_WARNING;
        priority = 2000;
        statusBar = rpc = warning;
        gui = _(warning);
    }
    if (std::string alert; GetAlertAbove(priority, alert)) statusBar = gui = alert;

    if (audience == "gui") return gui;
    if (audience == "statusbar") return statusBar;
    assert(audience == "rpc" && "GetWarnings(): invalid parameter");
    return rpc;
}
