#include "validation/lookups.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "storage/databases.h"
#include "storage/indexrecords.h"
#include "storage/outputs.h"
#include "support/testchain.h"
#include "util/random.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"

namespace
{
class LookupsTest : public ChainTest
{
protected:
    ~LookupsTest() override { fTxIndex = true; }

    // The height of the block that holds the transaction, -1 when it is not found.
    static int Find(const uint256& txid, bool allowSlow = false)
    {
        CTransaction tx;
        uint256 blockHash;
        if (!GetTransaction(txid, tx, Params().GetConsensus(), blockHash, allowSlow)) return -1;
        EXPECT_EQ(tx.GetHash(), txid);
        return LookupBlockIndex(blockHash)->nHeight;
    }
};
}  // namespace

TEST_F(LookupsTest, TransactionsAreFoundByIndexOrByTheirCoins)
{
    chain.Mine(102);
    const CTransaction spent = chain.Coinbase(1);
    const CTransaction spend = chain.Spend(spent);
    chain.Mine(1, {spend});

    EXPECT_EQ(Find(spend.GetHash()), 103);
    EXPECT_EQ(Find(spent.GetHash()), 1);
    EXPECT_EQ(Find(GetRandHash(), true), -1);
    fTxIndex = false;
    EXPECT_EQ(Find(spend.GetHash()), -1);
    EXPECT_EQ(Find(spend.GetHash(), true), 103);
    EXPECT_EQ(Find(spent.GetHash(), true), -1);  // no coins left

    fTxIndex = true;
    std::filesystem::resize_file(GetBlockPosFilename(CDiskBlockPos(0, 0), "blk"), 2000);
    EXPECT_EQ(Find(spend.GetHash()), -1);
    std::filesystem::remove(GetBlockPosFilename(CDiskBlockPos(0, 0), "blk"));
    EXPECT_EQ(Find(spend.GetHash()), -1);
}

TEST_F(LookupsTest, OutputsHaveAHeightWhileUnspent)
{
    chain.Mine(101);
    const CTransaction old = chain.Coinbase(1);
    const CTransaction spend = chain.Spend(old);
    chain.Mine(1, {spend});

    const struct {
        COutPoint outpoint;
        int height, confirmations;
    } cases[] = {
        {COutPoint(spend.GetHash(), 0), 102, 1},
        {COutPoint(spend.GetHash(), 1), -1, -1},
        {COutPoint(old.GetHash(), 0), -1, -1},
        {COutPoint(chain.Coinbase(2).GetHash(), 0), 2, 101},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(GetUTXOHeight(c.outpoint), c.height);
        EXPECT_EQ(GetUTXOConfirmations(c.outpoint), c.confirmations);
        CCoins coins;
        EXPECT_EQ(GetUTXOCoins(c.outpoint, coins), c.height >= 0);
    }
}

// Its coins are marked for erasure, and stay there until the next flush.
TEST_F(LookupsTest, ATransactionWhoseBlockWasTakenBackHasNoHeight)
{
    chain.Mine(101);
    const CTransaction spend = chain.Spend(chain.Coinbase(1));
    CBlockIndex* block = chain.Mine(1, {spend});
    EXPECT_EQ(GetTxHeight(spend.GetHash()), 102);
    FlushStateToDisk();
    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), block));
    EXPECT_EQ(GetTxHeight(spend.GetHash()), g_nChainHeight + 1);
    mempool.clear();
    chain.Mine(2);  // the index still names the old block
    EXPECT_EQ(GetTxHeight(spend.GetHash()), g_nChainHeight + 1);
}

TEST_F(LookupsTest, HashesByHeight)
{
    const CBlockIndex* tip = chain.Mine(3);
    uint256 hash;
    EXPECT_TRUE(GetBlockHash(hash));
    EXPECT_EQ(hash, tip->GetBlockHash());
    EXPECT_TRUE(GetBlockHash(hash, 0));
    EXPECT_EQ(hash, Params().GetConsensus().hashGenesisBlock);
    EXPECT_FALSE(GetBlockHash(hash, 4));
    EXPECT_FALSE(GetBlockHash(hash, -2));
}

TEST_F(LookupsTest, IndexesThatAreOffKnowNothing)
{
    std::vector<uint256> hashes;
    EXPECT_FALSE(GetTimestampIndex(UINT32_MAX, 0, hashes));
    CSpentIndexKey key;
    CSpentIndexValue value;
    EXPECT_FALSE(GetSpentIndex(key, value));
    std::vector<std::pair<CAddressIndexKey, CAmount>> entries;
    EXPECT_FALSE(GetAddressIndex(uint160(), 1, entries));
    std::vector<std::pair<CAddressUnspentKey, CAddressUnspentValue>> outputs;
    EXPECT_FALSE(GetAddressUnspent(uint160(), 1, outputs));
}

TEST_F(LookupsTest, OutputsPayToAnAddressOrNot)
{
    std::string address = "unchanged";
    EXPECT_FALSE(GetTxOutAddress(CTxOut(0, CScript() << OP_RETURN), &address));
    EXPECT_EQ(address, "unchanged");
    EXPECT_TRUE(GetTxOutAddress(CTxOut(0, chain.script), &address));
    EXPECT_EQ(address[0], 'y');
}
