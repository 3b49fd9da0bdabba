// Whole numbers as decimal digit strings, for asset amounts that leave 64 bits once they are
// scaled or summed. A digit string holds only '0' to '9', most significant first, without leading
// zeros; a zero result is the empty string unless said otherwise.
#pragma once

#include <cstdint>
#include <string>

// 1, 0 or -1 as a is greater than, equal to or less than b. The longer string is the greater one.
int32_t comparestring(std::string a, std::string b);

std::string plusstring(std::string a, std::string b);

// "0" for equal operands; a '-' stands in front of a negative difference.
std::string minusstring(std::string a, std::string b);

std::string mulstring(std::string a, std::string b);

// Puts a point before the last n digits; empty when that would leave no digit before it.
std::string numtofloatstring(std::string s, int32_t n);

// Compares the parts before the point, or with fIntegerPart false the parts after it.
int32_t compareFloatString(const std::string& a, const std::string& b, bool fIntegerPart);
