#include "validation/disk/flush.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "storage/backgroundwriter.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/freeplaces.h"
#include "validation/globals.h"
#include "validation/signals.h"

#include <algorithm>
#include <deque>
#include <map>
#include <memory>
#include <utility>
#include <vector>

namespace
{
constexpr int64_t MICROS = 1'000'000;
// When all nodes go down at once, the network has lost the blocks that none of them has written.
constexpr int64_t BLOCK_INDEX_INTERVAL = 60 * MICROS;
constexpr int64_t COINS_INTERVAL = 86400 * MICROS;
constexpr int64_t BEST_CHAIN_INTERVAL = 3600 * MICROS;
constexpr double NEAR_LIMIT_FACTOR = 10.0 / 9;
// Entries written in one piece. So many that changed are written at once: during the first
// synchronisation the headers come long before the blocks, and no thread should wait for all of
// them.
constexpr size_t ENTRIES_AT_ONCE = 10'000;
// Disk space that a coin flush may need for each record.
constexpr uint64_t BYTES_PER_COINS = 512;

// Microseconds; 0 before the first flush, which starts the clocks.
int64_t nLastBlockIndexWrite = 0;
int64_t nLastCoinFlush = 0;
int64_t nLastBestChainNotice = 0;

// What has changed in the block index, as it is now: the node goes on while it is written.
struct IndexChanges {
    std::unique_ptr<CDBBatch> freePlaces;
    std::map<int, CBlockFileInfo> files;
    int lastFile = nCurrentBlockFile;
    std::deque<CBlockIndex> entries;  // with what the disk keeps of them

    void AddFiles()
    {
        LOCK(cs_BlockFiles);
        freePlaces = EncodeFreePlaces();
        for (const int number : setChangedFileInfo) files[number] = vBlockFileInfo[number];
    }

    void Add(const CBlockIndex& index)
    {
        CBlockIndex& entry = entries.emplace_back(index.GetBlockHash());
        entry.nHeight = index.nHeight;
        entry.nStatus = index.nStatus;
        entry.nTx = index.nTx;
        entry.nFile = index.nFile;
        entry.nBlockFilePos = index.nBlockFilePos;
    }

