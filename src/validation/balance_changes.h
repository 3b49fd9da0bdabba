#pragma once

#include "assets/candy/changes.h"
#include "keys/destination.h"
#include "primitives/amount.h"
#include "storage/outputs.h"

#include <cstdint>
#include <vector>

class CTransaction;
class CTxOut;
struct SpentOutput;

// Sums up by how much a block changes the coins of each address: the shares of candy follow from
// that. Begins with the fork block; coins from before it do not count.
class BalanceChanges
{
public:
    explicit BalanceChanges(int height) : height(height) {}

    void AddTransaction(const CTransaction& tx, const std::vector<SpentOutput>& spent);

    // Whether the block is one that counts.
    bool IsNeeded() const;
    // The reward is what the block should create; see CChangeInfo::nReward.
    CChangeInfo GetInfo(CAmount reward, bool putsCandy);

private:
    void Add(const CTxOut& out, CAmount amount, int madeAt);

    struct Change {
        uint64_t order;  // follows from the destination, and is quickly compared
        CTxDestination destination;
        CAmount amount;
    };

    const int height;
    std::vector<Change> changes;  // one for each input and output
    CAmount created = 0;
};
