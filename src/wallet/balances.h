// What the wallet's transactions come to.
#pragma once

#include "primitives/amount.h"
#include "util/uint256.h"
#include "wallet/coinwishes.h"

#include <map>

class CWallet;
class CWalletTx;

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

// The spendable balance alone. Takes both locks.
CAmount GetBalance(const CWallet& wallet, const Currency& currency = {},
                   const CQuenaryAddress* pAddress = nullptr);
// All of them, in one walk over the transactions. Takes both locks.
WalletBalances CountBalances(const CWallet& wallet, const Currency& currency = {},
                             const CQuenaryAddress* pAddress = nullptr);

// Fills in what the wallet has of each asset in the map, in one walk however many there are. Takes
// both locks.
void CountAssets(const CWallet& wallet, std::map<uint256, WalletBalances>& assets);

// A transaction that is neither in the chain nor in the pool pays nothing. A Quicklock lock counts
// as a block. The caller holds cs_main.
bool IsInChainOrPool(const CWalletTx& wtx);
