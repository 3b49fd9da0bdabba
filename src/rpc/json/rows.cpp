/*
 * Builds the text of one array or object while its rows come in.
 */
#include "rpc/json/rows.h"

#include <utility>

#include "rpc/json/write.h"

JSONRows::JSONRows(UniValue::VType type) : text(type == UniValue::VARR ? "[" : "{") {}

void JSONRows::Add(const UniValue& row)
{
    // A lone opening bracket means that there is no row yet.
    if (text.size() > 1) text += ',';
    AppendJSON(row, text);
}

void JSONRows::Add(const std::string& key, const UniValue& row)
{
    // The other Add writes the comma and the quoted key.
    Add(key);
    text += ':';
    AppendJSON(row, text);
}

UniValue JSONRows::Finish()
{
    text += text[0] == '[' ? ']' : '}';
    // The library keeps numbers as text.
    return {UniValue::VNUM, std::exchange(text, {})};
}
