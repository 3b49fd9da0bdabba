#include "rpc/client.h"

#include <gtest/gtest.h>

#include <regex>
#include <stdexcept>

#include "rpc/server.h"
#include "wallet_commands.h"

TEST(RPCClient, WordsBecomeParameters)
{
    const struct {
        std::string method;
        std::vector<std::string> words;
        const char* params;
    } cases[] = {
        {"getblockhash", {"1000"}, "[1000]"},
        {"getblock", {"1000", "false"}, R"(["1000",false])"},
        {"sendtoaddress", {"address", "1.5", "2"}, R"(["address",1.5,"2"])"},
        {"addissueasset", {"id", "400"}, R"(["id",400])"},
        {"getblockhash", {"1e3"}, "[1e3]"},
        {"getblockhash", {"\"text\""}, R"(["text"])"},
        {"GETBLOCKHASH", {"1"}, R"(["1"])"},
        {"getaddressbalance", {"address"}, R"(["address"])"},
        {"getaddressbalance", {R"({"addresses":["a"]})"}, R"([{"addresses":["a"]}])"},
        {"submitblock", {"00", "no JSON"}, R"(["00","no JSON"])"},
        {"help", {}, "[]"},
    };
    for (const auto& c : cases) EXPECT_EQ(RPCConvertValues(c.method, c.words).write(), c.params);
}

TEST(RPCClient, WordsThatAreNoJSONValue)
{
    for (const std::string word : {"abc", "1,2", "", "1]", "{"}) {
        try {
            RPCConvertValues("getblockhash", {word});
            ADD_FAILURE() << word;
        } catch (const std::runtime_error& e) {
            EXPECT_EQ(e.what(), "Error parsing JSON:" + word);
        }
    }
}

TEST_F(WalletCommandTest, TheConsoleReadsEachWordAsItsHelpSays)
{
    // The number of a parameter, its type, and whether another form of it follows.
    const std::regex parameter(R"((?:^|\n)(\d+)\. (?:(\{)|[^\n(]*\((\w+)[^\n]*?(, or)?(?=\n|$)))");
    for (const std::string& name : tableRPC.listCommands()) {
        const std::string help = tableRPC.help(name);
        const RPCWords& words = tableRPC[name]->words;
        for (std::sregex_iterator at(help.begin(), help.end(), parameter), end; at != end; ++at) {
            const uint32_t position = At(std::stoi((*at)[1]) - 1);
            const bool text = (*at)[3] == "string";
            const bool either = text && (*at)[4].matched;
            EXPECT_FALSE(text && (words.json & position) != 0) << name << ": " << at->str();
            EXPECT_EQ(((words.json | words.either) & position) != 0, !text || either)
                << name << ": " << at->str();
        }
    }
}
