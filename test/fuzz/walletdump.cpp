// The lines of a file with the keys of a wallet.
#include "consensus/chainparams.h"
#include "keys/ecc_context.h"
#include "rpc/commands/wallet/dumpformat.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

constexpr int64_t END_OF_9999 = 253402300799;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const bool started = [] {
        SelectParams("regtest");
        ECC_Start();
        return true;
    }();
    if (!started) return 0;

    std::istringstream lines(std::string(data, data + size));
    for (std::string line; std::getline(lines, line);) {
        const auto imported = ParseDumpLine(line);
        if (!imported) continue;
        if (!imported->key.IsValid() || imported->nCreateTime < 0) std::abort();
        // A leap second can lead beyond the years that are written with four digits.
        const int64_t time = std::min(imported->nCreateTime, END_OF_9999);
        if (DecodeDumpTime(EncodeDumpTime(time)) != time ||
            (imported->label &&
             DecodeDumpString(EncodeDumpLabel(*imported->label)) != *imported->label)) {
            std::abort();
        }
    }
    return 0;
}
