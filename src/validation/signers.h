// Who signed the produced blocks of late, and so has a vote on which branch lives. Keys cost
// nothing, and a masternode may change its own with each block, so a key weighs as much as it has
// signed of the last 1,000 produced blocks. Everything needs cs_main.
#pragma once

#include "keys/destination.h"

#include <map>

class CBlock;
class CBlockIndex;

// The key that a produced block names; null without a record.
CKeyID GetSigner(const CBlock& block);
// The same for a stored block, from memory or its coinbase on the disk; null when neither has it.
CKeyID GetSigner(const CBlockIndex& index);
// Spares the disk for a block that is stored now.
void NoteSigner(const CBlock& block, const CBlockIndex& index);

// Whether the key signed one of the last 1,000 produced blocks up to this one.
bool IsKnownSigner(const CKeyID& key, const CBlockIndex& last);

// What each key has signed of the last 1,000 produced blocks up to a fork.
class Electorate
{
public:
    explicit Electorate(const CBlockIndex& fork);
    // Goes on to a later block of the active chain.
    void MoveUp(const CBlockIndex& fork);
    int GetWeight(const CKeyID& key) const;
    int GetGreatestWeight() const;
    // For how many average masternodes so much weight stands.
    int CountVotes(int weight) const;
    // By how many blocks at least a branch can outvote one that has so much weight: the heaviest
    // keys may have gone over to it.
    int CountBlocksAgainst(int weight) const;

private:
    void Count(const CBlockIndex& index, int change);

    const CBlockIndex* last;
    std::map<CKeyID, int> blocks;
    int64_t sum = 0;
    int64_t squares = 0;
};

// The least number of blocks by which a branch could outvote the active chain above a fork.
int CountBlocksToWin(const CBlockIndex& fork);

// When the block index is unloaded.
void ForgetSigners();
