/*
 * Tests the partial merkle trees that prove to a peer which transactions a block holds. Blocks are
 * built, sent through a stream as a peer would receive them, and the extracted root and matches
 * are compared with the block. WireTree sets the fields of a tree directly, so that malformed ones
 * can be decoded too; these must yield a null root.
 */
#include "net/merkleblock.h"

#include <gtest/gtest.h>

#include "net/bloom.h"
#include "primitives/merkle.h"
#include "serialize/streams.h"

namespace
{

CBlock BlockOf(uint32_t transactions)
{
    CBlock block;
    for (uint32_t i = 0; i < transactions; ++i) {
        CMutableTransaction tx;
        // Without distinct lock times the transactions would share one hash.
        tx.nLockTime = i;
        block.vtx.emplace_back(tx);
    }
    block.hashMerkleRoot = BlockMerkleRoot(block);
    return block;
}

// A tree as a peer could send it.
struct WireTree {
    uint32_t transactions;
    std::vector<uint256> hashes;
    std::vector<unsigned char> flags;
    SERIALIZATION_OP { READ_WRITE(self.transactions, self.hashes, self.flags); }
};

template <typename To, typename From>
To Convert(const From& from)
{
    CDataStream s(SER_NETWORK, PROTOCOL_VERSION);
    s << from;
    To to;
    s >> to;
    return to;
}

// Null means that the tree was refused.
uint256 Root(const WireTree& tree)
{
    std::vector<uint256> matches;
    return Convert<CPartialMerkleTree>(tree).ExtractMatches(matches);
}

}  // namespace

TEST(MerkleBlock, ProvesWhatItMatches)
{
    // Counts that are no power of two leave an odd node on some level, which is hashed with
    // itself.
    for (uint32_t count : {1, 2, 3, 4, 7, 8, 17, 100}) {
        const CBlock block = BlockOf(count);
        // None, the last one, every third one, all.
        for (uint32_t step : {0u, count, 3u, 1u}) {
            std::set<uint256> wanted;
            std::vector<uint256> inOrder;
            for (uint32_t i = 0; i < count; ++i) {
                // With step equal to count only i = count - 1 passes; step 3 picks nothing from
                // one or two transactions.
                if (step == 0 || (i + 1) % step != 0) continue;
                wanted.insert(block.vtx[i].GetHash());
                inOrder.push_back(block.vtx[i].GetHash());
            }
            const auto received = Convert<CMerkleBlock>(CMerkleBlock(block, wanted));
            CPartialMerkleTree tree = received.partialTree;
            std::vector<uint256> matches;
            EXPECT_EQ(tree.ExtractMatches(matches), block.hashMerkleRoot) << count << " / " << step;
            // The set is sorted by hash, but matches come in block order.
            EXPECT_EQ(matches, inOrder);
            EXPECT_EQ(received.blockHeader.GetHash(), block.GetHash());
        }
    }
}

TEST(MerkleBlock, HasOneNodeForTheWholeBlockWhenNothingMatches)
{
    const CBlock block = BlockOf(7);
    const auto tree = Convert<WireTree>(CMerkleBlock(block, std::set<uint256>()).partialTree);
    EXPECT_EQ(tree.transactions, 7u);
    EXPECT_EQ(tree.hashes, std::vector<uint256>{block.hashMerkleRoot});
    // A single 0 bit for the root says that nothing below it matches; the rest of the byte is
    // filling.
    EXPECT_EQ(tree.flags, std::vector<unsigned char>{0});
}

TEST(MerkleBlock, ListsWhatAFilterChose)
{
    const CBlock block = BlockOf(5);
    CBloomFilter filter(5, 0.000001, 0, BLOOM_UPDATE_NONE);
    filter.insert(block.vtx[1].GetHash());
    filter.insert(block.vtx[4].GetHash());
    const CMerkleBlock merkleBlock(block, filter);
    const std::vector<std::pair<uint32_t, uint256>> expected = {{1, block.vtx[1].GetHash()},
                                                                {4, block.vtx[4].GetHash()}};
    EXPECT_EQ(merkleBlock.vMatchedTxs, expected);
}

TEST(MerkleBlock, RefusesMalformedTrees)
{
    const uint256 a = uint256S("a"), b = uint256S("b"), c = uint256S("c");
    // Bits are read from the lowest: 1 to descend from the root, then 1 for each matched leaf.
    EXPECT_FALSE(Root({2, {a, b}, {0b111}}).IsNull());
    EXPECT_FALSE(Root({2, {a, b}, {0b11111111}}).IsNull());  // only fills the byte
    // The largest count taken; 33334 is refused below.
    EXPECT_FALSE(Root({33333, {a}, {0}}).IsNull());

    // In the last row 1000 transactions make ten levels above the leaves, and the eight set bits
    // are used up going down the left side before a leaf is reached.
    const WireTree malformed[] = {
        {0, {}, {}},
        {33334, {a}, {0}},
        {0xFFFFFFFF, {a}, {0}},
        {2, {a, b}, {0b111, 0}},                     // a flag byte too many
        {2, {a, b}, {0}},                            // a hash too many
        {2, {a, b, c}, {0b111}},                     // more hashes than transactions
        {2, {a}, {0b111}},                           // a hash too few
        {2, {a, a}, {0b111}},                        // equal siblings
        {20, {a, b, c}, {}},                         // no flags
        {1000, std::vector<uint256>(8, a), {0xFF}},  // the flags end early
    };
    for (const WireTree& tree : malformed) EXPECT_TRUE(Root(tree).IsNull()) << &tree - malformed;
    std::vector<uint256> matches;
    EXPECT_TRUE(CPartialMerkleTree().ExtractMatches(matches).IsNull());
}
