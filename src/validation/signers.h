// Who signed the produced blocks of late. Keys cost nothing, so only those count that the chain
// knows. Everything needs cs_main.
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

// Whether the key signed one of the last 1,000 produced blocks up to this one.
bool IsKnownSigner(const CKeyID& key, const CBlockIndex& last);

// When the block index is unloaded.
void ForgetSigners();
