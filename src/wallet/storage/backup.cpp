#include "wallet/storage/backup.h"

#include "chain/chain.h"
#include "util/allocators.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/threads.h"
#include "util/time.h"
#include "util/translation.h"
#include "wallet/storage/backupdir.h"
#include "wallet/storage/filekeys.h"
#include "wallet/storage/pages.h"
#include "wallet/storage/replacement.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <tuple>

namespace fs = std::filesystem;

void ThreadFlushWalletDB(const std::string& strFile)
{
    static constexpr int QUIET_SECONDS = 2;
    static constexpr int RETRY_SECONDS = 30;  // while the disk fails
    RenameThread("kova-wallet");
    static std::atomic<bool> fOneThread = false;
    if (fOneThread.exchange(true)) return;
    if (!GetBoolOption("-flushwallet")) return;

    unsigned int nLastSeen = nWalletDBUpdated;
    unsigned int nLastFlushed = nLastSeen;
    int64_t nLastChange = GetSteadyTime();
    while (true) {
        MilliSleep(500);
        if (nLastSeen != nWalletDBUpdated) {
            nLastSeen = nWalletDBUpdated;
            nLastChange = GetSteadyTime();
        }
        if (nLastFlushed == nWalletDBUpdated || GetSteadyTime() - nLastChange < QUIET_SECONDS)
            continue;

        TRY_LOCK(bitdb.cs_env, lockEnv);
        if (!lockEnv) continue;
        const auto& users = bitdb.mapFileUseCount;
        if (std::any_of(users.begin(), users.end(), [](const auto& file) { return file.second; })) {
            continue;
        }
        boost::this_thread::interruption_point();
        if (users.count(strFile) == 0) continue;
        LogPrintCategory("db", "Flushing wallet.dat\n");
        const unsigned int nFlushed = nWalletDBUpdated;
        const int64_t nStart = GetSteadyMillis();
        if (!bitdb.Detach(strFile)) {
            nLastChange = GetSteadyTime() + RETRY_SECONDS;
            continue;
        }
        nLastFlushed = nFlushed;
        LogPrintCategory("db", "Flushed wallet.dat %dms\n", GetSteadyMillis() - nStart);
    }
}

// Copies only the records while other pages may show keys from before the encryption.
static bool CopyRecordsOnly(const std::string& strFile, const fs::path& target)
{
    CDBReplacement copy(target);
    return copy.IsOpen() && CDB::CopyRecords(strFile, REWRITE_PENDING_RECORD, copy) &&
           copy.Install();
}

