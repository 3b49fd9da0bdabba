/*
 * Exercises BlockAhead, which reads a block on a script check thread and verifies its signatures
 * while the block waits for its turn. A test submits the header, hands over a reader with Begin
 * under cs_main, wakes a thread and later asks Take for the block. Take gives null when nobody has
 * begun to read or when what was read is not the announced block. The threads run beside the test,
 * so Start waits until reading has begun.
 */
#include "validation/ahead.h"

#include "chain/chain.h"
#include "consensus/limits.h"
#include "script/interpreter.h"
#include "script/standard.h"
#include "storage/coins.h"
#include "storage/outputs.h"
#include "support/scriptcheckers.h"
#include "support/testchain.h"
#include "support/testpeer.h"
#include "validation/connect.h"

#include <atomic>
#include <memory>
#include <stdexcept>
#include <vector>

namespace
{
void ReadNothing(CBlock&) {}

class AheadTest : public ChainTest
{
protected:
    AheadTest() { chain.Mine(105); }

    // The bytes may be those of another block.
    std::shared_ptr<BlockAhead> Begin(const CBlock& block, BlockAhead::Reader read)
    {
        const CBlockIndex* index = chain.SubmitHeader(block);
        LOCK(cs_main);
        // Null when this block waits already or when there is no room for another one.
        const auto ahead = BlockAhead::Begin(*index, MAX_BLOCK_BYTES, std::move(read));
        BlockAhead::CallThread();
        return ahead;
    }
    // The same once a thread has begun to read.
    std::shared_ptr<BlockAhead> Start(const CBlock& block, const BlockAhead::Reader& read)
    {
        // Shared with the reader, which runs on another thread and may outlast this call.
        const auto begun = std::make_shared<std::atomic<bool>>(false);
        const auto reader = [begun, read](CBlock& target) {
            *begun = true;
            read(target);
        };
        // A thread may still hold the one before.
        std::shared_ptr<BlockAhead> ahead;
        EXPECT_TRUE(WaitUntil([&] { return (ahead = Begin(block, reader)) != nullptr; }));
        // Take gives up on a block that nobody has begun, so a test that expects its contents must
        // not ask earlier.
        EXPECT_TRUE(WaitUntil([&] { return begun->load(); }));
        return ahead;
    }
    std::shared_ptr<BlockAhead> Start(const CBlock& block)
    {
        return Start(block, [block](CBlock& target) { target = block; });
    }

    CTransaction Forge(int height) const
    {
        CMutableTransaction tx(chain.Spend(chain.Coinbase(height)));
        // Lowering the value after signing breaks the signature, while the outputs still stay
        // within what is spent, so the signature alone is wrong.
        tx.vout[0].nValue -= 1;
        return tx;
    }
};
}  // namespace

TEST_F(AheadTest, SignaturesAreVerifiedWhileABlockWaits)
{
    const ScriptCheckers checkers(3);
    const CBlock block = chain.MakeBlock({Forge(1), chain.Spend(chain.Coinbase(2))});
    const auto ahead = Start(block);
    ASSERT_TRUE(ahead->Take());
    EXPECT_EQ(ahead->Take()->GetHash(), block.GetHash());

    const auto isVerified = [&](size_t place, const CScript& script, unsigned int flags) {
        const CTxOut out(1, script);
        return ahead->IsVerified(place, block.vtx[place], {{&out, 1, false}}, flags);
    };
    // Verification goes on after Take returns, hence the wait. With place 2 known to be verified,
    // its refusals below come from the other script, flags or transaction.
    ASSERT_TRUE(WaitUntil([&] { return isVerified(2, chain.script, SCRIPT_VERIFY_P2SH); }));
    EXPECT_FALSE(isVerified(1, chain.script, SCRIPT_VERIFY_P2SH)) << "forged";
    EXPECT_FALSE(isVerified(2, GetScriptForDestination(CKeyID()), SCRIPT_VERIFY_P2SH))
        << "spends another output";
    EXPECT_FALSE(isVerified(2, chain.script, STANDARD_VERIFY_FLAGS)) << "stricter than any block";
    EXPECT_FALSE(ahead->IsVerified(2, block.vtx[1], {}, 0)) << "another transaction";
}

