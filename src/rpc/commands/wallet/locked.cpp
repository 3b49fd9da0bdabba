// Payments that stay locked for some months.
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/commands/wallet/payment.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/standard.h"
#include "validation/lookups.h"
#include "wallet/balances.h"
#include "wallet/wallet.h"

#include <stdexcept>

// Its months are still to be set.
static CRecipient PaymentTo(const UniValue& address, const UniValue& amount)
{
    CRecipient recipient;
    recipient.scriptPubKey = GetScriptForDestination(DestinationFromValue(address));
    recipient.nAmount = AmountFromValue(amount);
    if (recipient.nAmount < 1) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "Invalid locked amount, minimum: 0.00000001 KOVA, maximum: 37000000 "
                           "KOVA");
    }
    return recipient;
}

static int MonthsFromValue(const UniValue& value)
{
    const int months = value.get_int();
    if (months >= 1 && months <= 120) return months;
    throw JSONRPCError(RPC_INVALID_PARAMETER,
                       "Invalid locked month, minimum: 1 month, maximum: 120 months");
}

static UniValue sendwithlock(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 3) {
        throw std::runtime_error(
            "sendwithlock \"kovaaddress\" amount month\n"
            "\nSends an amount to an address, where it stays locked for a number of months.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"kovaaddress\"    (string, required) The address to pay\n"
            "2. \"amount\"         (numeric or string, required) The amount in " +
            CURRENCY_UNIT +
            "\n"
            "3. month            (numeric, required) The number of months, 1 to 120\n" +
            PAYMENT_RESULT + HelpExampleCli("sendwithlock", "\"address\" 100 6") +
            HelpExampleRpc("sendwithlock", "\"address\", 100, 6"));
    }
    EnsureWalletIsAvailable(false);
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    EnsureWalletIsUnlocked();
    CRecipient recipient = PaymentTo(params[0], params[1]);
    recipient.nLockMonths = MonthsFromValue(params[2]);
    CWalletTx wtx;
    if (!SendPayments({recipient}, wtx)) throw JSONRPCError(RPC_WALLET_ERROR, PAYMENT_REJECTED);
    return wtx.GetHash().GetHex();
}

static UniValue sendmanywithlock(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 1) {
        const std::string example =
            "[{\"kovaaddress\":\"address1\",\"amount\":0.1,\"month\":6},"
            "{\"kovaaddress\":\"address2\",\"amount\":0.1,\"month\":6}]";
        throw std::runtime_error(
            "sendmanywithlock [{\"kovaaddress\":\"xxx\",\"amount\":xxxx, \"month\":xxxx},...] \n"
            "\nSends amounts to several addresses, where each stays locked for a number of "
            "months.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"receiveinfo\"            (array, required) The payments\n"
            "    [\n"
            "      {\n"
            "        \"kovaaddress\" : \"xxx\",  (string) The address to pay\n"
            "        \"amount\" : xxxx,        (numeric or string) The amount in " +
            CURRENCY_UNIT +
            ", for example 0.1\n"
            "        \"month\" : xxxx          (numeric) The number of months, minimum: 1 month, "
            "maximum: 120 months\n"
            "      }\n"
            "      ,...\n"
            "    ]\n" +
            PAYMENT_RESULT + HelpExampleCli("sendmanywithlock", "'" + example + "'") +
            HelpExampleRpc("sendmanywithlock", example));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    EnsureWalletIsUnlocked();
    if (params[0].isNull()) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "Invalid parameter, arguments 1 must be non-null");
    }
    const CAmount balance = GetBalance(*pwalletMain);
    std::vector<CRecipient> recipients;
    for (const UniValue& payment : params[0].get_array().getValues()) {
        const UniValue address = find_value(payment.get_obj(), "kovaaddress");
        if (!address.isStr()) {
            throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, missing kovaaddress key");
        }
        CRecipient& recipient =
            recipients.emplace_back(PaymentTo(address, find_value(payment, "amount")));
        if (recipient.nAmount > balance) {
            throw JSONRPCError(RPC_WALLET_INSUFFICIENT_FUNDS, "Insufficient funds");
        }
        const UniValue month = find_value(payment, "month");
        if (!month.isNum()) {
            throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, missing month key");
        }
        recipient.nLockMonths = MonthsFromValue(month);
    }
    CWalletTx wtx;
    if (!SendPayments(recipients, wtx)) throw JSONRPCError(RPC_WALLET_ERROR, PAYMENT_REJECTED);
    return wtx.GetHash().GetHex();
}

static UniValue getlockedtxinfo(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 2) {
        throw std::runtime_error(
            "getlockedtxinfo <txid> <kovaaddress>\n"
            "get locked information of kovaaddress from txid.");
    }
    const uint256 txid = uint256S(params[0].get_str());
    const CTxDestination wanted = DestinationFromValue(params[1]);

    LOCK2(cs_main, pwalletMain->cs_wallet);
    CTransaction tx;
    uint256 blockHash;
    if (const CWalletTx* wtx = pwalletMain->GetWalletTx(txid)) {
        tx = *wtx;
    } else {
        GetTransaction(txid, tx, Params().GetConsensus(), blockHash, true);
    }
    // The first output to the address that is still locked, else the last one.
    int position = -1;
    int64_t unlockedHeight = 0;
    const int height = GetTxHeight(txid);
    for (std::size_t i = 0; i < tx.vout.size() && unlockedHeight == 0; ++i) {
        CTxDestination destination;
        if (!ExtractDestination(tx.vout[i].scriptPubKey, destination)) continue;
        if (destination != wanted) continue;
        position = static_cast<int>(i);
        // Until a block holds it, the payment can still be replaced by one without the lock.
        if (height <= g_nChainHeight) unlockedHeight = GetLockEnd(height, tx.vout[i], tx.nVersion);
    }
    UniValue result(UniValue::VOBJ);
    PushKey(result, "txid", txid.GetHex());
    PushKey(result, "address", CQuenaryAddress(wanted).ToString());
    PushKey(result, "exist", position >= 0 ? 1 : 0);
    PushKey(result, "n", position);
    PushKey(result, "locked", unlockedHeight != 0 ? 1 : 0);
    PushKey(result, "unlockedHeight", unlockedHeight);
    return result;
}

static const CRPCCommand commands[] = {
    {"wallet", "getlockedtxinfo", getlockedtxinfo, false},
    {"wallet", "sendmanywithlock", sendmanywithlock, false, {.json = At(0)}},
    {"wallet", "sendwithlock", sendwithlock, false, {.json = At(1, 2)}},
};
static const RPCCommandRegistration registration(commands);
