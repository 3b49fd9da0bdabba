#pragma once

#include <cstddef>

#include <openssl/ripemd.h>
#include <openssl/sha.h>

// The hash functions of libcrypto, as values: a copy goes on from where the original stands.
template <typename State, size_t SIZE>
class CDigest
{
public:
    static constexpr size_t OUTPUT_SIZE = SIZE;

    CDigest() { Reset(); }
    CDigest& Write(const unsigned char* data, size_t len);
    // Ends the use of the hasher until it is reset.
    void Finalize(unsigned char* out);
    CDigest& Reset();

private:
    State state;
};

using CRIPEMD160 = CDigest<RIPEMD160_CTX, RIPEMD160_DIGEST_LENGTH>;
using CSHA1 = CDigest<SHA_CTX, SHA_DIGEST_LENGTH>;
using CSHA256 = CDigest<SHA256_CTX, SHA256_DIGEST_LENGTH>;
using CSHA512 = CDigest<SHA512_CTX, SHA512_DIGEST_LENGTH>;
