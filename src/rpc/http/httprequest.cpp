#include "rpc/http/httprequest.h"

#include <event2/buffer.h>
#include <event2/bufferevent.h>
#include <event2/event.h>
#include <event2/http.h>
#include <malloc.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <cstdint>
#include <future>
#include <vector>

#include "net/netbase.h"
#include "rpc/http/eventloop.h"
#include "util/cleanse.h"
#include "util/log.h"

namespace
{
CService PeerOf(evhttp_request* req)
{
    evhttp_connection* connection = evhttp_request_get_connection(req);
    if (!connection) return {};
    char* address = nullptr;
    uint16_t port = 0;
    evhttp_connection_get_peer(connection, &address, &port);
    return address ? LookupNumeric(address, port) : CService();
}

// One that ended its side together with the request may still wait for the answer.
bool HasHungUp(evhttp_connection* connection)
{
    constexpr uint32_t TOGETHER = 100;  // milliseconds
    pollfd client{bufferevent_getfd(evhttp_connection_get_bufferevent(connection)), POLLRDHUP, 0};
    poll(&client, 1, 0);
    if (client.revents != POLLRDHUP) return client.revents != 0;
    // The end came with its last acknowledgement.
    tcp_info info{};
    socklen_t length = sizeof(info);
    getsockopt(client.fd, IPPROTO_TCP, TCP_INFO, &info, &length);
    return info.tcpi_last_data_recv > info.tcpi_last_ack_recv + TOGETHER;
}

void SendReply(evhttp_request* req, int status)
{
    evhttp_connection* const connection = evhttp_request_get_connection(req);
    evhttp_send_reply(req, status, nullptr, nullptr);
    // While the client takes the reply it may be silent for as long as that lasts, and may have
    // ended its side. What it sends in the meantime waits in the system.
    if (connection) bufferevent_disable(evhttp_connection_get_bufferevent(connection), EV_READ);
}

// Called once the body is sent, or its client has gone.
void ReleaseBody(const void*, size_t size, void* body)
{
    constexpr size_t LONG_BODY = 2 << 20;
    auto* const sent = static_cast<std::string*>(body);
    memory_cleanse(sent->data(), sent->size());  // it may be the words of a wallet
    delete sent;
    // The heap of the worker that made it would keep its memory.
    if (size > LONG_BODY) malloc_trim(0);
}
}  // namespace

HTTPRequest::HTTPRequest(evhttp_request* req) : req(req), peer(PeerOf(req)) {}

HTTPRequest::~HTTPRequest()
{
    if (replySent) return;
    LogPrintMessage("%s: Unhandled request\n", __func__);
    WriteReply(HTTP_INTERNAL, "Unhandled request");
}

HTTPRequest::RequestMethod HTTPRequest::GetRequestMethod() const
{
    switch (evhttp_request_get_command(req)) {
        case EVHTTP_REQ_GET:
            return GET;
        case EVHTTP_REQ_POST:
            return POST;
        case EVHTTP_REQ_HEAD:
            return HEAD;
        case EVHTTP_REQ_PUT:
            return PUT;
        default:
            return UNKNOWN;
    }
}

std::string HTTPRequest::GetURI() const
{
    return evhttp_request_get_uri(req);
}

std::pair<bool, std::string> HTTPRequest::GetHeader(const std::string& name) const
{
    const char* value = evhttp_find_header(evhttp_request_get_input_headers(req), name.c_str());
    if (!value) return {false, ""};
    return {true, value};
}

std::string HTTPRequest::ReadBody()
{
    evbuffer* buffer = evhttp_request_get_input_buffer(req);
    if (!buffer) return "";
    std::vector<evbuffer_iovec> parts(evbuffer_peek(buffer, -1, nullptr, nullptr, 0));
    evbuffer_peek(buffer, -1, nullptr, parts.data(), static_cast<int>(parts.size()));
    std::string body;
    body.reserve(evbuffer_get_length(buffer));
    for (const evbuffer_iovec& part : parts) {
        body.append(static_cast<const char*>(part.iov_base), part.iov_len);
        memory_cleanse(part.iov_base, part.iov_len);  // it may be a passphrase
    }
    evbuffer_drain(buffer, body.size());
    return body;
}

bool HTTPRequest::IsClientGone() const
{
    std::promise<bool> gone;
    RunOnEventLoop([&] {
        evhttp_connection* const connection = evhttp_request_get_connection(req);
        gone.set_value(!connection || HasHungUp(connection));
    });
    return gone.get_future().get();
}

void HTTPRequest::WriteHeader(const std::string& name, const std::string& value)
{
    evhttp_add_header(evhttp_request_get_output_headers(req), name.c_str(), value.c_str());
}

void HTTPRequest::WriteReply(int status, std::string body, std::chrono::milliseconds delay)
{
    if (GetRequestMethod() == HEAD) {
        WriteHeader("Content-Length", std::to_string(body.size()));
    } else if (!body.empty()) {
        auto* const sent = new std::string(std::move(body));
        evbuffer_add_reference(evhttp_request_get_output_buffer(req), sent->data(), sent->size(),
                               ReleaseBody, sent);
    }
    RunOnEventLoop([req = req, status] { SendReply(req, status); }, delay);
    replySent = true;
    req = nullptr;
}
