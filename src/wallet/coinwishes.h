// What is said about coins wherever they are counted, listed or spent: which currency is meant, and
// what a payment wants of them.
#pragma once

#include "util/uint256.h"

#include <optional>

class CCoinControl;
class CQuenaryAddress;
class CTxOut;

// Coins, or the units of one asset.
class Currency
{
public:
    Currency() = default;  // coins
    Currency(const uint256& asset) : assetId(asset) {}

    bool IsAsset() const { return assetId.has_value(); }
    // Whether the output's value counts in it.
    bool IsHeldBy(const CTxOut& out) const;

private:
    std::optional<uint256> assetId;
};

// Which outputs coin selection looks at.
enum AvailableCoinsType {
    ALL_COINS = 1,
    ONLY_DENOMINATED = 2,
    ONLY_NOT1000IFMN = 3,  // on a masternode no output that could be its collateral
    ONLY_NONDENOMINATED_NOT1000IFMN = 4,
    ONLY_1000 = 5,  // masternode collateral, locked and frozen outputs included
    ONLY_MIXWELL_COLLATERAL = 6,
};

// Filled by name: CoinWishes{.type = ONLY_DENOMINATED, .quicklock = true}. The functions that build
// or send a payment hand it on as a whole.
struct CoinWishes {
    AvailableCoinsType type = ALL_COINS;
    // The masternodes are asked to lock the payment at once, which takes settled coins.
    bool quicklock = false;
    // What the user chose; null when he left it to the wallet.
    const CCoinControl* control = nullptr;
    // Whose coins; null for those of the whole wallet.
    const CQuenaryAddress* from = nullptr;
    Currency currency = {};
};

// What a list of coins shows besides those that a payment can spend now.
struct CoinListing {
    bool unconfirmed = false;  // also what others have not confirmed yet
    bool zeroValue = false;
    bool timeLocked = false;
    bool frozen = false;
};
