// What handlers see of a request.
#pragma once

#include <chrono>
#include <string>
#include <utility>

#include "net/netaddress.h"

struct evhttp_request;

// One request. Made on the event loop, used by one thread at a time. Destroying it unanswered
// answers it with an error.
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
    const CService& GetPeer() const { return peer; }
    // Whether the header is there, and its value.
    std::pair<bool, std::string> GetHeader(const std::string& name) const;
    std::string ReadBody();  // empty at the second call

    // Whether the client has hung up. Asks the event loop: never call it there.
    bool IsClientGone() const;

    void WriteHeader(const std::string& name, const std::string& value);
    // Called once; the event loop sends the reply, after the delay if there is one. One to HEAD has
    // no body but tells its length.
    void WriteReply(int status, std::string body = "",
                    std::chrono::milliseconds delay = std::chrono::milliseconds(0));

private:
    evhttp_request* req;
    // Copied at once: the connection may go away while a worker handles the request.
    CService peer;
    bool replySent = false;
};
