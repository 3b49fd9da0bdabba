// The data of a governance object: the hexadecimal text of a JSON document [["name",
// {attributes}]].
#pragma once

#include <cstddef>
#include <string>

class UniValue;

// In characters of the hexadecimal text. No node reads an object with more.
inline constexpr size_t MAX_GOVERNANCE_DATA_SIZE = 16384;

// The bytes as far as the text is hexadecimal.
std::string DecodeGovernanceData(const std::string& strDataHex);
// Neither the text nor what it stands for has a byte above 127. Earlier versions punish whoever
// passes on other data, again and again once there are votes on it.
bool IsAsciiGovernanceData(const std::string& strDataHex);
// Throws a standard exception unless the whole document is well-formed and has that shape.
UniValue ParseGovernanceAttributes(const std::string& strDataHex);
