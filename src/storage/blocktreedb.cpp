#include "storage/blocktreedb.h"

#include <algorithm>
#include <mutex>

#include "storage/backgroundwriter.h"
#include "storage/databases.h"
#include "storage/diskblockindex.h"
#include "storage/indexkeys.h"
#include "util/paths.h"

using namespace indexkeys;

namespace
{
// The front of an address's keys.
struct AddressRange {
    uint8_t nAddressType;
    uint160 hashAddress;

    SERIALIZATION_OP { READ_WRITE(self.nAddressType, self.hashAddress); }
};

struct AddressHeight {
    AddressRange range;
    int32_t nHeight;

    SERIALIZATION_OP { READ_WRITE(self.range, CBigEndian(self.nHeight)); }
};

struct Time {
    uint32_t nTime;

    SERIALIZATION_OP { READ_WRITE(CBigEndian(self.nTime)); }
};
}  // namespace

// What a CDiskBlockIndex holds and a CBlockIndex does not.
struct CBlockTreeDB::EntryRest {
    CBlockHeaderFields header;
    uint32_t nUndoFilePos = 0;
};

struct CBlockTreeDB::Unwritten {
    std::mutex mutex;
    std::map<uint256, EntryRest> entries;
};

// A full block brings a megabyte of records. The fewer files they come in, the less has to be
// merged, and the fewer are searched for an address that has no record yet.
static size_t WriteBuffer(size_t nCacheSize)
{
    constexpr size_t ENOUGH = 16 << 20;
    return std::max(nCacheSize / 4, std::min(nCacheSize, ENOUGH));
}

CBlockTreeDB::CBlockTreeDB(size_t nCacheSize, bool fMemory, bool fWipe)
    : CDBWrapper(GetDataDir() / "blocks" / "index", nCacheSize, fMemory, fWipe, false,
                 WriteBuffer(nCacheSize)),
      unwritten(std::make_unique<Unwritten>()),
      blockBatch(std::make_shared<CDBBatch>(GetObfuscateKey()))
{
}

CBlockTreeDB::~CBlockTreeDB()
{
    indexWriter.Await();
}

bool CBlockTreeDB::ReadBlockFileInfo(int nFile, CBlockFileInfo& info) const
{
    return Read(Key(BLOCK_FILE, nFile), info);
}

bool CBlockTreeDB::ReadLastBlockFile(int& nFile) const
{
    return Read(LAST_BLOCK_FILE, nFile);
}

bool CBlockTreeDB::WriteReindexing(bool fReindexing)
{
    CDBBatch batch(GetObfuscateKey());
    if (fReindexing) {
        batch.Write(REINDEXING, '1');
    } else {
        batch.Erase(REINDEXING);
    }
    return WriteBatch(batch, true);
}

bool CBlockTreeDB::ReadReindexing(bool& fReindexing) const
{
    fReindexing = Exists(REINDEXING);
    return true;
}

bool CBlockTreeDB::WriteFlag(const std::string& name, bool fValue)
{
    CDBBatch batch(GetObfuscateKey());
    batch.Write(Key(FLAG, name), fValue ? '1' : '0');
    return WriteBatch(batch);
}

bool CBlockTreeDB::ReadFlag(const std::string& name, bool& fValue) const
{
    char value;
    if (!Read(Key(FLAG, name), value)) return false;
    fValue = value == '1';
    return true;
}

bool CBlockTreeDB::WriteSettledHeight(int nHeight)
{
    CDBBatch batch(GetObfuscateKey());
    batch.Write(SETTLED_HEIGHT, nHeight);
    return WriteBatch(batch);
}

bool CBlockTreeDB::ReadSettledHeight(int& nHeight) const
{
    return Read(SETTLED_HEIGHT, nHeight);
}

bool CBlockTreeDB::WriteBatchSync(
    const std::vector<std::pair<int, const CBlockFileInfo*>>& fileInfo, int nLastFile,
    const std::vector<const CBlockIndex*>& blocks)
{
    CDBBatch batch(GetObfuscateKey());
    for (const auto& [nFile, info] : fileInfo) batch.Write(Key(BLOCK_FILE, nFile), *info);
    batch.Write(LAST_BLOCK_FILE, nLastFile);
    std::vector<uint32_t> undoPositions;
    undoPositions.reserve(blocks.size());
    for (const CBlockIndex* index : blocks) {
        const EntryRest rest = ReadRest(*index);
        batch.Write(Key(BLOCK_INDEX, index->GetBlockHash()),
                    CDiskBlockIndex(*index, rest.header, rest.nUndoFilePos));
        undoPositions.push_back(index->nStatus & BLOCK_HAVE_UNDO_DATA ? rest.nUndoFilePos : 0);
    }
    if (!WriteBatch(batch, true)) return false;
    std::lock_guard lock(unwritten->mutex);
    for (size_t i = 0; i < blocks.size(); ++i) {
        const auto found = unwritten->entries.find(blocks[i]->GetBlockHash());
        // A block may have been connected since its entry was copied.
        if (found != unwritten->entries.end() && found->second.nUndoFilePos == undoPositions[i]) {
            unwritten->entries.erase(found);
        }
    }
    return true;
}

