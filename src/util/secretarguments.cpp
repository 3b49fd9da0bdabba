#include "util/secretarguments.h"

#include <cctype>
#include <cstring>
#include <fstream>
#include <string_view>
#include <vector>

#include "util/allocators.h"
#include "util/cleanse.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/strencodings.h"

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
    std::set<std::string> names;
    std::ifstream config(GetConfigFile());
    std::string section;
    for (std::string line; std::getline(config, line);) {
        std::erase_if(line, IsSpace);
        if (line.starts_with('[')) section = line.substr(1, line.find(']') - 1) + ".";
        const std::string name = line.substr(0, line.find('='));
        const bool given = line.size() > name.size() + 1;
        if (given && IsSecretOption("-" + name)) names.insert(section + name);
    }
    return names;
}
