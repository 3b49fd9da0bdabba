// Turns the stored block index into the tree in memory.
#include <boost/thread/thread.hpp>

#include "chain/blockindex.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/diskblockindex.h"
#include "storage/indexkeys.h"
#include "util/log.h"

using namespace indexkeys;

namespace
{
uint256 HashOf(const CDiskBlockIndex& disk)
{
    if (!disk.hashBlock.IsNull()) return disk.hashBlock;
    CBlockHeader header;
    static_cast<CBlockHeaderFields&>(header) = disk.header;
    return header.GetHash();
}

void Fill(CBlockIndex& index, const CDiskBlockIndex& disk)
{
    index.nHeight = disk.nHeight;
    index.nFile = disk.nFile;
    index.nBlockFilePos = disk.nBlockFilePos;
    index.nUndoFilePos = disk.nUndoFilePos;
    index.nVersion = disk.header.nVersion;
    index.hashMerkleRoot = disk.header.hashMerkleRoot;
    index.nTime = disk.header.nTime;
    index.nBits = disk.header.nBits;
    index.nNonce = disk.header.nNonce;
    index.nStatus = disk.nStatus;
    index.nTx = disk.nTx;
}

// Produced blocks carry no work, nor does the fork block, which can be judged only when the entries
// before it are there.
bool HasItsWork(const CBlockIndex& index)
{
    return index.nHeight >= g_nStartJPOSHeight || index.nHeight == g_nCriticalHeight ||
           CheckProofOfWork(index.GetBlockHash(), index.nBits, Params().GetConsensus());
}
}  // namespace

bool CBlockTreeDB::LoadBlockIndexGuts(
    const std::function<CBlockIndex*(const uint256&)>& insertBlockIndex)
{
    const auto iterator = NewIterator();
    for (iterator->Seek(BLOCK_INDEX); iterator->Valid(); iterator->Next()) {
        boost::this_thread::interruption_point();
        std::pair<char, uint256> key;
        if (!iterator->GetKey(key) || key.first != BLOCK_INDEX) break;
        CDiskBlockIndex disk;
        if (!iterator->GetValue(disk)) {
            return LogPrintError("%s: failed to read value", "LoadBlockIndexGuts");
        }
        CBlockIndex& index = *insertBlockIndex(HashOf(disk));
        index.pprev = insertBlockIndex(disk.header.hashPrevBlock);
        Fill(index, disk);
        if (!HasItsWork(index)) {
            return LogPrintError("%s: CheckProofOfWork failed: %s", "LoadBlockIndexGuts",
                                 index.ToString());
        }
    }
    return true;
}
