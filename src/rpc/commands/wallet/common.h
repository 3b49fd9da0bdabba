// What commands that use the wallet share. They take cs_main first, then the wallet's lock.
#pragma once

#include "keys/destination.h"
#include "primitives/amount.h"
#include "script/ismine.h"
#include "util/sync.h"

#include <univalue.h>

#include <cstddef>
#include <cstdint>
#include <set>
#include <string>

class CWalletTx;
struct COutputEntry;

// Until when the wallet is unlocked, in seconds since 1970; 0 while it is locked, the largest
// number when nothing locks it.
int64_t UnlockedUntil();

// False without a wallet when the caller only wants its help, which then does not appear; otherwise
// a missing wallet fails the command.
bool EnsureWalletIsAvailable(bool avoidException);
// Fails the command unless the wallet can use its private keys. The caller holds the wallet's lock.
void EnsureWalletIsUnlocked();
// Fails the command until the blocks are synchronised.
void EnsureSynchronized();
// The note in the help of commands that need private keys; empty unless the wallet is encrypted.
std::string HelpRequiringPassphrase();

// Holds the wallet's lock; nothing without a wallet.
std::unique_lock<CCriticalSection> LockWallet();

// Parameters. The last two are optional and false when absent.
std::string AccountFromValue(const UniValue& value);
CTxDestination DestinationFromValue(const UniValue& value);
bool FlagFromParams(const UniValue& params, std::size_t position);
// Coins that can be spent, and with the flag also those that are only watched.
isminefilter FilterFromParams(const UniValue& params, std::size_t position);
// One address of a list in which none may stand twice. Puts it among those before it.
CTxDestination AddDistinctAddress(const std::string& text, std::set<CTxDestination>& addresses);

// What follows needs cs_main and the wallet's lock.

// The account that was given or, when none was, the one that the address stands under already.
std::string AccountFor(const CTxDestination& destination, const std::string& given);
// Puts an address of the wallet into the address book; its label is the account.
void FileUnderAccount(const CTxDestination& destination, const std::string& account);

// Whether a block holds the same payment under another id: who makes it can change the signatures.
bool HasCopyInBlock(const CWalletTx& wtx);
// Appends what the wallet knows of a transaction.
void WalletTxToJSON(const CWalletTx& wtx, UniValue& entry);

// What the transactions of an account and the moves between accounts add up to. Coins that came in
// count from a depth on, to which a Quicklock lock adds when addLockConf is set.
CAmount GetAccountBalance(const std::string& account, int minDepth, isminefilter filter,
                          bool addLockConf);
// The part of it that the account can pay with: without the coins that came in for it and that
// nobody can spend now.
CAmount GetAccountFunds(const std::string& account, int minDepth, bool addLockConf);
// The height from which an output of the transaction can be spent; 0 unless it is locked.
int64_t GetLockEnd(const CWalletTx& wtx, const COutputEntry& output);
