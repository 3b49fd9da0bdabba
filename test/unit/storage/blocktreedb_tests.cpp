/*
 * Tests the block database: entries of the block index with their headers and undo positions,
 * block file records and flags, and the indexes by address, time and spent output. Entries are
 * built with Add, written with Store and read back with Load into the global mapBlockIndex. What
 * the slim entries do not hold, such as the whole header, is handed to db and read through it.
 * Load empties the map first, so tests fetch entries from it anew.
 */
#include "index_fixture.h"
#include "primitives/block.h"
#include "support/heights.h"
#include "util/random.h"

namespace
{
class BlockTree : public IndexTest
{
protected:
    // The map is global and would carry entries over into the next test.
    ~BlockTree() override { mapBlockIndex.clear(); }

    // The parent must have been added before; otherwise the entry gets neither pprev nor a height
    // from it.
    CBlockIndex& Add(const uint256& hash, const CBlockHeaderFields& header)
    {
        CBlockIndex& index = *mapBlockIndex.Add(hash);
        index.nBits = header.nBits;
        if (CBlockIndex* parent = mapBlockIndex.Find(header.hashPrevBlock)) {
            index.pprev = parent;
            index.nHeight = parent->nHeight + 1;
        }
        db.KeepHeader(index, header);
        return index;
    }
    bool Store(const std::vector<const CBlockIndex*>& blocks)
    {
        return db.WriteBatchSync({}, 0, blocks);
    }
    bool Load()
    {
        mapBlockIndex.clear();
        return db.LoadBlockIndexGuts();
    }

    // Made-up entries carry no work.
    static SwitchHeights OnlyProduced()
    {
        SwitchHeights heights;
        heights.startJpos = 0;
        return heights;
    }
};
}  // namespace

TEST_F(BlockTree, StoresEntriesWithWhatTheyHave)
{
    // Has to outlive the calls of Load, which check the entries.
    const ScopedHeights heights(OnlyProduced());
    const CBlockHeaderFields header{
        .nVersion = 5, .hashMerkleRoot = Id(9), .nTime = 77, .nNonce = 88};
    // Ids come in the order of their numbers, parents after their children.
    CBlockIndex& first = Add(Id(2), header);
    CBlockIndex& second = Add(Id(1), {.hashPrevBlock = Id(2)});
    for (CBlockIndex* index : {&first, &second}) {
        index->nTx = 3;
        index->nFile = 4;
        index->nBlockFilePos = 500;
        db.KeepUndoPos(*index, 600);
    }
    first.nStatus = BLOCK_VALID_TREE;
    // Only the undo flag is set, not the one for block data. Load must therefore return the file
    // number 4 and the undo position 600, but 0 in place of the block position 500.
    second.nStatus = BLOCK_VALID_TRANSACTIONS | BLOCK_HAVE_UNDO_DATA;
    EXPECT_EQ(db.ReadHeader(first), header) << "before it is written";
    ASSERT_TRUE(Store({&first, &second}));

    ASSERT_TRUE(Load());
    ASSERT_EQ(mapBlockIndex.size(), 2u);
    // Entries lie in the map with parents first, although Id(1) comes before Id(2) in the
    // database.
    const CBlockIndex& one = mapBlockIndex[0];
    EXPECT_EQ(one.GetBlockHash(), Id(2));
    EXPECT_FALSE(one.pprev);
    EXPECT_EQ(one.nVersion, 5);
    EXPECT_EQ(one.nTime, 77u);
    EXPECT_EQ(one.nTx, 3u);
    EXPECT_EQ(one.nFile, 0) << "a header without data has no place";
    EXPECT_EQ(db.ReadHeader(one), header);
    const CBlockIndex& two = mapBlockIndex[1];
    EXPECT_EQ(two.pprev, &one);
    EXPECT_EQ(two.nHeight, 1);
    EXPECT_EQ(two.nStatus, uint32_t(BLOCK_VALID_TRANSACTIONS | BLOCK_HAVE_UNDO_DATA));
    EXPECT_EQ(two.nFile, 4);
    EXPECT_EQ(two.nBlockFilePos, 0u);
    EXPECT_EQ(db.ReadUndoPos(two), 600u);

    // A later change of the status keeps the rest of the record.
    mapBlockIndex[0].nStatus |= BLOCK_FAILED_SELF;
    ASSERT_TRUE(Store({&mapBlockIndex[0]}));
    ASSERT_TRUE(Load());
    EXPECT_EQ(db.ReadHeader(mapBlockIndex[0]), header);
}

