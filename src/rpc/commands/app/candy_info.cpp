// What is known about candy: the coins that shares depend on, what was claimed and what can be; and
// the reset of what addresses hold.
#include "assets/candy/totals.h"
#include "assets/candyqueries.h"
#include "chain/chain.h"
#include "consensus/validation_state.h"
#include "rpc/commands/app/app_common.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "validation/disk/candy_restore.h"
#include "wallet/candylist.h"

#include <algorithm>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

namespace
{
// Appends a put and what the addresses claimed from it. Puts that the tip's block holds, or none,
// are left out.
void ClaimsToJSON(const uint256& assetId, uint8_t decimals, const COutPoint& put, int height,
                  const std::vector<std::string>& addresses, UniValue& result)
{
    int64_t time = 0;
    {
        LOCK(cs_main);
        const CBlockIndex* index = height < chainActive.Height() ? chainActive[height] : nullptr;
        if (!index) return;
        time = index->GetBlockTime();
    }
    UniValue details(UniValue::VARR);
    for (const std::string& address : addresses) {
        CAmount amount = 0;
        if (!GetGetCandyAmount(assetId, put, address, amount, true)) continue;
        UniValue claim(UniValue::VOBJ);
        PushKey(claim, "kovaAddress", address);
        PushKey(claim, "candyAmount", StrValueFromAmount(amount, decimals));
        details.push_back(claim);
    }
    PushKey(result, "candyBlockTime", time);
    PushKey(result, "details", details);
}
}  // namespace

static UniValue getallcandyheight(const UniValue& params, bool fHelp)
{
    if (fHelp || !params.empty()) {
        throw std::runtime_error(
            "getallcandyheight\n"
            "\nReturns the heights of the blocks that put candy aside.\n"
            "\nResult:\n"
            "{\n"
            "  \"heightList\" : [ n, ... ]    (array) The heights\n"
            "}\n"
            "\nExamples:\n" +
            HelpExamples("getallcandyheight", {}));
    }
    LOCK(cs_main);
    std::vector<int> heights;
    pblocktree->Read_CandyHeight_TotalAmount_Index(heights);
    std::sort(heights.begin(), heights.end());
    UniValue list(UniValue::VARR);
    for (const int height : heights) list.push_back(height);
    UniValue result(UniValue::VOBJ);
    PushKey(result, "heightList", list);
    return result;
}

static UniValue getaddressamountbyheight(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 2) {
        throw std::runtime_error(
            "getaddressamountbyheight height address\n"
            "\nReturns the coins that an address, and all addresses together, had when candy was "
            "put "
            "aside.\n"
            "\nArguments:\n"
            "1. height       (numeric, required) The height of a block that put candy aside\n"
            "2. \"address\"    (string, required) The address\n"
            "\nResult:\n"
            "{\n"
            "  \"amount\" : x.xxxxxxxx,         (numeric) The coins of the address\n"
            "  \"totalAmount\" : x.xxxxxxxx     (numeric) The coins of all addresses\n"
            "}\n"
            "\nExamples:\n" +
            HelpExamples("getaddressamountbyheight", {"5630854", "\"address\""}));
    }
    LOCK(cs_main);
    const int height = params[0].get_int();
    if (height < 1) throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid height");
    const std::string address =
        AddressFromValue(params[1], RPC_INVALID_ADDRESS_OR_KEY, "Invalid address");
    CAmount amount = 0;
    CAmount total = 0;
    if (!GetAddressAmountByHeight(height, address, amount) ||
        !GetTotalAmountByHeight(height, total)) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "No kova or total kova available about specified address and height");
    }
    UniValue result(UniValue::VOBJ);
    PushKey(result, "amount", ValueFromAmount(amount));
    PushKey(result, "totalAmount", ValueFromAmount(total));
    return result;
}

