#pragma once

#include <array>
#include <cstdint>
#include <span>

// The eleven hash functions of the block hash, each with 512-bit output in its plain mode: no key,
// no salt, no personalisation. They take a whole message of any length, cannot fail and keep no
// state, so any number of threads may call them.
namespace x11
{
using Bytes = std::span<const uint8_t>;
using Digest = std::array<uint8_t, 64>;

// Whether this processor has the AES instructions. The functions built on AES rounds use them then;
// the portable form gives the same digests.
bool HasAesInstructions();

Digest Blake512(Bytes message);  // final version, 16 rounds
Digest Bmw512(Bytes message);    // second-round version
Digest Groestl512(Bytes message, bool aes = HasAesInstructions());  // final version
Digest Skein512(Bytes message);  // version 1.3
Digest Jh512(Bytes message);     // final version, 42 rounds
Digest Keccak512(Bytes message);  // padding of the competition, not that of SHA3-512
Digest Luffa512(Bytes message);   // second-round version
Digest CubeHash512(Bytes message);  // CubeHash16/32
Digest Shavite512(Bytes message, bool aes = HasAesInstructions());  // second-round version
Digest Simd512(Bytes message);                                      // second-round version
Digest Echo512(Bytes message, bool aes = HasAesInstructions());     // second-round version
}  // namespace x11
