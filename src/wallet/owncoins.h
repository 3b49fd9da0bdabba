// The wallet's unspent outputs, each with what is asked whenever coins are counted or chosen: that
// happens with every block, for a hundred thousand of them.
#pragma once

#include "keys/destination.h"
#include "primitives/amount.h"
#include "primitives/transaction.h"

#include <map>

class CWalletTx;

// Nothing here changes while the output stays unspent, but for who owns it. CWallet::UpdateUnspent
// is the only place that makes one, and is called for both.
struct OwnCoin {
    const CWalletTx* tx;
    CAmount value;         // of coins, or units of an asset
    CTxDestination payee;  // CNoDestination when it is paid to no single one
    bool fSpendable;       // else it is only watched
    // Coins of an ordinary payment, without time lock and payload: they can be spent as soon as
    // their transaction counts.
    bool fPlain;
    // Only what the user gave up or the chain ruled out spends it, and that may count again:
    // CWallet::IsSpent knows.
    bool fDisputed;
};

using OwnCoins = std::map<COutPoint, OwnCoin>;
