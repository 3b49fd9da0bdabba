#pragma once

#include "primitives/amount.h"
#include "storage/indexrecords.h"
#include "storage/outputs.h"
#include "util/uint256.h"

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

class CBlockIndex;
class CBlockIndexBatch;
class CBlockTreeDB;
class CCoinsViewCache;
class CScript;
class CTransaction;
class CTxOut;
struct Payload;

// What the transactions of one block mean for the indexes, put into the block's batch. Taking it
// back is the batch's business. The caller holds cs_main.
class BlockRecords
{
public:
    BlockRecords(const CBlockTreeDB& db, CBlockIndexBatch& batch, const CBlockIndex& index,
                 size_t txCount);

    // In the order of the block, each with what its inputs refer to.
    void AddTransaction(const CTransaction& tx, const std::vector<SpentOutput>& spent);
    // After the last transaction.
    void Finish();

    bool PutsCandy() const { return !puts.empty(); }
    // In the order of the block.
    const std::vector<uint256>& GetIssuedAssets() const { return issuedAssets; }

private:
    void AddPosition(const CTransaction& tx);
    void AddInputs(const CTransaction& tx, const std::vector<SpentOutput>& spent);
    void AddCollaterals(const CTransaction& tx, const std::vector<SpentOutput>& spent);
    void AddOutputs(const CTransaction& tx);
    void AddPayload(const CTransaction& tx, uint32_t n, const std::vector<SpentOutput>& spent);
    void AddAppPayload(const Payload& payload, const std::string& address,
                       const COutPoint& outpoint);
    void ChangeAuthority(const uint256& appId, const CAuthData& data, bool grant);
    void AddAssetTx(const uint256& assetId, const std::string& address, uint8_t txClass,
                    const COutPoint& outpoint);
    void AddAssetInputs(const uint256& assetId, const std::vector<SpentOutput>& spent,
                        uint8_t txClass, const uint256& txid);

    const CBlockTreeDB& db;
    CBlockIndexBatch& batch;
    const CBlockIndex& index;
    int txIndex = 0;
    CDiskTxPos position;  // of the next transaction
    uint256 lastMove;     // the last transaction whose asset inputs were recorded

    std::vector<uint256> issuedAssets;
    std::map<uint256, std::string> issuers;
    // The asset and the transaction of each put.
    std::vector<std::pair<uint256, uint256>> puts;
    std::map<CGetCandyCount_IndexKey, CAmount> claimed;
};
