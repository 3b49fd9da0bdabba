// Payments that are charged to an account, and moves between accounts.
#include "chain/chain.h"
#include "net/timedata.h"
#include "rpc/caller.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/commands/wallet/payment.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/standard.h"
#include "wallet/wallet.h"

#include <set>
#include <stdexcept>

namespace
{
void EnsureFunds(const std::string& account, CAmount amount, int minDepth, bool addLockConf)
{
    EnsureWalletIsUnlocked();
    if (amount > GetAccountFunds(account, minDepth, addLockConf)) {
        throw JSONRPCError(RPC_WALLET_INSUFFICIENT_FUNDS, "Account has insufficient funds");
    }
}

// The account that gets them could pay with the coins of others.
void EnsureNothingLockedMoves(const std::string& account, CAmount amount)
{
    CAmount funds;
    CAmount balance;
    try {
        funds = GetAccountFunds(account, 0, false);
        balance = GetAccountBalance(account, 0, MINE_SPENDABLE, false);
    } catch (const std::exception&) {
        throw JSONRPCError(RPC_DATABASE_ERROR, "database error");
    }
    if (amount > funds && funds < balance) {
        throw JSONRPCError(RPC_WALLET_INSUFFICIENT_FUNDS,
                           "Account has insufficient funds that are not locked");
    }
}

const std::string CHARGED_HERE_ONLY =
    "\nOnly the wallet file knows which account was charged, the chain does not. A restored backup "
    "charges what was sent after it to the default account, and the customer could be paid "
    "again. What he sent to another account of the wallet may be missing there.\n";

// From an object of addresses and amounts. The fee is taken out of the amounts of the addresses
// that the array names.
std::vector<CRecipient> ReadRecipients(const UniValue& amounts, const UniValue& feePayers)
{
    std::set<std::string> subtractFeeFrom;
    for (const UniValue& payer : feePayers.getValues()) subtractFeeFrom.insert(payer.get_str());

    std::vector<CRecipient> recipients;
    std::set<CTxDestination> seen;
    const std::vector<std::string>& keys = amounts.getKeys();
    for (std::size_t i = 0; i < keys.size(); ++i) {
        CRecipient& recipient = recipients.emplace_back();
        recipient.scriptPubKey = GetScriptForDestination(AddDistinctAddress(keys[i], seen));
        recipient.nAmount = PaymentFromValue(amounts.getValues()[i]);
        recipient.fSubtractFeeFromAmount = subtractFeeFrom.contains(keys[i]);
    }
    return recipients;
}
}  // namespace

