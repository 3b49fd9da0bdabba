#include "payload/names.h"

#include "payload/limits.h"

#include <algorithm>
#include <string_view>

const std::string g_strKovaAssetId =
    "cfe2450bf016e2ad8130e4996960a32e0686c1704b62a6ad02e49ee805a9b288";
const std::string g_strKovaPayId =
    "a4bea6705cd38d535e873da1c9ad897048b6bbc8e286ca9b28bd18bb22eedcc9";

namespace
{
// Both lists are written in lower case, which is how names are compared.
constexpr std::string_view RESERVED_WORDS[] = {
    // Our own names and products.
    "quenary", "quenarycore", "quenarycoin", "quenarywallet", "quenarypay", "kova-qt", "kovad",
    "kovacoin", "kovawallet", "kovapay", "testkova", "mixwell", "quicklock", "jpos", "科瓦",
    "科瓦币", "科瓦幣", "科瓦钱包", "科瓦錢包",
    // The ticker and the display units.
    "kova", "mkova", "μkova", "vunds", "tkova", "mtkova", "μtkova", "tvunds",
    // Other coins.
    "ethereum", "ripple", "cardano", "solana", "eth", "xrp", "ada", "sol", "trx", "dot",
    // Currencies.
    "人民币", "人民幣", "港币", "港幣", "港元", "澳门币", "澳門幣", "澳门元", "澳門元", "新台币",
    "新台幣", "新臺幣", "cny", "rmb", "hkd", "mop", "twd"};

constexpr std::string_view RESERVED_FRAGMENTS[] = {"昆纳瑞", "昆納瑞", "闪锁", "閃鎖",
                                                   "闪鎖",   "閃锁",   "混维", "混維"};

bool IsLetter(unsigned char c)
{
    // The bytes of the characters from U+0080 to U+9FFF.
    constexpr unsigned char FIRST = 0x80;
    constexpr unsigned char LAST = 0xE9;
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= FIRST && c <= LAST);
}

bool IsName(const std::string& name, size_t longest, bool mayHaveSpaces)
{
    return name.size() >= 2 && name.size() <= longest && IsLetter(name[0]) &&
           std::all_of(name.begin() + 1, name.end(), [=](char c) {
               return IsLetter(c) || (c >= '0' && c <= '9') || (mayHaveSpaces && c == ' ');
           });
}
}  // namespace

std::string TrimString(const std::string& text)
{
    const size_t first = text.find_first_not_of(' ');
    if (first == std::string::npos) return "";
    return text.substr(first, text.find_last_not_of(' ') - first + 1);
}

std::string ToLower(const std::string& text)
{
    std::string lowered = text;
    for (char& c : lowered) {
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    }
    return lowered;
}

bool IsKeyWord(const std::string& name)
{
    const std::string lowered = ToLower(name);
    return std::any_of(std::begin(RESERVED_WORDS), std::end(RESERVED_WORDS),
                       [&](std::string_view word) { return lowered == word; }) ||
           std::any_of(
               std::begin(RESERVED_FRAGMENTS), std::end(RESERVED_FRAGMENTS),
               [&](std::string_view part) { return lowered.find(part) != std::string::npos; });
}

bool IsAppName(const std::string& name)
{
    return IsName(name, MAX_APP_NAME_BYTES, true);
}

bool IsAssetName(const std::string& name)
{
    return IsName(name, MAX_ASSET_NAME_BYTES, false);
}

bool IsAssetUnit(const std::string& unit)
{
    return !unit.empty() && unit.size() <= MAX_ASSET_UNIT_BYTES &&
           std::all_of(unit.begin(), unit.end(), IsLetter);
}

bool IsContainSpace(const std::string& text)
{
    return text.find_first_of(" \t") != std::string::npos;
}

bool IsValidUrl(const std::string& text)
{
    for (const std::string_view prefix : {"http://", "https://"}) {
        if (text.starts_with(prefix)) return text.size() > prefix.size();
    }
    return false;
}
