/*
 * Covers the byte format, id, value sums, priority size and text of transactions and their parts.
 * Most cases alter a SmallTransaction() and then make a CTransaction from it, whose hash and
 * fields they check. Hex() and Read() carry records through a network stream, and Payload() makes
 * the vReserve contents that decide whether an output counts as an asset or as coins.
 */
#include "primitives/transaction.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "crypto/hash.h"
#include "primitives/payload_class.h"
#include "serialize/streams.h"
#include "util/strencodings.h"

namespace
{
template <typename Record>
std::string Hex(const Record& record, int version = PROTOCOL_VERSION)
{
    CDataStream stream(SER_NETWORK, version);
    stream << record;
    return HexStr(stream.begin(), stream.end());
}

// Reads into the record as it stands, so a caller can pass one that already holds data. Bytes left
// over fail the test, and data that ends too early throws out of here.
template <typename Record>
void Read(Record& record, const std::string& hex)
{
    const auto bytes = ParseHex(hex);
    CDataStream stream(bytes.begin(), bytes.end(), SER_NETWORK, PROTOCOL_VERSION);
    stream >> record;
    EXPECT_TRUE(stream.empty());
}

CScript Script(const std::string& hex)
{
    const auto bytes = ParseHex(hex);
    return CScript(bytes.begin(), bytes.end());
}

CMutableTransaction SmallTransaction(int version)
{
    CMutableTransaction tx;
    tx.nVersion = version;
    tx.vin.emplace_back(uint256S("0102"), 3, Script("51"));
    tx.vout.emplace_back(7, Script("52"));
    return tx;
}

// Zero bytes with the code at offset 38, low byte first. The size test in the loop cuts the code
// off for short payloads: a size of 41 leaves out its fourth byte.
std::vector<unsigned char> Payload(uint32_t code, size_t size = PAYLOAD_HEADER_BYTES)
{
    std::vector<unsigned char> payload(size);
    for (size_t i = 0; i < 4 && 38 + i < size; ++i) payload[38 + i] = code >> (8 * i);
    return payload;
}
}  // namespace

TEST(Transaction, VersionDecidesTheFormOfOutputs)
{
    // One input: the count, the id with its low byte first (0102 becomes 0201), the index 3, the
    // script 51 behind its length, and the default sequence.
    const std::string input =
        "010201000000000000000000000000000000000000000000000000000000000000030000000151ffffffff";
    const std::string output = "07000000000000000152";
    const std::string extras = "0000000000000000046b6f7661";

    // Versions 100 and 101 are the two sides of the limit. From 101 on, an output also carries
    // eight bytes of height and the reserve behind its length, 8 + 1 + 4 = 13 bytes.
    const CTransaction plain(SmallTransaction(100));
    EXPECT_EQ(Hex(plain), "64000000" + input + "01" + output + "00000000");
    const CTransaction full(SmallTransaction(101));
    EXPECT_EQ(Hex(full), "65000000" + input + "01" + output + extras + "00000000");
    EXPECT_EQ(full.GetTotalSize(), plain.GetTotalSize() + 13);
    EXPECT_NE(full.GetHash(), plain.GetHash());

    // The stream's own version counts only for an output outside a transaction.
    EXPECT_EQ(Hex(full, 1), Hex(full));
    EXPECT_EQ(Hex(full.vout[0], 100), output);
    EXPECT_EQ(Hex(full.vout[0], 101), output + extras);
    // The hash of an output alone does not depend on the version of the transaction around it.
    EXPECT_EQ(full.vout[0].GetHash(), plain.vout[0].GetHash());
}

