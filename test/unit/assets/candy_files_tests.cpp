/*
 * Checks the files that WriteHeightFiles and VerifyDetailFile keep in GetHeightDir() against a
 * model held in memory. The fixture grows and shrinks a chain with Connect and Disconnect,
 * Expected() derives the wanted files from blocks and chainActive, and Stored() reads what is on
 * disk. The tests break off writes, remove or damage files, and compare the two maps again. After
 * a broken write VerifyDetailFile comes before the write that is compared, as it cuts detail.dat
 * back to records that can be continued.
 */
#include "assets/candy/writer.h"
#include "assets/chainhooks.h"
#include "candy_chain.h"
#include "support/fulldisk.h"

#include <fstream>
#include <random>

namespace fs = std::filesystem;

class CandyFilesTest : public CandyChain
{
protected:
    CandyFilesTest() { EXPECT_TRUE(VerifyDetailFile()); }

    static std::string Read(const fs::path& path)
    {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    static void Write(const fs::path& path, const std::string& bytes)
    {
        std::ofstream(path, std::ios::binary) << bytes;
    }

    // A record takes 48 bytes: the address filled up to 40 with zero bytes, then the 8 raw bytes
    // of the amount. Empty amounts give an empty string, so the file is expected to exist even
    // then.
    static std::string Records(const Amounts& amounts)
    {
        std::string bytes;
        for (const auto& [address, nAmount] : amounts) {
            std::string record = address;
            record.resize(40);
            record.append(reinterpret_cast<const char*>(&nAmount), 8);
            bytes += record;
        }
        return bytes;
    }

    // What the directory should hold, by file name.
    std::map<std::string, std::string> Expected() const
    {
        std::map<std::string, std::string> files;
        files["all.dat"] = Records(blocks.empty() ? Amounts() : blocks.back().held);
        const std::vector<int> candy = CandyHeights();
        // blocks[i] stands for height FIRST + i, so three blocks end at FIRST + 2. A candy block
        // at the tip gets no .change file, as no block follows it yet.
        const int nLast = FIRST - 1 + int(blocks.size());
        for (size_t i = 0; i < candy.size() && candy[i] < nLast; ++i) {
            // The span runs to the next candy block, or to the tip after the last one. With candy
            // at FIRST + 2 and FIRST + 5 and the tip at FIRST + 9, the first file compares
            // blocks[5] with blocks[2] and the second blocks[9] with blocks[5].
            const int nEnd = i + 1 < candy.size() ? candy[i + 1] : nLast;
            files[std::to_string(candy[i]) + ".change"] =
                Records(Difference(blocks[nEnd - FIRST].held, blocks[candy[i] - FIRST].held));
        }
        std::string& detail = files["detail.dat"];
        int32_t nPrevCandy = 0;
        for (size_t i = 0; i < blocks.size(); ++i) {
            const CBlockIndex& index = *chainActive.Tip()->GetAncestor(FIRST + int(i));
            const CAmount nReward = GetCreatedCoins(index);
            const auto add = [&](const auto& number) {
                detail.append(reinterpret_cast<const char*>(&number), sizeof(number));
            };
            add(int32_t(index.nHeight));
            add(nPrevCandy);
            add(nReward);
            add(blocks[i].nFiltered);
            add(int64_t(blocks[i].fCandy));
            // Updated after the record is built, so a candy block names the candy block before it
            // and not itself. The first one names 0.
            if (blocks[i].fCandy) nPrevCandy = index.nHeight;
        }
        return files;
    }

    static std::map<std::string, std::string> Stored()
    {
        std::map<std::string, std::string> files;
        for (const auto& entry : fs::directory_iterator(GetHeightDir())) {
            files[entry.path().filename()] = Read(entry.path());
        }
        return files;
    }

    void ConnectSome(std::mt19937& random, int count)
    {
        const std::string ended = OnSelectedNetwork(g_strPutCandyAddress);
        for (int i = 0; i < count; ++i) {
            // When n is 0, the single unit goes to g_strPutCandyAddress instead of to one of the
            // addresses 21 to 39.
            const int n = random() % 20;
            Connect({{Address(n), CAmount(1 + random() % 9)}, {n ? Address(20 + n) : ended, 1}},
                    random() % 8 == 0);
        }
    }
};

TEST_F(CandyFilesTest, FollowTheChainThroughReorganisationsAndFullDisks)
{
    std::mt19937 random(2);
    Connect();
    Disconnect();
    EXPECT_TRUE(WriteHeightFiles());
    EXPECT_EQ(Stored(), Expected()) << "empty before the first block that counts";
    ConnectSome(random, 60);
    for (int round = 0; round < 40; ++round) {
        for (int i = random() % 30; i > 0; --i) Disconnect();
        ConnectSome(random, random() % 40);
        {
            // Ends somewhere in the middle.
            const FullDisk disk(random() % 3000);
            // The result is ignored because this write may fail. The braces end the life of disk
            // before the files are checked and written again.
            WriteHeightFiles();
        }
        // About half of the rounds skip the repair, so a later write can meet the remains of
        // several broken ones on a chain that has moved on since.
        if (random() % 2) continue;
        ASSERT_TRUE(VerifyDetailFile());
        ASSERT_TRUE(WriteHeightFiles());
        ASSERT_EQ(Stored(), Expected()) << "round " << round;
    }
}

TEST_F(CandyFilesTest, WhatIsMissingIsWrittenAnew)
{
    std::mt19937 random(3);
    ConnectSome(random, 50);
    ASSERT_TRUE(WriteHeightFiles());
    fs::remove_all(GetHeightDir());
    ASSERT_TRUE(VerifyDetailFile());
    // An ofstream creates no directories, so this needs VerifyDetailFile to have made the removed
    // one again. The next write has to delete the .change.bak, which Expected() does not list, and
    // to leave notes alone.
    Write(GetHeightDir() / "7.change.bak", "left behind");
    Write(GetHeightDir() / "notes", "of the user");
    ASSERT_TRUE(WriteHeightFiles());
    auto expected = Expected();
    expected["notes"] = "of the user";
    EXPECT_EQ(Stored(), expected);
}

TEST_F(CandyFilesTest, DamagedDetails)
{
    std::mt19937 random(4);
    ConnectSome(random, 3);
    ASSERT_TRUE(WriteHeightFiles());
    const fs::path path = GetHeightDir() / "detail.dat";
    const std::string good = Read(path);
    constexpr size_t SIZE = CBlockDetailRecord::SIZE;

    // An interrupted write leaves more than was completed, or part of a record.
    for (const std::string& bytes : {good + good, good + "rest", good.substr(0, SIZE + 5)}) {
        Write(path, bytes);
        EXPECT_TRUE(VerifyDetailFile());
        // Only whole records survive, and no more than the chain has blocks: six records and three
        // with a rest both come back as three, while one record and 5 bytes come back as one.
        EXPECT_EQ(Read(path), bytes.substr(0, std::min(good.size(), bytes.size() / SIZE * SIZE)));
        EXPECT_TRUE(WriteHeightFiles());
        EXPECT_EQ(Read(path), good);
    }
    EXPECT_EQ(GetDetailFileLastHeight(), FIRST + 2);

    for (const size_t nRight : {0, 1, 2}) {
        std::string bytes = good;
        // This byte belongs to the height that opens the record. The file must be cut there and
        // not merely mended, or else the damage to the last byte would stay.
        ++bytes[nRight * SIZE];
        ++bytes.back();  // no check finds this one
        Write(path, bytes);
        EXPECT_TRUE(VerifyDetailFile());
        EXPECT_EQ(Read(path), good.substr(0, nRight * SIZE));
        EXPECT_TRUE(WriteHeightFiles());
        EXPECT_EQ(Read(path), good);
    }

    fs::remove_all(GetHeightDir());
    Write(GetHeightDir(), "no directory");
    EXPECT_FALSE(VerifyDetailFile());
}
