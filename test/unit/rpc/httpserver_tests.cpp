/*
 * Tests the HTTP server for RPC by running it inside the test process and talking to it over
 * loopback sockets. The fixture sets options, registers handlers and starts the server; a test
 * then sends requests through HTTPClient and checks the answers. Order is mostly forced rather
 * than hoped for: a gate holds handlers, and with them workers, until the queue or the connections
 * are in the state the test wants. Options have to be set before Start to take effect, and a
 * handler may be removed only after Stop, when no worker can still be inside it.
 */
#include "rpc/http/httpserver.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <filesystem>
#include <fstream>
#include <future>
#include <mutex>
#include <system_error>
#include <thread>

#include "consensus/chainparamsbase.h"
#include "http_client.h"
#include "log_capture.h"
#include "rpc/http/eventloop.h"
#include "rpc/http/httprequest.h"
#include "rpc/http/routes.h"
#include "support/fewfiles.h"
#include "support/nothreads.h"
#include "support/ports.h"
#include "support/tempdir.h"
#include "util/args.h"
#include "util/paths.h"
#include "util/ui_interface.h"

namespace
{
using namespace std::chrono_literals;

// Handlers wait here until the test lets them go.
class Gate
{
public:
    void Wait()
    {
        std::unique_lock lock(mutex);
        ++waiting;
        // Visitors and AwaitVisitors sleep on the same condition, so notify_one might wake just
        // another visitor and leave the test asleep.
        changed.notify_all();
        changed.wait(lock, [this] { return open; });
    }
    void AwaitVisitors(int count)
    {
        std::unique_lock lock(mutex);
        ASSERT_TRUE(changed.wait_for(lock, 30s, [&] { return waiting >= count; }));
    }
    void Open()
    {
        std::lock_guard lock(mutex);
        open = true;
        changed.notify_all();
    }

private:
    std::mutex mutex;
    std::condition_variable changed;
    // Not lowered when a visitor passes, so AwaitVisitors must be given the total of visits since
    // the gate was made.
    int waiting = 0;
    // Never reset: after Open, later visitors pass without stopping.
    bool open = false;
};

// The tests count with the two workers and the queue of two set here: two requests run, two wait
// and a fifth is refused. A test that needs other options or another largeSize must set them
// before it calls Start.
class HTTPServerTest : public testing::Test
{
protected:
    HTTPServerTest()
    {
        SelectBaseParams(CBaseChainParams::REGTEST);
        port = FreePort();
        SetArg("-rpcport", std::to_string(port));
        SetArg("-rpcthreads", "2");
        SetArg("-rpcworkqueue", "2");
    }
    ~HTTPServerTest()
    {
        // Comes before Stop, since a test that failed early may have left workers at the gate, and
        // they could not finish while the server stops.
        gate.Open();
        // Also reached by tests that have stopped the server themselves or whose InitHTTPServer
        // failed, so stopping has to work twice and without a start.
        Stop();
        for (const char* name : {"-rpcport", "-rpcthreads", "-rpcworkqueue", "-rpcallowip",
                                 "-rpcbind", "-rpcservertimeout"}) {
            EraseArg(name);
        }
        // Several handlers capture the fixture, so they must be gone before it is. The flag
        // repeats the one given at registration: true matches the whole path, false a prefix.
        UnregisterHTTPHandler("/echo/", false);
        UnregisterHTTPHandler("/gate", true);
        UnregisterHTTPHandler("/public", true);
        UnregisterHTTPHandler("/large", true);
        UnregisterHTTPHandler("/throw", true);
        UnregisterHTTPHandler("/silent", true);
    }

