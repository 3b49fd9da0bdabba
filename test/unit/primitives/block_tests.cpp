/*
 * Pins the header hash, the byte layout of blocks and locators, and the Merkle root to known
 * values. KnownHeader() fills in the fields and KNOWN_HASH is the result that the header and block
 * cases expect from them. The Merkle cases build their expected roots by hand with Pair(), so they
 * do not depend on the function under test.
 */
#include "primitives/block.h"

#include <gtest/gtest.h>

#include "crypto/hash.h"
#include "primitives/merkle.h"
#include "serialize/streams.h"
#include "util/strencodings.h"

namespace
{
CBlockHeader KnownHeader()
{
    CBlockHeader header;
    header.nVersion = 1;
    header.hashMerkleRoot =
        uint256S("e0028eb9648db56b1ac77cf090b99048a8007e2bb64b68f092c03c7f56a662c7");
    header.nTime = 1390095618;
    header.nBits = 0x1e0ffff0;
    header.nNonce = 28917698;
    return header;
}

const uint256 KNOWN_HASH =
    uint256S("00000ffd590b1485b3caadc19b22e6379c733355108f107a430458cdf3407ab6");

// Hashes the 64 bytes of two child nodes, left one first. Swapping the arguments gives a different
// parent.
uint256 Pair(const uint256& left, const uint256& right)
{
    return Hash(left.begin(), left.end(), right.begin(), right.end());
}
}  // namespace

TEST(BlockHeader, HashFollowsEveryChange)
{
    CBlockHeader header = KnownHeader();
    EXPECT_EQ(header.GetHash(), KNOWN_HASH);
    header.UpdateHash();
    EXPECT_EQ(header.GetHash(), KNOWN_HASH);

    // The remembered hash must not outlive any field that it covers.
    const std::function<void(CBlockHeader&)> changes[] = {
        [](CBlockHeader& h) { ++h.nVersion; },
        [](CBlockHeader& h) { h.hashPrevBlock = KNOWN_HASH; },
        [](CBlockHeader& h) { h.hashMerkleRoot.SetNull(); },
        [](CBlockHeader& h) { ++h.nTime; },
        [](CBlockHeader& h) { ++h.nBits; },
        [](CBlockHeader& h) { ++h.nNonce; },
    };
    for (const auto& change : changes) {
        CBlockHeader changed = header;
        change(changed);
        // Read before UpdateHash(), because a stale remembered value would still equal KNOWN_HASH
        // here. The read after UpdateHash() must then agree with this one.
        const uint256 hash = changed.GetHash();
        EXPECT_NE(hash, KNOWN_HASH);
        changed.UpdateHash();
        EXPECT_EQ(changed.GetHash(), hash);
    }
    header.SetNull();
    EXPECT_EQ(header.GetHash(), CBlockHeader().GetHash());
    EXPECT_FALSE(header.GetHash().IsNull());
}

TEST(Block, WireFormat)
{
    CBlock block(KnownHeader());
    // 80 header bytes and one byte for the transaction count of zero.
    EXPECT_EQ(GetSerializeSize(block, SER_NETWORK, PROTOCOL_VERSION), 81U);
    block.vtx.emplace_back(CMutableTransaction());
    // This flag and the superblock payments live in memory only: neither adds a byte to the
    // expected hex, and the copy read back has both at their defaults.
    block.fBlockChecked = true;
    block.voutSuperblockPayments.emplace_back();

    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << block;
    // uint256S() takes text with the last stored byte first, so the root e0028e... goes out as
    // c762a6.... The tail 01 67000000 00 00 00000000 is one transaction of version 103 without
    // inputs or outputs and with a zero lock time.
    EXPECT_EQ(HexStr(stream.begin(), stream.end()),
              "01000000" + std::string(64, '0') +
                  "c762a6567f3cc092f0684bb62b7e00a84890b990f07cc71a6bb58d64b98e02e0022ddb52f0ff0f1e"
                  "c23fb9010167000000000000000000");
    CBlock copy;
    stream >> copy;
    EXPECT_EQ(copy.GetHash(), KNOWN_HASH);
    EXPECT_EQ(copy.vtx.at(0).GetHash(), block.vtx[0].GetHash());
    EXPECT_FALSE(copy.fBlockChecked);
    EXPECT_TRUE(copy.voutSuperblockPayments.empty());

    block.SetNull();
    EXPECT_TRUE(block.vtx.empty() && block.txoutMasternodePayment.IsNull() && !block.fBlockChecked);
}

TEST(BlockLocator, VersionIsNotHashed)
{
    const CBlockLocator locator({KNOWN_HASH});
    CDataStream network(SER_NETWORK, 70210);
    network << locator;
    // 70210 is 0x11242, stored low byte first as 42120100, and 01 counts the hashes. With the
    // 32-byte hash that makes 37 bytes; SER_GETHASH drops the four of the version and leaves 33.
    EXPECT_EQ(HexStr(network.begin(), network.begin() + 5), "4212010001");
    EXPECT_EQ(network.size(), 37U);
    CBlockLocator copy;
    network >> copy;
    EXPECT_EQ(copy.vHave, locator.vHave);
    EXPECT_EQ(GetSerializeSize(locator, SER_GETHASH, 70210), 33U);
}

TEST(MerkleRoot, Trees)
{
    const uint256 a = uint256S("a"), b = uint256S("b"), c = uint256S("c"), d = uint256S("d"),
                  e = uint256S("e");
    // A level with an odd number of nodes pairs its last node with itself. Five leaves give ab, cd
    // and ee, and ee is doubled again one level up. So {a, b, c} and {a, b, c, c} share a root,
    // and only the mutated flag tells them apart.
    const uint256 ab = Pair(a, b), cc = Pair(c, c), cd = Pair(c, d), ee = Pair(e, e);
    const struct {
        std::vector<uint256> leaves;
        uint256 root;
        bool mutated;
    } cases[] = {
        {{}, uint256(), false},
        {{a}, a, false},
        {{a, a}, Pair(a, a), true},
        {{a, b, c}, Pair(ab, cc), false},
        {{a, b, c, c}, Pair(ab, cc), true},
        {{a, b, c, d, e}, Pair(Pair(ab, cd), Pair(ee, ee)), false},
        {{a, b, c, d, e, e}, Pair(Pair(ab, cd), Pair(ee, ee)), true},
        // Equal pairs count above the leaves too.
        {{a, b, a, b}, Pair(ab, ab), true},
    };
    for (const auto& test : cases) {
        // Starts as the opposite of the expected answer, so the function has to write the flag in
        // both cases.
        bool mutated = !test.mutated;
        EXPECT_EQ(ComputeMerkleRoot(test.leaves, &mutated), test.root) << test.leaves.size();
        EXPECT_EQ(mutated, test.mutated) << test.leaves.size();
    }

    CBlock block;
    block.vtx.emplace_back(CMutableTransaction());
    EXPECT_EQ(BlockMerkleRoot(block), block.vtx[0].GetHash());
}
