// A sentence that a user types to restore a wallet, and the entropy of a new one.
#include "keys/mnemonic.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const SecureString text(reinterpret_cast<const char*>(data), size);
    if (CMnemonic::Check(text)) {
        const auto spaces = std::count(text.begin(), text.end(), ' ');
        if (spaces != 11 && spaces != 17 && spaces != 23) std::abort();
    }
    const SecureString sentence = CMnemonic::FromData(SecureVector(data, data + size), size);
    if (sentence.empty() != (size < 16 || size > 32 || size % 4 != 0)) std::abort();
    if ((size == 16 || size == 24 || size == 32) && !CMnemonic::Check(sentence)) std::abort();
    return 0;
}
