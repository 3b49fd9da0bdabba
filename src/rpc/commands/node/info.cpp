// A summary of the node and its wallet.
#include "chain/chain.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "consensus/chainparams.h"
#include "mempool/settings.h"
#include "net/timedata.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/json/blockjson.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/version.h"
#include "validation/warnings.h"
#include "wallet/balances.h"
#include "wallet/fees.h"
#include "wallet/wallet.h"

#include <stdexcept>

static UniValue getinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getinfo\n"
            "\nReturns a summary of the node and its wallet.\n"
            "\nResult:\n"
            "{\n"
            "  \"version\" : n,            (numeric) The version of this program\n"
            "  \"protocolversion\" : n,    (numeric) The protocol version\n"
            "  \"walletversion\" : n,      (numeric) The version of the wallet file\n"
            "  \"balance\" : x.xxx,        (numeric) The balance in " +
            CURRENCY_UNIT +
            "\n"
            "  \"locked_balance\" : x.xxx, (numeric) What cannot be spent before some height\n"
            "  \"mixwell_balance\" : x.xxx,(numeric) The mixed balance\n"
            "  \"blocks\" : n,             (numeric) The height of the chain\n"
            "  \"timeoffset\" : n,         (numeric) The network's clock less ours in seconds\n"
            "  \"connections\" : n,        (numeric) The number of peers\n"
            "  \"proxy\" : \"host:port\",    (string) The proxy\n"
            "  \"difficulty\" : x.xxx,     (numeric) The difficulty\n"
            "  \"testnet\" : xx,           (boolean) Whether this is the test network\n"
            "  \"keypoololdest\" : ttt,    (numeric) When the oldest key of the pool was made, in "
            "seconds since 1970\n"
            "  \"keypoolsize\" : n,        (numeric) The number of keys made ahead\n"
            "  \"unlocked_until\" : ttt,   (numeric) Until when the wallet is unlocked, 0 when it "
            "is locked, 9223372036854775807 when nothing will lock it\n"
            "  \"paytxfee\" : x.xxx,       (numeric) The fee for 1000 bytes that was set\n"
            "  \"relayfee\" : x.xxx,       (numeric) The least fee for 1000 bytes\n"
            "  \"errors\" : \"...\"          (string) Warnings\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getinfo", "") + HelpExampleRpc("getinfo", ""));
    }
    LOCK(cs_main);
    const auto walletLock = LockWallet();
    proxyType proxy;
    GetProxy(NET_IPV4, proxy);

    UniValue result(UniValue::VOBJ);
    PushKey(result, "version", CLIENT_VERSION);
    PushKey(result, "protocolversion", PROTOCOL_VERSION);
    if (pwalletMain) {
        PushKey(result, "walletversion", pwalletMain->nWalletVersion);
        const WalletBalances balances = CountBalances(*pwalletMain);
        PushKey(result, "balance", ValueFromAmount(balances.balance));
        PushKey(result, "locked_balance", ValueFromAmount(balances.locked));
        if (!fLiteMode) PushKey(result, "mixwell_balance", ValueFromAmount(balances.anonymized));
    }
    PushKey(result, "blocks", chainActive.Height());
    PushKey(result, "timeoffset", GetTimeOffset());
    if (g_connman) {
        PushKey(result, "connections", g_connman->GetNodeCount(CConnman::CONNECTIONS_ALL));
    }
    PushKey(result, "proxy", proxy.IsValid() ? proxy.proxy.ToStringIPPort() : "");
    PushKey(result, "difficulty", GetDifficulty());
    PushKey(result, "testnet", Params().ReportTestnet());
    if (pwalletMain) {
        const KeyPool& pool = pwalletMain->keyPool;
        PushKey(result, "keypoololdest", pool.GetOldestKeyPoolTime());
        PushKey(result, "keypoolsize",
                pool.KeypoolCountExternalKeys() + pool.KeypoolCountInternalKeys());
        if (pwalletMain->IsCrypted()) PushKey(result, "unlocked_until", UnlockedUntil());
    }
    PushKey(result, "paytxfee", ValueFromAmount(payTxFee.GetFeePerK()));
    PushKey(result, "relayfee", ValueFromAmount(minRelayTxFee.GetFeePerK()));
    PushKey(result, "errors", GetWarnings("statusbar"));
    return result;
}

static const CRPCCommand commands[] = {
    {"control", "getinfo", getinfo, true},
};
static const RPCCommandRegistration registration(commands);
