/*
 * Checks the conversions between hex text and transactions, blocks, hashes and scripts. The
 * transaction case encodes an empty transaction and reads the text back, then feeds the decoder
 * damaged variants of it. The block case builds its text from the same bytes behind a header. The
 * script cases turn hex into raw script bytes and compare the readable form, with and without
 * decoding of signature hash types.
 */
#include "script/hex_text.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "primitives/block.h"
#include "primitives/script.h"
#include "util/strencodings.h"

namespace
{
// Takes the bytes as they are and adds no push opcode, so a case can hold a script that is cut
// short.
CScript Script(const std::string& hex)
{
    const auto bytes = ParseHex(hex);
    return CScript(bytes.begin(), bytes.end());
}
}  // namespace

TEST(HexText, Transactions)
{
    const CTransaction empty{CMutableTransaction()};
    // Ten bytes: version 67000000 (103, low byte first), one zero byte for each of the two counts,
    // and four for the lock time.
    const std::string hex = "67" + std::string(18, '0');
    EXPECT_EQ(EncodeHexTx(empty), hex);

    CTransaction tx;
    // A spare byte after a complete transaction is tolerated.
    EXPECT_TRUE(DecodeHexTx(tx, hex + "00"));
    EXPECT_EQ(tx.GetHash(), empty.GetHash());
    // The two substrings leave an odd number of digits (19) and nine whole bytes, one short of the
    // lock time's end. In the last two, fd0100 spells 1 in three bytes and feffffff7f announces
    // 2147483647 entries.
    const std::string malformed[] = {
        "",
        "xyz",
        hex.substr(1),
        hex.substr(2),
        "67000000fd0100",      // a count in a longer form than it needs
        "67000000feffffff7f",  // a count that no message can hold
    };
    for (const std::string& text : malformed) EXPECT_FALSE(DecodeHexTx(tx, text)) << text;
}

TEST(HexText, Blocks)
{
    CBlock block;
    // 05 and 158 zeros make the 80 header bytes, 01 counts the transactions, and the empty
    // transaction follows.
    EXPECT_TRUE(DecodeHexBlk(block, "05" + std::string(158, '0') + "0167" + std::string(18, '0')));
    EXPECT_EQ(block.nVersion, 5);
    EXPECT_EQ(block.vtx.size(), 1U);
    // A bare header fails because the transaction count is absent.
    EXPECT_FALSE(DecodeHexBlk(block, std::string(160, '0')));
}

TEST(HexText, Hashes)
{
    EXPECT_EQ(ParseHashStr("01", "txid"), uint256S("1"));
    try {
        ParseHashStr("xyz", "txid");
        // FAIL ends the test here, so a parser that accepts the text cannot pass unnoticed.
        FAIL();
    } catch (const std::runtime_error& e) {
        EXPECT_STREQ(e.what(), "txid must be hexadecimal string (not 'xyz')");
    }
}

TEST(HexText, Scripts)
{
    const std::string hash = "000102030405060708090a0b0c0d0e0f10111213";
    const std::string signature = "30060201010201010";  // strict DER, without the type's last digit
    // Pushes of up to four bytes print as numbers: e803 is 1000, and ffffffff is -2147483647
    // because the top bit is the sign. In 510500 the 05 asks for five bytes where one is left,
    // hence the error mark. With decode set, a final byte 83 becomes a name, while 04 names no
    // known type and leaves the hex whole. After OP_RETURN the data stays plain hex.
    const struct {
        std::string script, text;
        bool decode = false;
    } cases[] = {
        {"76a914" + hash + "88ac", "OP_DUP OP_HASH160 " + hash + " OP_EQUALVERIFY OP_CHECKSIG"},
        {"02e80301810060", "1000 -1 0 16"},
        {"04ffffffff", "-2147483647"},
        {"510500", "1 [error]"},
        {"", ""},
        {"09" + signature + "1", signature + "1"},
        {"09" + signature + "1", signature.substr(0, 16) + "[ALL]", true},
        {"09300602010102010183", "3006020101020101[SINGLE|ANYONECANPAY]", true},
        {"09300602010102010104", "300602010102010104", true},
        {"6a09" + signature + "1", "OP_RETURN " + signature + "1", true},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(ScriptToAsmStr(Script(test.script), test.decode), test.text);
    }
}
