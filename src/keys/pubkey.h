#pragma once

#include "keys/destination.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

// A public key on the secp256k1 curve, as the bytes that scripts and files carry.
//
// The first byte decides the length: 33 bytes compressed, 65 uncompressed or hybrid. IsValid looks
// at that byte alone; only IsFullyValid asks whether the point lies on the curve. Operations on the
// curve need a live ECCVerifyHandle.
class CPubKey
{
public:
    static constexpr unsigned int MAX_SIZE = 65;
    static constexpr unsigned int COMPRESSED_SIZE = 33;

    CPubKey() { Invalidate(); }
    // Invalid unless the range is exactly as long as its first byte says.
    template <typename Iterator>
    CPubKey(Iterator begin, Iterator end)
    {
        Set(begin, end);
    }
    explicit CPubKey(const std::vector<unsigned char>& bytes) { Set(bytes.begin(), bytes.end()); }

    template <typename Iterator>
    void Set(Iterator begin, Iterator end)
    {
        const auto length = end - begin;
        if (length > 0 && static_cast<unsigned int>(length) == SizeOf(begin[0])) {
            std::copy(begin, end, vch);
        } else {
            Invalidate();
        }
    }

    unsigned int size() const { return SizeOf(vch[0]); }
    const unsigned char* data() const { return vch; }
    const unsigned char* begin() const { return vch; }
    const unsigned char* end() const { return vch + size(); }
    const unsigned char& operator[](unsigned int pos) const { return vch[pos]; }

    bool IsValid() const { return size() > 0; }
    bool IsCompressed() const { return size() == COMPRESSED_SIZE; }
    bool IsFullyValid() const;

    CKeyID GetID() const;

    // Checks a DER signature. Accepts the sloppy encodings and the high s values that old
    // transactions carry; the script flags decide separately whether those are allowed.
    bool Verify(const uint256& hash, const std::vector<unsigned char>& vchSig) const;
    // True when the signature parses and its s is in the lower half of the group order.
    static bool CheckLowS(const std::vector<unsigned char>& vchSig);
    // Becomes the key that made a 65-byte compact signature; false leaves this key unchanged.
    bool RecoverCompact(const uint256& hash, const std::vector<unsigned char>& vchSig);
    // Whether a compact signature is in the form that CKey::SignCompact writes. Anybody can turn
    // one into 63 others by which the same key is recovered.
    static bool IsCanonicalCompact(const std::vector<unsigned char>& vchSig);
    // Becomes the 65-byte form of itself; false when the point is not on the curve.
    bool Decompress();

    template <typename Stream>
    void Serialize(Stream& s, int, int) const
    {
        WriteCompactSize(s, size());
        s.write(vch, size());
    }

    // A record whose length disagrees with the key's first byte gives an invalid key.
    template <typename Stream>
    void Unserialize(Stream& s, int, int)
    {
        Invalidate();
        const uint64_t length = ReadCompactSize(s);
        unsigned char bytes[MAX_SIZE];
        for (uint64_t left = length; left > 0;) {
            const size_t step = std::min<uint64_t>(left, MAX_SIZE);
            s.read(bytes, step);
            left -= step;
        }
        if (length <= MAX_SIZE) Set(bytes, bytes + length);
    }

    friend bool operator==(const CPubKey& a, const CPubKey& b)
    {
        return a.vch[0] == b.vch[0] && std::equal(a.begin(), a.end(), b.begin());
    }
    friend bool operator!=(const CPubKey& a, const CPubKey& b) { return !(a == b); }
    friend bool operator<(const CPubKey& a, const CPubKey& b)
    {
        return a.vch[0] != b.vch[0]
                   ? a.vch[0] < b.vch[0]
                   : std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end());
    }

private:
    static unsigned int SizeOf(unsigned char header)
    {
        if (header == 2 || header == 3) return COMPRESSED_SIZE;
        if (header == 4 || header == 6 || header == 7) return MAX_SIZE;
        return 0;
    }
    void Invalidate() { vch[0] = 0xFF; }

    unsigned char vch[MAX_SIZE];
};
