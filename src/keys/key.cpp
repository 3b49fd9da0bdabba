#include "keys/key.h"

#include "crypto/hash.h"
#include "keys/ecc_context.h"
#include "util/random.h"

#include <secp256k1.h>
#include <secp256k1_recovery.h>

#include <algorithm>
#include <cassert>
#include <cstring>
#include <string_view>
#include <utility>

namespace
{

// The DER form: this, the 32 key bytes, the curve, the compressed public key. It is the same for
// uncompressed keys.
constexpr unsigned char DER_BEGIN[] = {0x30, 0x81, 0xD3, 0x02, 0x01, 0x01, 0x04, 0x20};
// clang-format off
constexpr unsigned char DER_CURVE[] = {
    0xA0, 0x81, 0x85, 0x30, 0x81, 0x82, 0x02, 0x01, 0x01,
    // a prime field, p
    0x30, 0x2C, 0x06, 0x07, 0x2A, 0x86, 0x48, 0xCE, 0x3D, 0x01, 0x01, 0x02, 0x21, 0x00,
    0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF,
    0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFE, 0xFF, 0xFF, 0xFC, 0x2F,
    // a = 0, b = 7
    0x30, 0x06, 0x04, 0x01, 0x00, 0x04, 0x01, 0x07,
    // G, compressed
    0x04, 0x21, 0x02,
    0x79, 0xBE, 0x66, 0x7E, 0xF9, 0xDC, 0xBB, 0xAC, 0x55, 0xA0, 0x62, 0x95, 0xCE, 0x87, 0x0B, 0x07,
    0x02, 0x9B, 0xFC, 0xDB, 0x2D, 0xCE, 0x28, 0xD9, 0x59, 0xF2, 0x81, 0x5B, 0x16, 0xF8, 0x17, 0x98,
    // n
    0x02, 0x21, 0x00,
    0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFE,
    0xBA, 0xAE, 0xDC, 0xE6, 0xAF, 0x48, 0xA0, 0x3B, 0xBF, 0xD2, 0x5E, 0x8C, 0xD0, 0x36, 0x41, 0x41,
    // cofactor 1, then the public key as a bit string
    0x02, 0x01, 0x01, 0xA1, 0x24, 0x03, 0x22, 0x00};
// clang-format on

secp256k1_pubkey CreatePubKey(const CKey& key)
{
    assert(key.IsValid());
    secp256k1_pubkey pubkey;
    const bool created = secp256k1_ec_pubkey_create(secp256k1_context_sign, &pubkey, key.begin());
    assert(created && "secp256k1_ec_pubkey_create");
    return pubkey;
}

size_t Serialize(const secp256k1_pubkey& pubkey, bool fCompressed, unsigned char* out)
{
    size_t length = fCompressed ? CPubKey::COMPRESSED_SIZE : CPubKey::MAX_SIZE;
    secp256k1_ec_pubkey_serialize(
        secp256k1_context_sign, out, &length, &pubkey,
        fCompressed ? SECP256K1_EC_COMPRESSED : SECP256K1_EC_UNCOMPRESSED);
    return length;
}

// The 32 key bytes of a DER private key, or nothing when its head is malformed.
SecureVector ReadSecret(const CPrivKey& der)
{
    const unsigned char* pos = der.data();
    const unsigned char* end = pos + der.size();
    if (end - pos < 2 || pos[0] != 0x30 || !(pos[1] & 0x80)) return {};
    const int lengthBytes = pos[1] & 0x7F;
    pos += 2;
    if (lengthBytes < 1 || lengthBytes > 2 || end - pos < lengthBytes) return {};
    const int length = lengthBytes == 1 ? pos[0] : pos[0] << 8 | pos[1];
    pos += lengthBytes;
    if (end - pos < length) return {};

    constexpr unsigned char HEAD[] = {0x02, 0x01, 0x01, 0x04};
    if (end - pos < 5 || std::memcmp(pos, HEAD, 4) != 0) return {};
    const unsigned int secretLength = pos[4];
    pos += 5;
    if (secretLength > CKey::SIZE || end - pos < secretLength) return {};
    SecureVector secret(CKey::SIZE);
    std::copy(pos, pos + secretLength, secret.end() - secretLength);
    return secret;
}

}  // namespace

bool CKey::Check(const unsigned char* vch)
{
    return secp256k1_ec_seckey_verify(secp256k1_context_static, vch);
}

void CKey::Set(const unsigned char* vch, bool fCompressedIn)
{
    secret = Check(vch) ? SecureVector(vch, vch + SIZE) : SecureVector();
    fCompressed = fCompressedIn;
}

void CKey::Clear()
{
    secret = SecureVector();
}

