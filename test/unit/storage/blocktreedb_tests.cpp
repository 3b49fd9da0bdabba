#include "consensus/heights.h"
#include "index_fixture.h"
#include "primitives/block.h"

namespace
{
class BlockTree : public IndexTest
{
protected:
    // Entries as the tree in memory owns them.
    CBlockIndex* Insert(const uint256& hash)
    {
        if (hash.IsNull()) return nullptr;
        const auto [entry, fNew] = entries.try_emplace(hash);
        if (fNew) entry->second.pBlockHash = &entry->first;
        return &entry->second;
    }
    // An entry that needs no proof of work.
    CBlockIndex& Add(int n, CBlockIndex* pprev)
    {
        CBlockIndex& index = *Insert(Id(n));
        index.pprev = pprev;
        index.nHeight = g_nStartJPOSHeight + n;
        return index;
    }
    bool Store()
    {
        std::vector<const CBlockIndex*> blocks;
        for (const auto& [hash, index] : entries) blocks.push_back(&index);
        return db.WriteBatchSync({}, 0, blocks);
    }
    bool Load()
    {
        entries.clear();
        return db.LoadBlockIndexGuts([this](const uint256& hash) { return Insert(hash); });
    }

    std::map<uint256, CBlockIndex> entries;
};
}  // namespace

TEST_F(BlockTree, StoresEntriesWithWhatTheyHave)
{
    CBlockIndex& first = Add(1, nullptr);
    first.nTime = 77;
    first.nNonce = 88;
    first.hashMerkleRoot = Id(9);
    CBlockIndex& second = Add(2, &first);
    for (CBlockIndex* index : {&first, &second}) {
        index->nTx = 3;
        index->nFile = 4;
        index->nBlockFilePos = 500;
        index->nUndoFilePos = 600;
    }
    first.nStatus = BLOCK_VALID_TREE;
    second.nStatus = BLOCK_VALID_TRANSACTIONS | BLOCK_HAVE_UNDO_DATA;
    ASSERT_TRUE(Store());

    ASSERT_TRUE(Load());
    ASSERT_EQ(entries.size(), 2u);
    const CBlockIndex& one = entries.at(Id(1));
    EXPECT_EQ(one.pprev, nullptr);
    EXPECT_EQ(one.nTime, 77u);
    EXPECT_EQ(one.nNonce, 88u);
    EXPECT_EQ(one.hashMerkleRoot, Id(9));
    EXPECT_EQ(one.nTx, 3u);
    EXPECT_EQ(one.nFile, 0) << "a header without data has no place";
    const CBlockIndex& two = entries.at(Id(2));
    EXPECT_EQ(two.pprev, &one);
    EXPECT_EQ(two.nHeight, g_nStartJPOSHeight + 2);
    EXPECT_EQ(two.nStatus, uint32_t(BLOCK_VALID_TRANSACTIONS | BLOCK_HAVE_UNDO_DATA));
    EXPECT_EQ(two.nFile, 4);
    EXPECT_EQ(two.nBlockFilePos, 0u);
    EXPECT_EQ(two.nUndoFilePos, 600u);
}

TEST_F(BlockTree, MinedBlocksMustHaveTheirWork)
{
    CBlockIndex& genesis = *Insert(Params().GetConsensus().hashGenesisBlock);
    genesis.nBits = Params().GenesisBlock().nBits;
    ASSERT_TRUE(Store());
    EXPECT_TRUE(Load());

    entries.begin()->second.nBits = 0x1b0404cb;
    ASSERT_TRUE(Store());
    EXPECT_FALSE(Load());
}

TEST_F(BlockTree, BlockFilesAndFlags)
{
    CBlockFileInfo info;
    int nFile = 7;
    bool fFlag = true;
    EXPECT_FALSE(db.ReadLastBlockFile(nFile));
    EXPECT_FALSE(db.ReadBlockFileInfo(3, info));
    EXPECT_FALSE(db.ReadFlag("txindex", fFlag));
    EXPECT_TRUE(fFlag);

    info.nDataSize = 1234;
    EXPECT_TRUE(db.WriteBatchSync({{3, &info}}, 3, {}));
    info.SetNull();
    EXPECT_TRUE(db.ReadLastBlockFile(nFile));
    EXPECT_EQ(nFile, 3);
    EXPECT_TRUE(db.ReadBlockFileInfo(3, info));
    EXPECT_EQ(info.nDataSize, 1234u);

    EXPECT_TRUE(db.WriteFlag("txindex", false));
    EXPECT_TRUE(db.ReadFlag("txindex", fFlag));
    EXPECT_FALSE(fFlag);
    for (const bool fReindexing : {true, false}) {
        EXPECT_TRUE(db.WriteReindexing(fReindexing));
        EXPECT_TRUE(db.ReadReindexing(fFlag));
        EXPECT_EQ(fFlag, fReindexing);
    }
}

