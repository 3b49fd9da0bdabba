#pragma once

#include "primitives/amount.h"
#include "primitives/transaction.h"

#include <cstdint>
#include <vector>

class CTxMemPool;

// Which transactions of the pool go into the next block.

struct BlockLimits {
    int height;
    // Of a transaction's lock time.
    int64_t lockTimeCutoff;
    uint64_t maxBytes;
    // The first part of the block goes by coin age instead of fees.
    uint64_t priorityBytes;
    // Up to here transactions need no fee.
    uint64_t minBytes;
    unsigned int maxSigOps;
    // What the coinbase takes: a superblock's pays hundreds of outputs.
    uint64_t coinbaseBytes = 0;
    unsigned int coinbaseSigOps = 0;
};

struct ChosenTransaction {
    CTransactionPtr tx;
    CAmount fee;
    unsigned int sigOps;
};

// In the order of the block: every transaction comes after those that it depends on. The caller
// holds cs_main, but not the pool's lock.
std::vector<ChosenTransaction> ChooseTransactions(const CTxMemPool& pool,
                                                  const BlockLimits& limits);
