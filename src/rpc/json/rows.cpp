#include "rpc/json/rows.h"

#include <utility>

#include "rpc/json/write.h"
#include "rpc/util.h"

JSONRows::JSONRows(UniValue::VType type)
    : asText(TextAnswers::AreWanted()), values(type), next(values.isArray() ? "[" : "{")
{
}

void JSONRows::Begin()
{
    ThrowIfTooMuch(text);
    text.Append(std::exchange(next, ","));
}

void JSONRows::Add(const UniValue& row)
{
    if (!asText) {
        values.push_back(row);
        return;
    }
    Begin();
    AppendJSON(row, text);
}

void JSONRows::Add(const std::string& key, const UniValue& row)
{
    if (!asText) return PushKey(values, key, row);
    Begin();
    AppendJSON(key, text);
    text.Append(":");
    AppendJSON(row, text);
}

UniValue JSONRows::Finish()
{
    if (text.size() == 0) return values;
    text.Append(values.isArray() ? "]" : "}");
    return TextAnswers::Embed(std::move(text));
}
