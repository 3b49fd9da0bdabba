#include "support/fewfiles.h"
#include "support/fulldisk.h"
#include "support/killatwrite.h"
#include "support/tempdir.h"
#include "util/args.h"
#include "util/uint256.h"
#include "wallet/storage/backup.h"
#include "wallet/storage/backupdir.h"
#include "wallet/storage/childreport.h"
#include "wallet/storage/db.h"
#include "wallet/storage/pages.h"
#include "wallet/wallet.h"

#include <db_cxx.h>
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstddef>
#include <cstring>
#include <fstream>
#include <map>
#include <thread>

namespace fs = std::filesystem;

namespace
{

using Key = std::pair<std::string, int>;
const char* const FILE_NAME = "wallet.dat";

// For good: the system then has an error of the disk for every call that lists a folder.
void FailEveryListing()
{
    sock_filter program[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_getdents64, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EIO),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog filter{std::size(program), program};
    ASSERT_EQ(prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), 0);
    ASSERT_EQ(prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter), 0);
}

class DbTest : public testing::Test
{
protected:
    ~DbTest() override { bitdb.Flush(true); }

    // The records "name" of these numbers, each with its text.
    static void Fill(int from, int to, const std::string& text = "")
    {
        CDB db(FILE_NAME, "cr+");
        ASSERT_TRUE(db.BeginTxn());
        for (int i = from; i < to; ++i) ASSERT_TRUE(db.Write(Key("name", i), Text(i) + text));
        ASSERT_TRUE(db.CommitTxn());
    }
    static std::string Text(int i) { return "number " + std::to_string(i) + std::string(80, '.'); }

    // How many of them the file has.
    static int Count(int to)
    {
        CDB db(FILE_NAME, "r");
        int found = 0;
        for (int i = 0; i < to; ++i) {
            std::string text;
            found += db.Read(Key("name", i), text) && text.starts_with(Text(i));
        }
        return found;
    }

    bool FileHas(const std::string& name, const std::string& bytes) const
    {
        std::ifstream file(datadir.path / name, std::ios::binary);
        const std::string content((std::istreambuf_iterator<char>(file)), {});
        return content.find(bytes) != std::string::npos;
    }

    void Damage(int page, char kind = '\x5a') const
    {
        std::fstream file(datadir.path / FILE_NAME,
                          std::ios::binary | std::ios::in | std::ios::out);
        std::string bytes(4096, '\x5a');
        bytes[25] = kind;
        file.seekp(page * 4096);
        file << bytes;
    }

    const TemporaryDataDir datadir;
};

TEST_F(DbTest, RecordsAreWrittenReadAndErased)
{
    EXPECT_THROW(CDB(FILE_NAME, "r+"), std::runtime_error);
    EXPECT_EQ(bitdb.mapFileUseCount.count(FILE_NAME), 0u);

    CDB db(FILE_NAME, "cr+");
    int version = 0;
    EXPECT_TRUE(db.Read(std::string("version"), version));
    EXPECT_EQ(version, CLIENT_VERSION);
    EXPECT_TRUE(db.Write(std::string("version"), 7));
    CDB(FILE_NAME, "cr+").Read(std::string("version"), version);
    EXPECT_EQ(version, 7);  // only a new file gets one

    const Key key("name", 1);
    std::string text;
    EXPECT_FALSE(db.Exists(key));
    EXPECT_TRUE(db.Erase(key));
    EXPECT_FALSE(db.Read(key, text));
    EXPECT_TRUE(db.Write(key, std::string("a"), false));
    EXPECT_FALSE(db.Write(key, std::string("b"), false));
    EXPECT_TRUE(db.Read(key, text));
    EXPECT_EQ(text, "a");
    EXPECT_TRUE(db.Write(key, std::string("b")));
    EXPECT_TRUE(db.Read(key, text));
    EXPECT_EQ(text, "b");
    uint256 tooLong;
    EXPECT_FALSE(db.Read(key, tooLong));
    EXPECT_TRUE(db.Erase(key));
    EXPECT_FALSE(db.Exists(key));
}

