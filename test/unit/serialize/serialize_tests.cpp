/*
 * Pins down the byte format of serialized values and the way damaged input is refused. Written
 * turns a value into bytes and compares their number with the separately counted size, while Read
 * turns bytes into a value and expects none to be left over. The tests go from built-in types over
 * the two encodings of numbers to a class whose single declaration serves writing, reading and
 * counting. The last ones read containers whose claimed, stored and in-memory sizes differ widely.
 */
#include "serialize/serialize.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <list>
#include <map>
#include <set>
#include <string>

#include "serialize/streams.h"
#include "util/uint256.h"

using testing::HasSubstr;
using testing::ThrowsMessage;

namespace
{

using Bytes = std::vector<unsigned char>;

template <typename T>
Bytes Written(const T& value, int nType = SER_NETWORK, int nVersion = PROTOCOL_VERSION)
{
    CDataStream s(nType, nVersion);
    s << value;
    // Counting takes a path of its own, and a size that differs from the bytes written would
    // mislead whoever reserves space by it.
    EXPECT_EQ(s.size(), GetSerializeSize(value, nType, nVersion));
    return Bytes(s.begin(), s.end());
}

CDataStream From(const Bytes& bytes, int nType = SER_NETWORK, int nVersion = PROTOCOL_VERSION)
{
    return CDataStream(bytes.begin(), bytes.end(), nType, nVersion);
}

// Reads the whole of the bytes.
template <typename T>
T Read(const Bytes& bytes)
{
    CDataStream s = From(bytes);
    T value{};
    s >> value;
    EXPECT_TRUE(s.empty());
    return value;
}

struct Base {
    int32_t number = 0;
    SERIALIZATION_OP { READ_WRITE(self.number); }
};

// The order inside READ_WRITE is the order of the bytes, with the base first. ip is left out when
// hashing and later is left out up to version 100, so reader and writer must use the same type and
// version. sum is never stored and is worked out again after reading.
struct Record : Base {
    std::string text;
    uint32_t height = 0;
    unsigned char ip[2] = {};
    bool later = false;
    uint32_t sum = 0;  // memory only

    SERIALIZATION_OP
    {
        READ_WRITE(AsBase<Base>(self), LimitedString<3>(self.text), CVarInt(self.height));
        if (!(nType & SER_GETHASH)) READ_WRITE(CFlatData(self.ip));
        if (nVersion > 100) READ_WRITE(self.later);
        if constexpr (action.ForRead()) self.sum = self.number + self.height;
    }
};

}  // namespace

TEST(Serialize, BuiltInKinds)
{
    EXPECT_EQ(Written(true), Bytes({1}));
    EXPECT_EQ(Written(int16_t(-2)), Bytes({0xFE, 0xFF}));
    EXPECT_EQ(Written(uint32_t(0x01020304)), Bytes({4, 3, 2, 1}));
    EXPECT_EQ(Written(int64_t(-1)), Bytes(8, 0xFF));
    // The eight bytes of the IEEE 754 form 0x3FF0000000000000, lowest first.
    EXPECT_EQ(Written(1.0), Bytes({0, 0, 0, 0, 0, 0, 0xF0, 0x3F}));
    EXPECT_EQ(Written(std::string("ab")), Bytes({2, 'a', 'b'}));
    EXPECT_EQ(Written(std::vector<uint16_t>{1, 2}), Bytes({2, 1, 0, 2, 0}));
    EXPECT_EQ(Written(std::make_pair('a', uint160())),
              Bytes({'a', 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}));
    // Maps and sets are written in key order, not in the order of insertion, so equal contents
    // give equal bytes.
    EXPECT_EQ(Written(std::map<char, bool>{{'b', true}, {'a', false}}), Bytes({2, 'a', 0, 'b', 1}));
    EXPECT_EQ(Written(std::set<char>{'b', 'a'}), Bytes({2, 'a', 'b'}));

    // A byte other than 0 and 1 still reads as true.
    EXPECT_EQ(Read<bool>({7}), true);
    EXPECT_EQ(Read<int32_t>({0xFE, 0xFF, 0xFF, 0xFF}), -2);
    EXPECT_EQ(Read<double>({0, 0, 0, 0, 0, 0, 0xF0, 0xBF}), -1.0);
    EXPECT_EQ(Read<std::list<uint16_t>>({2, 1, 0, 2, 0}), (std::list<uint16_t>{1, 2}));
    // Of two elements with one key the first stays.
    EXPECT_EQ((Read<std::map<char, char>>({2, 'a', 1, 'a', 2})), (std::map<char, char>{{'a', 1}}));
    EXPECT_EQ(Read<std::set<char>>({3, 'b', 'a', 'b'}), (std::set<char>{'a', 'b'}));
}

