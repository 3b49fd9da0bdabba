#include "rpc/http/httpserver.h"

#include <event2/buffer.h>
#include <event2/bufferevent.h>
#include <event2/event.h>
#include <event2/http.h>
#include <event2/listener.h>
#include <event2/thread.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <future>
#include <limits>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <tuple>
#include <utility>
#include <vector>

#include "consensus/chainparamsbase.h"
#include "net/netbase.h"
#include "rpc/http/httprequest.h"
#include "rpc/http/workqueue.h"
#include "util/args.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/threads.h"
#include "util/translation.h"
#include "util/ui_interface.h"

namespace
{
constexpr ev_ssize_t MAX_HEADERS_SIZE = 8192;
constexpr ev_ssize_t MAX_BODY_SIZE = 0x2000000;
// What all requests together may hold until they are answered; nobody has shown credentials then.
constexpr size_t MAX_HELD_BYTES = 3 * MAX_BODY_SIZE;
// What all answers to strangers together may hold until they are taken, most of it on the disk. A
// full pool takes 150 MB.
constexpr size_t MAX_UNTAKEN_BYTES = 512 << 20;
// How much of an answer the system takes before its client does. Much more would hide for long
// whether he still reads.
constexpr int MAX_UNSENT_BYTES = 256 << 10;
constexpr auto MAX_LOOP_EXIT_TIME = std::chrono::milliseconds(2000);
// Clients never keep all peers out; from so many on new peers take the places of others.
constexpr int FILES_FOR_PEERS = 32;
// Nor do peers, who can fill all their places, keep out the owner: so many clients need no more
// files than a peer.
constexpr size_t FEW_CLIENTS = 2;
// Until a connection that had to go is closed, or, when none can, until others have left.
constexpr timeval SHORT_PAUSE{0, 1000};
constexpr timeval LONG_PAUSE{1, 0};

struct HTTPPathHandler {
    std::string prefix;
    bool exactMatch;
    HTTPRequestHandler handler;
    HTTPRequestCheck check;

    bool Matches(const std::string& uri) const
    {
        return exactMatch ? uri == prefix : uri.starts_with(prefix);
    }
};

class HTTPWorkItem final : public HTTPClosure
{
public:
    HTTPWorkItem(std::unique_ptr<HTTPRequest> request, std::string path,
                 const HTTPRequestHandler& handler)
        : request(std::move(request)), path(std::move(path)), handler(handler)
    {
    }
    void operator()() override { handler(request.get(), path); }

