// The lines of a file with the keys of a wallet.
#include "consensus/chainparams.h"
#include "keys/ecc_context.h"
#include "rpc/commands/wallet/dumpformat.h"

#include <cstdlib>
#include <sstream>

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
        if (DecodeDumpTime(EncodeDumpTime(imported->nCreateTime)) != imported->nCreateTime ||
            (imported->label &&
             DecodeDumpString(EncodeDumpLabel(*imported->label)) != *imported->label)) {
            std::abort();
        }
    }
    return 0;
}
