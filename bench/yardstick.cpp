/*
 * Measures what one libsecp256k1 signature check costs, which serves as the unit for other
 * benchmarks, and how much memory the process took at its peak. The peak comes from Linux's /proc,
 * so ForgetPeak() belongs before the work and PeakBytes() after it.
 */
#include "yardstick.h"

#include "keys/ecc_context.h"

#include <malloc.h>
#include <secp256k1.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <string>

namespace
{
// A signature that is checked again and again.
class Verification
{
public:
    Verification()
    {
        // The remaining bytes are zero. Any key from 1 up to the order of the curve's group is
        // valid, and this one is.
        const unsigned char key[32] = {1, 2, 3};
        if (!secp256k1_ec_pubkey_create(context.get(), &pubkey, key) ||
            !secp256k1_ecdsa_sign(context.get(), &signature, hash, key, nullptr, nullptr)) {
            std::abort();
        }
    }

    void operator()() const
    {
        if (!secp256k1_ecdsa_verify(context.get(), &signature, hash, &pubkey)) std::abort();
    }

private:
    std::unique_ptr<secp256k1_context, void (*)(secp256k1_context*)> context{
        secp256k1_context_create(SECP256K1_CONTEXT_SIGN | SECP256K1_CONTEXT_VERIFY),
        secp256k1_context_destroy};
    const unsigned char hash[32] = {4, 5, 6};
    secp256k1_pubkey pubkey;
    secp256k1_ecdsa_signature signature;
};

void VerifySignature(benchmark::State& state)
{
    const Verification verify;
    for (auto _ : state) verify();
    CompareWithVerification(state);
}
BENCHMARK(VerifySignature);
}  // namespace

double VerificationSeconds()
{
    // Measured on the first call; later calls return the same figure.
    static const double seconds = [] {
        const Verification verify;
        // A start value of one second, lowered by the fastest of 200 batches. Taking the minimum
        // leaves out batches that other work on the machine slowed down.
        double best = 1;
        for (int batch = 0; batch < 200; ++batch) {
            constexpr int count = 10;
            const auto start = std::chrono::steady_clock::now();
            for (int i = 0; i < count; ++i) verify();
            const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
            best = std::min(best, time.count() / count);
        }
        return best;
    }();
    return seconds;
}

double PeakBytes()
{
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;) {
        // The line reads like "VmHWM: 2048 kB", which gives 2097152 bytes.
        if (word != "VmHWM:") continue;
        double kilobytes = 0;
        status >> kilobytes;
        return kilobytes * 1024;
    }
    std::abort();
}
void ForgetPeak()
{
    // Freed heap memory goes back to the system first; otherwise it would still count in the new
    // peak, which starts from what is resident now.
    malloc_trim(0);
    std::ofstream("/proc/self/clear_refs") << 5;
}

void UseKeys()
{
    // Statics are initialized in their order, so ECC_Start() runs once and before the handle
    // exists.
    static const bool started = (ECC_Start(), true);
    static const ECCVerifyHandle verifyHandle;
    static_cast<void>(started);
}
