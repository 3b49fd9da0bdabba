#pragma once

#include "keys/key.h"
#include "keys/pubkey.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

#include <array>
#include <stdexcept>

// Extended keys: a key with a chain code, from which a tree of child keys follows.

constexpr unsigned int BIP32_EXTKEY_SIZE = 74;
// Set in a child number: the child follows from the private key only.
constexpr unsigned int BIP32_HARDENED = 0x80000000;

struct CExtPubKey {
    unsigned char nDepth = 0;
    std::array<unsigned char, 4> vchFingerprint{};
    unsigned int nChild = 0;
    uint256 chaincode;
    CPubKey pubkey;

    // Requires a compressed public key.
    void Encode(unsigned char code[BIP32_EXTKEY_SIZE]) const;
    // A key part that is not a compressed public key leaves pubkey invalid.
    void Decode(const unsigned char code[BIP32_EXTKEY_SIZE]);

    template <typename Stream>
    void Serialize(Stream& s, int, int) const
    {
        unsigned char code[BIP32_EXTKEY_SIZE];
        Encode(code);
        WriteCompactSize(s, BIP32_EXTKEY_SIZE);
        s.write(code, BIP32_EXTKEY_SIZE);
    }

    template <typename Stream>
    void Unserialize(Stream& s, int, int)
    {
        if (ReadCompactSize(s) != BIP32_EXTKEY_SIZE) {
            throw std::runtime_error("Invalid extended key size\n");
        }
        unsigned char code[BIP32_EXTKEY_SIZE];
        s.read(code, BIP32_EXTKEY_SIZE);
        Decode(code);
    }

    friend bool operator==(const CExtPubKey& a, const CExtPubKey& b)
    {
        return a.nDepth == b.nDepth && a.vchFingerprint == b.vchFingerprint &&
               a.nChild == b.nChild && a.chaincode == b.chaincode && a.pubkey == b.pubkey;
    }
};

struct CExtKey {
    unsigned char nDepth = 0;
    std::array<unsigned char, 4> vchFingerprint{};
    unsigned int nChild = 0;
    uint256 chaincode;
    CKey key;

    // The root of the tree. A seed that gives no valid secret leaves key invalid.
    void SetMaster(const unsigned char* seed, unsigned int nSeedLen);
    // out may be this object. A failure, with negligible probability, leaves its key invalid, and
    // so are all keys derived from that one.
    bool Derive(CExtKey& out, unsigned int nChildIn) const;
    // The same with the public key of this key. Who derives many children computes it once: it is
    // nearly all of the work.
    bool Derive(CExtKey& out, unsigned int nChildIn, const CPubKey& pubkey) const;
    CExtPubKey Neuter() const;
    // Requires a valid key.
    void Encode(unsigned char code[BIP32_EXTKEY_SIZE]) const;
};
