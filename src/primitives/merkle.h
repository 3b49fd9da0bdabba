#pragma once

#include <vector>

#include "util/uint256.h"

class CBlock;

// The root of the pairwise double SHA-256 tree over the leaves, zero for none. An odd level repeats
// its last value. *mutated tells whether the leaves themselves held two equal neighbours at some
// level: a list with a repeated tail can have the root of a shorter one.
uint256 ComputeMerkleRoot(std::vector<uint256> leaves, bool* mutated = nullptr);

// The same over the ids of a block's transactions.
uint256 BlockMerkleRoot(const CBlock& block, bool* mutated = nullptr);
