/*
 * Takes input in pieces and gives a 64-byte hash, keeping state, buffer and count between calls.
 */
#pragma once

#include <cstddef>
#include <cstdint>

class CSHA512
{
public:
    static constexpr size_t OUTPUT_SIZE = 64;

    CSHA512();
    CSHA512& Write(const unsigned char* data, size_t len);
    // Ends the use of the hasher.
    void Finalize(unsigned char* out);

private:
    uint64_t state[8];
    unsigned char buffer[128];
    uint64_t bytes = 0;
};
