#include "qt/console/commandline.h"
#include "qt/console/repairtab.h"
#include "qt/console/timers.h"
#include "support/sleep.h"

#include <gtest/gtest.h>

#include <future>
#include <limits>

namespace
{
using Words = std::vector<std::string>;

TEST(CommandLine, IsSplitLikeInAShell)
{
    const std::pair<std::string, Words> cases[] = {
        {"", {}},
        {" \t\n ", {}},
        {"  a   b\tc\nd\re ", {"a", "b", "c", "d\re"}},
        {R"('a' "b" c)", {"a", "b", "c"}},
        {R"(a"b c"d'e f'g)", {"ab cde fg"}},
        {R"(a "" '')", {"a", "", ""}},
        {R"('a\' 'b"')", {R"(a\)", "b\""}},
        {R"("a\"b\\c\d'")", {R"(a"b\c\d')"}},
        {R"(a\ b \" \x\\)", {"a b", "\"", R"(x\)"}},
        {"糖果 é", {"糖果", "é"}},
    };
    for (const auto& [line, expected] : cases) {
        Words words;
        EXPECT_TRUE(parseCommandLine(words, line)) << line;
        EXPECT_EQ(words, expected) << line;
    }
    for (const char* line : {"a 'b", "a \"b", "a\\", "\"a\\", R"("a\")"}) {
        Words words;
        EXPECT_FALSE(parseCommandLine(words, line)) << line;
    }
}

TEST(CommandLine, ANewPassphraseLosesNothingFromItsMiddle)
{
    for (const char* line :
         {R"(encryptwallet Tr0ub\4dor)", R"(encryptwallet a'b'c)", R"(encryptwallet 'it'\''s')",
          R"(encryptwallet a\ b)", R"(walletpassphrasechange old "a\\b")"}) {
        EXPECT_TRUE(AltersNewPassphrase(line)) << line;
    }
    for (const char* line :
         {"", "encryptwallet", "encryptwallet 'a", "encryptwallet abc", "encryptwallet 'a b'",
          R"( encryptwallet  'Tr0ub\4dor' )", R"(encryptwallet "it's a\b")",
          R"(encryptwallet "a\"b")", R"(walletpassphrasechange o\ld new)",
          R"(walletpassphrase a\b 5)", R"(help a\b)"}) {
        EXPECT_FALSE(AltersNewPassphrase(line)) << line;
    }
}

TEST(CommandLine, ConcealsSecretsAlsoWhenMistyped)
{
    const std::pair<const char*, std::string> cases[] = {
        {"walletpassphrase secret 5", "walletpassphrase"},
        {"  WalletPassphrase\t'secret 5", "walletpassphrase"},
        {"\"walletpassphrase secret 5", "walletpassphrase"},
        {"wallet'pass'phras\\e secret 5", "walletpassphrase"},
        {"walletpassphrase(\"secret\", 5)", "walletpassphrase"},
        {"walletpassphrasechange old new", "walletpassphrasechange"},
        {"encryptwallet secret", "encryptwallet"},
        {"importprivkey key label", "importprivkey"},
        {"keepass   'setpassphrase' secret", "keepass"},
        {"keepass setpasphrase secret", "keepass"},
        {"signrawtransaction 00 null '[\"key\"]'", "signrawtransaction"},
        {"signrawtransaction 00 '[] [\"key\"]", "signrawtransaction"},
    };
    for (const auto& [line, name] : cases) EXPECT_EQ(ConcealedCommand(line), name + "(…)") << line;
    for (const char* line : {"", "''", "help walletpassphrase", "walletpassphrase ", "keepass init",
                             "signrawtransaction 00", "signrawtransaction 00 []", "walletlock"}) {
        EXPECT_EQ(ConcealedCommand(line), std::nullopt) << line;
    }
}