    std::unique_ptr<HTTPRequest> request;

private:
    const std::string path;
    const HTTPRequestHandler handler;
};

event_base* eventBase = nullptr;
evhttp* eventHTTP = nullptr;
std::vector<CSubNet> allowedSubnets;
std::vector<evhttp_bound_socket*> boundSockets;
std::unique_ptr<WorkQueue<HTTPClosure>> workQueue;
std::atomic<bool> interrupted{false};

std::mutex pathHandlersMutex;
std::vector<HTTPPathHandler> pathHandlers;

std::thread threadHTTP;
// Keeps the loop going without any connection, so that workers can still answer; then ends it.
std::unique_ptr<HTTPEvent> loopEnd;
uint64_t lastTurn = 0;
struct Client {
    size_t heldBytes = 0;        // of the request that it is sending, or that is being answered
    size_t untakenBytes = 0;     // of an answer, if he is a stranger
    bool answering = false;      // closing the connection would not free its request
    bool refused = false;        // the answer only takes its time
    bool admitted = false;       // at least once; else he is a stranger
    uint64_t turn = ++lastTurn;  // the order in which they connected, or had their last answer
    bool dropped = false;
};
// All connections, and the sum of what they hold. Both belong to the loop, as lastTurn does.
std::map<evhttp_connection*, Client> clients;
size_t heldBytes = 0;
size_t untakenBytes = 0;
std::future<void> loopEnded;
std::vector<std::thread> workers;
// Ends a pause in which no new connections are accepted.
std::unique_ptr<HTTPEvent> acceptAgain;

void ShowError(const std::string& message)
{
    uiInterface.ThreadSafeMessageBox(message, "", CClientUIInterface::STYLE_ERROR);
}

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

bool ClientAllowed(const CNetAddr& address)
{
    return address.IsValid() && std::any_of(allowedSubnets.begin(), allowedSubnets.end(),
                                            [&](const CSubNet& net) { return net.Match(address); });
}

bool InitAllowList()
{
    allowedSubnets.assign(2, CSubNet());
    LookupSubNet("127.0.0.0/8", allowedSubnets[0]);
    LookupSubNet("::1", allowedSubnets[1]);
    for (const std::string& value : GetArgs("-rpcallowip")) {
        CSubNet subnet;
        if (!LookupSubNet(value.c_str(), subnet) || !subnet.IsValid()) {
            ShowError(tinyformat::format(
                "Invalid -rpcallowip subnet specification: %s. Valid are a single IP (e.g. "
                "1.2.3.4), a network/netmask (e.g. 1.2.3.4/255.255.255.0) or a network/CIDR (e.g. "
                "1.2.3.4/24).",
                value));
            return false;
        }
        allowedSubnets.push_back(subnet);
    }
    std::string list;
    for (const CSubNet& subnet : allowedSubnets) list += subnet.ToString() + " ";
    LogPrintCategory("http", "Allowing HTTP connections from: %s\n", list);
    return true;
}

std::optional<HTTPPathHandler> FindRoute(const std::string& uri)
{
    std::lock_guard lock(pathHandlersMutex);
    const auto route = std::ranges::find_if(
        pathHandlers, [&](const HTTPPathHandler& candidate) { return candidate.Matches(uri); });
    return route == pathHandlers.end() ? std::nullopt : std::optional(*route);
}

void SetHeldBytes(Client& client, size_t bytes)
{
    heldBytes += bytes - std::exchange(client.heldBytes, bytes);
}

void SetUntakenBytes(Client& client, size_t bytes)
{
    untakenBytes += bytes - std::exchange(client.untakenBytes, bytes);
}

void ForgetClient(evhttp_connection* connection, void*)
{
    SetHeldBytes(clients[connection], 0);
    SetUntakenBytes(clients[connection], 0);
    clients.erase(connection);
    // Input that nobody took would make the system drop the end of the answer.
    char rest[1 << 16];
    recv(bufferevent_getfd(evhttp_connection_get_bufferevent(connection)), rest, sizeof(rest),
         MSG_DONTWAIT);
}

Client& ClientOf(evhttp_connection* connection)
{
    evhttp_connection_set_closecb(connection, ForgetClient, nullptr);
    return clients[connection];
}

void Drop(evhttp_connection* connection, Client& client)
{
    LogPrintCategory("http", "Dropping a connection that holds %u bytes\n",
                     client.heldBytes + client.untakenBytes);
    client.dropped = true;
    SetHeldBytes(client, 0);
    SetUntakenBytes(client, 0);
    bufferevent_trigger_event(evhttp_connection_get_bufferevent(connection),
                              BEV_EVENT_READING | BEV_EVENT_ERROR, BEV_TRIG_DEFER_CALLBACKS);
}

bool IsFromAllowedAddress(evhttp_connection* connection)
{
    CService peer;
    return peer.SetSockAddr(evhttp_connection_get_addr(connection)) && ClientAllowed(peer);
}

// The server tells nobody of a connection before its first request, but its stream knows it. Null
// when it is closed.
evhttp_connection* ConnectionOf(bufferevent* stream)
{
    void* owner = nullptr;
    bufferevent_getcb(stream, nullptr, nullptr, nullptr, &owner);
    return static_cast<evhttp_connection*>(owner);
}

size_t UnreadBytes(evhttp_connection* connection)
{
    bufferevent* const stream = evhttp_connection_get_bufferevent(connection);
    return evbuffer_get_length(bufferevent_get_input(stream));
}

size_t FreedByDropping(const std::pair<evhttp_connection* const, Client>& entry)
{
    const Client& client = entry.second;
    return client.dropped || client.answering ? 0 : client.heldBytes;
}

// Called by the event loop when a connection's unread input has changed.
void CountInput(evbuffer*, const evbuffer_cb_info* change, void* stream)
{
    evhttp_connection* const connection = ConnectionOf(static_cast<bufferevent*>(stream));
    if (change->n_added == 0 || !connection) return;
    Client& client = ClientOf(connection);
    if (client.dropped) return;
    SetHeldBytes(client, client.heldBytes + change->n_added);
    // A stranger may say enough to be told that he is one.
    if (client.heldBytes > size_t{MAX_HEADERS_SIZE} && !IsFromAllowedAddress(connection)) {
        Drop(connection, client);
    } else if (heldBytes > MAX_HELD_BYTES) {
        const auto largest = std::ranges::max_element(clients, {}, FreedByDropping);
        if (FreedByDropping(*largest) > 0) Drop(largest->first, largest->second);
    }
}

// The same when an answer is waiting to be sent, or some of it was.
void CountOutput(evbuffer* output, const evbuffer_cb_info*, void* stream)
{
    // A connection that is being closed is forgotten before its output goes.
    const auto found = clients.find(ConnectionOf(static_cast<bufferevent*>(stream)));
    if (found == clients.end() || found->second.dropped) return;
    Client& client = found->second;
    SetUntakenBytes(client, client.admitted ? 0 : evbuffer_get_length(output));
    if (untakenBytes <= MAX_UNTAKEN_BYTES) return;
    const auto most = std::ranges::max_element(
        clients, {}, [](const auto& entry) { return entry.second.untakenBytes; });
    Drop(most->first, most->second);
}

void HoldUntilAnswered(evhttp_request* request)
{
    ClientOf(evhttp_request_get_connection(request)).answering = true;
    const auto release = [](evhttp_request* answered, void*) {
        evhttp_connection* const connection = evhttp_request_get_connection(answered);
        Client& client = ClientOf(connection);
        client.answering = client.refused = false;
        client.turn = ++lastTurn;
        SetHeldBytes(client, UnreadBytes(connection));
    };
    evhttp_request_set_on_complete_cb(request, release, nullptr);
}

bool HasUnsentReply(evhttp_connection* connection)
{
    bufferevent* const stream = evhttp_connection_get_bufferevent(connection);
    return evbuffer_get_length(bufferevent_get_output(stream)) > 0;
}

// Ends the loop once all replies are out, whatever connections are kept alive.
void EndLoop()
{
    if (std::ranges::any_of(clients, [](const auto& entry) {
            return entry.second.refused || HasUnsentReply(entry.first);
        })) {
        const timeval soon{0, 10000};
        loopEnd->trigger(&soon);
    } else {
        event_base_loopbreak(eventBase);
    }
}

void AcceptConnections(bool enable)
{
    for (evhttp_bound_socket* socket : boundSockets) {
        evconnlistener* const listener = evhttp_bound_socket_get_listener(socket);
        if (enable) {
            evconnlistener_enable(listener);
        } else {
            evconnlistener_disable(listener);
        }
    }
}

// Strangers can open any number of connections and finish no request. False when all are needed.
bool DropOldest()
{
    // One at a time, since it is closed only after this.
    if (std::ranges::any_of(clients, [](const auto& entry) { return entry.second.dropped; })) {
        return true;
    }
    const auto rank = [](const auto& entry) {
        const auto& [connection, client] = entry;
        const bool isTakingItsTime = !client.admitted && HasUnsentReply(connection);
        const bool needed = client.answering && !client.refused && !isTakingItsTime;
        return std::tuple(needed, client.admitted, client.turn);
    };
    const auto oldest = std::ranges::min_element(clients, {}, rank);
    if (oldest == clients.end() || std::get<0>(rank(*oldest))) return false;
    Drop(oldest->first, oldest->second);
    return true;
}

bool IsFull()
{
    return FilesRunShort(clients.size() > FEW_CLIENTS ? FILES_FOR_PEERS : 0);
}

// New clients wait until there is room for them.
void PauseAccepting()
{
    AcceptConnections(false);
    acceptAgain->trigger(&SHORT_PAUSE);
}

// By now all connections are known, those that came together with the last one as well.
void EndPause()
{
    if (!IsFull()) return AcceptConnections(true);
    const bool dropped = DropOldest();
    if (!dropped) LogPrintMessage("HTTP: too many open files, new connections have to wait\n");
    acceptAgain->trigger(dropped ? &SHORT_PAUSE : &LONG_PAUSE);
}

// Called by the event loop for every new connection.
bufferevent* MakeStream(event_base* base, void*)
{
    if (IsFull()) PauseAccepting();
    bufferevent* const stream = bufferevent_socket_new(base, -1, 0);
    if (!stream) return nullptr;
    bufferevent_set_max_single_write(stream, MAX_UNSENT_BYTES);
    evbuffer_add_cb(bufferevent_get_input(stream), CountInput, stream);
    evbuffer_add_cb(bufferevent_get_output(stream), CountOutput, stream);
    // Its connection is made next.
    bufferevent_incref(stream);
    const auto meet = [stream] {
        if (evhttp_connection* const connection = ConnectionOf(stream)) ClientOf(connection);
        bufferevent_decref(stream);
    };
    (new HTTPEvent(base, true, meet))->trigger(nullptr);
    return stream;
}

// Called by the event loop for every complete request.
void http_request_cb(evhttp_request* req, void*)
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