TEST_F(DbTest, AClosedHandleDoesNothing)
{
    CDB db("");
    int value = 0;
    EXPECT_FALSE(db.Write(1, 2) || db.Read(1, value) || db.Exists(1) || db.Erase(1));
    EXPECT_FALSE(db.BeginTxn() || db.CommitTxn() || db.AbortTxn());
    EXPECT_EQ(db.OpenCursor(), nullptr);
}

TEST_F(DbTest, TheCursorReadsInTheOrderOfTheKeys)
{
    CDB db(FILE_NAME, "cr+");
    for (const char* name : {"b", "c", "a"}) db.Write(std::string(name), std::string("of ") + name);
    Dbc* const cursor = db.OpenCursor();
    CDataStream key(SER_DISK, CLIENT_VERSION), value(SER_DISK, CLIENT_VERSION);
    std::string found, name, text;
    while (CDB::ReadAtCursor(cursor, key, value) == 0) {
        key >> name;
        if (name == "version") continue;
        value >> text;
        found += name + " " + text + ", ";
    }
    EXPECT_EQ(found, "a of a, b of b, c of c, ");
    EXPECT_EQ(CDB::ReadAtCursor(cursor, key, value), DB_NOTFOUND);

    key.clear();
    key << std::string("aa");
    EXPECT_EQ(CDB::ReadAtCursor(cursor, key, value, DB_SET), DB_NOTFOUND);
    EXPECT_EQ(CDB::ReadAtCursor(cursor, key, value, DB_SET_RANGE), 0);
    key >> name;
    EXPECT_EQ(name, "version");
    cursor->close();
}

TEST_F(DbTest, EveryRecordIsCalledBackWhateverItsSize)
{
    CDB db(FILE_NAME, "cr+");
    std::map<std::string, std::string> stored;
    for (const size_t size : {0, 1, 3000, 255 << 10, 256 << 10, 1 << 20, 10}) {
        const std::string name = "record" + std::to_string(stored.size());
        stored[name] = std::string(size, 'x');
        ASSERT_TRUE(db.Write(name, stored[name]));
    }
    for (int i = 1000; i < 9000; ++i) {
        stored["small" + std::to_string(i)] = std::to_string(i);
        ASSERT_TRUE(db.Write("small" + std::to_string(i), std::to_string(i)));
    }
    std::vector<std::pair<std::string, std::string>> found;
    EXPECT_TRUE(db.ForEachRecord([&](CDataStream& key, CDataStream& value) {
        std::string name;
        key >> name;
        if (name != "version") value >> found.emplace_back(name, "").second;
    }));
    EXPECT_TRUE(found == decltype(found)(stored.begin(), stored.end()));
}

TEST_F(DbTest, ATransactionLastsAsAWhole)
{
    {
        CDB db(FILE_NAME, "cr+");
        EXPECT_FALSE(db.CommitTxn());
        ASSERT_TRUE(db.BeginTxn());
        EXPECT_FALSE(db.BeginTxn());
        EXPECT_TRUE(db.Write(Key("name", 0), Text(0)));
        EXPECT_TRUE(db.AbortTxn());
        EXPECT_FALSE(db.Exists(Key("name", 0)));
        ASSERT_TRUE(db.BeginTxn());
        EXPECT_TRUE(db.Write(Key("name", 1), Text(1)));
        EXPECT_TRUE(db.CommitTxn());
        ASSERT_TRUE(db.BeginTxn());
        EXPECT_TRUE(db.Write(Key("name", 2), Text(2)));
    }
    EXPECT_EQ(Count(3), 1);
}

// As many as one needs that stores a million keys which an old copy lacks.
TEST_F(DbTest, ATransactionCanChangeManyPages)
{
    const CDB db(FILE_NAME, "cr+");
    u_int32_t id;
    ASSERT_EQ(bitdb.pEnv->lock_id(&id), 0);
    for (uint32_t page = 0; page < 100000; ++page) {
        Dbt object(&page, sizeof(page));
        DbLock lock;
        ASSERT_EQ(bitdb.pEnv->lock_get(id, 0, &object, DB_LOCK_WRITE, &lock), 0) << page;
    }
    DB_LOCKREQ all{.op = DB_LOCK_PUT_ALL};
    EXPECT_EQ(bitdb.pEnv->lock_vec(id, 0, &all, 1, nullptr), 0);
    EXPECT_EQ(bitdb.pEnv->lock_id_free(id), 0);
}

