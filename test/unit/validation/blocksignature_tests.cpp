// That only its producer can make or change a produced block.
#include "validation/blocksignature.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "keys/key.h"
#include "primitives/merkle.h"
#include "script/standard.h"
#include "serialize/streams.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "support/unsignedblock.h"
#include "util/arith_uint256.h"
#include "util/version.h"
#include "validation/block_check.h"

#include <algorithm>

namespace
{
CKey NewKey()
{
    CKey key;
    key.MakeNewKey(true);
    return key;
}

// The coinbase pays a thief's key, which signs the block.
CBlock Steal(const CBlock& block)
{
    const CKey thief = NewKey();
    CBlock stolen = WithoutSignature(block);
    CMutableTransaction coinbase(stolen.vtx[0]);
    coinbase.vout[0].scriptPubKey = GetScriptForDestination(thief.GetPubKey().GetID());
    stolen.vtx[0] = coinbase;
    SignBlock(stolen, thief);
    return stolen;
}

class BlockSignatureTest : public testing::Test
{
protected:
    BlockSignatureTest() { chain.Mine(g_nStartJPOSHeight + 1); }

    static std::string Check(const CBlock& block)
    {
        CValidationState state;
        return CheckBlock(block, chainActive.Height() + 1, state) ? "" : state.GetRejectReason();
    }
    static bool IsMarked(const CBlock& block)
    {
        LOCK(cs_main);
        const CBlockIndex* index = LookupBlockIndex(block.GetHash());
        return index && (index->nStatus & BLOCK_FAILED_MASK);
    }

    const ScopedHeights heights{LowHeights()};
    TestChain chain;
};
}  // namespace

TEST_F(BlockSignatureTest, CoversEveryByte)
{
    const CBlock block = chain.MakeBlock({chain.Spend(chain.Coinbase(1))});
    ASSERT_EQ(Check(block), "");
    CDataStream bytes(SER_NETWORK, PROTOCOL_VERSION);
    bytes << block;
    int parsed = 0;
    for (size_t i = 0; i < bytes.size(); ++i) {
        CDataStream changed = bytes;
        changed[i] ^= 1;
        CBlock copy;
        try {
            changed >> copy;
        } catch (const std::exception&) {
            continue;
        }
        ++parsed;
        EXPECT_NE(Check(copy), "") << i;
        // An attacker who changes a block makes its header fit.
        copy.hashMerkleRoot = BlockMerkleRoot(copy);
        copy.UpdateHash();
        EXPECT_TRUE(Check(copy) != "" || copy.GetHash() == block.GetHash()) << i;
    }
    EXPECT_GT(parsed, 400);
}

TEST_F(BlockSignatureTest, HasOneForm)
{
    const CBlock block = chain.MakeBlock();
    const CScript script = block.vtx[0].vin[0].scriptSig;
    const auto signature = script.end() - (BLOCK_SIGNATURE_BYTES - 1);
    const arith_uint256 order = UintToArith256(
        uint256S("fffffffffffffffffffffffffffffffebaaedce6af48a03bbfd25e8cd0364141"));
    uint256 s;
    std::reverse_copy(script.end() - uint256::WIDTH, script.end(), s.begin());
    const uint256 otherS = ArithToUint256(order - UintToArith256(s));

    for (int form = 0; form < 64; ++form) {
        CScript other = script;
        unsigned char& head = other[signature - script.begin()];
        head += 8 * (form / 2);
        if (form % 2 == 1) {
            head = 27 + ((head - 27) ^ 1);
            std::reverse_copy(otherS.begin(), otherS.end(), other.end() - uint256::WIDTH);
        }
        EXPECT_EQ(Check(WithScript(block, other)), form == 0 ? "" : "bad-blocksignature") << form;
    }
}

TEST_F(BlockSignatureTest, AStrangersBlockIsRefusedForGood)
{
    const CBlock honest = chain.MakeBlock();
    const CBlock stolen = Steal(honest);
    EXPECT_FALSE(chain.Submit(stolen));
    EXPECT_EQ(chain.RejectReason(), "bad-blocksignature");
    EXPECT_EQ(LookupBlockIndex(stolen.GetHash()), nullptr) << "came whole, so it leaves no header";

    chain.SubmitHeader(stolen);
    EXPECT_FALSE(chain.Submit(stolen));
    EXPECT_TRUE(IsMarked(stolen));
    EXPECT_TRUE(chain.Submit(honest)) << chain.RejectReason();
}

TEST_F(BlockSignatureTest, ASpoiltCopyDoesNotHarmTheBlock)
{
    for (const bool headerFirst : {false, true}) {
        const CBlock honest = chain.MakeBlock();
        if (headerFirst) chain.SubmitHeader(honest);
        CBlock spoilt = honest;
        CMutableTransaction coinbase(spoilt.vtx[0]);
        coinbase.vin[0].scriptSig.back() ^= 1;
        spoilt.vtx[0] = coinbase;
        EXPECT_FALSE(chain.Submit(spoilt));
        EXPECT_EQ(chain.RejectReason(), "bad-txnmrklroot");
        EXPECT_FALSE(IsMarked(honest));
        EXPECT_TRUE(chain.Submit(honest)) << chain.RejectReason();
        EXPECT_EQ(chainActive.Tip()->GetBlockHash(), honest.GetHash());
    }
}

TEST_F(BlockSignatureTest, TheRuleBeginsAtItsHeight)
{
    SwitchHeights later;
    later.signedBlocks = chainActive.Height() + 2;
    const auto submitUnsigned = [&] {
        const CBlock block = WithoutSignature(chain.MakeBlock());
        return chain.Submit(block);
    };
    {
        const ScopedHeights scope(later);
        SelectParams("regtest");
        EXPECT_TRUE(submitUnsigned()) << chain.RejectReason();
        EXPECT_FALSE(submitUnsigned());
    }
    SelectParams("regtest");
}