TEST(Serialize, CompactSizes)
{
    const struct {
        uint64_t number;
        Bytes bytes;
    } cases[] = {
        {0, {0}},
        {252, {0xFC}},
        {253, {0xFD, 0xFD, 0x00}},
        {0xFFFF, {0xFD, 0xFF, 0xFF}},
        {0x10000, {0xFE, 0, 0, 1, 0}},
        {0x2000000, {0xFE, 0, 0, 0, 2}},
        {0x100000000, {0xFF, 0, 0, 0, 0, 1, 0, 0, 0}},
    };
    for (const auto& c : cases) {
        CDataStream s(SER_NETWORK, 0);
        WriteCompactSize(s, c.number);
        EXPECT_EQ(Bytes(s.begin(), s.end()), c.bytes);
        // Writing has no upper limit, but reading has: 0x2000000 comes back, while 0x100000000 is
        // written and then refused.
        if (c.number <= MAX_SIZE) {
            EXPECT_EQ(ReadCompactSize(s), c.number);
            EXPECT_TRUE(s.empty());
        }
    }

    const struct {
        Bytes bytes;
        const char* failure;
    } refused[] = {
        {{}, "end of data"},
        {{0xFD, 1}, "end of data"},
        {{0xFD, 0xFC, 0}, "non-canonical ReadCompactSize()"},
        {{0xFE, 0xFF, 0xFF, 0, 0}, "non-canonical ReadCompactSize()"},
        {{0xFE, 1, 0, 0, 2}, "ReadCompactSize(): size too large"},
        {{0xFF, 0, 0, 0, 2, 0, 0, 0, 0}, "non-canonical ReadCompactSize()"},
        {{0xFF, 0, 0, 0, 0, 1, 0, 0, 0}, "ReadCompactSize(): size too large"},
    };
    // A number must use its shortest form, so that it has one encoding: 0xFD 0xFC 0x00 is 252,
    // which fits in one byte. 0xFE 1 0 0 2 is 0x2000001, one above what is accepted.
    for (const auto& c : refused) {
        EXPECT_THAT(
            [&] {
                CDataStream s = From(c.bytes);
                ReadCompactSize(s);
            },
            ThrowsMessage<std::ios_base::failure>(HasSubstr(c.failure)));
    }
}

TEST(Serialize, VariableLengthNumbers)
{
    // Seven bits per byte, highest first, with the top bit set while more follow. Each byte that
    // has a successor adds one, which leaves no second encoding: 0x80 0x00 is (0 + 1) * 128 + 0 =
    // 128, and 0xFE 0x7F is (126 + 1) * 128 + 127 = 16383.
    const struct {
        uint64_t number;
        Bytes bytes;
    } cases[] = {
        {0, {0}},
        {127, {0x7F}},
        {128, {0x80, 0x00}},
        {255, {0x80, 0x7F}},
        {16383, {0xFE, 0x7F}},
        {16384, {0xFF, 0x00}},
        {0xFFFFFFFF, {0x8E, 0xFE, 0xFE, 0xFE, 0x7F}},
        {UINT64_MAX, {0x80, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0x7F}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Written(CVarInt(c.number)), c.bytes);
        uint64_t number = 1;
        From(c.bytes) >> CVarInt(number);
        EXPECT_EQ(number, c.number);
    }
    const int32_t negative = -1;
    // This is also the byte of 127, so the sign does not survive.
    EXPECT_EQ(Written(CVarInt(negative)), Bytes({0x7F}));

    // One above the largest number of each width.
    uint32_t narrow;
    // The bytes of 0xFFFFFFFF from the table, plus one with carry: 2^32. The next two are 2^31 and
    // 2^64.
    EXPECT_THROW(From({0x8E, 0xFE, 0xFE, 0xFF, 0x00}) >> CVarInt(narrow), std::ios_base::failure);
    int32_t narrowSigned;
    EXPECT_THROW(From({0x86, 0xFE, 0xFE, 0xFF, 0x00}) >> CVarInt(narrowSigned),
                 std::ios_base::failure);
    uint64_t wide;
    EXPECT_THROW(
        From({0x80, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0xFF, 0x00}) >> CVarInt(wide),
        std::ios_base::failure);
    EXPECT_THROW(From(Bytes(30, 0xFF)) >> CVarInt(wide), std::ios_base::failure);
}

