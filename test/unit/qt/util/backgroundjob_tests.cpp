#include "qt/util/backgroundjob.h"

#include "unit/qt/helpers.h"
#include "unit/qt/nothreads.h"

#include <atomic>
#include <cstdlib>
#include <future>
#include <memory>
#include <stdexcept>

namespace
{
TEST(BackgroundJob, DoesTheLatestWorkAfterThatInHand)
{
    std::promise<void> begun, freed;
    std::vector<int> results;
    BackgroundJob job;
    const auto done = [&](int result) { results.push_back(result); };
    job.start(
        [&] {
            begun.set_value();
            freed.get_future().wait();
            return 1;
        },
        done);
    begun.get_future().wait();
    job.start([] { return 2; }, done);
    job.start([] { return 3; }, done);
    freed.set_value();
    ASSERT_TRUE(Eventually([&] { return results.size() == 2; }));
    EXPECT_EQ(results, (std::vector{1, 3}));

    job.start([]() -> int { throw std::runtime_error("broken"); }, done);
    job.start([] { return 4; }, done);
    EXPECT_TRUE(Eventually([&] { return results.back() == 4; }));
}

TEST(BackgroundJob, EndsWithTheWorkInHandAndWithoutItsResult)
{
    std::promise<void> begun;
    std::atomic<int> finished = 0;
    auto job = std::make_unique<BackgroundJob>();
    job->start(
        [&] {
            begun.set_value();
            QTest::qSleep(100);
            return ++finished;
        },
        [](int) { ADD_FAILURE() << "the widget is gone"; });
    begun.get_future().wait();
    job->start([&] { ++finished; });
    job.reset();
    EXPECT_EQ(finished, 1);
    QCoreApplication::processEvents();
}

TEST(BackgroundJob, AnEndWithoutDestructorsWaitsForTheWorkInHand)
{
    const auto end = [] {
        std::promise<void> begun;
        std::atomic<int> finished = 0;
        BackgroundJob job;
        job.start([&] {
            begun.set_value();
            QTest::qSleep(100);
            ++finished;
        });
        begun.get_future().wait();
        BackgroundJob::stopAll();
        std::_Exit(finished);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(1), "");
}

TEST(BackgroundJob, WorksWithoutAThread)
{
    int result = 0;
    auto job = std::make_unique<BackgroundJob>();
    {
        const NoThreads none;
        job->start([] { return 1; }, [&](int value) { result = value; });
        EXPECT_EQ(result, 0) << "who starts it may not be ready for the result yet";
        EXPECT_TRUE(Eventually([&] { return result == 1; }));
    }
    job->start([] { return 2; }, [&](int value) { result = value; });
    EXPECT_TRUE(Eventually([&] { return result == 2; }));
}
}  // namespace
