/*
 * Tests name lookup and proxy settings and, against sockets on the loopback, direct connections
 * and the SOCKS5 client. A Listener gives a port to connect to; a ScriptedProxy plays the other
 * side of the handshake in a thread, answers by its steps and records what the client sent.
 * ConnectThrough sets it as the proxy for Tor and connects. Proxy settings, the interrupt flag and
 * debug categories outlast a test, so tests set what they need or put it back.
 */
#include "net/netbase.h"

#include <gmock/gmock.h>
#include <netinet/in.h>
#include <poll.h>

#include <cerrno>
#include <chrono>
#include <thread>

#include "log_capture.h"

using namespace std::string_literals;
using testing::HasSubstr;
using testing::Not;

namespace
{
// A socket that listens on a port of its own on the loopback.
class Listener
{
public:
    explicit Listener(int backlog = 5) : s(socket(AF_INET, SOCK_STREAM, 0))
    {
        sockaddr_in any{};
        // The port stays 0, so the system picks a free one, which getsockname then tells.
        any.sin_family = AF_INET;
        any.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        auto* address = reinterpret_cast<sockaddr*>(&any);
        socklen_t length = sizeof(any);
        EXPECT_EQ(bind(s, address, length), 0);
        EXPECT_EQ(listen(s, backlog), 0);
        EXPECT_EQ(getsockname(s, address, &length), 0);
        service.SetSockAddr(address);
    }
    ~Listener() { CloseSocket(s); }

    SOCKET s;
    CService service;
};

// One step of a scripted proxy: reads that many bytes, or a user name with password, then answers.
constexpr size_t LOGIN = 1000;
struct Step {
    size_t expect;
    std::string answer;
};

// A proxy that serves one connection by its script and closes it. Remembers what it read.
class ScriptedProxy
{
public:
    explicit ScriptedProxy(std::vector<Step> script)
        : thread([this, script = std::move(script)] { Serve(script); })
    {
    }
    ~ScriptedProxy() { Received(); }

    // Waits until the script is done; only then may the string be read, as the thread writes it. A
    // step that still expects bytes ends when the client closes its socket.
    std::string Received()
    {
        if (thread.joinable()) thread.join();
        return received;
    }
    CService Address() const { return listener.service; }

private:
    void Serve(const std::vector<Step>& script)
    {
        SOCKET peer = accept(listener.s, nullptr, nullptr);
        const auto read = [&](size_t length) {
            std::string bytes(length, '\0');
            // Waits for the whole length unless the client closes. The last byte is returned, 0 if
            // it did not arrive, so length must be at least 1.
            const ssize_t count = recv(peer, bytes.data(), length, MSG_WAITALL);
            if (count > 0) received.append(bytes, 0, count);
            return static_cast<size_t>(bytes.back());
        };
        for (const Step& step : script) {
            // LOGIN is larger than any length the scripts really read, so it can stand for a
            // login.
            if (step.expect == LOGIN) {
                // From the inside: version and name length, then the name and the password length,
                // then the password.
                read(read(read(2) + 1));
            } else {
                read(step.expect);
            }
            // A client that has already closed must cause an error here, not a signal that ends
            // the tests.
            send(peer, step.answer.data(), step.answer.size(), MSG_NOSIGNAL);
        }
        CloseSocket(peer);
    }

    Listener listener;
    std::string received;
    // Last member, so that the listener and the string exist before the thread starts.
    std::thread thread;
};

// Version, success, a reserved byte, address type 1, four address bytes and two port bytes. The
// suffix s keeps the zeros from ending the string.
const std::string ACCEPTED = "\5\0\0\1\1\1\1\1\1\1"s;

// Connects to a Tor address through a proxy with this script.
bool ConnectThrough(ScriptedProxy& proxy, SOCKET& s, bool randomize = false)
{
    EXPECT_TRUE(SetProxy(NET_TOR, proxyType(proxy.Address(), randomize)));
    // Starts as the wrong answer: the proxy was reached even if it then refuses.
    bool unreachable = true;
    const bool connected =
        ConnectSocket(LookupNumeric("5wyqrzbvrdsumnok.onion", 0x1234), s, 5000, &unreachable);
    EXPECT_FALSE(unreachable);
    EXPECT_EQ(connected, s != INVALID_SOCKET);
    return connected;
}
}  // namespace

