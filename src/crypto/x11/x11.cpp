#include "crypto/x11/x11.h"

#include <cstring>

#include "crypto/x11/functions.h"

uint256 x11::HashBytes(const uint8_t* data, size_t size)
{
    Digest digest = Blake512({data, size});
    digest = Bmw512(digest);
    digest = Groestl512(digest);
    digest = Skein512(digest);
    digest = Jh512(digest);
    digest = Keccak512(digest);
    digest = Luffa512(digest);
    digest = CubeHash512(digest);
    digest = Shavite512(digest);
    digest = Simd512(digest);
    digest = Echo512(digest);
    uint256 hash;
    std::memcpy(hash.begin(), digest.data(), hash.size());
    return hash;
}
