#include "qt/console/commandline.h"

#include "rpc/server.h"

#include <boost/algorithm/string/replace.hpp>

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

namespace
{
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

// Whether one is the other with a typing error: of their letters, in any order, two at most differ.
bool AreAlike(std::string one, std::string other)
{
    std::ranges::sort(one);
    std::ranges::sort(other);
    std::string odd;
    std::ranges::set_symmetric_difference(one, other, std::back_inserter(odd));
    return odd.size() <= 2;
}

// The command of that name, or the one that is meant if it is mistyped; rather one with secrets.
const CRPCCommand* FindCommand(const std::string& name)
{
    constexpr size_t SHORTEST = 7;  // less is like many a word that begins a passphrase
    const CRPCCommand* found = tableRPC[name];
    if (found || name.size() < SHORTEST) return found;
    for (const std::string& other : tableRPC.listCommands()) {
        const CRPCCommand* const command = tableRPC[other];
        if ((!found || command->words.secret >= 0) && AreAlike(name, other)) found = command;
    }
    return found;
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

    const auto& [text, typed] = words[place];
    return typed != text && typed != "'" + text + "'" &&
           typed != '"' + boost::replace_all_copy(text, "\"", "\\\"") + '"';
}

std::optional<std::string> ConcealedCommand(const std::string& line)
{
    const std::string text = Simplified(line);
    if (text.empty()) return std::nullopt;
    const std::string name = text.substr(0, text.find_first_of(" (=,:"));
    const CRPCCommand* const command = FindCommand(name);
    if (command) {
        const int secret = command->words.secret;
        std::vector<std::string> words;
        if (secret < 0 || (parseCommandLine(words, line) && Simplified(words[0]) == name &&
                           words.size() <= static_cast<size_t>(secret) + 1)) {
            return std::nullopt;
        }
    }
    // After a space, the mark would be taken for the passphrase when the line is recalled.
    return (command ? name : "") + "(\xE2\x80\xA6)";
}
