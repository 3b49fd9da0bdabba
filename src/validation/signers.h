// Who signed the produced blocks of late, and so has a vote on which branch lives. Keys cost
// nothing, and a masternode may change its own with each block, so a key weighs as much as it has
// signed of the last 1,000 produced blocks. Everything needs cs_main.
#pragma once

#include "keys/destination.h"

#include <map>
#include <vector>

class CBlock;
class CBlockIndex;

// The key that a produced block names; null without a record.
CKeyID GetSigner(const CBlock& block);
// The same for a stored block, from memory or its coinbase on the disk; null when neither has it.
CKeyID GetSigner(const CBlockIndex& index);
// Spares the disk for a block that is stored now.
void NoteSigner(const CBlock& block, const CBlockIndex& index);

// Whether fewer than 1,000 blocks were produced up to this one.
bool IsYoung(const CBlockIndex& last);
// Whether the key signed one of the last 1,000 produced blocks up to this one.
bool IsKnownSigner(const CKeyID& key, const CBlockIndex& last);

// What each key has signed of the last 1,000 produced blocks up to a fork.
class Electorate
{
public:
    Electorate() = default;
    explicit Electorate(const CBlockIndex& fork);
    // Goes over to another fork. That costs little when it is near.
    void MoveTo(const CBlockIndex& fork);
    // What a masternode signs of them: as much as the signer of the middle one, when the blocks are
    // ordered by that. Neither many fresh keys nor one that many share can change it much.
    int GetUnit() const;
    // No key has more than one masternode's. Several may share one, and a single block would bring
    // the weight of all.
    int GetWeight(const CKeyID& key) const;
    // For how many masternodes so much weight stands.
    int CountVotes(int weight) const;
    // What those weigh together who signed the blocks above the fork, at most the last 1,000.
    int WeighBuilders(const CBlockIndex& end) const;
    // Whether those who signed them have most of the weight. Not said of a young chain, where a
    // single masternode may have it.
    bool HasMajority(const CBlockIndex& end) const;

private:
    void Count(const CBlockIndex& index, int change);
    void Slide(const CBlockIndex& index, int change);

    const CBlockIndex* last = nullptr;
    std::map<CKeyID, int> blocks;
    int sum = 0;
    std::vector<int> keysWith = {0, 0};  // how many keys have signed so many blocks
};

// The least number of blocks by which a branch could outvote the active chain above a fork.
int CountBlocksToWin(const CBlockIndex& fork);

// When the block index is unloaded.
void ForgetSigners();
