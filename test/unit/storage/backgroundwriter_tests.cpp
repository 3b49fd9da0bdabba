/*
 * Checks a queue of work that runs in the background, or in the calling thread while a NoThreads
 * object lives. Work that returns false or throws makes the writer drop what follows until Renew,
 * and Await reports the outcome. An exception also requests shutdown and sets the warning.
 */
#include "storage/backgroundwriter.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <optional>
#include <stdexcept>
#include <vector>

#include "support/nothreads.h"
#include "util/misc_warning.h"
#include "util/shutdown.h"

TEST(BackgroundWriter, DropsWhatFollowsAFailureUntilItIsRenewed)
{
    const struct {
        std::function<bool()> work;
        bool succeeds;
        bool endsNode;
    } cases[] = {
        {[] { return true; }, true, false},
        {[] { return false; }, false, false},
        {[]() -> bool { throw std::runtime_error("full"); }, false, true},
    };
    for (const bool threads : {true, false}) {
        for (const auto& c : cases) {
            // Made before the writer and so destroyed after it, which keeps the mode the same for
            // the writer's whole life.
            std::optional<NoThreads> none;
            if (!threads) none.emplace();
            BackgroundWriter writer("test");
            std::vector<int> done;
            const auto note = [&](int number) {
                return writer.Give([&done, number] {
                    done.push_back(number);
                    return true;
                });
            };
            note(1);
            writer.Give(c.work);
            // The result is not checked: with threads, the failure may or may not have happened
            // yet. After Await it is certain, so the answer for 3 can be tested.
            note(2);
            EXPECT_EQ(writer.Await(), c.succeeds);
            EXPECT_EQ(note(3), c.succeeds);
            // Reads the global flag and resets it for the next case.
            EXPECT_EQ(fRequestShutdown.exchange(false), c.endsNode);
            EXPECT_EQ(GetMiscWarning(), c.endsNode ? "System error while flushing: full" : "");
            SetMiscWarning("");
            writer.Renew();
            EXPECT_TRUE(note(4));
            EXPECT_TRUE(writer.Await());
            EXPECT_EQ(done, c.succeeds ? (std::vector{1, 2, 3, 4}) : (std::vector{1, 4}));
        }
    }
}

TEST(BackgroundWriter, OtherThreadsAlsoWaitForWhatTheCallerDoes)
{
    using namespace std::chrono_literals;
    BackgroundWriter writer("test");
    std::promise<void> begun;
    std::atomic<bool> done = false;
    // Waits until the work has begun and then returns false if Await comes back before done is
    // set.
    std::future<bool> reader = std::async(std::launch::async, [&] {
        begun.get_future().wait();
        return writer.Await() && done;
    });
    const NoThreads none;
    writer.Give([&] {
        begun.set_value();
        // Gives the reader time to return too early.
        reader.wait_for(100ms);
        // Waiting here for the work that is running would never end.
        done = writer.Await();  // the work itself waits for nothing
        return true;
    });
    EXPECT_TRUE(reader.get());
}