TEST(Transaction, ReadingReplacesEverything)
{
    CMutableTransaction before = SmallTransaction(103);
    // A payload and a height that the version 1 bytes below do not contain. Reading must put both
    // back to their defaults, or the old values would survive in the new transaction.
    before.vout[0].vReserve = Payload(PAYLOAD_TRANSFER_ASSET);
    before.vout[0].nUnlockedHeight = 9;
    CTransaction tx(before);

    const CTransaction plain(SmallTransaction(1));
    Read(tx, Hex(plain));
    EXPECT_EQ(tx.GetHash(), plain.GetHash());
    EXPECT_EQ(tx.vout, plain.vout);
    EXPECT_EQ(tx.vout[0].nUnlockedHeight, 0);
    EXPECT_EQ(HexStr(tx.vout[0].vReserve), "6b6f7661");
    // The default reserve fits in the output itself, so the buffer of the old payload must be
    // gone.
    EXPECT_EQ(tx.vout[0].vReserve.allocated_memory(), 0u);

    CTxOut output = before.vout[0];
    CDataStream stream(SER_DISK, 100);
    stream << plain.vout[0];
    stream >> output;
    EXPECT_EQ(output, plain.vout[0]);
}

TEST(Transaction, IdFollowsTheFields)
{
    // A default CTransaction has a null id, whereas one made from an empty mutable transaction has
    // the hash of its ten bytes: version 103, two zero counts and the lock time.
    EXPECT_TRUE(CTransaction().GetHash().IsNull());
    const auto empty = ParseHex("67000000000000000000");
    EXPECT_EQ(CTransaction(CMutableTransaction()).GetHash(), Hash(empty.begin(), empty.end()));

    const CMutableTransaction source = SmallTransaction(103);
    CTransaction tx(source);
    EXPECT_EQ(tx.GetHash(), source.GetHash());

    CTransaction copy(tx);
    CTransaction moved(std::move(copy));
    CTransaction assigned;
    assigned = std::move(moved);
    EXPECT_EQ(assigned.GetHash(), tx.GetHash());
    EXPECT_EQ(Hex(assigned), Hex(tx));
    // The views belong to the object itself, not to the one that it was made from.
    tx = CTransaction();
    EXPECT_EQ(assigned.vin, source.vin);
    EXPECT_TRUE(tx.vin.empty());
}

TEST(Transaction, TruncatedDataThrows)
{
    const std::string hex = Hex(CTransaction(SmallTransaction(103)));
    // Two hex digits are one byte, so this tries each proper prefix, the empty one included.
    for (size_t length = 0; length < hex.size(); length += 2) {
        CTransaction tx;
        EXPECT_THROW(Read(tx, hex.substr(0, length)), std::ios_base::failure) << length;
    }
}

// Up to 16 bytes lie in the output itself.
TEST(Transaction, PayloadsOfAllLengthsTakeEachOthersPlace)
{
    using Bytes = std::vector<unsigned char>;
    const auto bytesOf = [](const CTxOut& out) {
        return Bytes(out.vReserve.begin(), out.vReserve.end());
    };
    const auto bytesOfSize = [](size_t size) {
        Bytes bytes(size);
        // The first byte depends on the size, and the values wrap at 256, so contents of different
        // lengths also differ from the start.
        for (size_t i = 0; i < size; ++i) bytes[i] = size + i;
        return bytes;
    };
    // The sizes surround the 16 bytes kept inside and 252/253, where the length prefix grows from
    // one byte to three.
    constexpr size_t SIZES[] = {0, 1, 4, 15, 16, 17, 252, 253, 3000, 3001};
    for (const size_t first : SIZES) {
        for (const size_t second : SIZES) {
            CTxOut a, b;
            a.vReserve = bytesOfSize(first);
            b.vReserve = bytesOfSize(second);
            std::swap(a, b);
            EXPECT_EQ(bytesOf(a), bytesOfSize(second));
            EXPECT_EQ(bytesOf(b), bytesOfSize(first));
            // With sizes 4 and 17, the swap leaves 17 bytes in a and 4 in b. These go to taken and
            // a, and the 17 then come back into b.
            CTxOut taken = std::move(a);
            a = b;
            EXPECT_EQ(bytesOf(a), bytesOfSize(first));
            b = std::move(taken);
            EXPECT_EQ(bytesOf(b), bytesOfSize(second));
            // An output that was moved from must still accept a new value.
            taken.vReserve = b.vReserve;
            EXPECT_EQ(taken.vReserve, b.vReserve);

            CMutableTransaction tx = SmallTransaction(103);
            tx.vout = {a, b};
            const std::string hex = Hex(tx);
            CTransaction read;
            Read(read, hex);
            EXPECT_EQ(read.vout, tx.vout);
            Read(read, hex);  // over what it holds
            EXPECT_EQ(read.GetHash(), tx.GetHash());
            // Ten digits are five bytes: the lock time and the last byte of the second output. The
            // read therefore breaks off inside the outputs, over a transaction that already holds
            // data.
            EXPECT_THROW(Read(read, hex.substr(0, hex.size() - 10)), std::ios_base::failure);
        }
    }
}

