#include "wallet/storage/backup.h"

#include "util/args.h"
#include "util/backupdir.h"
#include "util/log.h"
#include "util/paths.h"
#include "util/process.h"
#include "util/threads.h"
#include "util/time.h"
#include "util/translation.h"
#include "validation/globals.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace fs = std::filesystem;

void ThreadFlushWalletDB(const std::string& strFile)
{
    static constexpr int QUIET_SECONDS = 2;
    RenameThread("kova-wallet");
    static std::atomic<bool> fOneThread = false;
    if (fOneThread.exchange(true)) return;
    if (!GetBoolArg("-flushwallet", true)) return;

    unsigned int nLastSeen = nWalletDBUpdated;
    unsigned int nLastFlushed = nLastSeen;
    int64_t nLastChange = GetTime();
    while (true) {
        MilliSleep(500);
        if (nLastSeen != nWalletDBUpdated) {
            nLastSeen = nWalletDBUpdated;
            nLastChange = GetTime();
        }
        if (nLastFlushed == nWalletDBUpdated || GetTime() - nLastChange < QUIET_SECONDS) continue;

        TRY_LOCK(bitdb.cs_env, lockEnv);
        if (!lockEnv) continue;
        const auto& users = bitdb.mapFileUseCount;
        if (std::any_of(users.begin(), users.end(), [](const auto& file) { return file.second; })) {
            continue;
        }
        boost::this_thread::interruption_point();
        if (users.count(strFile) == 0) continue;
        LogPrintCategory("db", "Flushing wallet.dat\n");
        nLastFlushed = nWalletDBUpdated;
        const int64_t nStart = GetTimeMillis();
        if (!bitdb.Detach(strFile)) continue;
        LogPrintCategory("db", "Flushed wallet.dat %dms\n", GetTimeMillis() - nStart);
    }
}

// The target appears in one step, once the copy is whole and on the disk.
static void CopyWhole(const fs::path& source, const fs::path& target, std::error_code& error)
{
    if (fs::equivalent(source, target, error)) {
        error = std::make_error_code(std::errc::file_exists);
        return;
    }
    // A device would be replaced by the copy, and every program that uses it would break.
    if (fs::exists(target, error) && !fs::is_regular_file(target, error)) {
        error = std::make_error_code(std::errc::invalid_argument);
        return;
    }
    const fs::path real = fs::weakly_canonical(target, error);
    const fs::path unfinished = real.string() + ".unfinished";
    fs::copy_file(source, unfinished, fs::copy_options::overwrite_existing, error);
    if (!error) {
        FILE* const file = std::fopen(unfinished.c_str(), "rb+");
        if (!file || !FileCommit(file)) error = std::make_error_code(std::errc::io_error);
        if (file) std::fclose(file);
    }
    if (!error) fs::rename(unfinished, real, error);
    if (!error) {
        CommitDirectory(real.parent_path());
    } else {
        std::error_code ignored;
        fs::remove(unfinished, ignored);
    }
}

bool BackupWallet(const CWallet& wallet, const std::string& strDest)
{
    if (!wallet.fFileBacked) return false;
    return bitdb.WithIdleFile(wallet.strWalletFile, [&] {
        fs::path target = strDest;
        std::error_code error;
        if (fs::is_directory(target, error)) target /= wallet.strWalletFile;
        CopyWhole(GetDataDir() / wallet.strWalletFile, target, error);
        if (error) {
            LogPrintMessage("error copying wallet.dat to %s - %s\n", target.string(),
                            error.message());
            return false;
        }
        LogPrintMessage("copied wallet.dat to %s\n", target.string());
        return true;
    });
}

