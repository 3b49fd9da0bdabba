#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>

// What SHA and RIPEMD have in common: they compress whole blocks, and the last one ends with the
// length of the message. `compress(blocks, count)` takes blocks that lie one after the other.

// Compresses every whole block, straight from the caller's memory where possible, and keeps the
// rest in the buffer.
template <size_t BLOCK, typename Compress>
void AbsorbBytes(unsigned char (&buffer)[BLOCK], uint64_t& bytes, const unsigned char* data,
                 size_t len, Compress compress)
{
    const size_t used = bytes % BLOCK;
    bytes += len;
    if (used != 0) {
        const size_t taken = std::min(len, BLOCK - used);
        if (taken != 0) std::memcpy(buffer + used, data, taken);
        if (used + taken < BLOCK) return;
        compress(buffer, 1);
        data += taken;
        len -= taken;
    }
    if (len >= BLOCK) {
        compress(data, len / BLOCK);
        data += len - len % BLOCK;
        len %= BLOCK;
    }
    if (len != 0) std::memcpy(buffer, data, len);
}

// Pads the message with 0x80 and zeros. `writeLength(end)` puts the bit count before the block's
// end, into the zeros of LENGTH_SIZE bytes that stand there.
template <size_t LENGTH_SIZE, size_t BLOCK, typename WriteLength, typename Compress>
void PadAndCompress(unsigned char (&buffer)[BLOCK], uint64_t bytes, WriteLength writeLength,
                    Compress compress)
{
    size_t used = bytes % BLOCK;
    buffer[used++] = 0x80;
    if (used > BLOCK - LENGTH_SIZE) {
        std::memset(buffer + used, 0, BLOCK - used);
        compress(buffer, 1);
        used = 0;
    }
    std::memset(buffer + used, 0, BLOCK - used);
    writeLength(buffer + BLOCK);
    compress(buffer, 1);
}
