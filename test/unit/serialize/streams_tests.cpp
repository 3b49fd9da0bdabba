/*
 * Exercises the three streams that serialization runs on: a queue of bytes in memory, a wrapper
 * round a C file, and a reader that keeps the last part of a file in a ring. Besides plain reading
 * and writing, the tests fix what remains after a failure and which message is thrown. Numbered
 * supplies files whose bytes follow from their position, so a read from a wrong place shows.
 */
#include "serialize/streams.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

using testing::HasSubstr;
using testing::ThrowsMessage;

namespace
{

// Looks for a part of the message only, because the library may add text of its own to what() of
// ios_base::failure.
auto Fails(const char* text)
{
    return ThrowsMessage<std::ios_base::failure>(HasSubstr(text));
}

// A file whose byte p is p modulo 251.
FILE* Numbered(size_t length)
{
    FILE* file = std::tmpfile();
    for (size_t i = 0; i < length; ++i) std::fputc(i % 251, file);
    std::rewind(file);
    return file;
}

}  // namespace

TEST(DataStream, IsAQueueOfBytes)
{
    CDataStream s(SER_DISK, 5);
    s << uint32_t(0x04030201);
    unsigned char bytes[4];
    s.read(bytes, 3);
    EXPECT_EQ(s.size(), 1u);
    // Indexes count from the first unread byte.
    EXPECT_EQ(s[0], 4);
    EXPECT_THAT([&] { s.read(bytes, 2); }, Fails("CDataStream::read(): end of data"));
    // The refused read took nothing, so the last byte can still be read.
    EXPECT_EQ(s.size(), 1u);
    s.read(bytes, 1);
    EXPECT_TRUE(s.empty());
    EXPECT_THAT([&] { s.read(bytes, 1); }, Fails("end of data"));

    s << std::string("ab");
    CDataStream outer(SER_DISK, 5);
    // A stream goes into another as its bare unread bytes, without a length in front.
    outer << s << 'c';
    EXPECT_EQ(std::string(outer.begin(), outer.end()), "\2abc");
}

TEST(DataStream, XorRepeatsTheKeyFromTheFirstUnreadByte)
{
    CDataStream s(SER_DISK, 0);
    s << uint32_t(0);
    char first;
    s.read(&first, 1);
    s.Xor({});
    EXPECT_EQ(std::string(s.begin(), s.end()), std::string(3, '\0'));
    // One byte is already read, yet the key starts with x; counted from the start of the stream,
    // the result would be yxy.
    s.Xor({'x', 'y'});
    EXPECT_EQ(std::string(s.begin(), s.end()), "xyx");
}

TEST(AutoFile, ReadsWhatItWrote)
{
    CAutoFile file(std::tmpfile(), SER_DISK, 0);
    CDataStream raw(SER_DISK, 0);
    raw << 'a';
    file << std::string("text") << raw;
    // C requires repositioning between writing to a file and reading from it.
    std::rewind(file.Get());
    std::string text;
    char c;
    file >> text >> c;
    EXPECT_EQ(text, "text");
    EXPECT_EQ(c, 'a');
    EXPECT_THAT([&] { file >> c; }, Fails("CAutoFile::read: end of file"));

    FILE* const handle = file.release();
    EXPECT_TRUE(file.IsNull());
    // freopen gives the same handle a new target opened for reading, so that a write must fail.
    CAutoFile readOnly(std::freopen("/dev/null", "r", handle), SER_DISK, 0);
    EXPECT_THAT([&] { readOnly << c; }, Fails("CAutoFile::write: write failed"));
}

TEST(AutoFile, RefusesToWorkWithoutAFile)
{
    CAutoFile file(nullptr, SER_DISK, 0);
    int n = 0;
    EXPECT_TRUE(file.IsNull());
    EXPECT_THAT([&] { file << n; }, Fails("CAutoFile::operator<<: file handle is NULL"));
    EXPECT_THAT([&] { file >> n; }, Fails("CAutoFile::operator>>: file handle is NULL"));
    EXPECT_THAT([&] { file.read(&n, 1); }, Fails("CAutoFile::read: file handle is NULL"));
    EXPECT_THAT([&] { file.write(&n, 1); }, Fails("CAutoFile::write: file handle is NULL"));
}

TEST(BufferedFile, ReadsThroughTheRingAndBack)
{
    // The ring holds 100 bytes and keeps 30 for going back, which leaves 70 as the longest read.
    // Bytes 100 places apart differ modulo 251, so stale ring contents cannot pass.
    CBufferedFile file(Numbered(1000), 100, 30, SER_DISK, 0);
    unsigned char bytes[71];
    for (size_t at = 0; at + 35 <= 700; at += 35) {
        file.read(bytes, 35);
        for (size_t i = 0; i < 35; ++i) ASSERT_EQ(bytes[i], (at + i) % 251);
    }
    EXPECT_EQ(file.GetPos(), 700u);
    // 20 bytes back, within the 30 that are kept.
    ASSERT_TRUE(file.SetPos(680));
    file.read(bytes, 1);
    EXPECT_EQ(bytes[0], 680 % 251);

    EXPECT_THAT([&] { file.read(bytes, 71); }, Fails("Read larger than buffer size"));
    EXPECT_TRUE(file.SetLimit(690));
    // The position is 681 already. The refused limit leaves 690 in force, so 10 bytes are too many
    // and 9 just fit.
    EXPECT_FALSE(file.SetLimit(600));
    EXPECT_THAT([&] { file.read(bytes, 10); }, Fails("Read attempted past buffer limit"));
    file.read(bytes, 9);
    EXPECT_TRUE(file.SetLimit());

    // Value 250 lies at 250, 501 and 752. The search from 690 stops in front of the byte, not
    // behind it.
    file.FindByte(char(250));
    EXPECT_EQ(file.GetPos(), 752u);
    file.read(bytes, 2);
    EXPECT_EQ(bytes[0], 250);
    EXPECT_EQ(bytes[1], 0);
    EXPECT_THAT([&] { file.FindByte(char(251)); }, Fails("CBufferedFile::Fill: end of file"));
    EXPECT_TRUE(file.eof());
    EXPECT_EQ(file.GetPos(), 1000u);
}

TEST(BufferedFile, GoesAsNearAsTheRingAllows)
{
    CBufferedFile file(Numbered(50), 100, 10, SER_DISK, 0);
    unsigned char byte;
    file.read(&byte, 1);  // the whole file is in the ring now
    // Of the 50 bytes read, 10 may be taken back, so the position stops at 40 and the result is
    // false.
    EXPECT_FALSE(file.SetPos(39));
    EXPECT_EQ(file.GetPos(), 40u);
    EXPECT_TRUE(file.SetPos(50));
    EXPECT_FALSE(file.SetPos(51));
    EXPECT_EQ(file.GetPos(), 50u);
}
