// Who signed the produced blocks of late. Keys cost nothing, so one weighs as much as it has signed
// of the last 1,000 produced blocks up to where branches part. Everything needs cs_main.
#pragma once

#include "keys/destination.h"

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
// What a key weighs there, at most as much as a masternode does that signs its share: several may
// share a key, and a single block would bring the weight of all. 0 for a key that signed none.
int GetWeight(const CKeyID& key, const CBlockIndex& fork);
// For how many masternodes so much weight stands there.
int CountVotes(int weight, const CBlockIndex& fork);
// Whether those who signed the blocks from there to the end have most of the weight. Not said of a
// young chain, where a single masternode may have it.
bool HasMajority(const CBlockIndex& fork, const CBlockIndex& end);

// When the block index is unloaded.
void ForgetSigners();
