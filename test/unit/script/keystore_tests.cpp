/*
 * Checks the in-memory key store: private keys found by key id, redeem scripts found by script id,
 * and watched scripts. The tests add an entry, look it up through the other methods, and then try
 * something the store must not know. Watching a script that pays to a public key also makes that
 * public key available by its id, and removing the script takes it away again. Near misses of that
 * script are watched without yielding a key.
 */
#include "script/keystore.h"

#include "ecc_environment.h"

#include <gtest/gtest.h>

namespace
{

CKey NewKey(bool fCompressed = true)
{
    CKey key;
    key.MakeNewKey(fCompressed);
    return key;
}

// The one script shape from which the tests below expect the store to learn a public key.
CScript PayToPubKey(const CPubKey& pubkey)
{
    return CScript() << pubkey << OP_CHECKSIG;
}

TEST(KeyStore, HoldsKeysByTheirId)
{
    CBasicKeyStore store;
    const CKey key = NewKey();
    const CPubKey pubkey = key.GetPubKey();
    ASSERT_TRUE(store.AddKey(key));
    // Adding the same key again through the other method succeeds and makes no second entry, as
    // the set of ids below shows.
    ASSERT_TRUE(store.AddKeyPubKey(key, pubkey));

    // Starts with an id that is not in the store, so GetKeys has to replace the contents of the
    // set and not just add to them.
    std::set<CKeyID> ids = {CKeyID()};
    store.GetKeys(ids);
    EXPECT_EQ(ids, std::set<CKeyID>{pubkey.GetID()});
    CKey found;
    CPubKey foundPub;
    EXPECT_TRUE(store.HaveKey(pubkey.GetID()));
    EXPECT_TRUE(store.GetKey(pubkey.GetID(), found));
    EXPECT_TRUE(store.GetPubKey(pubkey.GetID(), foundPub));
    EXPECT_EQ(found, key);
    EXPECT_EQ(foundPub, pubkey);

    const CKeyID other = NewKey().GetPubKey().GetID();
    EXPECT_FALSE(store.HaveKey(other));
    EXPECT_FALSE(store.GetKey(other, found));
    EXPECT_FALSE(store.GetPubKey(other, foundPub));
    // Failed lookups leave the output arguments as they were.
    EXPECT_EQ(found, key);
    EXPECT_EQ(foundPub, pubkey);
}

TEST(KeyStore, TakesRedeemScriptsThatCanBePushed)
{
    CBasicKeyStore store;
    // 520 bytes is the most a script can push as one element, and a redeem script has to be pushed
    // to be spent. At 521 the store refuses it, and both lookups must then fail. The empty script
    // is accepted.
    for (size_t size : {0, 520, 521}) {
        const std::vector<unsigned char> bytes(size, OP_NOP);
        const CScript script(bytes.begin(), bytes.end());
        const bool fits = size <= 520;
        EXPECT_EQ(store.AddCScript(script), fits) << size;
        EXPECT_EQ(store.HaveCScript(CScriptID(script)), fits) << size;
        CScript found;
        EXPECT_EQ(store.GetCScript(CScriptID(script), found), fits) << size;
        if (fits) {
            EXPECT_EQ(found, script);
        }
    }
}

TEST(KeyStore, WatchingAKeyGivesItsPublicKeyAlone)
{
    CBasicKeyStore store;
    EXPECT_FALSE(store.HaveWatchOnly());
    for (bool fCompressed : {true, false}) {
        const CPubKey pubkey = NewKey(fCompressed).GetPubKey();
        const CScript script = PayToPubKey(pubkey);
        CPubKey found;
        // Nothing is being watched at this point: removing an absent script still reports success.
        EXPECT_TRUE(store.RemoveWatchOnly(script));
        ASSERT_TRUE(store.AddWatchOnly(script));
        EXPECT_TRUE(store.HaveWatchOnly(script));
        EXPECT_TRUE(store.HaveWatchOnly());
        // Knowing the public key must not look like owning the private one.
        EXPECT_FALSE(store.HaveKey(pubkey.GetID()));
        ASSERT_TRUE(store.GetPubKey(pubkey.GetID(), found));
        EXPECT_EQ(found, pubkey);

        EXPECT_TRUE(store.RemoveWatchOnly(script));
        EXPECT_FALSE(store.HaveWatchOnly(script));
        // The public key came from the script, so it goes with it.
        EXPECT_FALSE(store.GetPubKey(pubkey.GetID(), found));
    }
    EXPECT_FALSE(store.HaveWatchOnly());
}

TEST(KeyStore, OtherWatchedScriptsHaveNoKey)
{
    const CPubKey pubkey = NewKey().GetPubKey();
    const CPubKey full = NewKey(false).GetPubKey();
    // No point of the curve has this x.
    std::vector<unsigned char> off(33, 0xFF);
    // With the prefix 2 and 33 bytes this has the form of a compressed key, so checking the form
    // alone would let it through.
    off[0] = 2;
    // Each script is paired with the id its key would have. The first four have an opcode too
    // many, too few or of the wrong kind around a good key. Then come 64 of the 65 bytes of an
    // uncompressed key, the key off the curve, and an empty script with the id of an empty key.
    const std::vector<std::pair<CScript, CKeyID>> cases = {
        {PayToPubKey(pubkey) << OP_NOP, pubkey.GetID()},
        {CScript() << pubkey, pubkey.GetID()},
        {CScript() << pubkey << OP_CHECKSIGVERIFY, pubkey.GetID()},
        {CScript() << OP_NOP << pubkey << OP_CHECKSIG, pubkey.GetID()},
        {CScript() << std::vector<unsigned char>(full.begin(), full.end() - 1) << OP_CHECKSIG,
         full.GetID()},
        {CScript() << off << OP_CHECKSIG, CPubKey(off).GetID()},
        {CScript(), CPubKey().GetID()},
    };
    for (size_t i = 0; i < cases.size(); ++i) {
        // A new store for each case, so that a key learned from one script cannot answer for
        // another.
        CBasicKeyStore store;
        EXPECT_TRUE(store.AddWatchOnly(cases[i].first));
        EXPECT_TRUE(store.HaveWatchOnly(cases[i].first));
        CPubKey found;
        EXPECT_FALSE(store.GetPubKey(cases[i].second, found)) << i;
    }
}

}  // namespace
