#pragma once

#include <cstddef>
#include <fstream>
#include <string>

// What this process holds in memory and could not read from a file again.
inline std::size_t HeldMegabytes()
{
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;) {
        std::size_t kilobytes;
        if (word == "RssAnon:" && status >> kilobytes) return kilobytes >> 10;
    }
    return 0;
}
