// Paying coins of the wallet to one address.
#include "chain/chain.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "rpc/wallet_common.h"
#include "rpc/wallet_payment.h"
#include "script/standard.h"
#include "wallet/wallet.h"

#include <stdexcept>

// The part that sendtoaddress and quicklocktoaddress have in common.
static UniValue Send(const UniValue& params, bool quicklock)
{
    const CTxDestination destination = DestinationFromValue(params[0]);
    const CAmount amount = AmountFromValue(params[1]);
    if (amount == 0) throw JSONRPCError(RPC_TYPE_ERROR, "Invalid amount for send");
    CWalletTx wtx;
    AttachText(wtx, "comment", params, 2);
    AttachText(wtx, "to", params, 3);
    const bool subtractFee = FlagFromParams(params, 4);
    quicklock |= FlagFromParams(params, 5);
    const bool mixedCoins = FlagFromParams(params, 6);
    EnsureWalletIsUnlocked();
    PayToDestination(destination, amount, subtractFee, wtx, quicklock, mixedCoins);
    return wtx.GetHash().GetHex();
}

static UniValue sendtoaddress(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 2 || params.size() > 7) {
        throw std::runtime_error(
            "sendtoaddress \"kovaaddress\" amount ( \"comment\" \"comment-to\" "
            "subtractfeefromamount use_ql use_mw )\n"
            "\nSends an amount to an address.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"kovaaddress\"          (string, required) The address to pay\n"
            "2. \"amount\"               (numeric or string, required) The amount in " +
            CURRENCY_UNIT +
            "\n"
            "3. \"comment\"              (string, optional) What the payment is for; only your "
            "wallet keeps it\n"
            "4. \"comment-to\"           (string, optional) Who is paid; only your wallet keeps "
            "it\n"
            "5. subtractfeefromamount  (boolean, optional, default=false) Take the fee out of the "
            "amount\n"
            "6. \"use_ql\"               (boolean, optional, default=false) Send it as a Quicklock "
            "transaction\n"
            "7. \"use_mw\"               (boolean, optional, default=false) Spend only mixed "
            "coins\n"
            "\nResult:\n"
            "\"transactionid\"    (string) The transaction id\n"
            "\nExamples:\n" +
            HelpExampleCli("sendtoaddress", "\"address\" 0.1") +
            HelpExampleCli("sendtoaddress", "\"address\" 0.1 \"rent\" \"Ada\"") +
            HelpExampleCli("sendtoaddress", "\"address\" 0.1 \"\" \"\" true") +
            HelpExampleRpc("sendtoaddress", "\"address\", 0.1, \"rent\", \"Ada\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    return Send(params, false);
}

static UniValue quicklocktoaddress(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 2 || params.size() > 5) {
        throw std::runtime_error(
            "quicklocktoaddress \"kovaaddress\" amount ( \"comment\" \"comment-to\" "
            "subtractfeefromamount )\n"
            "\nSends an amount to an address as a Quicklock transaction.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"kovaaddress\"          (string, required) The address to pay\n"
            "2. \"amount\"               (numeric or string, required) The amount in " +
            CURRENCY_UNIT +
            "\n"
            "3. \"comment\"              (string, optional) What the payment is for; only your "
            "wallet keeps it\n"
            "4. \"comment-to\"           (string, optional) Who is paid; only your wallet keeps "
            "it\n"
            "5. subtractfeefromamount  (boolean, optional, default=false) Take the fee out of the "
            "amount\n"
            "\nResult:\n"
            "\"transactionid\"    (string) The transaction id\n"
            "\nExamples:\n" +
            HelpExampleCli("quicklocktoaddress", "\"address\" 0.1") +
            HelpExampleCli("quicklocktoaddress", "\"address\" 0.1 \"\" \"\" true") +
            HelpExampleRpc("quicklocktoaddress", "\"address\", 0.1, \"rent\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    return Send(params, true);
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
            "3. month            (numeric, required) The number of months, 1 to 120\n"
            "\nResult:\n"
            "\"transactionid\"    (string) The transaction id\n"
            "\nExamples:\n" +
            HelpExampleCli("sendwithlock", "\"address\" 100 6") +
            HelpExampleRpc("sendwithlock", "\"address\", 100, 6"));
    }
    EnsureWalletIsAvailable(false);
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    EnsureWalletIsUnlocked();
    CRecipient recipient;
    recipient.scriptPubKey = GetScriptForDestination(DestinationFromValue(params[0]));
    recipient.nAmount = AmountFromValue(params[1]);
    if (recipient.nAmount < 1) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "Invalid locked amount, minimum: 0.00000001 KOVA, maximum: 37000000 "
                           "KOVA");
    }
    recipient.nLockMonths = params[2].get_int();
    if (recipient.nLockMonths < 1 || recipient.nLockMonths > 120) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "Invalid locked month, minimum: 1 month, maximum: 120 months");
    }
    CWalletTx wtx;
    if (!SendPayment(recipient, wtx)) throw JSONRPCError(RPC_WALLET_ERROR, PAYMENT_REJECTED);
    return wtx.GetHash().GetHex();
}

static const CRPCCommand commands[] = {
    {"wallet", "quicklocktoaddress", quicklocktoaddress, false},
    {"wallet", "sendtoaddress", sendtoaddress, false},
    {"wallet", "sendwithlock", sendwithlock, false},
};
static const RPCCommandRegistration registration(commands);