TEST(NetworkNames, ReadAndWritten)
{
    EXPECT_EQ(ParseNetwork("IPv4"), NET_IPV4);
    EXPECT_EQ(ParseNetwork("ipv6"), NET_IPV6);
    EXPECT_EQ(ParseNetwork("TOR"), NET_TOR);
    EXPECT_EQ(ParseNetwork("Onion"), NET_TOR);
    EXPECT_EQ(ParseNetwork("i2p"), NET_UNROUTABLE);
    EXPECT_EQ(GetNetworkName(NET_TOR), "onion");
    EXPECT_EQ(GetNetworkName(NET_UNROUTABLE), "");
}

TEST(HostPort, IsSplit)
{
    // A port counts from 1 to 65535; otherwise a text like host:0 remains whole as the host.
    // Several colons without brackets are an address, not a port.
    struct {
        const char* text;
        const char* host;
        int port = -1;
    } const cases[] = {
        {"1.2.3.4:1234", "1.2.3.4", 1234},
        {"[::1]:99", "::1", 99},
        {"[2001:db8::1]:1234", "2001:db8::1", 1234},
        {"2001:db8::1", "2001:db8::1"},
        {"::1", "::1"},
        {"[::1]", "::1"},
        {":1234", "", 1234},
        {"host:0", "host:0"},
        {"host:70000", "host:70000"},
        {"host:", "host:"},
        {"host:8x", "host:8x"},
        {"", ""},
        {"[", "["},
    };
    for (const auto& c : cases) {
        int port = -1;
        std::string host;
        SplitHostPort(c.text, port, host);
        EXPECT_EQ(host, c.host) << c.text;
        EXPECT_EQ(port, c.port) << c.text;
    }
}

TEST(Lookups, WithoutNamesTakeAddressesOnly)
{
    CNetAddr addr;
    EXPECT_TRUE(LookupHost("[1.2.3.4]", addr, false));
    EXPECT_EQ(addr.ToString(), "1.2.3.4");
    EXPECT_FALSE(LookupHost("localhost", addr, false));
    EXPECT_FALSE(LookupHost("", addr, true));
    EXPECT_EQ(addr.ToString(), "1.2.3.4");
    EXPECT_EQ(LookupNumeric("[2a00::1]:7", 8).ToString(), "[2a00::1]:7");
    EXPECT_EQ(LookupNumeric("5wyqrzbvrdsumnok.onion", 8).ToString(), "5wyqrzbvrdsumnok.onion:8");
    EXPECT_EQ(LookupNumeric("localhost", 8), CService());
}

TEST(Lookups, AskTheSystem)
{
    std::vector<CService> found;
    // The limit of 1 holds even where localhost has an IPv4 and an IPv6 address.
    ASSERT_TRUE(Lookup("localhost:7", found, 8, true, 1));
    ASSERT_EQ(found.size(), 1u);
    EXPECT_TRUE(found[0].IsLocal());
    EXPECT_EQ(found[0].GetPort(), 7);
}

TEST(Proxies, KeepTheLastValidOne)
{
    const CService address = LookupNumeric("127.0.0.9", 9050);
    proxyType proxy;
    // Holds only as long as nothing in the process has set this proxy before.
    EXPECT_FALSE(GetProxy(NET_IPV6, proxy));
    EXPECT_TRUE(SetProxy(NET_IPV6, proxyType(address, true)));
    EXPECT_FALSE(SetProxy(NET_IPV6, proxyType()));
    EXPECT_TRUE(GetProxy(NET_IPV6, proxy));
    EXPECT_EQ(proxy.proxy, address);
    EXPECT_TRUE(proxy.randomize_credentials);
    // The port is not compared.
    EXPECT_TRUE(IsProxy(CService(address, 1)));
    EXPECT_FALSE(IsProxy(LookupNumeric("127.0.0.8")));
}

