// What the hash functions of this folder share: the splitting of a message into blocks.
//
// Their inner loops ask to be unrolled, which the compiler does not do by itself at -O2: only then
// does a state stay in registers, and some of the hashes take a third of the time.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

#include "crypto/x11/functions.h"
#include "util/endian.h"

namespace x11
{
static_assert(std::endian::native == std::endian::little);

// Passes a message block by block to compress(block, bits), then its end: the rest of the message,
// a one bit, zeros, and a trailer of TrailerSize bytes that writeTrailer(end of the last block)
// fills in. `bits` counts the message bits up to the end of the block; it is zero for a block
// without any.
template <size_t BlockSize, size_t TrailerSize, typename Compress, typename WriteTrailer>
void HashPadded(Bytes message, Compress compress, WriteTrailer writeTrailer)
{
    const uint64_t totalBits = uint64_t{message.size()} * 8;
    uint64_t bits = 0;
    for (; message.size() >= BlockSize; message = message.subspan(BlockSize)) {
        compress(message.data(), bits += BlockSize * 8);
    }
    uint8_t end[2 * BlockSize] = {};
    if (!message.empty()) std::memcpy(end, message.data(), message.size());
    end[message.size()] = 0x80;
    const bool two = message.size() + 1 + TrailerSize > BlockSize;
    writeTrailer(end + BlockSize * (two ? 2 : 1));
    compress(end, message.empty() ? 0 : totalBits);
    if (two) compress(end + BlockSize, 0);
}
}  // namespace x11
