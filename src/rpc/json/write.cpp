#include "rpc/json/write.h"

#include <univalue.h>

#include <algorithm>
#include <string_view>

namespace
{
bool IsAscii(char c)
{
    return static_cast<unsigned char>(c) < 0x80;
}

// The bytes of the character that the text begins with; 0 when it begins with none.
size_t CharacterSize(std::string_view text)
{
    if (IsAscii(text[0])) return 1;
    const unsigned char first = text[0];
    const size_t size = first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : 2;
    if (first < 0xc2 || first > 0xf4 || text.size() < size) return 0;
    // The second byte rules out overlong forms, surrogates and what lies beyond U+10FFFF.
    unsigned char least = first == 0xe0 ? 0xa0 : first == 0xf0 ? 0x90 : 0x80;
    unsigned char most = first == 0xed ? 0x9f : first == 0xf4 ? 0x8f : 0xbf;
    for (const unsigned char next : text.substr(1, size - 1)) {
        if (next < least || next > most) return 0;
        least = 0x80;
        most = 0xbf;
    }
    return size;
}

void AppendValid(const std::string& written, std::string& text)
{
    if (std::all_of(written.begin(), written.end(), IsAscii)) {
        text += written;
        return;
    }
    for (std::string_view rest = written; !rest.empty();) {
        const size_t size = CharacterSize(rest);
        text += size != 0 ? rest.substr(0, size) : "\xef\xbf\xbd";
        rest.remove_prefix(std::max<size_t>(size, 1));
    }
}
}  // namespace

// The library would write each level into a text of its own.
void AppendJSON(const UniValue& value, std::string& text)
{
    const bool isObject = value.isObject();
    if (value.isNum()) {
        text += value.getValStr();
    } else if (isObject || value.isArray()) {
        text += isObject ? '{' : '[';
        for (size_t i = 0; i < value.size(); ++i) {
            if (i > 0) text += ',';
            if (isObject) {
                AppendJSON(value.getKeys()[i], text);
                text += ':';
            }
            AppendJSON(value.getValues()[i], text);
        }
        text += isObject ? '}' : ']';
    } else {
        AppendValid(value.write(), text);
    }
}

size_t EstimateJSON(const UniValue& value)
{
    constexpr size_t MARKS = 4;  // quotes, colon or brackets, comma
    size_t bytes = value.getValStr().size() + MARKS;
    if (value.isObject()) {
        for (const std::string& key : value.getKeys()) bytes += key.size() + MARKS;
    }
    if (value.isObject() || value.isArray()) {
        for (const UniValue& element : value.getValues()) bytes += EstimateJSON(element);
    }
    return bytes;
}

std::string WriteJSON(const UniValue& value)
{
    std::string text;
    text.reserve(EstimateJSON(value));  // growing would take the memory of a second copy
    AppendJSON(value, text);
    return text;
}
