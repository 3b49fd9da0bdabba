#include "rpc/commands/wallet/dumpformat.h"

#include "keys/address.h"
#include "util/strencodings.h"
#include "util/time.h"

#include <algorithm>
#include <ctime>

static const char* const TIME_PATTERN = "%Y-%m-%dT%H:%M:%SZ";

std::string EncodeDumpTime(int64_t time)
{
    return DateTimeStrFormat(TIME_PATTERN, time);
}

int64_t DecodeDumpTime(const std::string& text)
{
    std::tm fields{};
    if (!strptime(text.c_str(), TIME_PATTERN, &fields)) return 0;
    return std::max<int64_t>(timegm(&fields), 0);
}

std::string EncodeDumpLabel(std::string_view label)
{
    std::string text;
    for (const char c : label) {
        const auto byte = static_cast<unsigned char>(c);
        const bool plain = byte > ' ' && byte < 0x80 && c != '%';
        text += plain ? std::string(1, c) : '%' + HexStr(&c, &c + 1);
    }
    return text;
}

std::string DecodeDumpString(std::string_view text)
{
    const auto value = [](unsigned char c) { return (c & 15) + 9 * (c >> 6); };
    std::string label;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '%' && i + 2 < text.size()) {
            label += static_cast<char>(value(text[i + 1]) << 4 | value(text[i + 2]));
            i += 2;
        } else {
            label += text[i];
        }
    }
    return label;
}

bool IsDumpComment(std::string_view line)
{
    return line.find_first_not_of(' ') == std::string_view::npos || line.starts_with('#');
}

std::optional<CImportedKey> ParseDumpLine(std::string_view line)
{
    static constexpr std::string_view LABEL = "label=";
    // Two blanks in a row have an empty field between them.
    const auto next = [&line] {
        const std::string_view field = line.substr(0, line.find(' '));
        line.remove_prefix(std::min(field.size() + 1, line.size()));
        return field;
    };
    CQuenarySecret secret;
    if (line.find(' ') == std::string_view::npos || !secret.SetString(next())) return std::nullopt;

    CImportedKey imported{secret.GetKey(), DecodeDumpTime(std::string(next())), ""};
    if (!imported.key.IsValid()) return std::nullopt;
    while (!line.empty()) {
        const std::string_view flag = next();
        if (flag.starts_with('#')) break;
        if (flag == "change=1" || flag == "reserve=1") imported.label.reset();
        if (flag == "reserve=1") imported.fUnused = true;
        if (flag.starts_with(LABEL)) imported.label = DecodeDumpString(flag.substr(LABEL.size()));
    }
    return imported;
}
