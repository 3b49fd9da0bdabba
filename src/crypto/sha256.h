#pragma once

#include <cstddef>
#include <cstdint>

// Uses the processor's own SHA instructions where it has them.
class CSHA256
{
public:
    static constexpr size_t OUTPUT_SIZE = 32;

    CSHA256();
    CSHA256& Write(const unsigned char* data, size_t len);
    // Ends the use of the hasher until it is reset.
    void Finalize(unsigned char* out);
    CSHA256& Reset();

private:
    uint32_t state[8];
    unsigned char buffer[64];
    uint64_t bytes;
};