TEST(Serialize, OneDeclarationWritesReadsAndCounts)
{
    Record record;
    record.number = 5;
    record.text = "abc";
    record.height = 128;
    record.ip[1] = 9;
    record.later = true;
    // Four bytes of number, the length 3 and the text, 128 as 0x80 0x00, two bytes of ip and one
    // of later: 13 in all.
    const Bytes whole = {5, 0, 0, 0, 3, 'a', 'b', 'c', 0x80, 0, 0, 9, 1};
    EXPECT_EQ(Written(record), whole);
    EXPECT_EQ(Written(record, SER_GETHASH, 100), Bytes({5, 0, 0, 0, 3, 'a', 'b', 'c', 0x80, 0}));
    // Version 100 drops later, but a size for disk still counts ip, hence 12.
    EXPECT_EQ(record.GetSerializeSize(SER_DISK, 100), whole.size() - 1);

    const Record read = Read<Record>(whole);
    EXPECT_EQ(Written(read), whole);
    // Reading worked this out as 5 + 128.
    EXPECT_EQ(read.sum, 133u);

    EXPECT_THAT(
        [] {
            // No text follows the length 4, so the message shows that the limit is checked before
            // the text is read.
            Read<Record>({5, 0, 0, 0, 4});
        },
        ThrowsMessage<std::ios_base::failure>(HasSubstr("String length limit exceeded")));
}

TEST(Serialize, FalseCountsClaimLittleMemory)
{
    // 32 million elements, of which none follow.
    const Bytes claim = {0xFE, 0, 0, 0, 2, 1, 2, 3};
    const auto fails = ThrowsMessage<std::ios_base::failure>(HasSubstr("end of "));

    // Takes a function that opens the stream, because a failed read has already used up part of
    // it. Capacity is measured, as it shows memory that was reserved and never filled.
    const auto expectLittle = [&](const auto& open, size_t limit) {
        Bytes bytes;
        EXPECT_THAT([&] { open() >> bytes; }, fails);
        EXPECT_LE(bytes.capacity(), limit);
        std::vector<Record> records;
        EXPECT_THAT([&] { open() >> records; }, fails);
        EXPECT_LE(records.capacity() * sizeof(Record), limit);
    };
    // Else a few bytes of a stranger would cost milliseconds.
    expectLittle([&] { return From(claim); }, 1000);
    // A file gets a higher limit than bytes in memory: one step may be reserved before the end of
    // the file shows.
    expectLittle(
        [&] {
            FILE* file = std::tmpfile();
            std::fwrite(claim.data(), 1, claim.size(), file);
            std::rewind(file);
            return CAutoFile(file, SER_DISK, PROTOCOL_VERSION);
        },
        MAX_STEP_BYTES);
}

TEST(Serialize, ReadsElementsThatTakeMuchMoreMemoryThanBytes)
{
    using Nested = std::vector<std::vector<std::string>>;
    // Each empty vector is a single zero byte when written but a whole object in memory. A guard
    // against false counts must not refuse such honest input.
    const Nested expected(100000);
    const Nested read = Read<Nested>(Written(expected));
    EXPECT_EQ(read, expected);
    EXPECT_EQ(Read<std::list<std::string>>(Bytes{3, 0, 1, 'a', 0}),
              (std::list<std::string>{"", "a", ""}));
}

TEST(Serialize, ReadsVectorsOfSeveralSteps)
{
    // Four bytes each, so the numbers fill twice MAX_STEP_BYTES and cannot arrive in one step.
    // Their values all differ, which would reveal a step that is lost or read twice.
    std::vector<uint32_t> numbers(MAX_STEP_BYTES / 2);
    for (size_t i = 0; i < numbers.size(); ++i) numbers[i] = i;
    const Bytes written = Written(numbers);
    EXPECT_EQ(Read<std::vector<uint32_t>>(written), numbers);
    EXPECT_EQ(Read<Bytes>(Written(written)), written);
}
