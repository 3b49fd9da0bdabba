#include "rpc/commands/wallet/payment.h"

#include "chain/chain.h"
#include "connections/connman.h"
#include "rpc/caller.h"
#include "rpc/commands/node/connman.h"
#include "rpc/protocol.h"
#include "rpc/util.h"
#include "script/standard.h"
#include "util/money.h"
#include "util/tinyformat.h"
#include "validation/lookups.h"
#include "validation/tx_check.h"
#include "wallet/balances.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <string>
#include <vector>

const char* const PAYMENT_REJECTED =
    "Error: The transaction was rejected! This might happen if some of the coins in your wallet "
    "were already spent, such as if you used a copy of wallet.dat and coins were spent in the copy "
    "but not marked as spent here.";

const char* const PAYMENT_RESULT =
    "\nResult:\n"
    "\"transactionid\"    (string) The transaction id. The payment is sent once a peer takes it; "
    "until then gettransaction calls it \"unsent\"\n"
    "\nExamples:\n";

// Whether it spends coins from before the fork block, which the chain no longer lets move.
static bool SpendsSealedCoins(const CTransaction& tx)
{
    std::vector<int> heights;
    for (const CTxIn& txin : tx.vin) heights.push_back(GetTxHeight(txin.prevout.hash));
    return ExistForbidTxin(chainActive.Height() + 1, heights);
}

CAmount PaymentFromValue(const UniValue& value)
{
    const CAmount amount = AmountFromValue(value);
    if (amount == 0) throw JSONRPCError(RPC_TYPE_ERROR, "Invalid amount for send");
    return amount;
}

CAmount TotalOf(const std::vector<CRecipient>& recipients)
{
    CAmount total = 0;
    for (const CRecipient& recipient : recipients) {
        total = std::min(total + recipient.nAmount, MAX_MONEY + 1);
    }
    return total;
}

void EnsureCanBroadcast()
{
    EnsureRPCCallerWaits();
    if (pwalletMain->GetBroadcastTransactions()) EnsureConnman();
}

bool CommitPayment(CWalletTx& wtx, CReserveKey& changeKey, bool quicklock)
{
    EnsureRPCCallerWaits();  // to build and sign it may have taken long
    const CommitResult result =
        pwalletMain->CommitTransaction(wtx, changeKey, g_connman.get(), {.quicklock = quicklock});
    if (result.state == CommitResult::NOT_STORED) {
        throw JSONRPCError(RPC_WALLET_ERROR, "Error: " + DescribeNotStored());
    }
    return bool{result};
}

bool SendPayments(const std::vector<CRecipient>& recipients, CWalletTx& wtx, bool quicklock,
                  bool mixedCoins)
{
    const CAmount total = TotalOf(recipients);
    if (total > GetBalance(*pwalletMain)) {
        throw JSONRPCError(RPC_WALLET_INSUFFICIENT_FUNDS, "Insufficient funds");
    }
    EnsureCanBroadcast();

    CReserveKey changeKey(pwalletMain);
    CAmount fee = 0;
    int changePosition = -1;
    std::string error;
    if (!pwalletMain->CreateTransaction(
            recipients, wtx, changeKey, fee, changePosition, error,
            {.type = mixedCoins ? ONLY_DENOMINATED : ALL_COINS, .quicklock = quicklock})) {
        const bool feeOnTop = std::none_of(
            recipients.begin(), recipients.end(),
            [](const CRecipient& recipient) { return recipient.fSubtractFeeFromAmount; });
        if (feeOnTop && total + fee > GetBalance(*pwalletMain)) {
            error = tinyformat::format(
                "Error: This transaction requires a transaction fee of at least %s because of its "
                "amount, complexity, or use of recently received funds!",
                FormatMoney(fee));
        }
        throw JSONRPCError(RPC_WALLET_ERROR, error);
    }
    return CommitPayment(wtx, changeKey, quicklock);
}

void PayToDestination(const CTxDestination& destination, CAmount value, bool subtractFee,
                      CWalletTx& wtx, bool quicklock, bool mixedCoins)
{
    if (value <= 0) throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid amount");

    CRecipient recipient;
    recipient.scriptPubKey = GetScriptForDestination(destination);
    recipient.nAmount = value;
    recipient.fSubtractFeeFromAmount = subtractFee;
    if (SendPayments({recipient}, wtx, quicklock, mixedCoins)) return;
    throw JSONRPCError(RPC_WALLET_ERROR, SpendsSealedCoins(wtx)
                                             ? "Error: The transaction was rejected! The "
                                               "transaction (partial) amount has been sealed."
                                             : PAYMENT_REJECTED);
}

void AttachText(CWalletTx& wtx, const char* key, const UniValue& params, std::size_t position)
{
    if (params.size() <= position || params[position].isNull()) return;
    const std::string& text = params[position].get_str();
    if (!text.empty()) wtx.mapValue[key] = text;
}
