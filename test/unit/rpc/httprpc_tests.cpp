#include "rpc/http/httprpc.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <chrono>
#include <deque>
#include <filesystem>
#include <fstream>
#include <future>
#include <thread>

#include "consensus/chainparamsbase.h"
#include "http_client.h"
#include "rpc/http/cookie.h"
#include "rpc/http/httpserver.h"
#include "rpc/server.h"
#include "rpc/timer.h"
#include "support/ports.h"
#include "support/sleep.h"
#include "support/tempdir.h"
#include "test_commands.h"
#include "util/args.h"
#include "util/strencodings.h"
#include "util/ui_interface.h"

namespace
{
class HTTPRPCTest : public testing::Test
{
protected:
    HTTPRPCTest()
    {
        SelectBaseParams(CBaseChainParams::REGTEST);
        port = FreePort();
        SetArg("-rpcport", std::to_string(port));
        FinishWarmup();
    }
    ~HTTPRPCTest()
    {
        Stop();
        for (const char* name :
             {"-rpcport", "-rpcuser", "-rpcpassword", "-rpcauth", "-rpccookiefile"}) {
            EraseArg(name);
        }
    }
    static void Start()
    {
        ASSERT_TRUE(InitHTTPServer());
        ASSERT_TRUE(StartRPC());
        ASSERT_TRUE(StartHTTPRPC());
        ASSERT_TRUE(StartHTTPServer());
    }
    static void Stop()
    {
        InterruptHTTPServer();
        InterruptHTTPRPC();
        InterruptRPC();
        StopHTTPRPC();
        StopRPC();
        StopHTTPServer();
    }

    HTTPClient::Response Call(const std::string& credentials, const std::string& body = "[]")
    {
        return HTTPClient(port).Request(
            "POST", "/", "Authorization: Basic " + EncodeBase64(credentials) + "\r\n", body);
    }

