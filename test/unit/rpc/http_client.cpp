#include "http_client.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <stdexcept>
#include <thread>

static constexpr int PIECE = 65536;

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

void HTTPClient::EndSending()
{
    shutdown(fd, SHUT_WR);
}

bool HTTPClient::ReadOn()
{
    char piece[PIECE];
    const ssize_t n = recv(fd, piece, sizeof(piece), 0);
    if (n > 0) buffer.append(piece, n);
    return n > 0;
}

void HTTPClient::Sip(int times, std::chrono::milliseconds rest)
{
    // Else the system would take ever more in advance.
    setsockopt(fd, SOL_SOCKET, SO_RCVBUF, &PIECE, sizeof(PIECE));
    for (int i = 0; i < times && ReadOn(); ++i) std::this_thread::sleep_for(rest);
}

HTTPClient::Response HTTPClient::Receive(bool withBody)
{
    Response response;
    size_t end;
    while ((end = buffer.find("\r\n\r\n")) == std::string::npos) {
        if (!ReadOn()) return response;
    }
    response.headers = buffer.substr(0, end + 2);
    buffer.erase(0, end + 4);
    response.status = std::atoi(response.headers.c_str() + 9);

    const std::string name = "Content-Length: ";
    const size_t length = withBody ? response.headers.find(name) : std::string::npos;
    const size_t size = length == std::string::npos
                            ? 0
                            : std::atoi(response.headers.c_str() + length + name.size());
    while (buffer.size() < size && ReadOn()) {
    }
    response.body = buffer.substr(0, size);
    buffer.erase(0, size);
    return response;
}

size_t HTTPClient::Drain()
{
    size_t bytes = 0;
    for (; ReadOn(); buffer.clear()) bytes += buffer.size();
    return bytes;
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
