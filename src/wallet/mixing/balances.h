// What of the wallet's coins is mixed, and what could be. Coins that carry an asset, whatever their
// number, count nowhere.
//
// All of them take cs_main and cs_wallet. In lite mode, without mixing, all amounts are 0.
#pragma once

#include "keys/destination.h"
#include "primitives/amount.h"
#include "primitives/transaction.h"

#include <vector>

class CWallet;

// With as many rounds as the user wants.
CAmount GetAnonymizedBalance(const CWallet& wallet);
float GetAverageAnonymizedRounds(const CWallet& wallet);
// Each coin counts for the part of its rounds that it has behind it.
CAmount GetNormalizedAnonymizedBalance(const CWallet& wallet);
CAmount GetDenominatedBalance(const CWallet& wallet, bool unconfirmed = false);
CAmount GetAnonymizableBalance(const CWallet& wallet, bool fSkipDenominated = false,
                               bool fSkipUnconfirmed = true);
// How much to mix at once, and nothing below the minimum.
CAmount GetNeedsToBeAnonymizedBalance(const CWallet& wallet, CAmount nMinBalance = 0);

// An address with the coins that could be mixed there.
struct CompactTallyItem {
    CTxDestination txdest;
    CAmount nAmount = 0;
    std::vector<CTxIn> vecTxIn;
};
// The poorest first.
std::vector<CompactTallyItem> SelectCoinsGrouppedByAddresses(const CWallet& wallet,
                                                             bool fSkipDenominated = true);
