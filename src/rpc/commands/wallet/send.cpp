// Paying coins of the wallet to one address.
#include "chain/chain.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/commands/wallet/payment.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "wallet/wallet.h"

#include <stdexcept>

// The part that sendtoaddress and quicklocktoaddress have in common.
static UniValue Send(const UniValue& params, bool quicklock)
{
    const CTxDestination destination = DestinationFromValue(params[0]);
    const CAmount amount = PaymentFromValue(params[1]);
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

// Their first five arguments.
static std::string ArgumentsHelp()
{
    return "\nArguments:\n"
           "1. \"kovaaddress\"          (string, required) The address to pay\n"
           "2. \"amount\"               (numeric or string, required) The amount in " +
           CURRENCY_UNIT +
           "\n"
           "3. \"comment\"              (string, optional) What the payment is for; only your "
           "wallet keeps it\n"
           "4. \"comment-to\"           (string, optional) Who is paid; only your wallet keeps it\n"
           "5. subtractfeefromamount  (boolean, optional, default=false) Take the fee out of the "
           "amount\n";
}

static UniValue sendtoaddress(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 2 || params.size() > 7) {
        throw std::runtime_error(
            "sendtoaddress \"kovaaddress\" amount ( \"comment\" \"comment-to\" "
            "subtractfeefromamount use_ql use_mw )\n"
            "\nSends an amount to an address.\n" +
            HelpRequiringPassphrase() + ArgumentsHelp() +
            "6. \"use_ql\"               (boolean, optional, default=false) Send it as a Quicklock "
            "transaction\n"
            "7. \"use_mw\"               (boolean, optional, default=false) Spend only mixed "
            "coins\n" +
            PAYMENT_RESULT + HelpExampleCli("sendtoaddress", "\"address\" 0.1") +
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
            HelpRequiringPassphrase() + ArgumentsHelp() + PAYMENT_RESULT +
            HelpExampleCli("quicklocktoaddress", "\"address\" 0.1") +
            HelpExampleCli("quicklocktoaddress", "\"address\" 0.1 \"\" \"\" true") +
            HelpExampleRpc("quicklocktoaddress", "\"address\", 0.1, \"rent\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    return Send(params, true);
}

static const CRPCCommand commands[] = {
    {"wallet", "quicklocktoaddress", quicklocktoaddress, false, {.json = At(1, 4)}},
    {"wallet", "sendtoaddress", sendtoaddress, false, {.json = At(1, 4, 5, 6)}},
};
static const RPCCommandRegistration registration(commands);
