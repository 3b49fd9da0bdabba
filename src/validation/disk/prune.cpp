#include "util/log.h"
#include "validation/disk/blockfiles.h"
#include "validation/globals.h"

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

std::vector<uint256> PruneBlockFiles(const std::set<int>& files)
{
    std::vector<uint256> blocks;
    for (const auto& [hash, index] : mapBlockIndex) {
        if (!(index->nStatus & BLOCK_HAVE_MASK) || !files.count(index->nFile)) continue;
        blocks.push_back(hash);
        index->nStatus &= ~BLOCK_HAVE_MASK;
        index->nFile = 0;
        index->nBlockFilePos = 0;
        index->nUndoFilePos = 0;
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
