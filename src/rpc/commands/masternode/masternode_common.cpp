#include "rpc/commands/masternode/masternode_common.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "masternode/list.h"
#include "masternode/remote.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/util.h"
#include "util/tinyformat.h"

#include <algorithm>

void EnsureWalletCanSign()
{
    EnsureWalletIsAvailable(false);
    const auto lock = LockWallet();
    EnsureWalletIsUnlocked();
}

const std::string& AliasFromParams(const UniValue& params)
{
    if (params.size() < 2) throw JSONRPCError(RPC_INVALID_PARAMETER, "Please specify an alias");
    return params[1].get_str();
}

std::string KeyToAddress(const CPubKey& key)
{
    return CQuenaryAddress(key.GetID()).ToString();
}

int UpdateLastPayments()
{
    const CBlockIndex* tip;
    {
        LOCK(cs_main);
        tip = chainActive.Tip();
    }
    mnodeman.UpdateLastPaid(tip);
    return tip ? tip->nHeight : -1;
}

UniValue AliasResultToJSON(const AliasResult& result)
{
    UniValue object(UniValue::VOBJ);
    PushKey(object, "alias", result.alias);
    PushKey(object, "result",
            result.fSuccess     ? "successful"
            : result.fLeftAlone ? "left alone"
                                : "failed");
    std::string error = result.error;
    if (result.fLeftAlone) {
        error += ". \"masternode start-alias " + result.alias + " force\" starts it all the same";
    }
    if (!result.fSuccess) PushKey(object, "errorMessage", error);
    return object;
}

UniValue UnknownAliasToJSON(const std::string& alias, const std::string& result)
{
    UniValue object(UniValue::VOBJ);
    PushKey(object, "alias", alias);
    PushKey(object, "result", result);
    PushKey(object, "errorMessage", "Could not find alias in config. Verify with list-conf.");
    return object;
}

UniValue AliasResultsToJSON(const std::vector<AliasResult>& results, const char* summary)
{
    UniValue detail(UniValue::VOBJ);
    for (const AliasResult& result : results) PushKey(detail, "status", AliasResultToJSON(result));
    const size_t successes = std::ranges::count_if(results, &AliasResult::fSuccess);
    const size_t leftAlone = std::ranges::count_if(results, &AliasResult::fLeftAlone);
    const size_t tried = results.size() - leftAlone;
    std::string overall = tinyformat::format(summary, successes, tried - successes, tried);
    if (leftAlone > 0) overall += tinyformat::format(", left %d alone", leftAlone);

    UniValue object(UniValue::VOBJ);
    PushKey(object, "overall", overall);
    PushKey(object, "detail", detail);
    return object;
}
