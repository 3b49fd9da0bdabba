#include "qt/console/commandline.h"

#include <string_view>
#include <utility>

namespace
{
// A name stands before those with which it begins.
constexpr std::string_view COMMANDS_WITH_SECRETS[] = {
    "walletpassphrasechange", "walletpassphrase",      "encryptwallet",
    "importprivkey",          "keepass setpassphrase", "signrawtransaction"};
// The name, the transaction and the outputs that it spends; the keys follow.
constexpr size_t SIGNING_WORDS_WITHOUT_KEYS = 3;

bool IsBlank(char byte)
{
    return byte == ' ' || byte == '\t' || byte == '\n';
}

// In lower case, without quoting, and with single spaces between the words.
std::string Simplified(const std::string& line)
{
    std::string text;
    bool gap = false;
    for (const char byte : line) {
        if (byte == '"' || byte == '\'' || byte == '\\') continue;
        if (IsBlank(byte)) {
            gap = !text.empty();
            continue;
        }
        if (std::exchange(gap, false)) text += ' ';
        text += byte >= 'A' && byte <= 'Z' ? static_cast<char>(byte - 'A' + 'a') : byte;
    }
    return text;
}

bool SignsWithoutKeys(const std::string& line)
{
    std::vector<std::string> words;
    return parseCommandLine(words, line) && Simplified(words[0]) == "signrawtransaction" &&
           words.size() <= SIGNING_WORDS_WITHOUT_KEYS;
}
}  // namespace

bool parseCommandLine(std::vector<std::string>& words, const std::string& line)
{
    std::string word;
    bool inWord = false;
    bool escaped = false;
    char quote = 0;
    for (const char byte : line) {
        if (std::exchange(escaped, false)) {
            if (quote && byte != '"' && byte != '\\') word += '\\';
            word += byte;
        } else if (byte == '\\' && quote != '\'') {
            escaped = true;
        } else if (quote && byte == quote) {
            quote = 0;
        } else if (!quote && (byte == '"' || byte == '\'')) {
            quote = byte;
        } else if (!quote && IsBlank(byte)) {
            if (std::exchange(inWord, false)) words.push_back(std::exchange(word, {}));
            continue;
        } else {
            word += byte;
        }
        inWord = true;
    }
    if (quote || escaped) return false;
    if (inWord) words.push_back(word);
    return true;
}

std::optional<std::string> ConcealedCommand(const std::string& line)
{
    const std::string text = Simplified(line);
    for (const std::string_view name : COMMANDS_WITH_SECRETS) {
        if (!text.starts_with(name)) continue;
        if (text == name || SignsWithoutKeys(line)) break;
        // After a space, the mark would be taken for the passphrase when the line is recalled.
        return std::string(name) + "(\xE2\x80\xA6)";
    }
    return std::nullopt;
}
