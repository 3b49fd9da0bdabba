// Amounts of coin and of assets, and their limits.
#pragma once

#include <cstdint>
#include <string>

// A count of base units; one coin has COIN of them.
using CAmount = int64_t;

inline constexpr CAmount COIN = 100'000'000;

// No coin amount, and no sum of coin amounts in one transaction, may exceed this.
inline constexpr CAmount MAX_MONEY = 37'000'000 * COIN;

// The same limit for an asset, counted in the asset's own smallest unit.
inline constexpr CAmount MAX_ASSETS = 2'000'000'000'000'000'000;

inline constexpr bool MoneyRange(CAmount amount)
{
    return amount >= 0 && amount <= MAX_MONEY;
}

// The ticker shown after amounts.
inline const std::string CURRENCY_UNIT = "KOVA";