    if (!ClientAllowed(request->GetPeer())) {
        request->WriteReply(403);
        return;
    }
    if (method == HTTPRequest::UNKNOWN) {
        request->WriteReply(HTTP_BADMETHOD);
        return;
    }
    const std::optional<HTTPPathHandler> route = FindRoute(uri);
    if (!route) {
        request->WriteReply(HTTP_NOTFOUND);
        return;
    }
    Client& client = ClientOf(evhttp_request_get_connection(req));
    if (route->check && !route->check(request.get())) {
        client.refused = true;
        return;
    }
    client.admitted |= bool(route->check);
    auto work = std::make_unique<HTTPWorkItem>(std::move(request), uri.substr(route->prefix.size()),
                                               route->handler);
    HTTPRequest* const waiting = work->request.get();
    std::unique_ptr<HTTPClosure> item = std::move(work);
    if (!workQueue->Enqueue(item, route->check ? CALLER_ADMITTED : CALLER_STRANGER)) {
        waiting->WriteReply(HTTP_INTERNAL, "Work queue depth exceeded");
    }
}

void LibeventLogCallback(int severity, const char* text)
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

std::vector<std::pair<std::string, int>> Endpoints()
{
    const int port = GetArg("-rpcport", static_cast<int64_t>(BaseParams().RPCPort()));
    const std::vector<std::string> binds = GetArgs("-rpcbind");
    if (!IsArgSet("-rpcallowip")) {
        if (!binds.empty()) {
            LogPrintMessage(
                "WARNING: option -rpcbind was ignored because -rpcallowip was not specified, "
                "refusing to allow everyone to connect\n");
        }
        return {{"::1", port}, {"127.0.0.1", port}};
    }
    if (binds.empty()) return {{"::", port}, {"0.0.0.0", port}};

    std::vector<std::pair<std::string, int>> endpoints;
    for (const std::string& bind : binds) {
        std::string host;
        int ownPort = port;
        SplitHostPort(bind, ownPort, host);
        if (host == "localhost") {
            // Callers take either of the two.
            endpoints.emplace_back("::1", ownPort);
            host = "127.0.0.1";
        }
        endpoints.emplace_back(host, ownPort);
    }
    return endpoints;
}