TEST_F(BlockTree, NeedsTheBlocksBelow)
{
    const ScopedHeights heights(OnlyProduced());
    CBlockIndex& root = Add(Id(1), {});
    CBlockIndex& fork = Add(Id(2), {.hashPrevBlock = Id(1)});
    // Gives Id(4) its height of 2 but is not stored itself. On loading, Id(4) lacks its parent,
    // and Id(2) at height 1 must not stand in for it.
    Add(Id(3), {.hashPrevBlock = Id(1)});
    CBlockIndex& high = Add(Id(4), {.hashPrevBlock = Id(3)});
    ASSERT_TRUE(Store({&root, &fork, &high}));
    EXPECT_FALSE(Load()) << "another block lies at the height of its parent";
    // A fresh entry with just the hash will do, as the header is looked up by hash. A missing
    // record throws instead of giving an empty header.
    ASSERT_EQ(db.ReadHeader(CBlockIndex(Id(4))).hashPrevBlock, Id(3));
    EXPECT_THROW(db.ReadHeader(CBlockIndex(Id(3))), dbwrapper_error);
}

TEST_F(BlockTree, MinedBlocksMustHaveTheirWork)
{
    // A real block, since no heights are switched here and the check of work applies.
    const CBlock& genesis = Params().GenesisBlock();
    CBlockIndex& index = Add(genesis.GetHash(), genesis);
    ASSERT_TRUE(Store({&index}));
    EXPECT_TRUE(Load());

    CBlockHeaderFields harder = genesis;
    harder.nBits = 0x1b0404cb;
    // The entry keeps the hash of the genesis block while its header now carries other bits, and
    // that must stop the load.
    db.KeepHeader(mapBlockIndex[0], harder);
    ASSERT_TRUE(Store({&mapBlockIndex[0]}));
    EXPECT_FALSE(Load());
}

TEST_F(BlockTree, ABlockMayBeConnectedBeforeItsEntryIsWritten)
{
    CBlockIndex& index = Add(GetRandHash(), {});
    // Stands for the entry as it was before the block was connected, without the undo flag.
    // Writing it must not lose the position kept since then.
    const CBlockIndex before(index.GetBlockHash());
    db.KeepUndoPos(index, 77);
    index.nStatus |= BLOCK_HAVE_UNDO_DATA;
    // as_const gives both pointers one type, which the braced list needs.
    for (const CBlockIndex* written : {&before, &std::as_const(index)}) {
        ASSERT_TRUE(Store({written}));
        EXPECT_EQ(db.ReadUndoPos(index), 77u);
    }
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
    // Cleared so that the 1234 below can only come from the database.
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
    // The heights cross byte borders: stored with the lowest byte first, 256 would sort before 1,
    // and both order and ranges would break.
    for (const int nHeight : {1, 255, 256, 70000}) {
        batch.WriteAddressIndex({ADDRESS_KEY_HASH, alice, nHeight, 0, Id(nHeight), 0, false},
                                nHeight);
    }
    // Same height but another address, and below it the same address under another type. Either
    // would show up in the range 257 to 300, which must be empty.
    batch.WriteAddressIndex({ADDRESS_KEY_HASH, bob, 300, 0, Id(2), 0, false}, 1);
    batch.WriteAddressIndex({ADDRESS_SCRIPT_HASH, alice, 300, 0, Id(3), 0, true}, -1);
    batch.WriteAddressUnspentIndex({ADDRESS_KEY_HASH, alice, Id(1), 5}, {10, CScript(), 1});
    batch.WriteAddressUnspentIndex({ADDRESS_KEY_HASH, bob, Id(2), 5}, {20, CScript(), 1});
    ASSERT_TRUE(batch.Commit());

    // Both ends are included. An end of 0 means no range at all, so 256 to 0 returns all four
    // heights.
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
    // The last time has its top bit set and would sort first if taken as signed.
    for (const uint32_t nTime : {1u, 256u, 0x80000000u}) {
        batch.WriteTimestampIndex({nTime, Id(nTime & 0xff)});
    }
    batch.WriteSpentIndex({Id(1), 2}, {Id(3), 4, 5, 6, ADDRESS_KEY_HASH, {}});
    ASSERT_TRUE(batch.Commit());

    std::vector<uint256> hashes;
    // The later time comes first and both ends count, giving the records of 1 and 256. With the
    // ends swapped, the call still succeeds but finds nothing.
    EXPECT_TRUE(db.ReadTimestampIndex(256, 1, hashes));
    EXPECT_EQ(hashes.size(), 2u);
    hashes.clear();
    EXPECT_TRUE(db.ReadTimestampIndex(1, 256, hashes));
    EXPECT_TRUE(hashes.empty());
    EXPECT_TRUE(db.ReadTimestampIndex(0xffffffff, 257, hashes));
    EXPECT_EQ(hashes.size(), 1u);

    CSpentIndexValue spent;
    // The output number is part of the key, so output 3 of the same transaction is not found.
    EXPECT_FALSE(db.ReadSpentIndex({Id(1), 3}, spent));
    EXPECT_TRUE(db.ReadSpentIndex({Id(1), 2}, spent));
    EXPECT_EQ(spent.nInput, 4u);
    EXPECT_EQ(spent.nHeight, 5);
}
