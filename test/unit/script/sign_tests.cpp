/*
 * Signs inputs with real keys and checks the results with the script verifier. The Signing fixture
 * holds three keys, a transaction with two inputs and a two-of-three multisig script. SignWith
 * signs input 0 with chosen keys and leaves the result in the shared transaction, so a later call
 * overwrites it. On top of this the tests cover complete and partial signing, placeholder
 * signatures and the merging of two input scripts. The last test asks which outputs a store counts
 * as its own or as watched.
 */
#include "script/sign.h"

#include "assemble.h"
#include "ecc_environment.h"
#include "keys/key.h"
#include "primitives/transaction.h"
#include "script/ismine.h"
#include "script/keystore.h"
#include "script/standard.h"

#include <gtest/gtest.h>

namespace
{

using Bytes = std::vector<unsigned char>;

CScript ToScriptHash(const CScript& redeem)
{
    return GetScriptForDestination(CScriptID(redeem));
}

// Gives the script as plain data, to compare it with a stack element or to push it as one.
Bytes ToBytes(const CScript& script)
{
    return Bytes(script.begin(), script.end());
}

// A key store filled from the fixture's array by index, so a test can say which signers are
// present. An empty list gives a store without keys.
class Store : public CBasicKeyStore
{
public:
    Store(const CKey* keys, std::initializer_list<int> which)
    {
        for (const int i : which) AddKey(keys[i]);
    }
};

// Three keys, and a transaction whose input 0 is signed.
class Signing : public testing::Test
{
protected:
    Signing()
    {
        for (CKey& key : keys) {
            // The third key is uncompressed, so both key forms take part in signing and in the
            // multisig.
            key.MakeNewKey(&key != &keys[2]);
            pubkeys.push_back(key.GetPubKey());
        }
        tx.vin.emplace_back(uint256S("aa"), 0);
        tx.vin.emplace_back(uint256S("aa"), 1);
        tx.vout.emplace_back(1000, CScript() << OP_1, 0);
        // Must follow the loop, which fills pubkeys. Any two of the three keys can spend it.
        multisig = GetScriptForMultisig(2, pubkeys);
    }

    // The elements of an input script.
    static std::vector<Bytes> Elements(const CScript& script)
    {
        std::vector<Bytes> stack;
        // Runs the script with no flags and the base checker, which is enough for scripts that
        // just push data.
        EXPECT_TRUE(EvalScript(stack, script, 0, BaseSignatureChecker()));
        return stack;
    }
    CScript SignWith(std::initializer_list<int> which, const CScript& scriptPubKey)
    {
        Store store(keys, which);
        store.AddCScript(multisig);
        // The result is ignored on purpose: with too few keys it is false, yet the partial script
        // is what the callers want. The redeem script was added above so that the script-hash form
        // can be signed too.
        SignSignature(store, scriptPubKey, tx, 0, SIGHASH_ALL);
        return tx.vin[0].scriptSig;
    }
    bool Verifies(const CScript& scriptSig, const CScript& scriptPubKey) const
    {
        return VerifyScript(scriptSig, scriptPubKey, STANDARD_VERIFY_FLAGS,
                            MutableTransactionSignatureChecker(&tx, 0));
    }

