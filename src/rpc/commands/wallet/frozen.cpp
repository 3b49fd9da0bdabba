// Coins that the user keeps from being spent until the program ends.
#include "chain/chain.h"
#include "masternode/local.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/strencodings.h"
#include "wallet/servicehooks.h"
#include "wallet/wallet.h"

#include <stdexcept>

namespace
{
COutPoint OutPointFromValue(const UniValue& value)
{
    if (!value.isObject()) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, expected object");
    }
    RPCTypeCheckObj(value, {{"txid", UniValue::VSTR}, {"vout", UniValue::VNUM}});
    const std::string txid = find_value(value, "txid").get_str();
    if (!IsHex(txid)) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, expected hex txid");
    }
    const int index = find_value(value, "vout").get_int();
    if (index < 0) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, vout must be positive");
    }
    return COutPoint(uint256S(txid), index);
}

// The examples of both commands.
std::string Examples(const std::string& method, const std::string& params)
{
    const std::string coin = "\"[{\\\"txid\\\":\\\"txid\\\",\\\"vout\\\":1}]\"";
    return "\nExamples:\n"
           "\nList the unspent outputs\n" +
           HelpExampleCli("listunspent", "") + "\nFreeze one\n" +
           HelpExampleCli("freezeunspent", "false " + coin) + "\nList the frozen outputs\n" +
           HelpExampleCli("listfrozenunspent", "") + "\nUnfreeze it again\n" +
           HelpExampleCli("freezeunspent", "true " + coin) + "\nAs a JSON-RPC call\n" +
           HelpExampleRpc(method, params);
}
}  // namespace

static UniValue freezeunspent(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 1 || params.size() > 2) {
        throw std::runtime_error(
            "freezeunspent unfreeze [{\"txid\":\"txid\",\"vout\":n},...]\n"
            "\nUpdates the list of outputs that the wallet does not spend for the time being.\n"
            "It is kept in memory only: a node starts with the collaterals of masternodes frozen, "
            "and nothing else.\n"
            "See also listunspent.\n"
            "\nArguments:\n"
            "1. unfreeze          (boolean, required) true to unfreeze the outputs, false to "
            "freeze "
            "them\n"
            "2. \"transactions\"    (array, optional) The outputs; without them, true unfreezes "
            "all but the collaterals of masternodes. A masternode ends for good when its "
            "collateral "
            "is spent\n"
            "    [\n"
            "      {\n"
            "        \"txid\" : \"id\",    (string) The transaction id\n"
            "        \"vout\" : n        (numeric) The index of the output\n"
            "      }\n"
            "      ,...\n"
            "    ]\n"
            "\nResult:\n"
            "true|false    (boolean) Whether the command was successful\n" +
            Examples("freezeunspent", "false, [{\"txid\":\"txid\",\"vout\":1}]"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    RPCTypeCheck(params, {UniValue::VBOOL, UniValue::VARR});
    const bool unfreeze = params[0].get_bool();
    if (params.size() == 1) {
        const COutPoint own = activeMasternode.GetCollateralOutpoint();
        const auto isFree = [&](const COutPoint& coin) {
            return coin != own && GetMasternodeAlias(coin).empty();
        };
        if (unfreeze) std::erase_if(pwalletMain->setFrozenCoins, isFree);
        return true;
    }
    for (const UniValue& value : params[1].getValues()) {
        const COutPoint outpoint = OutPointFromValue(value);
        if (unfreeze) {
            pwalletMain->setFrozenCoins.erase(outpoint);
        } else {
            pwalletMain->setFrozenCoins.insert(outpoint);
        }
    }
    return true;
}

static UniValue listfrozenunspent(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() > 0) {
        throw std::runtime_error(
            "listfrozenunspent\n"
            "\nReturns the list of outputs that the wallet does not spend for the time being.\n"
            "See freezeunspent.\n"
            "\nResult:\n"
            "[\n"
            "  {\n"
            "    \"txid\" : \"id\",    (string) The transaction id\n"
            "    \"vout\" : n        (numeric) The index of the output\n"
            "  }\n"
            "  ,...\n"
            "]\n" +
            Examples("listfrozenunspent", ""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    UniValue result(UniValue::VARR);
    for (const COutPoint& outpoint : pwalletMain->setFrozenCoins) {
        UniValue entry(UniValue::VOBJ);
        PushKey(entry, "txid", outpoint.hash.GetHex());
        PushKey(entry, "vout", outpoint.n);
        result.push_back(entry);
    }
    return result;
}

static const CRPCCommand commands[] = {
    {"wallet", "freezeunspent", freezeunspent, true, {.json = At(0, 1)}},
    {"wallet", "listfrozenunspent", listfrozenunspent, false},
};
static const RPCCommandRegistration registration(commands);
