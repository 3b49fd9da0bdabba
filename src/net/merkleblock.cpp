#include "net/merkleblock.h"

#include "crypto/hash.h"
#include "net/bloom.h"

namespace
{

// No valid block has more: it would not fit.
constexpr uint32_t MAX_BLOCK_TRANSACTIONS = 33333;

uint256 HashPair(const uint256& left, const uint256& right)
{
    return Hash(left.begin(), left.end(), right.begin(), right.end());
}

}  // namespace

// Every level of the full tree, the transactions first.
struct CPartialMerkleTree::Builder {
    std::vector<std::vector<uint256>> hashes;
    std::vector<std::vector<bool>> matched;

    Builder(const std::vector<uint256>& txids, const std::vector<bool>& matches, int height)
        : hashes{txids}, matched{matches}
    {
        for (int level = 0; level < height; ++level) {
            const std::vector<uint256>& below = hashes[level];
            std::vector<uint256> nodes;
            std::vector<bool> flags;
            for (size_t left = 0; left < below.size(); left += 2) {
                // A node without a right child pairs the left one with itself.
                const size_t right = std::min(left + 1, below.size() - 1);
                nodes.push_back(HashPair(below[left], below[right]));
                flags.push_back(matched[level][left] || matched[level][right]);
            }
            hashes.push_back(std::move(nodes));
            matched.push_back(std::move(flags));
        }
    }
};

CPartialMerkleTree::CPartialMerkleTree(const std::vector<uint256>& txids,
                                       const std::vector<bool>& matches)
    : nTxCount(txids.size()), fMalformed(false)
{
    const int height = TreeHeight();
    if (nTxCount != 0) TraverseAndBuild(Builder(txids, matches, height), height, 0);
}

int CPartialMerkleTree::TreeHeight() const
{
    int height = 0;
    while (TreeWidthAt(height) > 1) ++height;
    return height;
}

void CPartialMerkleTree::TraverseAndBuild(const Builder& levels, int height, uint32_t pos)
{
    const bool parentOfMatch = levels.matched[height][pos];
    vFlagBits.push_back(parentOfMatch);
    if (height == 0 || !parentOfMatch) {
        vNodeHashes.push_back(levels.hashes[height][pos]);
        return;
    }
    TraverseAndBuild(levels, height - 1, 2 * pos);
    if (2 * pos + 1 < TreeWidthAt(height - 1)) TraverseAndBuild(levels, height - 1, 2 * pos + 1);
}

uint256 CPartialMerkleTree::TraverseAndExtract(int height, uint32_t pos, Position& used,
                                               std::vector<uint256>& matches)
{
    if (used.bits == vFlagBits.size()) {
        fMalformed = true;
        return uint256();
    }
    const bool parentOfMatch = vFlagBits[used.bits++];
    if (height == 0 || !parentOfMatch) {
        if (used.hashes == vNodeHashes.size()) {
            fMalformed = true;
            return uint256();
        }
        const uint256& hash = vNodeHashes[used.hashes++];
        if (parentOfMatch) matches.push_back(hash);
        return hash;
    }
    const uint256 left = TraverseAndExtract(height - 1, 2 * pos, used, matches);
    if (2 * pos + 1 >= TreeWidthAt(height - 1)) return HashPair(left, left);
    const uint256 right = TraverseAndExtract(height - 1, 2 * pos + 1, used, matches);
    // Equal children would let a shorter list of transactions have the same root.
    if (right == left) fMalformed = true;
    return HashPair(left, right);
}

uint256 CPartialMerkleTree::ExtractMatches(std::vector<uint256>& matches)
{
    matches.clear();
    if (nTxCount == 0 || nTxCount > MAX_BLOCK_TRANSACTIONS || vNodeHashes.size() > nTxCount ||
        vFlagBits.size() < vNodeHashes.size()) {
        return uint256();
    }
    Position used;
    const uint256 root = TraverseAndExtract(TreeHeight(), 0, used, matches);
    // Only the bits that fill up the last byte may be left over.
    if (fMalformed || (used.bits + 7) / 8 != (vFlagBits.size() + 7) / 8 ||
        used.hashes != vNodeHashes.size()) {
        return uint256();
    }
    return root;
}

std::vector<unsigned char> CPartialMerkleTree::GetFlagBytes() const
{
    std::vector<unsigned char> bytes((vFlagBits.size() + 7) / 8);
    for (size_t i = 0; i < vFlagBits.size(); ++i) bytes[i / 8] |= vFlagBits[i] << i % 8;
    return bytes;
}

void CPartialMerkleTree::SetFlagBytes(const std::vector<unsigned char>& bytes)
{
    vFlagBits.resize(bytes.size() * 8);
    for (size_t i = 0; i < vFlagBits.size(); ++i) vFlagBits[i] = bytes[i / 8] >> i % 8 & 1;
}

CMerkleBlock::CMerkleBlock(const CBlock& block, CBloomFilter& filter) : blockHeader(block)
{
    std::vector<uint256> txids;
    std::vector<bool> matches;
    for (const CTransaction& tx : block.vtx) {
        matches.push_back(filter.IsRelevantAndUpdate(tx));
        if (matches.back()) vMatchedTxs.emplace_back(txids.size(), tx.GetHash());
        txids.push_back(tx.GetHash());
    }
    partialTree = CPartialMerkleTree(txids, matches);
}

CMerkleBlock::CMerkleBlock(const CBlock& block, const std::set<uint256>& txids) : blockHeader(block)
{
    std::vector<uint256> all;
    std::vector<bool> matches;
    for (const CTransaction& tx : block.vtx) {
        matches.push_back(txids.count(tx.GetHash()) != 0);
        all.push_back(tx.GetHash());
    }
    partialTree = CPartialMerkleTree(all, matches);
}
