#include "rpc/json/rows.h"

#include <utility>

#include "rpc/json/write.h"
#include "rpc/util.h"

JSONRows::JSONRows(UniValue::VType type)
    : asText(TextAnswers::AreWanted()), values(type), next(values.isArray() ? '[' : '{')
{
}

void JSONRows::Add(const UniValue& row)
{
    if (!asText) {
        values.push_back(row);
        return;
    }
    text += std::exchange(next, ',');
    AppendJSON(row, text);
}

void JSONRows::Add(const std::string& key, const UniValue& row)
{
    if (!asText) return PushKey(values, key, row);
    text += std::exchange(next, ',');
    AppendJSON(key, text);
    text += ':';
    AppendJSON(row, text);
}

UniValue JSONRows::Finish()
{
    if (text.empty()) return values;
    text += values.isArray() ? ']' : '}';
    // The library keeps numbers as text.
    return {UniValue::VNUM, std::exchange(text, {})};
}