// Writes a new file, which only its owner can read, through to the disk. On network shares and some
// sticks std::filesystem::copy_file fails, as they let nobody set permissions.
static std::error_code CopyPrivately(const fs::path& from, const fs::path& to)
{
    std::error_code error;
    const auto check = [&error](auto result) {
        if (result < 0 && !error) error.assign(errno, std::generic_category());
        return result;
    };
    CSerializeData bytes(1 << 16);  // wiped: there are keys in them
    const int in = check(open(from.c_str(), O_RDONLY | O_CLOEXEC));
    const int out = check(open(to.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    off_t at = 0;
    ssize_t length;
    while (!error && (length = check(pread(in, bytes.data(), bytes.size(), at))) > 0) {
        at += check(write(out, bytes.data(), length));
    }
    if (!error) check(fdatasync(out));
    check(close(out));
    check(close(in));
    return error;
}

// The target appears in one step, once the copy is whole and on the disk.
static void CopyWhole(const std::string& strFile, const fs::path& target, bool fRecordsOnly,
                      std::error_code& error)
{
    const fs::path source = GetDataDir() / strFile;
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
    if (fRecordsOnly) {
        if (!CopyRecordsOnly(strFile, real)) error = std::make_error_code(std::errc::io_error);
        return;
    }
    const fs::path unfinished = real.string() + ".unfinished";
    fs::remove(unfinished, error);
    error = CopyPrivately(source, unfinished);
    if (!error) fs::rename(unfinished, real, error);
    if (!error) {
        CommitDirectory(real.parent_path());
    } else {
        std::error_code ignored;
        fs::remove(unfinished, ignored);
    }
}

bool MayShowOldKeys(const std::string& strFile)
{
    try {
        return CWalletDB(strFile, "r").Exists(REWRITE_PENDING);
    } catch (const std::exception& e) {
        LogPrintMessage("%s\n", e.what());
        return true;
    }
}

// Waits until no thread uses the file.
static std::error_code CopyWalletFile(const std::string& strFile, const fs::path& target)
{
    std::error_code error = std::make_error_code(std::errc::io_error);
    const bool fRecordsOnly = MayShowOldKeys(strFile);
    bitdb.WithIdleFile(strFile, [&] {
        CopyWhole(strFile, target, fRecordsOnly, error);
        return !error;
    });
    if (error) {
        LogPrintMessage("error copying wallet.dat to %s - %s\n", target.string(), error.message());
    } else {
        LogPrintMessage("copied wallet.dat to %s\n", target.string());
    }
    return error;
}

bool BackupWallet(const CWallet& wallet, const std::string& strDest, std::string* pstrRefusal)
{
    if (!wallet.fFileBacked) return false;
    std::error_code error;
    fs::path target = strDest;
    if (fs::is_directory(target, error)) target /= wallet.strWalletFile;
    const auto refuse = [&](const std::string& reason) {
        LogPrintMessage("%s\n", reason);
        if (pstrRefusal) *pstrRefusal = reason;
        return false;
    };
    try {
        if (!fs::equivalent(GetDataDir() / wallet.strWalletFile, target, error) &&
            HasOtherKeys(target, wallet)) {
            return refuse(tinyformat::format(_("%s is a wallet with keys that this one lacks. "
                                               "Choose another name for the backup."),
                                             target.string()));
        }
    } catch (const std::exception& e) {  // such as no process to read the file there
        return refuse(e.what());
    }
    LOCK(wallet.cs_wallet);
    return !CopyWalletFile(wallet.strWalletFile, target);
}

// In seconds. The date in the name counts: that of the file is often the one of its last copying.
static int64_t BackupTime(const fs::directory_entry& backup)
{
    using namespace std::chrono;
    int y, hour, minute;
    unsigned m, d;
    if (std::sscanf(backup.path().extension().c_str(), ".%4d-%2u-%2u-%2d-%2d", &y, &m, &d, &hour,
                    &minute) == 5) {
        const sys_days date = year(y) / month(m) / day(d);
        return duration_cast<seconds>(date.time_since_epoch()).count() + hour * 3600 + minute * 60;
    }
    return floor<seconds>(file_clock::to_sys(backup.last_write_time()).time_since_epoch()).count();
}

std::vector<fs::path> ListBackups(const fs::path& directory, const std::string& strFile)
{
    std::vector<std::tuple<int64_t, fs::file_time_type, fs::path>> backups;
    std::error_code error;
    if (!fs::exists(directory, error)) return {};
    for (const fs::directory_entry& entry : fs::directory_iterator(directory)) {
        if (entry.path().stem() != strFile || !BeginsLikeWallet(entry)) continue;
        if (fs::equivalent(entry, GetDataDir() / strFile, error)) continue;  // a link to the wallet
        backups.emplace_back(BackupTime(entry), entry.last_write_time(error), entry.path());
    }
    std::sort(backups.begin(), backups.end());
    std::vector<fs::path> paths;
    for (const auto& [time, written, path] : backups) paths.push_back(path);
    return paths;
}

// Removes all but the newest nKeep backups of the file, as far as the one just made has all their
// keys: the wallet may have been lost, damaged or exchanged. Throws std::exception.
static void DeleteOldBackups(const fs::path& made, const std::string& strFile, int nKeep)
{
    const std::vector<fs::path> backups = ListBackups(made.parent_path(), strFile);
    std::unique_ptr<CWallet> present;
    for (int i = static_cast<int>(backups.size()) - nKeep - 1; i >= 0; --i) {
        if (backups[i] == made) continue;
        if (!present) present = ReadKeysOf(made);
        bool fSound = false;
        const std::unique_ptr<CWallet> old = ReadKeysOf(backups[i], &fSound);
        if (!present || !old || !fSound || !HoldsKeysOf(*present, *old)) {
            LogPrintMessage("Old backup kept for its keys: %s\n", backups[i]);
            continue;
        }
        // Since then a secret was damaged, or the passphrase changed: it may not be what the owner
        // meant to type. Those before this one stay as well.
        if (present->mapMasterKeys != old->mapMasterKeys || !present->HoldsSecretsOf(*old)) break;
        fs::remove(backups[i]);
        LogPrintMessage("Old backup deleted: %s\n", backups[i]);
    }
}

std::string LeadToBackups(const fs::path& wallet)
{
    for (const fs::path& directory : {GetBackupsDir(), GetDataDir() / "backups"}) {
        if (ListBackups(directory, wallet.filename()).empty()) continue;
        return "\n" + tinyformat::format(_("There are backups of the wallet in %s. To use one, end "
                                           "Kova Core, move %s to another folder and copy the "
                                           "backup to its place."),
                                         directory.string(), wallet.string());
    }
    return "";
}

std::string AdviceOnClearCopies()
{
    std::string folders = GetBackupsDir().string();
    const fs::path usual = GetDataDir() / "backups";
    std::error_code error;
    if (usual != GetBackupsDir() && fs::exists(usual, error)) folders += ", " + usual.string();
    return tinyformat::format(
        _("Copies of the wallet from before open without the passphrase, also those in %s and the "
          ".bak files in %s: delete them once the wallet opens with it."),
        folders, GetDataDir().string());
}

// For a backup that is made now. One of the same minute stays: it may be another wallet's.
static fs::path NewBackupPath(const std::string& strFile)
{
    const fs::path first =
        GetBackupsDir() / (strFile + DateTimeStrFormat(".%Y-%m-%d-%H-%M", GetTime()));
    fs::path path = first;
    std::error_code error;
    for (int i = 2; fs::exists(path, error); ++i) path = first.string() + "-" + std::to_string(i);
    return path;
}

static bool HaveSameBytes(const fs::path& a, const fs::path& b)
{
    if (fs::file_size(a) != fs::file_size(b)) return false;
    std::ifstream first(a, std::ios::binary);
    std::ifstream second(b, std::ios::binary);
    using Bytes = std::istreambuf_iterator<char>;
    return first && second && std::equal(Bytes(first), Bytes(), Bytes(second), Bytes());
}

// As after a start that wrote nothing. Another copy would only take the place of an older one.
static bool IsNewestBackup(const fs::path& file)
{
    try {
        const std::vector<fs::path> backups = ListBackups(GetBackupsDir(), file.filename());
        return !backups.empty() && HaveSameBytes(file, backups.back());
    } catch (const fs::filesystem_error&) {
        return false;
    }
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
        wallet->keyPool.NoteBackup();
        if (wallet->IsLocked(true)) {
            nWalletBackups = -2;
            return fail(strBackupWarning,
                        _("Wallet is locked, can't replenish keypool! Automatic backups and mixing "
                          "are disabled, please unlock your wallet to replenish keypool."));
        }
    } else {
        const fs::path source = GetDataDir() / strFile;
        if (!fs::exists(source, error) || fs::is_empty(source, error)) return true;
        if (bitdb.WithIdleFile(strFile, [&] { return IsNewestBackup(source); })) return true;
        error = CopyWalletFile(strFile, backup);
        if (error) {
            return failForGood(
                strBackupWarning,
                tinyformat::format(_("Failed to create backup, error: %s"), error.message()));
        }
        LogPrintMessage("Creating backup of %s -> %s\n", source.string(), backup.string());
    }

    try {
        DeleteOldBackups(backup, strFile, nKeep);
    } catch (const std::exception& e) {
        return fail(strBackupWarning,
                    tinyformat::format(_("Failed to delete backup, error: %s"), e.what()));
    }
    return true;
}