// The checkpoint at the end of the handle does nothing if another one ended meanwhile.
TEST_F(DbTest, ATransactionIsOnTheDiskOnceItIsCommitted)
{
    CDB db(FILE_NAME, "cr+");
    ASSERT_TRUE(db.BeginTxn());
    ASSERT_TRUE(db.Write(Key("name", 0), Text(0)));
    static std::atomic<int> syncs;
    syncs = 0;
    db_env_set_func_fsync([](int file) {
        ++syncs;
        return fdatasync(file);
    });
    EXPECT_TRUE(db.CommitTxn());
    EXPECT_GT(syncs, 0);
    db_env_set_func_fsync(nullptr);
}

TEST_F(DbTest, AFileThatNobodyUsesIsCompleteAfterAFlush)
{
    bitdb.Flush(true);  // nothing is open
    Fill(0, 500);
    {
        const CDB first(FILE_NAME), second(FILE_NAME);
        EXPECT_EQ(bitdb.mapFileUseCount.at(FILE_NAME), 2);
        EXPECT_EQ(bitdb.mapOpenDb.size(), 1u);
        bitdb.Flush(true);
        EXPECT_TRUE(bitdb.IsOpen());
        EXPECT_TRUE(fs::exists(datadir.path / "database"));
    }
    EXPECT_EQ(bitdb.mapFileUseCount.at(FILE_NAME), 0);
    bitdb.Flush(false);
    EXPECT_TRUE(bitdb.mapFileUseCount.empty());
    EXPECT_TRUE(bitdb.IsOpen());
    bitdb.Flush(true);
    EXPECT_FALSE(bitdb.IsOpen());
    EXPECT_FALSE(fs::exists(datadir.path / "database"));
    EXPECT_EQ(Count(500), 500);
}

// The database stays open in between and may remember pages as they were.
TEST_F(DbTest, AFileIsCompleteWithoutItsLogsAfterEveryFlush)
{
    for (const bool changed : {false, true}) {
        RunAndKill([=] {
            for (int i = 0; i < 500; i += 100) {
                Fill(i, i + 100);
                bitdb.Flush(false);
            }
            if (changed) Fill(500, 600);
        });
        EXPECT_EQ(SurveyPages(datadir.path / FILE_NAME).fLogged, changed);
        if (!changed) fs::remove_all(datadir.path / "database");
        ASSERT_TRUE(bitdb.Open(datadir.path));
        EXPECT_EQ(bitdb.Verify(FILE_NAME, nullptr), CDBEnv::VERIFY_PASSED);
        EXPECT_EQ(Count(600), changed ? 600 : 500);
        bitdb.Flush(true);
        fs::remove(datadir.path / FILE_NAME);
    }
}

TEST_F(DbTest, AFullDiskLosesNothingThatWasThere)
{
    Fill(0, 500);
    bitdb.Flush(true);
    {
        const FullDisk full(fs::file_size(datadir.path / FILE_NAME) / 2);
        EXPECT_FALSE(CDB::Rewrite(FILE_NAME));
        EXPECT_FALSE(fs::exists(datadir.path / "wallet.dat.rewrite"));
        bitdb.Flush(true);
    }
    bitdb.Flush(true);
    ASSERT_TRUE(bitdb.Open(datadir.path));
    EXPECT_EQ(bitdb.Verify(FILE_NAME, nullptr), CDBEnv::VERIFY_PASSED);
    EXPECT_EQ(Count(500), 500);
}

