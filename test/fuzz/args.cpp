// The options: a configuration file, and its lines as a command line.
#include "util/args.h"

#include <cstdint>
#include <cstdlib>
#include <sstream>

#include "util/strencodings.h"

// Runs one text through both option parsers: first each line as a command-line argument after a
// program name, then the whole text as a configuration file, both filling the same global options.
// Each word's name, the part before its first '=', is then read through the typed getters and
// erased.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const std::string text(data, data + size);

    std::vector<std::string> words{"kova"};
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) words.push_back(line);
    std::vector<const char*> argv;
    // These pointers refer into the strings of words, so words must not change until parsing is
    // done.
    for (const std::string& word : words) argv.push_back(word.c_str());
    ParseParameters(static_cast<int>(argv.size()), argv.data());

    std::istringstream config(text);
    try {
        ReadConfig(config);
    } catch (const std::exception&) {
        // The answer to a line that is not in name=value syntax.
    }

    for (const std::string& word : words) {
        const std::string name = word.substr(0, word.find('='));
        const std::vector<std::string> values = GetArgs(name);
        if (!values.empty() && !IsArgSet(name)) std::abort();
        GetBoolArg(name, false);
        GetArg(name, int64_t{0});
        int64_t amount = 0;
        if (ParseFixedPoint(GetArg(name, std::string()), 8, &amount) &&
            (amount > 2000000000000000000 || amount < -2000000000000000000))
            std::abort();
        // A name that occurs twice is already unset at its second turn, which the checks above
        // allow.
        EraseArg(name);
        if (IsArgSet(name) || !GetArgs(name).empty()) std::abort();
    }
    return 0;
}
