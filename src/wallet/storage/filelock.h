// Keeps other programs from the wallet file. Links can lead to one file from several data
// directories, so the lock lies on the file itself.
#pragma once

#include <filesystem>

// Locks the file until the process ends or locks another one. False when another program has it.
// True also where there is no such file yet, or where the file system knows no locks.
bool LockWalletFile(const std::filesystem::path& file);

// When `from` is the locked file, locks `to`, which is about to take its place.
void PassWalletLock(const std::filesystem::path& from, const std::filesystem::path& to);
