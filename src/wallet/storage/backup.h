// Keeps the wallet file whole on disk, and copies of it.
#pragma once

#include <atomic>
#include <filesystem>
#include <string>
#include <vector>

class CWallet;

// The number of automatic wallet backups to keep; 0 when the user wants none, -1 after one failed,
// -2 while a locked wallet cannot refill its key pool.
inline std::atomic<int> nWalletBackups = 10;

// The body of the thread that makes the file complete whenever writing has paused.
void ThreadFlushWalletDB(const std::string& strFile);

// Whether unused pages of the wallet file may show keys from before its encryption, because it
// could not be rewritten. No copy shows them.
bool MayShowOldKeys(const std::string& strFile);

// Copies the file to a path or into a directory, once no thread uses it. An older copy there is
// replaced, but no wallet with keys that this one lacks, nor one that cannot be compared now; the
// refusal tells the user which.
bool BackupWallet(const CWallet& wallet, const std::string& strDest,
                  std::string* pstrRefusal = nullptr);

// The backups of the file in the directory, the oldest first. Throws fs::filesystem_error.
std::vector<std::filesystem::path> ListBackups(const std::filesystem::path& directory,
                                               const std::string& strFile);
// A line for the user on where there are backups of the wallet; empty when there are none.
std::string LeadToBackups(const std::filesystem::path& wallet);

// Makes a dated copy, and removes the oldest ones unless they have keys that this one lacks, or are
// from before a new passphrase. Without a wallet the named file is copied, which must be sound,
// unless the newest backup equals it. On failure a warning is something to go on after, an error
// means that no backup can be made. See nWalletBackups for what the outcome does to later backups.
bool AutoBackupWallet(CWallet* wallet, const std::string& strWalletFile,
                      std::string& strBackupWarning, std::string& strBackupError);

// What the owner of a wallet that was just encrypted should do about the copies from before.
std::string AdviceOnClearCopies();