bool IsIPv6Only(int file)
{
    int only = 0;
    socklen_t size = sizeof(only);
    return getsockopt(file, IPPROTO_IPV6, IPV6_V6ONLY, &only, &size) == 0 && only;
}

// Whether a socket of ours takes the connections to this address, alone or with many others.
bool IsServed(const std::string& host, int port)
{
    CService address;
    if (!Lookup(host.empty() ? "0.0.0.0" : host.c_str(), address, port, true)) return false;
    return std::ranges::any_of(boundSockets, [&](evhttp_bound_socket* socket) {
        const int file = evhttp_bound_socket_get_fd(socket);
        sockaddr_storage storage{};
        auto* const name = reinterpret_cast<sockaddr*>(&storage);
        socklen_t size = sizeof(storage);
        CService own;
        if (getsockname(file, name, &size) != 0 || !own.SetSockAddr(name)) return false;
        if (own == address) return true;
        if (address.IsIPv4() && own == LookupNumeric("0.0.0.0", port)) return true;
        return own == LookupNumeric("::", port) && !(address.IsIPv4() && IsIPv6Only(file));
    });
}

// Fails when another program holds one of the addresses: whoever sends commands there would tell it
// his passwords. An address that this computer does not have is left out.
bool BindAddresses()
{
    std::vector<std::pair<std::string, int>> endpoints = Endpoints();
    // The widest first, since they leave no room for each other.
    std::ranges::stable_sort(endpoints, {}, [](const auto& endpoint) {
        const std::string& host = endpoint.first;
        return host == "::" ? 0 : host == "0.0.0.0" || host.empty() ? 1 : 2;
    });
    for (const auto& [host, port] : endpoints) {
        LogPrintCategory("http", "Binding RPC on address %s port %i\n", host, port);
        errno = 0;
        evhttp_bound_socket* const socket =
            port > 0 && port <= 0xFFFF ? evhttp_bind_socket_with_handle(
                                             eventHTTP, host.empty() ? nullptr : host.c_str(), port)
                                       : nullptr;
        if (socket) {
            boundSockets.push_back(socket);
            // Its connections inherit this.
            setsockopt(evhttp_bound_socket_get_fd(socket), IPPROTO_TCP, TCP_NOTSENT_LOWAT,
                       &MAX_UNSENT_BYTES, sizeof(MAX_UNSENT_BYTES));
            // Left to itself the loop would try again, and log, without end.
            evconnlistener_set_error_cb(evhttp_bound_socket_get_listener(socket),
                                        [](evconnlistener*, void*) { PauseAccepting(); });
            continue;
        }
        const bool taken = errno == EADDRINUSE;
        if (taken && IsServed(host, port)) continue;
        LogPrintMessage("Binding RPC on address %s port %i failed.\n", host, port);
        if (taken) {
            ShowError(tinyformat::format(
                _("Another program already listens for commands on address %s port %i. It would "
                  "get the passwords that are meant for this one. End it, or choose another port "
                  "with -rpcport."),
                host, port));
            return false;
        }
    }
    return !boundSockets.empty();
}

