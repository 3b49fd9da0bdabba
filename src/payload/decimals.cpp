#include "payload/decimals.h"

#include <algorithm>
#include <utility>

namespace
{
// The digit that stands i places from the right, 0 beyond the left end.
int DigitAt(const std::string& s, size_t i)
{
    return i < s.size() ? s[s.size() - 1 - i] - '0' : 0;
}

// Turns digits collected from the right into a string without leading zeros.
std::string FromReversed(std::string digits)
{
    while (!digits.empty() && digits.back() == '0') digits.pop_back();
    std::reverse(digits.begin(), digits.end());
    return digits;
}

std::string IntegerPart(const std::string& s)
{
    const size_t point = s.find('.');
    return point == std::string::npos || point == 0 ? s : s.substr(0, point);
}

std::string FractionPart(const std::string& s, size_t digits)
{
    const size_t point = s.find('.');
    std::string fraction = point == std::string::npos ? "" : s.substr(point + 1);
    fraction.resize(digits, '0');
    return fraction;
}
}  // namespace

int32_t comparestring(std::string a, std::string b)
{
    if (a.size() != b.size()) return a.size() > b.size() ? 1 : -1;
    const int order = a.compare(b);
    return (order > 0) - (order < 0);
}

std::string plusstring(std::string a, std::string b)
{
    std::string sum;
    int carry = 0;
    for (size_t i = 0; i < std::max(a.size(), b.size()) || carry; ++i) {
        const int digit = DigitAt(a, i) + DigitAt(b, i) + carry;
        carry = digit > 9;
        sum += static_cast<char>('0' + digit - 10 * carry);
    }
    return FromReversed(std::move(sum));
}

std::string minusstring(std::string a, std::string b)
{
    const int32_t order = comparestring(a, b);
    if (order == 0) return "0";
    if (order < 0) std::swap(a, b);

    std::string difference;
    int borrow = 0;
    for (size_t i = 0; i < a.size(); ++i) {
        const int digit = DigitAt(a, i) - DigitAt(b, i) - borrow;
        borrow = digit < 0;
        difference += static_cast<char>('0' + digit + 10 * borrow);
    }
    return (order < 0 ? "-" : "") + FromReversed(std::move(difference));
}

std::string mulstring(std::string a, std::string b)
{
    std::string product(a.size() + b.size(), '0');
    for (size_t j = 0; j < b.size(); ++j) {
        int carry = 0;
        for (size_t k = 0; j + k < product.size(); ++k) {
            const int digit = product[j + k] - '0' + DigitAt(a, k) * DigitAt(b, j) + carry;
            product[j + k] = static_cast<char>('0' + digit % 10);
            carry = digit / 10;
        }
    }
    return FromReversed(std::move(product));
}

std::string numtofloatstring(std::string s, int32_t n)
{
    if (n < 0 || static_cast<size_t>(n) >= s.size()) return "";
    return s.insert(s.size() - n, 1, '.');
}

int32_t compareFloatString(const std::string& a, const std::string& b, bool fIntegerPart)
{
    if (fIntegerPart) return comparestring(IntegerPart(a), IntegerPart(b));
    const size_t digits = std::max(a.size(), b.size());
    return comparestring(FractionPart(a, digits), FractionPart(b, digits));
}
