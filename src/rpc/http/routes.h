// Which handler answers which requests. Any thread may call.
#pragma once

#include <functional>
#include <optional>
#include <string>

class HTTPRequest;

// Gets the request and the rest of the URI behind the prefix, and answers the request. The result
// tells whether the answer was a success; the server ignores it.
using HTTPRequestHandler = std::function<bool(HTTPRequest* req, const std::string& path)>;
// Asked on the event loop, so that a refused client takes neither a worker nor a place in the
// queue. It must be quick. When it gives false it has answered the request.
using HTTPRequestCheck = std::function<bool(HTTPRequest* req)>;

// The first route that matches wins. A client that passes a check comes before the callers of
// routes without one, and these never have all workers.
void RegisterHTTPHandler(const std::string& prefix, bool exactMatch,
                         const HTTPRequestHandler& handler, const HTTPRequestCheck& check = {});
void UnregisterHTTPHandler(const std::string& prefix, bool exactMatch);

struct HTTPRoute {
    std::string prefix;
    bool exactMatch;
    HTTPRequestHandler handler;
    HTTPRequestCheck check;  // empty when strangers may call
};
std::optional<HTTPRoute> FindHTTPRoute(const std::string& uri);
