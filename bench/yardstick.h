#pragma once

#include <benchmark/benchmark.h>

// The yardstick of the benchmarks: how long libsecp256k1 takes to verify one signature on this
// machine, measured once in each run.
double VerificationSeconds();

// Verifies that many signatures and does nothing else. Any thread may.
void VerifySignatures(int count);

// Shows the time of one iteration as a share of the yardstick.
inline void CompareWithVerification(benchmark::State& state)
{
    using benchmark::Counter;
    state.counters["verifications"] =
        Counter(VerificationSeconds(), Counter::kIsIterationInvariantRate | Counter::kInvert);
}