void FreeEvents()
{
    acceptAgain.reset();
    loopEnd.reset();
    if (eventHTTP) evhttp_free(eventHTTP);
    if (eventBase) event_base_free(eventBase);
    eventHTTP = nullptr;
    eventBase = nullptr;
    boundSockets.clear();
}

void ThreadHTTP(std::promise<void> ended)
{
    RenameThread("kova-http");
    LogPrintCategory("http", "Entering http event loop\n");
    event_base_dispatch(eventBase);
    LogPrintCategory("http", "Exited http event loop\n");
    ended.set_value();
}

int64_t CountWorkers()
{
    return std::max<int64_t>(GetNumberOption("-rpcthreads"), 1);
}

void ThreadHTTPWorker()
{
    RenameThread("kova-httpworker");
    workQueue->Run([] {
        try {
            throw;
        } catch (const std::exception& e) {
            PrintExceptionContinue(&e, "kova-httpworker");
        } catch (...) {
            PrintExceptionContinue(nullptr, "kova-httpworker");
        }
    });
}
}  // namespace

bool InitHTTPServer()
{
    if (!InitAllowList()) return false;
    if (GetBoolOption("-rpcssl")) {
        ShowError("SSL mode for RPC (-rpcssl) is no longer supported.");
        return false;
    }

    event_set_log_callback(&LibeventLogCallback);
    event_enable_debug_logging(LogAcceptCategory("libevent") ? EVENT_DBG_ALL : EVENT_DBG_NONE);
    evthread_use_pthreads();

    interrupted = false;
    eventBase = event_base_new();
    if (!eventBase) {
        LogPrintMessage("Couldn't create an event_base: exiting\n");
        return false;
    }
    eventHTTP = evhttp_new(eventBase);
    if (!eventHTTP) {
        LogPrintMessage("couldn't create evhttp. Exiting.\n");
        FreeEvents();
        return false;
    }
    evhttp_set_timeout(eventHTTP, GetNumberOption("-rpcservertimeout"));
    evhttp_set_max_headers_size(eventHTTP, MAX_HEADERS_SIZE);
    evhttp_set_max_body_size(eventHTTP, MAX_BODY_SIZE);
    // All methods reach the callback, which answers those that it does not know.
    evhttp_set_allowed_methods(eventHTTP, 0xFFFF);
    evhttp_set_gencb(eventHTTP, http_request_cb, nullptr);
    evhttp_set_bevcb(eventHTTP, MakeStream, nullptr);
    acceptAgain = std::make_unique<HTTPEvent>(eventBase, false, EndPause);

    if (!BindAddresses()) {
        LogPrintMessage("Unable to bind any endpoint for RPC server\n");
        FreeEvents();
        return false;
    }
    LogPrintCategory("http", "Initialized HTTP server\n");
    const int64_t depth = std::max<int64_t>(GetNumberOption("-rpcworkqueue"), 1);
    LogPrintMessage("HTTP: creating work queue of depth %d\n", depth);
    workQueue = std::make_unique<WorkQueue<HTTPClosure>>(depth, CountWorkers());
    return true;
}

