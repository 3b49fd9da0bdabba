// A line pasted into the console.
#include "qt/console/commandline.h"

#include <cstdint>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const std::string line(data, data + size);
    const bool concealed = ConcealedCommand(line).has_value();
    std::vector<std::string> words;
    if (!parseCommandLine(words, line)) return 0;

    // However it is quoted, a line that would unlock the wallet is not shown.
    if (words.size() > 1 && words[0] == "walletpassphrase" && !concealed &&
        words[1].find_first_not_of("\"'\\ \t\n") != std::string::npos) {
        std::abort();
    }

    std::string escaped;
    for (const std::string& word : words) {
        for (const char byte : word) escaped += {'\\', byte};
        escaped += "'' ";
    }
    std::vector<std::string> again;
    if (!parseCommandLine(again, escaped) || again != words) std::abort();
    return 0;
}
