// Texts that claim to be addresses or private keys.
#include "keys/base58.h"

#include <cstdint>
#include <cstdlib>
#include <string_view>

#include "consensus/chainparams.h"
#include "keys/address.h"

// Decodes one text as plain Base58, as Base58 with a checksum, as an address and as a private key.
// Bytes that decode must encode to a text found in the input, and a valid address must survive
// conversion to a destination and back.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const bool selected = (SelectParams("main"), true);
    if (!selected) return 0;
    const std::string_view text(reinterpret_cast<const char*>(data), size);

    std::vector<unsigned char> bytes;
    // Searching for the encoding, not comparing for equality, allows extra characters around it.
    if (DecodeBase58(text, bytes) &&
        text.find(EncodeBase58(bytes.data(), bytes.data() + bytes.size())) == text.npos) {
        std::abort();
    }
    if (DecodeBase58Check(text, bytes) && text.find(EncodeBase58Check(bytes)) == text.npos) {
        std::abort();
    }

    const CQuenaryAddress address(text);
    const CTxDestination dest = address.Get();
    if (address.IsValid() != (dest != CTxDestination())) std::abort();
    if (address.IsValid() && CQuenaryAddress(dest) != address) std::abort();

    CQuenarySecret secret;
    if (secret.SetString(text)) secret.GetKey();
    return 0;
}
