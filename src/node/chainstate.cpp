// The chain state: the two databases, the views over the coins, and the index of blocks.
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "crypto/hash.h"
#include "jpos/selection.h"
#include "mempool/txmempool.h"
#include "net/timedata.h"
#include "node/coinscatcher.h"
#include "node/import.h"
#include "node/notification.h"
#include "node/steps.h"
#include "primitives/block.h"
#include "serialize/streams.h"
#include "storage/blocktreedb.h"
#include "storage/coinsdb.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "util/version.h"
#include "validation/accept.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/disk/load.h"
#include "validation/globals.h"
#include "validation/room.h"

#include <algorithm>
#include <exception>
#include <filesystem>
#include <memory>
#include <system_error>

namespace fs = std::filesystem;

namespace
{
constexpr int64_t MEBIBYTE = 1048576;
constexpr int64_t MAX_SECONDS_AHEAD = 7200;

// From the bottom up: the database, the catcher, and pcoinsTip on top.
std::unique_ptr<CCoinsViewDB> coinsDatabase;
std::unique_ptr<CCoinsViewErrorCatcher> coinsCatcher;

bool fLoaded = false;
bool fFeeEstimatesInitialized = false;

struct CacheSizes {
    int64_t blockTree;
    int64_t coinsDatabase;
    int64_t coins;
};

CacheSizes SplitCache()
{
    const int64_t total = GetNumberOption("-dbcache") * MEBIBYTE;
    CacheSizes sizes;
    sizes.blockTree = total / 8;
    if (!GetBoolOption("-txindex")) sizes.blockTree = std::min(sizes.blockTree, 2 * MEBIBYTE);
    const int64_t rest = total - sizes.blockTree;
    sizes.coinsDatabase = std::min(rest / 2, rest / 4 + 8 * MEBIBYTE);
    sizes.coins = rest - sizes.coinsDatabase;

    const auto inMebibytes = [](int64_t bytes) { return bytes * (1.0 / MEBIBYTE); };
    LogPrintMessage("Cache configuration:\n");
    LogPrintMessage("* Using %.1fMiB for block index database\n", inMebibytes(sizes.blockTree));
    LogPrintMessage("* Using %.1fMiB for chain state database\n", inMebibytes(sizes.coinsDatabase));
    LogPrintMessage("* Using %.1fMiB for in-memory UTXO set\n", inMebibytes(sizes.coins));
    return sizes;
}

// Very old versions kept the block files in the data directory itself, counted from 1.
void AdoptOldBlockFiles()
{
    constexpr int MAX_OLD_FILES = 9999;
    const fs::path blocks = GetDataDir() / "blocks";
    if (fs::exists(blocks)) return;
    fs::create_directories(blocks);
    for (int number = 1; number <= MAX_OLD_FILES; ++number) {
        const fs::path source = GetDataDir() / tinyformat::format("blk%04u.dat", number);
        if (!fs::exists(source)) return;
        const fs::path target = blocks / tinyformat::format("blk%05u.dat", number - 1);
        std::error_code error;
        fs::create_hard_link(source, target, error);
        if (error) {
            LogPrintMessage("Error hardlinking blk%04u.dat: %s\n", number, error.message());
            return;
        }
        LogPrintMessage("Hardlinked %s -> %s\n", source.string(), target.string());
        fReindex = true;
    }
}

void CloseDatabases()
{
    pcoinsTip.reset();
    coinsCatcher.reset();
    coinsDatabase.reset();
    pblocktree.reset();
}

void OpenDatabases(const CacheSizes& sizes, bool reindexChainState)
{
    CloseDatabases();
    pblocktree = std::make_unique<CBlockTreeDB>(sizes.blockTree, false, fReindex);
    // Block files without an index: it was lost, or the program ended while it was being wiped. A
    // node that began anew would write over them.
    const fs::path firstFile = GetBlockPosFilename(CDiskBlockPos(0, 0), "blk");
    if (pblocktree->IsEmpty() && fs::exists(firstFile)) fReindex = true;
    coinsDatabase =
        std::make_unique<CCoinsViewDB>(sizes.coinsDatabase, false, fReindex || reindexChainState);
    coinsCatcher = std::make_unique<CCoinsViewErrorCatcher>(coinsDatabase.get());
    pcoinsTip = std::make_unique<CCoinsViewCache>(coinsCatcher.get());
    if (!fReindex) return;
    // From here the index is not empty. The coins are gone already, or they would not fit it.
    pblocktree->WriteReindexing(true);
    if (fPruneMode) CleanupBlockRevFiles();
}

bool IsGenesisMissing()
{
    LOCK(cs_main);
    return !mapBlockIndex.empty() && !LookupBlockIndex(Params().GetConsensus().hashGenesisBlock);
}

// A failure that rebuilding the databases would not mend.
struct Hopeless {
    std::string reason;
};

// No new block could be accepted, and the blocks that are there are in order.
void RefuseSlowClock(int64_t blockTime)
{
    const int64_t now = GetAdjustedTime();
    if (blockTime <= now + MAX_SECONDS_AHEAD) return;
    const auto text = [](int64_t time) { return DateTimeStrFormat("%Y-%m-%d %H:%M", time); };
    throw Hopeless{tinyformat::format(
        _("The clock of this computer is wrong: it shows %s (UTC), but there is a block of %s. Set "
          "the date and time, and start again."),
        text(now), text(blockTime))};
}

// Looks through the stored blocks once for each release with other checkpoints.
bool FollowCheckpoints()
{
    const std::map<int, uint256>& checkpoints = Params().Checkpoints().mapHeightHash;
    if (!fCheckpointsEnabled || checkpoints.empty()) return true;
    const std::string flag = "checkpoints" + SerializeHash(checkpoints).ToString();
    bool followed = false;
    if (pblocktree->ReadFlag(flag, followed) && followed) return true;
    return LeaveBranchesBeside(checkpoints) && pblocktree->WriteFlag(flag, true);
}

// What is wrong with the stored state, empty when it is loaded.
std::string LoadOnce(const CacheSizes& sizes, bool reindexChainState)
{
    RefuseSlowClock(Params().GenesisBlock().nTime);
    UnloadBlockIndex();
    OpenDatabases(sizes, reindexChainState);
    if (!LoadBlockIndex()) return _("Error loading block database");
    if (IsGenesisMissing()) {
        throw Hopeless{_("Incorrect or no genesis block found. Wrong datadir for network?")};
    }
    if (!InitBlockIndex(Params())) return _("Error initializing block database");
    if (fTxIndex != GetBoolOption("-txindex")) {
        return _("You need to rebuild the database using -reindex-chainstate to change -txindex");
    }
    if (fHavePruned && !fPruneMode) {
        return _(
            "You need to rebuild the database using -reindex to go back to unpruned mode.  This "
            "will redownload the entire blockchain");
    }

    uiInterface.InitMessage(_("Verifying blocks..."));
    const int64_t checkBlocks = GetNumberOption("-checkblocks");
    if (fHavePruned && checkBlocks > PRUNE_KEEP_BLOCKS) {
        LogPrintMessage(
            "Prune: pruned datadir may not have more than %d blocks; -checkblocks=%d may fail\n",
            PRUNE_KEEP_BLOCKS, checkBlocks);
    }
    {
        LOCK(cs_main);
        if (chainActive.Tip()) RefuseSlowClock(chainActive.Tip()->GetBlockTime());
    }
    if (!CVerifyDB().VerifyDB(Params(), coinsDatabase.get(), GetNumberOption("-checklevel"),
                              checkBlocks)) {
        return _("Corrupted block database detected");
    }
    return FollowCheckpoints() ? "" : _("Error loading block database");
}

// Tries until the state is loaded or the user gives up.
bool LoadWithRepair(const CacheSizes& sizes)
{
    const bool reindexChainState = GetBoolOption("-reindex-chainstate");
    while (true) {
        const bool rebuilding = fReindex;
        uiInterface.InitMessage(_("Loading block index..."));
        const int64_t begin = GetSteadyMillis();
        std::string problem;
        try {
            problem = LoadOnce(sizes, reindexChainState);
        } catch (const Hopeless& start) {
            return InitError(start.reason);
        } catch (const dbaccess_error&) {
            return CheckChainReadable() &&
                   InitError(_("Error reading from database, shutting down."));
        } catch (const std::exception& e) {
            // Without threads the files may be sound.
            const auto* const failure = dynamic_cast<const std::system_error*>(&e);
            if (failure && failure->code() == std::errc::resource_unavailable_try_again) throw;
            if (fDebug) LogPrintMessage("%s\n", e.what());
            problem = _("Error opening block database");
        }
        if (problem.empty()) {
            LogPrintMessage(" block index %15dms\n", GetSteadyMillis() - begin);
            return true;
        }
        if (rebuilding) return InitError(problem);
        if (!CheckChainReadable()) return false;
        const bool rebuild = uiInterface.ThreadSafeQuestion(
            problem + ".\n\n" + _("Do you want to rebuild the block database now?"),
            problem + ".\nPlease restart with -reindex or -reindex-chainstate to recover.", "",
            CClientUIInterface::STYLE_ERROR | CClientUIInterface::BUTTON_ABORT);
        if (!rebuild) {
            LogPrintMessage("Aborted block database rebuild. Exiting.\n");
            return false;
        }
        fReindex = true;
        fRequestShutdown = false;
    }
}

void FollowTip()
{
    LOCK(cs_main);
    if (chainActive.Tip()) FollowFees(chainActive.Tip());
}

void ReadFeeEstimates()
{
    FILE* file = std::fopen((GetDataDir() / "fee_estimates.dat").c_str(), "rb");
    CAutoFile stream(file, SER_DISK, CLIENT_VERSION);
    if (!stream.IsNull()) mempool.ReadFeeEstimates(stream);
    fFeeEstimatesInitialized = true;
}
}  // namespace

