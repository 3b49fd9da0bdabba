// When locks and their votes are removed.
#include "fixture.h"

#include "connections/role.h"
#include "crypto/hash.h"
#include "mempool/txmempool.h"
#include "util/args.h"

TEST_F(QuicklockTest, ALockGoesSevenBlocksAfterItsOwn)
{
    const CTransaction request = Request();
    Lock(request);
    chain.Mine(7, {request});
    CleanUpAfter(0);
    EXPECT_EQ(quicklock.ToString(), Holding(1, 6));

    chain.Mine();
    SetSyncStage(MASTERNODE_SYNC_LIST);
    CleanUpAfter(0);
    EXPECT_TRUE(IsLocked(request));

    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    CleanUpAfter(0);
    EXPECT_EQ(quicklock.ToString(), Holding(0, 0));
    uint256 owner;
    EXPECT_FALSE(quicklock.GetLockedOutPointTxHash(Coin(0), owner));
    EXPECT_FALSE(quicklock.AlreadyHave(request.GetHash()));
}

// Peers that hear nothing for some minutes ask for them when they are back.
TEST_F(QuicklockTest, TheVotesOfALockStayAsLongAsIt)
{
    const CTransaction request = Request();
    Lock(request);
    CleanUpAfter(1200);
    SendVotes(request, 7, 7);
    EXPECT_EQ(quicklock.ToString(), Holding(1, 7));
    EXPECT_EQ(Signatures(request), 6) << "the last came too late";

    chain.Mine(7, {request});
    CleanUpAfter(61);
    EXPECT_EQ(quicklock.ToString(), Holding(1, 7));
    chain.Mine();
    CleanUpAfter(0);
    EXPECT_EQ(quicklock.ToString(), Holding(0, 0));
}

TEST_F(QuicklockTest, ALockTakesNoCopyOfItsPaymentAndLetsItGo)
{
    const CTransaction request = Request();
    const uint256 txid = request.GetHash();
    SendRequest(request);
    std::weak_ptr<const CTransaction> kept = mempool.get(txid);
    EXPECT_EQ(quicklock.GetTxLockRequest(txid), kept.lock());
    chain.Mine(7, {request});
    EXPECT_FALSE(mempool.exists(txid));
    EXPECT_EQ(quicklock.GetTxLockRequest(txid), kept.lock());
    chain.Mine(1);
    CleanUpAfter(0);
    EXPECT_TRUE(kept.expired());
}

TEST_F(QuicklockTest, ALockStaysWhenItsBlockIsDisconnected)
{
    const CTransaction request = Request();
    Lock(request);
    const CBlockIndex* mined = chain.Mine(1, {request});
    chain.MineOn(mined->pprev, 9);
    ASSERT_TRUE(mempool.exists(request.GetHash()));
    CleanUpAfter(4000);
    EXPECT_TRUE(IsLocked(request));
    EXPECT_EQ(quicklock.ToString(), Holding(1, 6));
}

TEST_F(QuicklockTest, ALockStaysWhenTheFullPoolHasNoRoomForWhatLostItsBlock)
{
    const CTransaction request = Request();
    Lock(request);
    const CBlockIndex* mined = chain.Mine(1, {request});
    SetArg("-maxmempool", "0");
    chain.MineOn(mined->pprev, 2);
    EraseArg("-maxmempool");
    EXPECT_FALSE(mempool.exists(request.GetHash()));
    EXPECT_TRUE(IsLocked(request));
}

// A reorganisation takes the coin away, and another transaction takes its place.
TEST_F(QuicklockTest, ALockEndsWhenNoBlockCanHoldItsPayment)
{
    const CTransaction request = Request();
    Lock(request);
    const CTransaction rival = chain.Spend(chain.Coinbase(1), 2 * FEE);
    const CBlockIndex* fork = chainActive[COINS_HEIGHT - 1];
    const CBlock block = chain.MakeBlock({rival}, fork);
    chain.Submit(block);
    CBlockIndex* last = chain.MineOn(LookupBlockIndex(block.GetHash()), 6);
    ASSERT_EQ(chainActive.Tip(), last);
    EXPECT_FALSE(mempool.exists(request.GetHash()));
    EXPECT_FALSE(IsLocked(request));
}

