#include "chain/chain.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/log.h"
#include "validation/branches.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/headers.h"
#include "validation/globals.h"

#include <limits>

// Room for the chunks by which the files grow until the next look.
static constexpr uint64_t GROWTH_RESERVE = BLOCK_FILE_CHUNK_BYTES + UNDO_FILE_CHUNK_BYTES;

void FindFilesToPrune(std::set<int>& files, uint64_t pruneAfterHeight)
{
    LOCK2(cs_main, cs_BlockFiles);
    if (!chainActive.Tip() || nPruneTarget == 0) return;
    const int tipHeight = chainActive.Height();
    if (uint64_t(tipHeight) <= pruneAfterHeight) return;

    const int lastPrunable = tipHeight - PRUNE_KEEP_BLOCKS;
    uint64_t usage = 0;
    for (const CBlockFileInfo& info : vBlockFileInfo) usage += info.nDataSize + info.nUndoDataSize;

    int count = 0;
    for (int number = 0; number < nCurrentBlockFile && usage + GROWTH_RESERVE >= nPruneTarget;
         ++number) {
        const CBlockFileInfo& info = vBlockFileInfo[number];
        if (info.nDataSize == 0 || int64_t{info.nMaxHeight} > lastPrunable) continue;
        usage -= info.nDataSize + info.nUndoDataSize;
        files.insert(number);
        ++count;
    }
    LogPrintCategory("prune",
                     "Prune: target=%dMiB actual=%dMiB diff=%dMiB max_prune_height=%d removed %d "
                     "blk/rev pairs\n",
                     nPruneTarget >> 20, usage >> 20,
                     (int64_t(nPruneTarget) - int64_t(usage)) / (1 << 20), lastPrunable, count);
}

static std::vector<CBlockIndex*> FindBlocksIn(const std::set<int>& files)
{
    std::vector<CBlockIndex*> found;
    const auto look = [&](CBlockIndex* index) {
        if ((index->nStatus & BLOCK_HAVE_MASK) && files.count(index->nFile)) found.push_back(index);
    };
    int minHeight = std::numeric_limits<int>::max();
    int maxHeight = -1;
    for (const int file : files) {
        minHeight = std::min(minHeight, int(vBlockFileInfo[file].nMinHeight));
        maxHeight = std::max(maxHeight, int(vBlockFileInfo[file].nMaxHeight));
    }
    for (CBlockIndex* index = chainActive[std::min(maxHeight, chainActive.Height())];
         index && index->nHeight >= minHeight; index = index->pprev) {
        look(index);
    }
    ForEachOffChain(look, maxHeight);
    return found;
}

std::vector<uint256> PruneBlockFiles(const std::set<int>& files)
{
    const std::vector<CBlockIndex*> pruned = FindBlocksIn(files);
    // The entries are written anew, with the headers that are at hand here for the last time.
    const std::vector<CBlockHeaderFields> headers = ReadHeadersFromDisk({pruned.begin(), pruned.end()});
    std::vector<uint256> blocks;
    for (CBlockIndex* index : pruned) {
        pblocktree->KeepHeader(*index, headers[blocks.size()]);
        blocks.push_back(index->GetBlockHash());
        index->nStatus &= ~BLOCK_HAVE_MASK;
        index->nFile = 0;
        index->nBlockFilePos = 0;
        setChangedBlockIndex.insert(index);
        const auto [first, last] = mapBlocksUnlinked.equal_range(index->pprev);
        for (auto it = first; it != last;) {
            it = it->second == index ? mapBlocksUnlinked.erase(it) : std::next(it);
        }
    }
    for (const int file : files) {
        vBlockFileInfo[file].SetNull();
        setChangedFileInfo.insert(file);
    }
    return blocks;
}

void UnlinkPrunedFiles(const std::set<int>& files)
{
    for (const int file : files) {
        const CDiskBlockPos pos(file, 0);
        std::filesystem::remove(GetBlockPosFilename(pos, "blk"));
        std::filesystem::remove(GetBlockPosFilename(pos, "rev"));
        LogPrintMessage("Prune: %s deleted blk/rev (%05u)\n", "UnlinkPrunedFiles", file);
    }
}