TEST_F(BlockTree, AddressRanges)
{
    uint160 alice, bob;
    alice.data[0] = 1;
    bob.data[0] = 2;
    CBlockIndexBatch batch = Connect(db, 1);
    for (const int nHeight : {1, 255, 256, 70000}) {
        batch.WriteAddressIndex({ADDRESS_KEY_HASH, alice, nHeight, 0, Id(nHeight), 0, false},
                                nHeight);
    }
    batch.WriteAddressIndex({ADDRESS_KEY_HASH, bob, 300, 0, Id(2), 0, false}, 1);
    batch.WriteAddressIndex({ADDRESS_SCRIPT_HASH, alice, 300, 0, Id(3), 0, true}, -1);
    batch.UpdateAddressUnspentIndex({ADDRESS_KEY_HASH, alice, Id(1), 5}, {10, CScript(), 1});
    batch.UpdateAddressUnspentIndex({ADDRESS_KEY_HASH, bob, Id(2), 5}, {20, CScript(), 1});
    ASSERT_TRUE(batch.Commit());

    const struct {
        int nStart, nEnd;
        std::vector<int> heights;
    } cases[] = {
        {0, 0, {1, 255, 256, 70000}},   {255, 256, {255, 256}}, {0, 256, {1, 255, 256}},
        {256, 0, {1, 255, 256, 70000}}, {257, 300, {}},
    };
    for (const auto& c : cases) {
        std::vector<std::pair<CAddressIndexKey, CAmount>> changes;
        EXPECT_TRUE(db.ReadAddressIndex(alice, ADDRESS_KEY_HASH, changes, c.nStart, c.nEnd));
        std::vector<int> heights;
        for (const auto& [key, nAmount] : changes) heights.push_back(key.nHeight);
        EXPECT_EQ(heights, c.heights) << c.nStart << " to " << c.nEnd;
    }
    std::vector<std::pair<CAddressUnspentKey, CAddressUnspentValue>> unspent;
    EXPECT_TRUE(db.ReadAddressUnspentIndex(alice, ADDRESS_KEY_HASH, unspent));
    ASSERT_EQ(unspent.size(), 1u);
    EXPECT_EQ(unspent[0].second.nAmount, 10);
    EXPECT_EQ(unspent[0].first.nOutput, 5u);
}

TEST_F(BlockTree, TimesAndSpentOutputs)
{
    CBlockIndexBatch batch = Connect(db, 1);
    for (const uint32_t nTime : {1u, 256u, 0x80000000u}) {
        batch.WriteTimestampIndex({nTime, Id(nTime & 0xff)});
    }
    batch.UpdateSpentIndex({Id(1), 2}, {Id(3), 4, 5, 6, ADDRESS_KEY_HASH, {}});
    ASSERT_TRUE(batch.Commit());

    std::vector<uint256> hashes;
    EXPECT_TRUE(db.ReadTimestampIndex(256, 1, hashes));
    EXPECT_EQ(hashes.size(), 2u);
    hashes.clear();
    EXPECT_TRUE(db.ReadTimestampIndex(1, 256, hashes));
    EXPECT_TRUE(hashes.empty());
    EXPECT_TRUE(db.ReadTimestampIndex(0xffffffff, 257, hashes));
    EXPECT_EQ(hashes.size(), 1u);

    CSpentIndexValue spent;
    EXPECT_FALSE(db.ReadSpentIndex({Id(1), 3}, spent));
    EXPECT_TRUE(db.ReadSpentIndex({Id(1), 2}, spent));
    EXPECT_EQ(spent.nInput, 4u);
    EXPECT_EQ(spent.nHeight, 5);
}
