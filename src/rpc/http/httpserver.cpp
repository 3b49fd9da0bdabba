#include "rpc/http/httpserver.h"

#include <event2/event.h>
#include <event2/http.h>
#include <event2/thread.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "rpc/http/clients.h"
#include "rpc/http/eventloop.h"
#include "rpc/http/httprequest.h"
#include "rpc/http/listeners.h"
#include "rpc/http/routes.h"
#include "rpc/http/workers.h"
#include "util/log.h"
#include "util/options.h"
#include "util/ui_interface.h"

namespace
{
evhttp* server = nullptr;
std::unique_ptr<HTTPWorkers> workers;
std::atomic<bool> interrupted{false};

const char* MethodName(HTTPRequest::RequestMethod method)
{
    switch (method) {
        case HTTPRequest::GET:
            return "GET";
        case HTTPRequest::POST:
            return "POST";
        case HTTPRequest::HEAD:
            return "HEAD";
        case HTTPRequest::PUT:
            return "PUT";
        default:
            return "unknown";
    }
}

// Called by the event loop for every complete request.
void HandleRequest(evhttp_request* req, void*)
{
    if (interrupted) {
        LogPrintCategory("http", "Rejecting request while shutting down\n");
        evhttp_send_error(req, HTTP_SERVUNAVAIL, nullptr);
        return;
    }
    HoldUntilAnswered(req);
    auto request = std::make_unique<HTTPRequest>(req);
    const auto method = request->GetRequestMethod();
    const std::string uri = request->GetURI();
    LogPrintCategory("http", "Received a %s request for %s from %s\n", MethodName(method), uri,
                     request->GetPeer().ToString(false));

    if (!IsAllowedAddress(request->GetPeer())) {
        request->WriteReply(403);
        return;
    }
    if (method == HTTPRequest::UNKNOWN) {
        request->WriteReply(HTTP_BADMETHOD);
        return;
    }
    const std::optional<HTTPRoute> route = FindHTTPRoute(uri);
    if (!route) {
        request->WriteReply(HTTP_NOTFOUND);
        return;
    }
    if (route->check) {
        if (!route->check(request.get())) return NoteRefusal(req);
        NoteAdmission(req);
    }
    HTTPWork work{std::move(request), uri.substr(route->prefix.size()), route->handler};
    if (!workers->Enqueue(work, route->check ? CALLER_ADMITTED : CALLER_STRANGER)) {
        work.request->WriteReply(HTTP_INTERNAL, "Work queue depth exceeded");
    }
}

void LogLibeventMessage(int severity, const char* text)
{
    // The values of headers carry credentials.
    std::string message = text;
    if (const size_t value = message.find(" val: "); value != std::string::npos)
        message.resize(value);
    if (severity >= EVENT_LOG_WARN) {
        LogPrintMessage("libevent: %s\n", message);
    } else {
        LogPrintCategory("libevent", "libevent: %s\n", message);
    }
}

void FreeServer()
{
    StopWatchingClients();
    if (server) {
        CloseListeners(server);
        evhttp_free(std::exchange(server, nullptr));
    }
    FreeEventLoop();
}
}  // namespace

bool InitHTTPServer()
{
    if (!ReadAllowedAddresses()) return false;
    if (GetBoolOption("-rpcssl")) {
        uiInterface.ThreadSafeMessageBox("SSL mode for RPC (-rpcssl) is no longer supported.", "",
                                         CClientUIInterface::STYLE_ERROR);
        return false;
    }

    event_set_log_callback(&LogLibeventMessage);
    event_enable_debug_logging(LogAcceptCategory("libevent") ? EVENT_DBG_ALL : EVENT_DBG_NONE);
    evthread_use_pthreads();

    interrupted = false;
    if (!MakeEventLoop()) {
        LogPrintMessage("Couldn't create an event_base: exiting\n");
        return false;
    }
    server = evhttp_new(EventBase());
    if (!server) {
        LogPrintMessage("couldn't create evhttp. Exiting.\n");
        FreeServer();
        return false;
    }
    evhttp_set_timeout(server, GetNumberOption("-rpcservertimeout"));
    evhttp_set_max_headers_size(server, MAX_HEADERS_SIZE);
    evhttp_set_max_body_size(server, MAX_BODY_SIZE);
    // All methods reach the callback, which answers those that it does not know.
    evhttp_set_allowed_methods(server, 0xFFFF);
    evhttp_set_gencb(server, HandleRequest, nullptr);
    WatchClients(server);

    if (!BindListeners(server, [](evconnlistener*, void*) { PauseAccepting(); })) {
        LogPrintMessage("Unable to bind any endpoint for RPC server\n");
        FreeServer();
        return false;
    }
    LogPrintCategory("http", "Initialized HTTP server\n");
    const int64_t depth = std::max<int64_t>(GetNumberOption("-rpcworkqueue"), 1);
    LogPrintMessage("HTTP: creating work queue of depth %d\n", depth);
    workers =
        std::make_unique<HTTPWorkers>(depth, std::max<int64_t>(GetNumberOption("-rpcthreads"), 1));
    return true;
}

bool StartHTTPServer()
{
    LogPrintCategory("http", "Starting HTTP server\n");
    StartEventLoop();
    workers->Start();
    return true;
}

void InterruptHTTPServer()
{
    LogPrintCategory("http", "Interrupting HTTP server\n");
    interrupted = true;
    if (server) {
        // The listeners belong to the thread that runs the loop.
        if (IsEventLoopRunning()) {
            RunOnEventLoop([] { CloseListeners(server); });
        } else {
            CloseListeners(server);
        }
    }
    if (workers) workers->Interrupt();
}

void StopHTTPServer()
{
    LogPrintCategory("http", "Stopping HTTP server\n");
    if (workers) {
        LogPrintCategory("http", "Waiting for HTTP worker threads to exit\n");
        workers->Stop();
    }
    StopEventLoop([] { return !HasRepliesToSend(); });
    workers.reset();
    FreeServer();
    LogPrintCategory("http", "Stopped HTTP server\n");
}
