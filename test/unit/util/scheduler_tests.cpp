#include "util/scheduler.h"

#include "util/threadinterrupt.h"

#include <gtest/gtest.h>

#include <boost/thread/thread.hpp>

#include <future>
#include <string>
#include <thread>

using namespace std::chrono_literals;

namespace
{
// A scheduler with one servicing thread, ended by interruption.
class Scheduler : public testing::Test
{
protected:
    void Start()
    {
        thread = boost::thread([this] { scheduler.serviceQueue(); });
    }
    void Stop()
    {
        thread.interrupt();
        if (thread.joinable()) thread.join();
    }
    ~Scheduler() override { Stop(); }
    static CScheduler::TimePoint Now() { return BootClock::now(); }

    CScheduler scheduler;
    boost::thread thread;
    std::promise<void> done;
};
}  // namespace

TEST_F(Scheduler, RunsTasksByTimeAndThenInOrder)
{
    std::string order;
    const auto now = Now();
    scheduler.schedule([&] { order += "never"; }, now + 1h);
    scheduler.schedule([&] { order += "b"; }, now + 10ms);
    scheduler.schedule([&] { order += "c"; }, now + 10ms);
    scheduler.schedule([&] { order += "a"; }, now - 1h);
    Start();
    std::this_thread::sleep_for(15ms);  // now the thread waits for the last one
    scheduler.schedule([&] { done.set_value(); }, Now());
    ASSERT_EQ(done.get_future().wait_for(10s), std::future_status::ready);
    EXPECT_EQ(order, "abc");
}

TEST_F(Scheduler, SurvivesFailingTasksAndRepeatsThem)
{
    testing::internal::CaptureStderr();
    int runs = 0;
    scheduler.scheduleEvery(
        [&] {
            if (++runs == 3) done.set_value();
            throw std::runtime_error("cannot write");
        },
        0);
    scheduler.schedule([] { throw 1; }, Now());
    Start();
    EXPECT_EQ(done.get_future().wait_for(10s), std::future_status::ready);
    Stop();
    EXPECT_NE(testing::internal::GetCapturedStderr().find("cannot write"), std::string::npos);
}

TEST_F(Scheduler, EndsByInterruptionOnly)
{
    bool interrupted = false;
    thread = boost::thread([&] {
        try {
            scheduler.serviceQueue();
        } catch (const boost::thread_interrupted&) {
            interrupted = true;
        }
    });
    scheduler.schedule([] { boost::this_thread::sleep_for(boost::chrono::minutes(1)); }, Now());
    Stop();
    EXPECT_TRUE(interrupted);
}

TEST(ThreadInterrupt, EndsSleepAtOnce)
{
    CThreadInterrupt interrupt;
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(interrupt.sleep_for(20ms));
    EXPECT_GE(std::chrono::steady_clock::now() - start, 20ms);
    EXPECT_TRUE(interrupt.sleep_for(0ms));

    std::thread waker([&] {
        std::this_thread::sleep_for(5ms);
        interrupt();
    });
    EXPECT_FALSE(interrupt.sleep_for(std::chrono::minutes(1)));
    waker.join();
    EXPECT_TRUE(interrupt);
    EXPECT_FALSE(interrupt.sleep_for(0s));
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);

    interrupt.reset();
    EXPECT_TRUE(interrupt.sleep_for(1ms));
}
