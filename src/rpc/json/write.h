// JSON as it leaves the program.
#pragma once

#include <string>
#include <string_view>

class UniValue;

// Texts from the chain are any bytes that a stranger chose, and callers refuse a whole reply that
// is not UTF-8. Each byte that is no part of a character becomes U+FFFD.
void AppendJSON(const UniValue& value, std::string& text);
std::string WriteJSON(const UniValue& value);
// The same for people: each value on a line of its own.
std::string IndentJSON(std::string_view json);
