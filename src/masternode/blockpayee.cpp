// Whom a coinbase must pay, and the payments of a coinbase that this node makes.
#include "consensus/chainparams.h"
#include "consensus/sporks.h"
#include "consensus/subsidy.h"
#include "masternode/blockvalue.h"
#include "masternode/governancehooks.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "masternode/votes.h"
#include "util/log.h"
#include "validation/payees.h"

#include <algorithm>

namespace
{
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
}  // namespace

bool IsBlockPayeeValid(const CTransaction& coinbase, int height, CAmount blockReward)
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

void FillBlockPayments(CMutableTransaction& coinbase, int height, CAmount blockReward,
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

std::string GetRequiredPaymentsString(int height)
{
    return IsSuperblockTriggered(height) ? GetSuperblockPaymentsString(height)
                                         : mnpayments.GetRequiredPaymentsString(height);
}

bool CMasternodePayments::IsTransactionValid(const CTransaction& coinbase, int height) const
{
    LOCK(cs);
    const CMasternodeBlockPayees* tally = FindTally(height);
    return !tally || tally->IsTransactionValid(coinbase);
}

void CMasternodePayments::FillBlockPayee(CMutableTransaction& coinbase, int height,
                                         CAmount blockReward, CTxOut& payment) const
{
    payment = CTxOut();
    CScript payee;
    if (!GetBlockPayee(height, payee)) {
        int candidates = 0;
        masternode_info_t next;
        if (!mnodeman.GetNextMasternodeInQueueForPayment(height, true, candidates, next)) {
            LogPrintMessage(
                "CMasternodePayments::FillBlockPayee -- Failed to detect masternode to pay\n");
            return;
        }
        payee = next.GetPayee();
    }
    payment = CTxOut(GetMasternodePayment(height, blockReward), payee);
    coinbase.vout[0].nValue -= payment.nValue;
    coinbase.vout.push_back(payment);
}

std::string CMasternodePayments::GetRequiredPaymentsString(int height) const
{
    LOCK(cs);
    const CMasternodeBlockPayees* tally = FindTally(height);
    return tally ? tally->GetRequiredPaymentsString() : "Unknown";
}

bool CMasternodeBlockPayees::IsTransactionValid(const CTransaction& coinbase) const
{
    const CAmount share = GetMasternodePayment(nBlockHeight, coinbase.GetValueOut(false));
    std::vector<const CScript*> unpaid;
    for (const CMasternodePayee& candidate : vecPayees) {
        if (candidate.GetVoteCount() < PAYMENT_VOTES_REQUIRED) continue;
        const bool paid = std::ranges::any_of(coinbase.vout, [&](const CTxOut& out) {
            return MakesPayment(out, candidate.payee, share);
        });
        if (paid) {
            LogPrintCategory("mnpayments",
                             "CMasternodeBlockPayees::IsTransactionValid -- Found required "
                             "payment\n");
            return true;
        }
        unpaid.push_back(&candidate.payee);
    }
    if (unpaid.empty()) return true;

    std::string possible;
    for (const CScript* payee : unpaid) {
        possible += (possible.empty() ? "" : ",") + PayeeToString(*payee);
    }
    LogPrintMessage(
        "CMasternodeBlockPayees::IsTransactionValid -- ERROR: Missing required payment, possible "
        "payees: '%s', amount: %f KOVA\n",
        possible, static_cast<float>(share) / COIN);
    return false;
}

std::string CMasternodeBlockPayees::GetRequiredPaymentsString() const
{
    std::string text;
    for (const CMasternodePayee& candidate : vecPayees) {
        text += tinyformat::format("%s%s:%d", text.empty() ? "" : ", ",
                                   PayeeToString(candidate.payee), candidate.GetVoteCount());
    }
    return text.empty() ? "Unknown" : text;
}
