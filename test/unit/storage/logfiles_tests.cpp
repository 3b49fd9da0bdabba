#include "storage/logfiles.h"

#include "storage/dbwrapper.h"
#include "support/tempdir.h"

#include <gtest/gtest.h>
#include <leveldb/env.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

namespace fs = std::filesystem;

namespace
{
constexpr int RECORDS = 400;
constexpr std::streamoff PAGE = 4096;

// The paths of the files whose name has the part, in their order.
std::vector<fs::path> Files(const fs::path& folder, const std::string& part)
{
    std::vector<fs::path> files;
    for (const auto& entry : fs::directory_iterator(folder)) {
        if (entry.path().filename().string().find(part) != std::string::npos) {
            files.push_back(entry.path());
        }
    }
    std::ranges::sort(files);
    return files;
}

void Overwrite(const fs::path& path, std::streamoff offset, const std::string& bytes)
{
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(offset);
    file.write(bytes.data(), std::ssize(bytes));
}

// The directory of a database as it is amid its work.
void CopyAtWork(const fs::path& copy)
{
    const TemporaryDirectory dir;
    CDBWrapper db(dir.path, 8 << 20);
    for (int i = 0; i < RECORDS; ++i) {
        CDBBatch batch(db.GetObfuscateKey());
        batch.Write(i, std::string(500, 'x'));
        db.WriteBatch(batch);
    }
    fs::copy(dir.path, copy, fs::copy_options::recursive);
    fs::remove(copy / "LOCK");
}

// How many records there are. They must be the first ones.
int CountRecords(const fs::path& folder)
{
    CDBWrapper db(folder, 1 << 20);
    int count = 0;
    while (count < RECORDS && db.Exists(count)) ++count;
    for (int i = count; i < RECORDS; ++i) EXPECT_FALSE(db.Exists(i)) << i << " after " << count;
    return count;
}
}  // namespace

TEST(LogFiles, APowerFailureTakesOnlyWhatCameLast)
{
    // The page of a block's middle, of its start, and the first of all.
    for (const int page : {13, 8, 0}) {
        const TemporaryDirectory dir;
        CopyAtWork(dir.path / "db");
        const std::vector<fs::path> logs = Files(dir.path / "db", ".log");
        ASSERT_EQ(logs.size(), 1u);
        Overwrite(logs[0], page * PAGE, std::string(PAGE, '\0'));
        const int count = CountRecords(dir.path / "db");
        EXPECT_NEAR(count, page * PAGE / 530, 3) << "page " << page;
        EXPECT_EQ(CountRecords(dir.path / "db"), count) << "the next opening finds the same";
    }
}

TEST(LogFiles, AnUnfinishedEntryOfTheListOfTablesDoesNotCount)
{
    const TemporaryDirectory dir;
    CopyAtWork(dir.path / "db");
    const fs::path list = Files(dir.path / "db", "MANIFEST").at(0);
    const auto size = static_cast<std::streamoff>(fs::file_size(list));
    // A header for 100 bytes, whose page was not written.
    Overwrite(list, size, std::string("sum.\x64\0\1", 7) + std::string(100, '\0'));
    EXPECT_EQ(CountRecords(dir.path / "db"), RECORDS);
}

TEST(LogFiles, OtherDamageIsReported)
{
    const TemporaryDirectory dir;
    CopyAtWork(dir.path / "list");
    Overwrite(Files(dir.path / "list", "MANIFEST").at(0), 20, "?");
    EXPECT_THROW(CountRecords(dir.path / "list"), dbwrapper_error) << "entries follow";

    CopyAtWork(dir.path / "log");
    const fs::path log = Files(dir.path / "log", ".log").at(0);
    fs::copy(log, dir.path / "log" / "000099.log");
    Overwrite(log, PAGE, std::string(PAGE, '\0'));
    EXPECT_THROW(CountRecords(dir.path / "log"), dbwrapper_error) << "a newer log follows";
}

TEST(LogFiles, ALogIsOnTheDiskBeforeTheNextOneBegins)
{
    // Notes in which order files are made and synced.
    class Notes : public leveldb::EnvWrapper
    {
    public:
        explicit Notes(std::string& text) : EnvWrapper(leveldb::Env::Default()), text(text) {}
        leveldb::Status NewWritableFile(const std::string& path,
                                        leveldb::WritableFile** result) override
        {
            text += "new ";
            *result = new File(text);
            return leveldb::Status::OK();
        }

    private:
        class File : public leveldb::WritableFile
        {
        public:
            explicit File(std::string& text) : text(text) {}
            leveldb::Status Append(const leveldb::Slice&) override { return Note("write "); }
            leveldb::Status Close() override { return Note("close "); }
            leveldb::Status Flush() override { return Note("flush "); }
            leveldb::Status Sync() override { return Note("sync "); }

        private:
            leveldb::Status Note(const char* what)
            {
                text += what;
                return leveldb::Status::OK();
            }
            std::string& text;
        };
        std::string& text;
    };

    std::string notes;
    Notes rest(notes);
    const auto env = MakeLogFileEnv(rest);
    const auto make = [&](const char* path) {
        leveldb::WritableFile* file = nullptr;
        env->NewWritableFile(path, &file);
        return std::unique_ptr<leveldb::WritableFile>(file);
    };
    std::unique_ptr<leveldb::WritableFile> log = make("db/000003.log");
    log->Append("record");
    const auto table = make("db/000004.ldb");
    const auto next = make("db/000005.log");
    log.reset();
    make("db/000007.log");
    EXPECT_EQ(notes, "new write new sync new sync new ");
}
