#include "util/random.h"

#include "util/cleanse.h"
#include "util/log.h"
#include "util/time.h"
#include "util/uint256.h"

#include <openssl/err.h>
#include <openssl/rand.h>

#include <cstdlib>
#include <limits>

std::atomic<uint32_t> insecure_rand_Rz{11};
std::atomic<uint32_t> insecure_rand_Rw{11};

void GetRandBytes(unsigned char* buffer, int count)
{
    if (RAND_bytes(buffer, count) == 1) return;

    // Nobody may go on with bytes that can be guessed.
    char reason[256];
    ERR_error_string_n(ERR_peek_last_error(), reason, sizeof(reason));
    LogPrintMessage("%s: OpenSSL RAND_bytes() failed with error: %s\n", __func__, reason);
    std::abort();
}

uint64_t GetRand(uint64_t max)
{
    if (max == 0) return 0;
    // Values from the last, incomplete multiple of max are drawn again: they would favour small
    // results.
    constexpr uint64_t highest = std::numeric_limits<uint64_t>::max();
    const uint64_t range = highest - highest % max;
    uint64_t value;
    do {
        GetRandBytes(reinterpret_cast<unsigned char*>(&value), sizeof(value));
    } while (value >= range);
    return value % max;
}

int GetRandInt(int max)
{
    return static_cast<int>(GetRand(max));
}

uint256 GetRandHash()
{
    uint256 hash;
    GetRandBytes(hash.begin(), hash.size());
    return hash;
}

void RandAddSeed()
{
    int64_t now = GetTimeMicros();
    RAND_add(&now, sizeof(now), 1.5);
    memory_cleanse(&now, sizeof(now));
}

void RandAddSeedPerfmon()
{
    RandAddSeed();
}

// A generator that starts at 0 or at `fixedPoint` never leaves it.
static uint32_t DrawSeed(uint32_t fixedPoint)
{
    uint32_t seed;
    do {
        GetRandBytes(reinterpret_cast<unsigned char*>(&seed), sizeof(seed));
    } while (seed == 0 || seed == fixedPoint);
    return seed;
}

InsecureRand::InsecureRand(bool fDeterministic)
{
    if (fDeterministic) return;
    nRz = DrawSeed(0x9068FFFF);
    nRw = DrawSeed(0x464FFFFF);
}

void seed_insecure_rand(bool fDeterministic)
{
    insecure_rand_Rz = fDeterministic ? 11 : DrawSeed(0x9068FFFF);
    insecure_rand_Rw = fDeterministic ? 11 : DrawSeed(0x464FFFFF);
}
