#pragma once

#include <cstddef>

#include "crypto/sha256.h"
#include "crypto/sha512.h"

// HMAC (RFC 2104) with a key of any length.
template <typename Hasher, size_t BLOCK_SIZE>
class CHMAC
{
public:
    static constexpr size_t OUTPUT_SIZE = Hasher::OUTPUT_SIZE;

    CHMAC(const unsigned char* key, size_t keylen);
    CHMAC& Write(const unsigned char* data, size_t len)
    {
        inner.Write(data, len);
        return *this;
    }
    // Ends the use of the hasher.
    void Finalize(unsigned char* out);

private:
    Hasher outer;
    Hasher inner;
};

extern template class CHMAC<CSHA256, 64>;
extern template class CHMAC<CSHA512, 128>;

using CHMAC_SHA256 = CHMAC<CSHA256, 64>;
using CHMAC_SHA512 = CHMAC<CSHA512, 128>;
