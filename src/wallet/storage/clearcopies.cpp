#include "util/log.h"
#include "util/paths.h"
#include "util/shutdown.h"
#include "wallet/storage/backup.h"
#include "wallet/storage/backupdir.h"
#include "wallet/storage/filekeys.h"
#include "wallet/storage/pages.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <filesystem>
#include <set>
#include <string_view>

namespace fs = std::filesystem;

namespace
{

// Repairs and broken-off copies leave files with such names in the data directory.
bool IsLeftover(const fs::path& path)
{
    const std::string name = path.filename();
    return ((name.starts_with("wallet.") || name.starts_with("database.")) &&
            name.ends_with(".bak")) ||
           name.ends_with(".rewrite") || name.ends_with(".unfinished") || name.ends_with(".empty");
}

// A repair names it by the time, in seconds. Its beginning can be lost.
bool IsDamagedWallet(const fs::path& path)
{
    static constexpr std::string_view START = "wallet.";
    const std::string name = path.filename();
    return name.starts_with(START) && name.ends_with(".bak") &&
           name.find_first_not_of("0123456789", START.size()) == START.size() + 10;
}

// Removes or names the files beside the wallet's.
class ClearCopies
{
public:
    explicit ClearCopies(const CWallet& wallet) : wallet(wallet) {}

    void SearchBackups(const fs::path& directory)
    {
        for (const fs::path& file : FilesIn(directory)) Treat(file, true, true);
    }

    void SearchDataDirectory()
    {
        for (const fs::path& path : FilesIn(GetDataDir())) Treat(path, IsLeftover(path), false);
        for (const fs::directory_entry& entry : fs::directory_iterator(GetDataDir())) {
            if (!entry.is_directory() || !IsLeftover(entry)) continue;
            for (const fs::path& log : FilesIn(entry)) Treat(log, true, false);
        }
        // Its logs go at the end of the program.
        for (const fs::path& file : FilesIn(GetDataDir() / "database")) {
            if (!IsDatabaseLog(file)) Treat(file, false, false);
        }
    }

    std::vector<std::string> kept;

private:
    // Not the empty ones: the data directory's lock is such a file, and would end when this process
    // closes it.
    static std::set<fs::path> FilesIn(const fs::path& directory)
    {
        std::set<fs::path> files;
        std::error_code error;
        if (!fs::is_directory(directory, error)) return files;
        for (const fs::directory_entry& entry : fs::directory_iterator(directory)) {
            if (entry.is_regular_file() && entry.file_size(error) > 0) files.insert(entry);
        }
        return files;
    }

    void Treat(const fs::path& file, bool ours, bool backup)
    {
        std::error_code error;
        if (fs::equivalent(file, GetDataDir() / wallet.strWalletFile, error)) return;
        try {
            const ClearSecrets secrets = FindClearSecrets(file, wallet);
            if (secrets == ClearSecrets::NONE) return;
            // An archive that holds the wallet may hold others as well.
            const bool archive = !BeginsLikeWallet(file) &&
                                 (backup || !(IsDatabaseLog(file) || IsDamagedWallet(file)));
            // To remove a link would leave its target.
            if (ours && !archive && !fs::is_symlink(file) && HasAll(file, secrets) &&
                (!backup || IsBackedUp()) && fs::remove(file)) {
                LogPrintMessage("Unencrypted copy of the wallet deleted: %s\n", file);
                return;
            }
        } catch (const std::exception& e) {
            LogPrintError("ReplaceUnencryptedBackups -- %s", e.what());
            if (!ours) return;
        }
        kept.push_back(file.string());
    }

    // Other secrets in a sound file are pieces of records that moved, which look like foreign keys.
    // Logs have no records to read; their secrets are all there is.
    bool HasAll(const fs::path& file, ClearSecrets secrets) const
    {
        bool fSound = false;
        const std::unique_ptr<CWallet> keys = ReadKeysOf(file, &fSound);
        return (secrets == ClearSecrets::HELD || (keys && fSound)) &&
               (!keys || HoldsKeysOf(wallet, *keys));
    }

    bool IsBackedUp()
    {
        if (!backedUp) backedUp = BackupWallet(wallet, NewBackupPath(wallet.strWalletFile));
        return *backedUp;
    }

    const CWallet& wallet;
    std::optional<bool> backedUp;
};

}  // namespace

std::vector<std::string> ReplaceUnencryptedBackups(CWallet& wallet)
{
    if (!wallet.fFileBacked) return {};
    ClearCopies copies(wallet);
    const auto search = [&](const fs::path& directory, auto function) {
        try {
            function();
        } catch (const std::exception& e) {
            LogPrintError("ReplaceUnencryptedBackups -- %s", e.what());
            copies.kept.push_back(directory.string());
        }
    };
    // The chosen folder of backups can be another one than before.
    for (const fs::path& directory : std::set{GetBackupsDir(), GetDataDir() / "backups"}) {
        search(directory, [&] { copies.SearchBackups(directory); });
    }
    search(GetDataDir(), [&] {
        copies.SearchDataDirectory();
        CWalletDB walletdb(wallet.strWalletFile);
        bool fOtherNames = false;
        if (walletdb.Read(COPIES_PENDING, fOtherNames) && fOtherNames) {
            copies.kept.push_back((GetDataDir() / wallet.strWalletFile).string() +
                                  " (under its other names)");
        }
        if (!ShutdownRequested()) walletdb.Erase(COPIES_PENDING);  // else the next start goes on
    });
    return copies.kept;
}
