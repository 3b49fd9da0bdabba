// The state of the wallet, and its upkeep.
#include "chain/chain.h"
#include "keys/hdchain.h"
#include "rpc/commands/node/connman.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/money.h"
#include "util/options.h"
#include "util/time.h"
#include "util/tinyformat.h"
#include "wallet/balances.h"
#include "wallet/fees.h"
#include "wallet/storage/backup.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <stdexcept>

static UniValue AccountsToJSON(const CHDChain& chain)
{
    UniValue accounts(UniValue::VARR);
    for (uint32_t i = 0; i < chain.CountAccounts(); ++i) {
        UniValue entry(UniValue::VOBJ);
        PushKey(entry, "hdaccountindex", i);
        CHDAccount account;
        if (chain.GetAccount(i, account)) {
            PushKey(entry, "hdexternalkeyindex", account.nExternalChainCounter);
            PushKey(entry, "hdinternalkeyindex", account.nInternalChainCounter);
        } else {
            PushKey(entry, "error", tinyformat::format("account %d is missing", i));
        }
        accounts.push_back(entry);
    }
    return accounts;
}

static UniValue getwalletinfo(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getwalletinfo\n"
            "\nReturns an object containing various wallet state info.\n"
            "\nResult:\n"
            "{\n"
            "  \"walletversion\" : n,           (numeric) The version of the wallet file\n"
            "  \"balance\" : x.xxx,             (numeric) What can be spent now in " +
            CURRENCY_UNIT +
            "\n"
            "  \"unconfirmed_balance\" : x.xxx, (numeric) What unconfirmed payments bring\n"
            "  \"immature_balance\" : x.xxx,    (numeric) Coins of new blocks that cannot be spent "
            "yet\n"
            "  \"locked_balance\" : x.xxx,      (numeric) Coins that are locked for some months\n"
            "  \"txcount\" : n,                 (numeric) The number of transactions\n"
            "  \"keypoololdest\" : ttt,         (numeric) When the oldest key of the pool was "
            "made, "
            "in seconds since 1970\n"
            "  \"keypoolsize\" : n,             (numeric) The number of keys made ahead\n"
            "  \"keypoolsize_hd_internal\" : n, (numeric) The same for change; only with an HD "
            "chain\n"
            "  \"keys_left\" : n,               (numeric) Keys left since the last automatic "
            "backup; -5 when 5 keys are in use that it lacks\n"
            "  \"unlocked_until\" : ttt,        (numeric) Until when the wallet is unlocked, 0 "
            "when it is locked, 9223372036854775807 when nothing will lock it; only when it is "
            "encrypted\n"
            "  \"paytxfee\" : x.xxx,            (numeric) The fee that was set in " +
            CURRENCY_UNIT +
            "/KB\n"
            "  \"hdchainid\" : \"hash\",          (string) The id of the HD chain\n"
            "  \"hdaccountcount\" : n,          (numeric) The number of its accounts\n"
            "  \"hdaccounts\" : [\n"
            "    {\n"
            "      \"hdaccountindex\" : n,      (numeric) The account\n"
            "      \"hdexternalkeyindex\" : n,  (numeric) The number of its next receiving key\n"
            "      \"hdinternalkeyindex\" : n   (numeric) The number of its next change key\n"
            "    }\n"
            "    ,...\n"
            "  ]\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getwalletinfo", "") + HelpExampleRpc("getwalletinfo", ""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    CHDChain chain;
    const bool hd = pwalletMain->GetHDChain(chain);
    UniValue result(UniValue::VOBJ);
    PushKey(result, "walletversion", pwalletMain->nWalletVersion);
    const WalletBalances balances = CountBalances(*pwalletMain);
    PushKey(result, "balance", ValueFromAmount(balances.balance));
    PushKey(result, "unconfirmed_balance", ValueFromAmount(balances.unconfirmed));
    PushKey(result, "immature_balance", ValueFromAmount(balances.immature));
    PushKey(result, "locked_balance", ValueFromAmount(balances.locked));
    PushKey(result, "txcount", pwalletMain->mapWallet.size());
    const KeyPool& pool = pwalletMain->keyPool;
    PushKey(result, "keypoololdest", pool.GetOldestKeyPoolTime());
    PushKey(result, "keypoolsize", pool.KeypoolCountExternalKeys());
    if (hd) PushKey(result, "keypoolsize_hd_internal", pool.KeypoolCountInternalKeys());
    PushKey(result, "keys_left", pool.nKeysLeftSinceAutoBackup.load());
    if (pwalletMain->IsCrypted()) PushKey(result, "unlocked_until", UnlockedUntil());
    PushKey(result, "paytxfee", ValueFromAmount(payTxFee.GetFeePerK()));
    if (hd) {
        PushKey(result, "hdchainid", chain.GetID().GetHex());
        PushKey(result, "hdaccountcount", chain.CountAccounts());
        PushKey(result, "hdaccounts", AccountsToJSON(chain));
    }
    return result;
}

