#include "storage/dbwrapper.h"

#include <gtest/gtest.h>
#include <leveldb/db.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <future>
#include <iterator>
#include <map>
#include <string>
#include <thread>

#include "support/fulldisk.h"
#include "support/tempdir.h"
#include "util/misc_warning.h"
#include "util/shutdown.h"
#include "util/tinyformat.h"
#include "util/uint256.h"

namespace
{
constexpr size_t CACHE = 1 << 20;

template <typename K, typename V>
void Put(CDBWrapper& db, const K& key, const V& value)
{
    CDBBatch batch(db.GetObfuscateKey());
    batch.Write(key, value);
    db.WriteBatch(batch);
}

bool IsAsleep(pid_t thread)
{
    std::ifstream file("/proc/self/task/" + std::to_string(thread) + "/stat");
    const std::string stat(std::istreambuf_iterator<char>(file), {});
    return stat.substr(stat.find(") ") + 2, 1) == "S";
}

// What the engine itself holds.
std::map<std::string, std::string> RawRecords(const std::filesystem::path& path)
{
    leveldb::DB* opened = nullptr;
    EXPECT_TRUE(leveldb::DB::Open(leveldb::Options(), path.string(), &opened).ok());
    std::unique_ptr<leveldb::DB> db(opened);
    std::unique_ptr<leveldb::Iterator> it(db->NewIterator(leveldb::ReadOptions()));
    std::map<std::string, std::string> records;
    for (it->SeekToFirst(); it->Valid(); it->Next()) {
        records[it->key().ToString()] = it->value().ToString();
    }
    return records;
}
}  // namespace

TEST(DBWrapper, ReadsWhatABatchWrote)
{
    CDBWrapper db("unused", CACHE, true);
    EXPECT_FALSE(std::filesystem::exists("unused"));
    EXPECT_TRUE(db.IsEmpty());

    CDBBatch batch(db.GetObfuscateKey());
    batch.Write('a', 1);
    batch.Erase('a');
    batch.Write('b', 1);
    batch.Write('b', 2);
    EXPECT_FALSE(db.Exists('b'));
    EXPECT_TRUE(db.WriteBatch(batch));

    int value = 7;
    EXPECT_FALSE(db.Read('a', value));
    EXPECT_EQ(value, 7);
    EXPECT_TRUE(db.Read('b', value));
    EXPECT_EQ(value, 2);
    uint256 wide;
    EXPECT_TRUE(db.Exists('b'));
    EXPECT_FALSE(db.Read('b', wide)) << "four bytes are no hash";
}

TEST(DBWrapper, IteratorWalksInKeyOrder)
{
    CDBWrapper db("unused", CACHE, true, false, true);
    for (const std::string key : {"b", "a", "aa"}) Put(db, std::make_pair('k', key), key);
    Put(db, 'z', 0);

    const auto it = db.NewIterator();
    Put(db, std::make_pair('k', std::string("c")), std::string("later"));
    std::vector<std::string> seen;
    std::pair<char, std::string> key;
    for (it->Seek('k'); it->Valid() && it->GetKey(key); it->Next()) {
        std::string value;
        EXPECT_TRUE(it->GetValue(value));
        EXPECT_EQ(value, key.second);
        EXPECT_EQ(it->GetValueSize(), value.size() + 1);
        seen.push_back(value);
    }
    EXPECT_EQ(seen, (std::vector<std::string>{"a", "b", "aa"}));
    EXPECT_TRUE(it->Valid()) << "'z' is no such key";
}

TEST(DBWrapper, ObfuscatesValuesWithTheDatabasesOwnKey)
{
    TemporaryDirectory dir;
    const std::string text = "a text that must not be found on the disk";
    std::vector<unsigned char> key;
    {
        CDBWrapper db(dir.path / "db", CACHE, false, false, true);
        key = db.GetObfuscateKey();
        EXPECT_EQ(key.size(), 8u);
        EXPECT_NE(key, std::vector<unsigned char>(8));
        Put(db, 'k', text);
    }
    const auto records = RawRecords(dir.path / "db");
    EXPECT_EQ(records.at(std::string("\x0e\0obfuscate_key", 15)),
              "\x08" + std::string(key.begin(), key.end()));
    EXPECT_EQ(records.at("k").find("text"), std::string::npos);
    {
        CDBWrapper db(dir.path / "db", CACHE);
        EXPECT_EQ(db.GetObfuscateKey(), key) << "a stored key counts whatever the flag says";
        std::string read;
        EXPECT_TRUE(db.Read('k', read));
        EXPECT_EQ(read, text);
    }
    CDBWrapper wiped(dir.path / "db", CACHE, false, true, true);
    EXPECT_FALSE(wiped.Exists('k'));
    EXPECT_NE(wiped.GetObfuscateKey(), key);
}

