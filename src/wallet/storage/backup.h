// Keeps the wallet file whole on disk, and copies of it.
#pragma once

#include <string>
#include <vector>

class CWallet;

// The body of the thread that makes the file complete whenever writing has paused.
void ThreadFlushWalletDB(const std::string& strFile);

// Copies the file to a path or into a directory, once nobody uses it.
bool BackupWallet(const CWallet& wallet, const std::string& strDest);

// Makes a dated copy and removes the oldest. Without a wallet the named file is copied. On failure
// a warning is something to go on after, an error means that no backup can be made. See
// nWalletBackups for what the outcome does to later backups.
bool AutoBackupWallet(CWallet* wallet, const std::string& strWalletFile,
                      std::string& strBackupWarning, std::string& strBackupError);

// For a wallet that was just encrypted: makes an automatic backup of it, and once that is on the
// disk removes the unencrypted ones whose every key and seed the wallet holds. Gives the paths of
// those that may still show secrets: of another wallet, unreadable, or not to be removed.
std::vector<std::string> ReplaceUnencryptedBackups(CWallet& wallet);