void CKey::MakeNewKey(bool fCompressedIn)
{
    RandAddSeedPerfmon();
    SecureVector random(SIZE);
    do {
        GetRandBytes(random.data(), SIZE);
    } while (!Check(random.data()));
    secret = std::move(random);
    fCompressed = fCompressedIn;
}

CPrivKey CKey::GetPrivKey() const
{
    unsigned char pubkey[CPubKey::COMPRESSED_SIZE];
    Serialize(CreatePubKey(*this), true, pubkey);

    CPrivKey der;
    der.reserve(sizeof(DER_BEGIN) + SIZE + sizeof(DER_CURVE) + sizeof(pubkey));
    der.insert(der.end(), std::begin(DER_BEGIN), std::end(DER_BEGIN));
    der.insert(der.end(), begin(), end());
    der.insert(der.end(), std::begin(DER_CURVE), std::end(DER_CURVE));
    der.insert(der.end(), std::begin(pubkey), std::end(pubkey));
    return der;
}

CPubKey CKey::GetPubKey() const
{
    unsigned char bytes[CPubKey::MAX_SIZE];
    const size_t length = Serialize(CreatePubKey(*this), fCompressed, bytes);
    return CPubKey(bytes, bytes + length);
}

bool CKey::Sign(const uint256& hash, std::vector<unsigned char>& vchSig, uint32_t test_case) const
{
    if (!IsValid()) return false;
    unsigned char extra[32] = {};
    for (int i = 0; i < 4; ++i) extra[i] = test_case >> 8 * i;

    secp256k1_ecdsa_signature sig;
    const bool made =
        secp256k1_ecdsa_sign(secp256k1_context_sign, &sig, hash.begin(), begin(),
                             secp256k1_nonce_function_rfc6979, test_case ? extra : nullptr);
    assert(made && "secp256k1_ecdsa_sign");

    size_t length = 72;
    vchSig.resize(length);
    secp256k1_ecdsa_signature_serialize_der(secp256k1_context_sign, vchSig.data(), &length, &sig);
    vchSig.resize(length);
    return true;
}

bool CKey::SignCompact(const uint256& hash, std::vector<unsigned char>& vchSig) const
{
    if (!IsValid()) return false;
    secp256k1_ecdsa_recoverable_signature sig;
    const bool made =
        secp256k1_ecdsa_sign_recoverable(secp256k1_context_sign, &sig, hash.begin(), begin(),
                                         secp256k1_nonce_function_rfc6979, nullptr);
    assert(made && "secp256k1_ecdsa_sign_recoverable");

    int recoveryId = -1;
    vchSig.resize(65);
    secp256k1_ecdsa_recoverable_signature_serialize_compact(secp256k1_context_sign, &vchSig[1],
                                                            &recoveryId, &sig);
    vchSig[0] = 27 + recoveryId + (fCompressed ? 4 : 0);
    return true;
}

bool CKey::VerifyPubKey(const CPubKey& pubkey) const
{
    if (pubkey.IsCompressed() != fCompressed) return false;
    constexpr std::string_view TEXT = "Quenary key verification\n";
    unsigned char random[8];
    GetRandBytes(random, sizeof(random));
    uint256 hash;
    CHash256()
        .Write(reinterpret_cast<const unsigned char*>(TEXT.data()), TEXT.size())
        .Write(random, sizeof(random))
        .Finalize(hash.begin());
    std::vector<unsigned char> vchSig;
    return Sign(hash, vchSig) && pubkey.Verify(hash, vchSig);
}

bool CKey::Load(const CPrivKey& privkey, const CPubKey& pubkey, bool fSkipCheck)
{
    const SecureVector bytes = ReadSecret(privkey);
    Set(bytes.begin(), bytes.end(), pubkey.IsCompressed());
    return IsValid() && (fSkipCheck || VerifyPubKey(pubkey));
}

bool CKey::Derive(CKey& keyChild, uint256& ccChild, unsigned int nChild, const uint256& cc,
                  const CPubKey& pubkey) const
{
    assert(IsValid() && IsCompressed());
    SecureVector out(64);
    if (nChild >> 31) {
        BIP32Hash(cc, nChild, 0, begin(), out.data());
    } else {
        assert(pubkey.IsCompressed());
        BIP32Hash(cc, nChild, pubkey[0], pubkey.begin() + 1, out.data());
    }
    std::copy(out.begin() + 32, out.end(), ccChild.begin());

    SecureVector child = secret;
    if (!secp256k1_ec_seckey_tweak_add(secp256k1_context_sign, child.data(), out.data())) {
        child = SecureVector();
    }
    keyChild.secret = std::move(child);
    keyChild.fCompressed = true;
    return keyChild.IsValid();
}
