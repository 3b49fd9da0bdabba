#include "crypto/x11/bytes.h"

namespace x11
{
namespace
{
// The round constants: bits 2^j - 1 come from a shift register over x^8 + x^6 + x^5 + x^4 + 1.
constexpr std::array<uint64_t, 24> roundConstants = [] {
    std::array<uint64_t, 24> constants{};
    uint8_t lfsr = 1;
    for (uint64_t& constant : constants) {
        for (int j = 0; j < 7; ++j) {
            if (lfsr & 1) constant |= uint64_t{1} << ((1 << j) - 1);
            lfsr = static_cast<uint8_t>(lfsr << 1 ^ (lfsr & 0x80 ? 0x71 : 0));
        }
    }
    return constants;
}();

// Where each lane goes and how far it turns, along the path that visits all but the first.
struct Path {
    uint8_t lane[24], turn[24];
};
constexpr Path path = [] {
    Path result{};
    for (int i = 0, x = 1, y = 0; i < 24; ++i) {
        result.lane[i] = static_cast<uint8_t>(x + 5 * y);
        result.turn[i] = static_cast<uint8_t>((i + 1) * (i + 2) / 2 % 64);
        const int next = (2 * x + 3 * y) % 5;
        x = y;
        y = next;
    }
    return result;
}();

void Permute(uint64_t (&a)[25])
{
    for (const uint64_t constant : roundConstants) {
        uint64_t column[5], b[25];
#pragma GCC unroll 5
        for (int x = 0; x < 5; ++x) column[x] = a[x] ^ a[x + 5] ^ a[x + 10] ^ a[x + 15] ^ a[x + 20];
#pragma GCC unroll 5
        for (int x = 0; x < 5; ++x) {
            const uint64_t parity = column[(x + 4) % 5] ^ std::rotl(column[(x + 1) % 5], 1);
#pragma GCC unroll 5
            for (int y = 0; y < 25; y += 5) a[x + y] ^= parity;
        }
        b[0] = a[0];
#pragma GCC unroll 24
        for (int i = 0; i < 24; ++i) {
            b[path.lane[(i + 1) % 24]] = std::rotl(a[path.lane[i]], path.turn[i]);
        }
#pragma GCC unroll 5
        for (int y = 0; y < 25; y += 5) {
#pragma GCC unroll 5
            for (int x = 0; x < 5; ++x) {
                a[x + y] = b[x + y] ^ (~b[(x + 1) % 5 + y] & b[(x + 2) % 5 + y]);
            }
        }
        a[0] ^= constant;
    }
}
}  // namespace

Digest Keccak512(Bytes message)
{
    constexpr size_t rate = 72;
    uint64_t a[25] = {};
    const auto absorb = [&](const uint8_t* block) {
        for (size_t i = 0; i < rate / 8; ++i) a[i] ^= ReadLE<uint64_t>(block + 8 * i);
        Permute(a);
    };
    for (; message.size() >= rate; message = message.subspan(rate)) absorb(message.data());
    uint8_t end[rate] = {};
    if (!message.empty()) std::memcpy(end, message.data(), message.size());
    end[message.size()] = 0x01;
    end[rate - 1] |= 0x80;
    absorb(end);
    Digest digest;
    for (int i = 0; i < 8; ++i) WriteLE(&digest[8 * i], a[i]);
    return digest;
}
}  // namespace x11
