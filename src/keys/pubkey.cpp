#include "keys/pubkey.h"

#include "crypto/hash.h"
#include "keys/ecc_context.h"

#include <secp256k1.h>
#include <secp256k1_recovery.h>

#include <cassert>
#include <cstddef>

namespace
{

bool Parse(const CPubKey& key, secp256k1_pubkey& pubkey)
{
    assert(secp256k1_context_verify != nullptr);
    return key.IsValid() &&
           secp256k1_ec_pubkey_parse(secp256k1_context_verify, &pubkey, key.data(), key.size());
}

CPubKey Encode(const secp256k1_pubkey& pubkey, bool fCompressed)
{
    unsigned char bytes[CPubKey::MAX_SIZE];
    size_t length = sizeof(bytes);
    secp256k1_ec_pubkey_serialize(
        secp256k1_context_verify, bytes, &length, &pubkey,
        fCompressed ? SECP256K1_EC_COMPRESSED : SECP256K1_EC_UNCOMPRESSED);
    return CPubKey(bytes, bytes + length);
}

// The structure of a DER signature, read as loosely as old transactions need it.
class LaxReader
{
public:
    explicit LaxReader(const std::vector<unsigned char>& sig)
        : pos(sig.data()), end(pos + sig.size())
    {
    }

    // The sequence's length may be anything that is there.
    bool SkipHead()
    {
        if (Left() < 2 || pos[0] != 0x30) return false;
        const size_t more = pos[1] & 0x80 ? pos[1] & 0x7F : 0;
        pos += 2;
        if (more > Left()) return false;
        pos += more;
        return true;
    }

    // Writes the number right-aligned to 32 bytes; fits tells whether it has no more of them.
    bool ReadInteger(unsigned char* out, bool& fits)
    {
        if (Left() < 2 || pos[0] != 0x02) return false;
        size_t length = pos[1];
        pos += 2;
        if (length & 0x80) {
            size_t more = length & 0x7F;
            if (more > Left()) return false;
            for (; more > 0 && *pos == 0; --more) ++pos;
            if (more > 7) return false;
            for (length = 0; more > 0; --more) length = length << 8 | *pos++;
        }
        if (length > Left()) return false;
        const unsigned char* next = pos + length;
        while (pos < next && *pos == 0) ++pos;
        fits = next - pos <= 32;
        if (fits) std::copy(pos, next, out + 32 - (next - pos));
        pos = next;
        return true;
    }

private:
    size_t Left() const { return end - pos; }

    const unsigned char* pos;
    const unsigned char* end;
};

// False only when the structure is broken. Numbers out of range give r = s = 0, which verifies
// nothing.
bool ParseLax(const std::vector<unsigned char>& vchSig, secp256k1_ecdsa_signature& sig)
{
    unsigned char compact[64] = {};
    secp256k1_ecdsa_signature_parse_compact(secp256k1_context_verify, &sig, compact);

    LaxReader reader(vchSig);
    bool rFits, sFits;
    if (!reader.SkipHead() || !reader.ReadInteger(compact, rFits) ||
        !reader.ReadInteger(compact + 32, sFits)) {
        return false;
    }
    if (!rFits || !sFits ||
        !secp256k1_ecdsa_signature_parse_compact(secp256k1_context_verify, &sig, compact)) {
        const unsigned char zero[64] = {};
        secp256k1_ecdsa_signature_parse_compact(secp256k1_context_verify, &sig, zero);
    }
    return true;
}

}  // namespace

CKeyID CPubKey::GetID() const
{
    return CKeyID(Hash160(begin(), end()));
}

bool CPubKey::Verify(const uint256& hash, const std::vector<unsigned char>& vchSig) const
{
    secp256k1_pubkey pubkey;
    secp256k1_ecdsa_signature sig;
    if (!Parse(*this, pubkey) || !ParseLax(vchSig, sig)) return false;
    secp256k1_ecdsa_signature_normalize(secp256k1_context_verify, &sig, &sig);
    return secp256k1_ecdsa_verify(secp256k1_context_verify, &sig, hash.begin(), &pubkey);
}

bool CPubKey::CheckLowS(const std::vector<unsigned char>& vchSig)
{
    secp256k1_ecdsa_signature sig;
    return ParseLax(vchSig, sig) &&
           !secp256k1_ecdsa_signature_normalize(secp256k1_context_verify, nullptr, &sig);
}

bool CPubKey::RecoverCompact(const uint256& hash, const std::vector<unsigned char>& vchSig)
{
    if (vchSig.size() != 65) return false;
    const int header = vchSig[0] - 27;
    secp256k1_pubkey pubkey;
    secp256k1_ecdsa_recoverable_signature sig;
    if (!secp256k1_ecdsa_recoverable_signature_parse_compact(secp256k1_context_verify, &sig,
                                                             &vchSig[1], header & 3) ||
        !secp256k1_ecdsa_recover(secp256k1_context_verify, &pubkey, &sig, hash.begin())) {
        return false;
    }
    *this = Encode(pubkey, header & 4);
    return true;
}

bool CPubKey::IsCanonicalCompact(const std::vector<unsigned char>& vchSig)
{
    secp256k1_ecdsa_signature sig;
    return vchSig.size() == 65 && vchSig[0] >= 27 && vchSig[0] <= 34 &&
           secp256k1_ecdsa_signature_parse_compact(secp256k1_context_verify, &sig, &vchSig[1]) &&
           !secp256k1_ecdsa_signature_normalize(secp256k1_context_verify, nullptr, &sig);
}

bool CPubKey::IsFullyValid() const
{
    secp256k1_pubkey pubkey;
    return Parse(*this, pubkey);
}

bool CPubKey::Decompress()
{
    secp256k1_pubkey pubkey;
    if (!Parse(*this, pubkey)) return false;
    *this = Encode(pubkey, false);
    return true;
}
