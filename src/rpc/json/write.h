// JSON as it leaves the program.
#pragma once

#include <string>

class UniValue;

// Texts from the chain are any bytes that a stranger chose, and callers refuse a whole reply that
// is not UTF-8. Each byte that is no part of a character becomes U+FFFD.
std::string WriteJSON(const UniValue& value);
