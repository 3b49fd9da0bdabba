// What commands that use the wallet share. They take cs_main first, then the wallet's lock.
#pragma once

#include "util/sync.h"

#include <univalue.h>

#include <cstdint>
#include <string>

// Until when walletpassphrase keeps the wallet unlocked, in seconds; 0 while it is locked. Taken
// after the wallet's lock.
extern CCriticalSection cs_unlockDeadline;
extern int64_t nWalletUnlockTime;  // under cs_unlockDeadline

// False without a wallet when the caller only wants its help, which then does not appear; otherwise
// a missing wallet fails the command.
bool EnsureWalletIsAvailable(bool avoidException);
// Fails the command unless the wallet can use its private keys. The caller holds the wallet's lock.
void EnsureWalletIsUnlocked();
// The note in the help of commands that need private keys; empty unless the wallet is encrypted.
std::string HelpRequiringPassphrase();
std::string AccountFromValue(const UniValue& value);

// Holds the wallet's lock; nothing without a wallet.
std::unique_lock<CCriticalSection> LockWallet();
