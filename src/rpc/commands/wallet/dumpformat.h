// The text file that holds a wallet's keys: one line for each, and comments for people.
//
//     SECRET TIME label=TEXT # addr=ADDRESS hdkeypath=PATH
//
// In place of the label a key may have "reserve=1" or "change=1".
#pragma once

#include "wallet/types.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The beginning of the first line and the last line. Without the latter a part is missing.
inline constexpr std::string_view DUMP_START = "# Wallet dump created by ";
inline constexpr std::string_view DUMP_END = "# End of dump";

// Seconds, written as 2018-05-01T09:30:00Z. Text that is no time reads as 0.
std::string EncodeDumpTime(int64_t time);
int64_t DecodeDumpTime(const std::string& text);

// Labels without blanks, control characters and bytes beyond ASCII.
std::string EncodeDumpLabel(std::string_view label);
std::string DecodeDumpString(std::string_view text);

bool IsDumpComment(std::string_view line);
// The key of a line; nothing when there is none, or none that can be read.
std::optional<CImportedKey> ParseDumpLine(std::string_view line);
