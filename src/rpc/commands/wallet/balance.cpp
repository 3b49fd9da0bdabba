// What the wallet holds. Only coins count, not units of assets.
#include "chain/chain.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "wallet/balances.h"
#include "wallet/wallet.h"

#include <stdexcept>

static UniValue getbalance(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() > 4) {
        throw std::runtime_error(
            "getbalance ( \"account\" minconf addlockconf includeWatchonly )\n"
            "\nReturns what the wallet can spend now. With an account: what came in for it less "
            "what it spent, which also counts coins that are still locked.\n"
            "\nArguments:\n"
            "1. \"account\"         (string, optional) DEPRECATED. The account, \"\" for the "
            "default "
            "account, \"*\" for all together\n"
            "2. minconf           (numeric, optional, default=1) Count received coins from so many "
            "confirmations on\n"
            "3. addlockconf       (boolean, optional, default=false) Add the confirmations that a "
            "Quicklock lock is worth\n"
            "4. includeWatchonly  (boolean, optional, default=false) Count watched addresses, too\n"
            "\nResult:\n"
            "amount    (numeric) The balance in " +
            CURRENCY_UNIT + "\n\nExamples:\n" + HelpExampleCli("getbalance", "") +
            HelpExampleCli("getbalance", "\"*\" 6") + HelpExampleRpc("getbalance", "\"*\", 6"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    if (params.empty()) return ValueFromAmount(GetBalance(*pwalletMain));
    const int minDepth = params.size() > 1 ? params[1].get_int() : 1;
    const bool addLockConf = FlagFromParams(params, 2);
    const isminefilter filter = FilterFromParams(params, 3);
    if (params[0].get_str() != "*") {
        return ValueFromAmount(
            GetAccountBalance(AccountFromValue(params[0]), minDepth, filter, addLockConf));
    }
    CAmount all = 0;
    for (const auto& [account, balance] :
         pwalletMain->GetAccountBalances(minDepth, addLockConf, filter)) {
        all += balance;
    }
    return ValueFromAmount(all);
}

static UniValue getunconfirmedbalance(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() > 0) {
        throw std::runtime_error(
            "getunconfirmedbalance\n"
            "\nReturns what payments bring that are not confirmed yet.\n"
            "\nResult:\n"
            "amount    (numeric) The balance in " +
            CURRENCY_UNIT + "\n\nExamples:\n" + HelpExampleCli("getunconfirmedbalance", "") +
            HelpExampleRpc("getunconfirmedbalance", ""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    return ValueFromAmount(CountBalances(*pwalletMain).unconfirmed);
}

static const CRPCCommand commands[] = {
    {"wallet", "getbalance", getbalance, false, {.json = At(1, 2, 3)}},
    {"wallet", "getunconfirmedbalance", getunconfirmedbalance, false},
};
static const RPCCommandRegistration registration(commands);
