// What is known about applications: their records, the data posted to them, their transactions and
// authorities.
#include "assets/chainhooks.h"
#include "assets/queries.h"
#include "chain/chain.h"
#include "consensus/sporkhooks.h"
#include "payload/limits.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "rpc/commands/app/app_common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <stdexcept>
#include <vector>

namespace
{
// What the caller asks for by number, and the classes of payload that belong to it.
enum Operation : int { ANY_OPERATION = 1, REGISTER = 2, SET_AUTHORITY = 3, EXTEND = 4 };
using PayloadClasses = std::set<PayloadClass>;

// The optional parameters from that position on: an operation, and what kind of authority change.
// Nothing when every transaction is wanted.
std::optional<PayloadClasses> ClassesFromParams(const UniValue& params, std::size_t position)
{
    if (params.size() <= position) return {};
    const int operation = params[position].get_int();
    const bool hasSetType = params.size() > position + 1;
    if (operation < ANY_OPERATION || operation > EXTEND ||
        (hasSetType && operation != SET_AUTHORITY)) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid type of app transaction");
    }
    if (operation == ANY_OPERATION) return {};
    if (operation == REGISTER) return PayloadClasses{PAYLOAD_REGISTER_APP};
    if (operation == EXTEND) return PayloadClasses{PAYLOAD_EXTEND_DATA};
    if (!hasSetType) return PayloadClasses{PAYLOAD_ADD_AUTH, PAYLOAD_DELETE_AUTH};
    switch (KindFromValue(params[position + 1], SPORK_102_SET_TYPE_MAX_VALUE)) {
        case 0:
            throw JSONRPCError(RPC_INVALID_AUTHTYPE, "Invalid set auth type");
        case AUTHORITY_GRANT:
            return PayloadClasses{PAYLOAD_ADD_AUTH};
        case AUTHORITY_REVOKE:
            return PayloadClasses{PAYLOAD_DELETE_AUTH};
        default:
            return PayloadClasses{};
    }
}

bool HasPayload(const uint256& txid, const uint256& appId, const PayloadClasses& classes)
{
    CTransaction tx;
    if (!FindTransaction(txid, tx)) return false;
    return std::any_of(tx.vout.begin(), tx.vout.end(), [&](const CTxOut& out) {
        const std::optional<Payload> payload = ReadPayload(out.vReserve);
        return payload && payload->header.appId == appId && classes.contains(payload->GetClass());
    });
}

UniValue TransactionsToJSON(const std::vector<COutPoint>& outpoints, const uint256& appId,
                            const std::optional<PayloadClasses>& classes)
{
    // A kind of change that has no class of its own is answered with nothing at all.
    if (classes && classes->empty()) return UniValue(UniValue::VOBJ);
    std::vector<uint256> txids = GetTxIds(outpoints);
    if (classes) {
        std::erase_if(txids,
                      [&](const uint256& txid) { return !HasPayload(txid, appId, *classes); });
    }
    return IdsToJSON("txList", txids);
}

// Those in force, then those that waiting transactions grant or revoke.
UniValue AuthoritiesToJSON(const uint256& appId, const std::string& user)
{
    std::vector<uint32_t> waiting;
    GetAuthByAppIdAddressFromMempool(appId, user, waiting);
    std::map<uint32_t, int32_t> granted;
    GetAuthByAppIdAddress(appId, user, granted);
    UniValue list(UniValue::VARR);
    std::erase_if(granted, [](const auto& grant) { return grant.second > g_nChainHeight; });
    for (const auto& [authority, height] : granted) list.push_back(uint64_t(authority));
    for (const uint32_t authority : waiting) {
        if (!granted.count(authority)) list.push_back(uint64_t(authority));
    }
    return list;
}

const char OPERATION_VALUES[] =
    "(numeric, optional, default=1) 1 all, 2 registrations, 3 changes of authorities, 4 posted "
    "data\n";
const char SET_TYPE_VALUES[] =
    "(numeric, optional) Only with 3: 1 those that grant, 2 those that revoke\n";
const char TX_LIST[] =
    "\nResult:\n"
    "{\n"
    "  \"txList\" : [ \"hash\", ... ]    (array) The transaction ids\n"
    "}\n"
    "\nExamples:\n";
