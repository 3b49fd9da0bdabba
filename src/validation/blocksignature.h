// The signature that binds a produced block to its producer: to change any byte of the block takes
// the producer's key.
//
// It stands at the end of the coinbase's input script and signs the header as it is without it.
#pragma once

#include <cstddef>

class CBlock;
class CKey;
class CKeyID;

// A push and 65 bytes.
inline constexpr size_t BLOCK_SIGNATURE_BYTES = 66;

// Signs a block that is complete otherwise, and renews its Merkle root and hash. False, with the
// block as it was, without a valid key.
bool SignBlock(CBlock& block, const CKey& key);
// Whether it ends in a signature by that key, in the one form that SignBlock writes: in another
// form the same signature would make another block.
bool IsBlockSigned(const CBlock& block, const CKeyID& key);
