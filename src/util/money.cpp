#include "util/money.h"

#include "util/strencodings.h"
#include "util/tinyformat.h"

namespace
{
constexpr int64_t UNITS_PER_COIN = 100000000;
}  // namespace

std::string FormatMoney(int64_t amount)
{
    // Unsigned, for the most negative value has no positive counterpart.
    const uint64_t units = amount < 0 ? 0 - static_cast<uint64_t>(amount) : amount;
    std::string text =
        tinyformat::format("%d.%08d", units / UNITS_PER_COIN, units % UNITS_PER_COIN);
    while (text.back() == '0' && IsDigit(text[text.size() - 3])) text.pop_back();
    return amount < 0 ? "-" + text : text;
}

bool ParseMoney(const std::string& text, int64_t& amount)
{
    return ParseMoney(text.c_str(), amount);
}

bool ParseMoney(const char* text, int64_t& amount)
{
    constexpr std::size_t MOST_DIGITS = 10;  // keeps the result within 63 bits
    while (IsSpace(*text)) ++text;

    std::string coins;
    for (; IsDigit(*text); ++text) coins += *text;
    int64_t units = 0;
    if (*text == '.') {
        ++text;
        for (int64_t unit = UNITS_PER_COIN / 10; unit > 0 && IsDigit(*text); unit /= 10)
            units += unit * (*text++ - '0');
    }
    while (IsSpace(*text)) ++text;
    if (*text != '\0' || coins.size() > MOST_DIGITS) return false;

    amount = atoi64(coins) * UNITS_PER_COIN + units;
    return true;
}
