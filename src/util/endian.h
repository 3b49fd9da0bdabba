#pragma once

#include <bit>
#include <concepts>
#include <cstring>

// Numbers in byte buffers of either byte order. The buffers need no alignment.

template <std::unsigned_integral T>
constexpr T ByteSwap(T n)
{
    if constexpr (sizeof(T) == 1) return n;
    if constexpr (sizeof(T) == 2) return __builtin_bswap16(n);
    if constexpr (sizeof(T) == 4) return __builtin_bswap32(n);
    if constexpr (sizeof(T) == 8) return __builtin_bswap64(n);
}

template <std::unsigned_integral T>
inline T ReadLE(const void* from)
{
    T n;
    std::memcpy(&n, from, sizeof(n));
    return std::endian::native == std::endian::little ? n : ByteSwap(n);
}

template <std::unsigned_integral T>
inline T ReadBE(const void* from)
{
    T n;
    std::memcpy(&n, from, sizeof(n));
    return std::endian::native == std::endian::big ? n : ByteSwap(n);
}

template <std::unsigned_integral T>
inline void WriteLE(void* to, T n)
{
    if constexpr (std::endian::native != std::endian::little) n = ByteSwap(n);
    std::memcpy(to, &n, sizeof(n));
}

template <std::unsigned_integral T>
inline void WriteBE(void* to, T n)
{
    if constexpr (std::endian::native != std::endian::big) n = ByteSwap(n);
    std::memcpy(to, &n, sizeof(n));
}
