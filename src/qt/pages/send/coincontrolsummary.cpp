/*
 * Estimates what a payment with hand-picked coins would cost. countSelectedInputs reads the coins
 * under the locks and reduces them to totals; summarizePayment needs only those totals, so it can
 * run again at each change of an amount. It goes from size to fee to change, in that order, and
 * settling the change may then correct the fee and the size.
 */
#include "qt/pages/send/coincontrolsummary.h"

#include "chain/chain.h"
#include "mempool/policy.h"
#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "qt/models/walletmodel.h"
#include "quicklock/quicklock.h"
#include "script/standard.h"
#include "serialize/serialize.h"
#include "wallet/fees.h"
#include "wallet/wallet.h"

namespace
{

constexpr unsigned int INPUT_BYTES = 148;
// The 32 bytes more are the difference between a public key of 65 bytes and a compressed one of
// 33.
constexpr unsigned int UNCOMPRESSED_INPUT_BYTES = 180;
constexpr unsigned int OUTPUT_BYTES = 47;
constexpr unsigned int OVERHEAD_BYTES = 9;  // beside the number of inputs
// What an uncompressed key adds to the bytes by which a priority is divided.
constexpr unsigned int UNCOMPRESSED_PRIORITY_BYTES = 29;
// Caps the dust limit for change: from this amount on change is kept, even if the relay fee puts
// the threshold higher.
constexpr CAmount NEVER_DUST_CHANGE = COIN / 100;

// Also false when the script has no destination, pays something other than a key, or the wallet
// lacks the public key. Such an input is counted at the smaller size.
bool paysUncompressedKey(const WalletModel& model, const CTxOut& out)
{
    CTxDestination destination;
    if (!ExtractDestination(out.scriptPubKey, destination)) return false;
    const auto* keyID = std::get_if<CKeyID>(&destination);
    CPubKey key;
    return keyID && model.getPubKey(*keyID, key) && !key.IsCompressed();
}

// Of an output whose script is as long as that of an address.
CAmount dustThreshold()
{
    // One byte for the push and 24 of data make 25, the length of a pay-to-pubkey-hash script.
    return CTxOut(0, CScript() << std::vector<unsigned char>(24)).DustThreshold(minRelayTxFee);
}

bool goesFree(const SelectedInputs& inputs, unsigned int bytes)
{
    if (!fSendFreeTransactions || bytes > MAX_FREE_TX_BYTES) return false;
    // The inputs' own bytes do not lower the priority. One uncompressed input and two outputs make
    // 180 + 94 + 10 = 284 bytes, but the divisor is 284 - 180 + 29 = 133.
    const double priority =
        inputs.priority /
        (bytes - inputs.bytes + UNCOMPRESSED_PRIORITY_BYTES * inputs.uncompressedKeys);
    return priority >=
           std::max(FREE_RELAY_PRIORITY, mempool.estimateSmartPriority(nTxConfirmTarget));
}

CAmount estimateFee(const SelectedInputs& inputs, const CCoinControl& coinControl,
                    unsigned int bytes)
{
    if (goesFree(inputs, bytes)) return 0;
    CAmount fee = GetMinimumFee(bytes, nTxConfirmTarget, mempool);
    // The user's minimum does not raise a fee of zero, whereas the lock fee below does.
    if (fee > 0) fee = std::max(fee, coinControl.nMinimumTotalFee);
    if (coinControl.fUseQuicklock) fee = std::max(fee, GetLockFee(inputs.quantity, bytes));
    return fee;
}

void settleChange(CoinControlSummary& summary, CAmount payAmount, bool mixed, bool subtractFee)
{
    // Without subtractFee the sender pays the fee on top. A negative result passes through
    // unchanged and means that the coins fall short.
    summary.change = summary.amount - payAmount - (subtractFee ? 0 : summary.fee);
    if (summary.change > 0) {
        const bool dust = summary.change < std::min(NEVER_DUST_CHANGE, dustThreshold());
        // Change would link a mixed payment to its sender.
        if (mixed || (dust && !subtractFee)) {
            // What would have been change goes to the miner, so amount still equals payment plus
            // fee. If the threshold is 546, coins of 100000 that pay 99000 at a fee of 800 leave
            // 200; the fee becomes 1000 and the change 0.
            summary.fee += std::exchange(summary.change, 0);
        } else if (dust) {
            summary.change = dustThreshold();  // the recipients make up the difference
        }
    }
    // summarizePayment had counted an output for change, which now falls away.
    if (summary.change == 0 && !subtractFee) summary.bytes -= OUTPUT_BYTES;
}

}  // namespace

