#include "util/strencodings.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <limits>

#include "util/tinyformat.h"

namespace
{
constexpr std::string_view SAFE_CHARACTERS[] = {
    "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789 .,;-_/:?@()",
    "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789 .,;-_?@",
};

using Digits = std::array<signed char, 256>;  // by character; -1 for those outside the alphabet

constexpr Digits digitsOf(std::string_view alphabet)
{
    Digits digits{};
    for (signed char& digit : digits) digit = -1;
    for (std::size_t i = 0; i < alphabet.size(); ++i)
        digits[static_cast<unsigned char>(alphabet[i])] = static_cast<signed char>(i);
    return digits;
}

constexpr Digits withUpperCase(Digits digits)
{
    for (int c = 'a'; c <= 'z'; ++c) digits[c - 'a' + 'A'] = digits[c];
    return digits;
}

// Base64 and Base32 differ in the bits that a character holds and in the characters of a group.
struct Encoding {
    int bits;
    std::size_t group;
    std::string_view alphabet;
    Digits digits;
};

constexpr std::string_view BASE64_ALPHABET =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::string_view BASE32_ALPHABET = "abcdefghijklmnopqrstuvwxyz234567";
constexpr Encoding BASE64{6, 4, BASE64_ALPHABET, digitsOf(BASE64_ALPHABET)};
constexpr Encoding BASE32{5, 8, BASE32_ALPHABET, withUpperCase(digitsOf(BASE32_ALPHABET))};
constexpr Digits HEX = withUpperCase(digitsOf("0123456789abcdef"));

signed char digitOf(const Digits& digits, char c)
{
    return digits[static_cast<unsigned char>(c)];
}

std::string encode(const Encoding& encoding, const unsigned char* data, std::size_t size)
{
    const unsigned mask = (1u << encoding.bits) - 1;
    std::string text;
    text.reserve((size * 8 / encoding.bits / encoding.group + 1) * encoding.group);
    unsigned pending = 0;
    int bits = 0;
    for (std::size_t i = 0; i < size; ++i) {
        pending = (pending << 8 | data[i]) & 0xFFFF;
        for (bits += 8; bits >= encoding.bits;) {
            bits -= encoding.bits;
            text += encoding.alphabet[pending >> bits & mask];
        }
    }
    if (bits) text += encoding.alphabet[pending << (encoding.bits - bits) & mask];
    while (text.size() % encoding.group) text += '=';
    return text;
}

std::vector<unsigned char> decode(const Encoding& encoding, const char* text, bool* invalid)
{
    std::vector<unsigned char> data;
    data.reserve(std::strlen(text) * encoding.bits / 8);
    unsigned pending = 0;
    int bits = 0;
    std::size_t read = 0;
    for (int digit; (digit = digitOf(encoding.digits, text[read])) >= 0; ++read) {
        pending = (pending << encoding.bits | static_cast<unsigned>(digit)) & 0xFFFF;
        bits += encoding.bits;
        if (bits >= 8) {
            bits -= 8;
            data.push_back(static_cast<unsigned char>(pending >> bits));
        }
    }

    if (invalid) {
        *invalid = false;
        if (const std::size_t open = read % encoding.group) {
            // A whole character too many, or bits that no byte takes: nobody encodes like that.
            *invalid = bits >= encoding.bits || (pending & ((1u << bits) - 1)) != 0;
            const char* padding = text + read;
            for (std::size_t i = open; i < encoding.group && !*invalid; ++i)
                *invalid = *padding++ != '=';
            if (!*invalid) *invalid = digitOf(encoding.digits, *padding) >= 0;
        }
    }
    return data;
}
}  // namespace

bool IsSpace(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}

std::string SanitizeString(std::string_view text, int rule)
{
    std::string safe;
    for (const char c : text)
        if (SAFE_CHARACTERS[rule].find(c) != std::string_view::npos) safe += c;
    return safe;
}

signed char HexDigit(char c)
{
    return digitOf(HEX, c);
}

bool IsHex(std::string_view text)
{
    return !text.empty() && text.size() % 2 == 0 &&
           std::all_of(text.begin(), text.end(), [](char c) { return HexDigit(c) >= 0; });
}

std::vector<unsigned char> ParseHex(std::string_view text)
{
    std::vector<unsigned char> bytes;
    bytes.reserve(text.size() / 2);
    for (std::size_t i = 0;; i += 2) {
        while (i < text.size() && IsSpace(text[i])) ++i;
        if (text.size() - i < 2) break;
        const int high = HexDigit(text[i]), low = HexDigit(text[i + 1]);
        if (high < 0 || low < 0) break;
        bytes.push_back(static_cast<unsigned char>(high << 4 | low));
    }
    return bytes;
}

