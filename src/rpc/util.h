// What the handlers of commands share: checks of parameters, amounts and hashes as JSON, and the
// examples of help texts. All failures are thrown as a JSONRPCError.
#pragma once

#include <univalue.h>

#include <concepts>
#include <cstdint>
#include <map>
#include <string>
#include <type_traits>
#include <vector>

#include "primitives/amount.h"

class uint256;

// Checks the parameters one by one as far as both lists reach.
void RPCTypeCheck(const UniValue& params, const std::vector<UniValue::VType>& types,
                  bool fAllowNull = false);
// Checks the members that the map names; others are ignored.
void RPCTypeCheckObj(const UniValue& object, const std::map<std::string, UniValue::VType>& types,
                     bool fAllowNull = false);

// Coin amounts have 8 decimals; asset amounts have the asset's own and a limit of their own.
inline constexpr uint8_t COIN_DECIMALS = 8;

// Exact decimal text both ways, never binary fractions. A string reads like the number in it.
CAmount AmountFromValue(const UniValue& value, uint8_t decimals = COIN_DECIMALS,
                        bool fAsset = false);
UniValue ValueFromAmount(CAmount amount, uint8_t decimals = COIN_DECIMALS);     // a number
UniValue StrValueFromAmount(CAmount amount, uint8_t decimals = COIN_DECIMALS);  // a string

// Hexadecimal text. V reads a value and names it in the error; O reads a member of an object.
uint256 ParseHashV(const UniValue& value, const std::string& name);
uint256 ParseHashO(const UniValue& object, const std::string& key);
std::vector<unsigned char> ParseHexV(const UniValue& value, const std::string& name);
std::vector<unsigned char> ParseHexO(const UniValue& object, const std::string& key);

// Appends a member in constant time and keeps earlier members with the same key, while
// UniValue::pushKV searches them all and replaces. JSON has no infinity: such a number becomes
// null.
void PushKey(UniValue& object, const std::string& key, const UniValue& value);
void PushKey(UniValue& object, const std::string& key, double value);

template <std::integral T>
void PushKey(UniValue& object, const std::string& key, T value)
{
    using Wide = std::conditional_t<std::is_same_v<T, bool>, bool,
                                    std::conditional_t<std::is_signed_v<T>, int64_t, uint64_t>>;
    PushKey(object, key, UniValue(static_cast<Wide>(value)));
}

// The example lines of help texts, for the console and as a call; `args` is the text of the
// arguments.
std::string HelpExampleCli(const std::string& method, const std::string& args);
std::string HelpExampleRpc(const std::string& method, const std::string& args);
