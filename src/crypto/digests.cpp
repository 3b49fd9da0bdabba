#include "crypto/digests.h"

#include <tuple>

// What OpenSSL 3 recommends in place of these functions takes memory for each hash.
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

namespace
{
template <typename State>
struct Functions {
    int (*init)(State*);
    int (*update)(State*, const void*, size_t);
    int (*final)(unsigned char*, State*);
};

constexpr std::tuple FUNCTIONS{
    Functions<RIPEMD160_CTX>{RIPEMD160_Init, RIPEMD160_Update, RIPEMD160_Final},
    Functions<SHA_CTX>{SHA1_Init, SHA1_Update, SHA1_Final},
    Functions<SHA256_CTX>{SHA256_Init, SHA256_Update, SHA256_Final},
    Functions<SHA512_CTX>{SHA512_Init, SHA512_Update, SHA512_Final},
};
}  // namespace

template <typename State, size_t SIZE>
CDigest<State, SIZE>& CDigest<State, SIZE>::Write(const unsigned char* data, size_t len)
{
    std::get<Functions<State>>(FUNCTIONS).update(&state, data, len);
    return *this;
}

template <typename State, size_t SIZE>
void CDigest<State, SIZE>::Finalize(unsigned char* out)
{
    std::get<Functions<State>>(FUNCTIONS).final(out, &state);
}

template <typename State, size_t SIZE>
CDigest<State, SIZE>& CDigest<State, SIZE>::Reset()
{
    std::get<Functions<State>>(FUNCTIONS).init(&state);
    return *this;
}

template class CDigest<RIPEMD160_CTX, RIPEMD160_DIGEST_LENGTH>;
template class CDigest<SHA_CTX, SHA_DIGEST_LENGTH>;
template class CDigest<SHA256_CTX, SHA256_DIGEST_LENGTH>;
template class CDigest<SHA512_CTX, SHA512_DIGEST_LENGTH>;
