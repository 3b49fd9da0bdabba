#include "crypto/hmac.h"

#include <cstring>

#include "util/cleanse.h"

template <typename Hasher, size_t BLOCK_SIZE>
CHMAC<Hasher, BLOCK_SIZE>::CHMAC(const unsigned char* key, size_t keylen)
{
    unsigned char block[BLOCK_SIZE] = {};
    if (keylen > BLOCK_SIZE) {
        Hasher().Write(key, keylen).Finalize(block);
    } else if (keylen != 0) {
        std::memcpy(block, key, keylen);
    }
    for (unsigned char& byte : block) byte ^= 0x5C;
    outer.Write(block, BLOCK_SIZE);
    for (unsigned char& byte : block) byte ^= 0x5C ^ 0x36;
    inner.Write(block, BLOCK_SIZE);
    memory_cleanse(block, BLOCK_SIZE);
}

template <typename Hasher, size_t BLOCK_SIZE>
void CHMAC<Hasher, BLOCK_SIZE>::Finalize(unsigned char* out)
{
    unsigned char digest[OUTPUT_SIZE];
    inner.Finalize(digest);
    outer.Write(digest, OUTPUT_SIZE).Finalize(out);
    memory_cleanse(digest, OUTPUT_SIZE);
}

template class CHMAC<CSHA256, 64>;
template class CHMAC<CSHA512, 128>;
