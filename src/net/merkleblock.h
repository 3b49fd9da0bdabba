// The proof that some transactions are in a block, for clients that know only its header.
#pragma once

#include <cstdint>
#include <set>
#include <utility>
#include <vector>

#include "primitives/block.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

class CBloomFilter;

// The part of a block's Merkle tree that is needed to compute the root from the matched
// transactions: depth first, a flag for each node that is visited and a hash for each where the
// visit ends (BIP37).
class CPartialMerkleTree
{
public:
    // A tree of nothing, which proves nothing.
    CPartialMerkleTree() = default;
    // Of all transactions of the block and whether each is matched.
    CPartialMerkleTree(const std::vector<uint256>& txids, const std::vector<bool>& matches);

    // Gives the root, to be compared with that of the header, and the matched transactions in block
    // order. Zero when the tree is malformed: then the matches mean nothing.
    uint256 ExtractMatches(std::vector<uint256>& matches);
    // What the tree says of its block. The root does not vouch for it.
    uint32_t GetTxCount() const { return nTxCount; }

    SERIALIZATION_OP
    {
        READ_WRITE(self.nTxCount, self.vNodeHashes);
        if constexpr (action.ForRead()) {
            std::vector<unsigned char> bytes;
            READ_WRITE(bytes);
            self.SetFlagBytes(bytes);
            self.fMalformed = false;
        } else {
            READ_WRITE(self.GetFlagBytes());
        }
    }

private:
    struct Builder;
    struct Position {
        size_t bits = 0;
        size_t hashes = 0;
    };

    uint32_t TreeWidthAt(int height) const
    {
        return (nTxCount + (uint64_t(1) << height) - 1) >> height;
    }
    int TreeHeight() const;
    void TraverseAndBuild(const Builder& levels, int height, uint32_t pos);
    uint256 TraverseAndExtract(int height, uint32_t pos, Position& used,
                               std::vector<uint256>& matches);
    std::vector<unsigned char> GetFlagBytes() const;
    void SetFlagBytes(const std::vector<unsigned char>& bytes);

    uint32_t nTxCount = 0;
    std::vector<bool> vFlagBits;
    std::vector<uint256> vNodeHashes;
    bool fMalformed = true;
};

// A block with only the transactions that a light client's filter matches.
class CMerkleBlock
{
public:
    CBlockHeader blockHeader;
    CPartialMerkleTree partialTree;
    // Index in the block and id; only filled when a filter chose them, and not sent.
    std::vector<std::pair<uint32_t, uint256>> vMatchedTxs;

    CMerkleBlock() = default;
    // The filter may grow, see CBloomFilter::IsRelevantAndUpdate.
    CMerkleBlock(const CBlock& block, CBloomFilter& filter);
    CMerkleBlock(const CBlock& block, const std::set<uint256>& txids);

    SERIALIZATION_OP { READ_WRITE(self.blockHeader, self.partialTree); }
};