TEST_F(DbTest, WhatWasStoredBeforeTheDiskWasFullIsThere)
{
    Fill(0, 100);
    bitdb.Flush(true);
    for (const int pages : {1, 10}) {
        RunAndKill([&] {
            const FullDisk full(fs::file_size(datadir.path / FILE_NAME) + pages * 4096);
            int stored = 100;
            try {
                while (stored < 5000 && CDB(FILE_NAME, "r+", stored % 50 == 0)
                                            .Write(Key("name", stored), Text(stored))) {
                    ++stored;
                }
            } catch (const std::exception&) {
            }
            std::ofstream(datadir.path / "stored") << stored;
            bitdb.Flush(true);
        });
        int stored = 0;
        std::ifstream(datadir.path / "stored") >> stored;
        EXPECT_GT(stored, 100);
        EXPECT_LT(stored, 5000);
        ASSERT_TRUE(bitdb.Open(datadir.path));
        EXPECT_EQ(bitdb.Verify(FILE_NAME, nullptr), CDBEnv::VERIFY_PASSED);
        EXPECT_GE(Count(5000), stored);
        bitdb.Flush(true);
    }
}

TEST_F(DbTest, WhatWasWrittenSurvivesAKill)
{
    RunAndKill([] { Fill(0, 500); });
    ASSERT_TRUE(bitdb.Open(datadir.path));
    EXPECT_EQ(bitdb.Verify(FILE_NAME, nullptr), CDBEnv::VERIFY_PASSED);
    EXPECT_EQ(Count(500), 500);
}

// Other programs can look into the environment then. Its files hold what the database has read.
TEST_F(DbTest, ASharedEnvironmentLeavesNothingBehind)
{
    SetArg("-privdb", "0");
    const auto regions = [&] {
        return std::any_of(fs::directory_iterator(datadir.path), {}, [](const auto& entry) {
            return entry.path().filename().string().starts_with("__db.");
        });
    };
    RunAndKill([] { Fill(0, 100); });
    EXPECT_TRUE(regions());
    EXPECT_EQ(Count(100), 100);
    bitdb.Flush(true);
    EXPECT_FALSE(regions());
    EraseArg("-privdb");
    EXPECT_EQ(Count(100), 100);
}

TEST_F(DbTest, ABackupHasWhatACrashLeftInTheLogs)
{
    RunAndKill([] {
        CDB db(FILE_NAME, "cr+", false);
        db.Write(Key("name", 0), Text(0));
        db.Flush();
        db.Write(Key("name", 1), Text(1));
    });
    ClearBackupsDirCache();
    std::string warning, error;
    EXPECT_TRUE(AutoBackupWallet(nullptr, FILE_NAME, warning, error));
    bitdb.Flush(true);
    const fs::path backup = fs::directory_iterator(GetBackupsDir())->path();
    fs::rename(backup, datadir.path / FILE_NAME);
    EXPECT_EQ(Count(2), 2);
}

// Neither those of its later changes nor those of another file's beginning.
TEST_F(DbTest, LogsAreNotRepeatedOverACopyThatIsPutBack)
{
    const fs::path file = datadir.path / FILE_NAME;
    const fs::path copy = datadir.path / "copy";
    Fill(0, 100);
    bitdb.Flush(true);
    fs::copy_file(file, copy);
    for (const int added : {1, 30, 300, 3000, -1}) {
        if (added < 0) fs::remove(file);
        RunAndKill([&] {
            if (added > 0) return Fill(50, 100 + added, "newer");
            CDB db(FILE_NAME, "cr+", false);
            db.Write(Key("name", 0), std::string("another"));
        });
        fs::copy_file(copy, file, fs::copy_options::overwrite_existing);
        ASSERT_TRUE(bitdb.Open(datadir.path));
        EXPECT_EQ(bitdb.Verify(FILE_NAME, nullptr), CDBEnv::VERIFY_PASSED) << added;
        EXPECT_EQ(Count(3100), 100) << added;
        EXPECT_FALSE(FileHas(FILE_NAME, "newer")) << added;
        bitdb.Flush(true);
    }
}

