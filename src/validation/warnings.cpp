#include "validation/warnings.h"

#include "chain/chain.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/misc_warning.h"
#include "util/options.h"
#include "util/process.h"
#include "util/strencodings.h"
#include "util/time.h"
#include "util/tinyformat.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "validation/alerthooks.h"
#include "validation/choice.h"
#include "validation/globals.h"
#include "validation/tip.h"

#include <atomic>
#include <cassert>
#include <mutex>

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

bool IsClearlyBetter(const CBlockIndex* invalid, const CBlockIndex* tip)
{
    if (invalid->nHeight >= g_nStartJPOSHeight) {
        return invalid->nHeight > tip->nHeight + INVALID_LEAD_BLOCKS;
    }
    return tip->nHeight < g_nStartJPOSHeight &&
           invalid->GetMinedWork() >
               tip->GetMinedWork() + GetBlockProof(*tip) * INVALID_LEAD_BLOCKS;
}

bool IsLongFork(const CBlockIndex* forkTip, const CBlockIndex* base)
{
    if (forkTip->nHeight >= g_nStartJPOSHeight) {
        return forkTip->nHeight - base->nHeight > MIN_FORK_BLOCKS;
    }
    return forkTip->GetMinedWork() - base->GetMinedWork() > GetBlockProof(*base) * MIN_FORK_BLOCKS;
}
}  // namespace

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

void AlertNotify(const std::string& warning)
{
    // The text comes from outside. Without quote characters in it, it stays one word of the shell.
    RunNotifyCommand("-alertnotify", '\'' + SanitizeString(warning) + '\'');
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
    if (gui.empty()) statusBar = gui = DescribeWrongClock();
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
