#include "governance/data.h"

#include "util/strencodings.h"

#include <univalue.h>

#include <algorithm>

std::string DecodeGovernanceData(const std::string& strDataHex)
{
    const std::vector<unsigned char> bytes = ParseHex(strDataHex);
    return {bytes.begin(), bytes.end()};
}

bool IsAsciiGovernanceData(const std::string& strDataHex)
{
    const auto isAscii = [](unsigned char byte) { return byte <= 127; };
    return std::ranges::all_of(strDataHex, isAscii) &&
           std::ranges::all_of(ParseHex(strDataHex), isAscii);
}

UniValue ParseGovernanceAttributes(const std::string& strDataHex)
{
    UniValue document;
    if (!document.read(DecodeGovernanceData(strDataHex))) document.setNull();
    return document.getValues().at(0).getValues().at(1);
}
