// The HTTP server behind JSON-RPC and REST.
//
// One thread runs the event loop: it accepts connections, filters them by address, parses requests
// and sends replies. When files run short the oldest connection without a request that is being
// handled makes room for a new one, or that of a stranger who is slow to take his answer. Handlers
// run on worker threads, fed through a bounded queue.
//
// Whoever neither goes on with his request nor with reading his answer for -rpcservertimeout
// seconds is cut off. A request that came whole is carried out even if its client seems to have
// left: one that has only ended its own side looks the same.
//
// The order of calls is InitHTTPServer, RegisterHTTPHandler, StartHTTPServer, InterruptHTTPServer,
// UnregisterHTTPHandler, StopHTTPServer.
#pragma once

#include <functional>
#include <string>

struct event_base;
class HTTPRequest;

// Binds the listening sockets. False when there is nothing to listen on, another program holds one
// of the addresses, or an option is wrong; the reason was shown or logged.
bool InitHTTPServer();
bool StartHTTPServer();
// No new connections; requests on open ones are refused; the workers finish what they run.
void InterruptHTTPServer();
// Waits for all threads. Safe to call in every state.
void StopHTTPServer();

// The event loop, null when the server is not initialised.
event_base* EventBase();

// Gets the request and the rest of the URI behind the prefix, and answers the request. The result
// tells whether the answer was a success; the server ignores it.
using HTTPRequestHandler = std::function<bool(HTTPRequest* req, const std::string& path)>;
// Asked on the event loop, so that whoever is refused takes neither a worker nor a place in the
// queue. It must be quick. When it gives false it has answered the request.
using HTTPRequestCheck = std::function<bool(HTTPRequest* req)>;

// The first route that matches wins. Whoever passes a check comes before the callers of routes
// without one, and these never have all workers.
void RegisterHTTPHandler(const std::string& prefix, bool exactMatch,
                         const HTTPRequestHandler& handler, const HTTPRequestCheck& check = {});
void UnregisterHTTPHandler(const std::string& prefix, bool exactMatch);
