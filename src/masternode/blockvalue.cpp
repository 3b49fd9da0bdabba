#include "consensus/chainparams.h"
#include "governance/schedule.h"
#include "governance/spork.h"
#include "masternode/payments.h"
#include "masternode/sync.h"
#include "primitives/block.h"
#include "util/log.h"
#include "util/tinyformat.h"

namespace {

// Compares the coinbase with its limit and words the refusal.
bool IsWithin(CAmount actual, CAmount limit, int height, const char* reason, std::string& error)
{
    if (actual <= limit) return true;
    error = tinyformat::format("coinbase pays too much at height %d (actual=%d vs limit=%d), %s",
                               height, actual, limit, reason);
    return false;
}

bool IsInBudgetWindow(int height, const Consensus::Params& params)
{
    return height >= params.nBudgetPayStartHeight &&
           height % params.nBudgetPayCycleBlocks < params.nBudgetPayWindowBlocks;
}

}  // namespace

bool IsBlockValueValid(const CBlock& block, int height, CAmount blockReward, std::string& error)
{
    const Consensus::Params& params = Params().GetConsensus();
    const CAmount actual = block.vtx[0].GetValueOut(false);
    const bool synced = masternodeSync.IsSynced();
    error.clear();

    if (height < params.nSuperblockStartHeight) {
        if (!IsInBudgetWindow(height, params)) {
            return IsWithin(actual, blockReward, height,
                            "exceeded block reward, block is not in budget cycle window", error);
        }
        if (synced && !sporkManager.IsSporkActive(SPORK_13_OLD_SUPERBLOCK_FLAG)) {
            LogPrintCategory("gobject",
                             "IsBlockValueValid -- Client synced but budget spork is disabled, "
                             "checking block value against block reward\n");
            return IsWithin(actual, blockReward, height,
                            "exceeded block reward, budgets are disabled", error);
        }
        LogPrintCategory("gobject",
                         "IsBlockValueValid -- WARNING: Skipping budget block value checks, "
                         "accepting block\n");
        return true;
    }

    if (!synced) {
        if (IsSuperblockHeight(height)) {
            return IsWithin(actual, blockReward + GetSuperblockPaymentsLimit(height), height,
                            "exceeded superblock max value", error);
        }
        return IsWithin(actual, blockReward, height,
                        "exceeded block reward, only regular blocks are allowed at this height",
                        error);
    }
    if (sporkManager.IsSporkActive(SPORK_9_SUPERBLOCKS_ENABLED)) {
        LogPrintCategory("gobject",
                         "IsBlockValueValid -- No triggered superblock detected at height %d\n",
                         height);
        return IsWithin(actual, blockReward, height,
                        "exceeded block reward, no triggered superblock detected", error);
    }
    LogPrintCategory("gobject",
                     "IsBlockValueValid -- Superblocks are disabled, no superblocks allowed\n");
    return IsWithin(actual, blockReward, height, "exceeded block reward, superblocks are disabled",
                    error);
}
