#include "wallet/spend/payloadsend.h"

#include "assets/candyqueries.h"
#include "assets/queries.h"
#include "chain/chain.h"
#include "connections/connman.h"
#include "consensus/chainrules.h"
#include "mempool/txmempool.h"
#include "payload/limits.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "script/ismine.h"
#include "script/standard.h"
#include "wallet/balances.h"
#include "wallet/wallet.h"

#include <map>

namespace
{
CRecipient GetBurnRecipient(CAmount burn)
{
    const CQuenaryAddress address(OnSelectedNetwork(g_strCancelledKovaAddress));
    CRecipient recipient;
    recipient.scriptPubKey = GetScriptForDestination(address.Get());
    recipient.nAmount = burn;
    return recipient;
}

// Without a script the output goes to the holder of the first coin that is spent.
CRecipient GetAdminRecipient(CAmount amount, bool fAsset)
{
    CRecipient recipient;
    recipient.nAmount = amount;
    recipient.fAssetOutput = fAsset;
    return recipient;
}

bool Create(CWallet& wallet, const PayloadPayment& payment, const CoinWishes& wishes,
            CReserveKey& changeKey, PayloadResult& result)
{
    const CQuenaryAddress* assetsFrom = payment.assetsFrom ? &*payment.assetsFrom : nullptr;
    int changePosition = -1;
    if (const auto* app = std::get_if<AppRecord>(&payment.record)) {
        return wallet.CreateAppTransaction(payment.header, *app, payment.recipients, result.wtx,
                                           changeKey, result.fee, changePosition, result.reason,
                                           wishes);
    }
    return wallet.CreateAssetTransaction(payment.header, std::get<AssetRecord>(payment.record),
                                         payment.recipients, assetsFrom, result.wtx, changeKey,
                                         result.fee, changePosition, result.reason, wishes);
}
}  // namespace

std::optional<CAmount> GetNextBurn()
{
    // The next block is the first that can hold it, and the memory pool goes by that.
    const CAmount burn = GetCancelledAmount(g_nChainHeight + 1);
    if (burn < MIN_BURN || burn > MAX_BURN) return std::nullopt;
    return burn;
}

int CountCandyPuts(const uint256& assetId)
{
    std::map<COutPoint, CCandyInfo> puts;
    GetAssetIdCandyInfo(assetId, puts);
    return static_cast<int>(puts.size() + mempool.get_PutCandy_count(assetId));
}

CAmount GetAddableAmount(const uint256& assetId, const CAssetData& asset)
{
    return asset.totalAmount - asset.firstIssueAmount - GetAddedAmountByAssetId(assetId, true);
}

bool IsAdmin(const CWallet& wallet, const std::string& adminAddress)
{
    return IsMine(wallet, CQuenaryAddress(adminAddress).Get()) != MINE_NO;
}

bool LacksNetwork(const CWallet& wallet)
{
    return wallet.GetBroadcastTransactions() && !g_connman;
}

CAppHeader GetAssetHeader(PayloadClass payloadClass)
{
    return {g_nAppHeaderVersion, uint256S(g_strKovaAssetId), static_cast<uint32_t>(payloadClass)};
}

CRecipient GetAssetRecipient(const std::string& address, CAmount amount)
{
    CRecipient recipient;
    recipient.scriptPubKey = GetScriptForDestination(CQuenaryAddress(address).Get());
    recipient.nAmount = amount;
    recipient.fAssetOutput = true;
    return recipient;
}

PayloadPayment MakeRegistration(const CAppData& app, CAmount burn)
{
    return {.header = {g_nAppHeaderVersion, app.GetId(), PAYLOAD_REGISTER_APP},
            .record = app,
            .recipients = {GetBurnRecipient(burn), GetAdminRecipient(APP_OUT_VALUE, false)}};
}

PayloadPayment MakeIssue(const CAssetData& asset, CAmount burn)
{
    return {
        .header = GetAssetHeader(PAYLOAD_ISSUE_ASSET),
        .record = asset,
        .recipients = {GetBurnRecipient(burn), GetAdminRecipient(asset.firstActualAmount, true)}};
}

PayloadPayment MakeAddition(const CCommonData& addition, const std::string& adminAddress)
{
    return {.header = GetAssetHeader(PAYLOAD_ADD_ISSUE),
            .record = addition,
            .recipients = {GetAssetRecipient(adminAddress, addition.amount)},
            .coinsFrom = CQuenaryAddress(adminAddress)};
}

PayloadPayment MakeCandyPut(const CPutCandyData& put, const std::string& adminAddress)
{
    return {.header = GetAssetHeader(PAYLOAD_PUT_CANDY),
            .record = put,
            .recipients = {GetAssetRecipient(OnSelectedNetwork(g_strPutCandyAddress), put.amount)},
            .assetsFrom = CQuenaryAddress(adminAddress)};
}

PayloadResult SendPayload(CWallet& wallet, const PayloadPayment& payment,
                          const std::function<void()>& lastCheck)
{
    LOCK2(cs_main, wallet.cs_wallet);
    PayloadResult result;
    CReserveKey changeKey(&wallet);
    const CoinWishes wishes{.quicklock = payment.quicklock,
                            .from = payment.coinsFrom ? &*payment.coinsFrom : nullptr};
    if (!Create(wallet, payment, wishes, changeKey, result)) {
        CAmount needed = result.fee;
        for (const CRecipient& recipient : payment.recipients) {
            if (!recipient.fAssetOutput) needed += recipient.nAmount;
        }
        result.coinsFallShort = GetBalance(wallet) < needed;
        return result;
    }
    if (lastCheck) lastCheck();
    const CommitResult committed =
        wallet.CommitTransaction(result.wtx, changeKey, g_connman.get(), wishes);
    if (committed.state == CommitResult::NOT_STORED) result.reason = DescribeNotStored();
    result.sent = bool{committed};
    return result;
}