std::string EncodeBase64(const unsigned char* data, std::size_t size)
{
    return encode(BASE64, data, size);
}

std::string EncodeBase64(const std::string& data)
{
    return EncodeBase64(reinterpret_cast<const unsigned char*>(data.data()), data.size());
}

std::vector<unsigned char> DecodeBase64(const char* text, bool* invalid)
{
    return decode(BASE64, text, invalid);
}

std::string DecodeBase64(const std::string& text)
{
    const std::vector<unsigned char> data = DecodeBase64(text.c_str());
    return std::string(data.begin(), data.end());
}

std::string EncodeBase32(const unsigned char* data, std::size_t size)
{
    return encode(BASE32, data, size);
}

std::vector<unsigned char> DecodeBase32(const char* text, bool* invalid)
{
    return decode(BASE32, text, invalid);
}

std::string i64tostr(int64_t n)
{
    return tinyformat::format("%d", n);
}
std::string itostr(int n)
{
    return tinyformat::format("%d", n);
}
int64_t atoi64(const char* text)
{
    return std::strtoll(text, nullptr, 10);
}
int64_t atoi64(const std::string& text)
{
    return atoi64(text.c_str());
}
int atoi(const std::string& text)
{
    return std::atoi(text.c_str());
}

bool ParseInt32(const std::string& text, int32_t* result)
{
    if (text.empty() || IsSpace(text.front()) || IsSpace(text.back())) return false;
    if (text.find('\0') != std::string::npos) return false;
    char* end = nullptr;
    errno = 0;
    const long long number = std::strtoll(text.c_str(), &end, 10);
    if (result) *result = static_cast<int32_t>(number);
    return *end == '\0' && errno == 0 && number >= std::numeric_limits<int32_t>::min() &&
           number <= std::numeric_limits<int32_t>::max();
}

bool ParseFixedPoint(std::string_view text, int decimals, int64_t* result, bool* outOfRange)
{
    constexpr int64_t BOUND = 2000000000000000000;
    constexpr int64_t STEP_BOUND = BOUND / 10;  // what may still be multiplied by ten
    constexpr int64_t MOST_ZEROS = 18;

    std::size_t at = 0;
    const auto peek = [&] { return at < text.size() ? text[at] : '\0'; };
    const auto skip = [&](char c) { return peek() == c && (++at, true); };

    // Zeros wait until another digit follows, so that trailing ones cost no range.
    int64_t mantissa = 0, zeros = 0;
    const auto takeDigits = [&] {
        for (; IsDigit(peek()); ++at) {
            ++zeros;
            if (peek() == '0') continue;
            for (; zeros > 0; --zeros) {
                if (mantissa > STEP_BOUND) return false;
                mantissa *= 10;
            }
            mantissa += peek() - '0';
        }
        return true;
    };

    const bool negative = skip('-');
    if (!IsDigit(peek())) return false;
    if (skip('0')) {
        if (IsDigit(peek())) return false;
        zeros = 1;
    } else if (!takeDigits()) {
        return false;
    }

    int64_t fractionDigits = 0;
    if (skip('.')) {
        const std::size_t begin = at;
        if (!takeDigits() || at == begin) return false;
        fractionDigits = static_cast<int64_t>(at - begin);
    }

    int64_t exponent = 0;
    if (skip('e') || skip('E')) {
        const bool negativeExponent = skip('-');
        if (!negativeExponent) skip('+');
        if (!IsDigit(peek())) return false;
        for (; IsDigit(peek()); ++at) {
            if (exponent > STEP_BOUND) return false;
            exponent = exponent * 10 + (peek() - '0');
        }
        if (negativeExponent) exponent = -exponent;
    }
    if (at != text.size()) return false;

    int64_t power = exponent + decimals + zeros - fractionDigits;
    if (power < 0 || power > MOST_ZEROS) return false;
    for (; power > 0; --power) {
        if (mantissa > STEP_BOUND) return false;
        mantissa *= 10;
    }
    if (mantissa > BOUND) {
        if (outOfRange) *outOfRange = true;
        return false;
    }
    if (result) *result = negative ? -mantissa : mantissa;
    return true;
}

std::string FormatParagraph(std::string_view text, std::size_t width, std::size_t indent)
{
    std::string wrapped;
    std::size_t column = 0;
    for (std::size_t end = 0;;) {
        const std::size_t begin = text.find_first_not_of(' ', end);
        if (begin == std::string_view::npos) return wrapped;
        end = std::min(text.find(' ', begin), text.size());
        const std::string_view word = text.substr(begin, end - begin);
        if (column > 0 && column + word.size() > width) {
            wrapped += '\n';
            wrapped.append(indent, ' ');
            column = 0;
        } else if (column > 0) {
            wrapped += ' ';
        }
        wrapped += word;
        column += word.size() + 1;
    }
}
