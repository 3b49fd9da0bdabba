#include "util/args.h"

#include <cctype>
#include <cerrno>
#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <string_view>
#include <system_error>

#include "util/cleanse.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"
#include "util/translation.h"

namespace
{
struct Options {
    std::mutex mutex;
    std::map<std::string, std::string> mapArgs;
    std::map<std::string, std::vector<std::string>> mapMultiArgs;
};

// Never destroyed: threads may still read options while the process ends.
Options& options()
{
    static Options& instance = *new Options;
    return instance;
}

std::string_view trimmed(std::string_view text)
{
    constexpr const char* SPACES = " \t\r\n";
    const std::size_t first = text.find_first_not_of(SPACES);
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(SPACES) + 1 - first);
}

bool isNumber(std::string_view text)
{
    text = trimmed(text);
    if (text.starts_with('-') || text.starts_with('+')) text.remove_prefix(1);
    return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos;
}

// Nothing for a text that says neither yes nor no.
std::optional<bool> readFlag(const std::string& value)
{
    if (value.empty()) return true;
    if (isNumber(value)) return atoi64(value) != 0;
    std::string word(trimmed(value));
    for (char& c : word) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    if (word == "true" || word == "yes") return true;
    if (word == "false" || word == "no") return false;
    return {};
}

std::string positiveOf(const std::string& name)
{
    return name.size() > 3 && name.starts_with("-no") ? "-" + name.substr(3) : "";
}

// "-nolisten" says "-listen=0", and "-nolisten=0" says "-listen=1". A password of "0" is nobody's
// wish: CheckArgs refuses what stays.
void interpretNegation(std::string& name, std::string& value)
{
    const std::string positive = positiveOf(name);
    const std::optional<bool> flag = readFlag(value);
    if (positive.empty() || !flag || IsSecretOption(positive)) return;
    name = positive;
    value = *flag ? "0" : "1";
}

// What follows the "=" of a configuration line, without its comment.
std::string_view readValue(const std::string& name, std::string_view text)
{
    const std::size_t mark = text.find('#');
    // The shell knows its own comments.
    if (mark == std::string_view::npos || name.ends_with("notify")) return trimmed(text);
    const std::string_view start = text.substr(0, mark);
    if (IsSecretOption(name)) {
        const bool spaced =
            text.find(" #") != std::string_view::npos || text.find("\t#") != std::string_view::npos;
        if (!spaced) return trimmed(text);
    } else if (!start.empty() &&
               (IsSpace(start.back()) ||
                trimmed(start).find_first_not_of("0123456789.:") == std::string_view::npos)) {
        return trimmed(start);  // behind a space, a number or an address
    }
    throw std::runtime_error("the \"#\" may belong to the value of " + name.substr(1) +
                             " or begin a comment, which needs a line of its own");
}

// Nothing for a line that sets no option. "[test]" puts "test." before the names that follow.
std::optional<std::pair<std::string, std::string>> parseConfigLine(std::string_view text,
                                                                   std::string& section)
{
    const std::string_view line = trimmed(text);
    if (line.empty() || line[0] == '#') return {};
    const std::string_view title = trimmed(line.substr(0, line.find('#')));
    if (title.starts_with('[') && title.ends_with(']')) {
        section = std::string(title.substr(1, title.size() - 2)) + ".";
        return {};
    }
    const std::size_t end = line.find_first_of("=#");
    if (end == std::string_view::npos || line[end] == '#') {
        throw std::runtime_error("there is no \"=\"");
    }
    const std::string name(trimmed(line.substr(0, end)));
    return std::pair("-" + section + name,
                     std::string(readValue("-" + name, line.substr(end + 1))));
}

void wipe(std::string& value)
{
    memory_cleanse(value.data(), value.size());
}
}  // namespace

void ParseParameters(int argc, const char* const argv[])
{
    Options& all = options();
    const std::lock_guard lock(all.mutex);
    all.mapArgs.clear();
    all.mapMultiArgs.clear();
    for (int i = 1; i < argc; ++i) {
        std::string name = argv[i], value;
        if (const std::size_t equals = name.find('='); equals != std::string::npos) {
            value = name.substr(equals + 1);
            name.resize(equals);
        }
        if (name.empty() || name[0] != '-') break;
        if (name.size() > 1 && name[1] == '-') name.erase(0, 1);
        interpretNegation(name, value);
        all.mapArgs[name] = value;
        all.mapMultiArgs[name].push_back(value);
    }
}

void ReadConfigFile()
{
    const std::filesystem::path path = GetConfigFile();
    std::ifstream config(path);
    std::error_code reason, ignored;
    if (!config) reason.assign(errno, std::generic_category());
    if (!config && !std::filesystem::exists(path, ignored)) {
        std::ofstream(path, std::ios::app);
        // Passwords will stand in it.
        using std::filesystem::perms;
        std::filesystem::permissions(path, perms::owner_read | perms::owner_write, ignored);
        return;
    }
    // Going on without its options could mean another network, or no proxy.
    if (std::filesystem::is_directory(path, ignored)) {
        reason = std::make_error_code(std::errc::is_a_directory);
    }
    if (reason) throw std::filesystem::filesystem_error("cannot read", path, reason);
    ReadConfig(config);
    ClearDatadirCache();
}

