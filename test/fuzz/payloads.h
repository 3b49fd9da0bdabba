// The input of the targets that play a peer: messages, each behind a byte that chooses the command
// and two bytes of length.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <ios>

#include "serialize/streams.h"
#include "util/version.h"

// Bits of the choosing byte. With the first, the target fills in what no search would find: hashes
// and signatures. Each target says what the second means.
inline constexpr uint8_t COMPLETED = 0x80;
inline constexpr uint8_t VARIANT = 0x40;

template <typename... Args>
CDataStream Payload(const Args&... args)
{
    CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
    (void)(payload << ... << args);
    return payload;
}

// A message that does not parse is passed over, as the message loop does.
inline void ForEachMessage(const uint8_t* data, size_t size,
                           const std::function<void(uint8_t, CDataStream)>& receive)
{
    while (size >= 3) {
        const size_t length = std::min<size_t>(data[1] | data[2] << 8, size - 3);
        try {
            receive(data[0], {data + 3, data + 3 + length, SER_NETWORK, PROTOCOL_VERSION});
        } catch (const std::ios_base::failure&) {
        }
        data += 3 + length;
        size -= 3 + length;
    }
}
