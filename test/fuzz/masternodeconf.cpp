// masternode.conf. Every entry has five fields, and no error shows what may be a key.
#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <sstream>

#include "consensus/chainparams.h"
#include "masternode/config.h"
#include "primitives/transaction.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    SelectParams(size % 2 ? "main" : "regtest");
    std::istringstream lines(std::string(data, data + size));
    CMasternodeConfig config;
    std::string error;
    if (!config.read(lines, error)) {
        const auto isLetter = [](unsigned char c, int) { return std::isalnum(c) != 0; };
        if (std::search_n(error.begin(), error.end(), 20, 0, isLetter) != error.end()) std::abort();
    }
    for (const auto& entry : config.entryList()) {
        if (entry.strOutputIndex.empty() || !config.find(entry.strAlias)) std::abort();
        entry.GetOutPoint();
    }
    return 0;
}