// As after a start that failed, or when the file was copied from a machine that crashed.
TEST_F(DbTest, AFileWithoutItsLogsIsNotTakenForDamaged)
{
    const fs::path file = datadir.path / FILE_NAME;
    const fs::path copy = datadir.path / "copy";
    // A change to a closed file leaves its first page as it was, which the database looks at most.
    for (const bool closed : {false, true}) {
        for (const bool otherLogs : {false, true}) {
            if (closed) Fill(0, 500);
            bitdb.Flush(true);
            RunAndKill([] { Fill(0, 500); });
            fs::rename(file, copy);
            fs::remove_all(datadir.path / "database");
            if (otherLogs) RunAndKill([] { Fill(0, 1); });
            fs::rename(copy, file);
            std::string warning, error;
            CWallet::Verify(FILE_NAME, warning, error);
            EXPECT_EQ(error, "");
            EXPECT_TRUE(warning.empty() || otherLogs) << warning;
            Fill(400, 600);
            EXPECT_EQ(Count(600), 600) << closed << otherLogs;
            bitdb.Flush(true);
            EXPECT_FALSE(fs::exists(datadir.path / "database"));
            fs::remove(file);
        }
    }
}

TEST_F(DbTest, DamagedLogsAreSetAside)
{
    RunAndKill([] { Fill(0, 500); });
    const fs::path log = datadir.path / "database" / "log.0000000001";
    ASSERT_TRUE(fs::exists(log));
    std::ofstream(log) << std::string(100000, '\x5a');
    const fs::path foreign = datadir.path / "database" / "customers.sqlite";
    std::ofstream(foreign) << "of another program";
    std::string warning, error;
    CWallet::Verify(FILE_NAME, warning, error);
    EXPECT_EQ(error, "");
    EXPECT_NE(warning.find(datadir.path / "database."), std::string::npos) << warning;
    EXPECT_EQ(Count(500), 500);
    EXPECT_TRUE(fs::exists(foreign));
    bitdb.Flush(true);
    EXPECT_TRUE(fs::exists(foreign));
    EXPECT_FALSE(fs::exists(log));
}

// The database takes it for the first of its logs.
TEST_F(DbTest, AForeignFileWithANumberEndsNoStart)
{
    const fs::path foreign = datadir.path / "database" / "log.1";
    fs::create_directory(foreign.parent_path());
    std::ofstream(foreign) << "of another program";
    EXPECT_TRUE(bitdb.Open(datadir.path));
    bitdb.Flush(true);
    EXPECT_TRUE(fs::exists(foreign));
}

// Recovery from the logs needs room and descriptors, and they may hold what the file lacks.
TEST_F(DbTest, LogsThatAreNotToBlameStay)
{
    constexpr int RECORDS = 5000;
    RunAndKill([] {
        Fill(0, 1);
        CDB db(FILE_NAME, "r+", false);
        for (int i = 1; i < RECORDS; ++i)
            db.Write(Key("name", i), Text(i) + std::string(1000, 'x'));
    });
    const auto refuses = [](const auto& shortage) {
        std::string warning, error;
        CWallet::Verify(FILE_NAME, warning, error);
        EXPECT_EQ(warning, "");
        return error;
    };
    for (const rlim_t size : {0, 100 << 10, 5 << 20}) {
        const std::string error = refuses(FullDisk(size));
        EXPECT_NE(error.find(std::strerror(EFBIG)), std::string::npos) << size << ": " << error;
    }
    const std::string error = refuses(FewFiles(0));
    EXPECT_NE(error.find(std::strerror(EMFILE)), std::string::npos) << error;
    RunAndKill([&] {
        FailEveryListing();
        std::ofstream(datadir.path / "error") << refuses(0);
    });
    EXPECT_TRUE(FileHas("error", std::strerror(EIO)));
    EXPECT_EQ(refuses(0), "");
    EXPECT_EQ(Count(RECORDS), RECORDS);
}