TEST_F(QuicklockTest, WhatIsNeitherMinedNorInThePoolGoes)
{
    const CTransaction locked = Request({0}), rival = Request({0}, 1), failed = Request({1});
    Lock(locked);
    SendRequest(rival);
    SendVotes(rival, 7, 7);
    SendRequest(failed);
    SendVotes(failed, 1, 2, 1);
    SendVotes(Request({2}), 1, 1, 2);
    EmptyPool();
    CleanUpAfter(15);
    EXPECT_EQ(quicklock.ToString(), Holding(4, 10));
    CleanUpAfter(45);
    EXPECT_EQ(quicklock.ToString(), Holding(4, 9));

    // The rival takes nothing of the lock with it.
    CleanUpAfter(1);
    EXPECT_EQ(quicklock.ToString(), Holding(1, 6));
    EXPECT_FALSE(quicklock.AlreadyHave(failed.GetHash()));
    CleanUpAfter(72 * 3600 - 61);
    EXPECT_TRUE(IsLocked(locked));

    // A lock ends everywhere at once: this pool has its payment again, and others may not.
    CleanUpAfter(1);
    EXPECT_EQ(quicklock.ToString(), Holding(0, 0));
    EXPECT_TRUE(mempool.exists(locked.GetHash()));
    chain.Mine(1, {rival});
}

TEST_F(QuicklockTest, ALockedPaymentReturnsWhenThePoolHasRoomAgain)
{
    const CTransaction request = Request();
    Lock(request);
    EmptyPool();
    CleanUpAfter(0);
    EXPECT_TRUE(mempool.exists(request.GetHash()));

    // Or when it pays more than others, which may fill the pool for days.
    EmptyPool();
    for (int height = 2; height <= 5; ++height) {
        ASSERT_TRUE(chain.Send(chain.Spend(chain.Coinbase(height), 10 * FEE, 0, 2000)));
    }
    SetArg("-maxmempool", "1");
    ASSERT_GT(mempool.DynamicMemoryUsage(), GetMaxMempoolBytes() / 2);
    CleanUpAfter(0);
    EXPECT_TRUE(mempool.exists(request.GetHash()));
    EraseArg("-maxmempool");
}

TEST_F(QuicklockTest, ALiteNodeIgnoresVotesAndCleansUpAtEachTip)
{
    fLiteMode = true;
    const CTransaction request = Request();
    Lock(request);
    EXPECT_EQ(quicklock.ToString(), Holding(1, 0));
    SetSyncStage(MASTERNODE_SYNC_INITIAL);
    chain.Mine(8, {request});
    EXPECT_EQ(quicklock.ToString(), Holding(0, 0));
    fLiteMode = false;
}

TEST_F(QuicklockTest, AMasternodeHasAtMostAThousandOrphanVotes)
{
    const TestMasternode& flooder = Voter(1);
    const auto invented = [&](int number) {
        return MakeLockVote(flooder, SerializeHash(number), Coin(0));
    };
    for (int number = 0; number <= 1000; ++number) {
        sender->Send("txlvote", invented(number));
        if (number % 50 == 0) sender->Sync();
    }
    SendVotes(Request(), 2, 2);
    EXPECT_EQ(quicklock.ToString(), Holding(1001, 1001));
    EXPECT_FALSE(quicklock.AlreadyHave(invented(1000).GetHash()));

    CleanUpAfter(16);
    Send("txlvote", invented(1000));
    EXPECT_TRUE(quicklock.AlreadyHave(invented(1000).GetHash()));
}