// The backups of the file, the oldest first. Throws fs::filesystem_error.
static std::vector<fs::path> ListBackups(const fs::path& directory, const std::string& strFile)
{
    std::vector<std::pair<int64_t, fs::path>> backups;
    for (const fs::directory_entry& entry : fs::directory_iterator(directory)) {
        if (!entry.is_regular_file() || entry.path().stem() != strFile) continue;
        const auto written = entry.last_write_time().time_since_epoch();
        backups.emplace_back(std::chrono::floor<std::chrono::seconds>(written).count(),
                             entry.path());
    }
    std::stable_sort(backups.begin(), backups.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<fs::path> paths;
    for (const auto& [time, path] : backups) paths.push_back(path);
    return paths;
}

// Removes all but the newest nKeep backups of the file. Throws fs::filesystem_error.
static void DeleteOldBackups(const fs::path& directory, const std::string& strFile, int nKeep)
{
    const std::vector<fs::path> backups = ListBackups(directory, strFile);
    for (int i = static_cast<int>(backups.size()) - nKeep - 1; i >= 0; --i) {
        fs::remove(backups[i]);
        LogPrintMessage("Old backup deleted: %s\n", backups[i]);
    }
}

// Whether the newest backup is the same as the file.
static bool IsBackedUp(const fs::path& file, const fs::path& directory)
{
    try {
        const std::vector<fs::path> backups = ListBackups(directory, file.filename());
        if (backups.empty() || fs::file_size(backups.back()) != fs::file_size(file)) return false;
        std::ifstream stored(backups.back(), std::ios::binary);
        std::ifstream present(file, std::ios::binary);
        const std::istreambuf_iterator<char> end;
        return std::equal(std::istreambuf_iterator<char>(stored), end,
                          std::istreambuf_iterator<char>(present), end);
    } catch (const fs::filesystem_error&) {
        return false;
    }
}

static fs::path NewBackupPath(const std::string& strFile)
{
    return GetBackupsDir() / (strFile + DateTimeStrFormat(".%Y-%m-%d-%H-%M", GetTime()));
}

bool AutoBackupWallet(CWallet* wallet, const std::string& strWalletFile,
                      std::string& strBackupWarning, std::string& strBackupError)
{
    strBackupWarning = strBackupError = "";
    const auto fail = [](std::string& text, const std::string& reason) {
        text = reason;
        LogPrintMessage("%s\n", reason);
        return false;
    };
    const auto failForGood = [&](std::string& text, const std::string& reason) {
        nWalletBackups = -1;
        return fail(text, reason);
    };
    const int nKeep = nWalletBackups;
    if (nKeep < 1) {
        LogPrintMessage("Automatic wallet backups are disabled!\n");
        return false;
    }

    const fs::path directory = GetBackupsDir();
    std::error_code error;
    if (!fs::exists(directory, error)) {
        LogPrintMessage("Creating backup folder %s\n", directory.string());
        if (!fs::create_directories(directory, error)) {
            return failForGood(
                strBackupError,
                tinyformat::format(_("Wasn't able to create wallet backup folder %s!"),
                                   directory.string()));
        }
    }

    const std::string strFile = wallet ? wallet->strWalletFile : strWalletFile;
    const fs::path backup = NewBackupPath(strFile);
    if (wallet) {
        LOCK2(cs_main, wallet->cs_wallet);
        if (!BackupWallet(*wallet, backup.string())) {
            return failForGood(
                strBackupWarning,
                tinyformat::format(_("Failed to create backup %s!"), backup.string()));
        }
        wallet->nKeysLeftSinceAutoBackup = wallet->KeypoolCountExternalKeys();
        LogPrintMessage("nKeysLeftSinceAutoBackup: %d\n", wallet->nKeysLeftSinceAutoBackup);
        if (wallet->IsLocked(true)) {
            nWalletBackups = -2;
            return fail(strBackupWarning,
                        _("Wallet is locked, can't replenish keypool! Automatic backups and mixing "
                          "are disabled, please unlock your wallet to replenish keypool."));
        }
    } else {
        if (fs::exists(backup, error)) {
            return fail(
                strBackupWarning,
                _("Failed to create backup, file already exists! This could happen if you "
                  "restarted wallet in less than 60 seconds. You can continue if you are ok "
                  "with this."));
        }
        const fs::path source = GetDataDir() / strFile;
        if (fs::exists(source, error)) {
            // Logs are left when the program did not end in good order. The newest records may be
            // nowhere else.
            if (fs::exists(GetDataDir() / "database", error)) {
                LOCK(bitdb.cs_env);
                if (bitdb.Open(GetDataDir())) bitdb.CheckpointLSN(strFile);
            }
            // One start after the other with a damaged file must not push out the good backups.
            if (IsBackedUp(source, directory)) return true;
            CopyWhole(source, backup, error);
            if (error) {
                return failForGood(
                    strBackupWarning,
                    tinyformat::format(_("Failed to create backup, error: %s"), error.message()));
            }
            LogPrintMessage("Creating backup of %s -> %s\n", source.string(), backup.string());
        }
    }

    try {
        DeleteOldBackups(directory, strFile, nKeep);
    } catch (const fs::filesystem_error& e) {
        return fail(strBackupWarning,
                    tinyformat::format(_("Failed to delete backup, error: %s"), e.what()));
    }
    return true;
}

namespace
{
enum class ClearSecrets { NONE, OF_THIS_WALLET, UNKNOWN };

ClearSecrets FindClearSecrets(const fs::path& backup, const CWallet& wallet)
{
    std::vector<SalvagedRecord> records;
    if (!bitdb.Salvage(backup.string(), false, records)) return ClearSecrets::UNKNOWN;
    CHDChain own;
    wallet.GetHDChain(own);
    ClearSecrets found = ClearSecrets::NONE;
    try {
        for (const auto& [key, value] : records) {
            CDataStream ssKey(key.begin(), key.end(), SER_DISK, CLIENT_VERSION);
            std::string type;
            ssKey >> type;
            if (type == "key" || type == "wkey") {
                CPubKey pubkey;
                ssKey >> pubkey;
                if (!wallet.HaveKey(pubkey.GetID())) return ClearSecrets::UNKNOWN;
                found = ClearSecrets::OF_THIS_WALLET;
            } else if (type == "hdchain") {
                CHDChain chain;
                CDataStream(value.begin(), value.end(), SER_DISK, CLIENT_VERSION) >> chain;
                if (chain.GetID() != own.GetID()) return ClearSecrets::UNKNOWN;
                found = ClearSecrets::OF_THIS_WALLET;
            }
        }
    } catch (const std::exception&) {
        return ClearSecrets::UNKNOWN;
    }
    return found;
}

// Under a name of its own: a backup of the same minute may be another wallet's.
bool BackUpEncrypted(const CWallet& wallet)
{
    if (CWalletDB(wallet.strWalletFile).Exists(REWRITE_PENDING)) return false;
    return BackupWallet(wallet, NewBackupPath(wallet.strWalletFile).string() + "-encrypted");
}
}  // namespace

std::vector<std::string> ReplaceUnencryptedBackups(CWallet& wallet)
{
    if (!wallet.fFileBacked) return {};
    LOCK(wallet.cs_wallet);
    const fs::path directory = GetBackupsDir();
    std::error_code error;
    if (!fs::exists(directory, error)) return {};
    std::vector<std::string> kept;
    try {
        const std::vector<fs::path> backups = ListBackups(directory, wallet.strWalletFile);
        const bool backedUp = !backups.empty() && BackUpEncrypted(wallet);
        for (const fs::path& backup : backups) {
            const ClearSecrets secrets = FindClearSecrets(backup, wallet);
            if (secrets == ClearSecrets::NONE) continue;
            if (secrets == ClearSecrets::OF_THIS_WALLET && backedUp && fs::remove(backup, error)) {
                LogPrintMessage("Unencrypted backup deleted: %s\n", backup);
            } else {
                kept.push_back(backup.string());
            }
        }
    } catch (const std::exception& e) {
        LogPrintError("ReplaceUnencryptedBackups -- %s", e.what());
        kept.push_back(directory.string());
    }
    return kept;
}
