#include "rpc/util.h"

#include <algorithm>
#include <cmath>

#include "rpc/protocol.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"
#include "util/uint256.h"

namespace
{
std::string AmountText(CAmount amount, uint8_t decimals)
{
    // 64 bits hold 10 to the 19th.
    const int places = std::min<int>(decimals, 19);
    uint64_t unit = 1;
    for (int i = 0; i < places; ++i) unit *= 10;
    const uint64_t size = amount < 0 ? -static_cast<uint64_t>(amount) : amount;
    return tinyformat::format("%s%d.%0*d", amount < 0 ? "-" : "", size / unit, places ? places : 8,
                              size % unit);
}

const std::string& HexText(const UniValue& value, const std::string& name)
{
    static const std::string none;
    const std::string& text = value.isStr() ? value.getValStr() : none;
    if (!IsHex(text)) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           name + " must be hexadecimal string (not '" + text + "')");
    }
    return text;
}
}  // namespace

void RPCTypeCheck(const UniValue& params, const std::vector<UniValue::VType>& types,
                  bool fAllowNull)
{
    for (std::size_t i = 0; i < types.size() && i < params.size(); ++i) {
        const UniValue& value = params[i];
        if (value.type() == types[i] || (fAllowNull && value.isNull())) continue;
        throw JSONRPCError(RPC_TYPE_ERROR,
                           tinyformat::format("Expected type %s, got %s", uvTypeName(types[i]),
                                              uvTypeName(value.type())));
    }
}

void RPCTypeCheckObj(const UniValue& object, const std::map<std::string, UniValue::VType>& types,
                     bool fAllowNull)
{
    for (const auto& [key, type] : types) {
        const UniValue& value = find_value(object, key);
        if (value.isNull()) {
            if (fAllowNull) continue;
            throw JSONRPCError(RPC_TYPE_ERROR, "Missing " + key);
        }
        if (value.type() == type) continue;
        throw JSONRPCError(RPC_TYPE_ERROR,
                           tinyformat::format("Expected type %s for %s, got %s", uvTypeName(type),
                                              key, uvTypeName(value.type())));
    }
}

CAmount AmountFromValue(const UniValue& value, uint8_t decimals, bool fAsset)
{
    if (!value.isNum() && !value.isStr()) {
        throw JSONRPCError(RPC_TYPE_ERROR, "Amount is not a number or string");
    }
    CAmount amount;
    if (!ParseFixedPoint(value.getValStr(), decimals, &amount)) {
        throw JSONRPCError(RPC_TYPE_ERROR, "Invalid amount");
    }
    if (amount < 0 || amount > (fAsset ? MAX_ASSETS : MAX_MONEY)) {
        throw JSONRPCError(RPC_TYPE_ERROR,
                           fAsset ? "Asset amount out of range" : "Kova amount out of range");
    }
    return amount;
}

UniValue ValueFromAmount(CAmount amount, uint8_t decimals)
{
    return UniValue(UniValue::VNUM, AmountText(amount, decimals));
}

UniValue StrValueFromAmount(CAmount amount, uint8_t decimals)
{
    return UniValue(UniValue::VSTR, AmountText(amount, decimals));
}

uint256 ParseHashV(const UniValue& value, const std::string& name)
{
    return uint256S(HexText(value, name));
}

uint256 ParseHashO(const UniValue& object, const std::string& key)
{
    return ParseHashV(find_value(object, key), key);
}

std::vector<unsigned char> ParseHexV(const UniValue& value, const std::string& name)
{
    return ParseHex(HexText(value, name));
}

std::vector<unsigned char> ParseHexO(const UniValue& object, const std::string& key)
{
    return ParseHexV(find_value(object, key), key);
}

void PushKey(UniValue& object, const std::string& key, const UniValue& value)
{
    object.__pushKV(key, value);
}

void PushKey(UniValue& object, const std::string& key, double value)
{
    PushKey(object, key, std::isfinite(value) ? UniValue(value) : NullUniValue);
}

std::string HelpExampleCli(const std::string& method, const std::string& args)
{
    return "> " + method + " " + args + "\n";
}

std::string HelpExampleRpc(const std::string& method, const std::string& args)
{
    return "> curl --user myusername --data-binary '{\"jsonrpc\": \"1.0\", \"id\":\"curltest\", "
           "\"method\": \"" +
           method + "\", \"params\": [" + args +
           "] }' -H 'content-type: text/plain;' http://127.0.0.1:5554/\n";
}
