// What the fields of the records in records.h may hold. Payload checks, commands and forms go by
// the same numbers. Lengths count bytes.
#pragma once

#include "primitives/amount.h"

#include <cstddef>
#include <cstdint>

// Applications.
inline constexpr size_t MAX_APP_NAME_BYTES = 50;
inline constexpr size_t MAX_APP_DESC_BYTES = 600;
inline constexpr size_t MAX_DEVELOPER_BYTES = 100;
inline constexpr size_t MAX_URL_BYTES = 300;
inline constexpr size_t MAX_EXTEND_DATA_BYTES = 2956;

// The developer type that shows addresses on the web.
inline constexpr uint8_t DEVELOPER_COMPANY = 1;

// What a change of authorities does.
inline constexpr uint8_t AUTHORITY_GRANT = 1;
inline constexpr uint8_t AUTHORITY_REVOKE = 2;

// The first two authorities are about everything that a user may do; from 1000 on each stands for
// one permission of the application.
inline constexpr uint32_t NO_PERMISSION = 0;
inline constexpr uint32_t EVERY_PERMISSION = 1;
inline constexpr uint32_t FIRST_NAMED_PERMISSION = 1000;

// Assets and candy.
inline constexpr size_t MAX_ASSET_NAME_BYTES = 20;  // of the short name too
inline constexpr size_t MAX_ASSET_DESC_BYTES = 300;
inline constexpr size_t MAX_ASSET_UNIT_BYTES = 10;
inline constexpr size_t MAX_REMARKS_BYTES = 500;
inline constexpr int MIN_ASSET_DECIMALS = 4;
inline constexpr int MAX_ASSET_DECIMALS = 10;
inline constexpr int MIN_FIRST_UNITS = 100;  // whole units that the issuer receives
inline constexpr int MAX_CANDY_MONTHS = 3;
inline constexpr int MAX_CANDY_PUTS = 5;  // of one asset, that of its issue included

// Whether an asset of that total may put that much candy: a thousandth to a tenth.
inline constexpr bool IsCandyInRange(CAmount candy, CAmount total)
{
    return candy >= total / 1000 && candy <= total / 10;
}

// An address that held fewer coins at the height of the put claims nothing.
inline constexpr CAmount MIN_COINS_FOR_CANDY = COIN;
// The least claim is a ten-thousandth of a whole unit.
inline constexpr CAmount GetLeastClaim(int decimals)
{
    CAmount least = 1;
    for (int i = MIN_ASSET_DECIMALS; i < decimals; ++i) least *= 10;
    return least;
}

// The coins that a registration or an issue burns.
inline constexpr CAmount MIN_BURN = 50 * COIN;
inline constexpr CAmount MAX_BURN = 500 * COIN;
