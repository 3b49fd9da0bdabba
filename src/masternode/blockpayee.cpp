// What the votes make of a coinbase: whom it must pay, and the payment of a new one.
#include "consensus/subsidy.h"
#include "masternode/governancehooks.h"
#include "masternode/list.h"
#include "masternode/rules.h"
#include "masternode/votes.h"
#include "util/log.h"

#include <algorithm>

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
        // The output whose payee goes on record.
        if (coinbase.vout.size() > 1 && MakesPayment(coinbase.vout[1], candidate.payee, share)) {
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
        if (candidate.GetVoteCount() == 0) continue;
        text += tinyformat::format("%s%s:%d", text.empty() ? "" : ", ",
                                   PayeeToString(candidate.payee), candidate.GetVoteCount());
    }
    return text.empty() ? "Unknown" : text;
}
