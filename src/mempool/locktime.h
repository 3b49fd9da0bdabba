#pragma once

#include "mempool/lockpoints.h"

#include <cstdint>
#include <utility>
#include <vector>

class CBlockIndex;
class CCoinsViewCache;
class CTransaction;

// When a transaction may enter a block: its lock time and the relative locks of its inputs.

inline constexpr unsigned int LOCKTIME_VERIFY_SEQUENCE = 1;
inline constexpr unsigned int LOCKTIME_MEDIAN_TIME_PAST = 2;
inline constexpr unsigned int STANDARD_LOCKTIME_VERIFY_FLAGS =
    LOCKTIME_VERIFY_SEQUENCE | LOCKTIME_MEDIAN_TIME_PAST;

bool IsFinalTx(const CTransaction& tx, int blockHeight, int64_t blockTime);
// Against the next block. The caller holds cs_main.
bool CheckFinalTx(const CTransaction& tx, int flags = -1);

// The last height and time at which the transaction is still locked; -1 for no lock.
std::pair<int, int64_t> CalculateSequenceLocks(const CTransaction& tx, int flags,
                                               std::vector<int>& prevHeights,
                                               const CBlockIndex& block);
bool EvaluateSequenceLocks(const CBlockIndex& block, std::pair<int, int64_t> lockPair);
bool SequenceLocks(const CTransaction& tx, int flags, std::vector<int>& prevHeights,
                   const CBlockIndex& block);
// Against the next block. The caller holds cs_main and the pool's lock.
bool CheckSequenceLocks(const CTransaction& tx, int flags, LockPoints* points = nullptr,
                        bool useExisting = false);
bool TestLockPointValidity(const LockPoints* points);

// Whether an input spends an output that is still locked for the block after that height. The one
// rule of pool, block assembly and connection. Inputs that the view lacks are passed over.
bool SpendsLockedOutput(const CTransaction& tx, const CCoinsViewCache& view, int parentHeight);