TEST(CommandLine, ConcealsWhatMayBeASecretWithoutItsCommand)
{
    const std::pair<const char*, const char*> cases[] = {
        {"walletpasphrase secret 600", "walletpasphrase(…)"},
        {"  'WaletPassphrase secret 600", "waletpassphrase(…)"},
        {"awlletpassphrase(\"secret\",600)", "awlletpassphrase(…)"},
        {"walletunlock secret 600", "walletunlock(…)"},
        {"keypass setpassphrase secret", "keypass(…)"},
        {"importprvkey secret", "importprvkey(…)"},
        {"signmessagewithprivkey secret text", "(…)"},
        {"wallet passphrase secret 600", "(…)"},
        {"walletpassphrasesecret 600", "(…)"},
        {"> walletpassphrase secret 600", "(…)"},
        {"(secret)", "(…)"},
        {"secret", "(…)"},
        {"general secret master", "(…)"},
        {"love secret", "(…)"},
        {"(…)", "(…)"},
    };
    for (const auto& [line, shown] : cases) EXPECT_EQ(ConcealedCommand(line), shown) << line;
    for (const char* line : {"sendtoadress yLKS 12.5 \"rent may\"", "SignMessage yLKS text",
                             "gteblock 00ff", "get'info' 1", "getblock 'open", "  "}) {
        EXPECT_EQ(ConcealedCommand(line), std::nullopt) << line;
    }
}

TEST(Repair, ReplacesEarlierRepairsAndKeepsTheRest)
{
    EXPECT_EQ(WithRepairOption({}, "-rescan"), QStringList{"-rescan"});
    EXPECT_EQ(WithRepairOption({"-rescan", "-testnet", "-zapwallettxes=1", "-rescan=1", "-rescan",
                                "-salvagewallet"},
                               "-reindex"),
              (QStringList{"-testnet", "-rescan=1", "-reindex"}));
}

using Timer = std::unique_ptr<RPCTimerBase>;

TEST(ConsoleTimers, FireInOrderWithoutAnEventLoopUnlessCancelled)
{
    std::string fired;
    std::promise<void> allSet, done;
    Timer outlivesItsSource;
    {
        QtRPCTimerInterface timers;
        const auto after = [&](int64_t millis, char name) {
            return Timer(timers.NewTimer([&fired, name] { fired += name; }, millis));
        };
        const Timer gate(timers.NewTimer([&] { allSet.get_future().wait(); }, 0));
        outlivesItsSource = after(std::numeric_limits<int64_t>::max(), 'x');
        const Timer beyond32Bits = after((int64_t{1} << 32) + 1, 'y');
        const Timer first = after(-5, 'a');
        after(0, 'z').reset();
        const Timer second = after(10, 'b');
        const Timer last(timers.NewTimer([&] { done.set_value(); }, 30));
        allSet.set_value();
        done.get_future().wait();
    }
    EXPECT_EQ(fired, "ab");
}

TEST(ConsoleTimers, CountTheTimeThatTheComputerSleeps)
{
    std::promise<void> fired;
    QtRPCTimerInterface timers;
    const Timer timer(timers.NewTimer([&] { fired.set_value(); }, 3600000));
    auto firing = fired.get_future();
    EXPECT_EQ(firing.wait_for(std::chrono::milliseconds(100)), std::future_status::timeout);
    secondsSlept += 3600;
    EXPECT_EQ(firing.wait_for(std::chrono::seconds(60)), std::future_status::ready);
}

TEST(ConsoleTimers, CancellingDoesNotWaitForTheFunction)
{
    std::promise<void> running, cancelled;
    QtRPCTimerInterface timers;
    Timer timer(timers.NewTimer(
        [&] {
            running.set_value();
            EXPECT_EQ(cancelled.get_future().wait_for(std::chrono::seconds(60)),
                      std::future_status::ready);
        },
        0));
    running.get_future().wait();
    timer.reset();
    cancelled.set_value();
}
}  // namespace