    void Start()
    {
        // Handlers registered with this check play the owner's part. Those registered without it,
        // such as "/public" and "/large", serve strangers, who may not take all workers or the
        // whole queue.
        const auto admit = [](HTTPRequest*) { return true; };
        const auto echo = [](HTTPRequest* req, const std::string& path) {
            req->WriteReply(200, path + "|" + req->ReadBody());
            return true;
        };
        const auto pass = [this](HTTPRequest* req, const std::string&) {
            gate.Wait();
            req->WriteReply(200, "passed");
            return true;
        };
        RegisterHTTPHandler("/echo/", false, echo, admit);
        RegisterHTTPHandler("/gate", true, pass, admit);
        RegisterHTTPHandler("/public", true, pass);
        // The size is read once, here, and the handler keeps its own copy of the text, so changing
        // largeSize after Start has no effect.
        const std::string large(largeSize, 'l');
        RegisterHTTPHandler("/large", true, [this, large](HTTPRequest* req, const std::string&) {
            req->WriteReply(200, large);
            // Counted after WriteReply has returned: a test that sees the count knows the answer
            // was handed over, not that the client has received it.
            ++largeReplies;
            return true;
        });
        RegisterHTTPHandler("/throw", true, [](HTTPRequest*, const std::string&) -> bool {
            throw std::runtime_error("handler failed");
        });
        RegisterHTTPHandler("/silent", true,
                            [](HTTPRequest*, const std::string&) { return false; });
        ASSERT_TRUE(InitHTTPServer());
        ASSERT_TRUE(StartHTTPServer());
    }
    static void Stop()
    {
        InterruptHTTPServer();
        StopHTTPServer();
    }

    // Returns when the server has read all that was sent before: it answers this without a worker.
    void AwaitReading() const
    {
        EXPECT_EQ(HTTPClient(port).Request("PATCH", "/echo/").status, 405);
    }

    size_t largeSize = 20'000'000;

