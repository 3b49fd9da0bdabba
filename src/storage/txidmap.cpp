#include "storage/txidmap.h"

#include "util/endian.h"
#include "util/random.h"

// Multilinear hashing: with secret factors any two ids fall together as rarely as random numbers
// do, also ids that were chosen to.
uint32_t HashTxid(const uint256& txid)
{
    constexpr size_t WORDS = uint256::WIDTH / sizeof(uint32_t);
    static const std::array<uint64_t, WORDS + 1> factors = [] {
        std::array<uint64_t, WORDS + 1> result;
        GetRandBytes(reinterpret_cast<unsigned char*>(result.data()), sizeof(result));
        return result;
    }();
    uint64_t sum = factors[WORDS];
    for (size_t i = 0; i < WORDS; ++i) {
        sum += factors[i] * ReadLE<uint32_t>(txid.data + i * sizeof(uint32_t));
    }
    return sum >> 32;
}