const char APP_LIST[] =
    "\nResult:\n"
    "{\n"
    "  \"appList\" : [ \"id\", ... ]    (array) The application ids\n"
    "}\n"
    "\nExamples:\n";
}  // namespace

static UniValue getappinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "getappinfo \"appId\"\n"
            "\nReturns app information by specified app id.\n"
            "\nArguments:\n"
            "1. \"appId\"    (string, required) The application id\n"
            "\nResult:\n"
            "{\n"
            "  \"appName\" : \"name\",                (string) The name\n"
            "  \"appDesc\" : \"text\",                (string) The description\n"
            "  \"devType\" : n,                     (numeric) The developer: 1 is a company, 2 a "
            "person\n"
            "  \"devName\" : \"name\",                (string) The developer's name\n"
            "  \"webUrl\" : \"url\",                  (string) A company's web address\n"
            "  \"appLogoUrl\" : \"url\",              (string) The web address of its logo\n"
            "  \"appCoverUrl\" : \"url\",             (string) The web address of its cover\n"
            "  \"adminKovaAddress\" : \"address\"     (string) The administrator's address\n"
            "}\n"
            "\nExamples:\n" +
            HelpExamples("getappinfo", {"\"appid\""}));
    }
    LOCK(cs_main);
    CAppId_AppInfo_IndexValue info;
    if (!GetAppInfoByAppId(IdFromValue(params[0]), info, true)) {
        throw JSONRPCError(RPC_NO_APP, "No app available about app id");
    }
    UniValue result(UniValue::VOBJ);
    AppToJSON(info.appData, info.adminAddress, result);
    return result;
}

static UniValue getextenddata(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "getextenddata \"txId\"\n"
            "\nReturns list of extend data by specified transaction id.\n"
            "\nArguments:\n"
            "1. \"txId\"    (string, required) The transaction id\n"
            "\nResult:\n"
            "{\n"
            "  \"extendDataList\" : [\n"
            "    {\n"
            "      \"appId\" : \"id\",       (string) The application id\n"
            "      \"appData\" : \"text\"    (string) The data\n"
            "    }\n"
            "    ,...\n"
            "  ]\n"
            "}\n"
            "\nExamples:\n" +
            HelpExamples("getextenddata", {"\"txid\""}));
    }
    LOCK(cs_main);
    std::vector<std::pair<uint256, std::string>> posted;
    if (!GetExtendDataByTxId(IdFromValue(params[0]), posted)) {
        throw JSONRPCError(RPC_NO_EXTENDDATA, "No extend data available about transaction");
    }
    UniValue list(UniValue::VARR);
    for (const auto& [appId, data] : posted) {
        UniValue entry(UniValue::VOBJ);
        PushKey(entry, "appId", appId.GetHex());
        PushKey(entry, "appData", data);
        list.push_back(entry);
    }
    UniValue result(UniValue::VOBJ);
    PushKey(result, "extendDataList", list);
    return result;
}

static UniValue getapptxids(const UniValue& params, bool fHelp)
{
    if (fHelp || params.empty() || params.size() > 3) {
        throw std::runtime_error(
            "getapptxids \"appId\" ( appOperType setType )\n"
            "\nReturns the transactions of an application.\n"
            "\nArguments:\n"
            "1. \"appId\"      (string, required) The application id\n"
            "2. appOperType  " +
            std::string(OPERATION_VALUES) + "3. setType      " + SET_TYPE_VALUES + TX_LIST +
            HelpExamples("getapptxids", {"\"appid\""}) +
            HelpExamples("getapptxids", {"\"appid\"", "3", "2"}));
    }
    const uint256 appId = IdFromValue(params[0]);
    const auto classes = ClassesFromParams(params, 1);
    std::vector<COutPoint> outpoints;
    if (!GetTxInfoByAppId(appId, outpoints, true)) {
        throw JSONRPCError(RPC_NO_TRANSACTION, "No transaction available about app");
    }
    return TransactionsToJSON(outpoints, appId, classes);
}

