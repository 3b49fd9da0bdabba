/*
 * Checks a text type for long RPC answers that keeps its content in pieces and can move large ones
 * out of memory into mapped files. The tests build texts of known size and letter, then compare
 * the content, the memory held and the number of mapped files. Other texts are often kept alive
 * just to raise the total, because the treatment of a new text depends on what all of them hold
 * together.
 */
#include "rpc/longtext.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <vector>

#include "error_of.h"
#include "rpc/json/rows.h"
#include "rpc/json/write.h"
#include "rpc/server.h"
#include "support/memory.h"
#include "support/tempdir.h"
#include "test_commands.h"
#include "util/paths.h"

namespace
{
constexpr size_t MEGABYTE = 1 << 20;

LongText MakeText(size_t megabytes, char letter)
{
    const std::string more(MEGABYTE, letter);
    LongText text;
    for (size_t i = 0; i < megabytes; ++i) text.Append(more);
    return text;
}

// Reads the mappings of the process rather than the directory, since the files have no name left
// there while they are in use.
int CountFiles()
{
    int count = 0;
    std::ifstream mapped("/proc/self/maps");
    for (std::string line; std::getline(mapped, line);) {
        count += line.find("/answer-") != std::string::npos;
    }
    return count;
}

LongText RunBatch(const std::string& calls)
{
    FinishWarmup();
    StartRPC();
    return JSONRPCExecBatch("[" + calls + "]");
}

// The view points into the piece, which must outlive it.
std::string_view Bytes(const LongText::Piece& piece)
{
    return {piece.bytes.get(), piece.size};
}
}  // namespace

TEST(LongText, IsTheSameWhateverItWasMadeOf)
{
    std::string expected;
    LongText text;
    const size_t sizes[] = {0, 1, 5, MEGABYTE, 3, MEGABYTE - 1, 3 * MEGABYTE + 1, 2, 100000};
    for (const size_t size : sizes) {
        // The letter follows from the length so far, so that neighbouring rounds can be told
        // apart: lengths 0, 3 and 18 give a, d and s.
        const std::string more(size, static_cast<char>('a' + expected.size() % 26));
        expected += more + more + more;
        text.Append(more);
        text.Join(more);
        LongText slow;
        for (size_t i = 0; i < size; i += 7) slow.Append(std::string_view(more).substr(i, 7));
        text.Join(slow);
        ASSERT_EQ(text.size(), expected.size());
        // Compared inside ASSERT_TRUE, as ASSERT_EQ would print megabytes on failure.
        ASSERT_TRUE(text.ToString() == expected) << size;
    }
    std::string sent;
    for (const LongText::Piece& piece : text.TakePieces()) sent += Bytes(piece);
    EXPECT_TRUE(sent == expected);
    EXPECT_EQ(text.size(), 0u);
}

TEST(LongText, ManyTogetherNeedLittleMemoryAndLeaveNothingBehind)
{
    const TemporaryDataDir data;
    const size_t before = HeldMegabytes();
    std::vector<LongText> texts;
    for (char letter = 'a'; letter < 'f'; ++letter) texts.push_back(MakeText(50, letter));
    // The five texts make 250 MiB together, so most of it must be outside memory.
    EXPECT_LT(HeldMegabytes(), before + 100);
    EXPECT_TRUE(std::filesystem::is_empty(GetDataDir()));
    char letter = 'a';
    for (LongText& text : texts) {
        const std::string expected(MEGABYTE, letter++);
        EXPECT_EQ(text.size(), 50 * MEGABYTE);
        for (const LongText::Piece& piece : text.TakePieces())
            EXPECT_TRUE(Bytes(piece) == expected);
    }
}

TEST(LongText, WithoutADiskLongListsAreRefusedWhileThereAreTooMany)
{
    const TemporaryDataDir data;
    GetDataDir();
    // Without the directory no file can be made, and the texts have to stay in memory.
    std::filesystem::remove_all(data.path);
    const TextAnswers answers;
    const auto list = [] {
        JSONRows rows(UniValue::VARR);
        for (int i = 0; i < 20; ++i) rows.Add(std::string(MEGABYTE, 'r'));
    };
    LongText others = MakeText(200, 'o');
    EXPECT_EQ(ErrorOf(list), "");
    // The list adds 20 MiB. It passes beside 200 MiB and is refused beside 250, though its own
    // size is the same.
    others.Join(MakeText(50, 'o'));
    EXPECT_EQ(ErrorOf(list), "-7 Too many long answers are being sent, try later");
    EXPECT_EQ(others.size(), 250 * MEGABYTE);
    others = {};
    EXPECT_EQ(ErrorOf(list), "");
}

TEST(LongText, SecretsStayInMemory)
{
    const TemporaryDataDir data;
    const LongText others = MakeText(70, 'o');
    const int files = CountFiles();
    LongText secret;
    secret.KeepSecret();
    secret.Append(std::string(2 * MEGABYTE, 's'));
    LongText joined = "[";
    joined.Join(secret);
    // Joining a secret makes the whole text secret, including what is added afterwards.
    joined.Append(std::string(2 * MEGABYTE, 'j'));
    // The pieces are kept in a variable, so a file behind them would still be mapped when the
    // files are counted.
    const auto pieces = joined.TakePieces();
    EXPECT_EQ(CountFiles(), files);

    const std::string call =
        R"({"method":"testecho","params":[")" + std::string(MEGABYTE / 10, 'e') + R"("]})";
    const std::string key = R"({"method":"masternode","params":["genkey"]},)";
    LongText batch = RunBatch(key + call);
    const auto withKey = batch.TakePieces();
    EXPECT_EQ(CountFiles(), files);
    // The same call without the key does go to a file, which shows that the key in the batch made
    // the difference above.
    batch = RunBatch(call);
    const auto withoutKey = batch.TakePieces();
    EXPECT_EQ(CountFiles(), files + 1);
}

TEST(LongText, WithoutADiskABatchRunsNoMoreCallsWhileThereAreTooMany)
{
    const TemporaryDataDir data;
    GetDataDir();
    std::filesystem::remove_all(data.path);
    const LongText others = MakeText(260, 'o');
    const std::string call =
        R"({"method":"testecho","params":[")" + std::string(MEGABYTE, 'e') + R"("]},)";
    const std::string text = RunBatch(call + R"({"method":"testecho","id":2})").ToString();
    // Looks at the last answer only. That call is tiny, so it is refused for what is already held,
    // not for its own length.
    EXPECT_EQ(text.substr(text.rfind(R"({"result")")),
              R"({"result":null,"error":{"code":-7,"message":"Too many long answers are being )"
              R"(sent, try later"},"id":2}])");
}

TEST(LongText, ShortEndsOfManyNeedLittleMemory)
{
    const TemporaryDataDir data;
    const LongText others = MakeText(70, 'o');
    const size_t before = HeldMegabytes();
    std::vector<std::vector<LongText::Piece>> waiting;
    for (int i = 0; i < 100; ++i) {
        LongText text = MakeText(1, 't');
        text.Append("end");
        waiting.push_back(text.TakePieces());
    }
    // If every short end took a megabyte of its own, the hundred texts would hold 100 MiB.
    EXPECT_LT(HeldMegabytes(), before + 20);
}
