// The keys in files beside the wallet's own. Before a copy of a wallet is removed, these functions
// tell whether its keys are elsewhere, too.
#pragma once

#include <filesystem>
#include <memory>

class CWallet;

// A wallet in memory with the keys and the seed that can be read in a wallet file, even in a
// damaged one, and with nothing else. Null when that is no wallet file or nothing can be read.
// fSound tells whether that is all that the file ever had.
std::unique_ptr<CWallet> ReadKeysOf(const std::filesystem::path& file, bool* fSound = nullptr);

// Whether the wallet has every key and the seed of the other one.
bool HoldsKeysOf(const CWallet& wallet, const CWallet& other);

// Whether the file may be the only copy of another wallet, or a newer one of this. True for a
// wallet file that cannot be read.
bool HasOtherKeys(const std::filesystem::path& file, const CWallet& wallet);
