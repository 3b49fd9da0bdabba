// All the sums of a wallet at once.
#pragma once

#include "primitives/amount.h"

class CQuenaryAddress;
class CWallet;
class uint256;

// The wallet's coins, or its units of one asset, counted at one moment.
struct WalletBalances {
    CAmount balance = 0;  // spendable
    CAmount unconfirmed = 0;
    CAmount immature = 0;
    CAmount locked = 0;
    CAmount anonymized = 0;  // only of all coins
    CAmount watchOnly = 0;
    CAmount watchUnconfirmed = 0;
    CAmount watchImmature = 0;
    CAmount watchLocked = 0;

    bool operator==(const WalletBalances&) const = default;
};

// What CWallet's balance functions give, in one walk over the transactions. Takes both locks.
WalletBalances CountBalances(const CWallet& wallet, bool fAsset, const uint256* pAssetId,
                             const CQuenaryAddress* pAddress);