TEST(Transaction, ValuesOfCoinsAndAssets)
{
    auto jpos = Payload(PAYLOAD_TRANSFER_ASSET);
    // The payload keeps the transfer code at offset 38, so only this prefix makes the row count as
    // coins.
    std::copy_n("kovajpos", 8, jpos.begin());
    // Codes 200 to 206 are assets. 0x010000C8 has 200 as its low byte but is another number, so a
    // check of one byte would fail this row.
    const struct {
        const char* name;
        PayloadBytes payload;
        bool isAsset;
    } kinds[] = {
        {"plain", CTxOut().vReserve, false},
        {"first asset class", Payload(200), true},
        {"last asset class", Payload(206), true},
        {"below", Payload(199), false},
        {"above", Payload(207), false},
        {"application", Payload(PAYLOAD_REGISTER_APP), false},
        {"all four bytes count", Payload(0x010000C8), false},
        {"too short", Payload(PAYLOAD_TRANSFER_ASSET, 41), false},
        {"block production", jpos, false},
    };
    for (const auto& kind : kinds) {
        CMutableTransaction tx = SmallTransaction(103);
        tx.vout[0].vReserve = kind.payload;
        EXPECT_EQ(IsAssetOutput(tx.vout[0]), kind.isAsset) << kind.name;
        // The value 7 must turn up in exactly one of the two sums.
        EXPECT_EQ(CTransaction(tx).GetValueOut(true), kind.isAsset ? 7 : 0) << kind.name;
        EXPECT_EQ(CTransaction(tx).GetValueOut(false), kind.isAsset ? 0 : 7) << kind.name;
    }
}

TEST(Transaction, ValuesOutOfRange)
{
    const char* const coinError = "CTransaction::GetValueOut(): kova value out of range";
    const char* const assetError = "CTransaction::GetValueOut(): asset value out of range";
    // Coins and assets have separate limits. A total equal to the limit passes, one more throws.
    // The rows with the largest CAmount behind a 1 would overflow if the sum were formed before
    // the single value is checked.
    const struct {
        bool asset;
        std::vector<CAmount> values;
        const char* error;
    } cases[] = {
        {false, {MAX_MONEY - 1, 1}, nullptr},
        {false, {MAX_MONEY, 1}, coinError},
        {false, {-1}, coinError},
        {false, {1, std::numeric_limits<CAmount>::max()}, coinError},
        {true, {MAX_ASSETS}, nullptr},
        {true, {MAX_ASSETS, 1}, assetError},
        {true, {1, std::numeric_limits<CAmount>::max()}, assetError},
        {true, {1, std::numeric_limits<CAmount>::min()}, assetError},
    };
    for (const auto& test : cases) {
        CMutableTransaction tx;
        for (const CAmount value : test.values) {
            tx.vout.emplace_back(value, CScript());
            if (test.asset) tx.vout.back().vReserve = Payload(PAYLOAD_ISSUE_ASSET);
        }
        std::string error;
        try {
            CTransaction(tx).GetValueOut(test.asset);
        } catch (const std::runtime_error& e) {
            error = e.what();
        }
        // A null pointer is no valid C string to compare with, so success is expected as empty
        // text.
        EXPECT_EQ(error, test.error ? test.error : "");
    }
}

