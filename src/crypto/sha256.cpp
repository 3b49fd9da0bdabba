/*
 * Computes SHA-256, leaving the block function to the first entry of AvailableSha256Compress. The
 * pointer compress starts at ChooseAndCompress, which replaces it at the first call and passes
 * that call on, so later ones go straight to the chosen form. After Finalize, Reset starts a new
 * hash.
 */
#include "crypto/sha256.h"

#include <atomic>

#include "crypto/block_hasher.h"
#include "crypto/sha256_compress.h"
#include "crypto/sha2_constants.h"
#include "util/endian.h"

namespace
{

void ChooseAndCompress(uint32_t* state, const unsigned char* blocks, size_t count);

// Chosen at the first use, which may come before main().
constinit std::atomic<Sha256Compress> compress = ChooseAndCompress;

void ChooseAndCompress(uint32_t* state, const unsigned char* blocks, size_t count)
{
    const Sha256Compress best = AvailableSha256Compress().front();
    // Threads that meet here store the same pointer, since the choice depends on the processor
    // alone, so relaxed order is enough.
    compress.store(best, std::memory_order_relaxed);
    best(state, blocks, count);
}

void Compress(uint32_t* state, const unsigned char* blocks, size_t count)
{
    compress.load(std::memory_order_relaxed)(state, blocks, count);
}

}  // namespace

CSHA256::CSHA256()
{
    Reset();
}

CSHA256& CSHA256::Write(const unsigned char* data, size_t len)
{
    AbsorbBytes(buffer, bytes, data, len, [&](auto... blocks) { Compress(state, blocks...); });
    return *this;
}

void CSHA256::Finalize(unsigned char* out)
{
    PadAndCompress<8>(
        buffer, bytes, [&](unsigned char* end) { WriteBE(end - 8, bytes * 8); },
        [&](auto... blocks) { Compress(state, blocks...); });
    for (int i = 0; i < 8; ++i) WriteBE(out + 4 * i, state[i]);
}

CSHA256& CSHA256::Reset()
{
    // SHA-256 starts from the upper halves of these SHA-512 values, 0x6a09e667 for the first.
    for (int i = 0; i < 8; ++i) state[i] = SHA512_INITIAL[i] >> 32;
    bytes = 0;
    return *this;
}
