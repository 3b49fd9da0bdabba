#include <gmock/gmock.h>
#include <sys/stat.h>

#include <boost/thread/thread.hpp>
#include <fstream>

#include "connections/local.h"
#include "connections/torconnection.h"
#include "connections/torcontrol.h"
#include "crypto/hmac.h"
#include "fixture.h"
#include "log_capture.h"
#include "util/paths.h"
#include "util/strencodings.h"

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace
{
const std::string OK = "250 OK\r\n";
const std::string SERVICE_ADDED =
    "250-ServiceID=aaaaaaaaaaaaaaaa\r\n250-PrivateKey=RSA1024:secret==\r\n250 OK\r\n";
constexpr const char* SERVICE = "aaaaaaaaaaaaaaaa.onion";

// A Tor daemon that answers each command by a function, and hangs up when the answer is empty.
class TorDaemon
{
public:
    using Answer = std::function<std::string(const std::string& command)>;

    explicit TorDaemon(Answer answer) : answer(std::move(answer)), thread([this] { Serve(); }) {}
    ~TorDaemon()
    {
        fStop = true;
        RawSocket(listener.service).Close();
        thread.join();
    }

    std::string Address() const { return listener.service.ToString(); }
    std::vector<std::string> Commands()
    {
        std::lock_guard lock(mutex);
        return commands;
    }

private:
    void Serve()
    {
        while (!fStop) {
            RawSocket client(listener.Accept());
            for (std::string command; ReadLine(client, command);) {
                {
                    std::lock_guard lock(mutex);
                    commands.push_back(command);
                }
                const std::string reply = answer(command);
                if (reply.empty()) break;
                client.Send(reply);
            }
        }
    }
    static bool ReadLine(RawSocket& client, std::string& line)
    {
        line.clear();
        while (!line.ends_with("\r\n")) {
            const std::string next = client.Receive(1);
            if (next.empty()) return false;
            line += next;
        }
        line.resize(line.size() - 2);
        return true;
    }

    Listener listener;
    Answer answer;
    std::atomic<bool> fStop{false};
    std::mutex mutex;
    std::vector<std::string> commands;
    std::thread thread;
};

class TorTest : public testing::Test
{
protected:
    TorTest() { SelectParams(CBaseChainParams::REGTEST); }
    ~TorTest() override { End(); }

    // A test ends the client before its daemon.
    void Begin(const TorDaemon& daemon)
    {
        SetArg("-torcontrol", daemon.Address());
        StartTorControl(threads, scheduler);
    }
    void End()
    {
        InterruptTorControl();
        StopTorControl();
    }
    static std::string AuthInfo(const std::string& methods, const std::string& cookieFile = "")
    {
        return "250-PROTOCOLINFO 1\r\n250-AUTH METHODS=" + methods + " COOKIEFILE=\"" + cookieFile +
               "\"\r\n250-VERSION Tor=\"0.4.7\"\r\n250 OK\r\n";
    }
    static bool IsPublished() { return IsLocal(LookupNumeric(SERVICE)); }
    std::filesystem::path KeyFile() const { return GetDataDir() / "onion_private_key"; }

    TemporaryDataDir dataDir;
    boost::thread_group threads;
    CScheduler scheduler;
};
}  // namespace