TEST(Transaction, PrioritySizeLeavesOutTheInputs)
{
    // Each input takes off 41 bytes and its script, counted up to 110, but only if the size is
    // larger than that. With 107 script bytes it is 148, so 100 and 148 stay and 300 becomes 152.
    // With 200 it is 41 + 110 = 151, which leaves 149.
    const struct {
        size_t scriptBytes;
        unsigned int size, modified;
    } cases[] = {{107, 100, 100}, {107, 148, 148}, {107, 300, 152}, {200, 300, 149}};
    for (const auto& test : cases) {
        CMutableTransaction tx = SmallTransaction(103);
        tx.vin[0].scriptSig = CScript();
        tx.vin[0].scriptSig.resize(test.scriptBytes);
        EXPECT_EQ(CTransaction(tx).CalculateModifiedSize(test.size), test.modified);
    }
    const CTransaction tx(SmallTransaction(103));
    EXPECT_EQ(tx.CalculateModifiedSize(), tx.GetTotalSize() - 42);
    // The one-byte script makes the deduction 42, so the priority is 1000 / (142 - 42) = 10.
    EXPECT_DOUBLE_EQ(tx.ComputePriority(1000, 142), 10);
}

TEST(Transaction, Texts)
{
    const uint256 id = uint256S("ab");
    const std::string idText = std::string(62, '0') + "ab";
    EXPECT_EQ(COutPoint(id, 2).ToString(), "COutPoint(" + idText + ", 2)");
    EXPECT_EQ(COutPoint(id, 2).ToStringShort(), idText + "-2");

    const CScript script = Script("000102030405060708090a0b0c0d0e0f10");
    // An ordinary input shows the first 24 digits of its script and leaves out a default sequence.
    // A null previous output makes it a coinbase, whose script is shown whole.
    EXPECT_EQ(CTxIn(COutPoint(id, 2), script).ToString(),
              "CTxIn(COutPoint(" + idText + ", 2), scriptSig=000102030405060708090a0b)");
    EXPECT_EQ(CTxIn(COutPoint(), script, 5).ToString(),
              "CTxIn(COutPoint(" + std::string(64, '0') +
                  ", 4294967295), coinbase 000102030405060708090a0b0c0d0e0f10, nSequence=5)");
    // Here the script is cut after 30 digits, that is 15 of its 17 bytes.
    EXPECT_EQ(CTxOut(150'000'001, script, 12).ToString(),
              "CTxOut(nValue=1.50000001, scriptPubKey=000102030405060708090a0b0c0d0e, "
              "nUnlockedHeight=12, vReserve=6b6f7661)");

    const CTransaction tx(SmallTransaction(103));
    EXPECT_EQ(tx.ToString(), "CTransaction(hash=" + tx.GetHash().ToString().substr(0, 10) +
                                 ", ver=103, vin.size=1, vout.size=1, nLockTime=0)\n    " +
                                 tx.vin[0].ToString() + "\n    " + tx.vout[0].ToString() + "\n");
}

TEST(OutPoint, OrderIsThatOfTheStoredBytes)
{
    // In text the last stored byte comes first.
    const uint256 low = uint256S("02" + std::string(62, '0'));
    const uint256 high = uint256S("01");
    // low has 02 as its last stored byte and 00 as its first, while high starts with 01, so low
    // sorts first although its text looks larger. The index counts only between equal hashes.
    EXPECT_LT(COutPoint(low, 9), COutPoint(high, 0));
    EXPECT_LT(COutPoint(high, 0), COutPoint(high, 1));
    EXPECT_TRUE(COutPoint().IsNull());
    // A null outpoint needs both the zero hash and the index 4294967295.
    EXPECT_FALSE(COutPoint(uint256(), 0).IsNull());
}