    const TemporaryDataDir datadir;
    uint16_t port;
    Gate gate;
    std::atomic<int> largeReplies = 0;
};

TEST_F(HTTPServerTest, RoutesAndRefuses)
{
    Start();
    HTTPClient client(port);
    // The handler gets what follows its prefix, query included: "/echo/a?b" gives "a?b", then come
    // the bar and the body.
    EXPECT_EQ(client.Request("POST", "/echo/a?b", "", "body").body, "a?b|body");
    EXPECT_EQ(client.Request("GET", "/nowhere").status, 404);
    // "/gate" wants the whole path to match, so with a query it is not found, and no worker gets
    // stuck at the gate.
    EXPECT_EQ(client.Request("GET", "/gate?query").status, 404);
    for (const char* method : {"DELETE", "OPTIONS", "PATCH"}) {
        EXPECT_EQ(client.Request(method, "/echo/").status, 405) << method;
    }
}

TEST_F(HTTPServerTest, AnAnswerToHeadIsOnlyItsHeaders)
{
    Start();
    HTTPClient client(port);
    // The body would be "abc|", four bytes. They are announced but not sent; if they were, the
    // client would take them for the start of the next answer on this connection.
    EXPECT_THAT(client.Request("HEAD", "/echo/abc").headers,
                testing::HasSubstr("Content-Length: 4\r\n"));
    EXPECT_EQ(client.Request("GET", "/echo/next").body, "next|");
}

// The gate works the other way round here: the handler opens it to say that it is running, and the
// test waits.
TEST_F(HTTPServerTest, AHandlerLearnsThatItsClientHasHungUp)
{
    Start();
    std::promise<void> left;
    const auto wait = [&](HTTPRequest* req, const std::string&) {
        while (!req->IsClientGone()) {
            gate.Open();
            std::this_thread::sleep_for(10ms);
        }
        left.set_value();
        return true;
    };
    RegisterHTTPHandler("/wait", true, wait);
    {
        HTTPClient client(port);
        client.Send(HTTPClient::Text("GET", "/wait", "", ""));
        gate.Wait();
        // An unfinished second request is left behind, so the server has to notice the hang-up
        // with other bytes before it. The pause lets the handler ask several times while the
        // client is still there.
        client.Send("GET /next");
        std::this_thread::sleep_for(300ms);
    }
    EXPECT_EQ(left.get_future().wait_for(30s), std::future_status::ready);
    // The handler refers to local variables, which die before the destructor of the fixture runs.
    // The server must therefore stop here.
    Stop();
    UnregisterHTTPHandler("/wait", true);
}

TEST_F(HTTPServerTest, ABrokenHandlerIsAnsweredAndCostsNoWorker)
{
    Start();
    // Four rounds make eight failures. If a failure cost a worker, both would be gone after the
    // first round and the next request would get no answer.
    for (int i = 0; i < 4; ++i) {
        const auto thrown = HTTPClient(port).Request("GET", "/throw");
        EXPECT_EQ(thrown.status, 500);
        EXPECT_EQ(thrown.body, "Unhandled request");
        EXPECT_EQ(HTTPClient(port).Request("GET", "/silent").body, "Unhandled request");
    }
    EXPECT_EQ(HTTPClient(port).Request("GET", "/echo/x").body, "x|");
}

TEST_F(HTTPServerTest, RequestsSentAheadAreAnsweredInOrder)
{
    Start();
    HTTPClient client(port);
    client.Send(HTTPClient::Text("GET", "/gate", "", ""));
    gate.AwaitVisitors(1);
    // More bytes arrive while the first request is still being handled.
    client.Send(HTTPClient::Text("GET", "/echo/2", "", ""));
    // Makes sure the server has taken in the second request before the third is sent, so they
    // arrive apart. One worker is free all the while, yet neither answer may overtake the first.
    AwaitReading();
    client.Send(HTTPClient::Text("GET", "/echo/3", "", ""));
    AwaitReading();
    gate.Open();
    EXPECT_EQ(client.Receive().body, "passed");
    EXPECT_EQ(client.Receive().body, "2|");
    EXPECT_EQ(client.Receive().body, "3|");
}

TEST_F(HTTPServerTest, ClientsThatLeaveDoNoHarm)
{
    Start();
    // The clients are temporaries, so they hang up as soon as they have sent. Both workers then
    // write their answers to connections that are gone, and must still be fit for the request at
    // the end.
    for (int i = 0; i < 2; ++i) HTTPClient(port).Send(HTTPClient::Text("GET", "/gate", "", ""));
    gate.AwaitVisitors(2);
    AwaitReading();
    gate.Open();
    EXPECT_EQ(HTTPClient(port).Request("GET", "/echo/x").body, "x|");
}

TEST_F(HTTPServerTest, AFullQueueRefusesAndServesWhatWaits)
{
    Start();
    std::vector<std::future<HTTPClient::Response>> served;
    const auto visit = [&] {
        // Request blocks until its answer comes, which is after the gate opens, so these two need
        // threads of their own.
        served.push_back(std::async(std::launch::async,
                                    [this] { return HTTPClient(port).Request("GET", "/gate"); }));
    };
    visit();
    visit();
    gate.AwaitVisitors(2);  // both workers are busy
    HTTPClient waiting[2]{HTTPClient(port), HTTPClient(port)};
    for (HTTPClient& client : waiting) client.Send(HTTPClient::Text("GET", "/echo/w", "", ""));
    AwaitReading();
    // Two run and two wait, so this fifth request finds the queue full and is refused at once,
    // while the gate is still closed.
    const auto refused = HTTPClient(port).Request("GET", "/echo/late");
    EXPECT_EQ(refused.status, 500);
    EXPECT_EQ(refused.body, "Work queue depth exceeded");
    gate.Open();
    for (auto& response : served) EXPECT_EQ(response.get().body, "passed");
    for (HTTPClient& client : waiting) EXPECT_EQ(client.Receive().body, "w|");
}

TEST_F(HTTPServerTest, StrangersLeaveAWorkerAndTheQueueToTheOwner)
{
    Start();
    std::deque<HTTPClient> strangers;
    for (int i = 0; i < 5; ++i) {
        strangers.emplace_back(port).Send(HTTPClient::Text("GET", "/public", "", ""));
        // Matters in the first round, where it makes sure that one stranger has left the queue for
        // a worker before the others arrive. Later rounds pass straight through.
        gate.AwaitVisitors(1);
    }
    AwaitReading();
    // The strangers have filled their share by now, yet the owner is answered each time with the
    // gate still closed.
    for (const char* answer : {"1|", "2|", "3|"}) {
        const std::string path = std::string("/echo/") + answer[0];
        EXPECT_EQ(HTTPClient(port).Request("GET", path).body, answer);
    }
    gate.Open();
    int served = 0;
    // Of five strangers one runs, two wait and two are refused, so three read "passed".
    for (HTTPClient& client : strangers) served += client.Receive().body == "passed";
    EXPECT_EQ(served, 3) << "one ran and two waited";
}

TEST_F(HTTPServerTest, StrangersGetLongAnswersButNotWithoutEnd)
{
    constexpr int CLIENTS = 8;
    // Room for all eight in the queue, so that none is refused there and only the amount of unread
    // answers, 8 times 20 MB, can cost a client its answer.
    SetArg("-rpcworkqueue", std::to_string(CLIENTS));
    SetArg("-rpcservertimeout", "600");  // the last client reads after all others
    Start();
    std::deque<HTTPClient> strangers;
    for (int i = 0; i < CLIENTS; ++i) {
        strangers.emplace_back(port).Send(
            HTTPClient::Text("GET", "/large", "Connection: close\r\n", ""));
    }
    while (largeReplies < CLIENTS) std::this_thread::sleep_for(10ms);
    EXPECT_EQ(HTTPClient(port).Request("GET", "/echo/x").body, "x|");
    int whole = 0;
    // The headers come on top of the body, so only a client that got the whole answer counts more
    // than largeSize bytes.
    for (HTTPClient& client : strangers) whole += client.Drain() > largeSize;
    EXPECT_GE(whole, 4);
    EXPECT_LT(whole, CLIENTS);
}

TEST_F(HTTPServerTest, AShortAnswerToAnotherClientEndsNoLongOne)
{
    largeSize = 120'000'000;  // more than all strangers together may hold besides the longest
    gate.Open();
    Start();
    HTTPClient reader(port);
    reader.Send(HTTPClient::Text("GET", "/large", "Connection: close\r\n", ""));
    while (largeReplies < 1) std::this_thread::sleep_for(10ms);
    // The long answer is still unread at this point. A second, short one must not make the server
    // drop it to save memory.
    EXPECT_EQ(HTTPClient(port).Request("GET", "/public").body, "passed");
    EXPECT_GT(reader.Drain(), largeSize);
}

TEST_F(HTTPServerTest, ALongAnswerMayTakeLongerThanTheTimeLimit)
{
    SetArg("-rpcservertimeout", "5");
    Start();
    HTTPClient client(port);
    client.Send(HTTPClient::Text("GET", "/large", "", ""));
    // 30 times 200 ms are 6 seconds, more than the limit of 5. A client that keeps reading,
    // however slowly, must not be cut off.
    client.Sip(30, 200ms);
    EXPECT_EQ(client.Receive().body.size(), largeSize);
}

TEST_F(HTTPServerTest, WhoeverStopsSendingOrReadingIsCutOff)
{
    SetArg("-rpcservertimeout", "1");
    Start();
    const size_t before = CountOpenFiles();
    RunOnEventLoop([this] { gate.Wait(); });  // or the second might pass before they ask
    // The event loop must be held before the clients connect. They can connect all the same, as
    // the system accepts connections for a listening socket by itself.
    gate.AwaitVisitors(1);
    HTTPClient silent(port), halting(port), sated(port);
    halting.Send("GET /echo/");
    sated.Send(HTTPClient::Text("GET", "/large", "", ""));
    gate.Open();
    while (largeReplies < 1) std::this_thread::sleep_for(10ms);
    const auto deadline = std::chrono::steady_clock::now() + 30s;
    // Client and server share this process, so three connections take six files. When only the
    // three client ends are left, the server has closed all of its own.
    while (CountOpenFiles() > before + 3) {
        ASSERT_LT(std::chrono::steady_clock::now(), deadline);
        std::this_thread::sleep_for(10ms);
    }
    EXPECT_LT(sated.Receive().body.size(), largeSize);
}

TEST_F(HTTPServerTest, AClientMayEndItsSideBeforeTheAnswer)
{
    Start();
    HTTPClient client(port);
    client.Send(HTTPClient::Text("GET", "/large", "", ""));
    client.EndSending();
    EXPECT_EQ(client.Receive().body.size(), largeSize);

    RegisterHTTPHandler("/slow", true, [](HTTPRequest* req, const std::string&) {
        std::this_thread::sleep_for(300ms);
        req->WriteReply(200, req->IsClientGone() ? "gone" : "waits");
        return true;
    });
    HTTPClient patient(port);
    // With the loop held up, the request and the end of sending are both there when it reads. The
    // end must not be taken for a client that has gone.
    RunOnEventLoop([] { std::this_thread::sleep_for(300ms); });  // it reads both late
    patient.Send(HTTPClient::Text("GET", "/slow", "", ""));
    patient.EndSending();
    EXPECT_EQ(patient.Receive().body, "waits");
    Stop();
    UnregisterHTTPHandler("/slow", true);
}

TEST_F(HTTPServerTest, WhatAClientSaysBesidesItsRequestCutsNoAnswerOff)
{
    Start();
    const std::string answer(200000, 'a');
    const auto wait = [&](HTTPRequest* req, const std::string&) {
        gate.Wait();
        req->WriteReply(200, answer);
        return true;
    };
    RegisterHTTPHandler("/wait", true, wait);
    HTTPClient client(port);
    client.Send(HTTPClient::Text("GET", "/wait", "Connection: close\r\n", ""));
    gate.AwaitVisitors(1);
    // Closing a TCP socket with unread input sends a reset, which can destroy data the client has
    // not read yet. These two bytes after the request would cause that if the server left them
    // unread.
    client.Send("\r\n");
    gate.Open();
    std::this_thread::sleep_for(200ms);  // by now the server has closed the connection
    EXPECT_EQ(client.Receive().body.size(), answer.size());
    // The handler refers to the local answer text, so no worker may run it once the test returns.
    Stop();
    UnregisterHTTPHandler("/wait", true);
}

TEST_F(HTTPServerTest, HugeRequestsEndAtTheLimits)
{
    Start();
    EXPECT_EQ(
        HTTPClient(port).Request("GET", "/echo/", "X: " + std::string(10000, 'x') + "\r\n").status,
        400);
    HTTPClient client(port);
    // One byte more than 32 MiB. No body follows, so the refusal has to come from the header
    // alone.
    client.Send("POST /echo/ HTTP/1.1\r\nHost: x\r\nContent-Length: 33554433\r\n\r\n");
    EXPECT_EQ(client.Receive().status, 413);
    const std::string large(1 << 20, 'b');
    // The path after the prefix is empty, so the answer is the bar and the body: one byte longer
    // than what was sent.
    EXPECT_EQ(HTTPClient(port).Request("POST", "/echo/", "", large).body.size(), large.size() + 1);
}

TEST_F(HTTPServerTest, ManyClientsLeaveFilesForTheNode)
{
    Start();
    const FewFiles few(195);
    HTTPClient owner(port);
    EXPECT_EQ(owner.Request("GET", "/echo/x").status, 200);
    std::deque<HTTPClient> clients;
    // Each connection takes two files of this process, so 90 clients ask for up to 180. Half of
    // them send nothing and half an unfinished request; none has been served.
    for (int i = 0; i < 90; ++i) clients.emplace_back(port).Send(i % 2 ? "GET /echo/x HTTP" : "");
    std::this_thread::sleep_for(100ms);
    // The oldest leave one after the other.
    for (int i = 0; i < 1000 && FilesRunShort(); ++i) std::this_thread::sleep_for(10ms);
    EXPECT_FALSE(FilesRunShort()) << "peers find room";
    {
        std::vector<std::ifstream> files(30);
        for (std::ifstream& file : files) {
            file.open("/dev/null");
            EXPECT_TRUE(file.is_open());
        }
    }
    HTTPClient newest(port);
    std::this_thread::sleep_for(100ms);  // before it asks
    EXPECT_EQ(newest.Request("GET", "/echo/x").status, 200) << "the oldest made room";
    EXPECT_EQ(owner.Request("GET", "/echo/x").status, 200) << "who was served before may stay";
    // The first client was the oldest and never asked for anything, so its connection ended
    // without an answer and the status stays 0.
    EXPECT_EQ(clients.front().Receive().status, 0);
}

TEST_F(HTTPServerTest, PeersThatFillAllPlacesKeepNoOwnerOut)
{
    Start();
    const FewFiles few(80);
    // Unlike in the test above, no shortage may be reported here, although few files are left.
    ASSERT_FALSE(FilesRunShort());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(HTTPClient(port).Request("GET", "/echo/x").status, 200);
}

TEST_F(HTTPServerTest, StrangersThatTakeTheirTimeMakeRoom)
{
    // With so long a limit no stranger is cut off for being slow during the test, so the room for
    // the last client has to come from somewhere else.
    SetArg("-rpcservertimeout", "600");
    Start();
    const FewFiles few(102);
    std::deque<HTTPClient> strangers;
    for (int i = 1; i <= 4; ++i) {
        strangers.emplace_back(port).Send(HTTPClient::Text("GET", "/large", "", ""));
        while (largeReplies < i) std::this_thread::sleep_for(10ms);
    }
    EXPECT_EQ(HTTPClient(port).Request("GET", "/echo/x").status, 200);
}

TEST_F(HTTPServerTest, StopAnswersWhatRunsAndWhatWaits)
{
    Start();
    HTTPClient running[2]{HTTPClient(port), HTTPClient(port)};
    for (HTTPClient& client : running) client.Send(HTTPClient::Text("GET", "/gate", "", ""));
    gate.AwaitVisitors(2);
    HTTPClient waiting(port);
    waiting.Send(HTTPClient::Text("GET", "/echo/w", "", ""));
    HTTPClient late(port);
    // By this answer, which takes no worker, the server has read all before it.
    EXPECT_EQ(late.Request("PATCH", "/echo/").status, 405);
    InterruptHTTPServer();
    EXPECT_EQ(late.Request("GET", "/echo/late").status, 503);
    const std::string log = LogOf([&] {
        // Stopping runs beside the test because the workers are held until the gate opens. The
        // future waits for it when the lambda ends, so the log is complete by then.
        auto stopped = std::async(std::launch::async, StopHTTPServer);
        gate.Open();
        for (HTTPClient& client : running) EXPECT_EQ(client.Receive().body, "passed");
        // Both workers were busy, so this request never reached its handler, but it still gets an
        // answer.
        EXPECT_EQ(waiting.Receive().body, "Unhandled request");
    });
    EXPECT_THAT(log, testing::Not(testing::HasSubstr("did not exit"))) << "idle clients count";
    EXPECT_THROW(HTTPClient{port}, std::runtime_error);
}

TEST_F(HTTPServerTest, StopRightAfterTheStart)
{
    // Stopping at once, again and again on the same port, meets the threads of the server at
    // different points of their start.
    for (int i = 0; i < 50; ++i) {
        ASSERT_TRUE(InitHTTPServer());
        ASSERT_TRUE(StartHTTPServer());
        Stop();
    }
}

TEST_F(HTTPServerTest, BindsAsTheOptionsSay)
{
    SetArgs("-rpcbind", {"127.0.0.2"});
    EXPECT_THAT(LogOf([] { ASSERT_TRUE(InitHTTPServer()); }),
                testing::HasSubstr("WARNING: option -rpcbind was ignored"));
    EXPECT_THROW(HTTPClient(port, "127.0.0.2"), std::runtime_error);
    Stop();

    const uint16_t other = FreePort();
    SetArgs("-rpcbind", {"127.0.0.2", "127.0.0.3:" + std::to_string(other)});
    // The loopback client is outside this subnet and is served nonetheless.
    SetArgs("-rpcallowip", {"10.0.0.0/8"});
    Start();
    EXPECT_EQ(HTTPClient(port, "127.0.0.2").Request("GET", "/echo/x").status, 200);
    EXPECT_EQ(HTTPClient(other, "127.0.0.3").Request("GET", "/echo/x").status, 200);
    Stop();

    for (const char* everyAddress : {"0.0.0.0", "*", ""}) {
        SetArgs("-rpcbind", {"127.0.0.1", everyAddress, everyAddress});
        Start();
        EXPECT_EQ(HTTPClient(port, "127.0.0.2").Request("GET", "/echo/x").status, 200);
        Stop();
    }

    // Cut to 16 bits, 70000 would become 4464.
    SetArg("-rpcport", "70000");  // must not wrap around to another port
    SetArgs("-rpcbind", {"127.0.0.2"});
    EXPECT_FALSE(InitHTTPServer());
}

TEST_F(HTTPServerTest, AWrongSubnetStopsTheStart)
{
    std::string shown;
    // Declared after the text it writes to, so it is disconnected before that text is destroyed.
    const boost::signals2::scoped_connection handler = uiInterface.ThreadSafeMessageBox.connect(
        [&](const std::string& text, const std::string&, unsigned int) {
            shown = text;
            return false;
        });
    SetArgs("-rpcallowip", {"localhost"});
    EXPECT_FALSE(InitHTTPServer());
    EXPECT_THAT(shown, testing::StartsWith("Invalid -rpcallowip subnet specification: localhost."));
}

TEST_F(HTTPServerTest, StopsWithoutThreads)
{
    ASSERT_TRUE(InitHTTPServer());
    {
        // Lives only in this block, as the Start below needs threads again.
        const NoThreads noThreads;
        EXPECT_THROW(StartHTTPServer(), std::system_error);
    }
    Stop();
    Start();  // what is left of the first one would hang here, or at the exit
}

TEST_F(HTTPServerTest, EventsRunOnceUnlessDestroyed)
{
    Start();
    std::atomic<int> runs{0};
    std::promise<void> last;
    const timeval soon{0, 20000}, later{0, 100000};
    HTTPEvent kept(EventBase(), false, [&] { ++runs; });
    kept.trigger(&soon);
    std::promise<void> gone;
    RunOnEventLoop([&] { gone.get_future().wait(); });  // or it might run before it is destroyed
    {
        HTTPEvent cancelled(EventBase(), false, [&] { runs += 100; });
        cancelled.trigger(&soon);
    }
    gone.set_value();
    HTTPEvent end(EventBase(), false, [&] { last.set_value(); });
    end.trigger(&later);
    last.get_future().wait();
    // A second run of the first event would give 2, and a run of the destroyed one at least 100.
    EXPECT_EQ(runs, 1);

    // Destroying an event whose function is just running does not wait for it.
    auto* busy = new HTTPEvent(EventBase(), false, [this] { gate.Wait(); });
    busy->trigger(nullptr);
    gate.AwaitVisitors(1);
    // The function is still at the gate, which opens only on the next line. If destroying the
    // event waited for it, the test would hang here.
    delete busy;
    gate.Open();
}
}  // namespace