TEST_F(TorTest, PublishesAServiceAndKeepsItsKey)
{
    std::atomic<bool> fHangUp{false};
    TorDaemon daemon([&](const std::string& command) {
        if (command.starts_with("ADD_ONION") && fHangUp.exchange(false)) return std::string();
        if (command.starts_with("PROTOCOLINFO")) return AuthInfo("NULL,HASHEDPASSWORD");
        return command.starts_with("ADD_ONION") ? SERVICE_ADDED : OK;
    });
    Begin(daemon);
    ASSERT_TRUE(Eventually([&] { return IsPublished(); }));
    End();
    EXPECT_FALSE(IsPublished());
    const std::string port = std::to_string(GetListenPort());
    EXPECT_THAT(daemon.Commands(),
                ElementsAre("PROTOCOLINFO 1", "AUTHENTICATE",
                            "ADD_ONION NEW:ED25519-V3 Port=" + port + ",127.0.0.1:" + port));
    proxyType proxy;
    EXPECT_TRUE(GetProxy(NET_TOR, proxy));
    EXPECT_TRUE(proxy.randomize_credentials);
    EXPECT_EQ(proxy.proxy, LookupNumeric("127.0.0.1:9050"));

    struct stat status;
    ASSERT_EQ(stat(KeyFile().c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600);

    // The first answer after a lost connection belongs to the first question of the next.
    fHangUp = true;
    Begin(daemon);
    ASSERT_TRUE(Eventually([&] { return IsPublished(); }));
    EXPECT_THAT(daemon.Commands().back(), StartsWith("ADD_ONION RSA1024:secret== Port="));
    End();
}

TEST_F(TorTest, ProvesThatItKnowsTheCookie)
{
    using Bytes = std::vector<unsigned char>;
    const std::string cookieFile = dataDir.path / "cookie";
    const std::string cookie(32, 'c');
    std::ofstream(cookieFile) << cookie;
    const Bytes serverNonce(32, 0x5e);
    std::string clientHash;
    std::atomic<bool> fCheat{true};
    TorDaemon daemon([&](const std::string& command) {
        if (command.starts_with("PROTOCOLINFO")) return AuthInfo("COOKIE,SAFECOOKIE", cookieFile);
        if (command.starts_with("ADD_ONION")) return SERVICE_ADDED;
        const std::string challenge = "AUTHCHALLENGE SAFECOOKIE ";
        if (!command.starts_with(challenge)) return OK;
        const Bytes clientNonce = ParseHex(command.substr(challenge.size()));
        const auto hash = [&](const std::string& direction) {
            const std::string key = "Tor safe cookie authentication " + direction + " hash";
            Bytes result(32);
            CHMAC_SHA256(reinterpret_cast<const unsigned char*>(key.data()), key.size())
                .Write(reinterpret_cast<const unsigned char*>(cookie.data()), cookie.size())
                .Write(clientNonce.data(), clientNonce.size())
                .Write(serverNonce.data(), serverNonce.size())
                .Finalize(result.data());
            return result;
        };
        Bytes serverHash = hash("server-to-controller");
        if (fCheat) serverHash[31] ^= 1;
        clientHash = HexStr(hash("controller-to-server"));
        return "250 AUTHCHALLENGE SERVERHASH=" + HexStr(serverHash) +
               " SERVERNONCE=" + HexStr(serverNonce) + "\r\n";
    });
    Begin(daemon);
    ASSERT_TRUE(Eventually([&] { return daemon.Commands().size() == 2; }));
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    End();
    EXPECT_EQ(daemon.Commands().size(), 2);

    fCheat = false;
    Begin(daemon);
    ASSERT_TRUE(Eventually([&] { return IsPublished(); }));
    EXPECT_EQ(daemon.Commands()[4], "AUTHENTICATE " + clientHash);
    End();
}

TEST_F(TorTest, AuthenticatesAsOfferedOrNotAtAll)
{
    const std::string cookieFile = dataDir.path / "cookie";
    constexpr size_t PIPE = 1;  // would hold up whoever waits for its other end
    const struct {
        const char* methods;
        const char* password;
        size_t cookieSize;
        const char* expected;  // the command that follows, or the log
    } CASES[] = {
        {"NULL,HASHEDPASSWORD", "secret", 0, "AUTHENTICATE"},
        {"HASHEDPASSWORD", "a\"b\\c", 0, "AUTHENTICATE \"a\\\"b\\\\c\""},
        {"HASHEDPASSWORD", "", 0, "no password provided with -torpassword"},
        {"COOKIE", "secret", 32, "No supported authentication method"},
        {"SAFECOOKIE", "", 31, "is not exactly 32 bytes"},
        {"SAFECOOKIE", "", 33, "is not exactly 32 bytes"},
        {"SAFECOOKIE", "", PIPE, "is not exactly 32 bytes"},
        {"SAFECOOKIE", "", 0, "could not be opened"},
    };
    for (const auto& c : CASES) {
        SCOPED_TRACE(std::string(c.methods) + c.expected);
        std::filesystem::remove(cookieFile);
        if (c.cookieSize == PIPE) {
            ASSERT_EQ(mkfifo(cookieFile.c_str(), 0600), 0);
        } else if (c.cookieSize > 0) {
            std::ofstream(cookieFile) << std::string(c.cookieSize, 'x');
        }
        SetArg("-torpassword", c.password);
        TorDaemon daemon([&](const std::string& command) {
            return command.starts_with("PROTOCOLINFO") ? AuthInfo(c.methods, cookieFile)
                                                       : "515 no\r\n";
        });
        const std::string log = LogOf([&] {
            Begin(daemon);
            EXPECT_TRUE(Eventually([&] {
                const std::vector<std::string> commands = daemon.Commands();
                const std::string seen = LogSoFar() + (commands.empty() ? "" : commands.back());
                return seen.find(c.expected) != std::string::npos;
            }));
            End();
        });
        EXPECT_THAT(log, testing::Not(HasSubstr("secret")));
    }
    EraseArg("-torpassword");
}

TEST_F(TorTest, AnImpostorLeavesNothingBehindForTor)
{
    int nServices = 0;
    TorDaemon daemon([&](const std::string& command) {
        if (command.starts_with("PROTOCOLINFO")) return AuthInfo("NULL");
        if (!command.starts_with("ADD_ONION")) return OK;
        const std::string key =
            ++nServices == 1 ? "\"ED25519-V3:key Port=22,127.0.0.1:22\"" : "ED25519-V3:other";
        return "250-ServiceID=aaaaaaaaaaaaaaaa\r\n250-PrivateKey=" + key + "\r\n" + OK;
    });
    const auto publish = [&] {
        Begin(daemon);
        EXPECT_TRUE(Eventually([&] { return IsPublished(); }));
        End();
        return daemon.Commands().back();
    };
    publish();
    const std::string port = std::to_string(GetListenPort());
    const std::string command = "ADD_ONION ED25519-V3:key Port=" + port + ",127.0.0.1:" + port;
    EXPECT_EQ(publish(), command);
    EXPECT_EQ(publish(), command) << "the service keeps its own key";
}

TEST_F(TorTest, ReconnectsAfterAnEndlessLineOrReply)
{
    std::string lines;
    while (lines.size() < 200000) lines += "250-" + std::string(100, 'x') + "\r\n";
    for (const std::string& endless : {std::string(200000, 'x'), lines}) {
        std::atomic<int> nConnections{0};
        TorDaemon daemon([&](const std::string& command) {
            return ++nConnections == 1 ? endless : "515 no\r\n";
        });
        Begin(daemon);
        EXPECT_TRUE(Eventually([&] { return nConnections == 2; }));
        End();
    }
}

TEST(TorReplies, AreSplitIntoWordsAndValues)
{
    using Map = std::map<std::string, std::string>;
    EXPECT_EQ(SplitReplyLine("AUTH METHODS=NULL X"), std::pair("AUTH"s, "METHODS=NULL X"s));
    EXPECT_EQ(SplitReplyLine("OK"), std::pair("OK"s, ""s));
    const struct {
        const char* text;
        Map mapping;
    } CASES[] = {
        {"", {}},
        {"A=1 B=x=y A=2", {{"A", "2"}, {"B", "x=y"}}},
        {"A=\"a b\" B=", {{"A", "a b"}, {"B", ""}}},
        {R"(A="a\"b\\" B=1)", {{"A", R"(a\"b\\)"}, {"B", "1"}}},
        {"A=1 B", {}},
        {"A=\"1", {}},
        {"A=\"1\\", {}},
        {"A=\"1\\\"", {}},
    };
    for (const auto& c : CASES) EXPECT_EQ(ParseReplyMapping(c.text), c.mapping) << c.text;
}
