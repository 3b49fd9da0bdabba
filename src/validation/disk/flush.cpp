#include "validation/disk/flush.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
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
#include <utility>

namespace
{
constexpr int64_t MICROS = 1'000'000;
constexpr int64_t BLOCK_INDEX_INTERVAL = 3600 * MICROS;
constexpr int64_t COINS_INTERVAL = 86400 * MICROS;
constexpr int64_t BEST_CHAIN_INTERVAL = 3600 * MICROS;
constexpr double NEAR_LIMIT_FACTOR = 10.0 / 9;
// Entries written in one piece. So many that changed are written at once: during the first
// synchronisation the headers come long before the blocks, and nobody should wait for all of them.
constexpr size_t ENTRIES_AT_ONCE = 10'000;
// Disk space that a coin flush may need for each record.
constexpr uint64_t BYTES_PER_COINS = 512;

// Microseconds; 0 before the first flush, which starts the clocks.
int64_t nLastBlockIndexWrite = 0;
int64_t nLastCoinFlush = 0;
int64_t nLastBestChainNotice = 0;

// The files go first: an entry on disk must never claim data that a power failure can still take.
bool WriteBlockIndex(CValidationState& state)
{
    if (!CheckDiskSpace(0, "blocks")) return state.Error("out of disk space");
    if (!CommitBlockFiles()) return AbortWithFatalError(state, "Failed to write block files");

    std::vector<std::pair<int, const CBlockFileInfo*>> files;
    files.reserve(setChangedFileInfo.size());
    for (const int number : setChangedFileInfo) files.emplace_back(number, &vBlockFileInfo[number]);
    // Parents first: an index that lacks one does not load.
    std::vector<const CBlockIndex*> blocks(setChangedBlockIndex.begin(),
                                           setChangedBlockIndex.end());
    std::ranges::sort(blocks, {}, &CBlockIndex::nHeight);
    StoreFreePlaces();
    size_t written = 0;
    do {
        const size_t end = std::min(written + ENTRIES_AT_ONCE, blocks.size());
        if (!pblocktree->WriteBatchSync(files, nCurrentBlockFile,
                                        {blocks.begin() + written, blocks.begin() + end})) {
            return AbortWithFatalError(state, "Files to write to block index database");
        }
        files.clear();
        written = end;
    } while (written < blocks.size());
    setChangedFileInfo.clear();
    setChangedBlockIndex.clear();
    FreeReleasedPlaces();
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
    // Whoever failed has told the user.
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
    const std::vector<uint256> blocks = PruneBlockFiles(files);
    if (!WriteBlockIndex(state)) return false;
    UnlinkPrunedFiles(files);
    pblocktree->EraseBlockUndo(blocks);
    return true;
}

bool Flush(CValidationState& state, FlushMode mode)
{
    std::unique_lock filesLock(cs_BlockFiles);
    std::set<int> filesToPrune;
    if (fPruneMode && fPruneCheckDue && !fReindex) {
        FindFilesToPrune(filesToPrune, Params().PruneMinHeight());
        fPruneCheckDue = false;
    }

    const int64_t now = GetTimeMicros();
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
    if (flushAll || manyEntries || IsReleaseDue() ||
        (periodic && now > nLastBlockIndexWrite + BLOCK_INDEX_INTERVAL)) {
        if (!WriteBlockIndex(state)) return false;
        nLastBlockIndexWrite = now;
    }
    if (flushAll) {
        if (!WriteCoins(state, wait)) return false;
        nLastCoinFlush = now;
    }
    if (!filesToPrune.empty() && !Prune(state, filesToPrune)) return false;
    filesLock.unlock();  // listeners take locks that come before it
    if (flushAll || (periodic && now > nLastBestChainNotice + BEST_CHAIN_INTERVAL)) {
        GetMainSignals().SetBestChain(chainActive.GetLocator());
        nLastBestChainNotice = now;
    }
    return true;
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
