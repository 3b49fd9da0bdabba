// masternode.conf. Every entry has five fields, and no error shows the third one of its line.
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
        std::istringstream quoted(error.substr(error.find("\n\"") + 2));
        std::string line, alias, address, key;
        std::getline(quoted, line);
        line.pop_back();
        if (std::istringstream(line) >> alias >> address >> key && key != "***") std::abort();
    }
    for (const auto& entry : config.entryList()) {
        if (entry.strOutputIndex.empty() || !config.find(entry.strAlias)) std::abort();
        entry.GetOutPoint();
    }
    return 0;
}