TEST_F(DbTest, ARewriteLeavesOutWhatIsNotWanted)
{
    const std::string secret = "a secret that was erased";
    const std::string pool = "in the pool";
    {
        CDB db(FILE_NAME, "cr+");
        db.Write(std::string("version"), 7);
        db.Write(Key("pool", 1), pool);
        db.Write(Key("pools", 1), std::string("not in it"));
        db.Write(Key("key", 1), secret);
        db.Erase(Key("key", 1));
        db.Write(Key("mkey", 1), std::string("new"));
    }
    // A copy that was never finished, with an older record.
    {
        Db old(nullptr, DB_CXX_NO_EXCEPTIONS);
        ASSERT_EQ(old.open(nullptr, (datadir.path / "wallet.dat.rewrite").c_str(), "main", DB_BTREE,
                           DB_CREATE, 0),
                  0);
        CDataStream key(SER_DISK, CLIENT_VERSION), value(SER_DISK, CLIENT_VERSION);
        key << Key("mkey", 1);
        value << std::string("old");
        Dbt dbKey(key.data(), key.size()), dbValue(value.data(), value.size());
        old.put(nullptr, &dbKey, &dbValue, 0);
        old.close(0);
    }

    ASSERT_TRUE(CDB::Rewrite(FILE_NAME, "\x04pool"));
    EXPECT_FALSE(fs::exists(datadir.path / "wallet.dat.rewrite"));
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(datadir.path)) {
        const std::string name = fs::relative(entry.path(), datadir.path);
        EXPECT_FALSE(FileHas(name, secret) || FileHas(name, pool)) << name;
    }
    CDB db(FILE_NAME);
    int version = 0;
    std::string text;
    EXPECT_TRUE(db.Read(std::string("version"), version));
    EXPECT_EQ(version, CLIENT_VERSION);
    EXPECT_TRUE(db.Read(Key("mkey", 1), text));
    EXPECT_EQ(text, "new");
    EXPECT_TRUE(db.Exists(Key("pools", 1)));
    EXPECT_FALSE(db.Exists(Key("pool", 1)));
}

TEST_F(DbTest, ARewriteWaitsForTheUsersOfTheFile)
{
    auto db = std::make_unique<CDB>(FILE_NAME, "cr+");
    std::atomic<bool> done = false;
    std::thread rewriter([&] { done = CDB::Rewrite(FILE_NAME); });
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_TRUE(db->Write(Key("name", 0), Text(0)));
    EXPECT_FALSE(done);
    db.reset();
    rewriter.join();
    EXPECT_TRUE(done);
    EXPECT_EQ(Count(1), 1);
}

TEST_F(DbTest, AKillAtAnyMomentOfARewriteLosesNothing)
{
    Fill(0, 1000);
    bitdb.Flush(true);
    int unfinished = 0;
    bool killed = true;
    for (int write = 1; killed; write += 5) {
        killed = RunAndKill([&] {
            KillAtWrite(write);
            CDB::Rewrite(FILE_NAME);
        });
        unfinished += fs::exists(datadir.path / "wallet.dat.rewrite");
        ASSERT_TRUE(bitdb.Open(datadir.path));
        ASSERT_EQ(bitdb.Verify(FILE_NAME, nullptr), CDBEnv::VERIFY_PASSED) << write;
        ASSERT_EQ(Count(1000), 1000) << write;
        bitdb.Flush(true);
    }
    EXPECT_GT(unfinished, 0);
}

