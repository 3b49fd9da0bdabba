// Text encodings of numbers and bytes, and the cleaning and wrapping of text.
//
// Nothing here throws for bad input: failure is a false result, an invalid flag, or output that
// ends where the input stopped making sense.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

enum SafeChars {
    SANITIZE_DEFAULT,     // letters, digits and " .,;-_/:?@()"
    SANITIZE_UA_COMMENT,  // letters, digits and " .,;-_?@"
};

// The text without the characters outside the chosen set. Everything that peers, alerts or RPC
// clients supply passes through here before it reaches the log or an outside command.
std::string SanitizeString(std::string_view text, int rule = SANITIZE_DEFAULT);

// As in the C locale, whatever the user's.
bool IsSpace(char c);
constexpr bool IsDigit(char c)
{
    return c >= '0' && c <= '9';
}

signed char HexDigit(char c);  // -1 when it is not one
bool IsHex(std::string_view text);
// Skips white space between bytes and stops at the first character that is no hex.
std::vector<unsigned char> ParseHex(std::string_view text);

template <typename Iterator>
std::string HexStr(Iterator begin, Iterator end)
{
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(static_cast<std::size_t>(end - begin) * 2);
    for (; begin != end; ++begin) {
        const auto byte = static_cast<unsigned char>(*begin);
        text.push_back(digits[byte >> 4]);
        text.push_back(digits[byte & 15]);
    }
    return text;
}

template <typename Bytes>
std::string HexStr(const Bytes& bytes)
{
    return HexStr(bytes.begin(), bytes.end());
}

// Decoding returns what it understood; `invalid` tells whether that was the whole, well-formed
// text.
std::string EncodeBase64(const unsigned char* data, std::size_t size);
std::string EncodeBase64(const std::string& data);
std::vector<unsigned char> DecodeBase64(const char* text, bool* invalid = nullptr);
std::string DecodeBase64(const std::string& text);
std::string EncodeBase32(const unsigned char* data, std::size_t size);  // lower case
std::vector<unsigned char> DecodeBase32(const char* text, bool* invalid = nullptr);

std::string i64tostr(int64_t n);
std::string itostr(int n);
// The leading number of the text, 0 when there is none, the nearest limit when it is too large.
int64_t atoi64(const char* text);
int64_t atoi64(const std::string& text);
int atoi(const std::string& text);

// Accepts nothing but a whole decimal number that fits. `result` may be written on failure.
bool ParseInt32(const std::string& text, int32_t* result);

// A JSON-style decimal number as an integer of `decimals` implied decimals, up to 2e18 either way.
// `outOfRange` is only ever set to true, and only when the finished result exceeds that bound.
bool ParseFixedPoint(std::string_view text, int decimals, int64_t* result,
                     bool* outOfRange = nullptr);

// Wraps words to the width; continuation lines begin with `indent` spaces that do not count.
std::string FormatParagraph(std::string_view text, std::size_t width = 79, std::size_t indent = 0);
