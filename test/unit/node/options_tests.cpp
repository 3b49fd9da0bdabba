#include "node/options.h"

#include "util/args.h"
#include "util/options.h"
#include "util/ui_interface.h"

#include <gtest/gtest.h>

#include <regex>
#include <string>

namespace
{
std::string Help(HelpMessageMode mode, bool debug = false)
{
    const char* const argv[] = {"kovad", "-help-debug"};
    ParseParameters(debug ? 2 : 1, argv);
    const std::string text = HelpMessage(mode);
    ParseParameters(0, nullptr);
    return text;
}

bool Contains(const std::string& text, const std::string& part)
{
    return text.find(part) != std::string::npos;
}
}  // namespace

TEST(Options, EachProgramListsItsOwn)
{
    EXPECT_TRUE(Contains(Help(HMM_DAEMON), "  -daemon\n"));
    EXPECT_FALSE(Contains(Help(HMM_DAEMON), "-windowtitle"));
    EXPECT_TRUE(Contains(Help(HMM_WINDOWED), "  -windowtitle=<name>\n"));
    EXPECT_FALSE(Contains(Help(HMM_WINDOWED), "  -daemon\n"));
}

TEST(Options, AreReadWithinTheirRange)
{
    EXPECT_EQ(GetNumberOption("-quicklockdepth"), 5);
    SetArg("-quicklockdepth", "9999");
    EXPECT_EQ(GetNumberOption("-quicklockdepth"), 60);
    EraseArg("-quicklockdepth");
    const std::string help = std::regex_replace(Help(HMM_DAEMON), std::regex("\\s+"), " ");
    EXPECT_TRUE(Contains(help, "(0-60, default: 5)"));
}

TEST(Options, ShowsDefaults)
{
    std::string help = Help(HMM_WINDOWED, true);
    help = std::regex_replace(help, std::regex("\n       "), " ");
    for (const char* text : {
             "-dns Allow DNS lookups for -addnode, -seednode and -connect (default: 1)",
             "(default: 5555 or testnet: 15555)",
             "(default: 5554 or testnet: 15554)",
             "(default: 0.0002)",
             "in cmd is replaced by TxID)",
             "(testnet/regtest only; default: 1)",
             "masternode, mnpayments, mnsync, mixwell, spork), qt.",
         }) {
        EXPECT_TRUE(Contains(help, text)) << text;
    }
}

TEST(Options, TranslatesDescriptionsButNotThoseForDevelopers)
{
    const boost::signals2::scoped_connection translator = translationInterface.Translate.connect(
        [mark = std::string("*")](const char* text) { return mark + text; });
    const std::string help = Help(HMM_DAEMON, true);
    EXPECT_TRUE(Contains(help, "  -blocksonly\n       *Blocks-only mode"));
    EXPECT_TRUE(Contains(help, "  -testsafemode\n       Force safe mode (default: 0)\n"));
}

TEST(Options, LicenseNamesItsFile)
{
    EXPECT_TRUE(Contains(LicenseInfo(), "COPYING"));
}
