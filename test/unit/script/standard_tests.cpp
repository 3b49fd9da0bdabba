/*
 * Checks how output scripts are sorted into kinds and how destinations turn into scripts and back.
 * Solver gets scripts assembled from text and must deliver a kind and the parts it cut out, also
 * where it returns false. The destination tests build a script from an id and extract the id
 * again, then do the same for scripts with several keys.
 */
#include "script/standard.h"

#include "assemble.h"
#include "keys/pubkey.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

namespace
{

using Bytes = std::vector<unsigned char>;

const std::string ID = std::string(40, '1');
const std::string KEY = "02" + std::string(64, '2');  // has the form of a key
const std::string OLD_KEY = "04" + std::string(128, '3');

// The first of 33 equal bytes becomes 2, since header byte and length must agree for a compressed
// key; fill tells the keys apart.
CPubKey Key(unsigned char fill)
{
    Bytes bytes(33, fill);
    bytes[0] = 2;
    return CPubKey(bytes);
}

TEST(Solver, FindsKindAndParts)
{
    const std::string push = "0x21" + KEY + " ";
    const std::string old = "0x41" + OLD_KEY + " ";
    // A multisignature script with impossible counts returns false yet keeps its type and parts,
    // so ok and type are separate. A lone key is judged by length: 40 bytes pass, 32 do not. The
    // longer push form 0x4c is accepted for a key or a key hash, but not for a script hash.
    const struct {
        std::string script;
        bool ok;
        txnouttype type;
        std::vector<std::string> solutions;
    } cases[] = {
        {"", false, TXOUT_NONSTANDARD, {}},
        {"1", false, TXOUT_NONSTANDARD, {}},
        {push + "CHECKSIG", true, TXOUT_PUBKEY, {KEY}},
        {old + "CHECKSIG", true, TXOUT_PUBKEY, {OLD_KEY}},
        {"0x4c21" + KEY + " CHECKSIG", true, TXOUT_PUBKEY, {KEY}},
        {"0x28" + std::string(80, '7') + " CHECKSIG", true, TXOUT_PUBKEY, {std::string(80, '7')}},
        {"0x20" + std::string(64, '7') + " CHECKSIG", false, TXOUT_NONSTANDARD, {}},
        {push + "CHECKSIG NOP", false, TXOUT_NONSTANDARD, {}},
        {push, false, TXOUT_NONSTANDARD, {}},

        {"DUP HASH160 0x14" + ID + " EQUALVERIFY CHECKSIG", true, TXOUT_PUBKEYHASH, {ID}},
        {"DUP HASH160 0x4c14" + ID + " EQUALVERIFY CHECKSIG", true, TXOUT_PUBKEYHASH, {ID}},
        {"DUP HASH160 0x14" + ID + " EQUALVERIFY CHECKSIG NOP", false, TXOUT_NONSTANDARD, {}},
        {"HASH160 0x14" + ID + " EQUAL", true, TXOUT_SCRIPTHASH, {ID}},
        {"HASH160 0x4c14" + ID + " EQUAL", false, TXOUT_NONSTANDARD, {}},
        {"HASH160 0x14" + ID + " EQUAL NOP", false, TXOUT_NONSTANDARD, {}},

        {"RETURN", true, TXOUT_NULLDATA, {}},
        {"RETURN 'data' 5 RESERVED", true, TXOUT_NULLDATA, {}},
        {"RETURN DUP", false, TXOUT_NONSTANDARD, {}},
        {"RETURN 0x02aa", false, TXOUT_NONSTANDARD, {}},

        {"1 " + push + old + "2 CHECKMULTISIG", true, TXOUT_MULTISIG, {"01", KEY, OLD_KEY, "02"}},
        {"2 " + push + push + "1 CHECKMULTISIG", false, TXOUT_MULTISIG, {"02", KEY, KEY, "01"}},
        {"1 " + push + "2 CHECKMULTISIG", false, TXOUT_MULTISIG, {"01", KEY, "02"}},
        {"0 " + push + "1 CHECKMULTISIG", false, TXOUT_MULTISIG, {"00", KEY, "01"}},
        {"1 1 CHECKMULTISIG", false, TXOUT_MULTISIG, {"01", "01"}},
        {"1 " + push + "'x' 1 CHECKMULTISIG", false, TXOUT_NONSTANDARD, {}},
        {"1 " + push + "1 CHECKMULTISIGVERIFY", false, TXOUT_NONSTANDARD, {}},
        {"1 " + push + "0x21aa", false, TXOUT_NONSTANDARD, {}},
    };
    for (const auto& c : cases) {
        // Starts with a kind that the failing cases do not report and with three empty parts, so
        // results left untouched on failure are noticed.
        txnouttype type = TXOUT_NULLDATA;
        std::vector<Bytes> solutions(3);
        std::vector<Bytes> expected;
        for (const std::string& hex : c.solutions) expected.push_back(ParseHex(hex));
        EXPECT_EQ(Solver(Assemble(c.script), type, solutions), c.ok) << c.script;
        EXPECT_EQ(type, c.type) << c.script;
        EXPECT_EQ(solutions, expected) << c.script;
    }
}

TEST(Destinations, SurviveTheirScripts)
{
    const CKeyID key = Key(5).GetID();
    const CScriptID script(CScript() << OP_1);
    for (const CTxDestination& dest : {CTxDestination(key), CTxDestination(script)}) {
        CTxDestination found;
        EXPECT_TRUE(ExtractDestination(GetScriptForDestination(dest), found));
        EXPECT_EQ(found, dest);
    }
    // Holds a known value, so that the failed extraction below can be seen to leave it alone.
    CTxDestination found = key;
    EXPECT_TRUE(GetScriptForDestination(CNoDestination()).empty());
    EXPECT_FALSE(ExtractDestination(CScript(), found));
    EXPECT_EQ(found, CTxDestination(key));

    // Key 6 differs from the key 5 still in found. A script with the bare key yields the id of
    // that key.
    EXPECT_TRUE(ExtractDestination(GetScriptForRawPubKey(Key(6)), found));
    EXPECT_EQ(found, CTxDestination(Key(6).GetID()));
    // The length of a key alone does not make an address.
    EXPECT_FALSE(ExtractDestination(Assemble("0x28" + std::string(80, '7') + " CHECKSIG"), found));

    // None, then keys, then scripts.
    EXPECT_LT(CTxDestination(CNoDestination()), CTxDestination(CKeyID()));
    // The kind decides the order before the bytes of the ids do.
    EXPECT_LT(CTxDestination(key), CTxDestination(CScriptID()));
    EXPECT_FALSE(CTxDestination() < CTxDestination());
}

TEST(Destinations, OfMultisignatureScripts)
{
    const CScript script = GetScriptForMultisig(2, {Key(1), Key(2), Key(3)});
    // One byte for the 2, three keys of 1 + 33 bytes, one byte for the 3 and one for the opcode: 1
    // + 102 + 2 = 105.
    EXPECT_EQ(script.size(), 105u);
    txnouttype type;
    std::vector<CTxDestination> found;
    int required = 0;
    EXPECT_TRUE(ExtractDestinations(script, type, found, required));
    EXPECT_EQ(type, TXOUT_MULTISIG);
    EXPECT_EQ(required, 2);
    EXPECT_EQ(found, (std::vector<CTxDestination>{Key(1).GetID(), Key(2).GetID(), Key(3).GetID()}));
    CTxDestination single;
    EXPECT_FALSE(ExtractDestination(script, single));

    // Invalid keys are left out.
    const std::string bad = "0x21" + std::string(66, '9');
    // found still holds three keys from above and must end with one, so the call replaces the
    // list. required stays the number that the script names.
    EXPECT_TRUE(ExtractDestinations(Assemble("1 " + bad + " 0x21" + KEY + " 2 CHECKMULTISIG"), type,
                                    found, required));
    EXPECT_EQ(found.size(), 1u);
    EXPECT_EQ(required, 1);
    EXPECT_FALSE(
        ExtractDestinations(Assemble("1 " + bad + " 1 CHECKMULTISIG"), type, found, required));
    EXPECT_FALSE(ExtractDestinations(Assemble("RETURN"), type, found, required));
    EXPECT_EQ(type, TXOUT_NULLDATA);
}

TEST(Solver, NamesItsKinds)
{
    EXPECT_STREQ(GetTxnOutputType(TXOUT_PUBKEYHASH), "pubkeyhash");
    EXPECT_STREQ(GetTxnOutputType(TXOUT_NULLDATA), "nulldata");
    // A number past the last kind gives null, so a caller must check before using it as text.
    EXPECT_EQ(GetTxnOutputType(txnouttype(6)), nullptr);
}

}  // namespace
