#include "keys/base58.h"

#include "crypto/hash.h"
#include "support/allocators.h"
#include "support/cleanse.h"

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

// A big number, highest digit first, of which only the last `used` digits are not zero.
template <int BASE>
class BigNumber
{
public:
    explicit BigNumber(size_t size) : digits(size) {}

    void MultiplyAdd(int factor, int carry)
    {
        size_t i = 0;
        for (auto digit = digits.rbegin(); carry != 0 || i < used; ++digit, ++i) {
            carry += factor * *digit;
            *digit = carry % BASE;
            carry /= BASE;
        }
        used = i;
    }
    Buffer::const_iterator begin() const { return digits.end() - used; }
    Buffer::const_iterator end() const { return digits.end(); }

private:
    Buffer digits;
    size_t used = 0;
};

}  // namespace

std::string EncodeBase58(const unsigned char* pbegin, const unsigned char* pend)
{
    const unsigned char* first = std::find_if(pbegin, pend, [](auto byte) { return byte != 0; });
    BigNumber<58> number((pend - first) * 138 / 100 + 1);
    for (const unsigned char* byte = first; byte != pend; ++byte) number.MultiplyAdd(256, *byte);

    std::string text(first - pbegin, DIGITS[0]);
    text.reserve(text.size() + (number.end() - number.begin()));
    for (unsigned char digit : number) text += DIGITS[digit];
    return text;
}

bool DecodeBase58(std::string_view text, std::vector<unsigned char>& vch)
{
    text.remove_prefix(std::min(text.find_first_not_of(SPACE), text.size()));
    text = text.substr(0, text.find_last_not_of(SPACE) + 1);
    const size_t zeros = std::min(text.find_first_not_of(DIGITS[0]), text.size());
    text.remove_prefix(zeros);

    BigNumber<256> number(text.size() * 733 / 1000 + 1);
    for (unsigned char c : text) {
        if (VALUES[c] < 0) return false;
        number.MultiplyAdd(58, VALUES[c]);
    }
    vch.assign(zeros, 0);
    vch.insert(vch.end(), number.begin(), number.end());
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
