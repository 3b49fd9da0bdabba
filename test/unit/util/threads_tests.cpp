#include "util/threads.h"

#include "log_capture.h"
#include "support/nothreads.h"
#include "util/misc_warning.h"
#include "util/shutdown.h"
#include "util/sync.h"
#include "util/ui_interface.h"
#include "util/waitable.h"

#include <gmock/gmock.h>

#include <boost/signals2/connection.hpp>
#include <boost/thread/thread.hpp>

#include <atomic>
#include <stdexcept>
#include <system_error>
#include <thread>
#include <vector>

using testing::HasSubstr;

TEST(TraceThread, NamesTheThreadAndLogsItsEnds)
{
    char name[16] = "";
    EXPECT_EQ(LogOf([&] {
                  boost::thread([&] {
                      TraceThread("net",
                                  [&] { pthread_getname_np(pthread_self(), name, sizeof(name)); });
                  }).join();
              }),
              "net thread start\nnet thread exit\n");
    EXPECT_STREQ(name, "kova-net");
}

TEST(TraceThread, CutsNamesThatAreTooLong)
{
    char name[16] = "";
    boost::thread([&] {
        RenameThread("kova-calculate-amount");
        pthread_getname_np(pthread_self(), name, sizeof(name));
    }).join();
    EXPECT_STREQ(name, "kova-calculate-");
}

TEST(TraceThread, PassesInterruptionOn)
{
    bool passedOn = false;
    EXPECT_EQ(LogOf([&] {
                  boost::thread thread([&] {
                      try {
                          TraceThread("worker", [] {
                              boost::this_thread::sleep_for(boost::chrono::minutes(1));
                          });
                      } catch (const boost::thread_interrupted&) {
                          passedOn = true;
                      }
                  });
                  thread.interrupt();
                  thread.join();
              }),
              "worker thread start\nworker thread interrupt\n");
    EXPECT_TRUE(passedOn);
    EXPECT_FALSE(ShutdownRequested());
}

TEST(TraceThread, ReportsAnExceptionAndAsksForShutdown)
{
    // By an error during the shutdown the program knows that it has failed.
    bool told = false;
    const boost::signals2::scoped_connection listener = uiInterface.ThreadSafeMessageBox.connect(
        [&](const std::string&, const std::string&, unsigned int style) {
            told = ShutdownRequested() && (style & CClientUIInterface::ICON_ERROR);
            return false;
        });
    testing::internal::CaptureStderr();
    const std::string log = LogOf([] {
        boost::thread([] {
            TraceThread("miner", [] { throw std::runtime_error("disk gone"); });
        }).join();
    });
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("disk gone"));
    EXPECT_THAT(log, HasSubstr("disk gone"));
    EXPECT_THAT(log, HasSubstr("kova in miner"));
    EXPECT_TRUE(ShutdownRequested());
    EXPECT_TRUE(told);
    fRequestShutdown = false;
    SetMiscWarning("");
}

TEST(Cores, AreAtLeastOneAndNotMoreThanTheThreads)
{
    EXPECT_GE(GetNumCores(), 1);
    EXPECT_LE(GetNumCores(), static_cast<int>(std::thread::hardware_concurrency()));
}

TEST(Locks, AreRecursiveScopedAndCanBeTried)
{
    CCriticalSection cs1, cs2;
    const auto freeForOthers = [](CCriticalSection& cs) {
        bool got = false;
        std::thread([&] {
            TRY_LOCK(cs, lock);
            got = static_cast<bool>(lock);
        }).join();
        return got;
    };
    {
        LOCK2(cs1, cs2);
        LOCK(cs1);
        EXPECT_FALSE(freeForOthers(cs1));
        EXPECT_FALSE(freeForOthers(cs2));
    }
    EXPECT_TRUE(freeForOthers(cs1));
    EXPECT_TRUE(freeForOthers(cs2));
}

TEST(Locks, ReverseLockOpensAGap)
{
    CWaitableCriticalSection cs;
    boost::unique_lock<CWaitableCriticalSection> held(cs);
    {
        reverse_lock<decltype(held)> unlocked(held);
        EXPECT_TRUE(cs.try_lock());
        cs.unlock();
    }
    EXPECT_FALSE(cs.try_lock());
}

TEST(Semaphore, CountsItsGrants)
{
    CSemaphore semaphore(2);
    CSemaphoreGrant first(semaphore);
    CSemaphoreGrant second(semaphore, true);
    EXPECT_TRUE(first && second);
    EXPECT_FALSE(CSemaphoreGrant(semaphore, true));

    first.MoveTo(second);  // gives back the unit of the second
    EXPECT_FALSE(first);
    EXPECT_TRUE(second);
    CSemaphoreGrant third(semaphore, true);
    EXPECT_TRUE(third);

    std::atomic<bool> got{false};
    std::thread waiter([&] {
        CSemaphoreGrant grant(semaphore);
        got = true;
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_FALSE(got);
    third.Release();
    waiter.join();
    EXPECT_TRUE(got);
}

TEST(ShareAmongCores, TakesEachNumberOnceAndGivesTheException)
{
    const auto check = [] {
        std::vector<int> taken(1000);
        ShareAmongCores(taken.size(), [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) ++taken[i];
        });
        EXPECT_EQ(taken, std::vector<int>(1000, 1));
        EXPECT_THROW(ShareAmongCores(taken.size(),
                                     [](size_t, size_t end) {
                                         if (end == 1000) throw std::runtime_error("last");
                                     }),
                     std::runtime_error);
    };
    check();
    const NoThreads noThreads;
    EXPECT_THROW(std::thread([] {}), std::system_error);
    check();
}
