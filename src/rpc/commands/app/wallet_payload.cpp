#include "rpc/commands/app/wallet_payload.h"

#include "payload/limits.h"
#include "rpc/caller.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/commands/wallet/payment.h"
#include "rpc/protocol.h"
#include "rpc/util.h"
#include "util/money.h"
#include "util/tinyformat.h"
#include "wallet/balances.h"
#include "wallet/walletmain.h"

void EnsureAdmin(const std::string& adminAddress)
{
    if (IsAdmin(*pwalletMain, adminAddress)) return;
    throw JSONRPCError(RPC_NOT_ADMIN, "You are not the admin");
}

void EnsureWalletCanSend()
{
    EnsureWalletIsUnlocked();
    EnsureCanBroadcast();
}

void EnsureCoins(CAmount carried)
{
    if (GetBalance(*pwalletMain) > carried) return;
    throw JSONRPCError(RPC_INSUFFICIENT_KOVA_FUNDS, "Insufficient kova funds");
}

CAmount GetBurnOrFail()
{
    if (const auto burn = GetNextBurn()) return *burn;
    throw JSONRPCError(RPC_INVALID_CANCELLED_AMOUNT, "Invalid cancelled kova amount");
}

std::string WarnOfBurn()
{
    return tinyformat::format("Each call burns %s %s for good, that of an example too.\n",
                              FormatMoney(GetNextBurn().value_or(MAX_BURN)), CURRENCY_UNIT);
}

CWalletTx SendOrFail(const char* action, const PayloadPayment& payment)
{
    const PayloadResult result = SendPayload(*pwalletMain, payment, EnsureRPCCallerWaits);
    if (result.sent) return result.wtx;
    std::string error = result.reason;
    if (result.coinsFallShort) {
        error = tinyformat::format(
            "Error: Insufficient kova funds, this transaction requires a transaction fee of at "
            "least %s!",
            FormatMoney(result.fee));
    } else if (error.empty()) {
        error = tinyformat::format(
            "Error: %s failed, please check your wallet and try again later!", action);
    }
    throw JSONRPCError(RPC_WALLET_ERROR, error);
}

UniValue TxIdToJSON(const CWalletTx& wtx)
{
    UniValue result(UniValue::VOBJ);
    PushKey(result, "txId", wtx.GetHash().GetHex());
    return result;
}

const char* const TX_ID_RESULT =
    "\nResult:\n"
    "{\n"
    "  \"txId\" : \"hash\"    (string) The transaction id. It is sent once a peer takes it; until "
    "then gettransaction calls it \"unsent\"\n"
    "}\n"
    "\nExamples:\n";
