/*
 * Checks the compact disk form of scripts, amounts and whole outputs in both directions. The
 * script cases compare exact bytes and then read them back, the damaged ones must throw, and the
 * amount cases combine known values with a round trip over many magnitudes.
 */
#include "primitives/compressor.h"

#include <gtest/gtest.h>

#include "keys/ecc_context.h"
#include "serialize/streams.h"
#include "util/strencodings.h"

namespace
{
// The generator of the curve.
const std::string X = "79be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798";
// Y ends in an even byte, which is why the uncompressed key in the table below is stored under 04.
const std::string Y = "483ada7726a3c4655da4fbfc0e1108a8fd17b448a68554199c47d08ffb10d4b8";
const std::string HASH20 = "000102030405060708090a0b0c0d0e0f10111213";

CScript Script(const std::string& hex)
{
    const auto bytes = ParseHex(hex);
    return CScript(bytes.begin(), bytes.end());
}

// Google Test makes a new fixture object for each test, so the verify handle exists for the whole
// of each test that handles curve points. The amount test is plain arithmetic and does without it.
class Compressor : public testing::Test
{
    ECCVerifyHandle verify;
};
}  // namespace

TEST_F(Compressor, Scripts)
{
    const std::string offCurve = X + std::string(64, '1');
    // Known shapes shrink to a type byte and their hash or X coordinate. Other scripts are stored
    // raw behind their length plus 6, which keeps 0 to 5 free as type bytes: the 67-byte off-curve
    // script starts with 0x49 = 73, and the empty one is just 06.
    const struct {
        std::string script, stored;
    } cases[] = {
        {"76a914" + HASH20 + "88ac", "00" + HASH20},
        {"a914" + HASH20 + "87", "01" + HASH20},
        {"2102" + X + "ac", "02" + X},
        {"2103" + X + "ac", "03" + X},
        {"4104" + X + Y + "ac", "04" + X},
        {"4104" + offCurve + "ac", "494104" + offCurve + "ac"},
        {"4106" + X + Y + "ac", "494106" + X + Y + "ac"},
        {"", "06"},
        {"6a", "076a"},
    };
    for (const auto& test : cases) {
        const CScript script = Script(test.script);
        CDataStream stream(SER_DISK, 0);
        stream << CScriptCompressor(script);
        EXPECT_EQ(HexStr(stream.begin(), stream.end()), test.stored);
        EXPECT_EQ(GetSerializeSize(CScriptCompressor(script), SER_DISK, 0), stream.size());
        // Holds other bytes beforehand, so reading must replace them and not append.
        CScript back = Script("5152");
        stream >> CScriptCompressor(back);
        EXPECT_EQ(back, script) << test.script;
        EXPECT_TRUE(stream.empty());
    }
}

TEST_F(Compressor, DamagedScriptsAreRefused)
{
    const std::string cases[] = {
        "04" + std::string(64, 'f'),  // no point has this coordinate: not an empty script
        "00" + HASH20.substr(2),
        "8efefefe7f00",  // claims gigabytes that are not there
    };
    for (const std::string& hex : cases) {
        const auto bytes = ParseHex(hex);
        CDataStream stream(bytes.begin(), bytes.end(), SER_DISK, 0);
        CScript script;
        EXPECT_THROW(stream >> CScriptCompressor(script), std::ios_base::failure) << hex;
        // The buffer may grow only as data arrives: a huge claimed length must not reserve its
        // full size before the read fails.
        EXPECT_LE(script.capacity(), MAX_STEP_BYTES);
    }
}

TEST(CompressedAmount, KnownValuesAndInverse)
{
    // Trailing zeros, nine at most, become the last digit. 123456789 has none: its last digit 9 is
    // split off, and 1 + (12345678 * 9 + 9 - 1) * 10 + 0 = 1111111101. With nine zeros the rest
    // stays whole: 5000000000 gives 1 + (5 - 1) * 10 + 9 = 50.
    const std::pair<uint64_t, uint64_t> cases[] = {
        {0, 0},
        {1, 1},
        {10, 2},
        {100'000'000, 9},
        {1'000'000'000, 10},
        {5'000'000'000, 50},
        {123'456'789, 1'111'111'101},
    };
    for (const auto& [amount, compressed] : cases) {
        EXPECT_EQ(CTxOutCompressor::CompressAmount(amount), compressed);
    }
    for (uint64_t step = 1; step <= uint64_t(MAX_ASSETS); step *= 10) {
        // Neighbours of each power of ten change the number of trailing zeros abruptly, for
        // example 999, 1000 and 1001.
        for (uint64_t amount :
             {step - 1, step, step + 1, 37 * step / 10, uint64_t(MAX_ASSETS) - step}) {
            const uint64_t compressed = CTxOutCompressor::CompressAmount(amount);
            EXPECT_EQ(CTxOutCompressor::DecompressAmount(compressed), amount);
        }
    }
}

TEST_F(Compressor, OutputsKeepTheirOwnFields)
{
    CTxOut output(100'000'000, Script("76a914" + HASH20 + "88ac"));
    CDataStream stream(SER_DISK, 1);
    stream << CTxOutCompressor(output);
    // 09 is the compressed amount and 00 the script type. The eight height bytes and the default
    // reserve with its length follow uncompressed, even though the stream version is 1.
    EXPECT_EQ(HexStr(stream.begin(), stream.end()), "0900" + HASH20 + "0000000000000000046b6f7661");

    output.nUnlockedHeight = 1'200'000;
    output.vReserve.resize(300, 7);
    output.nValue = MAX_ASSETS;
    // Drops the first record, so that the read below starts at the second one.
    stream.clear();
    stream << CTxOutCompressor(output);
    CTxOut back;
    stream >> CTxOutCompressor(back);
    EXPECT_EQ(back, output);
}
