// How often the wallet's coins were mixed.
//
// It follows from a coin's whole history, so it is remembered for each coin that was asked for, and
// for the coins that it was made of. The wallet owns it and guards it with cs_wallet.
#pragma once

#include "primitives/transaction.h"

#include <map>

class CWallet;

class MixingRounds
{
public:
    explicit MixingRounds(const CWallet& wallet) : wallet(wallet) {}

    // At most MAX_COUNTED_ROUNDS; negative when the output is no denomination of the wallet. The
    // caller holds cs_wallet.
    int GetRealOutpointMixwellRounds(const COutPoint& outpoint);
    // The same, at most as many as the user wants. Takes the lock itself.
    int GetOutpointMixwellRounds(const COutPoint& outpoint);

    // Some coins turned out to be the wallet's, or not to be.
    void Forget() { known.clear(); }

private:
    const CWallet& wallet;
    std::map<COutPoint, int> known;
};
