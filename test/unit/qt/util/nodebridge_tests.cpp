#include "qt/util/nodebridge.h"

#include "unit/qt/helpers.h"
#include "util/ui_interface.h"

#include <atomic>
#include <future>
#include <thread>

namespace
{
using namespace std::chrono_literals;

TEST(NodeBridge, DeliversCopiesOnItsThreadUntilItCloses)
{
    CClientUIInterface::Signal<void(const std::string&)> signal;
    std::vector<std::string> received;
    NodeBridge bridge;
    bridge.forward(signal, [&, own = std::this_thread::get_id()](const std::string& text) {
        EXPECT_EQ(std::this_thread::get_id(), own);
        received.push_back(text);
    });

    std::thread([&] { signal(std::string(40, 'a')); }).join();
    ASSERT_TRUE(Eventually([&] { return !received.empty(); }));
    signal("on its way");
    bridge.close();
    signal("too late");
    QCoreApplication::processEvents();
    EXPECT_EQ(received, std::vector{std::string(40, 'a')});
}

TEST(NodeBridge, ClosingWaitsForARunningHandler)
{
    CClientUIInterface::Signal<void()> signal;
    std::promise<void> entered;
    std::atomic<bool> left = false;
    NodeBridge bridge;
    bridge.listen(signal, [&] {
        entered.set_value();
        std::this_thread::sleep_for(200ms);
        left = true;
    });
    std::thread emitter([&] { signal(); });
    entered.get_future().wait();
    bridge.close();
    EXPECT_TRUE(left);
    emitter.join();
}

TEST(NodeBridge, AnswersThoseWhoWait)
{
    CClientUIInterface::Question<bool(bool)> signal;
    int asked = 0;
    std::atomic<int> emitted = 0;
    NodeBridge bridge;
    bridge.answer(
        signal, [&](bool wait) { return ++emitted, wait; }, [&](bool) { return ++asked > 0; });

    EXPECT_TRUE(signal(true));
    EXPECT_FALSE(signal(false));
    EXPECT_EQ(asked, 1);
    auto answer = std::async(std::launch::async, [&] { return signal(true); });
    ASSERT_TRUE(Eventually([&] { return asked == 3; }));
    EXPECT_TRUE(answer.get());

    // The receiver goes without another look at its events.
    answer = std::async(std::launch::async, [&] { return signal(true); });
    while (emitted < 4) std::this_thread::yield();
    bridge.close();
    EXPECT_FALSE(answer.get());
}

// As when the display goes away under an open box.
TEST(NodeBridge, LetsGoOfThoseWhoseQuestionIsOpen)
{
    CClientUIInterface::Question<bool()> signal;
    NodeBridge bridge;
    std::future<bool> answer;
    bool open = false;
    bridge.answer(
        signal, [] { return true; },
        [&] {
            open = true;
            bridge.close();
            EXPECT_EQ(answer.wait_for(10s), std::future_status::ready);
            return true;
        });
    answer = std::async(std::launch::async, [&] { return signal(); });
    ASSERT_TRUE(Eventually([&] { return open; }));
    EXPECT_FALSE(answer.get());
}
}  // namespace
