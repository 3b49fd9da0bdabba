// The way of an answer from the HTTP server to its client.
#include <benchmark/benchmark.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <string>
#include <vector>

#include "consensus/chainparamsbase.h"
#include "rpc/http/httprequest.h"
#include "rpc/http/httpserver.h"
#include "rpc/http/routes.h"
#include "support/ports.h"
#include "util/args.h"

namespace
{
constexpr size_t LENGTH = 10'000'000;

class Server
{
public:
    Server()
    {
        SelectBaseParams(CBaseChainParams::REGTEST);
        SetArg("-rpcport", std::to_string(port));
        RegisterHTTPHandler("/", true, [](HTTPRequest* req, const std::string&) {
            req->WriteReply(200, std::string(LENGTH, 'x'));
            return true;
        });
        if (!InitHTTPServer() || !StartHTTPServer()) std::abort();
    }
    ~Server()
    {
        InterruptHTTPServer();
        StopHTTPServer();
        UnregisterHTTPHandler("/", true);
        EraseArg("-rpcport");
    }

    const uint16_t port = FreePort();
};

int ConnectTo(uint16_t port)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const int file = socket(AF_INET, SOCK_STREAM, 0);
    if (connect(file, reinterpret_cast<sockaddr*>(&address), sizeof(address)) != 0) std::abort();
    return file;
}

// A client that reads each piece of the answer at once, from the first to the last. The goal is 100
// MB a second: to make such an answer takes ten times as long.
void TakeAnswer(benchmark::State& state)
{
    using Clock = std::chrono::steady_clock;
    const Server server;
    std::vector<char> piece(1 << 16);
    size_t taken = 0;
    for (auto _ : state) {
        const int client = ConnectTo(server.port);
        const std::string question = "GET / HTTP/1.1\r\nConnection: close\r\n\r\n";
        if (send(client, question.data(), question.size(), 0) < 0) std::abort();
        const auto read = [&] { return recv(client, piece.data(), piece.size(), 0); };
        ssize_t size = read();
        const Clock::time_point start = Clock::now();
        for (; size > 0; size = read()) taken += size;
        state.SetIterationTime(std::chrono::duration<double>(Clock::now() - start).count());
        close(client);
    }
    if (taken < LENGTH * state.iterations()) std::abort();
    state.SetBytesProcessed(taken);
}
BENCHMARK(TakeAnswer)->Unit(benchmark::kMillisecond)->UseManualTime();
}  // namespace
