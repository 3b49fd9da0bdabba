#include "qt/console/commandline.h"

#include "rpc/server.h"

#include <boost/algorithm/string/replace.hpp>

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

// The command with secrets whose name begins the line; the longest of several.
const CRPCCommand* FindSecretive(const std::string& text)
{
    const CRPCCommand* found = nullptr;
    for (const std::string& name : tableRPC.listCommands()) {
        if (text.starts_with(name) && tableRPC[name]->words.secret >= 0) found = tableRPC[name];
    }
    return found;
}

// Whether the name is a command's, or begins like one but unlike those that take secrets. Two
// letters are like theirs, four like another's, since a passphrase can begin with any word.
bool IsHarmless(const std::string& name)
{
    if (tableRPC[name]) return true;
    bool found = false;
    for (const std::string& command : tableRPC.listCommands()) {
        const auto beginsAlike = [&](size_t letters) {
            return command.substr(0, letters) == name.substr(0, letters);
        };
        if (tableRPC[command]->words.secret >= 0 && beginsAlike(2)) return false;
        found |= beginsAlike(4);
    }
    return found;
}

bool HasSecret(const CRPCCommand& command, const std::string& line)
{
    if (Simplified(line) == command.name) return false;
    std::vector<std::string> words;
    return !parseCommandLine(words, line) || Simplified(words[0]) != command.name ||
           words.size() > static_cast<size_t>(command.words.secret) + 1;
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
    const CRPCCommand* const command = FindSecretive(text);
    if (command && HasSecret(*command, line)) {
        // After a space, the mark would be taken for the passphrase when the line is recalled.
        return std::string(command->name) + "(\xE2\x80\xA6)";
    }
    // It may be a command with a secret whose name is mistyped.
    const std::string name = text.substr(0, text.find_first_of(" (=,:", 1));
    return name.empty() || IsHarmless(name) ? std::nullopt : std::optional(name);
}
