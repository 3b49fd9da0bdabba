#include "validation/pool/review.h"

#include "assets/candy/totals.h"
#include "assets/candyqueries.h"
#include "assets/queries.h"
#include "assets/txcheck.h"
#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "consensus/limits.h"
#include "consensus/validation_state.h"
#include "mempool/policy.h"
#include "mempool/txmempool.h"
#include "payload/payload.h"
#include "primitives/block.h"
#include "primitives/payload_class.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "storage/indexrecords.h"
#include "storage/outputs.h"
#include "util/log.h"
#include "validation/lookups.h"
#include "validation/signals.h"
#include "validation/tip.h"
#include "validation/tx_check.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace
{
// Whether the payload rules look at more than the coins that the transaction spends.
bool IsContested(const CTxOut& out)
{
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

// What another record must name, too, to get in the way of one that was in order.
using Subject = std::pair<uint256, CScript>;

// Nothing for what can end with any block: the coins to burn depend on the height.
std::optional<Subject> FindSubject(const CTxOut& out)
{
    const std::optional<Payload> payload = ReadPayload(out.vReserve);
    if (!payload) return {};
    switch (payload->GetClass()) {
        case PAYLOAD_ADD_AUTH:
        case PAYLOAD_DELETE_AUTH:
        case PAYLOAD_EXTEND_DATA:
            return Subject(payload->header.appId, CScript());
        case PAYLOAD_ADD_ISSUE:
        case PAYLOAD_PUT_CANDY:
            return Subject(payload->GetAssetId().value_or(uint256()), CScript());
        case PAYLOAD_GET_CANDY:
            return Subject(payload->GetAssetId().value_or(uint256()), out.scriptPubKey);
        case PAYLOAD_REGISTER_APP:
        case PAYLOAD_ISSUE_ASSET:
        case PAYLOAD_TRANSFER_ASSET:
        case PAYLOAD_DESTROY_ASSET:
        case PAYLOAD_CHANGE_ASSET:
        case PAYLOAD_COIN_REMARK:
        case PAYLOAD_UNKNOWN:
            break;
    }
    return {};
}

// After one more block, most of what waits in the pool is in order as before. This finds the rest
// at a small part of what the whole check costs.
class BlockEffect
{
public:
    BlockEffect(const CBlock& block, int nextHeight) : nextHeight(nextHeight)
    {
        for (const CTransaction& tx : block.vtx) {
            for (const CTxOut& out : tx.vout) {
                if (!IsContested(out)) continue;
                if (auto subject = FindSubject(out)) subjects.insert(std::move(*subject));
            }
        }
    }

    bool MayEnd(const CTransaction& tx)
    {
        bool claims = false;
        for (const CTxOut& out : tx.vout) {
            if (!IsContested(out)) continue;
            const auto subject = FindSubject(out);
            if (!subject || subjects.contains(*subject)) return true;
            if (GetPayloadClass(out) != PAYLOAD_GET_CANDY || claims) continue;
            claims = true;
            if (tx.GetValueOut(true) > LeftOf(subject->first, tx.vin.back().prevout)) return true;
        }
        return false;
    }

private:
    // What can still be claimed from a put; nothing once its time is over.
    CAmount LeftOf(const uint256& assetId, const COutPoint& put)
    {
        const auto [known, isNew] = left.try_emplace(put, 0);
        const int height = isNew ? GetUTXOHeight(put) : -1;
        CCandyInfo candy;
        CAmount inChain = 0;
        CAmount inPool = 0;
        if (height >= 0 && pblocktree->Read_PutCandy_Index(assetId, put, candy) &&
            nextHeight <= GetClaimHeights(height, candy.nExpired).second &&
            IsWithinThreeMonths(height, nextHeight - 1) &&
            GetGetCandyTotalAmount(assetId, put, inChain, inPool, false)) {
            known->second = candy.nAmount - inChain;
        }
        return known->second;
    }

    const int nextHeight;
    std::set<Subject> subjects;
    std::map<COutPoint, CAmount> left;
};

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

void ReviewMempool(CTxMemPool& pool, const CBlock* connected)
{
    // The tip on which everything in the pool could go into the next block.
    static uint256 cleanTip;
    const uint256 lastCleanTip = std::exchange(cleanTip, uint256());
    if (IsInitialBlockDownload()) return;
    const int nextHeight = chainActive.Height() + 1;
    std::optional<BlockEffect> effect;
    if (connected && connected->hashPrevBlock == lastCleanTip &&
        HasExactRules(nextHeight) == HasExactRules(nextHeight - 1)) {
        effect.emplace(*connected, nextHeight);
    }
    std::vector<CTransactionPtr> contested, removed;
    bool waits = false;
    {
        LOCK(pool.cs_pool);
        std::vector<CTransactionPtr> outdated;
        uint64_t outputsRead = 0;
        // What the next block takes first goes first.
        for (const CTxMemPoolEntry& entry : pool.mapTx.get<mining_score>()) {
            if (!HasValidLocks(entry.GetTx(), nextHeight) ||
                SpendsWhatIsShutNow(entry.GetTx(), nextHeight)) {
                outdated.push_back(entry.GetSharedTx());
            } else if (std::ranges::any_of(entry.GetTx().vout, IsContested) &&
                       (!effect || effect->MayEnd(entry.GetTx()))) {
                // No block holds more together, and all of it could fill the memory.
                if (outputsRead + entry.GetOutputsRead() > MAX_OUTPUTS_READ) {
                    waits = true;
                    continue;
                }
                outputsRead += entry.GetOutputsRead();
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
        if (!pool.exists(tx->GetHash()) ||
            CheckAppTransaction(*tx, state, view, payloads, nextHeight, false)) {
            continue;
        }
        if (WaitsForPool(*tx, pool)) {
            waits = true;
        } else {
            pool.remove(*tx, removed, true);
        }
    }
    if (!waits) cleanTip = chainActive.Tip()->GetBlockHash();
    for (const CTransactionPtr& tx : removed) {
        LogPrintCategory("mempool", "removed %s from the pool: no further block can hold it\n",
                         tx->GetHash().ToString());
        GetMainSignals().SyncTransaction(*tx, nullptr);
    }
}

bool IsRuledOut(const CTransaction& tx)
{
    if (IsInitialBlockDownload()) return false;
    const int nextHeight = chainActive.Height() + 1;
    CCoinsViewMemPool poolView(pcoinsTip.get(), mempool);
    const CCoinsViewCache view(&poolView);
    // Else a block may hold it that the wallet has not read.
    if (!view.HaveInputs(tx)) return false;
    // A lock becomes shorter while its payment waits. One that is too long fits a later height.
    const auto isTooShort = [&](const CTxOut& out) {
        return out.nUnlockedHeight > 0 && out.nUnlockedHeight < nextHeight + PRODUCED_MONTH &&
               !CheckUnlockedHeight(tx.nVersion, out.nUnlockedHeight - nextHeight);
    };
    if (std::ranges::any_of(tx.vout, isTooShort)) return true;
    // The others can still come to be in order.
    const auto hasOneChance = [](const CTxOut& out) {
        const std::optional<PayloadClass> payloadClass = GetPayloadClass(out);
        return payloadClass == PAYLOAD_REGISTER_APP || payloadClass == PAYLOAD_ISSUE_ASSET ||
               payloadClass == PAYLOAD_GET_CANDY;
    };
    CValidationState state;
    CPayloadsSoFar payloads;
    return std::ranges::any_of(tx.vout, hasOneChance) &&
           !CheckAppTransaction(tx, state, view, payloads, nextHeight, false);
}