static UniValue abandontransaction(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "abandontransaction \"txid\"\n"
            "\nGives up a transaction of the wallet and all that spend its outputs, so that the "
            "coins can be spent again. Only for transactions that are neither in a block nor in "
            "the memory pool; nothing happens to those that the chain rules out or that were given "
            "up before.\n"
            "A transaction that waits in the memory pool because its fee is too low can be given "
            "up after a start with the option -walletbroadcast=0, which leaves the pool without "
            "the wallet's transactions. Then start without that option again. It may still be "
            "mined as long as other nodes have it.\n"
            "\nArguments:\n"
            "1. \"txid\"    (string, required) The transaction id\n"
            "\nExamples:\n" +
            HelpExampleCli("abandontransaction", "\"txid\"") +
            HelpExampleRpc("abandontransaction", "\"txid\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const uint256 txid = uint256S(params[0].get_str());
    const CWalletTx* wtx = pwalletMain->GetWalletTx(txid);
    if (!wtx) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid or non-wallet transaction id");
    }
    if (wtx->InMempool()) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY,
                           "Transaction not eligible for abandonment: it waits in the memory pool. "
                           "Start the program with -walletbroadcast=0, give it up, and start "
                           "without that option again. It may still be mined as long as other "
                           "nodes have it.");
    }
    if (wtx->GetDepthInMainChain() > 0 || HasCopyInBlock(*wtx)) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Transaction not eligible for abandonment");
    }
    if (!pwalletMain->AbandonTransaction(txid)) {
        throw JSONRPCError(RPC_WALLET_ERROR,
                           "Error: The wallet file cannot be written, so the transaction is not "
                           "given up. Make sure that there is room on the disk.");
    }
    return NullUniValue;
}

static UniValue backupwallet(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "backupwallet \"destination\"\n"
            "\nCopies the wallet file to a directory or to a path with a file name. An older copy "
            "there is replaced, but no wallet with keys that this one lacks.\n"
            "A restored copy finds later payments in the chain, but not which account was charged "
            "with them.\n"
            "\nArguments:\n"
            "1. \"destination\"    (string, required) The directory or file. Without a full path "
            "it is looked for in the folder where the program was started\n"
            "\nExamples:\n" +
            HelpExampleCli("backupwallet", "\"/media/stick/backup.dat\"") +
            HelpExampleRpc("backupwallet", "\"/media/stick/backup.dat\""));
    }
    std::string refusal;
    if (!BackupWallet(*pwalletMain, params[0].get_str(), &refusal)) {
        if (!refusal.empty()) refusal.insert(0, " ");
        throw JSONRPCError(RPC_WALLET_ERROR, "Error: Wallet backup failed!" + refusal);
    }
    return NullUniValue;
}

