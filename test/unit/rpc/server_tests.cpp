#include "rpc/server.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <stdexcept>

#include "error_of.h"
#include "rpc/protocol.h"
#include "test_commands.h"
#include "util/shutdown.h"

namespace
{
// Runs before the other tests, for which the server has warmed up.
TEST(RPCServerDeathTest, WarmingUpRefusesEveryCall)
{
    ASSERT_TRUE(RPCIsInWarmup(nullptr));
    SetRPCWarmupStatus("Loading block index...");
    EXPECT_EQ(ErrorOf([] { tableRPC.execute("help", {}); }), "-28 Loading block index...");
    FinishWarmup();
    EXPECT_EQ(ErrorOf([] { tableRPC.execute("help", {}); }), "");
    EXPECT_DEATH(SetRPCWarmupFinished(), "");
}

class RPCServerTest : public testing::Test
{
protected:
    RPCServerTest() { FinishWarmup(); }
};

TEST_F(RPCServerTest, FailuresBecomeErrorObjects)
{
    UniValue two(UniValue::VARR);
    two.push_back(1);
    two.push_back(2);
    EXPECT_EQ(ErrorOf([] { tableRPC.execute("nosuchcommand", {}); }), "-32601 Method not found");
    EXPECT_EQ(ErrorOf([] { tableRPC.execute("Help", {}); }), "-32601 Method not found");
    EXPECT_EQ(ErrorOf([] { tableRPC.execute("testerror", {}); }), "-8 as thrown");
    EXPECT_EQ(ErrorOf([&] { tableRPC.execute("stop", two); }), "-1 stop\n\nStop Kova Core server.");
    EXPECT_FALSE(ShutdownRequested());
}

TEST_F(RPCServerTest, HelpListsTheSynopsisOfEveryVisibleCommand)
{
    const std::string overview = tableRPC.help("");
    EXPECT_THAT(overview, testing::HasSubstr("== Control ==\n"));
    EXPECT_THAT(overview, testing::HasSubstr("\n\n== Testing ==\ntestecho ( value )\ntesterror"));
    EXPECT_THAT(overview, testing::Not(testing::HasSubstr("testhidden")));
    EXPECT_THAT(overview, testing::Not(testing::HasSubstr("testmute")));
    EXPECT_NE(overview.back(), '\n');

    EXPECT_EQ(tableRPC.help("testhidden"), "testhidden\n\nHas a help of its own.");
    EXPECT_EQ(tableRPC.help("testhid"), "help: unknown command: testhid");
    EXPECT_THAT(tableRPC.listCommands(), testing::IsSupersetOf({"help", "stop", "testhidden"}));
    const auto names = tableRPC.listCommands();
    EXPECT_TRUE(std::is_sorted(names.begin(), names.end()));
}

TEST_F(RPCServerTest, HelpTextsBeginWithTheName)
{
    for (const std::string& name : tableRPC.listCommands()) {
        // Commands of the wallet have none while no wallet is loaded.
        EXPECT_THAT(tableRPC.help(name),
                    testing::AnyOf(testing::StartsWith(name), "help: unknown command: " + name));
    }
}

TEST_F(RPCServerTest, RequestsAreCheckedAndKeepTheirId)
{
    const struct {
        const char* json;
        const char* error;
        const char* id;
    } cases[] = {
        {R"({"method":"m","id":{"a":[1]}})", "", R"({"a":[1]})"},
        {R"({"method":"m","params":null})", "", "null"},
        {R"({"method":"m","params":{},"id":1})", "-32600 Params must be an array", "1"},
        {R"({"method":5,"id":2})", "-32600 Method must be a string", "2"},
        {R"({"method":null,"id":3})", "-32600 Missing method", "3"},
        {R"({"id":4})", "-32600 Missing method", "4"},
        {"[]", "-32600 Invalid Request object", "null"},
    };
    for (const auto& c : cases) {
        UniValue value;
        ASSERT_TRUE(value.read(c.json));
        JSONRequest request;
        EXPECT_EQ(ErrorOf([&] { request.parse(value); }), c.error) << c.json;
        EXPECT_EQ(request.id.write(), c.id);
        EXPECT_TRUE(request.params.isArray() && request.params.empty());
    }
}

static std::string RunBatch(const std::string& json)
{
    UniValue calls;
    EXPECT_TRUE(calls.read(json));
    return JSONRPCExecBatch(calls);
}

TEST_F(RPCServerTest, ABatchAnswersEveryElement)
{
    StartRPC();
    EXPECT_EQ(
        RunBatch(R"([{"method":"testecho","params":["a"],"id":1}, 7,
                     {"method":"testerror","id":"x"}, {"method":"testecho","id":3}])"),
        R"([{"result":"a","error":null,"id":1},)"
        R"({"result":null,"error":{"code":-32600,"message":"Invalid Request object"},"id":null},)"
        R"({"result":null,"error":{"code":-8,"message":"as thrown"},"id":"x"},)"
        R"({"result":null,"error":null,"id":3}])");
    EXPECT_EQ(RunBatch("[]"), "[]");
}