TEST(Connections, AreMadeDirectly)
{
    Listener listener;
    SOCKET s;
    CService taken;
    ASSERT_TRUE(ConnectSocketByName(taken, s, listener.service.ToString().c_str(), 1, 5000));
    EXPECT_EQ(taken, listener.service);
    char byte;
    // The listener accepts nothing; the system completes the connection by itself. EAGAIN instead
    // of waiting shows that the socket does not block.
    EXPECT_EQ(recv(s, &byte, 1, 0), -1);
    EXPECT_EQ(errno, EAGAIN);
    EXPECT_TRUE(CloseSocket(s));
    EXPECT_EQ(s, INVALID_SOCKET);
    EXPECT_FALSE(CloseSocket(s));
}

TEST(Connections, FailInTime)
{
    // Not INVALID_SOCKET, so that the change below is seen.
    SOCKET s = 0;
    CService closed;
    {
        // Closed at the end of the block, so its port refuses connections.
        Listener listener;
        closed = listener.service;
    }
    EXPECT_THAT(LogOf([&] { EXPECT_FALSE(ConnectSocket(closed, s, 5000)); }),
                HasSubstr("connect() to " + closed.ToString() + " failed"));
    EXPECT_EQ(s, INVALID_SOCKET);

    // A full queue leaves further connections without an answer.
    Listener full(0);
    SOCKET waiting;
    ASSERT_TRUE(ConnectSocket(full.service, waiting, 5000));
    const auto start = std::chrono::steady_clock::now();
    EXPECT_FALSE(ConnectSocket(full.service, s, 50));
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(50));
    CloseSocket(waiting);
}

TEST(Socks5, ConnectsByName)
{
    // The literal is split because \26 followed by 5 would be read as one octal number. \26 is 22,
    // the length of the name.
    const std::string request =
        "\5\1\0\3\26"
        "5wyqrzbvrdsumnok.onion\x12\x34"s;
    // Answers with an IPv4 address, 4 + 2 bytes, an IPv6 address, 16 + 2, and a name of 200 bytes,
    // 200 + 2.
    const std::string bounds[] = {"\1\1\1\1\1\1\1"s, "\4"s + std::string(18, '\6'),
                                  "\3\xc8"s + std::string(202, '\7')};
    for (const std::string& bound : bounds) {
        ScriptedProxy proxy({{3, "\5\0"s}, {request.size(), "\5\0\0"s + bound + "!"}});
        SOCKET s;
        ASSERT_TRUE(ConnectThrough(proxy, s));
        EXPECT_EQ(proxy.Received(), "\5\1\0"s + request);
        pollfd ready{s, POLLIN, 0};
        char next = 0;
        EXPECT_EQ(poll(&ready, 1, 5000), 1);
        EXPECT_EQ(recv(s, &next, 1, 0), 1);  // the answer was read to its end and no further
        EXPECT_EQ(next, '!');
        CloseSocket(s);
    }
}

TEST(Socks5, GivesEachConnectionItsCredentials)
{
    SetDebugCategories({"proxy"});
    std::string logins[2];
    for (std::string& login : logins) {
        ScriptedProxy proxy({{4, "\5\2"s}, {LOGIN, "\1\0"s}, {29, ACCEPTED}});
        SOCKET s;
        const std::string log = LogOf([&] { EXPECT_TRUE(ConnectThrough(proxy, s, true)); });
        CloseSocket(s);
        const std::string sent = proxy.Received();
        EXPECT_EQ(sent.substr(0, 5), "\5\2\0\2\1"s);
        // Left are name length, name, password length and password: five bytes go in front and the
        // request of 4 + 1 + 22 + 2 = 29 behind.
        login = sent.substr(5, sent.size() - 5 - 29);
        const size_t nameLength = login[0];
        EXPECT_THAT(log, HasSubstr(login.substr(1, nameLength)));
        // Skips the name and both length bytes; the password must not be logged.
        EXPECT_THAT(log, Not(HasSubstr(login.substr(nameLength + 2))));
    }
    EXPECT_NE(logins[0], logins[1]);
    SetDebugCategories({"0"});
}

