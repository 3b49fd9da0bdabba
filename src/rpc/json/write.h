// JSON as it leaves the program.
#pragma once

#include <cstddef>
#include <string>

class UniValue;

// Texts from the chain are any bytes that a stranger chose, and callers refuse a whole reply that
// is not UTF-8. Each byte that is no part of a character becomes U+FFFD.
void AppendJSON(const UniValue& value, std::string& text);
std::string WriteJSON(const UniValue& value);

// How long its text is at most, unless much has to be escaped. Room for all of a long text at once
// saves the memory that growing would take.
std::size_t EstimateJSON(const UniValue& value);