static UniValue getaddresscandylist(const UniValue& params, bool fHelp)
{
    if (fHelp || params.empty() || params.size() > 2) {
        throw std::runtime_error(
            "getaddresscandylist \"assetId\" \"kovaAddress\"\n"
            "\nReturns the candy of an asset that addresses claimed.\n"
            "\nArguments:\n"
            "1. \"assetId\"        (string, required) The asset id\n"
            "2. \"kovaAddress\"    (string, optional) Only the claims of this address\n"
            "\nResult, with both members once for each time that candy was put aside:\n"
            "{\n"
            "  \"candyBlockTime\" : ttt,             (numeric) When it was put aside\n"
            "  \"details\" : [\n"
            "    {\n"
            "      \"kovaAddress\" : \"address\",      (string) Who claimed\n"
            "      \"candyAmount\" : \"x.xxxx\"        (string) How much\n"
            "    }\n"
            "    ,...\n"
            "  ]\n"
            "  ,...\n"
            "}\n"
            "\nExamples:\n" +
            HelpExamples("getaddresscandylist", {"\"assetid\""}) +
            HelpExamples("getaddresscandylist", {"\"assetid\"", "\"address\""}));
    }
    const uint256 assetId = IdFromValue(params[0]);
    const uint8_t decimals = FindAsset(assetId, true).assetData.decimals;
    std::map<CPutCandy_IndexKey, CPutCandy_IndexValue> places;
    pblocktree->Read_PutCandy_Index(places);
    const auto heightOf = [&](const COutPoint& put) {
        const auto place = places.lower_bound({assetId, put, {}});
        return place != places.end() && place->first.outpoint == put ? place->second.nHeight : -1;
    };
    UniValue result(UniValue::VOBJ);
    if (params.size() == 2) {
        const std::string address =
            AddressFromValue(params[1], RPC_INVALID_PARAMETER, "Invalid address");
        std::vector<COutPoint> puts;
        GetCOutPointList(assetId, address, puts);
        for (const COutPoint& put : puts) {
            ClaimsToJSON(assetId, decimals, put, heightOf(put), {address}, result);
        }
    } else {
        std::map<COutPoint, std::vector<std::string>> claims;
        GetCOutPointAddress(assetId, claims);
        for (const auto& [put, addresses] : claims) {
            ClaimsToJSON(assetId, decimals, put, heightOf(put), addresses, result);
        }
    }
    return result;
}

static UniValue getavailablecandylist(const UniValue& params, bool fHelp)
{
    if (fHelp || !params.empty()) {
        throw std::runtime_error(
            "getavailablecandylist\n"
            "\nReturns the candy that the wallet can claim.\n"
            "\nResult:\n"
            "{\n"
            "  \"candyList\" : [\n"
            "    {\n"
            "      \"putTime\" : ttt,                  (numeric) When it was put aside\n"
            "      \"assetId\" : \"id\",                 (string) The asset id\n"
            "      \"assetCandyAmount\" : \"x.xxxx\",    (string) All that was put aside\n"
            "      \"candyExpired\" : n                (numeric) The months in which it can be "
            "claimed\n"
            "    }\n"
            "    ,...\n"
            "  ]\n"
            "}\n"
            "\nExamples:\n" +
            HelpExamples("getavailablecandylist", {}));
    }
    const CCandy_BlockTime_InfoVec candies = GetOpenCandy();
    if (candies.empty()) {
        throw JSONRPCError(RPC_COLLECTING_CANDY, "Collecting available candy list, please wait...");
    }
    UniValue list(UniValue::VARR);
    for (const CCandy_BlockTime_Info& candy : candies) {
        UniValue entry(UniValue::VOBJ);
        PushKey(entry, "putTime", candy.nBlockTime);
        PushKey(entry, "assetId", candy.assetId.GetHex());
        PushKey(entry, "assetCandyAmount",
                StrValueFromAmount(candy.candyInfo.nAmount, candy.assetData.decimals));
        PushKey(entry, "candyExpired", candy.candyInfo.nExpired);
        list.push_back(entry);
    }
    UniValue result(UniValue::VOBJ);
    PushKey(result, "candyList", list);
    return result;
}

static UniValue resetcandyheight(const UniValue& params, bool fHelp)
{
    if (fHelp || !params.empty()) {
        throw std::runtime_error(
            "resetcandyheight\n"
            "\nRestore address information of latest candy.\n"
            "It comes from the copy that the program carries.\n"
            "\nResult:\n"
            "true    (boolean) It was restored\n"
            "\nExamples:\n" +
            HelpExamples("resetcandyheight", {}));
    }
    EnsureWalletIsAvailable(false);
    LOCK(cs_main);
    CValidationState state;
    std::string error;
    if (!ResetCandyHeight(state, error)) {
        throw JSONRPCError(state.IsValid() ? RPC_INTERNAL_ERROR : RPC_DATABASE_ERROR, error);
    }
    return true;
}

static const CRPCCommand commands[] = {
    {"asset", "getaddressamountbyheight", getaddressamountbyheight, true, {.json = At(0)}},
    {"asset", "getaddresscandylist", getaddresscandylist, true},
    {"asset", "getallcandyheight", getallcandyheight, true},
    {"asset", "getavailablecandylist", getavailablecandylist, true},
    {"asset", "resetcandyheight", resetcandyheight, true},
};
static const RPCCommandRegistration registration(commands);