TEST(Socks5, LooksNamesUp)
{
    ScriptedProxy proxy({{3, "\5\0"s}, {19, ACCEPTED}});
    ASSERT_TRUE(SetNameProxy(proxyType(proxy.Address())));
    SOCKET s;
    // Set beforehand to see it cleared: the proxy resolves the name, so the address stays unknown.
    CService taken = proxy.Address();
    EXPECT_TRUE(ConnectSocketByName(taken, s, "node.example", 0x1234, 5000));
    EXPECT_EQ(taken, CService());
    EXPECT_EQ(proxy.Received(), "\5\1\0\5\1\0\3\14node.example\x12\x34"s);
    CloseSocket(s);
}

TEST(Socks5, OnlyTorHearsOfOnionNames)
{
    const std::string endings[] = {".onion", ".Onion", ".onion."};
    for (const std::string& ending : endings) {
        // Case and a final dot do not hide the ending, and the name is passed on unchanged.
        const std::string host = std::string(56, 'a') + ending;
        const std::string request =
            "\5\1\0\3"s + static_cast<char>(host.size()) + host + "\x12\x34";
        ScriptedProxy proxy({{3, "\5\0"s}, {request.size(), ACCEPTED}});
        ASSERT_TRUE(SetProxy(NET_TOR, proxyType(proxy.Address())));
        SOCKET s;
        CService taken;
        ASSERT_TRUE(ConnectSocketByName(taken, s, host.c_str(), 0x1234, 5000)) << host;
        EXPECT_EQ(proxy.Received(), "\5\1\0"s + request);
        CloseSocket(s);
    }
}

TEST(Socks5, TellsWhenTheProxyIsUnreachable)
{
    {
        const Listener gone;
        SetProxy(NET_TOR, proxyType(gone.service));
    }
    SOCKET s;
    bool unreachable = false;
    EXPECT_FALSE(ConnectSocket(LookupNumeric("5wyqrzbvrdsumnok.onion", 1), s, 5000, &unreachable));
    EXPECT_TRUE(unreachable);
}

TEST(Socks5, CanBeInterrupted)
{
    ScriptedProxy proxy({{3, "\5"s}, {1, ""}});  // half an answer, then silence
    SOCKET s;
    // Without this the client would wait for the second byte; it must be reset for later tests.
    InterruptSocks5(true);
    EXPECT_FALSE(ConnectThrough(proxy, s));
    InterruptSocks5(false);
}

TEST(Socks5, ReportsEachFailure)
{
    // The proxy closes after its last step, so a short answer is a failed read: \377 announces 255
    // bytes and three follow. Method 2 is wrong here because no credentials were offered.
    struct {
        std::vector<Step> script;
        std::string error;
    } const cases[] = {
        {{{3, ""}}, "Error reading proxy response"},
        {{{3, "\4\0"s}}, "Proxy failed to initialize"},
        {{{3, "\5\xff"s}}, "Proxy requested wrong authentication method ff"},
        {{{3, "\5\2"s}}, "Proxy requested wrong authentication method 02"},
        {{{3, "\5\0"s}, {29, "\5\0"s}}, "Error reading proxy response"},
        {{{3, "\5\0"s}, {29, "\4\0\0\1"s}}, "Proxy failed to accept request"},
        {{{3, "\5\0"s}, {29, "\5\5\0\1"s}}, "Proxy error: connection refused"},
        {{{3, "\5\0"s}, {29, "\5\x63\0\1"s}}, "Proxy error: unknown"},
        {{{3, "\5\0"s}, {29, "\5\0\1\1"s}}, "Error: malformed proxy response"},
        {{{3, "\5\0"s}, {29, "\5\0\0\2"s}}, "Error: malformed proxy response"},
        {{{3, "\5\0"s}, {29, "\5\0\0\3\377abc"s}}, "Error reading from proxy"},
    };
    for (const auto& c : cases) {
        ScriptedProxy proxy(c.script);
        SOCKET s;
        EXPECT_EQ(LogOf([&] { EXPECT_FALSE(ConnectThrough(proxy, s)); }),
                  "SOCKS5 connecting 5wyqrzbvrdsumnok.onion\nERROR: " + c.error + "\n");
    }
}
