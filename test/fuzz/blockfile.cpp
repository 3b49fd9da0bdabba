// A file of blocks that the user imports.
#include <cstdio>
#include <cstdlib>

#include "node.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static FuzzNode node;
    if (size == 0) return 0;
    FILE* const file = fmemopen(const_cast<uint8_t*>(data), size, "rb");
    if (!file) std::abort();
    LoadExternalBlockFile(Params(), file);
    return 0;
}
