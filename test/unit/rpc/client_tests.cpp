#include "rpc/client.h"

#include <gtest/gtest.h>

#include <stdexcept>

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
