#include "masternode/config.h"

#include "consensus/chainparams.h"
#include "log_capture.h"
#include "primitives/transaction.h"
#include "support/tempdir.h"
#include "util/paths.h"

#include <gmock/gmock.h>

#include <sstream>

using testing::HasSubstr;

namespace
{
std::string ErrorOf(const std::string& network, const std::string& text)
{
    SelectParams(network);
    std::istringstream lines(text);
    std::string error;
    const bool read = CMasternodeConfig().read(lines, error);
    EXPECT_EQ(read, error.empty());
    return error;
}

TEST(MasternodeConfig, ReadsFiveFieldsAndPassesOverTheRest)
{
    SelectParams("main");
    std::istringstream lines(
        "\xEF\xBB\xBF#one\n\n \t# two\n \t \n\r\n"
        "mn1 1.2.3.4:5555 key ab 1 and more\r\n"
        "#three\rmn2\t[::1]:5555  k t i");
    CMasternodeConfig config;
    std::string error;
    ASSERT_TRUE(config.read(lines, error)) << error;
    ASSERT_EQ(config.entryCount(), 2);
    EXPECT_EQ(config.entryList()[0].strPrivKey, "key");
    EXPECT_EQ(config.entryList()[0].GetOutPoint(), COutPoint(uint256S("ab"), 1));
    EXPECT_EQ(config.find("mn2")->strAddress, "[::1]:5555");
    EXPECT_EQ(config.find("MN2"), nullptr);
}

TEST(MasternodeConfig, NamesEntriesOfWhichOnlyOneCanRun)
{
    const std::string address = "1.2.3.4:5555";
    CMasternodeConfig config;
    config.add("a", address, "key1", "01", "0");
    config.add("b", address, "key2", "01", "1");
    EXPECT_EQ(LogOf([&] { config.LogClashes(); }), "");
    config.add("a", address, "key3", "02", "0");
    config.add("c", address, "key2", "03", "0");
    config.add("d", address, "key4", "1", "0");
    const std::string log = LogOf([&] { config.LogClashes(); });
    for (const char* names : {"a and a", "b and c", "a and d"}) EXPECT_THAT(log, HasSubstr(names));
}

TEST(MasternodeConfig, ErrorsQuoteTheLineWithoutItsKey)
{
    const std::string key = "XBXHwfXYNd9vj7Td8Q16uyeJDxsa63soLtTHALAADg1Vx5YWVRNr";
    const struct {
        std::string network, text, error;
    } cases[] = {
        {"main", "#\n\na  1.2.3.4:5555\t" + key + " ab\n",
         "Could not parse masternode.conf\nLine: 3\n\"a  1.2.3.4:5555\t*** ab\""},
        {"main", key + " 1.2.3.4:5555 ab 0 a",
         "Could not parse masternode.conf\nLine: 1\n\"*** 1.2.3.4:5555 ab 0 a\""},
        {"main", "a " + key + " ab 0", "Could not parse masternode.conf\nLine: 1\n\"a *** ab 0\""},
        {"main", "a 1.2.3.4 " + key + " ab 0",
         "Failed to parse host:port string\nLine: 1\n\"a 1.2.3.4 *** ab 0\""},
        {"main", "a 1.2.3.4:5556 " + key + " ab 0",
         "Invalid port detected in masternode.conf\nPort: 5556\nLine: 1\n"
         "\"a 1.2.3.4:5556 *** ab 0\"\n(must be 5555 for mainnet)"},
        {"test", "a 1.2.3.4:5555 " + key + " ab 0",
         "Invalid port detected in masternode.conf\nLine: 1\n"
         "\"a 1.2.3.4:5555 *** ab 0\"\n(5555 could be used only on mainnet)"},
    };
    for (const auto& [network, text, error] : cases) EXPECT_EQ(ErrorOf(network, text), error);
}

TEST(MasternodeConfig, AMissingFileBecomesAPrivateTemplate)
{
    using std::filesystem::perms;
    SelectParams("regtest");
    const TemporaryDataDir datadir;
    CMasternodeConfig config;
    std::string error;
    for (int start = 0; start < 2; ++start) {
        ASSERT_TRUE(config.read(error)) << error;
        EXPECT_EQ(config.entryCount(), 0);
        EXPECT_EQ(std::filesystem::file_size(GetMasternodeConfigFile()), 264u);
    }
    EXPECT_EQ(std::filesystem::status(GetMasternodeConfigFile()).permissions(),
              perms::owner_read | perms::owner_write);
}

TEST(MasternodeConfig, AFileThatCannotBeReadIsNotTakenForAnEmptyOne)
{
    SelectParams("regtest");
    const TemporaryDataDir datadir;
    const std::filesystem::path path = GetMasternodeConfigFile();
    std::string error;
    std::filesystem::create_directory(path);
    EXPECT_FALSE(CMasternodeConfig().read(error));
    EXPECT_EQ(error, path.string() + ": Is a directory");
    std::filesystem::remove(path);
    std::filesystem::create_symlink("missing", path);
    EXPECT_FALSE(CMasternodeConfig().read(error));
    EXPECT_EQ(error, path.string() + ": No such file or directory");
}
}  // namespace
