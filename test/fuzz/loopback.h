// Connections on the loopback, for what reads its input from a socket.
#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <mutex>
#include <string>
#include <thread>
#include <utility>
#include <vector>

// Calls again what a signal of the fuzzer's timer has interrupted.
inline auto Uninterrupted(const auto& call)
{
    for (;;) {
        const auto result = call();
        if (result >= 0 || errno != EINTR) return result;
    }
}

// Sends everything, ends this side of the connection, and gives the bytes received until the other
// side ends as well. Closes the socket.
inline std::string Exchange(int s, const std::string& bytes)
{
    for (size_t sent = 0; sent < bytes.size();) {
        const ssize_t n = Uninterrupted(
            [&] { return send(s, bytes.data() + sent, bytes.size() - sent, MSG_NOSIGNAL); });
        if (n <= 0) break;
        sent += n;
    }
    shutdown(s, SHUT_WR);
    std::string received;
    char part[4096];
    const auto receive = [&] { return recv(s, part, sizeof(part), 0); };
    for (ssize_t n; (n = Uninterrupted(receive)) > 0;) received.append(part, n);
    close(s);
    return received;
}

class LoopbackListener
{
public:
    LoopbackListener() : s(socket(AF_INET, SOCK_STREAM, 0))
    {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof(address);
        auto* to = reinterpret_cast<sockaddr*>(&address);
        if (bind(s, to, size) != 0 || listen(s, 16) != 0 || getsockname(s, to, &size) != 0) {
            std::abort();
        }
        port = ntohs(address.sin_port);
    }
    ~LoopbackListener() { close(s); }
    LoopbackListener(const LoopbackListener&) = delete;
    LoopbackListener& operator=(const LoopbackListener&) = delete;

    // Negative after Interrupt().
    int Accept() const
    {
        for (;;) {
            const int accepted = Uninterrupted([this] { return accept(s, nullptr, nullptr); });
            if (accepted >= 0 || errno != ECONNABORTED) return accepted;
        }
    }
    void Interrupt() const { shutdown(s, SHUT_RDWR); }
    std::string Address() const { return "127.0.0.1:" + std::to_string(port); }

    uint16_t port;

private:
    const int s;
};

// Gives one connection after the other the next of its answers, whatever it is asked, and then the
// last one again and again.
class AnsweringServer
{
public:
    AnsweringServer() : thread([this] { Serve(); }) {}
    ~AnsweringServer()
    {
        listener.Interrupt();
        thread.join();
    }

    // A zero byte stands between two answers.
    void SetAnswers(const uint8_t* data, size_t size)
    {
        std::lock_guard lock(mutex);
        answers.assign(1, "");
        for (size_t i = 0; i < size; ++i) {
            if (data[i] == 0) {
                answers.emplace_back();
            } else {
                answers.back() += static_cast<char>(data[i]);
            }
        }
        next = 0;
    }

    const LoopbackListener listener;

private:
    void Serve()
    {
        for (int s; (s = listener.Accept()) >= 0;) Exchange(s, NextAnswer());
    }
    std::string NextAnswer()
    {
        std::lock_guard lock(mutex);
        if (answers.empty()) return "";
        return answers[next + 1 < answers.size() ? next++ : next];
    }

    std::mutex mutex;
    std::vector<std::string> answers;
    size_t next = 0;
    std::thread thread;
};
