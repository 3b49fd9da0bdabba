#include "http_client.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <stdexcept>

HTTPClient::HTTPClient(uint16_t port, const char* address) : fd(socket(AF_INET, SOCK_STREAM, 0))
{
    sockaddr_in to{};
    to.sin_family = AF_INET;
    to.sin_port = htons(port);
    inet_pton(AF_INET, address, &to.sin_addr);
    const timeval patience{30, 0};
    setsockopt(fd, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof(patience));
    if (connect(fd, reinterpret_cast<sockaddr*>(&to), sizeof(to)) != 0) {
        close(fd);
        throw std::runtime_error("cannot connect");
    }
}

HTTPClient::~HTTPClient()
{
    close(fd);
}

void HTTPClient::Send(const std::string& bytes)
{
    size_t sent = 0;
    while (sent < bytes.size()) {
        const ssize_t n = send(fd, bytes.data() + sent, bytes.size() - sent, MSG_NOSIGNAL);
        if (n <= 0) return;  // the server may refuse before it has read everything
        sent += n;
    }
}

HTTPClient::Response HTTPClient::Receive(bool withBody)
{
    const auto more = [this] {
        char chunk[65536];
        const ssize_t n = recv(fd, chunk, sizeof(chunk), 0);
        if (n > 0) buffer.append(chunk, n);
        return n > 0;
    };
    Response response;
    size_t end;
    while ((end = buffer.find("\r\n\r\n")) == std::string::npos) {
        if (!more()) return response;
    }
    response.headers = buffer.substr(0, end + 2);
    buffer.erase(0, end + 4);
    response.status = std::atoi(response.headers.c_str() + 9);

    const std::string name = "Content-Length: ";
    const size_t length = withBody ? response.headers.find(name) : std::string::npos;
    const size_t size = length == std::string::npos
                            ? 0
                            : std::atoi(response.headers.c_str() + length + name.size());
    while (buffer.size() < size && more()) {
    }
    response.body = buffer.substr(0, size);
    buffer.erase(0, size);
    return response;
}

std::string HTTPClient::Text(const std::string& method, const std::string& path,
                             const std::string& headers, const std::string& body)
{
    return method + " " + path + " HTTP/1.1\r\nHost: localhost\r\n" + headers +
           "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
}

HTTPClient::Response HTTPClient::Request(const std::string& method, const std::string& path,
                                         const std::string& headers, const std::string& body)
{
    Send(Text(method, path, headers, body));
    return Receive(method != "HEAD");
}
