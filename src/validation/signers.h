// Who signed the produced blocks of late. Keys cost nothing, so without the masternode list only
// that tells what one is worth. Everything needs cs_main.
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
// How many of the last 1,000 produced blocks up to that one the key has signed.
int CountSigned(const CKeyID& key, const CBlockIndex& last);
// Whether those who signed the blocks from there to the end signed most of the 1,000 before. Not
// said of a young chain, where a single masternode may have done so.
bool HasMajority(const CBlockIndex& last, const CBlockIndex& end);

// When the block index is unloaded.
void ForgetSigners();
