// Random numbers: strong ones for secrets and for whatever an attacker must not predict, fast ones
// for sampling and shuffling.
#pragma once

#include <atomic>
#include <cstdint>

class uint256;

// The strong functions fill every byte or end the process; any thread may call them.
void GetRandBytes(unsigned char* buffer, int count);
// Uniform in [0, max); 0 when max is 0.
uint64_t GetRand(uint64_t max);
int GetRandInt(int max);
uint256 GetRandHash();

// Add the current time to the pool behind the strong functions.
void RandAddSeed();
void RandAddSeedPerfmon();

// One step of the fast generator, a pair of multiply-with-carry sequences.
inline uint32_t StepInsecureRand(uint32_t& rz, uint32_t& rw)
{
    rz = 36969 * (rz & 0xFFFF) + (rz >> 16);
    rw = 18000 * (rw & 0xFFFF) + (rw >> 16);
    return (rw << 16) + rz;
}

// The process-wide fast generator. Threads share it without a lock: steps may interleave.
extern std::atomic<uint32_t> insecure_rand_Rz;
extern std::atomic<uint32_t> insecure_rand_Rw;
void seed_insecure_rand(bool fDeterministic = false);
inline uint32_t insecure_rand()
{
    uint32_t rz = insecure_rand_Rz.load(std::memory_order_relaxed);
    uint32_t rw = insecure_rand_Rw.load(std::memory_order_relaxed);
    const uint32_t result = StepInsecureRand(rz, rw);
    insecure_rand_Rz.store(rz, std::memory_order_relaxed);
    insecure_rand_Rw.store(rw, std::memory_order_relaxed);
    return result;
}

// A fast generator of one's own, also usable with std::shuffle. Not shared between threads.
class InsecureRand
{
public:
    using result_type = uint32_t;

    explicit InsecureRand(bool fDeterministic = false);

    // A value in [0, bound); the bound is positive.
    int64_t operator()(int64_t bound) { return StepInsecureRand(nRz, nRw) % bound; }

    uint32_t operator()() { return StepInsecureRand(nRz, nRw); }
    static constexpr uint32_t min() { return 0; }
    static constexpr uint32_t max() { return UINT32_MAX; }

private:
    uint32_t nRz = 11;
    uint32_t nRw = 11;
};