void EraseEntries(CBlockTreeDB& db, const std::vector<CBlockIndex*>& entries)
{
    CDBBatch batch(db.GetObfuscateKey());
    for (const CBlockIndex* index : entries) batch.Erase(Key(BLOCK_INDEX, index->GetBlockHash()));
    db.WriteBatch(batch, true);
}

void CBlockTreeDB::KeepHeader(const CBlockIndex& index, const CBlockHeaderFields& header)
{
    std::lock_guard lock(unwritten->mutex);
    unwritten->entries[index.GetBlockHash()].header = header;
}

void CBlockTreeDB::KeepUndoPos(const CBlockIndex& index, uint32_t nUndoFilePos)
{
    EntryRest rest = ReadRest(index);
    rest.nUndoFilePos = nUndoFilePos;
    std::lock_guard lock(unwritten->mutex);
    unwritten->entries[index.GetBlockHash()] = rest;
}

CBlockHeader CBlockTreeDB::ReadHeader(const CBlockIndex& index) const
{
    CBlockHeader header;
    static_cast<CBlockHeaderFields&>(header) = ReadRest(index).header;
    return header;
}

uint32_t CBlockTreeDB::ReadUndoPos(const CBlockIndex& index) const
{
    return ReadRest(index).nUndoFilePos;
}

void CBlockTreeDB::ForgetUnwritten()
{
    std::lock_guard lock(unwritten->mutex);
    unwritten->entries.clear();
}

CBlockTreeDB::EntryRest CBlockTreeDB::ReadRest(const CBlockIndex& index) const
{
    {
        std::lock_guard lock(unwritten->mutex);
        const auto found = unwritten->entries.find(index.GetBlockHash());
        if (found != unwritten->entries.end()) return found->second;
    }
    CDiskBlockIndex stored;
    if (!Read(Key(BLOCK_INDEX, index.GetBlockHash()), stored)) {
        throw dbwrapper_error("Block index: no record of block " + index.GetBlockHash().ToString());
    }
    return {stored.header, stored.nUndoFilePos};
}

bool CBlockTreeDB::ReadTxIndex(const uint256& txid, CDiskTxPos& pos) const
{
    return Read(Key(TX, txid), pos);
}

bool CBlockTreeDB::ReadSpentIndex(const CSpentIndexKey& key, CSpentIndexValue& value) const
{
    return Read(Key(SPENT, key), value);
}

bool CBlockTreeDB::ReadAddressUnspentIndex(
    const uint160& hashAddress, int nAddressType,
    std::vector<std::pair<CAddressUnspentKey, CAddressUnspentValue>>& unspent) const
{
    const auto range =
        Key(ADDRESS_UNSPENT, AddressRange{static_cast<uint8_t>(nAddressType), hashAddress});
    return Scan<std::pair<char, CAddressUnspentKey>, CAddressUnspentValue>(
        *this, range, range, "failed to get address unspent value",
        [&](const CAddressUnspentKey& key, const CAddressUnspentValue& value) {
            unspent.emplace_back(key, value);
            return true;
        });
}

bool CBlockTreeDB::ReadAddressIndex(const uint160& hashAddress, int nAddressType,
                                    std::vector<std::pair<CAddressIndexKey, CAmount>>& changes,
                                    int nStart, int nEnd) const
{
    const AddressRange address{static_cast<uint8_t>(nAddressType), hashAddress};
    const int nFirst = nStart > 0 && nEnd > 0 ? nStart : 0;
    return Scan<std::pair<char, CAddressIndexKey>, CAmount>(
        *this, Key(ADDRESS, address), Key(ADDRESS, AddressHeight{address, nFirst}),
        "failed to get address index value", [&](const CAddressIndexKey& key, CAmount nAmount) {
            if (nEnd > 0 && key.nHeight > nEnd) return false;
            changes.emplace_back(key, nAmount);
            return true;
        });
}

bool CBlockTreeDB::ReadTimestampIndex(uint32_t nHigh, uint32_t nLow,
                                      std::vector<uint256>& hashes) const
{
    return Scan<std::pair<char, CTimestampIndexKey>, Ignored>(
        *this, TIMESTAMP, Key(TIMESTAMP, Time{nLow}), "",
        [&](const CTimestampIndexKey& key, const Ignored&) {
            if (key.nTime > nHigh) return false;
            hashes.push_back(key.hashBlock);
            return true;
        });
}
