#include "util/args.h"

#include <boost/thread.hpp>
#include <sstream>

#include "temp_datadir.h"

namespace
{
using Values = std::vector<std::string>;

void parse(std::vector<const char*> words)
{
    words.insert(words.begin(), "kova");
    ParseParameters(static_cast<int>(words.size()), words.data());
}

std::string valueOf(const std::string& name)
{
    return GetArg(name, std::string("absent"));
}

class Args : public TempDataDir
{
};
}  // namespace

TEST_F(Args, CommandLine)
{
    parse({"-a", "--b=1", "-x", "-x=a=b", "word", "-c"});
    EXPECT_EQ(valueOf("-a"), "");
    EXPECT_EQ(valueOf("-b"), "1");
    EXPECT_EQ(valueOf("-x"), "a=b");
    EXPECT_EQ(GetArgs("-x"), (Values{"", "a=b"}));
    EXPECT_FALSE(IsArgSet("-c"));
    EXPECT_FALSE(IsArgSet("-datadir"));
}

TEST_F(Args, Negation)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"-nofoo", "-foo", "0"},   {"-nofoo=1", "-foo", "0"},       {"-nofoo=", "-foo", "0"},
        {"-nofoo=0", "-foo", "1"}, {"-nofoo=no", "-foo", "1"},      {"--nofoo", "-foo", "0"},
        {"-no", "-no", ""},        {"-nofoo=abc", "-nofoo", "abc"},
    };
    for (const auto& [word, name, value] : cases) {
        parse({word});
        EXPECT_EQ(valueOf(name), value) << word;
    }
}

TEST_F(Args, TypedValues)
{
    parse({"-flag", "-zero=0", "-five=5", "-text=on", "-mixed=10abc", "-yes=True", "-no=no"});
    EXPECT_TRUE(GetBoolArg("-flag", false));
    EXPECT_FALSE(GetBoolArg("-zero", true));
    EXPECT_TRUE(GetBoolArg("-five", false));
    EXPECT_FALSE(GetBoolArg("-text", true));
    EXPECT_TRUE(GetBoolArg("-yes", false));
    EXPECT_FALSE(GetBoolArg("-no", true));
    EXPECT_TRUE(GetBoolArg("-absent", true));
    EXPECT_EQ(GetArg("-mixed", int64_t{7}), 10);
    EXPECT_EQ(GetArg("-text", int64_t{7}), 0);
    EXPECT_EQ(GetArg("-absent", int64_t{7}), 7);
}

// What is read as something else than it says ends the start; odd ways to say the same do not.
TEST_F(Args, ValuesAreOfTheirKind)
{
    const std::pair<const char*, const char*> cases[] = {
        {"server", ""},
        {"server=", ""},
        {"server=01 ", ""},
        {"server=-1", ""},
        {"testnet=TRUE", ""},
        {"noserver=yes", ""},
        {"keypool=", ""},
        {"keypool= +100", ""},
        {"createwalletbackups=no", ""},
        {"proxy=any text", ""},
        {"unknown=any text", ""},
        {"nounknown=any text", ""},
        {"norpcpassword=0", "-norpcpassword"},
        {"nomnemonicpassphrase", "-nomnemonicpassphrase"},
        {"server=on", "-server=on"},
        {"noserver=on", "-noserver=on"},
        {"noproxy=127.0.0.1:9050", "-noproxy=127.0.0.1:9050"},
        {"shrinkdebugfile=y", "-shrinkdebugfile=y"},
        {"keypool=1,000", "-keypool=1,000"},
        {"keypool=1.000", "-keypool=1.000"},
        {"createwalletbackups=true", "-createwalletbackups=true"},
        {"port=5k", "-port=5k"},
    };
    for (const auto& [option, named] : cases) {
        SCOPED_TRACE(option);
        parse({("-" + std::string(option)).c_str()});
        std::string error;
        try {
            CheckArgs();
        } catch (const std::runtime_error& e) {
            error = e.what();
        }
        EXPECT_EQ(error.substr(0, error.find(' ')), named);
    }
    parse({"-keypool=5"});
    std::istringstream config("keypool=1,000");
    ReadConfig(config);
    EXPECT_NO_THROW(CheckArgs());
}

TEST_F(Args, NamesThatDoNotExist)
{
    parse({"-prxoy=1", "-port=1", "-nolisten", "-debug", "-rpcpasword my secret"});
    std::istringstream config("Proxy=1\n-proxy=1\nproxy=1\n");
    ReadConfig(config);
    EXPECT_EQ(UnknownArgs(), "-proxy, Proxy, prxoy, rpcpasword");
}

