// The stored fee estimates. After any input the estimator goes on learning and answering.
#include <cstdio>
#include <stdexcept>

#include "mempool/entry.h"
#include "mempool/fees.h"
#include "serialize/streams.h"
#include "util/version.h"

// Lets the estimator track one transaction, loads the input over that state, and goes on whether
// or not the load succeeds. The same transaction is then removed, added again and confirmed one
// block above its entry height, before estimates are asked for several targets.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    constexpr unsigned int HEIGHT = 1000;
    const CTxMemPoolEntry entry(std::make_shared<const CTransaction>(CMutableTransaction()), 5000,
                                0, 1e8, HEIGHT, true, 0, false, 0, LockPoints());
    CBlockPolicyEstimator estimator(CFeeRate(1000));
    estimator.processTransaction(entry, true);

    // Empty input gets a null file, since fmemopen may refuse a size of zero.
    CAutoFile file(size == 0 ? nullptr : fmemopen(const_cast<uint8_t*>(data), size, "rb"), SER_DISK,
                   CLIENT_VERSION);
    try {
        estimator.Read(file);
    } catch (const std::exception&) {
    }
    estimator.removeTx(entry.GetHash());
    estimator.processTransaction(entry, true);
    estimator.processBlock(HEIGHT + 1, {entry}, true);
    for (const int target : {1, 2, 25}) {
        estimator.estimateFee(target);
        estimator.estimateSmartPriority(target, nullptr, CFeeRate(0));
    }
    return 0;
}
