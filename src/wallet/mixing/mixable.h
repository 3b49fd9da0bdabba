// The coins that can go into a mixing session. Listing them is the slow part, so a caller that
// tries several selections lists them once. It holds cs_main and cs_wallet while it uses the
// results.
#pragma once

#include "wallet/mixing/denominations.h"
#include "wallet/wallettx.h"

#include <string>
#include <vector>

class CMutableTransaction;
class CWallet;

// More rounds are not told apart.
inline constexpr int MAX_COUNTED_ROUNDS = 16;
inline constexpr CAmount MAX_MIXED_AT_ONCE = 9 * CMixwell::vecStandardDenominations.front();

struct MixableCoin {
    COutput coin;
    int nRounds;  // at most as many as the user wants
};

// The denominations that are in a block and that the wallet can sign for, in a random order.
std::vector<MixableCoin> ListMixableCoins(const CWallet& wallet);

struct MixingSelection {
    void Add(const COutput& coin);

    std::vector<COutput> coins;
    CAmount nValue = 0;
};

// Takes coins of a set of denominations whose rounds lie in [nRoundsMin, nRoundsMax). It succeeds
// only with a coin of each denomination; once it has these and the least value it may stop by lot.
bool SelectCoinsByDenominations(const std::vector<MixableCoin>& coins, int nDenom,
                                CAmount nValueMin, CAmount nValueMax, int nRoundsMin,
                                int nRoundsMax, MixingSelection& selected);
// Takes coins of fewer rounds, whatever their denomination, up to that value.
MixingSelection SelectCoinsUmbrix(const std::vector<MixableCoin>& coins, CAmount nValueMax,
                                  int nRoundsMax);

// The input knows the script that it spends, so that it can be signed later.
CTxIn InputFrom(const COutput& coin);

// The following take both locks themselves.

// How many coins of a denomination the wallet can spend.
int CountInputsWithAmount(const CWallet& wallet, CAmount nInputAmount);
// Whether there is a coin to pay for a collateral with.
bool HasCollateralInputs(const CWallet& wallet, bool fOnlyConfirmed = true);
// Makes and signs the security that a participant leaves. Its reason for a failure is for the user.
bool CreateCollateralTransaction(CWallet& wallet, CMutableTransaction& txCollateral,
                                 std::string& strReason);
