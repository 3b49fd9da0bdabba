#include "wallet/storage/backupdir.h"

#include "util/args.h"
#include "util/log.h"
#include "util/misc_warning.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/sync.h"
#include "util/ui_interface.h"

namespace fs = std::filesystem;

static CCriticalSection cs_backupsDir;  // taken before the lock of the data directory
static fs::path backupsDir;

fs::path GetBackupsDir()
{
    LOCK(cs_backupsDir);
    if (!backupsDir.empty()) return backupsDir;

    if (IsArgSet("-walletbackupsdir")) {
        std::error_code error;
        const fs::path chosen = fs::absolute(GetTextOption("-walletbackupsdir"), error);
        if (!error && fs::is_directory(chosen, error)) return backupsDir = chosen;

        const char* warning =
            "Warning: incorrect parameter -walletbackupsdir, path must exist! Using default path.";
        LogPrintMessage("%s: %s\n", __func__, warning);
        SetMiscWarning(_(warning));
    }
    return backupsDir = GetDataDir(true) / "backups";
}

void ClearBackupsDirCache()
{
    LOCK(cs_backupsDir);
    backupsDir.clear();
}