    CKey keys[3];
    std::vector<CPubKey> pubkeys;
    // Signatures stay valid when scriptSig of input 0 is replaced, because the digest does not
    // cover the old input script.
    CMutableTransaction tx;
    CScript multisig;
};

TEST_F(Signing, SpendsEveryStandardKind)
{
    const CScript toKey = GetScriptForRawPubKey(pubkeys[0]);
    const CScript toKeyHash = GetScriptForDestination(pubkeys[2].GetID());
    Store store(keys, {0, 1, 2});
    for (const CScript& script : {toKey, toKeyHash, multisig}) {
        // Needed for the script-hash form of the same script, which cannot be signed without its
        // redeem script.
        store.AddCScript(script);
        for (const CScript& output : {script, ToScriptHash(script)}) {
            // The plus turns the enum value into an int, so that both list entries have one type.
            for (const int hashType : {+SIGHASH_ALL, SIGHASH_ALL | SIGHASH_ANYONECANPAY}) {
                EXPECT_TRUE(SignSignature(store, output, tx, 0, hashType));
                EXPECT_TRUE(Verifies(tx.vin[0].scriptSig, output));
                // Copied because the next call, made without keys, writes to the same scriptSig.
                const CScript without = tx.vin[0].scriptSig;
                EXPECT_FALSE(SignSignature(Store(keys, {}), output, tx, 0, hashType));
                // The signature was made for input 0, so the same script must fail for input 1.
                EXPECT_FALSE(VerifyScript(without, output, STANDARD_VERIFY_FLAGS,
                                          MutableTransactionSignatureChecker(&tx, 1)));
            }
        }
    }
    for (const char* text : {"", "RETURN", "1"}) {
        EXPECT_FALSE(SignSignature(store, Assemble(text), tx, 0, SIGHASH_ALL));
    }
}

TEST_F(Signing, KeepsWhatItCouldSign)
{
    const CScript output = ToScriptHash(multisig);
    // One key of the two needed gives three elements: the empty extra element that CHECKMULTISIG
    // consumes, one signature, and the redeem script.
    const std::vector<Bytes> partly = Elements(SignWith({1}, output));
    ASSERT_EQ(partly.size(), 3u);
    EXPECT_TRUE(partly[0].empty());
    EXPECT_EQ(partly[2], ToBytes(multisig));

    // No more signatures than needed, from the first keys.
    EXPECT_EQ(SignWith({0, 1, 2}, multisig), SignWith({0, 1}, multisig));

    Store store(keys, {0, 1, 2});
    // This store has the keys but not the redeem script, so it cannot tell what to sign. The input
    // script left by the calls above is cleared.
    EXPECT_FALSE(SignSignature(store, output, tx, 0, SIGHASH_ALL));
    EXPECT_TRUE(tx.vin[0].scriptSig.empty());

    // Script hashes are looked into once only.
    store.AddCScript(multisig);
    // Makes the outer redeem script known, so what stops the signing is the second script hash and
    // not a missing script. The outer redeem script is still pushed.
    store.AddCScript(output);
    EXPECT_FALSE(SignSignature(store, ToScriptHash(output), tx, 0, SIGHASH_ALL));
    EXPECT_EQ(Elements(tx.vin[0].scriptSig).back(), ToBytes(output));
}

TEST_F(Signing, PlaceholdersNeedNoPrivateKeys)
{
    const CScript output = GetScriptForDestination(pubkeys[0].GetID());
    CBasicKeyStore store;
    CScript scriptSig;
    // The output holds just a key hash, and the empty store cannot supply the public key for it.
    EXPECT_FALSE(ProduceSignature(DummySignatureCreator(&store), output, scriptSig));
    // Watching the pay-to-key script gives the store the public key, which is enough for a
    // placeholder.
    store.AddWatchOnly(GetScriptForRawPubKey(pubkeys[0]));
    EXPECT_TRUE(ProduceSignature(DummySignatureCreator(&store), output, scriptSig));
    // A push byte with 72 bytes of signature, then a push byte with the 33 bytes of a compressed
    // key.
    EXPECT_EQ(scriptSig.size(), 73u + 34u);
}

TEST_F(Signing, CombinesMultisignatures)
{
    for (const CScript& output : {multisig, ToScriptHash(multisig)}) {
        const CScript by0 = SignWith({0}, output);
        const CScript by2 = SignWith({2}, output);
        const CScript by12 = SignWith({1, 2}, output);
        const CScript by01 = SignWith({0, 1}, output);
        // Copied once the signing above is done. Later changes to tx do not reach it.
        const CTransaction fixed(tx);
        const auto combine = [&](const CScript& a, const CScript& b) {
            return CombineSignatures(output, fixed, 0, a, b);
        };
        // Signatures are put in the order of their keys, so the order of the arguments does not
        // matter.
        EXPECT_EQ(combine(by2, by0), combine(by0, by2));
        EXPECT_TRUE(Verifies(combine(by2, by0), output));
        // Three signatures: those of the first keys stay.
        EXPECT_EQ(combine(by12, by0), by01);
        // The bare multisig grows by one byte, an empty element in place of the missing signature.
        // The script-hash form keeps its size.
        EXPECT_EQ(combine(by0, CScript()).size(), by0.size() + (output == multisig));
        // The same signature twice still counts as one of the two needed.
        EXPECT_FALSE(Verifies(combine(by0, by0), output));
        // For another input they are worth nothing.
        const CScript nothing = CombineSignatures(output, fixed, 1, by12, by0);
        // Both signatures fail the check for input 1 and are dropped, which leaves the extra
        // element and two empty places. The script-hash form has its redeem script after these.
        const std::vector<Bytes> elements = Elements(nothing);
        for (int i = 0; i < 3; ++i) EXPECT_TRUE(elements.at(i).empty());
    }
    const CScript unsignedScript = Assemble("0 0 0");
    EXPECT_EQ(CombineSignatures(multisig, CTransaction(tx), 0, unsignedScript, unsignedScript),
              unsignedScript);
}

TEST_F(Signing, CombinesTheOtherKinds)
{
    const CTransaction fixed(tx);
    const CScript toKey = GetScriptForRawPubKey(pubkeys[0]);
    // An input script with the redeem script alone and no signature yet.
    const CScript redeem = CScript() << ToBytes(toKey);
    // For a single key the first script wins unless its signature is empty or absent; the words
    // are not checked as signatures. For an unknown output such as 1, the script with more
    // elements wins, and a tie goes to the first. For a script hash, an empty script or an empty
    // last element means there is no redeem script, so the other side is taken.
    const struct {
        CScript output;
        CScript first;
        CScript second;
        CScript expected;
    } cases[] = {
        {toKey, Assemble("0"), Assemble("'sig'"), Assemble("'sig'")},
        {toKey, Assemble("'one'"), Assemble("'two'"), Assemble("'one'")},
        {toKey, CScript(), Assemble("'two'"), Assemble("'two'")},
        {Assemble("1"), Assemble("'a' 'b'"), Assemble("'c' 'd' 'e'"), Assemble("'c' 'd' 'e'")},
        {Assemble("1"), Assemble("'a' 'b'"), Assemble("'c' 'd'"), Assemble("'a' 'b'")},
        {ToScriptHash(toKey), CScript(), redeem, redeem},
        {ToScriptHash(toKey), redeem, Assemble("0"), redeem},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(CombineSignatures(c.output, fixed, 0, c.first, c.second), c.expected);
    }
}

TEST_F(Signing, TellsWhatIsMine)
{
    const CScript toKey = GetScriptForRawPubKey(pubkeys[0]);
    const CScript toKeyHash = GetScriptForDestination(pubkeys[0].GetID());
    const CScript data = Assemble("RETURN 'x'");
    const CScript badMultisig = Assemble("1 1 CHECKMULTISIG");

    Store owner(keys, {0, 1});
    EXPECT_EQ(IsMine(owner, toKey), MINE_SPENDABLE);
    EXPECT_EQ(IsMine(owner, pubkeys[0].GetID()), MINE_SPENDABLE);
    EXPECT_EQ(IsMine(owner, pubkeys[2].GetID()), MINE_NO);
    EXPECT_EQ(IsMine(owner, CNoDestination()), MINE_NO);
    // Two keys could spend this multisig, but it counts as mine just when the store has all three,
    // as the later AddKey shows.
    EXPECT_EQ(IsMine(owner, multisig), MINE_NO);
    // The key is there, but without the redeem script the hash says nothing about it.
    EXPECT_EQ(IsMine(owner, ToScriptHash(toKeyHash)), MINE_NO);
    owner.AddCScript(toKeyHash);
    EXPECT_EQ(IsMine(owner, ToScriptHash(toKeyHash)), MINE_SPENDABLE);
    // A script hash inside a script hash cannot be spent.
    owner.AddCScript(ToScriptHash(toKeyHash));
    EXPECT_EQ(IsMine(owner, ToScriptHash(ToScriptHash(toKeyHash))), MINE_NO);
    owner.AddKey(keys[2]);
    EXPECT_EQ(IsMine(owner, multisig), MINE_SPENDABLE);
    EXPECT_EQ(HaveKeys({}, owner), 0u);

    CBasicKeyStore watcher;
    // Watched but not solvable: the key hash lacks its public key, the script hash lacks its
    // redeem script, and the others have no form that could be signed.
    const CScript watched[] = {toKeyHash, data, badMultisig, ToScriptHash(toKey), Assemble("1")};
    for (const CScript& script : watched) {
        EXPECT_EQ(IsMine(watcher, script), MINE_NO);
        watcher.AddWatchOnly(script);
        EXPECT_EQ(IsMine(watcher, script), MINE_WATCH_UNSOLVABLE);
    }
    // Supplies the public key, which makes the key hash watched above solvable too. The redeem
    // script added next does the same for the script hash.
    watcher.AddWatchOnly(toKey);
    watcher.AddCScript(toKey);
    EXPECT_EQ(IsMine(watcher, toKey), MINE_WATCH_SOLVABLE);
    EXPECT_EQ(IsMine(watcher, toKeyHash), MINE_WATCH_SOLVABLE);
    EXPECT_EQ(IsMine(watcher, ToScriptHash(toKey)), MINE_WATCH_SOLVABLE);
    EXPECT_EQ(IsMine(watcher, data), MINE_WATCH_UNSOLVABLE);
    // The private key outranks the watch entry, which is still in the store.
    watcher.AddKey(keys[0]);
    EXPECT_EQ(IsMine(watcher, toKeyHash), MINE_SPENDABLE);
}

}  // namespace
