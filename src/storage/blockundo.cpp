#include "storage/blockundo.h"

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "payload/names.h"
#include "storage/blocktreedb.h"
#include "storage/indexkeys.h"
#include "util/log.h"

using namespace indexkeys;
using db_detail::Raw;
using db_detail::RawView;

namespace
{
struct IndexedBlock {
    uint256 hash;
    int32_t nHeight = -1;

    SERIALIZATION_OP { READ_WRITE(self.hash, self.nHeight); }
};

// A text that the caller owns.
struct TextView {
    std::string_view text;

    template <typename Stream>
    void Serialize(Stream& s, int, int) const
    {
        WriteCompactSize(s, text.size());
        s.write(text.data(), text.size());
    }
};

// How to get from the records after a block to those before it. Keys and values are whole as
// stored.
template <typename Text>
struct IndexUndo {
    IndexedBlock previous;
    std::vector<Text> added;
    std::vector<std::pair<Text, Text>> replaced;

    SERIALIZATION_OP { READ_WRITE(self.previous, self.added, self.replaced); }
};

// Cleared in pieces of about this many bytes.
constexpr size_t CLEAR_BATCH_BYTES = 1 << 22;
}  // namespace

CBlockIndexBatch::CBlockIndexBatch(CBlockTreeDB& db, const uint256& hashBlock, int nHeight,
                                   const uint256& hashPrevBlock)
    : db(db),
      hashBlock(hashBlock),
      nHeight(nHeight),
      hashPrevBlock(hashPrevBlock),
      batch(db.blockBatch)
{
}

CBlockIndexBatch::Record& CBlockIndexBatch::Find(std::string key)
{
    // Many keys come in their order.
    auto next = lastFound;
    const bool follows = next != records.end() && next->first < key &&
                         (++next == records.end() || key < next->first);
    if (!follows) next = records.lower_bound(key);
    if (next == records.end() || next->first != key) {
        std::string stored;
        const bool found = db.ReadBytes(key, stored);
        next = records.try_emplace(next, std::move(key));
        if (found) next->second.before = next->second.after = std::move(stored);
    }
    lastFound = next;
    return next->second;
}

bool CBlockIndexBatch::Commit()
{
    IndexedBlock last;
    if (db.ReadLastIndexedBlock(last.hash, last.nHeight) && last.hash != hashPrevBlock) {
        if (db.HasBlockRecords(hashBlock)) return true;
        return LogPrintError("%s: the indexes end at block %s, not at the parent of %s", "Commit",
                             last.hash.ToString(), hashBlock.ToString());
    }

    batch->Clear();
    // The engine takes sorted keys in half the time.
    std::ranges::sort(positions, {},
                      [](const auto& position) -> const uint256& { return position.first; });
    for (const auto& [txid, pos] : positions) batch->Write(Key(TX, txid), pos);
    for (const CTimestampIndexKey& time : times) batch->Write(Key(TIMESTAMP, time), int32_t(0));
    if (payeeStartHeight) batch->Write(std::string(PAYEE_START_HEIGHT), *payeeStartHeight);

    IndexUndo<TextView> undo;
    undo.previous = {hashPrevBlock, nHeight - 1};
    for (const auto& [key, record] : records) {
        if (record.after == record.before) continue;
        if (record.after) {
            batch->Write(RawView{key}, RawView{*record.after});
        } else {
            batch->Erase(RawView{key});
        }
        if (record.before) {
            undo.replaced.emplace_back(TextView{key}, TextView{*record.before});
        } else {
            undo.added.push_back({key});
        }
    }
    batch->Write(Key(BLOCK_UNDO, hashBlock), undo);
    batch->Write(std::string(LAST_INDEXED), IndexedBlock{hashBlock, nHeight});
    return db.WriteBatch(*batch);
}

std::unique_ptr<CDBIterator> CBlockIndexBatch::NewIterator() const
{
    return db.NewIterator();
}

void CBlockIndexBatch::WriteTxIndex(const uint256& txid, const CDiskTxPos& pos)
{
    positions.emplace_back(txid, pos);
}

void CBlockIndexBatch::WriteTimestampIndex(const CTimestampIndexKey& key)
{
    times.push_back(key);
}

void CBlockIndexBatch::WriteAddressIndex(const CAddressIndexKey& key, CAmount nAmount)
{
    WriteNew(Key(ADDRESS, key), nAmount);
}

void CBlockIndexBatch::WriteAddressUnspentIndex(const CAddressUnspentKey& key,
                                                const CAddressUnspentValue& value)
{
    WriteNew(Key(ADDRESS_UNSPENT, key), value);
}

void CBlockIndexBatch::EraseAddressUnspentIndex(const CAddressUnspentKey& key,
                                                const CAddressUnspentValue& value)
{
    // It may have been made by this very block.
    const auto [record, fStored] =
        records.try_emplace(db_detail::Encode(Key(ADDRESS_UNSPENT, key)));
    if (fStored) record->second.before = db_detail::Encode(value);
    record->second.after.reset();
}

