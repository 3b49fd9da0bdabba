#include "script/checker.h"

#include "ecc_environment.h"
#include "keys/key.h"
#include "primitives/transaction.h"
#include "script/interpreter.h"
#include "script/sigcache.h"
#include "script/standard.h"

#include <gtest/gtest.h>

namespace
{

using Bytes = std::vector<unsigned char>;

CMutableTransaction Spend(unsigned int inputs)
{
    CMutableTransaction tx;
    for (unsigned int i = 0; i < inputs; ++i) tx.vin.emplace_back(uint256S("aa"), i);
    tx.vout.emplace_back(1000, CScript() << OP_1);
    return tx;
}

Bytes Sign(const CKey& key, const uint256& digest, int hashType)
{
    Bytes signature;
    EXPECT_TRUE(key.Sign(digest, signature));
    signature.push_back(hashType);
    return signature;
}

CKey NewKey()
{
    CKey key;
    key.MakeNewKey(true);
    return key;
}

TEST(TransactionSignatureChecker, AcceptsOnlyTheRightSignature)
{
    const CKey key = NewKey();
    const CPubKey pubkey = key.GetPubKey();
    const Bytes keyBytes(pubkey.begin(), pubkey.end());
    const CScript code = GetScriptForRawPubKey(pubkey);
    const CMutableTransaction mutableTx = Spend(2);
    const CTransaction tx(mutableTx);
    const SignatureHasher hasher(tx);

    for (const int hashType :
         {+SIGHASH_ALL, +SIGHASH_NONE, SIGHASH_SINGLE | SIGHASH_ANYONECANPAY}) {
        const Bytes signature = Sign(key, SignatureHash(code, tx, 0, hashType), hashType);
        const TransactionSignatureChecker checker(&tx, 0);
        EXPECT_TRUE(checker.CheckSig(signature, keyBytes, code));
        EXPECT_TRUE(checker.CheckSig(signature, keyBytes, code));
        EXPECT_FALSE(checker.CheckSig(signature, keyBytes, CScript(code) << OP_NOP));
        EXPECT_TRUE(
            TransactionSignatureChecker(&tx, 0, &hasher).CheckSig(signature, keyBytes, code));
        EXPECT_TRUE(
            MutableTransactionSignatureChecker(&mutableTx, 0).CheckSig(signature, keyBytes, code));
        EXPECT_FALSE(TransactionSignatureChecker(&tx, 1).CheckSig(signature, keyBytes, code));

        Bytes otherType = signature;
        otherType.back() ^= SIGHASH_ANYONECANPAY;
        EXPECT_FALSE(checker.CheckSig(otherType, keyBytes, code));
        EXPECT_FALSE(checker.CheckSig(signature, Bytes(33, 9), code));
        EXPECT_FALSE(checker.CheckSig({}, keyBytes, code));
    }

    // There is no second output: the digest is 1, and signatures of that count.
    const Bytes ofOne = Sign(key, uint256S("01"), SIGHASH_SINGLE);
    EXPECT_TRUE(TransactionSignatureChecker(&tx, 1).CheckSig(ofOne, keyBytes, code));
}

TEST(TransactionSignatureChecker, ComparesLockTimes)
{
    const struct {
        uint32_t txLock;
        uint32_t sequence;
        int64_t wanted;
        bool ok;
    } cases[] = {
        {100, 0, 100, true},
        {100, 0, 101, false},
        {100, 0xfffffffe, 0, true},
        {100, 0xffffffff, 0, false},
        {500000000, 0, 499999999, false},
        {499999999, 0, 500000000, false},
        {500000005, 0, 500000000, true},
        {0xffffffff, 0, 0xffffffff, true},
        {0xffffffff, 0, int64_t(1) << 32, false},
    };
    for (const auto& c : cases) {
        CMutableTransaction tx = Spend(1);
        tx.nLockTime = c.txLock;
        tx.vin[0].nSequence = c.sequence;
        EXPECT_EQ(MutableTransactionSignatureChecker(&tx, 0).CheckLockTime(CScriptNum(c.wanted)),
                  c.ok)
            << c.txLock << " " << c.wanted;
    }
}

TEST(TransactionSignatureChecker, ComparesSequences)
{
    constexpr uint32_t TIME = SEQUENCE_TIME_TYPE_BIT;
    const struct {
        int32_t version;
        uint32_t sequence;
        int64_t wanted;
        bool ok;
    } cases[] = {
        {2, 10, 10, true},
        {2, 10, 11, false},
        {1, 10, 10, false},
        {-1, 10, 10, true},  // the version counts as unsigned
        {2, 10 | SEQUENCE_DISABLE_BIT, 10, false},
        {2, TIME | 10, 10, false},
        {2, 10, TIME | 10, false},
        {2, TIME | 10, TIME | 10, true},
        {2, 10 | 1 << 20, 10, true},  // bits without a meaning
        {2, 10, 10 | 1 << 20, true},
    };
    for (const auto& c : cases) {
        CMutableTransaction tx = Spend(1);
        tx.nVersion = c.version;
        tx.vin[0].nSequence = c.sequence;
        EXPECT_EQ(MutableTransactionSignatureChecker(&tx, 0).CheckSequence(CScriptNum(c.wanted)),
                  c.ok)
            << c.version << " " << c.sequence << " " << c.wanted;
    }
}

TEST(SignatureCache, KeepsWhatThePoolVerifiedUntilTheBlock)
{
    const CKey key = NewKey();
    const CPubKey pubkey = key.GetPubKey();
    const Bytes keyBytes(pubkey.begin(), pubkey.end());
    const CScript code = GetScriptForRawPubKey(pubkey);
    const CTransaction tx(Spend(1));
    const uint256 digest = SignatureHash(code, tx, 0, SIGHASH_ALL);
    const Bytes signature = Sign(key, digest, SIGHASH_ALL);
    const Bytes der(signature.begin(), signature.end() - 1);

    CVerifiedSignatureCache& cache = CVerifiedSignatureCache::Get();
    const uint256 entry = cache.MakeEntry(digest, der, pubkey);
    const auto check = [&](const Bytes& sig, bool store) {
        return CachingTransactionSignatureChecker(&tx, 0, store).CheckSig(sig, keyBytes, code);
    };
    EXPECT_TRUE(check(signature, false));
    EXPECT_FALSE(cache.Contains(entry));
    EXPECT_TRUE(check(signature, true));
    EXPECT_TRUE(cache.Contains(entry));
    EXPECT_TRUE(check(signature, true));
    EXPECT_TRUE(cache.Contains(entry));
    EXPECT_TRUE(check(signature, false));
    EXPECT_FALSE(cache.Contains(entry));

    const size_t before = cache.size();
    Bytes bad = signature;
    bad[20] ^= 1;
    EXPECT_FALSE(check(bad, true));
    EXPECT_FALSE(check(bad, true));
    EXPECT_EQ(cache.size(), before);

    // What the cache says counts: the signature is not verified again.
    cache.Insert(cache.MakeEntry(digest, Bytes(bad.begin(), bad.end() - 1), pubkey));
    EXPECT_TRUE(check(bad, false));
    EXPECT_FALSE(check(bad, false));
}

TEST(SignatureCache, StaysWithinItsSize)
{
    const auto entry = [](uint32_t i) {
        uint256 result;
        const uint32_t mixed = i * 2654435761u;
        memcpy(result.data, &mixed, 4);
        memcpy(result.data + 28, &mixed, 4);
        return result;
    };
    CVerifiedSignatureCache cache(1);
    for (uint32_t i = 0; i < 50000; ++i) {
        cache.Insert(entry(i));
        ASSERT_TRUE(cache.Contains(entry(i)));
    }
    EXPECT_LE(cache.size(), (1u << 20) / 64);
    EXPECT_GT(cache.size(), (1u << 20) / 160);

    CVerifiedSignatureCache huge(INT64_MAX);
    huge.Insert(entry(1));
    EXPECT_EQ(huge.size(), 1u);
    for (const int size : {0, -1}) {
        CVerifiedSignatureCache none(size);
        none.Insert(entry(1));
        EXPECT_EQ(none.size(), 0u);
    }

    // Each cache has a salt of its own.
    EXPECT_NE(cache.MakeEntry(uint256(), {1}, CPubKey()),
              huge.MakeEntry(uint256(), {1}, CPubKey()));
}

}  // namespace
