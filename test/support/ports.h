#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdint>
#include <random>

// A port on which no process listens, and which stays this process's: two sockets of its number are
// never closed. That of UDP tells other tests that it is taken (as in functional/framework.py), and
// that of TCP keeps the system from giving it to an outgoing connection. A listening socket may
// share it.
inline uint16_t FreePort()
{
    for (std::random_device random;;) {
        const uint16_t port = 20000 + random() % 12000;
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        address.sin_port = htons(port);
        const auto takes = [&](int fd) {
            return bind(fd, reinterpret_cast<sockaddr*>(&address), sizeof(address)) == 0;
        };
        const int mark = socket(AF_INET, SOCK_DGRAM, 0);
        const int place = socket(AF_INET, SOCK_STREAM, 0);
        const int on = 1;
        setsockopt(place, SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
        if (takes(mark) && takes(place)) return port;
        close(mark);
        close(place);
    }
}
