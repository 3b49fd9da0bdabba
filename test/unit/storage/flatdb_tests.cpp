#include "storage/flatdb.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <map>

#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "crypto/hash.h"
#include "support/tempdir.h"

namespace
{
struct Notes {
    std::map<std::string, int64_t> notes;
    bool fCleaned = false;

    void Clear() { notes.clear(); }
    void CleanUp() { fCleaned = true; }
    std::string ToString() const { return "notes"; }
    SERIALIZATION_OP { READ_WRITE(self.notes); }
};

class FlatDB : public testing::Test
{
protected:
    static void SetUpTestSuite() { SelectParams(CBaseChainParams::MAIN); }

    std::string ReadFile() const
    {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    void WriteFile(const std::string& bytes) const
    {
        std::ofstream(path, std::ios::binary) << bytes;
    }
    // A file of any bytes with their right checksum.
    void WriteSealed(std::string bytes) const
    {
        const uint256 checksum = Hash(bytes.begin(), bytes.end());
        bytes.append(checksum.begin(), checksum.end());
        WriteFile(bytes);
    }

    TemporaryDataDir dir;
    const std::filesystem::path path = dir.path / "notes.dat";
    CFlatDB<Notes> db{"notes.dat", "magicNotes", &Notes::CleanUp};
    const Notes some{{{"a", 1}, {"b", 2}}};
};
}  // namespace

TEST_F(FlatDB, StoresAndLoads)
{
    Notes loaded{{{"kept", 1}}};
    EXPECT_TRUE(db.Load(loaded)) << "there is no file yet";
    EXPECT_EQ(loaded.notes.size(), 1u);
    EXPECT_FALSE(loaded.fCleaned);

    EXPECT_TRUE(db.Dump(some));
    EXPECT_TRUE(db.Load(loaded));
    EXPECT_EQ(loaded.notes, some.notes);
    EXPECT_TRUE(loaded.fCleaned);

    EXPECT_TRUE(db.Dump(Notes()));
    EXPECT_EQ(ReadFile().size(), 11u + 4 + 1 + 32);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(dir.path), {}), 1);
}

TEST_F(FlatDB, DamagedAndForeignFiles)
{
    ASSERT_TRUE(db.Write(some));
    const std::string good = ReadFile();
    const std::string content = good.substr(0, good.size() - 32);
    std::string flipped = good;
    flipped[20] ^= 1;
    std::string otherNetwork = content;
    otherNetwork[11] ^= 1;
    using enum FlatDBReadStatus;

    const struct {
        const char* what;
        std::string bytes;
        bool fSeal;
        FlatDBReadStatus status;
    } cases[] = {
        {"empty", "", false, ReadCannotReadHash},
        {"short", good.substr(0, 31), false, ReadCannotReadHash},
        {"torn", good.substr(0, good.size() - 1), false, ReadBadChecksum},
        {"flipped bit", flipped, false, ReadBadChecksum},
        {"other contents", "\x0amagicOther" + content.substr(11), true, ReadBadMagicMessage},
        {"other network", otherNetwork, true, ReadBadNetworkMagic},
        {"body ends early", content.substr(0, content.size() - 1), true, ReadBadFormat},
        {"longer size than needed", std::string("\xfd\x0a\0", 3) + content.substr(1), true,
         ReadBadFormat},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        c.fSeal ? WriteSealed(c.bytes) : WriteFile(c.bytes);
        const std::string before = ReadFile();
        Notes notes{{{"old", 1}}};
        EXPECT_EQ(db.Read(notes), c.status);
        const bool fReplace = c.status == ReadBadFormat;
        EXPECT_EQ(notes.notes.empty(), fReplace);
        EXPECT_EQ(db.Load(notes), fReplace);
        EXPECT_EQ(db.Dump(some), fReplace);
        EXPECT_EQ(ReadFile() == before, !fReplace);
    }
}

TEST_F(FlatDB, AFailedWriteKeepsTheOldFile)
{
    ASSERT_TRUE(db.Dump(some));
    // Nothing can be written to the place of the new file.
    std::filesystem::create_directory(dir.path / "notes.dat.new");
    EXPECT_FALSE(db.Dump(Notes()));
    Notes loaded;
    EXPECT_TRUE(db.Load(loaded));
    EXPECT_EQ(loaded.notes, some.notes);
}
