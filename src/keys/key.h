#pragma once

#include "keys/pubkey.h"
#include "util/allocators.h"
#include "util/uint256.h"

#include <cstdint>
#include <vector>

// The DER form of a private key, as wallet files store it.
using CPrivKey = SecureVector;

// A private key on the secp256k1 curve. Its 32 bytes lie in locked memory and are wiped when the
// key goes. A default key is not valid. Everything but Check needs ECC_Start.
class CKey
{
public:
    static constexpr unsigned int SIZE = 32;

    // The 32 bytes are a secret: not zero and below the group order.
    static bool Check(const unsigned char* vch);

    // Takes a range of exactly 32 bytes that passes Check; anything else makes the key invalid.
    template <typename Iterator>
    void Set(Iterator begin, Iterator end, bool fCompressedIn)
    {
        if (end - begin == SIZE) {
            Set(&begin[0], fCompressedIn);
        } else {
            Clear();
        }
    }
    void MakeNewKey(bool fCompressedIn);

    unsigned int size() const { return static_cast<unsigned int>(secret.size()); }
    const unsigned char* begin() const { return secret.data(); }
    const unsigned char* end() const { return secret.data() + secret.size(); }
    bool IsValid() const { return !secret.empty(); }
    // The matching public key is used in its 33-byte form.
    bool IsCompressed() const { return fCompressed; }

    // These two require a valid key.
    CPrivKey GetPrivKey() const;
    CPubKey GetPubKey() const;

    // Makes a DER signature with a low s. The nonce depends on key and hash alone; a test_case
    // other than 0 gives another one. False for an invalid key.
    bool Sign(const uint256& hash, std::vector<unsigned char>& vchSig,
              uint32_t test_case = 0) const;
    // Makes a 65-byte signature from which the public key can be recovered.
    bool SignCompact(const uint256& hash, std::vector<unsigned char>& vchSig) const;
    // Signs a random text and lets the public key check it.
    bool VerifyPubKey(const CPubKey& pubkey) const;

    // Reads the DER form. The public key stored beside it says whether the key is compressed and,
    // unless fSkipCheck is set, must belong to it. A malformed record makes the key invalid.
    bool Load(const CPrivKey& privkey, const CPubKey& pubkey, bool fSkipCheck = false);

    // The child with this number (bit 31: hardened) and its chain code. Requires a valid compressed
    // key and its public key, which a hardened child does not need. keyChild may be this key.
    // False, with negligible probability, leaves keyChild invalid.
    bool Derive(CKey& keyChild, uint256& ccChild, unsigned int nChild, const uint256& cc,
                const CPubKey& pubkey) const;
    bool Derive(CKey& keyChild, uint256& ccChild, unsigned int nChild, const uint256& cc) const
    {
        return Derive(keyChild, ccChild, nChild, cc, GetPubKey());
    }

    friend bool operator==(const CKey& a, const CKey& b)
    {
        return a.fCompressed == b.fCompressed && a.secret == b.secret;
    }

private:
    void Set(const unsigned char* vch, bool fCompressedIn);
    void Clear();

    bool fCompressed = false;
    SecureVector secret;  // empty, or the 32 bytes of a valid key
};