bool StartHTTPServer()
{
    LogPrintCategory("http", "Starting HTTP server\n");
    const int64_t count = CountWorkers();
    LogPrintMessage("HTTP: starting %d worker threads\n", count);
    loopEnd = std::make_unique<HTTPEvent>(eventBase, false, EndLoop);
    const timeval never{std::numeric_limits<int32_t>::max(), 0};
    loopEnd->trigger(&never);
    std::promise<void> ended;
    loopEnded = ended.get_future();
    threadHTTP = std::thread(ThreadHTTP, std::move(ended));
    for (int64_t i = 0; i < count; ++i) workers.emplace_back(ThreadHTTPWorker);
    return true;
}

void InterruptHTTPServer()
{
    LogPrintCategory("http", "Interrupting HTTP server\n");
    interrupted = true;
    if (eventHTTP) {
        // The listeners belong to the thread that runs the loop.
        const auto closeListeners = [] {
            for (evhttp_bound_socket* socket : std::exchange(boundSockets, {})) {
                evhttp_del_accept_socket(eventHTTP, socket);
            }
        };
        if (threadHTTP.joinable()) {
            (new HTTPEvent(eventBase, true, closeListeners))->trigger(nullptr);
        } else {
            closeListeners();
        }
    }
    if (workQueue) workQueue->Interrupt();
}

void StopHTTPServer()
{
    LogPrintCategory("http", "Stopping HTTP server\n");
    if (workQueue) {
        LogPrintCategory("http", "Waiting for HTTP worker threads to exit\n");
        workQueue->Interrupt();
        for (std::thread& worker : workers) worker.join();
        workers.clear();
        workQueue->DestroyWaiting();  // answers their requests
    }
    if (threadHTTP.joinable()) {
        LogPrintCategory("http", "Waiting for HTTP event thread to exit\n");
        loopEnd->trigger(nullptr);
        if (loopEnded.wait_for(MAX_LOOP_EXIT_TIME) == std::future_status::timeout) {
            LogPrintMessage(
                "HTTP event loop did not exit within allotted time, sending loopbreak\n");
            event_base_loopbreak(eventBase);
        }
        threadHTTP.join();
    }
    workQueue.reset();
    FreeEvents();
    LogPrintCategory("http", "Stopped HTTP server\n");
}

event_base* EventBase()
{
    return eventBase;
}

void RegisterHTTPHandler(const std::string& prefix, bool exactMatch,
                         const HTTPRequestHandler& handler, const HTTPRequestCheck& check)
{
    LogPrintCategory("http", "Registering HTTP handler for %s (exactmatch %d)\n", prefix,
                     exactMatch);
    std::lock_guard lock(pathHandlersMutex);
    pathHandlers.push_back({prefix, exactMatch, handler, check});
}

void UnregisterHTTPHandler(const std::string& prefix, bool exactMatch)
{
    std::lock_guard lock(pathHandlersMutex);
    const auto at = std::find_if(pathHandlers.begin(), pathHandlers.end(), [&](const auto& route) {
        return route.prefix == prefix && route.exactMatch == exactMatch;
    });
    if (at == pathHandlers.end()) return;
    LogPrintCategory("http", "Unregistering HTTP handler for %s (exactmatch %d)\n", prefix,
                     exactMatch);
    pathHandlers.erase(at);
}
