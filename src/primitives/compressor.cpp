/*
 * Shrinks common script shapes and amounts for storage and restores them. Compress tries the
 * shapes in turn and writes a kind byte with a hash or x coordinate. Reading goes the other way:
 * GetSpecialSize tells how many bytes follow the kind, and Decompress rebuilds the full script
 * from them. The amount functions are a separate pair without state.
 */
#include "primitives/compressor.h"

#include <algorithm>

#include "keys/pubkey.h"

namespace
{
enum Kind : unsigned int {
    KEY_HASH = 0,
    SCRIPT_HASH = 1,
    // 2 and 3: a compressed key's own first byte. 4 and 5: an uncompressed key, by its lowest bit.
    EVEN_KEY = 2,
    EVEN_UNCOMPRESSED_KEY = 4,
    ODD_UNCOMPRESSED_KEY = 5,
};

constexpr unsigned int HASH_BYTES = 20;
constexpr unsigned int COORDINATE_BYTES = 32;
}  // namespace

bool CScriptCompressor::IsToKeyID(CKeyID& hash) const
{
    if (!script.IsPayToPublicKeyHash()) return false;
    // The hash starts after OP_DUP, OP_HASH160 and the push length.
    std::copy_n(script.begin() + 3, HASH_BYTES, hash.begin());
    return true;
}

bool CScriptCompressor::IsToPubKey(CPubKey& pubkey) const
{
    // 35 bytes are the push length 33, the key and OP_CHECKSIG; the key's first byte must be 2 or
    // 3 because it becomes the kind.
    const bool compressed = script.size() == 35 && script[0] == 33 && script[34] == OP_CHECKSIG &&
                            (script[1] == 2 || script[1] == 3);
    const bool uncompressed =
        script.size() == 67 && script[0] == 65 && script[66] == OP_CHECKSIG && script[1] == 4;
    if (!compressed && !uncompressed) return false;
    pubkey.Set(script.begin() + 1, script.end() - 1);
    // A compressed key is stored whole, so it needs no curve check to come back unchanged.
    return compressed || pubkey.IsFullyValid();
}

bool CScriptCompressor::Compress(std::vector<unsigned char>& out) const
{
    CKeyID keyID;
    CPubKey pubkey;
    if (IsToKeyID(keyID)) {
        out.assign(1, KEY_HASH);
        out.insert(out.end(), keyID.begin(), keyID.end());
    } else if (script.IsPayToScriptHash()) {
        out.assign(1, SCRIPT_HASH);
        out.insert(out.end(), script.begin() + 2, script.begin() + 2 + HASH_BYTES);
    } else if (IsToPubKey(pubkey)) {
        // Byte 64 ends the y coordinate, so its lowest bit is y's parity: kind 4 when even, 5 when
        // odd.
        out.assign(1, pubkey.IsCompressed() ? pubkey[0] : EVEN_UNCOMPRESSED_KEY | (pubkey[64] & 1));
        out.insert(out.end(), pubkey.begin() + 1, pubkey.begin() + 1 + COORDINATE_BYTES);
    } else {
        return false;
    }
    return true;
}

unsigned int CScriptCompressor::GetSpecialSize(unsigned int nKind)
{
    if (nKind <= SCRIPT_HASH) return HASH_BYTES;
    return nKind <= ODD_UNCOMPRESSED_KEY ? COORDINATE_BYTES : 0;
}

bool CScriptCompressor::Decompress(unsigned int nKind, const std::vector<unsigned char>& in)
{
    CScript result;
    if (nKind == KEY_HASH) {
        result << OP_DUP << OP_HASH160 << in << OP_EQUALVERIFY << OP_CHECKSIG;
    } else if (nKind == SCRIPT_HASH) {
        result << OP_HASH160 << in << OP_EQUAL;
    } else if (nKind <= ODD_UNCOMPRESSED_KEY) {
        const bool uncompressed = nKind >= EVEN_UNCOMPRESSED_KEY;
        // Kinds 4 and 5 become the prefixes 2 and 3 of a compressed key, from which the missing y
        // is computed.
        std::vector<unsigned char> key(1, uncompressed ? nKind - 2 : nKind);
        key.insert(key.end(), in.begin(), in.end());
        if (uncompressed) {
            CPubKey pubkey(key);
            if (!pubkey.Decompress()) return false;
            key.assign(pubkey.begin(), pubkey.end());
        }
        result << key << OP_CHECKSIG;
    } else {
        return false;
    }
    script = std::move(result);
    return true;
}

// A number without its trailing zeros, then how many there were. With fewer than nine zeros the
// last digit is not 0, so it needs only nine values.
uint64_t CTxOutCompressor::CompressAmount(uint64_t n)
{
    if (n == 0) return 0;
    int zeros = 0;
    for (; n % 10 == 0 && zeros < 9; ++zeros) n /= 10;
    if (zeros == 9) return 1 + (n - 1) * 10 + 9;
    // 150,000,000 is 15 with 7 zeros: 15 / 10 * 9 + 5 - 1 = 13, and 1 + 13 * 10 + 7 = 138.
    return 1 + (n / 10 * 9 + n % 10 - 1) * 10 + zeros;
}

uint64_t CTxOutCompressor::DecompressAmount(uint64_t x)
{
    if (x == 0) return 0;
    --x;
    int zeros = x % 10;
    x /= 10;
    // For 138, x is now 13 and zeros 7: 13 / 9 * 10 + 13 % 9 + 1 = 15, then seven zeros go back
    // on.
    uint64_t n = zeros == 9 ? x + 1 : x / 9 * 10 + x % 9 + 1;
    for (; zeros > 0; --zeros) n *= 10;
    return n;
}
