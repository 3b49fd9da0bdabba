#include "util/secretarguments.h"

#include <boost/program_options/errors.hpp>
#include <boost/program_options/options_description.hpp>
#include <boost/program_options/parsers.hpp>
#include <cctype>
#include <cstring>
#include <fstream>
#include <string_view>
#include <vector>

#include "util/allocators.h"
#include "util/cleanse.h"
#include "util/options.h"
#include "util/paths.h"

void HideSecretArguments(int argc, char* argv[])
{
    static std::vector<SecureString> hidden;
    bool secret = false;
    for (int i = 1; i < argc; ++i) {
        char* const shown = argv[i];
        char* value = shown;
        // The words behind an option belong to it: the user forgot the "=" or the quotation marks.
        if (*shown == '-') {
            value += std::strcspn(shown, "= ");
            std::string name(shown + std::string_view(shown).starts_with("--"), value);
            for (char& c : name) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
            secret = IsSecretOption(name);
        }
        if (!secret) continue;
        argv[i] = hidden.emplace_back(shown).data();
        memory_cleanse(value, std::strlen(value));
    }
}

std::set<std::string> SecretsInConfigFile()
{
    namespace po = boost::program_options;
    constexpr bool ALLOW_ANY_NAME = true;
    std::set<std::string> names;
    std::ifstream config(GetConfigFile());
    try {
        const auto parsed =
            po::parse_config_file(config, po::options_description(), ALLOW_ANY_NAME);
        for (const auto& option : parsed.options) {
            if (IsSecretOption("-" + option.string_key)) names.insert(option.string_key);
        }
    } catch (const po::error&) {
        // Its owner is just changing it.
    }
    return names;
}