TEST(DBWrapper, DataWithoutAKeyStaysInClear)
{
    TemporaryDirectory dir;
    {
        CDBWrapper db(dir.path, CACHE);
        Put(db, 'k', 1);
    }
    CDBWrapper db(dir.path, CACHE, false, false, true);
    EXPECT_EQ(db.GetObfuscateKey(), std::vector<unsigned char>(8));
}

TEST(DBWrapper, AnInterruptedWipeLeavesAnEmptyDatabase)
{
    TemporaryDirectory dir;
    {
        CDBWrapper db(dir.path, CACHE);
        Put(db, 'k', 1);
    }
    std::filesystem::remove(dir.path / "CURRENT");
    EXPECT_TRUE(CDBWrapper(dir.path, CACHE).IsEmpty()) << "the log still has the record";
}

TEST(DBWrapper, AFullDiskLosesNothingThatWasWritten)
{
    TemporaryDirectory dir;
    {
        CDBWrapper db(dir.path, CACHE);
        Put(db, 'a', 1);
        CDBBatch batch(db.GetObfuscateKey());
        batch.Write('a', 2);
        batch.Write('b', std::string(200000, 'x'));
        {
            FullDisk full(100000);
            EXPECT_THROW(db.WriteBatch(batch), dbwrapper_error);
        }
        int value = 0;
        EXPECT_TRUE(db.Read('a', value));
        EXPECT_EQ(value, 1);
        EXPECT_THROW(Put(db, 'c', 3), dbwrapper_error) << "it would follow half a record";
    }
    CDBWrapper db(dir.path, CACHE);
    int value = 0;
    EXPECT_TRUE(db.Read('a', value));
    EXPECT_EQ(value, 1);
    EXPECT_FALSE(db.Exists('b'));
    Put(db, 'c', 3);
    EXPECT_TRUE(db.Exists('c'));
}

TEST(DBWrapper, NothingIsWrittenAfterRecordsThatMayBeLost)
{
    TemporaryDirectory dir;
    CDBWrapper db(dir.path, CACHE);
    CDBBatch batch(db.GetObfuscateKey());
    batch.Write('a', 1);
    EXPECT_TRUE(db.WriteBatch(batch, true));
    for (const auto& file : std::filesystem::directory_iterator(dir.path)) {
        if (file.path().extension() == ".log") std::filesystem::remove(file);
    }
    EXPECT_THROW(db.WriteBatch(batch, true), dbwrapper_error);
    EXPECT_THROW(Put(db, 'b', 2), dbwrapper_error);
}

TEST(DBWrapper, DamagedFilesAreReported)
{
    struct {
        int offset;  // from the end if negative
        std::string bytes;
    } const damages[] = {
        {5000, "damage"},
        {-48, {"\0\0\0\xff\xff\xff\xff\xff\xff\x7f", 10}},  // an index of petabytes
    };
    for (const auto& damage : damages) {
        TemporaryDirectory dir;
        {
            CDBWrapper db(dir.path, CACHE);
            for (int i = 0; i < 1000; ++i) Put(db, std::make_pair('k', i), uint256());
        }
        // Opening moves the log into a table.
        {
            CDBWrapper db(dir.path, CACHE);
        }
        int damaged = 0;
        for (const auto& entry : std::filesystem::directory_iterator(dir.path)) {
            if (entry.path().extension() != ".ldb") continue;
            std::fstream file(entry.path(), std::ios::in | std::ios::out | std::ios::binary);
            file.seekp(damage.offset, damage.offset < 0 ? std::ios::end : std::ios::beg);
            file << damage.bytes;
            ++damaged;
        }
        ASSERT_GT(damaged, 0);
        const auto readAll = [&] {
            CDBWrapper db(dir.path, CACHE);
            const auto it = db.NewIterator();
            for (it->SeekToFirst(); it->Valid(); it->Next()) {
            }
        };
        EXPECT_THROW(readAll(), dbwrapper_error);
    }
}

