#include "util/process.h"

#include "log_capture.h"
#include "support/nothreads.h"
#include "temp_datadir.h"
#include "util/time.h"

#include <gmock/gmock.h>

#include <sys/resource.h>

#include <chrono>
#include <functional>
#include <set>
#include <thread>

using testing::HasSubstr;

namespace
{
// The system refuses every new process, since it has no memory for one.
class NoProcesses
{
public:
    NoProcesses()
    {
        getrlimit(RLIMIT_AS, &usual);
        const rlimit none{1, usual.rlim_max};
        setrlimit(RLIMIT_AS, &none);
    }
    ~NoProcesses() { setrlimit(RLIMIT_AS, &usual); }

private:
    rlimit usual{};
};

class NotifyTest : public TempDataDir
{
protected:
    // The log tells of refusals once a minute.
    NotifyTest() { SetMockTime(GetTime() + 60); }
    ~NotifyTest() override
    {
        SetMockTime(0);
        Write("gate", "");
        FinishCommands();
    }

    // Commands that write their number, and those that then wait for the gate to be opened.
    void SetCommand(bool waits)
    {
        const std::string wait = "; while [ -e heard -a ! -e gate ]; do sleep 0.05; done";
        SetArg("-walletnotify",
               "cd '" + dir.string() + "' && echo %s >> heard" + (waits ? wait : ""));
    }

    static void Notify(int first, int last)
    {
        for (int i = first; i <= last; ++i) RunNotifyCommand("-walletnotify", std::to_string(i));
    }

    static void Await(const std::function<bool()>& condition)
    {
        for (int tries = 0; tries < 1000 && !condition(); ++tries) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        EXPECT_TRUE(condition());
    }

    // Each once, in any order.
    void ExpectHeard(int last) const
    {
        std::multiset<int> numbers;
        for (int i = 1; i <= last; ++i) numbers.insert(i);
        Await([&] {
            std::ifstream heard(dir / "heard");
            return std::multiset<int>(std::istream_iterator<int>(heard), {}) == numbers;
        });
    }
};
}  // namespace

TEST(RunCommand, LogsFailuresOnly)
{
    EXPECT_EQ(LogOf([] { EXPECT_TRUE(runCommand("exit 1")); }),
              "runCommand error: system(exit 1) returned 256\n");
    EXPECT_EQ(LogOf([] { EXPECT_TRUE(runCommand("true")); }), "");
}

TEST_F(NotifyTest, CommandsWaitWhileTheSystemHasNoThread)
{
    SetCommand(false);
    {
        const NoThreads none;
        EXPECT_EQ(LogOf([] { Notify(1, 2); }), "The system starts no command now; 1 wait\n");
    }
    TendCommands();
    ExpectHeard(2);
}

TEST_F(NotifyTest, CommandsWaitWhileTheSystemHasNoProcess)
{
    SetCommand(true);
    Notify(1, 9);
    ExpectHeard(8);
    EXPECT_EQ(LogOf([&] {
                  const NoProcesses none;
                  Write("gate", "");
                  Await([] { return !LogSoFar().empty(); });
              }),
              "The system starts no command now; 1 wait\n");
    TendCommands();
    ExpectHeard(9);
}

TEST_F(NotifyTest, CommandsThatHangLetOthersGoOnAfterTenMinutes)
{
    const int64_t now = GetTime();
    SetMockTime(now);
    SetCommand(true);
    Notify(1, 15);
    ExpectHeard(8);
    SetMockTime(now + 599);
    EXPECT_EQ(LogOf(TendCommands), "");
    SetMockTime(now + 600);
    EXPECT_THAT(LogOf(TendCommands),
                HasSubstr("This command still runs after ten minutes; others go on: cd "));
    ExpectHeard(15);
    // While eight still run the next have 80 seconds more, whatever ends in between.
    SetCommand(false);
    Notify(16, 16);
    ExpectHeard(16);
    SetCommand(true);
    Notify(17, 24);
    ExpectHeard(17);
    SetMockTime(now + 1279);
    EXPECT_EQ(LogOf(TendCommands), "");
    SetMockTime(now + 1280);
    TendCommands();
    ExpectHeard(24);
}
