#pragma once

#include <benchmark/benchmark.h>

// The yardstick of the benchmarks: how long libsecp256k1 takes to verify one signature on this
// machine, measured once in each run.
double VerificationSeconds();

// Lets this run make keys and check signatures, from here to its end.
void UseKeys();

// The most memory that the process took since ForgetPeak().
double PeakBytes();
void ForgetPeak();

// Shows the time of one iteration as a share of the yardstick.
inline void CompareWithVerification(benchmark::State& state)
{
    using benchmark::Counter;
    state.counters["verifications"] =
        Counter(VerificationSeconds(), Counter::kIsIterationInvariantRate | Counter::kInvert);
}
