#include "util/log.h"

#include <gmock/gmock.h>

#include <boost/thread.hpp>
#include <iostream>

#include "temp_datadir.h"
#include "util/time.h"

namespace
{
constexpr std::size_t LIMIT = 0x100000;  // the smallest that -logsize gives

// The log file opens once in the life of a process, so each test has a process of its own.
class Log : public TempDataDir
{
protected:
    Log() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }

    template <typename Body>
    void InOwnProcess(Body body, const char* standardError = "") const
    {
        const auto run = [&] {
            fLogTimestamps = false;
            body();
            const auto& result = *testing::UnitTest::GetInstance()->current_test_info()->result();
            for (int i = 0; i < result.total_part_count(); ++i)
                std::cerr << result.GetTestPartResult(i).message() << '\n';
            std::filesystem::remove_all(dir);
            std::exit(testing::Test::HasFailure());
        };
        EXPECT_EXIT(run(), testing::ExitedWithCode(0), standardError);
    }

    std::string Text() const { return Read("debug.log"); }
};
}  // namespace

TEST_F(Log, LinesBeginWithTimeAndThread)
{
    InOwnProcess([&] {
        SetMockTime(1500000000);
        fLogTimestamps = true;
        LogPrintStr("early\n");
        SetMockTime(1500000001);
        Write("debug.log", "previous run\n");
        OpenDebugLog();
        LogPrintStr("late ");
        LogPrintStr("same line\n");
        fLogTimeMicros = true;
        fLogThreadNames = true;
        boost::thread([] {
            pthread_setname_np(pthread_self(), "kova-net");
            LogPrintMessage("%d\n", 7);
        }).join();
        EXPECT_EQ(Text(),
                  "previous run\n"
                  "2017-07-14 02:40:00 early\n"
                  "2017-07-14 02:40:01 late same line\n"
                  "2017-07-14 02:40:01.000000         kova-net | 7\n");
    });
}

TEST_F(Log, Categories)
{
    InOwnProcess([&] {
        OpenDebugLog();
        int evaluated = 0;
        const auto logged = [&](const char* category) {
            const std::string before = Text();
            LogPrintCategory(category, "%d\n", ++evaluated);
            return Text() != before;
        };
        EXPECT_TRUE(LogAcceptCategory(nullptr));
        EXPECT_FALSE(logged("net"));
        EXPECT_EQ(evaluated, 0);

        struct Case {
            std::vector<std::string> values;
            bool net, gobject, mnsync;
        };
        const Case cases[] = {
            {{"net"}, true, false, false},  {{"kova"}, false, true, false},
            {{""}, true, true, true},       {{"1"}, true, true, true},
            {{"all"}, false, false, false}, {{"net", "mnsync"}, true, false, true},
            {{"0"}, false, false, false},   {{}, false, false, false},
        };
        for (const Case& c : cases) {
            SetDebugCategories(c.values);
            LogAcceptCategory("");  // announces the change
            EXPECT_EQ(logged("net"), c.net);
            EXPECT_EQ(logged("gobject"), c.gobject);
            EXPECT_EQ(logged("mnsync"), c.mnsync);
        }
    });
}

TEST_F(Log, ChangedCategoriesReachRunningThreads)
{
    InOwnProcess([&] {
        SetArgs("-debug", {"net"});
        fDebug = true;
        boost::barrier step(2);
        bool before = false, after = false;
        boost::thread other([&] {
            before = LogAcceptCategory("net") && !LogAcceptCategory("rpc");
            step.wait();
            step.wait();
            after = LogAcceptCategory("rpc") && !LogAcceptCategory("net");
        });
        step.wait();
        SetDebugCategories({"rpc"});
        step.wait();
        other.join();
        EXPECT_TRUE(before);
        EXPECT_TRUE(after);
    });
}

TEST_F(Log, ErrorsAreWrittenAndGiveFalse)
{
    InOwnProcess([&] {
        OpenDebugLog();
        EXPECT_FALSE(LogPrintError("100% wrong"));
        EXPECT_FALSE(LogPrintError("%s: %d", "code", 7));
        EXPECT_EQ(Text(), "ERROR: 100% wrong\nERROR: code: 7\n");
    });
}

TEST_F(Log, FileKeepsItsTail)
{
    InOwnProcess([&] {
        SetArg("-logsize", "0");
        Write("debug.log", std::string(2 * LIMIT - 1, 'a'));
        OpenDebugLog();
        LogPrintStr("b");
        EXPECT_EQ(Text().size(), 2 * LIMIT);
        LogPrintStr("c");
        EXPECT_EQ(Text().size(), 2 * LIMIT + 1);
        LogPrintStr("d");
        EXPECT_EQ(Text(), std::string(LIMIT - 2, 'a') + "bcd");
    });
}

// After a log rotation the new file is cut like the first one was, not emptied.
TEST_F(Log, ReopenedFileKeepsItsTail)
{
    InOwnProcess([&] {
        SetArg("-logsize", "0");
        OpenDebugLog();
        LogPrintStr("old\n");
        std::filesystem::rename(dir / "debug.log", dir / "debug.log.1");
        Write("debug.log", std::string(2 * LIMIT + 1, 'a'));
        fReopenDebugLog = true;
        LogPrintStr("new\n");
        EXPECT_EQ(Text(), std::string(LIMIT, 'a') + "new\n");
        EXPECT_EQ(Read("debug.log.1"), "old\n");
    });
}

TEST_F(Log, UnopenableFileDropsTheMessages)
{
    const auto body = [&] {
        std::filesystem::create_directory(dir / "debug.log");
        EXPECT_EQ(LogPrintStr("early\n"), 6);
        OpenDebugLog();
        EXPECT_EQ(LogPrintStr("late\n"), 0);
    };
    InOwnProcess(body, "debug.log is occupied by other program\n");
}

TEST_F(Log, StartShrinksAnOversizedFile)
{
    Write("debug.log", std::string(11000000, 'a'));
    ShrinkDebugFile();
    EXPECT_EQ(Text().size(), 11000000u);
    Write("debug.log", std::string(1000001, 'a') + std::string(9999999, 'b') + "c");
    ShrinkDebugFile();
    EXPECT_EQ(Text(), std::string(9999999, 'b') + "c");
}

TEST_F(Log, ConsoleTakesTheMessagesFromTheFile)
{
    InOwnProcess([&] {
        fPrintToConsole = true;
        testing::internal::CaptureStdout();
        LogPrintStr("message\n");
        EXPECT_EQ(testing::internal::GetCapturedStdout(), "message\n");
        fPrintToConsole = false;
        OpenDebugLog();
        EXPECT_EQ(Text(), "");
        fPrintToDebugLog = false;
        EXPECT_EQ(LogPrintStr("dropped\n"), 0);
        EXPECT_EQ(Text(), "");
    });
}

TEST_F(Log, EscapedExceptionsAreReported)
{
    const auto body = [&] {
        OpenDebugLog();
        PrintExceptionContinue(nullptr, "net");
        const std::runtime_error error("reason");
        PrintExceptionContinue(&error, "net");
        EXPECT_THAT(Text(), testing::HasSubstr("reason       \nkova in net       \n"));
    };
    InOwnProcess(body, "UNKNOWN EXCEPTION       \nkova in net ");
}
