/*
 * Measures how fast X11 hashes an 80-byte block header and how fast each of its stages runs alone
 * on a digest. The whole hash is also shown as a share of one signature check. Groestl, Shavite
 * and Echo run twice, the second time with `false` as their last argument.
 */
#include "crypto/x11/functions.h"
#include "crypto/x11/x11.h"
#include "yardstick.h"

namespace
{
void HashHeader(benchmark::State& state)
{
    uint8_t header[80] = {1};
    for (auto _ : state) {
        // Gives the next iteration another input; the byte wraps to 0 after 255, so inputs repeat
        // every 256 iterations.
        ++header[76];
        benchmark::DoNotOptimize(HashX11(header, header + sizeof(header)));
    }
    CompareWithVerification(state);
}
BENCHMARK(HashHeader);

// Each stage over the digest of the one before.
template <typename Function>
void HashDigest(benchmark::State& state, Function function)
{
    x11::Digest digest{};
    // Each result is the next input, so no call can start before the last one ends, and using the
    // final digest keeps the whole chain alive.
    for (auto _ : state) digest = function(digest);
    benchmark::DoNotOptimize(digest);
}
BENCHMARK_CAPTURE(HashDigest, Blake, x11::Blake512);
BENCHMARK_CAPTURE(HashDigest, Bmw, x11::Bmw512);
BENCHMARK_CAPTURE(HashDigest, Groestl, [](x11::Bytes m) { return x11::Groestl512(m); });
BENCHMARK_CAPTURE(HashDigest, GroestlPortable,
                  [](x11::Bytes m) { return x11::Groestl512(m, false); });
BENCHMARK_CAPTURE(HashDigest, Skein, x11::Skein512);
BENCHMARK_CAPTURE(HashDigest, Jh, x11::Jh512);
BENCHMARK_CAPTURE(HashDigest, Keccak, x11::Keccak512);
BENCHMARK_CAPTURE(HashDigest, Luffa, x11::Luffa512);
BENCHMARK_CAPTURE(HashDigest, CubeHash, x11::CubeHash512);
BENCHMARK_CAPTURE(HashDigest, Shavite, [](x11::Bytes m) { return x11::Shavite512(m); });
BENCHMARK_CAPTURE(HashDigest, ShavitePortable,
                  [](x11::Bytes m) { return x11::Shavite512(m, false); });
BENCHMARK_CAPTURE(HashDigest, Simd, x11::Simd512);
BENCHMARK_CAPTURE(HashDigest, Echo, [](x11::Bytes m) { return x11::Echo512(m); });
BENCHMARK_CAPTURE(HashDigest, EchoPortable, [](x11::Bytes m) { return x11::Echo512(m, false); });
}  // namespace
