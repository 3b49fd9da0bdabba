// What the wallet has of assets.
#include "chain/chain.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "rpc/commands/app/app_common.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "wallet/balances.h"
#include "wallet/wallet.h"

#include <functional>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

namespace
{
// Calls visit(class, asset) for the outputs with units of assets that no transaction of the wallet
// spends, also for those that pay another wallet, until it gives true. Gives whether it did.
bool FindWalletAsset(const std::function<bool(PayloadClass, const uint256&)>& visit)
{
    for (const auto& [txid, wtx] : pwalletMain->mapWallet) {
        if (!wtx.IsTrusted()) continue;
        for (unsigned int n = 0; n < wtx.vout.size(); ++n) {
            const CTxOut& out = wtx.vout[n];
            if (!IsAssetOutput(out) || pwalletMain->IsSpent(txid, n)) continue;
            const std::optional<Payload> payload = ReadPayload(out.vReserve);
            const auto assetId = payload ? payload->GetAssetId() : std::nullopt;
            if (assetId && visit(payload->GetClass(), *assetId)) return true;
        }
    }
    return false;
}
}  // namespace

static UniValue getlocalassetinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(AssetInfoHelp(
            "getlocalassetinfo",
            "  \"assetDecimals\" : n,                (numeric) The decimal places\n"
            "  \"issueTime\" : ttt,                  (numeric) The time of the issue's block, or "
            "0\n"
            "  \"assetAvailAmount\" : \"x.xxxx\",      (string) What the wallet can spend\n"
            "  \"assetWaitAmount\" : \"x.xxxx\",       (string) What is not confirmed yet\n"
            "  \"assetLockAmount\" : \"x.xxxx\",       (string) What is locked\n"
            "  \"assetLocalTotalAmount\" : \"x.xxxx\"  (string) The sum of these\n"));
    }
    EnsureWalletIsAvailable(false);
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const uint256 assetId = IdFromValue(params[0]);
    const CAssetData asset = FindAssetToShow(assetId).assetData;
    if (!FindWalletAsset([&](PayloadClass payloadClass, const uint256& found) {
            return payloadClass != PAYLOAD_PUT_CANDY && found == assetId;
        })) {
        throw JSONRPCError(RPC_NOT_OWN_ASSET, "Not own this asset");
    }
    const WalletBalances held = CountBalances(*pwalletMain, assetId);

    UniValue result = AssetNamesToJSON(asset);
    const auto pushAmount = [&](const char* key, CAmount amount) {
        PushKey(result, key, StrValueFromAmount(amount, asset.decimals));
    };
    PushKey(result, "assetDecimals", asset.decimals);
    PushKey(result, "issueTime", GetIssueTime(assetId));
    pushAmount("assetAvailAmount", held.balance);
    pushAmount("assetWaitAmount", held.unconfirmed);
    pushAmount("assetLockAmount", held.locked);
    pushAmount("assetLocalTotalAmount", held.locked + held.balance + held.unconfirmed);
    return result;
}

static UniValue getlocalassetlist(const UniValue& params, bool fHelp)
{
    if (fHelp || !params.empty()) {
        throw std::runtime_error(
            "getlocalassetlist\n"
            "\nReturns the assets in the wallet's transactions.\n" +
            std::string(ASSET_LIST) + HelpExamples("getlocalassetlist", {}));
    }
    EnsureWalletIsAvailable(false);
    LOCK2(cs_main, pwalletMain->cs_wallet);
    std::vector<uint256> assetIds;
    std::set<uint256> known;
    FindWalletAsset([&](uint32_t, const uint256& found) {
        if (!found.IsNull() && known.insert(found).second) assetIds.push_back(found);
        return false;
    });
    return IdsToJSON("assetList", assetIds);
}

static UniValue getassetlocaltxlist(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 2) {
        throw std::runtime_error(
            "getassetlocaltxlist \"assetId\" txClass\n"
            "\nReturns the transactions of an asset that the wallet has.\n"
            "\nArguments:\n"
            "1. \"assetId\"    (string, required) The asset id\n"
            "2. txClass      " +
            std::string(ASSET_TX_CLASSES) +
            HelpExamples("getassetlocaltxlist", {"\"assetid\"", "1"}));
    }
    EnsureWalletIsAvailable(false);
    LOCK2(cs_main, pwalletMain->cs_wallet);
    std::vector<uint256> txids = FindAssetTxIds(params);
    std::erase_if(txids, [](const uint256& txid) { return !pwalletMain->mapWallet.count(txid); });
    return IdsToJSON("txList", txids);
}

static const CRPCCommand commands[] = {
    {"asset", "getassetlocaltxlist", getassetlocaltxlist, true, {.json = At(1)}},
    {"asset", "getlocalassetinfo", getlocalassetinfo, true},
    {"asset", "getlocalassetlist", getlocalassetlist, true},
};
static const RPCCommandRegistration registration(commands);
