// Everything that one connected block writes into the indexes.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "primitives/amount.h"
#include "storage/dbwrapper.h"
#include "storage/indexrecords.h"
#include "util/uint256.h"

class CBlockTreeDB;

// Collects the records of a block while its transactions are walked; Commit() stores them in one
// piece, together with what UndoBlockRecords needs to take them back and the note that this is now
// the last indexed block. Dropping the batch before that changes nothing. Used under cs_main.
class CBlockIndexBatch
{
public:
    CBlockIndexBatch(CBlockTreeDB& db, const uint256& hashBlock, int nHeight,
                     const uint256& hashPrevBlock);

    // The last step of connecting a block: from here only UndoBlockRecords takes it back. False,
    // with an error in the log, when the indexes do not end at the block's parent; an engine
    // failure throws dbwrapper_error. A block whose records are stored already changes nothing.
    bool Commit();

    // These two stay when the block is disconnected: the transactions of a stale block can still be
    // looked up.
    void WriteTxIndex(const uint256& txid, const CDiskTxPos& pos);
    void WriteTimestampIndex(const CTimestampIndexKey& key);

    void WriteAddressIndex(const CAddressIndexKey& key, CAmount nAmount);
    void WriteAddressUnspentIndex(const CAddressUnspentKey& key, const CAddressUnspentValue& value);
    // The block spends the output, whose record holds this value.
    void EraseAddressUnspentIndex(const CAddressUnspentKey& key, const CAddressUnspentValue& value);
    // The output was unspent so far.
    void WriteSpentIndex(const CSpentIndexKey& key, const CSpentIndexValue& value);

    void Write_AppId_AppInfo_Index(const uint256& appId, const CAppId_AppInfo_IndexValue& value);
    void Write_AppName_AppId_Index(const std::string& name, const CName_Id_IndexValue& value);
    void Write_AppTx_Index(const CAppTx_IndexKey& key, int32_t nHeight);
    // A height above 0 grants the authority, any other number revokes it.
    void Update_Auth_Index(const CAuth_IndexKey& key, int32_t nHeight);

    void Write_AssetId_AssetInfo_Index(const uint256& assetId,
                                       const CAssetId_AssetInfo_IndexValue& value);
    void Write_ShortName_AssetId_Index(const std::string& name, const CName_Id_IndexValue& value);
    void Write_AssetName_AssetId_Index(const std::string& name, const CName_Id_IndexValue& value);
    void Write_AssetTx_Index(const CAssetTx_IndexKey& key, int32_t nHeight);
    // For an additional issue.
    void AddToAddedAmount(const uint256& assetId, CAmount nAmount);

    void Write_PutCandy_Index(const CPutCandy_IndexKey& key, const CPutCandy_IndexValue& value);
    void Write_GetCandy_Index(const CGetCandy_IndexKey& key, const CGetCandy_IndexValue& value);
    // Gives the new total that was claimed from the put.
    CAmount AddToGetCandyCount(const CGetCandyCount_IndexKey& key, CAmount nAmount);

    // Puts right what all addresses held together before the block.
    void CorrectAddressCoins(CAmount nTotal);
    // Adds the block's change to the coins of all addresses. A block that puts candy is a candy
    // height, recorded with that total. Gives what stood before the block.
    CAddressCoins_IndexValue AddToAddressCoins(CAmount nChange, bool fCandy);
    // The block put candy. The coins that all addresses together held at a candy height.
    void Write_CandyHeight_Index(int32_t nCandyHeight);
    void Write_CandyHeight_TotalAmount_Index(int32_t nCandyHeight, CAmount nTotal);

    // Counts one payment and gives the new record.
    CMasternodePayee_IndexValue AddMasternodePayee(const std::string& payee, int32_t nHeight,
                                                   int64_t blockTime);
    // The output was unspent so far.
    void Write_SpentCollateral_Index(const COutPoint& outpoint,
                                     const CSpentCollateral_IndexValue& value);
    // Stays when the block is disconnected.
    void Write_LocalStartSavePayeeHeight_Index(int32_t nHeight);

    // For records of other owners. Reading sees what the batch has changed so far. The database is
    // asked once for each key.
    template <typename K, typename V>
    void Write(const K& key, const V& value)
    {
        Find(db_detail::Encode(key)).after = db_detail::Encode(value);
    }
    // Lets change() turn the stored value, if there is one, into what is to be stored.
    template <typename V, typename K, typename Change>
    void Update(const K& key, const Change& change)
    {
        std::optional<std::string>& bytes = Find(db_detail::Encode(key)).after;
        std::optional<V> value;
        if (bytes && !db_detail::Decode(*bytes, value.emplace())) value.reset();
        change(value);
        if (value) {
            db_detail::Encode(*value, bytes ? *bytes : bytes.emplace());
        } else {
            bytes.reset();
        }
    }
    template <typename K>
    void Erase(const K& key)
    {
        Find(db_detail::Encode(key)).after.reset();
    }
    template <typename K, typename V>
    bool Read(const K& key, V& value)
    {
        const std::optional<std::string>& bytes = Find(db_detail::Encode(key)).after;
        return bytes && db_detail::Decode(*bytes, value);
    }

    // Walks over what was stored before the block.
    std::unique_ptr<CDBIterator> NewIterator() const;

private:
    // What is stored under a key before and after the block.
    struct Record {
        std::optional<std::string> before, after;
    };

    Record& Find(std::string key);
    // For a key under which nothing can be stored, as it names a transaction of this very block.
    template <typename K, typename V>
    void WriteNew(const K& key, const V& value)
    {
        records[db_detail::Encode(key)].after = db_detail::Encode(value);
    }
    // Writes a height unless there is a record already.
    template <typename K>
    void WriteFirst(const K& key, int32_t nFirstHeight)
    {
        std::optional<std::string>& bytes = Find(db_detail::Encode(key)).after;
        if (!bytes) bytes = db_detail::Encode(nFirstHeight);
    }

    using Records = std::map<std::string, Record>;

    CBlockTreeDB& db;
    uint256 hashBlock;
    int32_t nHeight;
    uint256 hashPrevBlock;
    const std::shared_ptr<CDBBatch> batch;  // for one block at a time, while it commits
    Records records;
    Records::iterator lastFound = records.end();
    // These outlive the block.
    std::vector<std::pair<uint256, CDiskTxPos>> positions;
    std::vector<CTimestampIndexKey> times;
    std::optional<int32_t> payeeStartHeight;
};