void ReadConfig(std::istream& config)
{
    constexpr std::string_view BYTE_ORDER_MARK = "\xef\xbb\xbf";
    std::vector<std::pair<std::string, std::string>> parsed;
    std::string line, section;
    for (int number = 1; std::getline(config, line); ++number) {
        if (number == 1 && line.starts_with(BYTE_ORDER_MARK)) line.erase(0, BYTE_ORDER_MARK.size());
        try {
            if (auto option = parseConfigLine(line, section)) parsed.push_back(std::move(*option));
        } catch (const std::runtime_error& error) {
            // Without the line itself, which may hold a secret.
            throw std::runtime_error("line " + std::to_string(number) + ": " + error.what());
        }
    }

    Options& all = options();
    const std::lock_guard lock(all.mutex);
    for (auto& [name, value] : parsed) {
        interpretNegation(name, value);
        all.mapArgs.emplace(name, value);
        all.mapMultiArgs[name].push_back(value);
    }
}

void CheckArgs()
{
    const std::lock_guard lock(options().mutex);
    for (const auto& [name, value] : options().mapArgs) {
        const std::string positive = positiveOf(name);
        if (IsSecretOption(positive)) {
            throw std::runtime_error(
                tinyformat::format(_("%s cannot be used: leave %s out instead."), name, positive));
        }
        const OptionRow* const row = LookupOption(positive.empty() ? name : positive);
        if (!row) continue;
        const auto* const kind = std::get_if<Kind>(&row->value);
        const bool isFlag =
            std::holds_alternative<bool>(row->value) || (kind && *kind == Kind::FLAG);
        if ((isFlag || !positive.empty()) && !readFlag(value)) {
            throw std::runtime_error(
                tinyformat::format(_("%s=%s says neither yes nor no. Use 1 or 0."), name, value));
        }
        const bool isCount = std::holds_alternative<int64_t>(row->value) || (kind && !isFlag);
        // "No" is nothing, which is what it reads as.
        if (isCount && !value.empty() && !isNumber(value) && readFlag(value) != false) {
            throw std::runtime_error(
                tinyformat::format(_("%s=%s is no whole number. Use digits only."), name, value));
        }
    }
}

std::string UnknownArgs()
{
    const std::lock_guard lock(options().mutex);
    std::string names;
    for (const auto& [name, value] : options().mapArgs) {
        if (LookupOption(name)) continue;
        // Behind a space there may be a secret whose "=" was forgotten.
        names += (names.empty() ? "" : ", ") + name.substr(1, name.find_first_of(" \t") - 1);
    }
    return names;
}

bool IsArgSet(const std::string& name)
{
    const std::lock_guard lock(options().mutex);
    return options().mapArgs.count(name) != 0;
}

std::string GetArg(const std::string& name, const std::string& fallback)
{
    const std::lock_guard lock(options().mutex);
    const auto option = options().mapArgs.find(name);
    return option == options().mapArgs.end() ? fallback : option->second;
}

int64_t GetArg(const std::string& name, int64_t fallback)
{
    const std::lock_guard lock(options().mutex);
    const auto option = options().mapArgs.find(name);
    return option == options().mapArgs.end() ? fallback : atoi64(option->second);
}

bool GetBoolArg(const std::string& name, bool fallback)
{
    const std::lock_guard lock(options().mutex);
    const auto option = options().mapArgs.find(name);
    if (option == options().mapArgs.end()) return fallback;
    return readFlag(option->second).value_or(false);
}

std::vector<std::string> GetArgs(const std::string& name)
{
    const std::lock_guard lock(options().mutex);
    const auto option = options().mapMultiArgs.find(name);
    return option == options().mapMultiArgs.end() ? std::vector<std::string>() : option->second;
}

bool SoftSetArg(const std::string& name, const std::string& value)
{
    const std::lock_guard lock(options().mutex);
    return options().mapArgs.emplace(name, value).second;
}

bool SoftSetBoolArg(const std::string& name, bool value)
{
    return SoftSetArg(name, value ? "1" : "0");
}

void SetArg(const std::string& name, const std::string& value)
{
    const std::lock_guard lock(options().mutex);
    options().mapArgs[name] = value;
}

void SetArgs(const std::string& name, const std::vector<std::string>& values)
{
    const std::lock_guard lock(options().mutex);
    options().mapMultiArgs[name] = values;
    if (values.empty())
        options().mapArgs.erase(name);
    else
        options().mapArgs[name] = values.back();
}

void EraseArg(const std::string& name)
{
    Options& all = options();
    const std::lock_guard lock(all.mutex);
    if (const auto option = all.mapArgs.find(name); option != all.mapArgs.end()) {
        wipe(option->second);
        all.mapArgs.erase(option);
    }
    if (const auto option = all.mapMultiArgs.find(name); option != all.mapMultiArgs.end()) {
        for (std::string& value : option->second) wipe(value);
        all.mapMultiArgs.erase(option);
    }
}

std::string HelpMessageGroup(const std::string& title)
{
    return title + "\n\n";
}

std::string HelpMessageOpt(const std::string& option, const std::string& description)
{
    constexpr std::size_t INDENT = 7, WIDTH = 72;
    return "  " + option + "\n" + std::string(INDENT, ' ') +
           FormatParagraph(description, WIDTH, INDENT) + "\n\n";
}
