#include "rpc/timer.h"

#include <gtest/gtest.h>

#include <limits>

#include "error_of.h"
#include "manual_timers.h"

namespace
{
class RPCTimers : public testing::Test
{
protected:
    RPCTimers() { RPCEnableTimers(true); }
    ~RPCTimers()
    {
        RPCEnableTimers(false);
        RPCEnableTimers(true);
    }
    std::string ran;
    std::function<void()> Note(const std::string& name)
    {
        return [this, name] { ran += name; };
    }
};

TEST_F(RPCTimers, ANewCallbackReplacesThePendingOneOfItsName)
{
    ManualTimers timers;
    RPCRunLater("lock", Note("a"), 60);
    RPCRunLater("lock", Note("b"), 10);
    RPCRunLater("other", Note("c"), 10);
    timers.Fire();
    EXPECT_EQ(ran, "bc");
    RPCEnableTimers(false);
}

TEST_F(RPCTimers, TheNewestInterfaceRunsThem)
{
    ManualTimers older;
    {
        ManualTimers newer;
        RPCRunLater("lock", Note("a"), 1);
        EXPECT_EQ(older.count, 0);
        EXPECT_EQ(newer.count, 1);
        RPCEnableTimers(false);
        RPCEnableTimers(true);
    }
    RPCRunLater("lock", Note("a"), 1);
    EXPECT_EQ(older.count, 1);
    RPCEnableTimers(false);
}

TEST_F(RPCTimers, DelaysNeverOverflow)
{
    ManualTimers timers;
    RPCRunLater("lock", Note("a"), -5);
    RPCRunLater("lock", Note("a"), std::numeric_limits<int64_t>::max());
    EXPECT_EQ(timers.delays[0], 0);
    EXPECT_GT(timers.delays[1], std::numeric_limits<int64_t>::max() - 1000);
    RPCEnableTimers(false);
}

TEST_F(RPCTimers, NothingIsScheduledWithoutAnInterfaceOrAfterTheStop)
{
    EXPECT_EQ(ErrorOf([&] { RPCRunLater("lock", Note("a"), 1); }),
              "-32603 No timer handler registered for RPC");
    ManualTimers timers;
    RPCRunLater("lock", Note("a"), 1);
    RPCEnableTimers(false);
    EXPECT_TRUE(timers.pending.empty());
    EXPECT_EQ(ErrorOf([&] { RPCRunLater("lock", Note("a"), 1); }), "-9 Shutting down");
    EXPECT_EQ(timers.count, 1);
}
}  // namespace
