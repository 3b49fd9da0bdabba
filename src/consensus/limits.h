// The sizes and counts that no block or transaction of the chain exceeds.
#pragma once

#include <cstddef>

// VIP0001 doubles what a block may hold, and bounds its single transactions instead.
inline constexpr unsigned int MaxBlockBytes(bool vip0001)
{
    return vip0001 ? 2000000 : 1000000;
}

inline constexpr unsigned int MaxBlockSigOps(bool vip0001)
{
    return vip0001 ? 40000 : 20000;
}

inline constexpr unsigned int MaxTxBytes(bool vip0001)
{
    return vip0001 ? 100000 : 1000000;
}

// Under any rules, for the checks that do not know a block's place in the chain.
inline constexpr unsigned int MAX_BLOCK_BYTES = MaxBlockBytes(true);
inline constexpr unsigned int MAX_BLOCK_SIGOPS = MaxBlockSigOps(true);
inline constexpr unsigned int MAX_TX_BYTES = MaxTxBytes(false);

inline constexpr size_t MAX_PAYLOAD_BYTES = 3000;

// The blocks of a month, and the months for which an output can be locked.
inline constexpr int MINED_MONTH = 17280;
inline constexpr int PRODUCED_MONTH = 86400;
inline constexpr int MAX_LOCK_MONTHS = 120;
