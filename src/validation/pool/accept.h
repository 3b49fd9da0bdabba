#pragma once

#include <cstddef>
#include <cstdint>

class CTransaction;
class CTxMemPool;
class CValidationState;

// What may wait in the pool. The caller holds cs_main, and the pool's lock nowhere here.

// Written from the options at start-up, before the threads that read them exist.
inline bool fRequireStandard = true;
inline unsigned int nBytesPerSigOp = 20;
inline bool fEnableReplacement = false;

// Admits a transaction to the pool when it could be mined and pays its way. One that has all its
// lock votes replaces its rivals. missingInputs tells a refused orphan, for which the state stays
// valid, from a refused transaction. limitFree slows down those that pay too little, overrideLimit
// admits it however full the pool is, and the caller trims the pool afterwards. rejectAbsurdFee
// protects a user from his own mistake; dryRun changes nothing and announces nothing.
bool AcceptToMemoryPool(CTxMemPool& pool, CValidationState& state, const CTransaction& tx,
                        bool limitFree, bool* missingInputs, bool overrideLimit = false,
                        bool rejectAbsurdFee = false, bool dryRun = false);

// Whether a refusal speaks against the peer that sent the transaction. It does not where this
// node's blocks or pool decide: an honest peer may have others. Otherwise a cheat could send
// conflicting claims to different nodes and make these ban each other.
bool IsSenderAtFault(const CValidationState& state);

// Drops what is older than that many seconds, then the cheapest until the pool fits. For the limits
// that the operator set, see mempool/limits.h.
void LimitMempoolSize(CTxMemPool& pool, size_t limit, int64_t age);
