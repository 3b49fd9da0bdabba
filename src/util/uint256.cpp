#include "util/uint256.h"

#include <bit>
#include <stdexcept>

#include "util/endian.h"

namespace
{

// Not the table of the text encodings: the chain parameters are built from texts before main().
constexpr int HexValue(char c)
{
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

}  // namespace

template <unsigned int BITS>
base_blob<BITS>::base_blob(const std::vector<unsigned char>& bytes)
{
    if (bytes.size() != WIDTH) {
        throw std::invalid_argument("a hash or id of " + std::to_string(bytes.size()) +
                                    " bytes, not " + std::to_string(WIDTH));
    }
    std::memcpy(data, bytes.data(), WIDTH);
}

template <unsigned int BITS>
std::string base_blob<BITS>::GetHex() const
{
    std::string text(WIDTH * 2, '0');
    char* out = text.data();
    for (size_t i = WIDTH; i-- > 0;) {
        *out++ = "0123456789abcdef"[data[i] >> 4];
        *out++ = "0123456789abcdef"[data[i] & 15];
    }
    return text;
}

template class base_blob<160>;
template class base_blob<256>;

void uint256::SetHex(std::string_view text)
{
    SetNull();
    size_t first = 0;
    while (first < text.size() &&
           (text[first] == ' ' || (text[first] >= '\t' && text[first] <= '\r'))) {
        ++first;
    }
    if (text.size() - first >= 2 && text[first] == '0' && (text[first + 1] | 0x20) == 'x')
        first += 2;
    size_t end = first;
    while (end < text.size() && HexValue(text[end]) >= 0) ++end;
    for (size_t nibble = 0; nibble < 2 * WIDTH && end > first; ++nibble) {
        data[nibble / 2] |= HexValue(text[--end]) << (nibble % 2 * 4);
    }
}

uint256 uint256S(std::string_view text)
{
    uint256 result;
    result.SetHex(text);
    return result;
}

uint64_t uint256::GetHash(const uint256& salt) const
{
    const auto word = [&](size_t i) {
        return ReadLE<uint32_t>(data + 4 * i) ^ ReadLE<uint32_t>(salt.data + 4 * i);
    };
    uint32_t a = 0xDEADBEEF + WIDTH, b = a, c = a;
    const auto mix = [&] {
        a -= c, a ^= std::rotl(c, 4), c += b;
        b -= a, b ^= std::rotl(a, 6), a += c;
        c -= b, c ^= std::rotl(b, 8), b += a;
        a -= c, a ^= std::rotl(c, 16), c += b;
        b -= a, b ^= std::rotl(a, 19), a += c;
        c -= b, c ^= std::rotl(b, 4), b += a;
    };
    a += word(0), b += word(1), c += word(2);
    mix();
    a += word(3), b += word(4), c += word(5);
    mix();
    a += word(6), b += word(7);
    c ^= b, c -= std::rotl(b, 14);
    a ^= c, a -= std::rotl(c, 11);
    b ^= a, b -= std::rotl(a, 25);
    c ^= b, c -= std::rotl(b, 16);
    a ^= c, a -= std::rotl(c, 4);
    b ^= a, b -= std::rotl(a, 14);
    c ^= b, c -= std::rotl(b, 24);
    return uint64_t(b) << 32 | c;
}
