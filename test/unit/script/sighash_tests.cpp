/*
 * Compares the signature digest with a slow, literal computation of the same rule and with bytes
 * written out by hand. MakeTransaction builds inputs and outputs that differ from one another, so
 * a mixed-up index changes the digest. Expected then edits a copy of the transaction and hashes
 * it, and the result must equal both SignatureHasher and SignatureHash. The remaining tests fix
 * the exact byte layout, the change of layout at version 102, and the digest of one given for a
 * missing input or output.
 */
#include "script/sighash.h"

#include "assemble.h"
#include "crypto/hash.h"
#include "primitives/transaction.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

namespace
{

CMutableTransaction MakeTransaction(int32_t version, unsigned int inputs, unsigned int outputs)
{
    CMutableTransaction tx;
    tx.nVersion = version;
    tx.nLockTime = 77;
    for (unsigned int i = 0; i < inputs; ++i) {
        // Index and version both go into the id, the version cut to its low byte. The sequence
        // numbers run from fffffff0 to ffffffff and start again at the 17th input.
        uint256 id;
        id.data[0] = i;
        id.data[31] = version;
        tx.vin.emplace_back(id, i, CScript() << i + 1000, 0xfffffff0 + i % 16);
    }
    for (unsigned int i = 0; i < outputs; ++i) {
        CTxOut out(i * 100, CScript() << i << OP_DROP, 5000 + i);
        // Added behind whatever payload the constructor supplies, so the payloads differ between
        // outputs.
        out.vReserve.push_back(i);
        tx.vout.push_back(out);
    }
    return tx;
}

// The digest as its rule puts it: strip a copy of the transaction and hash what is left.
uint256 Expected(CScript code, CMutableTransaction tx, unsigned int nIn, int hashType)
{
    // Removes the opcode where it stands as an instruction. The same byte inside pushed data has
    // to stay, which is why the script under test pushes ababab.
    code.FindAndDelete(CScript() << OP_CODESEPARATOR);
    // The low five bits choose the outputs covered. Values other than NONE and SINGLE, such as 0,
    // 4 or 0x1f, cover them all.
    const int covered = hashType & 0x1f;
    for (unsigned int i = 0; i < tx.vin.size(); ++i) {
        tx.vin[i].scriptSig = i == nIn ? code : CScript();
        // Other inputs may change their sequence under these two types, so theirs is hashed as
        // zero.
        if (i != nIn && (covered == SIGHASH_NONE || covered == SIGHASH_SINGLE)) {
            tx.vin[i].nSequence = 0;
        }
    }
    if (covered == SIGHASH_NONE) tx.vout.clear();
    if (covered == SIGHASH_SINGLE) {
        // Needs an output at nIn. Those before it are blanked but still counted, so the position
        // of the signed output is covered.
        tx.vout.resize(nIn + 1);
        for (unsigned int i = 0; i < nIn; ++i) tx.vout[i].SetNull();
    }
    // Has to come after the loop, because nIn indexes the full list of inputs and means nothing
    // once one input is left.
    if (hashType & SIGHASH_ANYONECANPAY) tx.vin = {CTxIn(tx.vin[nIn])};

    // The writer's version decides whether outputs include their unlock height and payload: from
    // 102 on they do.
    CHashWriter writer(SER_GETHASH, tx.nVersion >= 102 ? tx.nVersion : 0);
    writer << tx.nVersion << tx.vin << tx.vout << tx.nLockTime << hashType;
    return writer.GetHash();
}

TEST(SignatureHash, FollowsItsRule)
{
    const CScript code = Assemble("1 CODESEPARATOR 'ab' CODESEPARATOR DUP 0x03ababab CHECKSIG");
    // 101 and 102 lie on either side of the layout change, and -1 shows that the version is
    // compared as a signed number.
    for (const int32_t version : {-1, 1, 101, 102, 103}) {
        for (const unsigned int inputs : {1, 3, 64, 65, 200}) {
            const CMutableTransaction tx = MakeTransaction(version, inputs, inputs);
            const CTransaction fixed(tx);
            // One hasher serves all hash types and inputs of a transaction, so whatever it keeps
            // from one call must not disturb the next.
            const SignatureHasher hasher(fixed);
            // 0x1234501 covers the same parts as type 1, but its upper bytes are hashed too. 0xff
            // combines an unknown base type, 0x1f, with ANYONECANPAY.
            for (const int hashType : {0, 1, 2, 3, 4, 0x81, 0x82, 0x83, 0xff, 0x1234501}) {
                for (const unsigned int nIn : {0u, inputs / 2, inputs - 1}) {
                    const uint256 expected = Expected(code, tx, nIn, hashType);
                    EXPECT_EQ(hasher.Hash(code, nIn, hashType), expected)
                        << version << " " << inputs << " " << nIn << " " << hashType;
                    EXPECT_EQ(SignatureHash(code, fixed, nIn, hashType), expected);
                }
            }
        }
    }
}

TEST(SignatureHash, HashesTheseBytes)
{
    CMutableTransaction tx;
    tx.nVersion = 103;
    tx.nLockTime = 5;
    tx.vin.emplace_back(uint256S("01"), 2, CScript() << OP_1, 0xfffffffe);
    tx.vout.emplace_back(1000, CScript() << OP_2, 300);
    // In order: the previous id and index 2, a script of one byte (51), the sequence, the count of
    // outputs, the value 1000 (e803), and the output script of one byte (52).
    const std::string head = "01" + std::string(62, '0') + "02000000" + "0151" + "feffffff" + "01" +
                             "e803000000000000" + "0152";
    const auto digest = [](const std::string& hex) {
        const std::vector<unsigned char> bytes = ParseHex(hex);
        return Hash(bytes.begin(), bytes.end());
    };
    // The version and a count of one input come before head. After it follow the unlock height 300
    // (2c01) in eight bytes, a payload of four bytes with its length, the lock time and the hash
    // type.
    EXPECT_EQ(
        SignatureHash(CScript() << OP_1, CTransaction(tx), 0, SIGHASH_ALL),
        digest("6700000001" + head + "2c01000000000000" + "046b6f7661" + "05000000" + "01000000"));
    tx.nVersion = 101;
    // At version 101 the unlock height and payload vanish from the bytes, though the output still
    // has them.
    EXPECT_EQ(SignatureHash(CScript() << OP_1, CTransaction(tx), 0, SIGHASH_ALL),
              digest("6500000001" + head + "05000000" + "01000000"));
}

TEST(SignatureHash, CoversLockAndPayloadFromVersion102)
{
    for (const int32_t version : {1, 101, 102, 103}) {
        const CMutableTransaction tx = MakeTransaction(version, 2, 2);
        // Each copy differs from tx in one field of the second output, so a changed digest can be
        // traced to that field.
        CMutableTransaction later = tx;
        later.vout[1].nUnlockedHeight = 1;
        CMutableTransaction loaded = tx;
        loaded.vout[1].vReserve.push_back(1);
        const uint256 digest = SignatureHash(CScript(), CTransaction(tx), 0, SIGHASH_ALL);
        EXPECT_EQ(digest == SignatureHash(CScript(), CTransaction(later), 0, SIGHASH_ALL),
                  version < 102);
        EXPECT_EQ(digest == SignatureHash(CScript(), CTransaction(loaded), 0, SIGHASH_ALL),
                  version < 102);
    }
}

TEST(SignatureHash, IsOneWithoutInputOrItsOutput)
{
    const uint256 one = uint256S("01");
    // Two inputs and one output: index 2 has no input, and index 1 has an input without a matching
    // output.
    const CTransaction tx(MakeTransaction(103, 2, 1));
    EXPECT_EQ(SignatureHash(CScript(), tx, 2, SIGHASH_ALL), one);
    EXPECT_EQ(SignatureHash(CScript(), tx, 1, SIGHASH_SINGLE), one);
    EXPECT_EQ(SignatureHash(CScript(), tx, 1, SIGHASH_SINGLE | SIGHASH_ANYONECANPAY), one);
    EXPECT_NE(SignatureHash(CScript(), tx, 0, SIGHASH_SINGLE), one);
    // NONE covers no outputs, so input 1 needs none of its own and gets an ordinary digest.
    EXPECT_NE(SignatureHash(CScript(), tx, 1, SIGHASH_NONE), one);
}

}  // namespace
