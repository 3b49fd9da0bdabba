#include "rpc/json/read.h"

#include <univalue.h>

#include <algorithm>
#include <cstddef>

#include "rpc/protocol.h"

namespace
{
// In an array of calls, and in each call.
constexpr size_t MAX_VALUES = 1 << 20;

UniValue ParseError()
{
    return JSONRPCError(RPC_PARSE_ERROR, "Parse error");
}

void Count(size_t& values)
{
    if (++values > MAX_VALUES) {
        throw JSONRPCError(RPC_INVALID_REQUEST, "Too many values in one request");
    }
}

std::string_view Trim(std::string_view text)
{
    const auto from = std::find_if_not(text.begin(), text.end(), json_isspace);
    const auto to = std::find_if_not(text.rbegin(), std::make_reverse_iterator(from), json_isspace);
    return {from, to.base()};
}

// What stands before the next comma or bracket that is no part of it. If the text begins with a
// value, it is this one.
std::string_view FirstValue(std::string_view text)
{
    size_t values = 0;
    size_t depth = 0;
    bool quoted = false;
    for (size_t at = 0; at < text.size(); ++at) {
        const char c = text[at];
        if (c == '"') {
            quoted = !quoted;
        } else if (quoted) {
            if (c == '\\') ++at;
        } else if (c == '[' || c == '{') {
            Count(values);
            ++depth;
        } else if (c == ',' || c == ']' || c == '}') {
            if (depth == 0) return text.substr(0, at);
            if (c == ',') {
                Count(values);
            } else {
                --depth;
            }
        }
    }
    return text;
}

UniValue ReadValue(std::string_view text)
{
    UniValue value;
    // The library takes a minus at the end of the text for a number.
    if (text.ends_with('-') || !value.read(text.data(), text.size())) throw ParseError();
    return value;
}
}  // namespace

UniValue ReadJSON(std::string_view text)
{
    if (FirstValue(text).size() != text.size()) throw ParseError();
    return ReadValue(text);
}

void ForEachElement(std::string_view array, const std::function<void(const UniValue&)>& visit)
{
    std::string_view rest = Trim(array);
    if (rest.size() < 2 || rest.front() != '[' || rest.back() != ']') throw ParseError();
    rest = Trim(rest.substr(1, rest.size() - 2));
    if (rest.empty()) return;
    for (size_t values = 0;;) {
        Count(values);
        const std::string_view element = FirstValue(rest);
        visit(ReadValue(element));
        rest.remove_prefix(element.size());
        if (rest.empty()) return;
        if (rest.front() != ',') throw ParseError();
        rest.remove_prefix(1);
    }
}

bool IsArray(std::string_view text)
{
    return Trim(text).starts_with('[');
}