void CBlockIndexBatch::WriteSpentIndex(const CSpentIndexKey& key, const CSpentIndexValue& value)
{
    WriteNew(Key(SPENT, key), value);
}

void CBlockIndexBatch::Write_AppId_AppInfo_Index(const uint256& appId,
                                                 const CAppId_AppInfo_IndexValue& value)
{
    Write(Key(APP_INFO, appId), value);
}

void CBlockIndexBatch::Write_AppName_AppId_Index(const std::string& name,
                                                 const CName_Id_IndexValue& value)
{
    Write(Key(APP_NAME, ToLower(name)), value);
}

void CBlockIndexBatch::Write_AppTx_Index(const CAppTx_IndexKey& key, int32_t nHeightOfTx)
{
    WriteNew(Key(APP_TX, key), nHeightOfTx);
    WriteFirst(Key(ADDRESS_APPS, CAddressId{key.address, key.appId}), nHeightOfTx);
}

void CBlockIndexBatch::Update_Auth_Index(const CAuth_IndexKey& key, int32_t nGrantHeight)
{
    if (nGrantHeight > 0) {
        Write(Key(AUTH, key), nGrantHeight);
    } else {
        Erase(Key(AUTH, key));
    }
}

void CBlockIndexBatch::Write_AssetId_AssetInfo_Index(const uint256& assetId,
                                                     const CAssetId_AssetInfo_IndexValue& value)
{
    Write(Key(ASSET_INFO, assetId), value);
}

void CBlockIndexBatch::Write_ShortName_AssetId_Index(const std::string& name,
                                                     const CName_Id_IndexValue& value)
{
    Write(Key(ASSET_SHORT_NAME, ToLower(name)), value);
}

void CBlockIndexBatch::Write_AssetName_AssetId_Index(const std::string& name,
                                                     const CName_Id_IndexValue& value)
{
    Write(Key(ASSET_NAME, ToLower(name)), value);
}

void CBlockIndexBatch::Write_AssetTx_Index(const CAssetTx_IndexKey& key, int32_t nHeightOfTx)
{
    WriteNew(Key(ASSET_TX, key), nHeightOfTx);
    WriteFirst(Key(ADDRESS_ASSETS, CAddressId{key.address, key.assetId}), nHeightOfTx);
}

void CBlockIndexBatch::AddToAddedAmount(const uint256& assetId, CAmount nAmount)
{
    const auto key = Key(ADDED_AMOUNT, assetId);
    CAmount nAdded = 0;
    if (!Read(key, nAdded)) nAdded = 0;
    Write(key, nAdded + nAmount);
}

void CBlockIndexBatch::Write_PutCandy_Index(const CPutCandy_IndexKey& key,
                                            const CPutCandy_IndexValue& value)
{
    Write(Key(PUT_CANDY, key), value);
}

void CBlockIndexBatch::Write_GetCandy_Index(const CGetCandy_IndexKey& key,
                                            const CGetCandy_IndexValue& value)
{
    Write(Key(GET_CANDY, key), value);
}

CAmount CBlockIndexBatch::AddToGetCandyCount(const CGetCandyCount_IndexKey& key, CAmount nAmount)
{
    CGetCandyCount_IndexValue total;
    if (!Read(Key(GET_CANDY_COUNT, key), total)) total = {};
    total.nAmount += nAmount;
    Write(Key(GET_CANDY_COUNT, key), total);
    return total.nAmount;
}

void CBlockIndexBatch::CorrectAddressCoins(CAmount nTotal)
{
    CAddressCoins_IndexValue value;
    if (!Read(std::string(ADDRESS_COINS), value)) value = {};
    value.nTotal = nTotal;
    Write(std::string(ADDRESS_COINS), value);
}

CAddressCoins_IndexValue CBlockIndexBatch::AddToAddressCoins(CAmount nChange, bool fCandy)
{
    CAddressCoins_IndexValue before;
    if (!Read(std::string(ADDRESS_COINS), before)) before = {};
    CAddressCoins_IndexValue after = before;
    after.nTotal += nChange;
    if (fCandy) {
        after.nLastCandyHeight = nHeight;
        Write_CandyHeight_Index(nHeight);
        Write_CandyHeight_TotalAmount_Index(nHeight, after.nTotal);
    }
    Write(std::string(ADDRESS_COINS), after);
    return before;
}

void CBlockIndexBatch::Write_CandyHeight_Index(int32_t nCandyHeight)
{
    Write(Key(CANDY_HEIGHT, nCandyHeight), int32_t(0));
}

void CBlockIndexBatch::Write_CandyHeight_TotalAmount_Index(int32_t nCandyHeight, CAmount nTotal)
{
    Write(Key(CANDY_TOTAL, nCandyHeight), nTotal);
}

