#include "rpc/client.h"

#include "rpc/server.h"

#include <stdexcept>

namespace
{
bool ReadValue(const std::string& text, UniValue& value)
{
    UniValue list;
    if (!list.read("[" + text + "]") || !list.isArray() || list.size() != 1) return false;
    value = list[0];
    return true;
}
}  // namespace

UniValue ParseNonRFCJSONValue(const std::string& text)
{
    UniValue value;
    if (!ReadValue(text, value)) throw std::runtime_error("Error parsing JSON:" + text);
    return value;
}

UniValue RPCConvertValues(const std::string& method, const std::vector<std::string>& words)
{
    const CRPCCommand* const command = tableRPC[method];
    const RPCWords kinds = command ? command->words : RPCWords{};
    UniValue params(UniValue::VARR);
    for (std::size_t i = 0; i < words.size(); ++i) {
        const auto isIn = [i](uint32_t positions) { return i < 32 && (positions >> i & 1) != 0; };
        UniValue value(words[i]);
        if (isIn(kinds.json)) {
            value = ParseNonRFCJSONValue(words[i]);
        } else if (isIn(kinds.either)) {
            ReadValue(words[i], value);
        }
        params.push_back(value);
    }
    return params;
}