TEST_F(DbTest, ASalvageFindsTheRecordsInForce)
{
    Fill(0, 500, "old");
    Fill(100, 500, "new");
    {
        CDB db(FILE_NAME);
        for (int i = 0; i < 100; ++i) db.Erase(Key("name", i));
    }
    bitdb.Flush(false);

    const auto texts = [](const std::vector<SalvagedRecord>& records) {
        std::map<int, std::string> first;
        for (const auto& [key, value] : records) {
            CDataStream ssKey(key.begin(), key.end(), SER_DISK, CLIENT_VERSION);
            CDataStream ssValue(value.begin(), value.end(), SER_DISK, CLIENT_VERSION);
            std::string type, text;
            int number;
            ssKey >> type;
            if (type != "name") continue;
            ssKey >> number;
            ssValue >> text;
            first.emplace(number, text);
        }
        return first;
    };
    std::vector<SalvagedRecord> records;
    EXPECT_TRUE(bitdb.Salvage(FILE_NAME, true, records));
    EXPECT_EQ(records.size(), 401u);
    EXPECT_EQ(texts(records).size(), 400u);

    // Whichever page is lost, few records go with it.
    const fs::path file = datadir.path / FILE_NAME;
    fs::copy_file(file, datadir.path / "whole");
    const int pages = static_cast<int>(fs::file_size(file) / 4096);
    ASSERT_GT(pages, 10);
    for (int page = 1; page < pages; ++page) {
        bitdb.Flush(true);
        fs::copy_file(datadir.path / "whole", file, fs::copy_options::overwrite_existing);
        Damage(page);
        ASSERT_TRUE(bitdb.Open(datadir.path));
        records.clear();
        EXPECT_FALSE(bitdb.Salvage(FILE_NAME, false, records)) << page;
        EXPECT_TRUE(records.empty());
        EXPECT_FALSE(bitdb.Salvage(FILE_NAME, true, records)) << page;
        int current = 0;
        for (const auto& [number, text] : texts(records)) {
            if (number >= 100) current += text == Text(number) + "new";
        }
        EXPECT_GE(current, 340) << page;
    }
}

// Such pages would make the database crash when it checks the file, and never end when it dumps it.
TEST_F(DbTest, PagesThatTheDatabaseCannotReadAreLeftOut)
{
    Fill(0, 500);
    for (const char kind : {14, 15, 16, 0}) {
        bitdb.Flush(true);
        Damage(kind == 0 ? 0 : 5 + kind, kind);  // the first page last
        ASSERT_TRUE(bitdb.Open(datadir.path));
        EXPECT_EQ(bitdb.Verify(FILE_NAME, nullptr), CDBEnv::RECOVERY_FAILED);
        std::vector<SalvagedRecord> records;
        EXPECT_FALSE(bitdb.Salvage(FILE_NAME, true, records));
        EXPECT_GT(records.size(), 300u);
    }

    // Part of a file would pass for all that is left of it.
    const FullDisk full(8192);
    std::vector<SalvagedRecord> records;
    EXPECT_FALSE(bitdb.Salvage(FILE_NAME, true, records));
    EXPECT_TRUE(records.empty());
}

// A page that was written to the wrong place: the tree leads back to its root.
TEST_F(DbTest, AFileThatTheDatabaseNeverFinishesIsSalvaged)
{
    Fill(0, 500);
    bitdb.Flush(true);
    const fs::path file = datadir.path / FILE_NAME;
    std::ifstream whole(file, std::ios::binary);
    std::string pages((std::istreambuf_iterator<char>(whole)), {});
    const auto find = [&](size_t page, char kind) {
        while (pages.at(page * 4096 + 25) != kind) ++page;
        return page * 4096;
    };
    const size_t root = find(0, 3);
    pages.replace(find(root / 4096, 5), 4096, pages.substr(root, 4096));
    std::ofstream(file, std::ios::binary) << pages;

    ASSERT_TRUE(bitdb.Open(datadir.path));
    std::vector<SalvagedRecord> records;
    EXPECT_FALSE(bitdb.Salvage(FILE_NAME, true, records));
    EXPECT_GT(records.size(), 400u);
}

TEST_F(DbTest, AChildThatBreaksOffReportsWhatItHad)
{
    const auto report = [&](auto end) {
        const CChildReport report(datadir.path, [&](std::ostream& text) {
            text << "half";
            end(text);
        });
        return std::string(report.Text().substr(0, 8)) + (report.IsComplete() ? "." : "");
    };
    EXPECT_EQ(report([](std::ostream&) {}), "half.");
    EXPECT_EQ(report([](std::ostream&) { std::abort(); }), "half");
    EXPECT_EQ(report([](std::ostream&) { throw std::runtime_error("no memory"); }), "half");
    EXPECT_EQ(report([](std::ostream& text) {
                  while (text << "less") continue;
              }),
              "halfless");
    // The system ends one when memory runs out: the file may be sound.
    EXPECT_THROW(report([](std::ostream&) { raise(SIGKILL); }), std::runtime_error);
}

}  // namespace