static UniValue getaddressapptxids(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 2 || params.size() > 4) {
        throw std::runtime_error(
            "getaddressapptxids \"kovaAddress\" \"appId\" ( appOperType setType )\n"
            "\nReturns the transactions of an application that an address takes part in.\n"
            "\nArguments:\n"
            "1. \"kovaAddress\"  (string, required) The address\n"
            "2. \"appId\"        (string, required) The application id\n"
            "3. appOperType    " +
            std::string(OPERATION_VALUES) + "4. setType        " + SET_TYPE_VALUES + TX_LIST +
            HelpExamples("getaddressapptxids", {"\"address\"", "\"appid\""}) +
            HelpExamples("getaddressapptxids", {"\"address\"", "\"appid\"", "4"}));
    }
    const std::string address =
        AddressFromValue(params[0], RPC_INVALID_PARAMETER, "Invalid address");
    const uint256 appId = IdFromValue(params[1]);
    const auto classes = ClassesFromParams(params, 2);
    std::vector<COutPoint> outpoints;
    if (!GetTxInfoByAppIdAddress(appId, address, outpoints, true)) {
        throw JSONRPCError(RPC_NO_TRANSACTION,
                           "No transaction available about app with specified address");
    }
    return TransactionsToJSON(outpoints, appId, classes);
}

static UniValue getapplist(const UniValue& params, bool fHelp)
{
    if (fHelp || !params.empty()) {
        throw std::runtime_error(
            "getapplist\n"
            "\nReturns all applications.\n" +
            std::string(APP_LIST) + HelpExamples("getapplist", {}));
    }
    LOCK(cs_main);
    std::vector<uint256> appIds;
    GetAppListInfo(appIds, true);
    return IdsToJSON("appList", appIds);
}

static UniValue getapplistbyaddress(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "getapplistbyaddress \"kovaAddress\"\n"
            "\nReturns the applications that an address takes part in.\n"
            "\nArguments:\n"
            "1. \"kovaAddress\"    (string, required) The address\n" +
            std::string(APP_LIST) + HelpExamples("getapplistbyaddress", {"\"address\""}));
    }
    LOCK(cs_main);
    std::vector<uint256> appIds;
    GetAppIDListByAddress(AddressFromValue(params[0], RPC_INVALID_PARAMETER, "Invalid address"),
                          appIds, true);
    return IdsToJSON("appList", appIds);
}

static UniValue getauthlist(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 2) {
        throw std::runtime_error(
            "getauthlist \"appId\" \"address\"\n"
            "\nReturns the authorities that an application grants to all users and to an address.\n"
            "\nArguments:\n"
            "1. \"appId\"      (string, required) The application id\n"
            "2. \"address\"    (string, required) The address, or \"ALL_USER\"\n"
            "\nResult:\n"
            "{\n"
            "  \"ALL_USER\" : [ n, ... ],       (array) The authorities of all users\n"
            "  \"CURRENT_USER\" : [ n, ... ]    (array) Those of the address; absent for "
            "\"ALL_USER\"\n"
            "}\n"
            "\nExamples:\n" +
            HelpExamples("getauthlist", {"\"appid\"", "\"address\""}));
    }
    LOCK(cs_main);
    const uint256 appId = IdFromValue(params[0]);
    if (appId.IsNull()) throw JSONRPCError(RPC_NONEXISTENT_APPID, "Non-existent app id");
    UniValue result(UniValue::VOBJ);
    const bool onlyAll = TextFromValue(params[1]) == ALL_USERS;
    const std::string user =
        onlyAll ? ALL_USERS : AddressFromValue(params[1], RPC_INVALID_PARAMETER, "Invalid address");
    PushKey(result, "ALL_USER", AuthoritiesToJSON(appId, ALL_USERS));
    if (!onlyAll) PushKey(result, "CURRENT_USER", AuthoritiesToJSON(appId, user));
    return result;
}

static const CRPCCommand commands[] = {
    {"app", "getaddressapptxids", getaddressapptxids, true, {.json = At(2, 3)}},
    {"app", "getappinfo", getappinfo, true},
    {"app", "getapplist", getapplist, true},
    {"app", "getapplistbyaddress", getapplistbyaddress, true},
    {"app", "getapptxids", getapptxids, true, {.json = At(1, 2)}},
    {"app", "getauthlist", getauthlist, true},
    {"app", "getextenddata", getextenddata, true},
};
static const RPCCommandRegistration registration(commands);
