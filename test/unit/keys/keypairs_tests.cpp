/*
 * Checks the search for key pairs whose public and private halves do not belong together.
 * FindMismatches gets a list of pairs and returns the places of the wrong ones in rising order.
 * Every test runs on a short and on a long list, and each builds its faults from the same matching
 * pairs.
 */
#include "keys/keypairs.h"

#include "test_keys.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <secp256k1.h>

#include <algorithm>
#include <string>

namespace
{

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<KeyPair> MakePairs(size_t count)
{
    std::vector<KeyPair> pairs;
    for (size_t i = 0; i < count; ++i) {
        // Each fifth key, from place 0 on, is uncompressed, so the lists mix both forms.
        const CKey key = KeyOf(std::to_string(i), i % 5 != 0);
        pairs.emplace_back(key.GetPubKey(), key);
    }
    return pairs;
}

// A few are looked at one by one, many together.
class KeyPairs : public testing::TestWithParam<size_t>
{
protected:
    std::vector<KeyPair> pairs = MakePairs(GetParam());
};
INSTANTIATE_TEST_SUITE_P(, KeyPairs, testing::Values(20, 1500));

TEST_P(KeyPairs, ThatBelongTogetherAreFine)
{
    EXPECT_THAT(FindMismatches(pairs), IsEmpty());
}

TEST_P(KeyPairs, InWhichOneIsWrongAreToldByTheirPlace)
{
    // Works on a copy, so the pairs stay intact and each call has exactly one wrong place.
    const auto changed = [this](size_t place, const CPubKey& pubkey, const CKey& key) {
        std::vector<KeyPair> result = pairs;
        result[place] = {pubkey, key};
        return result;
    };
    const auto& [pubkey, key] = pairs[7];
    EXPECT_THAT(FindMismatches(changed(7, KeyOf("other").GetPubKey(), key)), ElementsAre(7));
    EXPECT_THAT(FindMismatches(changed(7, pubkey, KeyOf("other"))), ElementsAre(7));
    EXPECT_THAT(FindMismatches(changed(7, pubkey, CKey())), ElementsAre(7));
    EXPECT_THAT(FindMismatches(changed(7, CPubKey(), key)), ElementsAre(7));

    // The same point in a form that no private key gives.
    const auto& [longPubkey, longKey] = pairs[5];
    std::vector<unsigned char> hybrid(longPubkey.begin(), longPubkey.end());
    // Hybrid keys start with 6 for an even y and 7 for an odd one, and the last byte of the long
    // form tells which.
    hybrid[0] = 6 + (hybrid.back() & 1);
    ASSERT_TRUE(CPubKey(hybrid).IsFullyValid());
    EXPECT_THAT(FindMismatches(changed(5, CPubKey(hybrid), longKey)), ElementsAre(5));
}

// Whoever swaps two public keys changes no sum in which both stand.
TEST_P(KeyPairs, ThatMakeUpForEachOtherAreFound)
{
    // Each round must name both places, so an answer that varied between calls would show.
    for (int i = 0; i < 10; ++i) {
        std::swap(pairs[11].first, pairs[12].first);
        EXPECT_THAT(FindMismatches(pairs), ElementsAre(11, 12));
        std::swap(pairs[11].first, pairs[12].first);
    }
}

// The sum of both has no public key.
TEST_P(KeyPairs, WithAKeyAndItsNegativeAreFine)
{
    for (size_t i = 0; i < 10; ++i) {
        const CKey& key = pairs[2 * i].second;
        std::vector<unsigned char> secret(key.begin(), key.end());
        ASSERT_TRUE(secp256k1_ec_seckey_negate(secp256k1_context_static, secret.data()));
        CKey negative;
        negative.Set(secret.begin(), secret.end(), true);
        // Pairs 0 to 19 become ten couples of a secret and its negative, which is why a list needs
        // at least 20 entries. The public points of a couple add up to infinity, which has no
        // encoding.
        pairs[2 * i + 1] = {negative.GetPubKey(), negative};
    }
    EXPECT_THAT(FindMismatches(pairs), IsEmpty());
}

}  // namespace
