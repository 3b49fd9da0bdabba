#include "validation/lookups.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "primitives/block.h"
#include "serialize/streams.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/version.h"
#include "validation/disk/blockfiles.h"

#include <algorithm>
#include <ios>

namespace
{
// The hash of the block that is stored there. Computing it takes eleven hash functions, so the
// index is asked first.
uint256 ReadBlockHash(const CDiskBlockPos& pos, const uint256& previousHash, CAutoFile& file)
{
    {
        LOCK(cs_main);
        const CBlockIndex* const previous = LookupBlockIndex(previousHash);
        const CBlockIndex* const index = previous ? chainActive.Next(previous) : nullptr;
        if (index && index->nStatus & BLOCK_HAVE_DATA &&
            pos == CDiskBlockPos(index->nFile, index->nBlockFilePos)) {
            return index->GetBlockHash();
        }
    }
    if (std::fseek(file.Get(), pos.nPos, SEEK_SET) != 0) throw std::ios_base::failure("fseek");
    CBlockHeader header;
    file >> header;
    return header.GetHash();
}

bool ReadTransaction(const CDiskTxPos& pos, const uint256& txid, CTransaction& tx,
                     uint256* blockHash)
{
    constexpr long BYTES_AFTER_PREVIOUS_HASH = 44;
    CAutoFile file(OpenBlockFile(pos, true).release(), SER_DISK, CLIENT_VERSION);
    if (file.IsNull()) return LogPrintError("%s: OpenBlockFile failed", "GetTransaction");
    try {
        int32_t version;
        uint256 previousHash;
        file >> version >> previousHash;
        if (std::fseek(file.Get(), BYTES_AFTER_PREVIOUS_HASH + pos.nTxOffset, SEEK_CUR) != 0) {
            return LogPrintError("%s: Deserialize or I/O error - %s", "GetTransaction",
                                 "fseek failed");
        }
        file >> tx;
        if (tx.GetHash() != txid) return LogPrintError("%s: txid mismatch", "GetTransaction");
        if (blockHash) *blockHash = ReadBlockHash(pos, previousHash, file);
    } catch (const std::exception& e) {
        return LogPrintError("%s: Deserialize or I/O error - %s", "GetTransaction", e.what());
    }
    return true;
}
}  // namespace

bool FindInPoolOrIndex(const uint256& txid, CTransaction& tx, uint256* blockHash)
{
    if (mempool.lookup(txid, tx)) return true;
    CDiskTxPos pos;
    return fTxIndex && pblocktree->ReadTxIndex(txid, pos) &&
           ReadTransaction(pos, txid, tx, blockHash);
}

bool GetTransaction(const uint256& txid, CTransaction& tx, const Consensus::Params& params,
                    uint256& blockHash, bool allowSlow)
{
    if (FindInPoolOrIndex(txid, tx, &blockHash)) return true;

    LOCK(cs_main);
    // A reorganisation may just have moved it from the chain to the pool.
    if (FindInPoolOrIndex(txid, tx, &blockHash)) return true;

    const CCoins* coins = allowSlow ? pcoinsTip->AccessCoins(txid) : nullptr;
    const CBlockIndex* index = coins && coins->nHeight > 0 ? chainActive[coins->nHeight] : nullptr;
    CBlock block;
    if (!index || !ReadBlockFromDisk(block, index, params)) return false;
    const auto found =
        std::find_if(block.vtx.begin(), block.vtx.end(),
                     [&](const CTransaction& candidate) { return candidate.GetHash() == txid; });
    if (found == block.vtx.end()) return false;
    tx = std::move(*found);
    blockHash = index->GetBlockHash();
    return true;
}

bool GetUTXOCoins(const COutPoint& outpoint, CCoins& coins)
{
    LOCK(cs_main);
    return pcoinsTip->GetCoins(outpoint.hash, coins) && coins.IsAvailable(outpoint.n);
}

int GetUTXOHeight(const COutPoint& outpoint)
{
    LOCK(cs_main);
    const CCoins* coins = pcoinsTip->AccessCoins(outpoint.hash);
    return coins && coins->IsAvailable(outpoint.n) ? coins->nHeight : -1;
}

int GetUTXOConfirmations(const COutPoint& outpoint)
{
    LOCK(cs_main);
    const int height = GetUTXOHeight(outpoint);
    return height >= 0 && chainActive.Tip() ? chainActive.Height() - height + 1 : -1;
}

bool GetBlockHash(uint256& hash, int height)
{
    LOCK(cs_main);
    const CBlockIndex* index = height == -1 ? chainActive.Tip() : chainActive[height];
    if (!index) return false;
    hash = index->GetBlockHash();
    return true;
}

bool GetTimestampIndex(unsigned int high, unsigned int low, std::vector<uint256>& hashes)
{
    if (!fTimestampIndex) return LogPrintError("Timestamp index not enabled");
    return pblocktree->ReadTimestampIndex(high, low, hashes) ||
           LogPrintError("Unable to get hashes for timestamps");
}

bool GetSpentIndex(CSpentIndexKey& key, CSpentIndexValue& value)
{
    return fSpentIndex &&
           (mempool.getSpentIndex(key, value) || pblocktree->ReadSpentIndex(key, value));
}

bool GetAddressIndex(const uint160& addressHash, int type,
                     std::vector<std::pair<CAddressIndexKey, CAmount>>& entries, int start, int end)
{
    if (!fAddressIndex) return LogPrintError("address index not enabled");
    return pblocktree->ReadAddressIndex(addressHash, type, entries, start, end) ||
           LogPrintError("unable to get txids for address");
}

bool GetAddressUnspent(const uint160& addressHash, int type,
                       std::vector<std::pair<CAddressUnspentKey, CAddressUnspentValue>>& outputs)
{
    if (!fAddressIndex) return LogPrintError("address index not enabled");
    return pblocktree->ReadAddressUnspentIndex(addressHash, type, outputs) ||
           LogPrintError("unable to get txids for address");
}

int GetTxHeight(const uint256& txid, uint256* blockHash)
{
    {
        LOCK(cs_main);
        // The coins answer without a look at the disk, but only while an output is unspent.
        const CCoins* coins = pcoinsTip->AccessCoins(txid);
        // Without a height they wait to be erased: their block was taken back.
        const bool fInChain = coins && coins->nHeight > 0;
        if (const CBlockIndex* index = fInChain ? chainActive[coins->nHeight] : nullptr) {
            if (blockHash) *blockHash = index->GetBlockHash();
            return index->nHeight;
        }
    }
    CTransaction tx;
    uint256 hash;
    if (!GetTransaction(txid, tx, Params().GetConsensus(), hash, true) || hash.IsNull()) {
        return g_nChainHeight + 1;
    }
    LOCK(cs_main);
    const CBlockIndex* index = LookupBlockIndex(hash);
    if (!index || !chainActive.Contains(index)) return g_nChainHeight + 1;
    if (blockHash) *blockHash = hash;
    return index->nHeight;
}
