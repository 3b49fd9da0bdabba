#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

// An opaque byte string of fixed width: hashes and ids. It is exactly its bytes and starts as
// zeros, the null value. Its text shows the last byte first, as if data[0] were the lowest byte of
// a number. For arithmetic see arith_uint256.
template <unsigned int BITS>
class base_blob
{
public:
    static constexpr size_t WIDTH = BITS / 8;

    unsigned char data[WIDTH];

    constexpr base_blob() : data{} {}

    // Throws std::invalid_argument unless the vector holds exactly WIDTH bytes. A caller
    // with bytes from outside treats that as malformed input.
    explicit base_blob(const std::vector<unsigned char>& bytes);

    constexpr bool IsNull() const
    {
        for (unsigned char byte : data) {
            if (byte != 0) return false;
        }
        return true;
    }
    void SetNull() { std::memset(data, 0, WIDTH); }

    // The order of containers: by the bytes from data[0] on, so not the order of the numbers.
    friend bool operator==(const base_blob& a, const base_blob& b)
    {
        return std::memcmp(a.data, b.data, WIDTH) == 0;
    }
    friend std::strong_ordering operator<=>(const base_blob& a, const base_blob& b)
    {
        return std::memcmp(a.data, b.data, WIDTH) <=> 0;
    }

    unsigned char* begin() { return data; }
    unsigned char* end() { return data + WIDTH; }
    const unsigned char* begin() const { return data; }
    const unsigned char* end() const { return data + WIDTH; }
    static constexpr size_t size() { return WIDTH; }

    std::string GetHex() const;
    std::string ToString() const { return GetHex(); }

    template <typename Stream>
    void Serialize(Stream& s, int, int) const
    {
        s.write(data, WIDTH);
    }
    template <typename Stream>
    void Unserialize(Stream& s, int, int)
    {
        s.read(data, WIDTH);
    }
    static constexpr size_t GetSerializeSize(int, int) { return WIDTH; }
};

class uint160 : public base_blob<160>
{
public:
    using base_blob::base_blob;
};

class uint256 : public base_blob<256>
{
public:
    using base_blob::base_blob;

    // Takes the hex digits after white space and an optional "0x"; whatever follows them is
    // ignored, text without digits gives zero, and only the last 64 digits count.
    void SetHex(std::string_view text);

    // A hash for tables whose keys come from outside; the salt is the table's own random secret.
    uint64_t GetHash(const uint256& salt) const;
};

uint256 uint256S(std::string_view text);
