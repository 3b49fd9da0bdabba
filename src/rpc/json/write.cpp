/*
 * Writes JSON values as compact text and lays finished text out for people. AppendJSON walks
 * arrays and objects itself and appends to one string; strings and other plain values are written
 * by the library and then pass through AppendValid, which replaces what is not UTF-8. IndentJSON
 * sees only characters and relies on well-formed JSON.
 */
#include "rpc/json/write.h"

#include <univalue.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

namespace
{
bool IsAscii(char c)
{
    return static_cast<unsigned char>(c) < 0x80;
}

// The bytes of the character that the text begins with; 0 when it begins with none.
size_t CharacterSize(std::string_view text)
{
    // The text must not be empty.
    if (IsAscii(text[0])) return 1;
    const unsigned char first = text[0];
    const size_t size = first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : 2;
    // Bytes 0x80 to 0xc1 can't begin a character, nor can those above 0xf4.
    if (first < 0xc2 || first > 0xf4 || text.size() < size) return 0;
    // The second byte rules out overlong forms, surrogates and what lies beyond U+10FFFF.
    unsigned char least = first == 0xe0 ? 0xa0 : first == 0xf0 ? 0x90 : 0x80;
    unsigned char most = first == 0xed ? 0x9f : first == 0xf4 ? 0x8f : 0xbf;
    for (const unsigned char next : text.substr(1, size - 1)) {
        if (next < least || next > most) return 0;
        // The narrower range holds for the second byte alone.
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
        // A broken character gives one U+FFFD for each of its bytes: e2 82 before a quote becomes
        // two. The quote survives, since no ASCII byte counts as a continuation.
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
        // Copied unchecked, which lets a finished list from JSONRows through whole. Its rows were
        // made valid when they were added.
        text += value.getValStr();
    } else if (isObject || value.isArray()) {
        text += isObject ? '{' : '[';
        for (size_t i = 0; i < value.size(); ++i) {
            if (i > 0) text += ',';
            if (isObject) {
                // Keys take the same way as strings, so they are escaped and made valid too.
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

std::string WriteJSON(const UniValue& value)
{
    std::string text;
    AppendJSON(value, text);
    return text;
}

std::string IndentJSON(std::string_view json)
{
    std::string text;
    text.reserve(2 * json.size());
    size_t depth = 0;
    bool opened = false;  // the last list, just now
    bool quoted = false;
    bool escaped = false;
    const auto beginLine = [&] { text.append(2 * depth, ' '); };
    for (const char c : json) {
        if (quoted) {
            quoted = escaped || c != '"';
            // A second backslash cancels the first, so the quote after two of them ends the
            // string.
            escaped = !escaped && c == '\\';
            text += c;
        } else if (c == ']' || c == '}') {
            --depth;
            // An empty list already has its line break from the opening bracket.
            if (!std::exchange(opened, false)) text += '\n';
            beginLine();
            text += c;
        } else {
            // Indenting waits for this character, because a closing bracket would stand one level
            // further out.
            if (std::exchange(opened, false)) beginLine();
            text += c;
            opened = c == '[' || c == '{';
            quoted = c == '"';
            if (c == ':') text += ' ';
            if (opened || c == ',') text += '\n';
            if (opened) ++depth;
            if (c == ',') beginLine();
        }
    }
    return text;
}