TEST_F(AheadTest, WhatWaitsIsJudgedAsEver)
{
    const ScriptCheckers checkers(3);
    const CBlock forged = chain.MakeBlock({chain.Spend(chain.Coinbase(2)), Forge(1)});
    auto ahead = Start(forged);
    ASSERT_TRUE(ahead->Take());
    // What was verified ahead must not excuse the forged signature: the tip stays at 105 and the
    // block is marked as failed.
    chain.Submit(*ahead->Take());
    EXPECT_EQ(chainActive.Height(), 105);
    EXPECT_TRUE(LookupBlockIndex(forged.GetHash())->nStatus & BLOCK_FAILED_SELF);

    const CBlock good = chain.MakeBlock({chain.Spend(chain.Coinbase(2))});
    ahead = Start(good);
    ASSERT_TRUE(ahead->Take());
    EXPECT_TRUE(chain.Submit(*ahead->Take())) << chain.RejectReason();
    EXPECT_EQ(chainActive.Tip()->GetBlockHash(), good.GetHash());
}

TEST_F(AheadTest, WhatIsNotThisBlockIsLeftToItsOwner)
{
    const ScriptCheckers checkers(2);
    const CBlock block = chain.MakeBlock({chain.Spend(chain.Coinbase(2))});
    // The header stays the same, so the hash alone does not tell this block from the right one.
    CBlock changed = block;
    changed.vtx.push_back(chain.Spend(chain.Coinbase(3)));
    const BlockAhead::Reader CASES[] = {
        [](CBlock&) { throw std::runtime_error("ends too early"); },
        ReadNothing,
        [changed](CBlock& target) { target = changed; },
        [other = chain.MakeBlock()](CBlock& target) { target = other; },
    };
    for (const BlockAhead::Reader& read : CASES) {
        EXPECT_FALSE(Start(block, read)->Take());
    }
}

TEST_F(AheadTest, AnOwnerWhoLetsGoLeavesNothingBehind)
{
    nScriptCheckThreads = 2;  // but none of them is started
    // Counts the reads, and its use count shows whether a reader is still kept somewhere: 1 means
    // that just this pointer is left.
    const auto read = std::make_shared<int>();
    const CBlock block = chain.MakeBlock();
    const auto begin = [&] { return Begin(block, [read](CBlock&) { ++*read; }); };
    std::vector<std::shared_ptr<BlockAhead>> others;
    auto ahead = begin();
    ASSERT_TRUE(ahead);
    EXPECT_FALSE(begin()) << "waits already";
    while (const auto other = Begin(chain.MakeBlock(), ReadNothing)) others.push_back(other);
    EXPECT_LT(others.size(), 10);
    EXPECT_FALSE(BlockAhead::HasRoom(MAX_BLOCK_BYTES));
    EXPECT_EQ(BlockAhead::Find(block.GetHash()), ahead);

    ahead.reset();
    EXPECT_EQ(read.use_count(), 1);
    EXPECT_FALSE(BlockAhead::Find(block.GetHash()));
    EXPECT_TRUE(BlockAhead::HasRoom(MAX_BLOCK_BYTES));
    ahead = begin();
    ASSERT_TRUE(ahead);
    EXPECT_FALSE(ahead->Take()) << "nobody has begun";

    ahead.reset();
    others.clear();
    const ScriptCheckers checkers(2);
    // The threads must get past the entries let go above without calling the counting reader, so
    // the count stays 0.
    EXPECT_TRUE(Start(block)->Take()) << "behind what was left";
    EXPECT_EQ(*read, 0);
}
