#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdint>
#include <random>

// A port on which nobody listens, and which stays this process's: it lies below those that the
// system gives to outgoing connections, and the UDP socket of the same number, which is never
// closed, tells other tests that it is taken (as in functional/framework.py).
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
        const int probe = socket(AF_INET, SOCK_STREAM, 0);
        const bool free = takes(mark) && takes(probe);
        close(probe);
        if (free) return port;
        close(mark);
    }
}
