/*
 * Folds a list of hashes in place, level by level, until one is left.
 */
#include "primitives/merkle.h"

#include "crypto/hash.h"
#include "primitives/block.h"

uint256 ComputeMerkleRoot(std::vector<uint256> level, bool* mutated)
{
    bool equalPair = false;
    while (level.size() > 1) {
        size_t parents = 0;
        for (size_t i = 0; i < level.size(); i += 2) {
            const bool paired = i + 1 < level.size();
            const uint256& left = level[i];
            const uint256& right = level[paired ? i + 1 : i];
            // Leaves a, b, c and a, b, c, c share a root; only the second list sets the flag,
            // since an odd value's own repeat is not paired.
            if (paired && left == right) equalPair = true;
            // The parent's slot never lies beyond the left child, so no hash is overwritten before
            // use.
            level[parents++] = Hash(left.begin(), left.end(), right.begin(), right.end());
        }
        level.resize(parents);
    }
    if (mutated) *mutated = equalPair;
    return level.empty() ? uint256() : level[0];
}

uint256 BlockMerkleRoot(const CBlock& block, bool* mutated)
{
    std::vector<uint256> leaves;
    leaves.reserve(block.vtx.size());
    for (const CTransaction& tx : block.vtx) leaves.push_back(tx.GetHash());
    return ComputeMerkleRoot(std::move(leaves), mutated);
}
