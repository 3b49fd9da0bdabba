#include "rpc/json/rows.h"

#include "rpc/json/write.h"
#include "rpc/util.h"

static thread_local int textAnswers = 0;

TextAnswers::TextAnswers()
{
    ++textAnswers;
}

TextAnswers::~TextAnswers()
{
    --textAnswers;
}

JSONRows::JSONRows(UniValue::VType type, std::size_t expected)
    : asText(textAnswers > 0), expected(expected), values(type)
{
}

void JSONRows::Begin()
{
    // The first rows tell how long the others will be.
    constexpr std::size_t SAMPLE = 100;
    if (++count == SAMPLE && expected > SAMPLE) text.reserve(text.size() / 90 * expected);
    text += text.empty() ? (values.isArray() ? '[' : '{') : ',';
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
    text += ':';
    AppendJSON(row, text);
}

UniValue JSONRows::Finish()
{
    if (text.empty()) return values;
    text += values.isArray() ? ']' : '}';
    // Numbers are kept as text and written as they stand.
    UniValue written(UniValue::VNUM);
    const_cast<std::string&>(written.getValStr()).swap(text);  // a copy would take as much again
    return written;
}
