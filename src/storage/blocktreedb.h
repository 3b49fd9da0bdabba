// What the node knows about blocks apart from the unspent outputs: the tree of headers, the block
// files, and the indexes by transaction, address, application, asset, candy and masternode payee.
//
// The records that a connected block adds to the indexes are written by a CBlockIndexBatch
// (blockundo.h) and taken back by UndoBlockRecords. Everything here may be read from any thread;
// blocks are connected and disconnected under cs_main. Reads give false when there is no such
// record or it does not decode, scans also when they collected nothing; they append to what they
// are given, and a container that held something before makes them true. An engine failure throws
// dbwrapper_error.
//
// The records of a block are written while the tip is still the block before it. The readers of
// applications, assets, puts and claims skip records above g_nChainHeight, so these appear when the
// block becomes the tip.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "storage/dbwrapper.h"
#include "storage/indexrecords.h"

class CBlockHeader;
class CBlockIndex;
struct CBlockHeaderFields;

class CBlockTreeDB : public CDBWrapper
{
public:
    // In the directory "blocks/index" of the network's data directory.
    explicit CBlockTreeDB(size_t nCacheSize, bool fMemory = false, bool fWipe = false);
    ~CBlockTreeDB();

    // --- The tree of headers and the block files ---

    bool ReadBlockFileInfo(int nFile, CBlockFileInfo& info) const;
    bool ReadLastBlockFile(int& nFile) const;
    // Marks that the index is being rebuilt, so that the next start goes on with it. Written
    // through.
    bool WriteReindexing(bool fReindexing);
    bool ReadReindexing(bool& fReindexing) const;
    // A named setting that the stored data was made with.
    bool WriteFlag(const std::string& name, bool fValue);
    bool ReadFlag(const std::string& name, bool& fValue) const;
    // See validation/reach.h.
    bool WriteSettledHeight(int nHeight);
    bool ReadSettledHeight(int& nHeight) const;
    // All of it has reached the disk when this returns. Every entry must have a header, from
    // KeepHeader() or an earlier write.
    bool WriteBatchSync(const std::vector<std::pair<int, const CBlockFileInfo*>>& fileInfo,
                        int nLastFile, const std::vector<const CBlockIndex*>& blocks);
    // Fills the empty mapBlockIndex, parents first, and links each entry to the block before it.
    // False when a record does not decode, or lacks that block or its proof of work; the fork
    // block's is left to the caller.
    bool LoadBlockIndexGuts();

    // What an entry of mapBlockIndex does not hold. It is kept here until the entry is written, and
    // comes from the disk from then on. Reading throws dbwrapper_error when it is nowhere.
    void KeepHeader(const CBlockIndex& index, const CBlockHeaderFields& header);
    void KeepUndoPos(const CBlockIndex& index, uint32_t nUndoFilePos);
    CBlockHeader ReadHeader(const CBlockIndex& index) const;
    uint32_t ReadUndoPos(const CBlockIndex& index) const;

    // --- Transactions, addresses and times: kept when their options are on ---

    bool ReadTxIndex(const uint256& txid, CDiskTxPos& pos) const;
    bool ReadSpentIndex(const CSpentIndexKey& key, CSpentIndexValue& value) const;
    // These three are true unless a value does not decode.
    bool ReadAddressUnspentIndex(
        const uint160& hashAddress, int nAddressType,
        std::vector<std::pair<CAddressUnspentKey, CAddressUnspentValue>>& unspent) const;
    // A start or end of 0 leaves that side open; the start counts only together with an end.
    bool ReadAddressIndex(const uint160& hashAddress, int nAddressType,
                          std::vector<std::pair<CAddressIndexKey, CAmount>>& changes,
                          int nStart = 0, int nEnd = 0) const;
    bool ReadTimestampIndex(uint32_t nHigh, uint32_t nLow, std::vector<uint256>& hashes) const;

    // --- Applications (appindex.cpp) ---

    bool Read_AppId_AppInfo_Index(const uint256& appId, CAppId_AppInfo_IndexValue& value) const;
    // Names are found whatever the case of their letters A to Z.
    bool Read_AppName_AppId_Index(const std::string& name, CName_Id_IndexValue& value) const;
    bool Read_AppList_Index(std::vector<uint256>& appIds) const;
    // The applications that have a transaction of the address.
    bool Read_AppList_Index(const std::string& address, std::vector<uint256>& appIds) const;
    bool Read_AppTx_Index(const uint256& appId, std::vector<COutPoint>& outpoints) const;
    bool Read_AppTx_Index(const uint256& appId, const std::string& address,
                          std::vector<COutPoint>& outpoints) const;
    // Each authority code with the height of the block that granted it, which can be above the tip.
    bool Read_Auth_Index(const uint256& appId, const std::string& address,
                         std::map<uint32_t, int32_t>& auths) const;

    // --- Assets (appindex.cpp) ---

