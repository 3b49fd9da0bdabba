// Amounts of base units as decimal coin texts, always with a dot and at least two decimals.
#pragma once

#include <cstdint>
#include <string>

std::string FormatMoney(int64_t amount);

// Accepts no sign and at most ten digits before and eight after the dot; blank text is 0. Writes
// the amount only on success.
bool ParseMoney(const std::string& text, int64_t& amount);
bool ParseMoney(const char* text, int64_t& amount);
