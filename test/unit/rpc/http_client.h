#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <string>

// A connection to the server under test, which takes any bytes as a request.
class HTTPClient
{
public:
    explicit HTTPClient(uint16_t port, const char* address = "127.0.0.1");
    ~HTTPClient();
    HTTPClient(const HTTPClient&) = delete;
    HTTPClient& operator=(const HTTPClient&) = delete;

    struct Response {
        int status = 0;  // 0 when the connection ended without a reply
        std::string headers;
        std::string body;
    };

    void Send(const std::string& bytes);
    void EndSending();
    // Takes 64 KB of an answer and rests, so many times. Receive gives all of it.
    void Sip(int times, std::chrono::milliseconds rest);
    Response Receive(bool withBody = true);
    // Takes all until the connection ends, keeps nothing and gives the number of bytes.
    size_t Drain();

    Response Request(const std::string& method, const std::string& path,
                     const std::string& headers = "", const std::string& body = "");

    static std::string Text(const std::string& method, const std::string& path,
                            const std::string& headers, const std::string& body);

private:
    bool ReadOn();

    int fd;
    std::string buffer;
};
