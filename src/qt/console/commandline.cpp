#include "qt/console/commandline.h"

#include "rpc/server.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace
{
// A name stands before those with which it begins.
constexpr std::string_view COMMANDS_WITH_SECRETS[] = {
    "walletpassphrasechange", "walletpassphrase", "encryptwallet",     "importprivkey",
    "keepass setpassphrase",  "keepass",          "signrawtransaction"};
// The name, the transaction and the outputs that it spends; the keys follow.
constexpr size_t SIGNING_WORDS_WITHOUT_KEYS = 3;
// The name and what KeePass is to do; a passphrase follows, also when that is mistyped.
constexpr size_t KEEPASS_WORDS_WITHOUT_SECRET = 2;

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

struct Word {
    std::string text;
    std::string_view typed;  // with quotes and backslashes
};

bool Split(std::vector<Word>& words, const std::string& line)
{
    std::string word;
    size_t start = 0;
    bool inWord = false;
    bool escaped = false;
    char quote = 0;
    const auto endWord = [&](size_t end) {
        if (!std::exchange(inWord, false)) return;
        words.push_back(
            {std::exchange(word, {}), std::string_view(line).substr(start, end - start)});
    };
    for (size_t at = 0; at < line.size(); ++at) {
        const char byte = line[at];
        if (!inWord) start = at;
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
            endWord(at);
            continue;
        } else {
            word += byte;
        }
        inWord = true;
    }
    if (quote || escaped) return false;
    endWord(line.size());
    return true;
}

bool HasNoSecretYet(const std::string& line)
{
    std::vector<std::string> words;
    if (!parseCommandLine(words, line)) return false;
    const std::string name = Simplified(words[0]);
    return (name == "signrawtransaction" && words.size() <= SIGNING_WORDS_WITHOUT_KEYS) ||
           (name == "keepass" && words.size() <= KEEPASS_WORDS_WITHOUT_SECRET);
}

// Also of a line that is wrongly quoted, or written like a call.
std::string FirstWord(const std::string& line)
{
    const size_t start = std::min(line.find_first_not_of(" \t\n\"'\\"), line.size());
    return line.substr(start, line.find_first_of(" \t\n\"'\\(=,:", start) - start);
}

bool IsCommand(const std::string& line)
{
    std::vector<std::string> words;
    if (!parseCommandLine(words, line)) return tableRPC[FirstWord(line)];
    return words.empty() || words[0].empty() || tableRPC[words[0]];
}
}  // namespace

bool parseCommandLine(std::vector<std::string>& words, const std::string& line)
{
    std::vector<Word> read;
    const bool complete = Split(read, line);
    for (Word& word : read) words.push_back(std::move(word.text));
    return complete;
}

bool AltersNewPassphrase(const std::string& line)
{
    std::vector<Word> words;
    if (!Split(words, line) || words.empty()) return false;
    const std::string& command = words.front().text;
    const size_t place = command == "encryptwallet"            ? 1
                         : command == "walletpassphrasechange" ? 2
                                                               : 0;
    if (place == 0 || words.size() <= place) return false;

    const Word& passphrase = words[place];
    std::string_view typed = passphrase.typed;
    const bool quoted = typed.size() > 1 && (typed.front() == '"' || typed.front() == '\'') &&
                        typed.front() == typed.back();
    if (quoted) typed = typed.substr(1, typed.size() - 2);
    return passphrase.text != typed;
}

std::optional<std::string> ConcealedCommand(const std::string& line)
{
    const std::string text = Simplified(line);
    for (const std::string_view name : COMMANDS_WITH_SECRETS) {
        if (!text.starts_with(name)) continue;
        if (text == name || HasNoSecretYet(line)) break;
        // After a space, the mark would be taken for the passphrase when the line is recalled.
        return std::string(name) + "(\xE2\x80\xA6)";
    }
    // Perhaps the name of one of them, with a letter missing.
    return IsCommand(line) ? std::nullopt : std::optional(FirstWord(line));
}

bool RevealsSecrets(const std::vector<std::string>& words)
{
    const std::string& command = words.front();
    const std::string what = words.size() > 1 ? words[1] : "";
    return command == "dumphdinfo" || command == "dumpprivkey" ||
           (command == "masternode" && what == "genkey") ||
           (command == "keepass" && (what == "genkey" || what == "init"));
}
