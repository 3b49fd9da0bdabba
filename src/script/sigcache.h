// Remembers signatures that verified.
//
// A transaction is checked when it enters the pool and again in its block; the second time costs a
// lookup. The cache belongs to the process and is never stored.
#pragma once

#include "script/interpreter.h"

#include <vector>

// The size limit in MiB, option "-maxsigcachesize".
inline constexpr unsigned int DEFAULT_MAX_SIG_CACHE_SIZE = 40;

// Verifies signatures through the cache. With fStoreResults it adds those that are valid; without,
// for the connection of a block, it forgets those that it finds.
class CachingTransactionSignatureChecker : public TransactionSignatureChecker {
public:
    CachingTransactionSignatureChecker(const CTransaction* txTo, unsigned int nIn,
                                       bool fStoreResults,
                                       const SignatureHasher* hasher = nullptr)
        : TransactionSignatureChecker(txTo, nIn, hasher), fStoreResults(fStoreResults)
    {
    }

protected:
    bool VerifySignature(const std::vector<unsigned char>& vchSig, const CPubKey& pubkey,
                         const uint256& sighash) const override;

private:
    bool fStoreResults;
};
