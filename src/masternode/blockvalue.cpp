// How much a coinbase may pay.
#include "masternode/blockvalue.h"
#include "consensus/chainparams.h"
#include "consensus/sporks.h"
#include "consensus/superblocks.h"
#include "masternode/governancehooks.h"
#include "masternode/sync.h"
#include "primitives/block.h"
#include "primitives/payload_class.h"
#include "util/log.h"
#include "util/tinyformat.h"
#include "validation/payees.h"

namespace
{

// Compares the coinbase with its limit and words the refusal.
bool IsWithin(CAmount actual, CAmount limit, int height, const char* reason, std::string& error)
{
    if (actual <= limit) return true;
    error = tinyformat::format("coinbase pays too much at height %d (actual=%d vs limit=%d), %s",
                               height, actual, limit, reason);
    return false;
}

}  // namespace

bool IsInBudgetWindow(int height)
{
    const Consensus::Params& params = Params().GetConsensus();
    return height >= params.nBudgetPayStartHeight &&
           height % params.nBudgetPayCycleBlocks < params.nBudgetPayWindowBlocks;
}

bool MakesPayment(const CTxOut& out, const CScript& payee, CAmount amount)
{
    return out.scriptPubKey == payee && out.nValue == amount && out.nUnlockedHeight == 0 &&
           BringsCoins(out);
}

SuperblockVerdict CheckSuperblock(const char* caller, const CTransaction& coinbase, int height,
                                  CAmount blockReward)
{
    if (!IsSporkActive(SPORK_9_SUPERBLOCKS_ENABLED)) {
        LogPrintCategory("gobject", "%s -- Superblocks are disabled, no superblocks allowed\n",
                         caller);
        return SuperblockVerdict::DISABLED;
    }
    if (!IsSuperblockTriggered(height)) {
        LogPrintCategory("gobject", "%s -- No triggered superblock detected at height %d\n", caller,
                         height);
        return SuperblockVerdict::NOT_TRIGGERED;
    }
    if (!IsSuperblockValid(coinbase, height, blockReward)) {
        LogPrintMessage("%s -- ERROR: Invalid superblock detected at height %d: %s", caller, height,
                        coinbase.ToString());
        return SuperblockVerdict::INVALID;
    }
    LogPrintCategory("gobject", "%s -- Valid superblock at height %d: %s", caller, height,
                     coinbase.ToString());
    return SuperblockVerdict::VALID;
}

bool IsBlockValueValid(const CBlock& block, int height, CAmount blockReward, std::string& error)
{
    const Consensus::Params& params = Params().GetConsensus();
    const CAmount actual = block.vtx[0].GetValueOut(false);
    const bool synced = masternodeSync.IsSynced();
    error.clear();
    if (fDebug) {
        LogPrintMessage("block.vtx[0].GetValueOut() %lld <= blockReward %lld\n", actual,
                        blockReward);
    }

    if (height < params.nSuperblockStartHeight) {
        if (!IsInBudgetWindow(height)) {
            return IsWithin(actual, blockReward, height,
                            "exceeded block reward, block is not in budget cycle window", error);
        }
        if (synced && !IsSporkActive(SPORK_13_OLD_SUPERBLOCK_FLAG)) {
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

    const CAmount superblockMaxValue = blockReward + GetSuperblockPaymentsLimit(height);
    LogPrintCategory("gobject", "block.vtx[0].GetValueOut() %lld <= nSuperblockMaxValue %lld\n",
                     actual, superblockMaxValue);
    if (!synced) {
        if (IsSuperblockHeight(height)) {
            if (fDebug) {
                LogPrintMessage(
                    "IsBlockValueValid -- WARNING: Client not synced, checking superblock max "
                    "bounds only\n");
            }
            return IsWithin(actual, superblockMaxValue, height, "exceeded superblock max value",
                            error);
        }
        return IsWithin(actual, blockReward, height,
                        "exceeded block reward, only regular blocks are allowed at this height",
                        error);
    }
    switch (CheckSuperblock("IsBlockValueValid", block.vtx[0], height, blockReward)) {
        case SuperblockVerdict::VALID:
            return true;
        case SuperblockVerdict::INVALID:
            error = tinyformat::format("invalid superblock detected at height %d", height);
            return false;
        case SuperblockVerdict::NOT_TRIGGERED:
            return IsWithin(actual, blockReward, height,
                            "exceeded block reward, no triggered superblock detected", error);
        case SuperblockVerdict::DISABLED:
            break;
    }
    return IsWithin(actual, blockReward, height, "exceeded block reward, superblocks are disabled",
                    error);
}
