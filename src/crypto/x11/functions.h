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

// Where several versions of a function were published: BLAKE, Groestl, JH and Skein in the final
// version of the competition, BMW, Luffa, SHAvite-3, SIMD and ECHO in that of its second round,
// CubeHash as 16/32, Keccak with the padding of the competition and not that of SHA3-512.
Digest Blake512(Bytes message);
Digest Bmw512(Bytes message);
Digest Groestl512(Bytes message, bool aes = HasAesInstructions());
Digest Skein512(Bytes message);
Digest Jh512(Bytes message);
Digest Keccak512(Bytes message);
Digest Luffa512(Bytes message);
Digest CubeHash512(Bytes message);
Digest Shavite512(Bytes message, bool aes = HasAesInstructions());
Digest Simd512(Bytes message);
Digest Echo512(Bytes message, bool aes = HasAesInstructions());
}  // namespace x11
