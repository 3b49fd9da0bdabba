#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "crypto/ripemd160.h"
#include "crypto/sha256.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

// Double SHA-256, of which transaction ids and all checksums are made.
class CHash256
{
public:
    static constexpr size_t OUTPUT_SIZE = CSHA256::OUTPUT_SIZE;

    CHash256& Write(const unsigned char* data, size_t len)
    {
        sha.Write(data, len);
        return *this;
    }
    // Ends the use of the hasher until it is reset.
    void Finalize(unsigned char* out);
    CHash256& Reset()
    {
        sha.Reset();
        return *this;
    }

private:
    CSHA256 sha;
};

// RIPEMD-160 of SHA-256, of which the ids of keys and scripts are made.
class CHash160
{
public:
    static constexpr size_t OUTPUT_SIZE = CRIPEMD160::OUTPUT_SIZE;

    CHash160& Write(const unsigned char* data, size_t len)
    {
        sha.Write(data, len);
        return *this;
    }
    // Ends the use of the hasher.
    void Finalize(unsigned char* out);

private:
    CSHA256 sha;
};

namespace hash_detail
{
// Feeds a contiguous range of bytes or characters, which may be empty.
template <typename Hasher, typename Iterator>
void WriteRange(Hasher& hasher, Iterator begin, Iterator end)
{
    static_assert(sizeof(*begin) == 1);
    if (begin != end) {
        hasher.Write(reinterpret_cast<const unsigned char*>(std::to_address(begin)), end - begin);
    }
}
}  // namespace hash_detail

template <typename Iterator>
uint256 Hash(Iterator begin, Iterator end)
{
    CHash256 hasher;
    hash_detail::WriteRange(hasher, begin, end);
    uint256 result;
    hasher.Finalize(result.data);
    return result;
}

// Of both ranges, one after the other.
template <typename Iterator1, typename Iterator2>
uint256 Hash(Iterator1 begin1, Iterator1 end1, Iterator2 begin2, Iterator2 end2)
{
    CHash256 hasher;
    hash_detail::WriteRange(hasher, begin1, end1);
    hash_detail::WriteRange(hasher, begin2, end2);
    uint256 result;
    hasher.Finalize(result.data);
    return result;
}

template <typename Iterator>
uint160 Hash160(Iterator begin, Iterator end)
{
    CHash160 hasher;
    hash_detail::WriteRange(hasher, begin, end);
    uint160 result;
    hasher.Finalize(result.data);
    return result;
}

// A stream that hashes what is written to it.
class CHashWriter
{
public:
    CHashWriter(int nType, int nVersion) : nType(nType), nVersion(nVersion) {}

    CHashWriter& write(const void* bytes, size_t length)
    {
        hasher.Write(static_cast<const unsigned char*>(bytes), length);
        return *this;
    }
    int GetType() const { return nType; }
    int GetVersion() const { return nVersion; }

    template <typename T>
    CHashWriter& operator<<(const T& value)
    {
        ::Serialize(*this, value, nType, nVersion);
        return *this;
    }

    // Double SHA-256 of everything written. Ends the use of the writer. To hash several texts that
    // begin alike, copy the writer after the common part.
    uint256 GetHash();

private:
    CHash256 hasher;
    int nType;
    int nVersion;
};

template <typename T>
uint256 SerializeHash(const T& value, int nType = SER_GETHASH, int nVersion = PROTOCOL_VERSION)
{
    CHashWriter writer(nType, nVersion);
    writer << value;
    return writer.GetHash();
}

// HMAC-SHA512 for the derivation of child keys. `data` has 32 bytes, `output` takes 64.
void BIP32Hash(const uint256& chainCode, uint32_t nChild, unsigned char header,
               const unsigned char* data, unsigned char* output);
