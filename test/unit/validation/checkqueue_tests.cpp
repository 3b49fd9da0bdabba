#include "validation/checkqueue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <climits>
#include <memory>
#include <thread>

namespace
{
struct Check {
    std::atomic<int>* ran = nullptr;
    bool passes = true;

    bool operator()()
    {
        ++*ran;
        return passes;
    }
    void swap(Check& other) noexcept { std::swap(*this, other); }
};

// Worker threads that wait at a queue and leave it by interruption.
class CheckQueueTest : public testing::TestWithParam<int>
{
protected:
    CheckQueueTest()
    {
        for (int i = 0; i < GetParam(); ++i) workers.create_thread([this] { queue.Loop(false); });
    }
    ~CheckQueueTest() override
    {
        workers.interrupt_all();
        workers.join_all();
        EXPECT_TRUE(queue.IsIdle());
    }

    void Add(CCheckQueueControl<Check>& control, int count, int failing = -1)
    {
        std::vector<Check> checks;
        for (int i = 0; i < count; ++i) checks.push_back({&ran, i != failing});
        control.Add(checks);
    }

    std::atomic<int> ran{0};
    CCheckQueue<Check> queue{16};
    boost::thread_group workers;
};
}  // namespace

TEST_P(CheckQueueTest, RunsEveryCheckOfManyRounds)
{
    int expected = 0;
    for (int round = 0; round < 200; ++round) {
        CCheckQueueControl<Check> control(&queue);
        for (const int count : {0, 1, round, 50}) {
            Add(control, count);
            expected += count;
        }
        ASSERT_TRUE(control.Wait());
        ASSERT_EQ(ran, expected);
    }
}

TEST_P(CheckQueueTest, OneFailureFailsItsRoundOnly)
{
    for (int round = 0; round < 100; ++round) {
        CCheckQueueControl<Check> failing(&queue);
        Add(failing, 100, round);
        Add(failing, 100);
        ASSERT_FALSE(failing.Wait());
        CCheckQueueControl<Check> passing(&queue);
        Add(passing, 10);
        ASSERT_TRUE(passing.Wait());
    }
}

TEST_P(CheckQueueTest, AnAbandonedRoundIsDrained)
{
    for (int round = 0; round < 100; ++round) {
        std::atomic<int> own{0};  // dies with the round, like the transactions of a block
        CCheckQueueControl<Check> control(&queue);
        std::vector<Check> checks(100, Check{&own, true});
        control.Add(checks);
    }
    EXPECT_TRUE(queue.IsIdle());
}

TEST_P(CheckQueueTest, AnInterruptedMasterFinishesItsRound)
{
    bool passed = false;
    boost::thread master([&] {
        CCheckQueueControl<Check> control(&queue);
        Add(control, 2000);
        passed = control.Wait();
    });
    master.interrupt();
    master.join();
    EXPECT_TRUE(passed);
    EXPECT_EQ(ran, 2000);
}

TEST_P(CheckQueueTest, SpareWorkIsDoneWhileThereIsNoCheck)
{
    struct Work : SpareWork {
        std::atomic<int> left;
        std::atomic<int> done{0};
        explicit Work(int parts) : left(parts) {}
        bool DoPart() noexcept override
        {
            if (left-- <= 0) return false;
            ++done;
            return true;
        }
    };
    const auto work = std::make_shared<Work>(1000);
    const auto endless = std::make_shared<Work>(INT_MAX);
    auto forgotten = std::make_shared<Work>(1);
    const std::weak_ptr<Work> trace = forgotten;
    queue.AddSpare(forgotten, 1);
    forgotten.reset();
    // A worker that has only just begun may be looking at it.
    while (!trace.expired()) std::this_thread::yield();
    queue.AddSpare(work, 2);
    queue.AddSpare(endless, 3);
    queue.CallWorkers(3);
    for (int round = 0; round < 100; ++round) {
        CCheckQueueControl<Check> control(&queue);
        Add(control, 100);
        ASSERT_TRUE(control.Wait());
    }
    if (GetParam() == 0) {
        EXPECT_EQ(work->done, 0) << "the master has none to spare";
    } else {
        while (work->done < 1000 || endless->done == 0) std::this_thread::yield();
    }
    // The threads end although there is more.
}

INSTANTIATE_TEST_SUITE_P(Workers, CheckQueueTest, testing::Values(0, 3));

TEST(CheckQueueControl, PassesWithoutAQueue)
{
    CCheckQueueControl<Check> control(nullptr);
    std::vector<Check> checks(1);
    control.Add(checks);
    EXPECT_TRUE(control.Wait());
}
