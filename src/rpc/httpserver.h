// The HTTP server behind JSON-RPC and REST.
//
// One thread runs the event loop: it accepts connections, filters them by address, parses requests
// and sends replies. Handlers run on worker threads, fed through a bounded queue. The order of
// calls is InitHTTPServer, RegisterHTTPHandler, StartHTTPServer, InterruptHTTPServer,
// UnregisterHTTPHandler, StopHTTPServer.
#pragma once

#include <sys/time.h>

#include <functional>
#include <memory>
#include <string>
#include <utility>

struct event;
struct event_base;
struct evhttp_request;
class CService;

// Binds the listening sockets. False when there is nothing to listen on or an option is wrong; the
// reason was shown or logged.
bool InitHTTPServer();
bool StartHTTPServer();
// No new connections; requests on open ones are refused; the workers finish what they run.
void InterruptHTTPServer();
// Waits for all threads. Safe to call in every state.
void StopHTTPServer();

// The event loop, null when the server is not initialised.
event_base* EventBase();

// One request. Whoever destroys it unanswered answers with an error.
class HTTPRequest
{
public:
    enum RequestMethod { UNKNOWN, GET, POST, HEAD, PUT };

    explicit HTTPRequest(evhttp_request* req);
    ~HTTPRequest();
    HTTPRequest(const HTTPRequest&) = delete;
    HTTPRequest& operator=(const HTTPRequest&) = delete;

    RequestMethod GetRequestMethod() const;
    std::string GetURI() const;  // path and query as sent
    CService GetPeer() const;    // not valid when the connection is gone
    // Whether the header is there, and its value.
    std::pair<bool, std::string> GetHeader(const std::string& name) const;
    std::string ReadBody();  // empty at the second call

    void WriteHeader(const std::string& name, const std::string& value);
    // Called once, on any thread; the event loop sends the reply.
    void WriteReply(int status, const std::string& body = "");

private:
    evhttp_request* req;
    bool replySent = false;
};

// Gets the request and the rest of the URI behind the prefix. The result is ignored.
using HTTPRequestHandler = std::function<bool(HTTPRequest* req, const std::string& path)>;

// The first route that matches wins. Routes change only before the start and after the interrupt.
void RegisterHTTPHandler(const std::string& prefix, bool exactMatch,
                         const HTTPRequestHandler& handler);
void UnregisterHTTPHandler(const std::string& prefix, bool exactMatch);

// A function run once on the event loop. Destroying the event cancels it without waiting for a
// function that is just running.
class HTTPEvent
{
public:
    HTTPEvent(event_base* base, bool deleteWhenTriggered, const std::function<void()>& handler);
    ~HTTPEvent();
    HTTPEvent(const HTTPEvent&) = delete;
    HTTPEvent& operator=(const HTTPEvent&) = delete;

    void trigger(const timeval* delay);  // null: at once

private:
    struct State;
    State* state;
};
