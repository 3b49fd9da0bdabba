#include "node/interaction.h"

#include "log_capture.h"
#include "util/args.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

namespace
{
struct Case {
    std::vector<const char*> given;
    std::vector<std::pair<const char*, const char*>> expected;  // "absent" for none
    int logLines;
};

void Give(std::vector<const char*> options)
{
    options.insert(options.begin(), "kovad");
    ParseParameters(options.size(), options.data());
}
}  // namespace

// -whitelistforcerelay is on by default and always logs a line of its own.
TEST(Interaction, DerivesOptions)
{
    const std::string seed = "-hdseed=" + std::string(32, 'a');
    const Case cases[] = {
        {{}, {{"-whitelistrelay", "1"}, {"-listen", "absent"}}, 1},
        {{"-bind=::1", "-proxy=::1"}, {{"-listen", "1"}, {"-upnp", "0"}, {"-discover", "0"}}, 4},
        {{"-connect=a"},
         {{"-dnsseed", "0"},
          {"-listen", "0"},
          {"-upnp", "0"},
          {"-discover", "0"},
          {"-listenonion", "0"}},
         6},
        {{"-masternode", "-proxy=::1"}, {{"-listen", "1"}}, 4},
        {{"-listen=0", "-upnp"}, {{"-upnp", ""}, {"-discover", "0"}}, 3},
        {{"-externalip=1.2.3.4"}, {{"-discover", "0"}}, 2},
        {{"-salvagewallet"}, {{"-rescan", "1"}}, 2},
        {{"-zapwallettxes=2"}, {{"-rescan", "1"}}, 2},
        {{"-zapwallettxes=0"}, {{"-rescan", "absent"}}, 1},
        {{"-blocksonly"}, {{"-whitelistrelay", "0"}, {"-walletbroadcast", "0"}}, 2},
        {{"-enablequicklock=0"}, {{"-quicklockdepth", "0"}}, 2},
        {{"-enablequicklock=0", "-quicklockdepth=3"}, {{"-quicklockdepth", "3"}}, 1},
        {{"-liquidityprovider=5", "-mixwellrounds=4"},
         {{"-enablemixwell", "1"},
          {"-mixwellrounds", "99999"},
          {"-mixwellamount", "999999"},
          {"-mixwellmultisession", "0"}},
         5},
        {{"-liquidityprovider=abc"}, {{"-enablemixwell", "absent"}}, 1},
        {{seed.c_str(), "-mnemonic=a", "-mnemonicpassphrase=b"},
         {{"-mnemonic", "absent"}, {"-mnemonicpassphrase", "absent"}},
         2},
        {{"-hdseed=abc", "-mnemonic=a"}, {{"-mnemonic", "a"}}, 1},
    };
    for (const Case& c : cases) {
        Give(c.given);
        const std::string log = LogOf(InitParameterInteraction);
        const std::string name = c.given.empty() ? "nothing given" : c.given[0];
        for (const auto& [option, value] : c.expected) {
            EXPECT_EQ(GetArg(option, std::string("absent")), value) << name << ": " << option;
        }
        EXPECT_EQ(std::count(log.begin(), log.end(), '\n'), c.logLines) << log;
    }
    ParseParameters(0, nullptr);
}

TEST(Interaction, ConsoleReplacesTheLogFile)
{
    Give({"-printtoconsole", "-printtodebuglog"});
    testing::internal::CaptureStdout();
    InitLogging();
    EXPECT_NE(testing::internal::GetCapturedStdout().find("Kova Core version v"),
              std::string::npos);
    EXPECT_FALSE(fPrintToDebugLog);
    ParseParameters(0, nullptr);
    fPrintToConsole = false;
    fPrintToDebugLog = true;
}
