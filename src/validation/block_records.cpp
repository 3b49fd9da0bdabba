#include "validation/block_records.h"

#include "chain/blockindex.h"
#include "consensus/collateral.h"
#include "crypto/hash.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "storage/blocktreedb.h"
#include "storage/blockundo.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "storage/outputs.h"
#include "util/log.h"
#include "util/version.h"
#include "validation/inputs.h"
#include "validation/lookups.h"

#include <algorithm>
#include <utility>

BlockRecords::BlockRecords(const CBlockTreeDB& db, CBlockIndexBatch& batch,
                           const CBlockIndex& index, size_t txCount)
    : db(db), batch(batch), index(index)
{
    CDiskBlockPos block;
    if (index.nStatus & BLOCK_HAVE_DATA) block = CDiskBlockPos(index.nFile, index.nBlockFilePos);
    position = CDiskTxPos(block, GetSizeOfCompactSize(txCount));
}

void BlockRecords::AddTransaction(const CTransaction& tx, const std::vector<SpentOutput>& spent)
{
    if (fTxIndex) AddPosition(tx);
    if (fAddressIndex || fSpentIndex) AddInputs(tx, spent);
    AddCollaterals(tx, spent);
    if (fAddressIndex) AddOutputs(tx);
    // No rule looks at what a coinbase carries, so it cannot register anything.
    if (!tx.IsCoinBase()) {
        for (uint32_t n = 0; n < tx.vout.size(); ++n) AddPayload(tx, n, spent);
    }
    ++txIndex;
}

void BlockRecords::AddPosition(const CTransaction& tx)
{
    batch.WriteTxIndex(tx.GetHash(), position);
    position.nTxOffset += GetSerializeSize(tx, SER_DISK, CLIENT_VERSION);
}

void BlockRecords::AddInputs(const CTransaction& tx, const std::vector<SpentOutput>& spent)
{
    for (uint32_t n = 0; n < spent.size(); ++n) {
        if (spent[n].fCandyClaim) continue;
        const CTxOut& out = *spent[n].out;
        const COutPoint& prevout = tx.vin[n].prevout;
        uint160 hash;
        const AddressType type = GetAddressKey(out.scriptPubKey, hash);
        if (fAddressIndex && type != ADDRESS_NONE && BringsCoins(out)) {
            batch.WriteAddressIndex(
                {type, hash, index.nHeight, uint32_t(txIndex), tx.GetHash(), n, true}, -out.nValue);
            batch.EraseAddressUnspentIndex({type, hash, prevout.hash, prevout.n},
                                           {out.nValue, out.scriptPubKey, spent[n].nHeight});
        }
        if (fSpentIndex) {
            batch.WriteSpentIndex({prevout.hash, prevout.n},
                                  {tx.GetHash(), n, index.nHeight, out.nValue, type, hash});
        }
    }
}

// Whose turn it is depends on when a collateral was spent, so every node records that.
void BlockRecords::AddCollaterals(const CTransaction& tx, const std::vector<SpentOutput>& spent)
{
    for (size_t n = 0; n < spent.size(); ++n) {
        const CTxOut& out = *spent[n].out;
        if (out.nValue != MN_COLLATERAL_AMOUNT || out.nUnlockedHeight <= 0 ||
            !HoldsPlainCoins(out)) {
            continue;
        }
        batch.Write_SpentCollateral_Index(tx.vin[n].prevout,
                                          {index.nHeight, spent[n].nHeight, spent[n].nTxVersion,
                                           out.nUnlockedHeight, out.scriptPubKey});
    }
}

void BlockRecords::AddOutputs(const CTransaction& tx)
{
    for (uint32_t n = 0; n < tx.vout.size(); ++n) {
        const CTxOut& out = tx.vout[n];
        uint160 hash;
        if (!BringsCoins(out)) continue;
        const AddressType type = GetAddressKey(out.scriptPubKey, hash);
        if (type == ADDRESS_NONE) continue;
        batch.WriteAddressIndex(
            {type, hash, index.nHeight, uint32_t(txIndex), tx.GetHash(), n, false}, out.nValue);
        batch.WriteAddressUnspentIndex({type, hash, tx.GetHash(), n},
                                       {out.nValue, out.scriptPubKey, index.nHeight});
    }
}