    TemporaryDataDir datadir;
    uint16_t port;
};

std::string ReadFile(const std::filesystem::path& path)
{
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST_F(HTTPRPCTest, TheCookieOfThisRunOpensTheDoor)
{
    Start();
    const std::string cookie = ReadFile(GetAuthCookieFile());
    EXPECT_THAT(cookie, testing::MatchesRegex("__cookie__:[0-9a-f]{64}"));
    EXPECT_EQ(GetAuthCookieFile().filename(), ".cookie");
    EXPECT_EQ(Call(cookie).status, 200);
    Stop();
    EXPECT_FALSE(std::filesystem::exists(GetAuthCookieFile()));

    std::ofstream(GetAuthCookieFile()) << cookie;  // as a crash leaves it
    using std::filesystem::perms;
    std::filesystem::permissions(GetAuthCookieFile(), perms::all);
    Start();
    EXPECT_EQ(std::filesystem::status(GetAuthCookieFile()).permissions() & perms::others_write,
              perms::none);
    EXPECT_EQ(Call(cookie).status, 401);
    EXPECT_EQ(Call(ReadFile(GetAuthCookieFile())).status, 200);

    std::ofstream(GetAuthCookieFile()) << "another node's";
    Stop();
    EXPECT_TRUE(std::filesystem::exists(GetAuthCookieFile()));
}

TEST_F(HTTPRPCTest, ACookieThatCannotBeWrittenStopsTheStart)
{
    const boost::signals2::scoped_connection handler = uiInterface.ThreadSafeMessageBox.connect(
        [](const std::string&, const std::string&, unsigned int) { return false; });
    ASSERT_TRUE(InitHTTPServer());
    for (const char* path : {"missing/cookie", "/dev/full"}) {
        SetArg("-rpccookiefile", path);
        EXPECT_FALSE(StartHTTPRPC()) << path;
    }
}

TEST_F(HTTPRPCTest, Passwords)
{
    SetArg("-rpcpassword", "pass:word");
    // The password "secret:1" with the salt "5a1f".
    const std::string hash = "e38f78c4b63de2942c2e37953c093e20c0ba4a426fa3414d90037a0f4fcbdc51";
    SetArgs("-rpcauth", {"carol:5a1f$00", "broken:a:b$" + hash, "carol:5a1f$" + hash});
    Start();
    EXPECT_FALSE(std::filesystem::exists(GetAuthCookieFile()));
    EXPECT_EQ(Call(":pass:word").status, 200);
    EXPECT_EQ(Call("carol:secret:1").status, 200);
    for (const char* wrong : {"", ":", ":pass", ":pass:word2", "x:pass:word", "carol:secret",
                              "broken:secret:1", "carol:5a1f$00"}) {
        EXPECT_EQ(Call(wrong).status, 401) << wrong;
    }
}

TEST_F(HTTPRPCTest, WrongPasswordsHoldNobodyElseUp)
{
    SetArg("-rpcpassword", "p");
    Start();
    const auto start = std::chrono::steady_clock::now();
    const std::string wrong = "Authorization: Basic " + EncodeBase64(std::string(":x")) + "\r\n";
    std::deque<HTTPClient> guessers;
    for (int i = 0; i < 40; ++i) {
        guessers.emplace_back(port).Send(HTTPClient::Text("POST", "/", wrong, "[]"));
    }
    EXPECT_EQ(Call(":p").status, 200);
    for (HTTPClient& guesser : guessers) EXPECT_EQ(guesser.Receive().status, 401);
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(250));
    guessers.front().Send(HTTPClient::Text("POST", "/", wrong, "[]"));
    EXPECT_EQ(Call(":p").status, 200);  // by now the server has read the guess as well
    Stop();
    EXPECT_NE(guessers.front().Receive().status, 0) << "the end waits for the answer";
}

TEST_F(HTTPRPCTest, HeadersThatAreNoCredentials)
{
    SetArg("-rpcpassword", "p");
    Start();
    HTTPClient client(port);
    EXPECT_EQ(client.Request("GET", "/").body, "JSONRPC server handles only POST requests");
    const auto asked = client.Request("POST", "/");
    EXPECT_EQ(asked.status, 401);
    EXPECT_THAT(asked.headers, testing::HasSubstr("WWW-Authenticate: Basic realm=\"jsonrpc\""));

    const std::string right = EncodeBase64(std::string(":p"));
    const struct {
        std::string header;
        int status;
    } cases[] = {
        {"Basic   " + right + "  ", 200}, {"basic " + right, 401}, {"Basic" + right, 401},
        {"Bearer " + right, 401},         {"Basic !!!!", 401},
    };
    for (const auto& c : cases) {
        const auto response =
            client.Request("POST", "/", "authorization: " + c.header + "\r\n", "[]");
        EXPECT_EQ(response.status, c.status) << c.header;
    }
}

TEST_F(HTTPRPCTest, NoWebPageGivesCommandsThroughABrowser)
{
    SetArg("-rpcpassword", "p");
    Start();
    const std::string login = "Authorization: Basic " + EncodeBase64(std::string(":p")) + "\r\n";
    const struct {
        std::string headers;
        int status;
    } cases[] = {
        {"Origin: http://shop.example\r\nContent-Type: text/plain\r\n", 403},
        {"Origin: HTTPS://shop.example\r\n", 403},
        {"Origin: null\r\nContent-Type: text/plain; application/json\r\n", 403},
        {"Origin: http://127.0.0.1:8080\r\nContent-Type: Application/JSON ; charset=utf-8\r\n",
         200},
        {"Origin: app://wallet\r\nContent-Type: text/plain\r\n", 200},
        {"Content-Type: text/plain\r\n", 200},
    };
    HTTPClient client(port);
    for (const auto& c : cases) {
        EXPECT_EQ(client.Request("POST", "/", login + c.headers, "[]").status, c.status)
            << c.headers;
        const auto stranger = client.Request("POST", "/", c.headers, "[]");
        EXPECT_EQ(stranger.status, c.status == 403 ? 403 : 401) << c.headers;
        EXPECT_EQ(stranger.headers.find("WWW-Authenticate") == std::string::npos, c.status == 403);
    }
}

TEST_F(HTTPRPCTest, EveryBodyGetsAReply)
{
    SetArg("-rpcpassword", "p");
    Start();
    const std::string parseError =
        R"({"result":null,"error":{"code":-32700,"message":"Parse error"},"id":null})";
    const struct {
        std::string body;
        int status;
        std::string reply;
    } cases[] = {
        {R"({"method":"testecho","params":[1.50],"id":"x"} )", 200,
         R"({"result":1.50,"error":null,"id":"x"})"},
        {"[]", 200, "[]"},
        {"42", 500, parseError},
        {"\"text\"", 500, parseError},
        {"null", 500, parseError},
        {"-", 500, parseError},
        {"", 500, parseError},
        {"{} x", 500, parseError},
        {std::string("[]\0", 3), 500, parseError},
        {std::string(1000000, '['), 500, parseError},
        {R"({"id":7})", 400,
         R"({"result":null,"error":{"code":-32600,"message":"Missing method"},"id":7})"},
        {R"({"method":"nosuch","id":8})", 404,
         R"({"result":null,"error":{"code":-32601,"message":"Method not found"},"id":8})"},
        {R"({"method":"testerror"})", 500,
         R"({"result":null,"error":{"code":-8,"message":"as thrown"},"id":null})"},
        {R"([{"method":"nosuch","id":8}])", 200,
         R"([{"result":null,"error":{"code":-32601,"message":"Method not found"},"id":8}])"},
    };
    for (const auto& c : cases) {
        const auto response = Call(":p", c.body);
        EXPECT_EQ(response.status, c.status) << c.body.substr(0, 100);
        EXPECT_EQ(response.body, c.reply + "\n");
        EXPECT_THAT(response.headers, testing::HasSubstr("Content-Type: application/json"));
    }
}

TEST_F(HTTPRPCTest, TimersRunOnTheServersLoop)
{
    SetArg("-rpcpassword", "p");
    Start();
    std::atomic<int> runs{0};
    RPCRunLater(
        "replaced", [&] { runs += 100; }, 0);
    RPCRunLater(
        "replaced", [&] { runs += 1; }, 0);
    RPCRunLater(
        "far", [&] { runs += 100; }, std::numeric_limits<int64_t>::max());
    for (int i = 0; i < 1000 && runs % 100 == 0; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    EXPECT_EQ(runs % 100, 1);
}
TEST_F(HTTPRPCTest, TimersCountTheTimeThatTheComputerSleeps)
{
    Start();
    std::promise<void> fired;
    RPCRunLater(
        "test", [&] { fired.set_value(); }, 3600);
    auto firing = fired.get_future();
    EXPECT_EQ(firing.wait_for(std::chrono::milliseconds(100)), std::future_status::timeout);
    secondsSlept += 3600;
    EXPECT_EQ(firing.wait_for(std::chrono::seconds(60)), std::future_status::ready);
}
}  // namespace
