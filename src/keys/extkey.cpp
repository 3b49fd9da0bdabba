#include "keys/extkey.h"

#include "crypto/hmac.h"
#include "util/allocators.h"

#include <algorithm>
#include <cassert>

namespace
{

// Everything but the key itself, which starts at byte 41.
template <typename ExtKey>
void EncodePlace(const ExtKey& key, unsigned char* code)
{
    code[0] = key.nDepth;
    std::copy(key.vchFingerprint.begin(), key.vchFingerprint.end(), code + 1);
    for (int i = 0; i < 4; ++i) code[5 + i] = key.nChild >> (24 - 8 * i);
    std::copy(key.chaincode.begin(), key.chaincode.end(), code + 9);
}

}  // namespace

void CExtPubKey::Encode(unsigned char code[BIP32_EXTKEY_SIZE]) const
{
    assert(pubkey.IsCompressed());
    EncodePlace(*this, code);
    std::copy(pubkey.begin(), pubkey.end(), code + 41);
}

void CExtPubKey::Decode(const unsigned char code[BIP32_EXTKEY_SIZE])
{
    nDepth = code[0];
    std::copy(code + 1, code + 5, vchFingerprint.begin());
    nChild = 0;
    for (int i = 0; i < 4; ++i) nChild = nChild << 8 | code[5 + i];
    std::copy(code + 9, code + 41, chaincode.begin());
    pubkey.Set(code + 41, code + BIP32_EXTKEY_SIZE);
}

void CExtKey::SetMaster(const unsigned char* seed, unsigned int nSeedLen)
{
    // The key text that BIP32 fixes for the root.
    constexpr unsigned char ROOT[] = {0x42, 0x69, 0x74, 0x63, 0x6F, 0x69,
                                      0x6E, 0x20, 0x73, 0x65, 0x65, 0x64};
    SecureVector out(64);
    CHMAC_SHA512(ROOT, sizeof(ROOT)).Write(seed, nSeedLen).Finalize(out.data());
    key.Set(out.begin(), out.begin() + 32, true);
    std::copy(out.begin() + 32, out.end(), chaincode.begin());
    nDepth = 0;
    nChild = 0;
    vchFingerprint = {};
}

bool CExtKey::Derive(CExtKey& out, unsigned int nChildIn) const
{
    if (!key.IsValid()) {
        out.key = CKey();
        return false;
    }
    return Derive(out, nChildIn, key.GetPubKey());
}

bool CExtKey::Derive(CExtKey& out, unsigned int nChildIn, const CPubKey& pubkey) const
{
    const CKeyID id = pubkey.GetID();
    std::copy(id.begin(), id.begin() + 4, out.vchFingerprint.begin());
    out.nDepth = nDepth + 1;
    out.nChild = nChildIn;
    return key.Derive(out.key, out.chaincode, nChildIn, chaincode, pubkey);
}

CExtPubKey CExtKey::Neuter() const
{
    return {nDepth, vchFingerprint, nChild, chaincode, key.GetPubKey()};
}

void CExtKey::Encode(unsigned char code[BIP32_EXTKEY_SIZE]) const
{
    assert(key.IsValid());
    EncodePlace(*this, code);
    code[41] = 0;
    std::copy(key.begin(), key.end(), code + 42);
}
