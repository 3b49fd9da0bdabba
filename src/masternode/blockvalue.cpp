// How much a coinbase may pay.
#include "masternode/blockvalue.h"
#include "consensus/chainparams.h"
#include "consensus/sporks.h"
#include "consensus/superblocks.h"
#include "masternode/governancehooks.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "util/log.h"
#include "util/tinyformat.h"
#include "validation/payees.h"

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

bool IsBlockValueValid(const CTransaction& coinbase, int height, CAmount blockReward,
                       std::string& error)
{
    error.clear();
    const bool mined = height < Params().GetConsensus().nSuperblockStartHeight;
    // Nothing is known of the old budgets.
    if (mined && IsInBudgetWindow(height)) return true;
    const CAmount limit = blockReward + (mined ? 0 : GetSuperblockPaymentsLimit(height));
    const CAmount actual = coinbase.GetValueOut(false);
    if (actual <= limit) return true;
    error = tinyformat::format("coinbase pays too much at height %d (actual=%d vs limit=%d)",
                               height, actual, limit);
    return false;
}

bool IsBlockValueExpected(const CTransaction& coinbase, int height, CAmount blockReward)
{
    const bool withinReward = coinbase.GetValueOut(false) <= blockReward;
    if (height < Params().GetConsensus().nSuperblockStartHeight) {
        return withinReward || IsSporkActive(SPORK_13_OLD_SUPERBLOCK_FLAG);
    }
    switch (CheckSuperblock("IsBlockValueExpected", coinbase, height, blockReward)) {
        case SuperblockVerdict::VALID:
            return true;
        case SuperblockVerdict::INVALID:
            return false;
        default:
            return withinReward;
    }
}
