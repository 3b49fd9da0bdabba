/*
 * Takes input in pieces and gives a 20-byte hash; its five state words make up the output.
 */
#pragma once

#include <cstddef>
#include <cstdint>

class CRIPEMD160
{
public:
    static constexpr size_t OUTPUT_SIZE = 20;

    CRIPEMD160();
    CRIPEMD160& Write(const unsigned char* data, size_t len);
    // Ends the use of the hasher.
    void Finalize(unsigned char* out);

private:
    uint32_t state[5];
    unsigned char buffer[64];
    uint64_t bytes = 0;
};