    // The files go first: an entry on disk must never claim data that a power failure can still
    // take.
    bool Write(CBlockTreeDB& db) const
    {
        if (!CommitBlockFiles()) return AbortWithFatalError("Failed to write block files");
        if (freePlaces) db.WriteBatch(*freePlaces);
        std::vector<std::pair<int, const CBlockFileInfo*>> fileInfo;
        for (const auto& [number, info] : files) fileInfo.emplace_back(number, &info);
        std::vector<const CBlockIndex*> blocks;
        for (const CBlockIndex& entry : entries) blocks.push_back(&entry);
        return db.WriteBatchSync(fileInfo, lastFile, blocks) ||
               AbortWithFatalError("Files to write to block index database");
    }
};

// Without waiting for the end of it, unless something relies on the index being on the disk.
bool WriteBlockIndex(CValidationState& state, bool wait)
{
    if (!CheckDiskSpace(0, "blocks")) return state.Error("out of disk space");
    CheckDiskSpace();  // the wallet's disk: the node ends, but this one still takes the index
    // Parents first: an index that lacks one does not load.
    std::vector<const CBlockIndex*> blocks(setChangedBlockIndex.begin(),
                                           setChangedBlockIndex.end());
    std::ranges::sort(blocks, {}, &CBlockIndex::nHeight);
    size_t given = 0;
    do {
        const auto changes = std::make_shared<IndexChanges>();
        if (given == 0) changes->AddFiles();
        const size_t end = std::min(given + ENTRIES_AT_ONCE, blocks.size());
        for (; given < end; ++given) changes->Add(*blocks[given]);
        const auto write = [changes, &db = *pblocktree] { return changes->Write(db); };
        // The writer has told the user why.
        if (!indexWriter.Give(write)) return state.Error("Failed to write block index");
    } while (given < blocks.size());
    if (wait && !indexWriter.Await()) return state.Error("Failed to write block index");
    setChangedBlockIndex.clear();
    {
        LOCK(cs_BlockFiles);
        setChangedFileInfo.clear();
    }
    if (wait) FreeReleasedPlaces();
    return true;
}

// Without waiting for the end of it, unless something relies on the coins being on the disk.
bool WriteCoins(CValidationState& state, bool wait)
{
    if (!CheckDiskSpace(BYTES_PER_COINS * pcoinsTip->GetCacheSize(), "chainstate")) {
        return state.Error("out of disk space");
    }
    if (!pcoinsTip->Flush()) {
        return AbortWithFatalError(state, "Failed to write to coin database");
    }
    // The writer has told the user why.
    return !wait || pcoinsTip->AwaitWriting() || state.Error("Failed to write to coin database");
}

// Comes after the coins are on disk, so that no block is given up that a restart would have to
// connect again.
bool Prune(CValidationState& state, const std::set<int>& files)
{
    if (!fHavePruned) {
        pblocktree->WriteFlag("prunedblockfiles", true);
        fHavePruned = true;
    }
    std::vector<uint256> blocks;
    {
        LOCK(cs_BlockFiles);
        blocks = PruneBlockFiles(files);
    }
    if (!WriteBlockIndex(state, true)) return false;
    UnlinkPrunedFiles(files);
    pblocktree->EraseBlockUndo(blocks);
    return true;
}

bool Flush(CValidationState& state, FlushMode mode)
{
    std::set<int> filesToPrune;
    if (fPruneMode && fPruneCheckDue && !fReindex) {
        FindFilesToPrune(filesToPrune, Params().PruneMinHeight());
        fPruneCheckDue = false;
    }

    const int64_t now = GetSteadyMicros();
    for (int64_t* last : {&nLastBlockIndexWrite, &nLastCoinFlush, &nLastBestChainNotice}) {
        if (*last == 0) *last = now;
    }
    const size_t size = 2 * pcoinsTip->DynamicMemoryUsage();
    const bool periodic = mode == FLUSH_MODE_PERIODIC;
    const bool wait = mode == FLUSH_MODE_ALWAYS || !filesToPrune.empty();
    const bool flushAll = wait || (mode == FLUSH_MODE_IF_NEEDED && size > nCoinCacheUsage) ||
                          (periodic && (size * NEAR_LIMIT_FACTOR > nCoinCacheUsage ||
                                        now > nLastCoinFlush + COINS_INTERVAL));

    const bool manyEntries =
        mode != FLUSH_MODE_NONE && setChangedBlockIndex.size() >= ENTRIES_AT_ONCE;
    const bool release = IsReleaseDue();
    if (flushAll || manyEntries || release ||
        (periodic && now > nLastBlockIndexWrite + BLOCK_INDEX_INTERVAL)) {
        if (!WriteBlockIndex(state, wait || release)) return false;
        nLastBlockIndexWrite = now;
    }
    if (flushAll) {
        if (!WriteCoins(state, wait)) return false;
        nLastCoinFlush = now;
    }
    if (flushAll || (periodic && now > nLastBestChainNotice + BEST_CHAIN_INTERVAL)) {
        GetMainSignals().SetBestChain(chainActive.GetLocator());
        nLastBestChainNotice = now;
    }
    // Goes last: after a kill a wallet reads the blocks since the one that it was told.
    return filesToPrune.empty() || Prune(state, filesToPrune);
}
}  // namespace

bool FlushStateToDisk(CValidationState& state, FlushMode mode)
{
    LOCK(cs_main);
    try {
        return Flush(state, mode);
    } catch (const std::runtime_error& e) {
        return AbortWithFatalError(state, std::string("System error while flushing: ") + e.what());
    }
}

void FlushStateToDisk()
{
    CValidationState state;
    FlushStateToDisk(state, FLUSH_MODE_ALWAYS);
}

void PruneAndFlush()
{
    LOCK(cs_main);
    fPruneCheckDue = true;
    CValidationState state;
    FlushStateToDisk(state, FLUSH_MODE_NONE);
}

bool AbortWithFatalError(CValidationState& state, const std::string& message,
                         const std::string& userMessage)
{
    AbortWithFatalError(message, userMessage);
    return state.Error(message);
}