CMasternodePayee_IndexValue CBlockIndexBatch::AddMasternodePayee(const std::string& payee,
                                                                 int32_t nPaidHeight,
                                                                 int64_t blockTime)
{
    CMasternodePayee_IndexValue value;
    const int32_t nTimesBefore = Read(Key(MASTERNODE_PAYEE, payee), value) ? value.nPayeeTimes : 0;
    value = {nPaidHeight, blockTime, nTimesBefore + 1};
    Write(Key(MASTERNODE_PAYEE, payee), value);
    return value;
}

void CBlockIndexBatch::Write_SpentCollateral_Index(const COutPoint& outpoint,
                                                   const CSpentCollateral_IndexValue& value)
{
    WriteNew(Key(SPENT_COLLATERAL, outpoint), value);
}

void CBlockIndexBatch::Write_LocalStartSavePayeeHeight_Index(int32_t nStartHeight)
{
    payeeStartHeight = nStartHeight;
}

bool CBlockTreeDB::ReadLastIndexedBlock(uint256& hashBlock, int& nHeight) const
{
    IndexedBlock last;
    if (!Read(std::string(LAST_INDEXED), last)) return false;
    hashBlock = last.hash;
    nHeight = last.nHeight;
    return true;
}

bool CBlockTreeDB::HasBlockRecords(const uint256& hashBlock) const
{
    return Exists(Key(BLOCK_UNDO, hashBlock));
}

bool CBlockTreeDB::UndoBlockRecords(const uint256& hashBlock)
{
    IndexedBlock last;
    IndexUndo<std::string> undo;
    if (!ReadLastIndexedBlock(last.hash, last.nHeight) || last.hash != hashBlock) {
        return LogPrintError("%s: block %s is not the last one in the indexes", "UndoBlockRecords",
                             hashBlock.ToString());
    }
    if (!Read(Key(BLOCK_UNDO, hashBlock), undo)) {
        return LogPrintError("%s: no undo record of block %s", "UndoBlockRecords",
                             hashBlock.ToString());
    }
    CDBBatch batch(GetObfuscateKey());
    for (std::string& key : undo.added) batch.Erase(Raw{std::move(key)});
    for (auto& [key, value] : undo.replaced) {
        batch.Write(Raw{std::move(key)}, Raw{std::move(value)});
    }
    batch.Erase(Key(BLOCK_UNDO, hashBlock));
    batch.Write(std::string(LAST_INDEXED), undo.previous);
    return WriteBatch(batch);
}

bool CBlockTreeDB::TakeBackPayee(const uint256& hashBlock,
                                 std::map<std::string, CMasternodePayee_IndexValue>& payees) const
{
    IndexUndo<std::string> undo;
    if (!Read(Key(BLOCK_UNDO, hashBlock), undo)) {
        return LogPrintError("%s: no undo record of block %s", "TakeBackPayee",
                             hashBlock.ToString());
    }
    const std::string range = db_detail::Encode(std::string(MASTERNODE_PAYEE));
    const auto getPayee = [](const std::string& key) {
        std::pair<std::string, std::string> fields;
        db_detail::Decode(key, fields);
        return fields.second;
    };
    for (const std::string& key : undo.added) {
        if (key.starts_with(range)) payees.erase(getPayee(key));
    }
    for (const auto& [key, value] : undo.replaced) {
        if (key.starts_with(range)) db_detail::Decode(value, payees[getPayee(key)]);
    }
    return true;
}

// The note of the last block goes last, so that a start after an interruption clears the rest.
bool CBlockTreeDB::ClearBlockRecords()
{
    const std::string last = db_detail::Encode(std::string(LAST_INDEXED));
    CDBBatch batch(GetObfuscateKey());
    const auto iterator = NewIterator();
    const auto clearFrom = [&](char first, char end) {
        for (iterator->Seek(first); iterator->Valid(); iterator->Next()) {
            Raw key;
            iterator->GetKey(key);
            if (key.bytes.empty() || key.bytes.front() >= end) return;
            if (key.bytes == last) continue;
            batch.Erase(key);
            if (batch.SizeEstimate() < CLEAR_BATCH_BYTES) continue;
            WriteBatch(batch);
            batch.Clear();
        }
    };
    clearFrom(0, FIRST_CHARACTER);
    for (const char prefix : {ADDRESS, SPENT, ADDRESS_UNSPENT}) clearFrom(prefix, prefix + 1);
    batch.Erase(std::string(LAST_INDEXED));
    return WriteBatch(batch);
}

bool CBlockTreeDB::EraseBlockUndo(const std::vector<uint256>& hashes)
{
    CDBBatch batch(GetObfuscateKey());
    for (const uint256& hashBlock : hashes) batch.Erase(Key(BLOCK_UNDO, hashBlock));
    return WriteBatch(batch);
}
