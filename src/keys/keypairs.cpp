#include "keys/keypairs.h"

#include "keys/ecc_context.h"
#include "util/random.h"

#include <secp256k1.h>

#include <algorithm>

namespace
{

// Below this number the sums cost more than they save.
constexpr size_t MANY = 1000;

// A random byte names a sum.
constexpr size_t SUMS = 256;
constexpr size_t SUMS_OF_EACH = 12;

struct Sum {
    SecureVector secret;
    std::vector<const secp256k1_pubkey*> points;

    // False when the secrets add up to zero.
    bool Add(const CKey& key, const secp256k1_pubkey& point)
    {
        points.push_back(&point);
        if (!secret.empty()) {
            return secp256k1_ec_seckey_tweak_add(secp256k1_context_sign, secret.data(),
                                                 key.begin());
        }
        secret.assign(key.begin(), key.end());
        return true;
    }
    bool Fits() const
    {
        if (points.empty()) return true;
        secp256k1_pubkey sum, made;
        return secp256k1_ec_pubkey_combine(secp256k1_context_sign, &sum, points.data(),
                                           points.size()) &&
               secp256k1_ec_pubkey_create(secp256k1_context_sign, &made, secret.data()) &&
               secp256k1_ec_pubkey_cmp(secp256k1_context_sign, &sum, &made) == 0;
    }
};

// False says nothing about a single pair.
bool AllFit(std::span<const KeyPair> pairs)
{
    std::vector<unsigned char> chance(pairs.size() * SUMS_OF_EACH);
    GetRandBytes(chance.data(), static_cast<int>(chance.size()));
    std::vector<secp256k1_pubkey> points(pairs.size());
    std::vector<Sum> sums(SUMS);
    for (size_t i = 0; i < pairs.size(); ++i) {
        const auto& [pubkey, key] = pairs[i];
        // A third form of the same point, which no private key gives, is a wrong one.
        const bool fForm = pubkey.IsCompressed() == key.IsCompressed() && pubkey[0] <= 4;
        if (!key.IsValid() || !fForm ||
            !secp256k1_ec_pubkey_parse(secp256k1_context_sign, &points[i], pubkey.begin(),
                                       pubkey.size())) {
            return false;
        }
        for (size_t n = 0; n < SUMS_OF_EACH; ++n) {
            if (!sums[chance[i * SUMS_OF_EACH + n]].Add(key, points[i])) return false;
        }
    }
    return std::ranges::all_of(sums, &Sum::Fits);
}

}  // namespace

std::vector<size_t> FindMismatches(std::span<const KeyPair> pairs)
{
    std::vector<size_t> found;
    if (pairs.size() >= MANY && AllFit(pairs)) return found;
    for (size_t i = 0; i < pairs.size(); ++i) {
        const auto& [pubkey, key] = pairs[i];
        if (!key.IsValid() || key.GetPubKey() != pubkey) found.push_back(i);
    }
    return found;
}