    bool Read_AssetId_AssetInfo_Index(const uint256& assetId,
                                      CAssetId_AssetInfo_IndexValue& value) const;
    bool Read_ShortName_AssetId_Index(const std::string& name, CName_Id_IndexValue& value) const;
    bool Read_AssetName_AssetId_Index(const std::string& name, CName_Id_IndexValue& value) const;
    bool Read_AssetList_Index(std::vector<uint256>& assetIds) const;
    bool Read_AssetList_Index(const std::string& address, std::vector<uint256>& assetIds) const;
    // By AssetTxClass; ascending by height.
    bool Read_AssetTx_Index(const uint256& assetId, uint8_t txClass,
                            std::vector<COutPoint>& outpoints) const;
    bool Read_AssetTx_Index(const uint256& assetId, const std::string& address, uint8_t txClass,
                            std::vector<COutPoint>& outpoints) const;
    // What additional issues put on top of the asset's first issue; 0 when there was none.
    CAmount Read_AddedAmount_Index(const uint256& assetId) const;

    // --- Candy (candyindex.cpp) ---

    bool Read_PutCandy_Index(const uint256& assetId, std::map<COutPoint, CCandyInfo>& puts) const;
    bool Read_PutCandy_Index(const uint256& assetId, const COutPoint& outpoint,
                             CCandyInfo& candyInfo) const;
    bool Read_PutCandy_Index(std::map<CPutCandy_IndexKey, CPutCandy_IndexValue>& puts) const;
    // What an address claimed from a put.
    bool Read_GetCandy_Index(const uint256& assetId, const COutPoint& outpoint,
                             const std::string& address, CAmount& nAmount) const;
    // The addresses that claimed from each put of an asset.
    bool Read_GetCandy_Index(const uint256& assetId,
                             std::map<COutPoint, std::vector<std::string>>& claims) const;
    // The puts of an asset from which an address claimed.
    bool Read_GetCandy_Index(const uint256& assetId, const std::string& address,
                             std::vector<COutPoint>& outpoints) const;
    bool Is_Exists_GetCandyCount_Key(const uint256& assetId, const COutPoint& outpoint) const;
    bool Read_GetCandyCount_Index(const uint256& assetId, const COutPoint& outpoint,
                                  CGetCandyCount_IndexValue& value) const;

    // Candy heights, and the coins that all addresses together held there. Lists come in the order
    // of the keys, which is not that of the heights. Written at once here, so not undone with a
    // block; CBlockIndexBatch writes the same records with the block that they belong to.
    bool Write_CandyHeight_Index(int nHeight);
    bool Erase_CandyHeight_Index(const std::vector<int>& heights);
    bool Read_CandyHeight_Index(std::vector<int>& heights) const;
    bool Write_CandyHeight_TotalAmount_Index(int nHeight, CAmount nTotal);
    bool Erase_CandyHeight_TotalAmount_Index(const std::vector<int>& heights);
    bool Read_CandyHeight_TotalAmount_Index(int nHeight, CAmount& nTotal) const;
    bool Read_CandyHeight_TotalAmount_Index(std::vector<int>& heights) const;

    // --- Masternode payees and collaterals (candyindex.cpp) ---

    // The key is the text of the payee's key id.
    bool Is_Exists_MasternodePayee_Key(const std::string& payee) const;
    bool Read_MasternodePayee_Index(const std::string& payee,
                                    CMasternodePayee_IndexValue& value) const;
    bool Read_MasternodePayee_Index(
        std::map<std::string, CMasternodePayee_IndexValue>& payees) const;
    // The height from which this node has counted payees.
    bool Read_LocalStartSavePayeeHeight_Index(int& nHeight) const;

    // False for one that was spent before this was recorded.
    bool Read_SpentCollateral_Index(const COutPoint& outpoint,
                                    CSpentCollateral_IndexValue& value) const;

    // --- What connected blocks wrote (blockundo.cpp) ---

    // The last block whose records are in the indexes; false while there is none.
    bool ReadLastIndexedBlock(uint256& hashBlock, int& nHeight) const;
    // Whether the block's records are in the indexes and can be undone.
    bool HasBlockRecords(const uint256& hashBlock) const;
    // Restores exactly what was stored before the last indexed block was connected; the block
    // before it is the last one then. False, with an error in the log and nothing changed, for any
    // other block or one whose undo record was erased.
    bool UndoBlockRecords(const uint256& hashBlock);
    // Changes a copy of the payees' records from those after the block to those before it. False,
    // with an error in the log and nothing changed, when the undo record was erased.
    bool TakeBackPayee(const uint256& hashBlock,
                       std::map<std::string, CMasternodePayee_IndexValue>& payees) const;
    // Forgets the records of all blocks, for when the coins begin anew.
    bool ClearBlockRecords();
    // For blocks whose undo data was pruned.
    bool EraseBlockUndo(const std::vector<uint256>& hashes);

private:
    friend class CBlockIndexBatch;

    struct EntryRest;
    struct Unwritten;
    EntryRest ReadRest(const CBlockIndex& index) const;
    void ForgetUnwritten();

    const std::unique_ptr<Unwritten> unwritten;
    // Keeps its room from one block to the next. Those that are written behind share it, as they
    // may end only while the database closes.
    const std::shared_ptr<CDBBatch> blockBatch;
};