// A search that passes over them would take the next record for the one that it wants, or for the
// end of the range.
TEST(DBWrapper, NoWalkPassesOverRecordsThatCannotBeRead)
{
    constexpr int RECORDS = 1000;
    const auto key = [](int i) { return tinyformat::format("%04d", i); };
    const TemporaryDirectory dir;
    {
        CDBWrapper db(dir.path, CACHE);
        for (int i = 0; i < RECORDS; ++i) Put(db, key(i), std::string(200, 'v'));
    }
    CDBWrapper db(dir.path, CACHE);
    for (const auto& entry : std::filesystem::directory_iterator(dir.path)) {
        if (entry.path().extension() != ".ldb") continue;
        std::fstream file(entry.path(), std::ios::in | std::ios::out | std::ios::binary);
        file.seekp(file.seekg(0, std::ios::end).tellg() / 2);
        file << "damage";
    }
    int read = 0;
    const auto walk = [&] {
        const auto it = db.NewIterator();
        for (it->Seek(key(0)); it->Valid(); it->Next(), ++read) {
            ASSERT_TRUE(it->KeyStartsWith(db_detail::Encode(key(read)))) << read;
        }
    };
    EXPECT_THROW(walk(), dbwrapper_error);
    EXPECT_GT(read, 0);
    const std::string unreadable = key(read + 1);
    EXPECT_THROW(db.NewIterator()->Seek(unreadable), dbwrapper_error);

    const auto it = db.NewIterator();
    it->Seek(key(RECORDS - 1));
    EXPECT_TRUE(it->Valid());

    EXPECT_FALSE(ShutdownRequested());
    db.EndNodeOnFailedRead();
    EXPECT_THROW(db.Exists(unreadable), dbwrapper_error);
    EXPECT_TRUE(fRequestShutdown.exchange(false));
    SetMiscWarning("");
}

TEST(DBWrapper, NobodySeesWorkThatIsNotDone)
{
    CDBWrapper db("unused", CACHE, true);
    const auto add = [&db](int n) {
        int sum = 0;
        db.Read('n', sum);
        Put(db, 'n', sum + n);
    };
    std::promise<void> start;
    db.WorkBehind([&] {
        start.get_future().wait();
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        add(1);
    });
    {
        const std::jthread reader([&] { EXPECT_TRUE(db.Exists('n')); });
        const std::jthread walker([&] { EXPECT_FALSE(db.IsEmpty()); });
        start.set_value();
    }
    db.WorkBehind([&] { add(10); });
    add(100);
    int sum = 0;
    EXPECT_TRUE(db.Read('n', sum));
    EXPECT_EQ(sum, 111);
}

// While one work follows the other without a pause, no reading thread is left waiting.
TEST(DBWrapper, ReadersWaitOnlyForWorkThatHadBegun)
{
    CDBWrapper db("unused", CACHE, true);
    for (int round = 0; round < 20; ++round) {
        std::promise<void> end;
        db.WorkBehind([&] { end.get_future().wait(); });
        std::atomic<pid_t> reader = 0;
        std::future<bool> read = std::async(std::launch::async, [&] {
            reader = gettid();
            return db.Exists('n');
        });
        while (!reader || !IsAsleep(reader)) std::this_thread::yield();
        end.set_value();
        std::future_status status{};
        db.WorkBehind([&] { status = read.wait_for(std::chrono::seconds(10)); });
        db.Exists('n');
        ASSERT_EQ(status, std::future_status::ready) << round;
    }
}

TEST(DBWrapper, AFewWorksWaitAndAreDoneInOrder)
{
    CDBWrapper db("unused", CACHE, true);
    std::vector<int> done;
    std::promise<void> start;
    std::atomic<bool> fStarted = false;
    db.WorkBehind([&] { start.get_future().wait(); });
    db.WorkBehind([&] { done.push_back(1); });
    db.WorkBehind([&] { done.push_back(2); });
    const std::jthread starter([&, caller = gettid()] {
        while (!IsAsleep(caller)) std::this_thread::yield();
        fStarted = true;
        start.set_value();
    });
    db.WorkBehind([&] { done.push_back(3); });
    EXPECT_TRUE(fStarted) << "one more would hold too much memory";
    db.Exists('n');
    EXPECT_EQ(done, (std::vector{1, 2, 3}));
}

TEST(DBWrapper, ClosingWaitsForWork)
{
    TemporaryDirectory dir;
    {
        CDBWrapper db(dir.path, CACHE, false, false, true);
        db.WorkBehind([] { std::this_thread::sleep_for(std::chrono::milliseconds(20)); });
        db.WorkBehind([&] { Put(db, 'n', 1); });
    }
    CDBWrapper db(dir.path, CACHE);
    int n = 0;
    EXPECT_TRUE(db.Read('n', n));
    EXPECT_EQ(n, 1);
}

TEST(DBWrapper, NothingIsWrittenAfterWorkThatFailed)
{
    CDBWrapper db("unused", CACHE, true);
    Put(db, 'a', 1);
    std::promise<void> start;
    bool fNextDone = false;
    db.WorkBehind([&] {
        start.get_future().wait();
        throw dbwrapper_error("damaged");
    });
    db.WorkBehind([&] { fNextDone = true; });
    start.set_value();
    EXPECT_THROW(Put(db, 'b', 1), dbwrapper_error);
    EXPECT_FALSE(fNextDone);
    EXPECT_THROW(db.WorkBehind([] {}), dbwrapper_error);
    EXPECT_TRUE(db.Exists('a'));
    EXPECT_FALSE(db.Exists('b'));
    EXPECT_TRUE(fRequestShutdown.exchange(false));
    SetMiscWarning("");
}