static UniValue movecmd(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 3 || params.size() > 5) {
        throw std::runtime_error(
            "move \"fromaccount\" \"toaccount\" amount ( minconf \"comment\" )\n"
            "\nDEPRECATED. Moves an amount from one account of the wallet to another. Nothing is "
            "sent, and nothing asks whether the account has it. Only while some of its coins are "
            "locked, it cannot give away more than the others.\n"
            "\nArguments:\n"
            "1. \"fromaccount\"    (string, required) The account to take it from, \"\" for the "
            "default account\n"
            "2. \"toaccount\"      (string, required) The account to give it to\n"
            "3. amount           (numeric or string, required) The amount in " +
            CURRENCY_UNIT +
            "\n"
            "4. minconf          (numeric, optional, default=1) Has no effect\n"
            "5. \"comment\"        (string, optional) A note\n"
            "\nResult:\n"
            "true    (boolean) It was moved\n"
            "\nExamples:\n" +
            HelpExampleCli("move", "\"\" \"tabby\" 0.01") +
            HelpExampleCli("move", "\"timotei\" \"akiko\" 0.01 6 \"happy birthday!\"") +
            HelpExampleRpc("move", "\"timotei\", \"akiko\", 0.01, 6, \"happy birthday!\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    CAccountingEntry debit;
    debit.strAccount = AccountFromValue(params[0]);
    debit.strOtherAccount = AccountFromValue(params[1]);
    debit.nCreditDebit = -PaymentFromValue(params[2]);
    if (params.size() > 3) params[3].get_int();
    if (params.size() > 4) debit.strComment = params[4].get_str();
    debit.nTime = GetAdjustedTime();
    EnsureNothingLockedMoves(debit.strAccount, -debit.nCreditDebit);
    EnsureRPCCallerWaits();

    CAccountingEntry credit = debit;
    std::swap(credit.strAccount, credit.strOtherAccount);
    credit.nCreditDebit = -debit.nCreditDebit;
    if (!pwalletMain->AddAccountingEntries({debit, credit})) {
        throw JSONRPCError(RPC_DATABASE_ERROR, "database error");
    }
    return true;
}

static UniValue sendfrom(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 3 || params.size() > 7) {
        throw std::runtime_error(
            "sendfrom \"fromaccount\" \"tokovaaddress\" amount ( minconf addlockconf \"comment\" "
            "\"comment-to\" )\n"
            "\nDEPRECATED (use sendtoaddress). Sends an amount to an address and charges it to an "
            "account, which cannot pay with coins that are locked." +
            CHARGED_HERE_ONLY + HelpRequiringPassphrase() +
            "\n\nArguments:\n"
            "1. \"fromaccount\"      (string, required) The account, \"\" for the default account\n"
            "2. \"tokovaaddress\"    (string, required) The address to pay\n"
            "3. amount             (numeric or string, required) The amount in " +
            CURRENCY_UNIT +
            "; the fee comes on top\n"
            "4. minconf            (numeric, optional, default=1) Count what the account received "
            "from so many confirmations on\n"
            "5. addlockconf        (boolean, optional, default=false) Add the confirmations that a "
            "Quicklock lock is worth\n"
            "6. \"comment\"          (string, optional) What the payment is for; only your wallet "
            "keeps it\n"
            "7. \"comment-to\"       (string, optional) Who is paid; only your wallet keeps it\n" +
            PAYMENT_RESULT + HelpExampleCli("sendfrom", "\"\" \"address\" 0.01") +
            HelpExampleCli("sendfrom", "\"tabby\" \"address\" 0.01 6 false \"rent\" \"Ada\"") +
            HelpExampleRpc("sendfrom", "\"tabby\", \"address\", 0.01, 6, false, \"rent\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    CWalletTx wtx;
    wtx.strFromAccount = AccountFromValue(params[0]);
    const CTxDestination destination = DestinationFromValue(params[1]);
    const CAmount amount = PaymentFromValue(params[2]);
    const int minDepth = params.size() > 3 ? params[3].get_int() : 1;
    const bool addLockConf = FlagFromParams(params, 4);
    AttachText(wtx, "comment", params, 5);
    AttachText(wtx, "to", params, 6);
    EnsureFunds(wtx.strFromAccount, amount, minDepth, addLockConf);
    PayToDestination(destination, amount, false, wtx, false, false);
    return wtx.GetHash().GetHex();
}

static UniValue sendmany(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 2 || params.size() > 8) {
        throw std::runtime_error(
            "sendmany \"fromaccount\" {\"address\":amount,...} ( minconf addlockconf \"comment\" "
            "[\"address\",...] use_ql use_mw )\n"
            "\nSends amounts to several addresses in one transaction. The account cannot pay with "
            "coins that are locked." +
            CHARGED_HERE_ONLY + HelpRequiringPassphrase() +
            "\n\nArguments:\n"
            "1. \"fromaccount\"            (string, required) DEPRECATED. The account to charge, "
            "\"\" for the default account\n"
            "2. \"amounts\"                (object, required) The addresses and what each gets\n"
            "    {\n"
            "      \"address\" : amount    (numeric or string) The amount in " +
            CURRENCY_UNIT +
            "\n"
            "      ,...\n"
            "    }\n"
            "3. minconf                  (numeric, optional, default=1) Count what the account "
            "received from so many confirmations on\n"
            "4. addlockconf              (boolean, optional, default=false) Add the confirmations "
            "that a Quicklock lock is worth\n"
            "5. \"comment\"                (string, optional) What the payment is for; only your "
            "wallet keeps it\n"
            "6. subtractfeefromamount    (array, optional) Take the fee out of the amounts of "
            "these addresses, in equal shares\n"
            "    [\n"
            "      \"address\"             (string) One of the addresses above, written the same "
            "way; others are ignored\n"
            "      ,...\n"
            "    ]\n"
            "7. use_ql                   (boolean, optional, default=false) Send it as a Quicklock "
            "transaction\n"
            "8. use_mw                   (boolean, optional, default=false) Spend only mixed "
            "coins\n" +
            PAYMENT_RESULT +
            HelpExampleCli("sendmany", "\"\" \"{\\\"address1\\\":0.01,\\\"address2\\\":0.02}\"") +
            HelpExampleCli("sendmany",
                           "\"\" \"{\\\"address1\\\":0.01,\\\"address2\\\":0.02}\" 1 false \"\" "
                           "\"[\\\"address1\\\"]\"") +
            HelpExampleRpc("sendmany", "\"\", {\"address1\":0.01,\"address2\":0.02}, 6, false"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    EnsureCanBroadcast();
    CWalletTx wtx;
    wtx.strFromAccount = AccountFromValue(params[0]);
    const UniValue& amounts = params[1].get_obj();
    const int minDepth = params.size() > 2 ? params[2].get_int() : 1;
    const bool addLockConf = FlagFromParams(params, 3);
    AttachText(wtx, "comment", params, 4);
    const UniValue feePayers = params.size() > 5 ? params[5].get_array() : UniValue::VARR;
    const std::vector<CRecipient> recipients = ReadRecipients(amounts, feePayers);
    EnsureFunds(wtx.strFromAccount, TotalOf(recipients), minDepth, addLockConf);
    const bool quicklock = FlagFromParams(params, 6);
    const bool mixedCoins = FlagFromParams(params, 7);

    CReserveKey changeKey(pwalletMain);
    CAmount fee = 0;
    int changePosition = -1;
    std::string error;
    if (!pwalletMain->CreateTransaction(
            recipients, wtx, changeKey, fee, changePosition, error,
            {.type = mixedCoins ? ONLY_DENOMINATED : ALL_COINS, .quicklock = quicklock})) {
        throw JSONRPCError(RPC_WALLET_INSUFFICIENT_FUNDS, error);
    }
    if (!CommitPayment(wtx, changeKey, quicklock)) {
        throw JSONRPCError(RPC_WALLET_ERROR, "Transaction commit failed");
    }
    return wtx.GetHash().GetHex();
}

static const CRPCCommand commands[] = {
    {"wallet", "move", movecmd, false, {.json = At(2, 3)}},
    {"wallet", "sendfrom", sendfrom, false, {.json = At(2, 3, 4)}},
    {"wallet", "sendmany", sendmany, false, {.json = At(1, 2, 3, 5, 6, 7)}},
};
static const RPCCommandRegistration registration(commands);