TEST_F(RPCServerTest, ABatchRunsUpToTheEndOfTheNode)
{
    StartRPC();
    static int runs = 0;
    RPCServer::OnPreCommand([](const CRPCCommand& command) {
        ++runs;
        if (command.name == std::string("testhidden")) InterruptRPC();
    });
    const std::string call = R"({"method":"testecho","params":["a"],"id":1})";
    EXPECT_EQ(RunBatch("[" + call + R"(,{"method":"testhidden","id":2},)" + call + ",7]"),
              R"([{"result":"a","error":null,"id":1},{"result":null,"error":null,"id":2},)"
              R"({"result":null,"error":{"code":-9,"message":"Shutting down"},"id":1},)"
              R"({"result":null,"error":{"code":-9,"message":"Shutting down"},"id":null}])");
    EXPECT_EQ(runs, 2);
    StartRPC();
}

TEST_F(RPCServerTest, KnowsTheAnswersWithKeys)
{
    const struct {
        const char* method;
        const char* params;
        bool secret;
    } cases[] = {
        {"dumphdinfo", "[]", true},
        {"dumpprivkey", R"(["address"])", true},
        {"masternode", R"(["genkey"])", true},
        {"masternode", R"(["list-conf"])", true},
        {"keepass", R"(["init"])", true},
        {"masternode", "[]", false},
        {"masternode", R"(["count"])", false},
        {"masternode", "[1]", false},
        {"help", R"(["genkey"])", false},
    };
    for (const auto& c : cases) {
        UniValue params;
        ASSERT_TRUE(params.read(c.params));
        EXPECT_EQ(tableRPC[c.method]->RevealsSecrets(params), c.secret) << c.method << c.params;
    }
}

TEST_F(RPCServerTest, ThePreCommandHookMayRefuse)
{
    static bool refuse = true;
    RPCServer::OnPreCommand([](const CRPCCommand& command) {
        if (refuse && !command.fAllowedInSafeMode) throw JSONRPCError(-2, "Safe mode: test");
    });
    EXPECT_EQ(ErrorOf([] { tableRPC.execute("testerror", {}); }), "-2 Safe mode: test");
    EXPECT_EQ(ErrorOf([] { tableRPC.execute("testecho", {}); }), "");
    refuse = false;
}

TEST_F(RPCServerTest, LongCommandsEndWithTheServer)
{
    StartRPC();
    EXPECT_TRUE(IsRPCRunning());
    EXPECT_EQ(ErrorOf(ThrowIfShuttingDown), "");
    InterruptRPC();
    EXPECT_FALSE(IsRPCRunning());
    EXPECT_EQ(ErrorOf(ThrowIfShuttingDown), "-9 Shutting down");
    static int stopped = 0;
    RPCServer::OnStopped([] { ++stopped; });
    StopRPC();
    EXPECT_EQ(stopped, 1);
    StartRPC();
}
}  // namespace
