#pragma once

#include <cstddef>
#include <cstdint>

// Only for the script operation that asks for it.
class CSHA1
{
public:
    static constexpr size_t OUTPUT_SIZE = 20;

    CSHA1();
    CSHA1& Write(const unsigned char* data, size_t len);
    // Ends the use of the hasher.
    void Finalize(unsigned char* out);

private:
    uint32_t state[5];
    unsigned char buffer[64];
    uint64_t bytes = 0;
};
