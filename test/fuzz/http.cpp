// Any bytes over one connection to the HTTP server, with the handler of JSON-RPC and one that looks
// at every part of a request. The user is "u" with the password "p".
#include <arpa/inet.h>
#include <time.h>

#include <csignal>
#include <cstdlib>

#include "consensus/chainparams.h"
#include "loopback.h"
#include "rpc/http/httprequest.h"
#include "rpc/http/httprpc.h"
#include "rpc/http/httpserver.h"
#include "rpc/http/routes.h"
#include "rpc/server.h"
#include "support/ports.h"
#include "util/args.h"
#include "util/log.h"

// A wrong password must not slow down the search.
extern "C" int nanosleep(const timespec*, timespec*)
{
    return 0;
}

namespace
{
bool Inspect(HTTPRequest* req, const std::string& path)
{
    if (!req->GetURI().ends_with(path)) std::abort();
    const auto [given, value] = req->GetHeader("x");
    if (!given && !value.empty()) std::abort();
    const std::string body = req->ReadBody();
    if (!req->ReadBody().empty()) std::abort();
    req->WriteHeader("x", value);
    if (body != "unanswered") req->WriteReply(200, body);
    return true;
}

struct Server {
    Server()
    {
        std::signal(SIGPIPE, SIG_IGN);  // as the program does
        fPrintToDebugLog = false;
        SelectParams("regtest");
        port = FreePort();
        SetArg("-rpcport", std::to_string(port));
        SetArg("-rpcuser", "u");
        SetArg("-rpcpassword", "p");
        SetRPCWarmupFinished();
        if (!InitHTTPServer() || !StartRPC() || !StartHTTPRPC()) std::abort();
        RegisterHTTPHandler("/", false, Inspect);
        if (!StartHTTPServer()) std::abort();
    }
    ~Server()
    {
        InterruptHTTPServer();
        InterruptRPC();
        StopHTTPRPC();
        StopRPC();
        StopHTTPServer();
    }

    uint16_t port;
};
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const Server server;
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(server.port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const int s = socket(AF_INET, SOCK_STREAM, 0);
    if (connect(s, reinterpret_cast<sockaddr*>(&address), sizeof(address)) != 0) std::abort();
    Exchange(s, std::string(data, data + size));
    return 0;
}