SelectedInputs countSelectedInputs(const WalletModel& model, CCoinControl& coinControl)
{
    SelectedInputs inputs;
    // Returns before locking, so an empty selection never waits.
    if (!coinControl.HasSelected()) return inputs;

    LOCK2(cs_main, model.getWallet()->cs_wallet);
    std::vector<COutPoint> outpoints;
    coinControl.ListSelected(outpoints);
    std::vector<COutput> outputs;
    model.getOutputs(outpoints, outputs);
    for (const COutput& output : outputs) {
        const COutPoint outpoint(output.tx->GetHash(), output.i);
        if (model.isSpent(outpoint)) {
            // Safe for the loop, which runs over outputs and not over the selection.
            coinControl.UnSelect(outpoint);
            continue;
        }
        const CTxOut& out = output.tx->vout[output.i];
        const bool uncompressed = paysUncompressedKey(model, out);
        ++inputs.quantity;
        inputs.amount += out.nValue;
        inputs.bytes += uncompressed ? UNCOMPRESSED_INPUT_BYTES : INPUT_BYTES;
        inputs.uncompressedKeys += uncompressed;
        // A value of 100 at depth 5 adds 600. The cast comes first, so the product cannot overflow
        // an integer.
        inputs.priority += static_cast<double>(out.nValue) * (output.nDepth + 1);
    }
    return inputs;
}

CoinControlSummary summarizePayment(const SelectedInputs& inputs, const CCoinControl& coinControl,
                                    const QList<CAmount>& payAmounts, bool subtractFee)
{
    CoinControlSummary summary;
    CAmount payAmount = 0;
    for (const CAmount amount : payAmounts) {
        payAmount += amount;
        // An amount of zero is one not yet entered, not dust.
        if (amount > 0 && amount < dustThreshold()) summary.dust = true;
    }
    summary.paysSomething = payAmount > 0;
    // The price of one byte: a fee of 10000 for 1000 bytes gives 10.0. Set before the return
    // below, so it is there without any coins.
    summary.feeVariation = GetMinimumFee(1000, nTxConfirmTarget, mempool) / 1000.0;
    if (inputs.quantity == 0) return summary;

    summary.quantity = inputs.quantity;
    summary.amount = inputs.amount;
    const bool leavesChange = !subtractFee || inputs.amount != payAmount;
    // Counts at least one recipient. Two recipients and change make 3 outputs; with one compressed
    // input that is 148 + 141 + 9 + 1 = 299 bytes.
    const unsigned int outputs = std::max(payAmounts.size(), 1) + leavesChange;
    summary.bytes = inputs.bytes + OUTPUT_BYTES * outputs + OVERHEAD_BYTES +
                    GetSizeOfCompactSize(inputs.quantity);
    summary.fee = estimateFee(inputs, coinControl, summary.bytes);
    if (payAmount > 0) settleChange(summary, payAmount, coinControl.fUseMixwell, subtractFee);

    summary.afterFee = std::max<CAmount>(summary.amount - summary.fee, 0);
    // A fee no higher than the user's minimum total does not hang on the estimated size. When the
    // recipients bear the fee, the change does not hang on the fee either.
    summary.feeIsEstimate = summary.fee > 0 && coinControl.nMinimumTotalFee < summary.fee;
    summary.changeIsEstimate = summary.feeIsEstimate && summary.change > 0 && !subtractFee;
    return summary;
}
