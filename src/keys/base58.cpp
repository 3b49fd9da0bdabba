#include "keys/base58.h"

#include "crypto/hash.h"
#include "util/allocators.h"
#include "util/cleanse.h"

#include <algorithm>
#include <array>

namespace
{

using Buffer = std::vector<unsigned char, zero_after_free_allocator<unsigned char>>;

constexpr std::string_view DIGITS = "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz";
constexpr std::string_view SPACE = " \t\n\v\f\r";

// The value of each character, or -1.
constexpr auto VALUES = [] {
    std::array<signed char, 256> values{};
    values.fill(-1);
    for (size_t i = 0; i < DIGITS.size(); ++i) values[static_cast<unsigned char>(DIGITS[i])] = i;
    return values;
}();

// Characters that are worth one digit of a big number, and that digit's base.
constexpr size_t GROUP = 5;
constexpr uint64_t GROUP_BASE = 58 * 58 * 58 * 58 * 58;
constexpr uint64_t WORD_BASE = uint64_t{1} << 32;

// A big number of which all but the last `used` digits are zero, highest digit first.
template <uint64_t BASE>
class BigNumber
{
public:
    explicit BigNumber(size_t size) : digits(size) {}

    // The factor is 2^32 at most, the carry less.
    void MultiplyAdd(uint64_t factor, uint64_t carry)
    {
        size_t i = 0;
        for (auto digit = digits.rbegin(); carry != 0 || i < used; ++digit, ++i) {
            carry += factor * *digit;
            *digit = carry % BASE;
            carry /= BASE;
        }
        used = i;
    }
    auto begin() const { return digits.end() - used; }
    auto end() const { return digits.end(); }

private:
    std::vector<uint32_t, zero_after_free_allocator<uint32_t>> digits;
    size_t used = 0;
};

}  // namespace

std::string EncodeBase58(const unsigned char* pbegin, const unsigned char* pend)
{
    const unsigned char* byte = std::find_if(pbegin, pend, [](auto byte) { return byte != 0; });
    std::string text(byte - pbegin, DIGITS[0]);
    // Five characters hold more than 29 bits.
    BigNumber<GROUP_BASE> number((pend - byte) * 8 / 29 + 1);
    while (byte != pend) {
        uint64_t word = 0;
        do {
            word = word << 8 | *byte++;
        } while ((pend - byte) % 4 != 0);
        number.MultiplyAdd(WORD_BASE, word);
    }

    const size_t zeros = text.size();
    text.resize(zeros + (number.end() - number.begin()) * GROUP);
    auto c = text.begin() + zeros;
    for (uint32_t digit : number) {
        for (size_t i = GROUP; i-- > 0; digit /= 58) c[i] = DIGITS[digit % 58];
        c += GROUP;
    }
    // The first group need not be full.
    return text.erase(zeros,
                      std::min(text.find_first_not_of(DIGITS[0], zeros), text.size()) - zeros);
}

bool DecodeBase58(std::string_view text, std::vector<unsigned char>& vch)
{
    text.remove_prefix(std::min(text.find_first_not_of(SPACE), text.size()));
    text = text.substr(0, text.find_last_not_of(SPACE) + 1);
    const size_t zeros = std::min(text.find_first_not_of(DIGITS[0]), text.size());
    text.remove_prefix(zeros);

    // Five characters hold less than 30 bits.
    BigNumber<WORD_BASE> number(text.size() * 6 / 32 + 1);
    while (!text.empty()) {
        uint64_t group = 0;
        do {
            const int value = VALUES[static_cast<unsigned char>(text.front())];
            if (value < 0) return false;
            group = group * 58 + value;
            text.remove_prefix(1);
        } while (text.size() % GROUP != 0);
        number.MultiplyAdd(GROUP_BASE, group);
    }
    vch.assign(zeros, 0);
    vch.reserve(zeros + (number.end() - number.begin()) * sizeof(uint32_t));
    for (const uint32_t word : number) {
        for (int shift = 24; shift >= 0; shift -= 8) {
            const unsigned char byte = word >> shift;
            // Nor need the first word be full.
            if (byte != 0 || vch.size() > zeros) vch.push_back(byte);
        }
    }
    return true;
}

std::string EncodeBase58Check(const std::vector<unsigned char>& vch)
{
    const uint256 hash = Hash(vch.begin(), vch.end());
    Buffer checked;
    checked.reserve(vch.size() + 4);
    checked.assign(vch.begin(), vch.end());
    checked.insert(checked.end(), hash.begin(), hash.begin() + 4);
    return EncodeBase58(checked.data(), checked.data() + checked.size());
}

bool DecodeBase58Check(std::string_view text, std::vector<unsigned char>& vch)
{
    if (DecodeBase58(text, vch) && vch.size() >= 4) {
        const auto checksum = vch.end() - 4;
        const uint256 hash = Hash(vch.begin(), checksum);
        if (std::equal(checksum, vch.end(), hash.begin())) {
            vch.erase(checksum, vch.end());
            return true;
        }
    }
    memory_cleanse(vch.data(), vch.size());
    vch.clear();
    return false;
}