void BlockRecords::AddPayload(const CTransaction& tx, uint32_t n,
                              const std::vector<SpentOutput>& spent)
{
    const CTxOut& out = tx.vout[n];
    const std::optional<Payload> payload = ReadPayload(out.vReserve);
    std::string address;
    if (!payload || !GetTxOutAddress(out, &address)) return;
    const COutPoint outpoint(tx.GetHash(), n);
    const PayloadClass payloadClass = payload->GetClass();
    if (IsAppClass(payloadClass)) return AddAppPayload(*payload, address, outpoint);

    const std::optional<uint256> assetId = payload->GetAssetId();
    if (!assetId) return;
    const bool isTransfer = payloadClass == PAYLOAD_TRANSFER_ASSET;
    if (const CAssetData* issue = payload->Get<CAssetData>()) {
        batch.Write_AssetId_AssetInfo_Index(*assetId, {address, *issue, index.nHeight});
        batch.Write_ShortName_AssetId_Index(issue->shortName, {*assetId, index.nHeight});
        batch.Write_AssetName_AssetId_Index(issue->assetName, {*assetId, index.nHeight});
        issuedAssets.push_back(*assetId);
        issuers[*assetId] = address;
    } else if (payloadClass == PAYLOAD_ADD_ISSUE) {
        batch.AddToAddedAmount(*assetId, payload->Get<CCommonData>()->amount);
    } else if (const CPutCandyData* put = payload->Get<CPutCandyData>()) {
        batch.Write_PutCandy_Index({*assetId, outpoint, {put->amount, put->expired}},
                                   {index.nHeight, index.GetBlockHash(), txIndex});
        puts.emplace_back(*assetId, outpoint.hash);
    } else if (const CGetCandyData* claim = payload->Get<CGetCandyData>()) {
        const COutPoint& from = tx.vin.back().prevout;
        claimed[{*assetId, from}] += claim->amount;
        batch.Write_GetCandy_Index({*assetId, from, address},
                                   {claim->amount, index.nHeight, index.GetBlockHash(), txIndex});
    }
    const uint8_t txClass = GetPayloadKind(payloadClass).txClass;
    const bool isLocked = isTransfer && out.nUnlockedHeight > 0;
    AddAssetTx(*assetId, address, isLocked ? uint8_t{ASSETTX_LOCKED_TRANSFER} : txClass, outpoint);
    if (isTransfer || payloadClass == PAYLOAD_DESTROY_ASSET) {
        AddAssetInputs(*assetId, spent, txClass, outpoint.hash);
    }
}

void BlockRecords::AddAppPayload(const Payload& payload, const std::string& address,
                                 const COutPoint& outpoint)
{
    const uint256& appId = payload.header.appId;
    if (const CAppData* app = payload.Get<CAppData>()) {
        batch.Write_AppId_AppInfo_Index(appId, {address, *app, index.nHeight});
        batch.Write_AppName_AppId_Index(app->appName, {appId, index.nHeight});
    } else if (const CAuthData* change = payload.Get<CAuthData>()) {
        ChangeAuthority(appId, *change, payload.GetClass() == PAYLOAD_ADD_AUTH);
    } else if (payload.GetClass() != PAYLOAD_EXTEND_DATA) {
        return;
    }
    batch.Write_AppTx_Index({appId, address, GetPayloadKind(payload.GetClass()).txClass, outpoint},
                            index.nHeight);
}

// Judged by what is stored from earlier blocks, on which all nodes agree: a revocation finds no
// grant of its own block.
void BlockRecords::ChangeAuthority(const uint256& appId, const CAuthData& data, bool grant)
{
    std::map<uint32_t, int32_t> stored;
    db.Read_Auth_Index(appId, data.userAddress, stored);
    if (!grant) {
        if (stored.count(data.auth)) {
            batch.Update_Auth_Index({appId, data.userAddress, data.auth}, -1);
        }
        return;
    }
    // The first two authorities exclude each other.
    if (data.auth <= 1 && stored.count(1 - data.auth)) {
        batch.Update_Auth_Index({appId, data.userAddress, 1 - data.auth}, -1);
    }
    batch.Update_Auth_Index({appId, data.userAddress, data.auth}, index.nHeight);
}

void BlockRecords::AddAssetTx(const uint256& assetId, const std::string& address, uint8_t txClass,
                              const COutPoint& outpoint)
{
    batch.Write_AssetTx_Index({assetId, address, txClass, outpoint}, index.nHeight);
}

void BlockRecords::AddAssetInputs(const uint256& assetId, const std::vector<SpentOutput>& spent,
                                  uint8_t txClass, const uint256& txid)
{
    // All moves of a transaction are of one class and one asset.
    if (std::exchange(lastMove, txid) == txid) return;
    for (const SpentOutput& input : spent) {
        std::string address;
        if (!IsAssetOutput(*input.out) || !GetTxOutAddress(*input.out, &address)) continue;
        AddAssetTx(assetId, address, txClass, COutPoint(txid, WHOLE_TRANSACTION));
    }
}

void BlockRecords::Finish()
{
    // The asset may have been issued by a later output of the transaction that puts its candy.
    for (const auto& [assetId, txid] : puts) {
        const auto issuer = issuers.find(assetId);
        CAssetId_AssetInfo_IndexValue asset;
        if (issuer != issuers.end()) {
            asset.adminAddress = issuer->second;
        } else if (!db.Read_AssetId_AssetInfo_Index(assetId, asset)) {
            continue;
        }
        AddAssetTx(assetId, asset.adminAddress, ASSETTX_PUT_CANDY,
                   COutPoint(txid, WHOLE_TRANSACTION));
    }
    for (const auto& [put, amount] : claimed) {
        const CAmount total = batch.AddToGetCandyCount(put, amount);
        LogPrintCategory("asset",
                         "check-getcandy:leveldb_add_candy:%s,%s,currAmount:%d,totalAmount:%d\n",
                         put.assetId.ToString(), put.outpoint.ToString(), amount, total);
    }
    if (fTimestampIndex) batch.WriteTimestampIndex({index.nTime, index.GetBlockHash()});
}
