#include "masternode/coinbase.h"

#include "consensus/chainparams.h"
#include "consensus/sporkhooks.h"
#include "consensus/superblocks.h"
#include "masternode/governancehooks.h"
#include "masternode/votes.h"
#include "util/log.h"

namespace
{
// Before there were superblocks, budgets could be paid at these heights.
bool IsInBudgetWindow(int height)
{
    const Consensus::Params& params = Params().GetConsensus();
    return height >= params.nBudgetPayStartHeight &&
           height % params.nBudgetPayCycleBlocks < params.nBudgetPayWindowBlocks;
}

// Nothing is known of the old budgets, so a spork says whether their blocks pass.
bool MayBeBudgetBlock()
{
    if (!IsSporkActive(SPORK_13_OLD_SUPERBLOCK_FLAG)) {
        LogPrintCategory("gobject",
                         "IsBlockPayeeValid -- ERROR: Client synced but budget spork is disabled "
                         "and masternode payment is invalid\n");
        return false;
    }
    LogPrintCategory(
        "gobject",
        "IsBlockPayeeValid -- WARNING: Probably valid budget block, have no data, accepting\n");
    return true;
}

enum class SuperblockVerdict { DISABLED, NOT_TRIGGERED, VALID, INVALID };

// Whether a superblock is due, and whether the coinbase pays it. Logs under the caller's name.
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
}  // namespace

bool CoinbaseRules::IsValueValid(const CTransaction& coinbase, int height, CAmount blockReward,
                                 std::string& error)
{
    error.clear();
    const bool mined = height < Params().GetConsensus().nSuperblockStartHeight;
    // Nothing is known of the old budgets.
    if (mined && IsInBudgetWindow(height)) return true;
    const CAmount limit = blockReward + (mined ? 0 : GetSuperblockPaymentsLimit(height));
    const CAmount actual = coinbase.GetValueOut(false);
    if (actual <= limit) return true;
    const char* bound = "block reward, only regular blocks are allowed at this height";
    if (mined) bound = "block reward, block is not in budget cycle window";
    if (limit > blockReward) bound = "superblock max value";
    error = tinyformat::format(
        "coinbase pays too much at height %d (actual=%d vs limit=%d), exceeded %s", height, actual,
        limit, bound);
    return false;
}

bool CoinbaseRules::IsValueExpected(const CTransaction& coinbase, int height, CAmount blockReward)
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

bool CoinbaseRules::IsPayeeValid(const CTransaction& coinbase, int height, CAmount blockReward)
{
    const bool beforeSuperblocks = height < Params().GetConsensus().nSuperblockStartHeight;
    if (!beforeSuperblocks) {
        const auto verdict = CheckSuperblock("IsBlockPayeeValid", coinbase, height, blockReward);
        if (verdict == SuperblockVerdict::VALID) return true;
        if (verdict == SuperblockVerdict::INVALID) return false;
    }
    if (mnpayments.IsTransactionValid(coinbase, height)) {
        LogPrintCategory("mnpayments",
                         "IsBlockPayeeValid -- Valid masternode payment at height %d: %s", height,
                         coinbase.ToString());
        return true;
    }
    if (beforeSuperblocks && IsInBudgetWindow(height)) return MayBeBudgetBlock();
    if (IsSporkActive(SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT)) {
        LogPrintMessage(
            "IsBlockPayeeValid -- ERROR: Invalid masternode payment detected at height %d: %s",
            height, coinbase.ToString());
        return false;
    }
    LogPrintMessage(
        "IsBlockPayeeValid -- WARNING: Masternode payment enforcement is disabled, accepting any "
        "payee\n");
    return true;
}

void CoinbaseRules::FillPayments(CMutableTransaction& coinbase, int height, CAmount blockReward,
                                 CTxOut& masternodePayment, std::vector<CTxOut>& superblockPayments)
{
    if (IsSporkActive(SPORK_9_SUPERBLOCKS_ENABLED) && IsSuperblockTriggered(height)) {
        LogPrintCategory(
            "gobject", "FillBlockPayments -- triggered superblock creation at height %d\n", height);
        CreateSuperblock(coinbase, height, superblockPayments);
        return;
    }
    if (!IsSporkActive(SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT)) return;
    mnpayments.FillBlockPayee(coinbase, height, blockReward, masternodePayment);
    LogPrintCategory(
        "mnpayments",
        "FillBlockPayments -- nBlockHeight %d blockReward %lld txoutMasternodeRet %s txNew %s",
        height, blockReward, masternodePayment.ToString(), coinbase.ToString());
}
