#include "node/import.h"

#include "chain/blockindex.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/process.h"
#include "util/shutdown.h"
#include "util/strencodings.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/disk/load.h"
#include "validation/globals.h"

#include <cassert>
#include <cstdio>
#include <map>
#include <string>

namespace fs = std::filesystem;

namespace
{
struct ImportingNow {
    ImportingNow()
    {
        assert(!fImporting);
        fImporting = true;
    }
    ~ImportingNow() { fImporting = false; }
};

// Where a file is not read a second time, its blocks must not exist in memory alone.
bool StoreImported()
{
    CValidationState state;
    return FlushStateToDisk(state, FLUSH_MODE_ALWAYS);
}

// False when it must go on at the next start: what was not read yet would be overwritten otherwise.
bool Reindex()
{
    for (int number = 0;; ++number) {
        CDiskBlockPos pos(number, 0);
        if (!fs::exists(GetBlockPosFilename(pos, "blk"))) break;
        const auto fail = [number](const char* step) {
            const std::string error =
                tinyformat::format("Cannot %s block file blk%05u.dat", step, number);
            return AbortWithFatalError(error, "Error: " + error);
        };
        FilePtr file = OpenBlockFile(pos, true);
        if (!file) return fail("open");
        LogPrintMessage("Reindexing block file blk%05u.dat...\n", number);
        if (!LoadExternalBlockFile(Params(), file.release(), &pos)) return fail("read");
        if (ShutdownRequested()) return false;
    }
    if (!StoreImported()) return false;
    pblocktree->WriteReindexing(false);
    fReindex = false;
    LogPrintMessage("Reindexing finished\n");
    // Without a genesis block the start would wait for one for ever.
    return InitBlockIndex(Params()) || AbortWithFatalError("Cannot store the genesis block");
}

// The kind and the name tell the user which file it is. False when it was not read to its end.
bool Import(const fs::path& path, const char* kind, const std::string& name)
{
    FILE* file = std::fopen(path.c_str(), "rb");
    if (!file) {
        LogPrintMessage("Warning: Could not open %s file %s\n", kind, path.string());
        return false;
    }
    LogPrintMessage("Importing %s...\n", name);
    if (!LoadExternalBlockFile(Params(), file)) {
        LogPrintMessage("Warning: Could not read %s file %s to its end\n", kind, path.string());
        return false;
    }
    return !ShutdownRequested();  // a failure to store a block asks for it, and leaves the rest
}
}  // namespace

void ThreadImport(const std::vector<fs::path>& files)
{
    const ImportingNow importing;
    if (fReindex && !Reindex()) return;

    const fs::path bootstrap = GetDataDir() / "bootstrap.dat";
    if (fs::exists(bootstrap) && Import(bootstrap, "bootstrap", "bootstrap.dat") &&
        StoreImported()) {
        RenameOver(bootstrap, GetDataDir() / "bootstrap.dat.old");
    }
    for (const fs::path& file : files) {
        Import(file, "blocks", "blocks file " + file.string());
    }

    CValidationState state;
    if (!ActivateBestChain(state, Params())) {
        LogPrintMessage("Failed to connect best block\n");
        StartShutdown();
    }
    if (GetBoolOption("-stopafterblockimport")) {
        LogPrintMessage("Stopping after block import\n");
        StartShutdown();
    }
}

void CleanupBlockRevFiles()
{
    LogPrintMessage(
        "Removing unusable blk?????.dat and rev?????.dat files for -reindex with -prune\n");
    constexpr size_t NAME_LENGTH = 12;  // blk00000.dat
    std::map<std::string, fs::path> blockFiles;
    for (const fs::directory_entry& entry : fs::directory_iterator(GetDataDir() / "blocks")) {
        const std::string name = entry.path().filename().string();
        if (!entry.is_regular_file() || name.size() != NAME_LENGTH || name.substr(8) != ".dat") {
            continue;
        }
        if (name.compare(0, 3, "blk") == 0) {
            blockFiles.emplace(name.substr(3, 5), entry.path());
        } else if (name.compare(0, 3, "rev") == 0) {
            fs::remove(entry.path());
        }
    }
    int expected = 0;
    for (const auto& [number, path] : blockFiles) {
        if (atoi(number) == expected) {
            ++expected;
        } else {
            fs::remove(path);
        }
    }
}

void RunBlockNotifyCommand(bool initialDownload, const CBlockIndex* tip)
{
    if (initialDownload || !tip) return;
    RunNotifyCommand("-blocknotify", tip->GetBlockHash().GetHex());
}