TEST_F(Args, Setters)
{
    parse({"-flag", "-secret=a", "-secret=b"});
    EXPECT_FALSE(SoftSetArg("-flag", "x"));
    EXPECT_EQ(valueOf("-flag"), "");
    EXPECT_TRUE(SoftSetBoolArg("-soft", true));
    EXPECT_EQ(valueOf("-soft"), "1");
    EXPECT_TRUE(GetArgs("-soft").empty());

    SetArgs("-flag", {"1", "2"});
    SetArg("-flag", "3");
    EXPECT_EQ(valueOf("-flag"), "3");
    EXPECT_EQ(GetArgs("-flag"), (Values{"1", "2"}));

    EraseArg("-secret");
    EXPECT_FALSE(IsArgSet("-secret"));
    EXPECT_TRUE(GetArgs("-secret").empty());
}

TEST_F(Args, ConfigurationFileGivesWayToTheCommandLine)
{
    SetArgs("-port", {"1"});
    Write("kova.conf", "rpcuser = alice # note\r\n\n# port=9\nport=2\nnolisten=1\nempty=\n");
    ReadConfigFile();
    EXPECT_EQ(valueOf("-rpcuser"), "alice");
    EXPECT_EQ(valueOf("-port"), "1");
    EXPECT_EQ(GetArgs("-port"), (Values{"1", "2"}));
    EXPECT_EQ(valueOf("-listen"), "0");
    EXPECT_EQ(valueOf("-empty"), "");
}

TEST_F(Args, ConfigurationFileCutsNothingInSilence)
{
    const std::pair<const char*, const char*> cases[] = {
        {"\xef\xbb\xbfproxy=1", "-proxy=1"},
        {"port = 5#comment", "-port=5"},
        {"proxy=127.0.0.1:9050#tor", "-proxy=127.0.0.1:9050"},
        {"wallet=a #b", "-wallet=a"},
        {"wallet=a#b", nullptr},
        {"datadir=/coins/#1", nullptr},
        {"wallet=#b", nullptr},
        {"rpcpassword=ab#cdefgh", "-rpcpassword=ab#cdefgh"},
        {"walletnotify=tell '#%s' # shop", "-walletnotify=tell '#%s' # shop"},
        {"mnemonicpassphrase=my dog #1", nullptr},
        {"rpcpassword= # none", nullptr},
        {"listen # a=b", nullptr},
        {"[test] # net\nport=1", "-test.port=1"},
    };
    for (const auto& [line, expected] : cases) {
        parse({});
        std::istringstream config(line);
        if (!expected) {
            EXPECT_THROW(ReadConfig(config), std::exception) << line;
            continue;
        }
        ReadConfig(config);
        const std::string name = std::string(expected).substr(0, std::string(expected).find('='));
        EXPECT_EQ(name + "=" + valueOf(name), expected);
    }
}

TEST_F(Args, ConfigurationFileMayMoveTheDataDirectory)
{
    std::filesystem::create_directory(dir / "moved");
    const std::string home = std::getenv("HOME") ? std::getenv("HOME") : "";
    setenv("HOME", dir.c_str(), 1);
    Forget();
    std::ofstream(GetDataDir(false) / "kova.conf") << "datadir=" << (dir / "moved").string();
    ReadConfigFile();
    EXPECT_EQ(GetDataDir(false), dir / "moved");
    setenv("HOME", home.c_str(), 1);
}

TEST_F(Args, MissingAndMalformedConfigurationFile)
{
    ReadConfigFile();
    EXPECT_TRUE(std::filesystem::exists(dir / "kova.conf"));
    EXPECT_EQ(Read("kova.conf"), "");
    EXPECT_EQ(std::filesystem::status(dir / "kova.conf").permissions(),
              std::filesystem::perms(0600));
    std::istringstream config("a=1\nlisten\n");
    EXPECT_THROW(ReadConfig(config), std::exception);
    std::filesystem::remove(dir / "kova.conf");
    std::filesystem::create_directory(dir / "kova.conf");
    EXPECT_THROW(ReadConfigFile(), std::exception);
}

TEST_F(Args, ReadersAndWritersMeetSafely)
{
    boost::thread writer([] {
        for (int i = 0; i < 2000; ++i) SetArgs("-debug", Values(1 + i % 5, std::string(40, 'x')));
    });
    for (int i = 0; i < 2000; ++i) {
        for (const std::string& value : GetArgs("-debug")) ASSERT_EQ(value.size(), 40u);
        ASSERT_LE(GetArg("-debug", std::string()).size(), 40u);
    }
    writer.join();
}

TEST(Help, Layout)
{
    EXPECT_EQ(HelpMessageGroup("Options:"), "Options:\n\n");
    EXPECT_EQ(HelpMessageOpt("-datadir=<dir>", "Specify data directory"),
              "  -datadir=<dir>\n       Specify data directory\n\n");
}
