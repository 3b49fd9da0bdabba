#include "validation/mempool_review.h"

#include "app/payload/payload.h"
#include "app/queries.h"
#include "app/txcheck.h"
#include "chain/chain.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "storage/indexrecords.h"
#include "storage/outputs.h"
#include "util/log.h"
#include "validation/globals.h"
#include "validation/lookups.h"
#include "validation/signals.h"
#include "validation/tip.h"
#include "validation/tx_check.h"

#include <algorithm>

namespace
{
// Whether the payload rules look at more than the coins that the transaction spends.
bool HasContestedPayload(const CTransaction& tx)
{
    return std::any_of(tx.vout.begin(), tx.vout.end(), [](const CTxOut& out) {
        switch (GetPayloadClass(out).value_or(PAYLOAD_COIN_REMARK)) {
            case PAYLOAD_TRANSFER_ASSET:
            case PAYLOAD_DESTROY_ASSET:
            case PAYLOAD_CHANGE_ASSET:
            case PAYLOAD_COIN_REMARK:
                return false;
            case PAYLOAD_REGISTER_APP:
            case PAYLOAD_ADD_AUTH:
            case PAYLOAD_DELETE_AUTH:
            case PAYLOAD_EXTEND_DATA:
            case PAYLOAD_ISSUE_ASSET:
            case PAYLOAD_ADD_ISSUE:
            case PAYLOAD_PUT_CANDY:
            case PAYLOAD_GET_CANDY:
            case PAYLOAD_UNKNOWN:
                break;
        }
        return true;
    });
}

// Whether the pool holds what the output builds on: after a reorganisation both can be back.
bool BuildsOnPool(const CTxOut& out, const CTxMemPool& pool)
{
    const std::optional<Payload> payload = ReadPayload(out.vReserve);
    if (!payload) return false;
    const uint256& appId = payload->header.appId;

    CAppId_AppInfo_IndexValue app;
    CAssetId_AssetInfo_IndexValue asset;
    std::vector<uint32_t> auths;
    std::string user;
    switch (payload->GetClass()) {
        case PAYLOAD_EXTEND_DATA:
            if (GetTxOutAddress(out, &user) && (pool.get_Auth_Index(appId, user, auths) ||
                                                pool.get_Auth_Index(appId, ALL_USERS, auths))) {
                return true;
            }
            [[fallthrough]];
        case PAYLOAD_ADD_AUTH:
        case PAYLOAD_DELETE_AUTH:
            return pool.getAppInfoByAppId(appId, app);
        case PAYLOAD_ADD_ISSUE:
        case PAYLOAD_PUT_CANDY: {
            const std::optional<uint256> assetId = payload->GetAssetId();
            return assetId && pool.getAssetInfoByAssetId(*assetId, asset);
        }
        case PAYLOAD_REGISTER_APP:
        case PAYLOAD_ISSUE_ASSET:
        case PAYLOAD_TRANSFER_ASSET:
        case PAYLOAD_DESTROY_ASSET:
        case PAYLOAD_CHANGE_ASSET:
        case PAYLOAD_GET_CANDY:
        case PAYLOAD_COIN_REMARK:
        case PAYLOAD_UNKNOWN:
            break;
    }
    return false;
}

bool WaitsForPool(const CTransaction& tx, const CTxMemPool& pool)
{
    // An issue brings the asset of its own candy, so it waits for nothing.
    const auto issues = [](const CTxOut& out) {
        return GetPayloadClass(out) == PAYLOAD_ISSUE_ASSET;
    };
    return std::none_of(tx.vout.begin(), tx.vout.end(), issues) &&
           std::any_of(tx.vout.begin(), tx.vout.end(),
                       [&](const CTxOut& out) { return BuildsOnPool(out, pool); });
}

// The outputs from below the fork block are shut at one height; from then on the pool takes no
// spend of them.
bool SpendsWhatIsShutNow(const CTransaction& tx, int nextHeight)
{
    if (nextHeight != g_nProtocolV2Height) return false;
    std::vector<int> heights;
    for (const CTxIn& in : tx.vin) {
        if (const int height = GetUTXOHeight(in.prevout); height >= 0) heights.push_back(height);
    }
    return ExistForbidTxin(nextHeight, heights);
}
}  // namespace

void ReviewMempool(CTxMemPool& pool)
{
    if (IsInitialBlockDownload()) return;
    const int nextHeight = chainActive.Height() + 1;
    std::vector<CTransactionPtr> contested, removed;
    {
        LOCK(pool.cs_pool);
        std::vector<CTransactionPtr> outdated;
        for (const CTxMemPoolEntry& entry : pool.mapTx) {
            if (!HasValidLocks(entry.GetTx(), nextHeight) ||
                SpendsWhatIsShutNow(entry.GetTx(), nextHeight)) {
                outdated.push_back(entry.GetSharedTx());
            } else if (HasContestedPayload(entry.GetTx())) {
                contested.push_back(entry.GetSharedTx());
            }
        }
        for (const CTransactionPtr& tx : outdated) pool.remove(*tx, removed, true);
    }

    CCoinsViewMemPool poolView(pcoinsTip.get(), pool);
    const CCoinsViewCache view(&poolView);
    for (const CTransactionPtr& tx : contested) {
        CValidationState state;
        CPayloadsSoFar payloads;
        if (pool.exists(tx->GetHash()) &&
            !CheckAppTransaction(*tx, state, view, payloads, nextHeight, false) &&
            !WaitsForPool(*tx, pool)) {
            pool.remove(*tx, removed, true);
        }
    }
    for (const CTransactionPtr& tx : removed) {
        LogPrintCategory("mempool", "removed %s from the pool: no further block can hold it\n",
                         tx->GetHash().ToString());
        GetMainSignals().SyncTransaction(*tx, nullptr);
    }
}
