#include "rpc/json/write.h"

#include <univalue.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "rpc/protocol.h"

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

void AppendValid(const std::string& written, LongText& text)
{
    if (std::all_of(written.begin(), written.end(), IsAscii)) return text.Append(written);
    for (std::string_view rest = written; !rest.empty();) {
        const size_t size = CharacterSize(rest);
        text.Append(size != 0 ? rest.substr(0, size) : "\xef\xbf\xbd");
        rest.remove_prefix(std::max<size_t>(size, 1));
    }
}

// In place of the digits of a number, before the place among the embedded texts.
constexpr char EMBEDDED = '@';

// Takes a text in parts, wherever it was cut.
class Indenter
{
public:
    std::string Indent(std::string_view json)
    {
        std::string text;
        text.reserve(2 * json.size());
        for (const char c : json) {
            if (quoted) {
                quoted = escaped || c != '"';
                escaped = !escaped && c == '\\';
                text += c;
            } else if (c == ']' || c == '}') {
                --depth;
                if (!std::exchange(opened, false)) text += '\n';
                BeginLine(text);
                text += c;
            } else {
                if (std::exchange(opened, false)) BeginLine(text);
                text += c;
                opened = c == '[' || c == '{';
                quoted = c == '"';
                if (c == ':') text += ' ';
                if (opened || c == ',') text += '\n';
                if (opened) ++depth;
                if (c == ',') BeginLine(text);
            }
        }
        return text;
    }

private:
    void BeginLine(std::string& text) const { text.append(2 * depth, ' '); }

    size_t depth = 0;
    bool opened = false;  // the last list, just now
    bool quoted = false;
    bool escaped = false;
};

thread_local TextAnswers* textAnswers = nullptr;
}  // namespace

TextAnswers::TextAnswers() : outer(std::exchange(textAnswers, this)) {}

TextAnswers::~TextAnswers()
{
    textAnswers = outer;
}

bool TextAnswers::AreWanted()
{
    return textAnswers;
}

UniValue TextAnswers::Embed(LongText json)
{
    // Most are short, and there may be very many.
    constexpr size_t SHORT = 4096;
    if (json.size() < SHORT) return {UniValue::VNUM, json.ToString()};
    std::vector<LongText>& embedded = textAnswers->embedded;
    embedded.push_back(std::move(json));
    return {UniValue::VNUM, EMBEDDED + std::to_string(embedded.size() - 1)};
}

// The library would write each level into a text of its own.
void AppendJSON(const UniValue& value, LongText& text)
{
    const bool isObject = value.isObject();
    if (value.isNum()) {
        const std::string& number = value.getValStr();
        if (number[0] != EMBEDDED) return text.Append(number);
        text.Join(std::exchange(textAnswers->embedded[std::stoul(number.substr(1))], {}));
    } else if (isObject || value.isArray()) {
        text.Append(isObject ? "{" : "[");
        for (size_t i = 0; i < value.size(); ++i) {
            if (i > 0) text.Append(",");
            if (isObject) {
                AppendJSON(value.getKeys()[i], text);
                text.Append(":");
            }
            AppendJSON(value.getValues()[i], text);
        }
        text.Append(isObject ? "}" : "]");
    } else {
        AppendValid(value.write(), text);
    }
}

LongText WriteJSON(const UniValue& value)
{
    LongText text;
    AppendJSON(value, text);
    return text;
}

LongText IndentJSON(LongText json)
{
    Indenter indenter;
    // What it was made of goes bit by bit.
    for (LongText::Piece& piece : json.TakePieces()) {
        json.Append(indenter.Indent({piece.bytes.get(), piece.size}));
        piece = {};
    }
    return json;
}

void ThrowIfTooMuch(const LongText& text)
{
    if (text.IsTooMuch()) {
        throw JSONRPCError(RPC_OUT_OF_MEMORY, "Too many long answers are being sent, try later");
    }
}
