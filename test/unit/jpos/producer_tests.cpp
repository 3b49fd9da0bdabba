// The threads that make blocks, on a clock that stands still.
#include "jpos/producer.h"

#include "jpos/miner.h"
#include "masternode/local.h"
#include "support/producers.h"
#include "support/testpeer.h"
#include "validation/reservescript.h"

#include <atomic>
#include <thread>

namespace
{
// Counts the blocks that were handed in. There is a wallet only for those who mine.
class ProducerTest : public LoopTest, CValidationInterface
{
protected:
    ProducerTest() { RegisterValidationInterface(this); }
    // Not in the destructor, whose first step already takes the object from under the threads.
    void TearDown() override
    {
        GenerateQuenarys(false, 0, Params(), masternodes.connman);
        Stop();
        UnregisterValidationInterface(this);
    }

    void GetScriptForMining(std::shared_ptr<CReserveScript>& script) override
    {
        if (!hasWallet) return;
        script = std::make_shared<CReserveScript>();
        script->reserveScript = chain.script;
    }
    void ResetRequestCount(const uint256&) override
    {
        if (fails.exchange(false)) throw std::runtime_error("for this once");
        ++found;
    }

    // Becomes the masternode of a seat in the first loop, or in the one of so many seconds later.
    TestMasternode& RunSeat(int seat, int64_t later = 0)
    {
        ProduceUpTo(198);
        SetMockTime(Tip()->GetBlockTime() + later);
        loop = GetCurrentLoop();
        TestMasternode& mn = masternodes[Seated()[seat]];
        masternodes.RunAs(mn, masternodes.connman);
        return mn;
    }
    void Start() { GenerateQuenarysByJPOS(true, 4, Params(), masternodes.connman); }
    void Stop() { GenerateQuenarysByJPOS(false, 0, Params(), masternodes.connman); }
    int64_t StartOf(int slot) const { return loop.SlotStartMS(slot) / 1000; }

    // Lets the thread have several looks at that time. A busy machine can only make this too
    // lenient.
    void ExpectNoBlockAt(int64_t time)
    {
        const int before = found;
        SetMockTime(time);
        MilliSleep(4 * nJposSleeptime);
        EXPECT_EQ(found, before) << time - StartOf(0);
    }
    void ExpectBlockAt(int64_t time, int64_t blockTime = 0)
    {
        const CBlockIndex* before = Tip();
        SetMockTime(time);
        EXPECT_TRUE(WaitUntil([&] { return Tip() != before; })) << time - StartOf(0);
        EXPECT_EQ(Tip()->GetBlockTime(), blockTime ? blockTime : time);
    }

    JposLoop loop;
    std::atomic<int> found{0};
    std::atomic<bool> fails{false};
    bool hasWallet = false;
};
}  // namespace

TEST_F(ProducerTest, OnlyTheFirstBlockOfALoopMayBeLate)
{
    RunSeat(1);
    Start();
    ExpectNoBlockAt(StartOf(1) - 1);
    // The next masternode sees nothing of it.
    ExpectBlockAt(StartOf(1) + 20, StartOf(1));
    ExpectNoBlockAt(StartOf(10) + 1);
    ExpectBlockAt(StartOf(19));
    Stop();
    EXPECT_EQ(found, 2);
}

TEST_F(ProducerTest, ItKeepsItsDistanceFromALateBlockAndLosesNoSlotByIt)
{
    RunSeat(1);
    Start();
    ExpectBlockAt(StartOf(1));
    // It came before this node could judge.
    SetSyncStage(MASTERNODE_SYNC_LIST);
    ASSERT_TRUE(chain.Submit(Produce(Tip(), loop, 8 * SLOT + 10)));
    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    ExpectNoBlockAt(StartOf(10) + 7);
    ExpectBlockAt(StartOf(10) + 8);
}

TEST_F(ProducerTest, AfterATimeoutABlockComesInTheMidstOfASlot)
{
    const int seat = 600 / SLOT - 1;
    RunSeat(seat % 9, 601);
    SetMockTime(Tip()->GetBlockTime());  // else the block may come before anybody waits for it
    Start();
    ExpectBlockAt(StartOf(seat) + 20, StartOf(seat) + 1);
}

TEST_F(ProducerTest, ASlotThatFailsIsGivenUpAndTheNextOneUsed)
{
    const TestMasternode& mn = RunSeat(0);
    activeMasternode.privKeyMasternode = masternodes[Seated()[1]].key;
    Start();
    ExpectNoBlockAt(StartOf(0));
    {
        LOCK(cs_main);
        activeMasternode.privKeyMasternode = mn.key;
    }
    ExpectBlockAt(StartOf(9));
}

TEST_F(ProducerTest, AnExceptionCostsItsSlotAlone)
{
    RunSeat(0);
    fails = true;
    Start();
    SetMockTime(StartOf(0));
    ASSERT_TRUE(WaitUntil([&] { return !fails; }));
    ExpectNoBlockAt(StartOf(0) + 1);
    ExpectBlockAt(StartOf(9));
}

TEST_F(ProducerTest, MinersComeAndGoFromAnyThread)
{
    fails = true;
    hasWallet = true;
    const auto restart = [&] {
        for (int i = 0; i < 10; ++i) GenerateQuenarys(true, 3, Params(), masternodes.connman);
    };
    std::thread other(restart);
    restart();
    other.join();
    EXPECT_TRUE(WaitUntil([] { return Tip()->nHeight == 198; }));
}

TEST_F(LoopTest, AForeignKeySignsNothing)
{
    ProduceUpTo(198);
    CBlock block = chain.MakeBlock();
    const uint256 coinbase = block.vtx[0].GetHash();
    EXPECT_FALSE(CoinBaseAddJPosExtraData(block, *Tip(), GetCurrentLoop().producers[0],
                                          masternodes[Seated()[1]].key));
    EXPECT_EQ(block.vtx[0].GetHash(), coinbase);
}
