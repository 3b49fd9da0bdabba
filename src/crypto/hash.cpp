#include "crypto/hash.h"

#include "crypto/hmac.h"
#include "util/endian.h"

void CHash256::Finalize(unsigned char* out)
{
    unsigned char digest[CSHA256::OUTPUT_SIZE];
    sha.Finalize(digest);
    sha.Reset().Write(digest, sizeof(digest)).Finalize(out);
}

void CHash160::Finalize(unsigned char* out)
{
    unsigned char digest[CSHA256::OUTPUT_SIZE];
    sha.Finalize(digest);
    CRIPEMD160().Write(digest, sizeof(digest)).Finalize(out);
}

uint256 CHashWriter::GetHash()
{
    uint256 result;
    hasher.Finalize(result.data);
    return result;
}

void BIP32Hash(const uint256& chainCode, uint32_t nChild, unsigned char header,
               const unsigned char* data, unsigned char* output)
{
    unsigned char number[4];
    WriteBE(number, nChild);
    CHMAC_SHA512(chainCode.data, chainCode.size())
        .Write(&header, 1)
        .Write(data, 32)
        .Write(number, sizeof(number))
        .Finalize(output);
}
