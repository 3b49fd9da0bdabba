#pragma once

#include <cstddef>
#include <fstream>
#include <string>

// Of the sanitizers' allocators, which keep freed memory for a while. Null without them.
extern "C" [[gnu::weak]] std::size_t __sanitizer_get_current_allocated_bytes();

// What this process holds in memory and could not read from a file again.
inline std::size_t HeldMegabytes()
{
    if (__sanitizer_get_current_allocated_bytes) {
        return __sanitizer_get_current_allocated_bytes() >> 20;
    }
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;) {
        std::size_t kilobytes;
        if (word == "RssAnon:" && status >> kilobytes) return kilobytes >> 10;
    }
    return 0;
}