// In steps, between which others use the wallet.
static void FillKeyPool(size_t target)
{
    static constexpr size_t KEYS_AT_ONCE = 50;
    static constexpr int64_t PAUSE_MILLISECONDS = 1;
    const auto fill = [=] {
        ThrowIfShuttingDown();
        LOCK(pwalletMain->cs_wallet);
        EnsureWalletIsUnlocked();
        const auto size = [] {
            const size_t keys = pwalletMain->keyPool.KeypoolCountExternalKeys();
            return pwalletMain->IsHDEnabled()
                       ? std::min(keys, pwalletMain->keyPool.KeypoolCountInternalKeys())
                       : keys;
        };
        const size_t wanted = std::min(target, size() + KEYS_AT_ONCE);
        pwalletMain->TopUpKeyPool(wanted);
        if (size() < wanted) {
            ThrowIfShuttingDown();  // which ends the filling early
            throw JSONRPCError(RPC_WALLET_ERROR, "Error refreshing keypool.");
        }
        return wanted == target;
    };
    while (!fill()) MilliSleep(PAUSE_MILLISECONDS);
}

static UniValue keypoolrefill(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() > 1) {
        throw std::runtime_error(
            "keypoolrefill ( newsize )\n"
            "\nFills the keypool." +
            HelpRequiringPassphrase() +
            "\n\nArguments:\n"
            "1. newsize    (numeric, optional, default=1000) The new size of the key pool\n"
            "\nExamples:\n" +
            HelpExampleCli("keypoolrefill", "") + HelpExampleRpc("keypoolrefill", ""));
    }
    const int size = params.empty() ? 0 : params[0].get_int();
    if (size < 0 || size > (*OptionOf<int64_t>("-keypool")).most) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, expected valid size.");
    }
    FillKeyPool(size > 0 ? size : GetNumberOption("-keypool"));
    return NullUniValue;
}

static UniValue settxfee(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "settxfee amount\n"
            "\nSets the fee per kB until the program ends. Overrides the option -paytxfee.\n"
            "\nArguments:\n"
            "1. amount    (numeric or string, required) The fee in " +
            CURRENCY_UNIT +
            "/KB, at most -maxtxfee; 0 leaves it to the estimates\n"
            "\nResult:\n"
            "true|false    (boolean) Returns true if successful\n"
            "\nExamples:\n" +
            HelpExampleCli("settxfee", "0.00001") + HelpExampleRpc("settxfee", "0.00001"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const CAmount fee = AmountFromValue(params[0]);
    if (fee > maxTxFee) {
        throw JSONRPCError(
            RPC_INVALID_PARAMETER,
            "The fee per kB is above the most that a payment may cost (-maxtxfee): " +
                FormatMoney(maxTxFee));
    }
    payTxFee = CFeeRate(fee, 1000);
    return true;
}

static UniValue resendwallettransactions(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "resendwallettransactions\n"
            "\nSends the wallet's unconfirmed transactions to all peers again at once. For tests: "
            "the wallet does so by itself from time to time.\n"
            "\nResult:\n"
            "[\n"
            "  \"txid\"    (string) The id of a transaction that was sent\n"
            "  ,...\n"
            "]\n");
    }
    CConnman& connman = EnsureConnman();
    LOCK2(cs_main, pwalletMain->cs_wallet);
    if (!pwalletMain->GetBroadcastTransactions()) {
        throw JSONRPCError(RPC_WALLET_ERROR,
                           "Error: The wallet does not send transactions (-walletbroadcast=0)");
    }
    UniValue result(UniValue::VARR);
    for (const uint256& txid : pwalletMain->ResendWalletTransactionsBefore(GetTime(), &connman)) {
        result.push_back(txid.GetHex());
    }
    return result;
}

static const CRPCCommand commands[] = {
    {"hidden", "resendwallettransactions", resendwallettransactions, true},
    {"wallet", "abandontransaction", abandontransaction, false},
    {"wallet", "backupwallet", backupwallet, true},
    {"wallet", "getwalletinfo", getwalletinfo, false},
    {"wallet", "keypoolrefill", keypoolrefill, true, {.json = At(0)}},
    {"wallet", "settxfee", settxfee, true, {.json = At(0)}},
};
static const RPCCommandRegistration registration(commands);