bool LoadChainState(StartUp&)
{
    fReindex = GetBoolOption("-reindex");
    AdoptOldBlockFiles();
    const CacheSizes sizes = SplitCache();
    nCoinCacheUsage = sizes.coins;
    g_nAllowMasterNodeSyncErrorTime = GetNumberOption("-jpos_allow_masternode_sync_error_time");
    if (!LoadWithRepair(sizes)) return false;
    if (fRequestShutdown) {
        LogPrintMessage("Shutdown requested. Exiting.\n");
        return false;
    }
    fLoaded = true;
    pblocktree->EndNodeOnFailedRead();
    FollowTip();
    ReadFeeEstimates();
    return true;
}

void WriteFeeEstimates()
{
    if (!fFeeEstimatesInitialized) return;
    fFeeEstimatesInitialized = false;
    const fs::path path = GetDataDir() / "fee_estimates.dat";
    CAutoFile stream(std::fopen(path.c_str(), "wb"), SER_DISK, CLIENT_VERSION);
    if (stream.IsNull()) {
        LogPrintMessage("%s: Failed to write fee estimates to %s\n", "PrepareShutdown",
                        path.string());
        return;
    }
    mempool.WriteFeeEstimates(stream);
}

void CloseChainState()
{
    LOCK(cs_main);
    // A state that was not fully loaded must not replace the stored one.
    CValidationState state;
    try {
        if (fLoaded && FlushStateToDisk(state, FLUSH_MODE_ALWAYS)) EraseLostBranches();
    } catch (const std::exception& e) {
        LogPrintError("CloseChainState: %s", e.what());
    }
    fLoaded = false;
    CloseDatabases();
}
