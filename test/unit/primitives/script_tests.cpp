/*
 * Exercises the script container, the encoding and parsing of operations, and the script numbers
 * built on them. The container cases check where bytes are kept and compare edits with a
 * std::vector. The script cases work mostly on hex through FromHex() and ToHex(), so the tables
 * show the exact bytes, including ones that operator<< would not produce.
 */
#include "primitives/script.h"

#include "script/script_error.h"
#include "serialize/streams.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

namespace
{

using Bytes = std::vector<unsigned char>;

CScript FromHex(const std::string& hex)
{
    const Bytes bytes = ParseHex(hex);
    return CScript(bytes.begin(), bytes.end());
}

std::string ToHex(const CScript& script)
{
    return HexStr(script.begin(), script.end());
}

TEST(Prevector, KeepsItsBytesInsideAndOnTheHeap)
{
    CScript script;
    // 28 bytes fit inside the object. The 29th moves them to the heap with half as much again to
    // spare: 29 + 14 = 43.
    for (int i = 0; i < 28; ++i) script.push_back(i);
    EXPECT_EQ(script.capacity(), 28u);
    EXPECT_EQ(script.allocated_memory(), 0u);
    script.push_back(28);
    EXPECT_EQ(script.size(), 29u);
    EXPECT_EQ(script.allocated_memory(), 43u);

    const CScript copy = script;
    // A copy reserves just what it needs, without the spare room of its source.
    EXPECT_EQ(copy.allocated_memory(), 29u);
    CScript moved = std::move(script);
    EXPECT_EQ(moved, copy);
    for (int i = 0; i < 29; ++i) EXPECT_EQ(moved[i], i);

    const CScript little = FromHex("00112233445566778899");
    // Ten bytes fit inside again, so the assignment must give up the heap buffer that came with
    // the move.
    moved = little;
    EXPECT_EQ(moved, little);
    EXPECT_EQ(moved.allocated_memory(), 0u);

    moved.resize(100);
    EXPECT_EQ(moved.allocated_memory(), 100u);
    EXPECT_EQ(moved.back(), 0);
    moved.resize(10);
    // Shrinking by resize() keeps the buffer, even though ten bytes would fit inside; clear()
    // releases it.
    EXPECT_EQ(moved.allocated_memory(), 100u);
    EXPECT_EQ(moved, little);
    moved.clear();
    EXPECT_TRUE(moved.empty());
    EXPECT_EQ(moved.allocated_memory(), 0u);
}

// Runs the same edits on a std::vector and on a script and compares them after each pass. 120
// bytes go in and 30 come out, so the script outgrows its 28 inner bytes on the way.
TEST(Prevector, InsertsAndErasesInTheMiddle)
{
    Bytes expected;
    CScript script;
    for (int i = 0; i < 60; ++i) {
        const Bytes piece(i % 5, i);
        // Lies between 0 and the size inclusive, so insertion at the end is covered too. For i = 3
        // the size is 3 and the position 21 % 4 = 1; the three new bytes make six, and the erase
        // below takes two from position 0.
        const size_t at = i * 7 % (expected.size() + 1);
        expected.insert(expected.begin() + at, piece.begin(), piece.end());
        script.insert(script.begin() + at, piece.begin(), piece.end());
        if (i % 4 == 3) {
            expected.erase(expected.begin() + at / 2, expected.begin() + at / 2 + 2);
            script.erase(script.begin() + at / 2, script.begin() + at / 2 + 2);
        }
        ASSERT_EQ(Bytes(script.begin(), script.end()), expected) << i;
    }
}

TEST(Prevector, SortsByLengthFirst)
{
    // The shorter script sorts first whatever it holds. Only equal lengths are compared byte by
    // byte, as unsigned values, so 7f comes before 80.
    EXPECT_LT(FromHex("ff"), FromHex("0000"));
    EXPECT_LT(FromHex("0001"), FromHex("0002"));
    EXPECT_LT(FromHex("7f00"), FromHex("8000"));
    EXPECT_FALSE(FromHex("0002") < FromHex("0002"));
}

TEST(Script, SerializesAsItsLengthAndBytes)
{
    CScript script;
    script << Bytes(300, 0xab);
    CDataStream stream(SER_DISK, 1);
    stream << script;
    // The push itself takes 303 bytes: 4d, two length bytes and 300 of data. The length 303 in
    // front takes three more.
    EXPECT_EQ(stream.size(), 3u + 303u);
    CScript read = FromHex("51");
    stream >> read;
    EXPECT_EQ(read, script);
}

TEST(Script, PushesInTheShortestForm)
{
    // -1, 0 and 1 to 16 have opcodes of their own. Other numbers are pushed as magnitude, low byte
    // first, with the sign in the top bit of the last byte. 128 is 80, whose top bit would read as
    // a sign, so it gets an extra 00, and -128 an extra 80. INT64_MIN has no positive counterpart
    // in int64_t and needs nine bytes.
    const std::pair<int64_t, const char*> numbers[] = {
        {0, "00"},
        {-1, "4f"},
        {1, "51"},
        {16, "60"},
        {17, "0111"},
        {-2, "0182"},
        {127, "017f"},
        {128, "028000"},
        {-128, "028080"},
        {255, "02ff00"},
        {1000, "02e803"},
        {-8388607, "03ffffff"},
        {INT64_MIN, "09000000000000008080"},
    };
    for (const auto& [n, hex] : numbers) EXPECT_EQ(ToHex(CScript() << n), hex);

    // Up to 75 the length is itself the opcode. 4c, 4d and 4e then carry it in one, two and four
    // bytes, low byte first, each beginning where the shorter form ends.
    const std::pair<size_t, const char*> heads[] = {
        {0, "00"}, {75, "4b"}, {76, "4c4c"}, {255, "4cff"}, {256, "4d0001"}, {65536, "4e00000100"},
    };
    for (const auto& [size, head] : heads) {
        const CScript script = CScript() << Bytes(size, 0x11);
        const Bytes expected = ParseHex(head);
        ASSERT_EQ(script.size(), expected.size() + size);
        EXPECT_TRUE(std::equal(expected.begin(), expected.end(), script.begin())) << head;
    }
    EXPECT_THROW(CScript() << opcodetype(256), std::runtime_error);
    EXPECT_THROW(CScript() << opcodetype(-1), std::runtime_error);
}

TEST(Script, ReadsOperations)
{
    // A failed read leaves an invalid opcode and no data. A push in a longer form than needed
    // still parses, as 4e00000000 does with its empty data.
    const struct {
        const char* hex;
        bool ok;
        int opcode;
        const char* data;
    } cases[] = {
        {"", false, OP_INVALIDOPCODE, ""},
        {"4c", false, OP_INVALIDOPCODE, ""},
        {"02aa", false, OP_INVALIDOPCODE, ""},
        {"4d01", false, OP_INVALIDOPCODE, ""},
        {"4effffffff00", false, OP_INVALIDOPCODE, ""},
        {"4e00000000", true, OP_PUSHDATA4, ""},
        {"4d0200aabb", true, OP_PUSHDATA2, "aabb"},
        {"02aabb51", true, 2, "aabb"},
        {"ac", true, OP_CHECKSIG, ""},
    };
    for (const auto& c : cases) {
        const CScript script = FromHex(c.hex);
        CScript::const_iterator pc = script.begin();
        // Both outputs start with values that no row expects, so leftovers would show.
        opcodetype opcode = OP_NOP;
        Bytes data = {1, 2, 3};
        EXPECT_EQ(script.GetOp(pc, opcode, data), c.ok) << c.hex;
        EXPECT_EQ(opcode, c.opcode) << c.hex;
        EXPECT_EQ(data, ParseHex(c.data)) << c.hex;
    }
}

TEST(Script, RecognisesItsShapes)
{
    const std::string id(40, '1');
    const std::string x(64, '2');
    EXPECT_TRUE(FromHex("a914" + id + "87").IsPayToScriptHash());
    EXPECT_FALSE(FromHex("a914" + id + "8751").IsPayToScriptHash());
    // The same 20-byte push written with 4c does not match: the shape is fixed byte for byte, not
    // by meaning.
    EXPECT_FALSE(FromHex("a94c14" + id + "87").IsPayToScriptHash());
    EXPECT_TRUE(FromHex("76a914" + id + "88ac").IsPayToPublicKeyHash());
    EXPECT_FALSE(FromHex("76a914" + id + "88ad").IsPayToPublicKeyHash());
    EXPECT_TRUE(FromHex("2103" + x + "ac").IsPayToPublicKey());
    // For this length the key's first byte decides, 02 or 03. A leading 00 in place of 21 does not
    // change the answer.
    EXPECT_TRUE(FromHex("0002" + x + "ac").IsPayToPublicKey());
    EXPECT_FALSE(FromHex("2104" + x + "ac").IsPayToPublicKey());
    EXPECT_TRUE(FromHex("4104" + x + x + "ac").IsPayToPublicKey());
    EXPECT_TRUE(FromHex("6a51").IsProvablyUnspendable());
    EXPECT_FALSE(CScript().IsProvablyUnspendable());

    EXPECT_TRUE(CScript().IsPushOnly());
    // 50 counts as a push here, though it pushes no number. A truncated push does not, as 5102aa
    // below shows.
    EXPECT_TRUE(FromHex("504f6001aa").IsPushOnly());
    EXPECT_FALSE(FromHex("5161").IsPushOnly());
    EXPECT_FALSE(FromHex("5102aa").IsPushOnly());
}

TEST(Script, CountsSignatureChecks)
{
    const Bytes key(33, 2);
    const CScript multisig = CScript() << OP_2 << key << key << OP_2 << OP_CHECKMULTISIG;
    // The exact count takes the number of keys from the opcode just before the check, here OP_2.
    // Without it, or when that opcode is not 1 to 16 as with OP_0, the count is 20.
    EXPECT_EQ(multisig.GetSigOpCount(true), 2u);
    EXPECT_EQ(multisig.GetSigOpCount(false), 20u);
    EXPECT_EQ((CScript() << OP_0 << OP_CHECKMULTISIG).GetSigOpCount(true), 20u);
    // Counts up to where it stops parsing.
    EXPECT_EQ(FromHex("acad02aa").GetSigOpCount(false), 2u);

    const CScript scriptHash = CScript() << OP_HASH160 << Bytes(20, 1) << OP_EQUAL;
    const Bytes redeem(multisig.begin(), multisig.end());
    // For a script hash the last push of the input is parsed as the script to count. OP_1 as the
    // last one leaves nothing to parse, and an input with anything but pushes counts as 0. A
    // script of another shape is counted by itself.
    EXPECT_EQ(scriptHash.GetSigOpCount(CScript() << OP_0 << redeem), 2u);
    EXPECT_EQ(scriptHash.GetSigOpCount(CScript() << redeem << OP_1), 0u);
    EXPECT_EQ(scriptHash.GetSigOpCount(CScript() << OP_NOP << redeem), 0u);
    EXPECT_EQ(multisig.GetSigOpCount(CScript() << OP_NOP), 2u);
}

TEST(Script, DeletesPatternsAtOperationBoundaries)
{
    const struct {
        const char* script;
        const char* pattern;
        int found;
        const char* left;
    } cases[] = {
        {"0161016151", "0161", 2, "51"},
        {"0301610161", "0161", 0, "0301610161"},  // only inside the data
        {"5101615101610161", "0161", 3, "5151"},
        {"0161", "", 0, "0161"},
        {"", "0161", 0, ""},
        {"016151", "016151", 1, ""},
        // Behind a place that does not parse nothing is looked for, and nothing is lost.
        {"016102ff0161", "0161", 1, "02ff0161"},
        {"01614d", "0161", 1, "4d"},
        // The bytes behind a removed pattern are read as an operation again.
        {"0302ff030302ff03", "0302ff03", 2, ""},
        {"0302ff030302ff03", "02", 0, "0302ff030302ff03"},
        {"0302ff0351", "03", 1, "02ff0351"},
    };
    for (const auto& c : cases) {
        CScript script = FromHex(c.script);
        // A match can only start where an operation starts. With 0302ff0351 and pattern 03, the
        // first byte goes, the rest is read anew as the push 02ff03 and then 51, and the other 03
        // is now data and stays.
        EXPECT_EQ(script.FindAndDelete(FromHex(c.pattern)), c.found) << c.script;
        EXPECT_EQ(ToHex(script), c.left) << c.script;
    }
}

TEST(ScriptNum, ReadsWhatItWrites)
{
    // Both ends of the list fill the default limit of four bytes; the call below raises it to
    // five.
    for (const int64_t n :
         {0, 1, -1, 127, -127, 128, -128, 255, 256, -32768, 2147483647, -2147483647}) {
        const Bytes bytes = CScriptNum(n).GetBytes();
        EXPECT_EQ(CScriptNum(bytes, true), n);
    }
    EXPECT_EQ(CScriptNum(ParseHex("0000000001"), false, 5), int64_t(1) << 32);
}

TEST(ScriptNum, RefusesLongAndSloppyEncodings)
{
    // Zero must be the empty string, and a last byte of 00 or 80 is allowed only if the byte
    // before it has its top bit set. That is why ff00 passes as 255 while 0500 is refused.
    for (const char* hex : {"00", "80", "0500", "0580", "ff0000"}) {
        EXPECT_THROW(CScriptNum(ParseHex(hex), true), scriptnum_error) << hex;
    }
    EXPECT_EQ(CScriptNum(ParseHex("80"), false), 0);
    EXPECT_EQ(CScriptNum(ParseHex("0580"), false), -5);
    EXPECT_EQ(CScriptNum(ParseHex("ff00"), true), 255);
    EXPECT_EQ(CScriptNum(ParseHex("ff80"), true), -255);
    try {
        CScriptNum(ParseHex("0102030405"), false);
        // Reached only if the five-byte number was accepted.
        FAIL();
    } catch (const scriptnum_error& error) {
        EXPECT_STREQ(error.what(), "script number overflow");
    }
    // GetInt() clamps values outside the range of int to the nearest end instead of cutting off
    // high bits.
    EXPECT_EQ(CScriptNum(int64_t(1) << 31).GetInt(), 2147483647);
    EXPECT_EQ(CScriptNum(-(int64_t(1) << 31) - 1).GetInt(), -2147483647 - 1);
}

TEST(Script, NamesOpcodesAndErrors)
{
    // Direct pushes 01 to 4b have no name, the small numbers are named by their value, and 0x100
    // must not wrap round to the name of 0x00.
    const std::pair<int, const char*> names[] = {
        {0x00, "0"},
        {0x01, "OP_UNKNOWN"},
        {0x4b, "OP_UNKNOWN"},
        {0x4c, "OP_PUSHDATA1"},
        {0x4f, "-1"},
        {0x60, "16"},
        {0x61, "OP_NOP"},
        {0x7d, "OP_TUCK"},
        {0x88, "OP_EQUALVERIFY"},
        {0xa5, "OP_WITHIN"},
        {0xac, "OP_CHECKSIG"},
        {0xb1, "OP_CHECKLOCKTIMEVERIFY"},
        {0xb9, "OP_NOP10"},
        {0xba, "OP_UNKNOWN"},
        {0xff, "OP_INVALIDOPCODE"},
        {0x100, "OP_UNKNOWN"},
    };
    for (const auto& [opcode, name] : names) EXPECT_STREQ(GetOpName(opcodetype(opcode)), name);

    EXPECT_STREQ(ScriptErrorString(SCRIPT_ERR_NONE), "No error");
    EXPECT_STREQ(ScriptErrorString(SCRIPT_ERR_UPGRADABLE_NOP),
                 "NOPx reserved for soft-fork upgrades");
    EXPECT_STREQ(ScriptErrorString(SCRIPT_ERR_UNCLEAN_STACK), "unknown error");
    EXPECT_STREQ(ScriptErrorString(SCRIPT_ERR_COUNT), "unknown error");
}

}  // namespace
