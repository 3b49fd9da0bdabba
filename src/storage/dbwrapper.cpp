#include "storage/dbwrapper.h"

#include <leveldb/cache.h>
#include <leveldb/db.h>
#include <leveldb/env.h>
#include <leveldb/filter_policy.h>
#include <leveldb/helpers/memenv.h>
#include <leveldb/write_batch.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <stop_token>
#include <system_error>
#include <thread>
#include <utility>

#include "storage/logfiles.h"
#include "storage/tablefiles.h"
#include "util/fatalerror.h"
#include "util/log.h"
#include "util/random.h"
#include "util/strencodings.h"
#include "util/threads.h"
#include "util/translation.h"

namespace
{
constexpr size_t OBFUSCATE_KEY_BYTES = 8;
// Of 2 MB each. One that is not at hand costs more than twenty reads, and coins lie anywhere. Each
// takes up to 60 kB of memory.
constexpr int FILES_AT_HAND = 1000;

// The key's own record. Its first character is a zero, so no other string key begins like it.
const std::string OBFUSCATE_KEY_KEY("\0obfuscate_key", 14);

leveldb::ReadOptions ReadOptions(bool fFillCache)
{
    leveldb::ReadOptions options;
    options.verify_checksums = true;
    options.fill_cache = fFillCache;
    return options;
}
}  // namespace

void db_detail::Obfuscate(std::string& value, const std::vector<unsigned char>& key)
{
    if (std::all_of(key.begin(), key.end(), [](unsigned char byte) { return byte == 0; })) return;
    size_t i = 0;
    for (char& c : value) {
        c ^= key[i];
        if (++i == key.size()) i = 0;
    }
}

void HandleError(const leveldb::Status& status)
{
    if (status.ok()) return;
    LogPrintMessage("%s\n", status.ToString());
    if (status.IsCorruption()) throw dbwrapper_error("Database corrupted");
    if (status.IsIOError()) throw dbaccess_error("Database I/O error");
    if (status.IsNotFound()) throw dbwrapper_error("Database entry missing");
    throw dbwrapper_error("Unknown database error");
}

CDBBatch::CDBBatch(const std::vector<unsigned char>& obfuscateKey)
    : obfuscateKey(obfuscateKey), batch(std::make_unique<leveldb::WriteBatch>())
{
}

CDBBatch::~CDBBatch() = default;

void CDBBatch::Put()
{
    db_detail::Obfuscate(valueBytes, obfuscateKey);
    batch->Put(keyBytes, valueBytes);
}

void CDBBatch::Delete()
{
    batch->Delete(keyBytes);
}

void CDBBatch::Clear()
{
    batch->Clear();
}

size_t CDBBatch::SizeEstimate() const
{
    return batch->ApproximateSize();
}

CDBIterator::CDBIterator(std::unique_ptr<leveldb::Iterator> iterator, const CDBWrapper& db)
    : iterator(std::move(iterator)), db(db)
{
}

CDBIterator::~CDBIterator() = default;

void CDBIterator::SeekTo(const std::string& key)
{
    iterator->Seek(key);
    db.CheckRead(iterator->status());
}

void CDBIterator::SeekToFirst()
{
    iterator->SeekToFirst();
    db.CheckRead(iterator->status());
}

bool CDBIterator::Valid() const
{
    return iterator->Valid();
}

void CDBIterator::Next()
{
    iterator->Next();
    db.CheckRead(iterator->status());
}

size_t CDBIterator::GetValueSize() const
{
    return iterator->value().size();
}

std::string_view CDBIterator::KeyBytes() const
{
    const leveldb::Slice key = iterator->key();
    return {key.data(), key.size()};
}

std::string_view CDBIterator::ValueBytes()
{
    const leveldb::Slice value = iterator->value();
    clearValue.assign(value.data(), value.size());
    db_detail::Obfuscate(clearValue, db.GetObfuscateKey());
    return clearValue;
}

// The parts are destroyed from the last to the first: the worker needs all others, and the database
// needs those above it.
struct CDBWrapper::Engine {
    ~Engine()
    {
        if (files) files->PrepareToClose();
    }

    std::unique_ptr<TableFileEnv> files;
    std::unique_ptr<RecordLogEnv> logs;  // on top of the files; or this one:
    std::unique_ptr<leveldb::Env> memory;
    std::unique_ptr<leveldb::Cache> cache;
    std::unique_ptr<const leveldb::FilterPolicy> filter;
    std::mutex writeMutex;
    std::atomic<bool> fWriteFailed = false;
    std::atomic<bool> fReadEndsNode = false;
    std::unique_ptr<leveldb::DB> db;

    void RequireWritable() const
    {
        if (fWriteFailed) throw dbaccess_error("Database I/O error");
    }
    void Give(std::function<void()> work, size_t size);
    // Waits for what was given so far, not for what comes meanwhile: during a synchronisation one
    // work follows the other without a pause. Returns at once for the work itself.
    void AwaitWork()
    {
        if (workingFor != this) Await(given);
    }

private:
    struct Work {
        std::function<void()> function;
        size_t size;
    };

    // Each large one holds the records of a full block.
    static constexpr uint64_t MOST_WAITING = 3 * LARGE_WORK;

    void Await(uint64_t number);
    void CallWorker(uint64_t number);
    void Serve(std::stop_token stop);
    void Do(Work work);

    // Whose work the thread does.
    static thread_local const Engine* workingFor;

    // Sums of sizes.
    std::atomic<uint64_t> given = 0;
    std::atomic<uint64_t> ended = 0;
    std::mutex worksMutex;
    std::condition_variable_any workCame;
    std::deque<Work> works;  // given and not begun; guarded by the mutex
    uint64_t due = 0;        // so much of what was given does not wait for more; the same
    std::jthread worker;     // from the first work on
};

thread_local const CDBWrapper::Engine* CDBWrapper::Engine::workingFor = nullptr;

void CDBWrapper::Engine::Await(uint64_t number)
{
    if (ended >= number) return;
    CallWorker(number);
    for (uint64_t now = ended; now < number; now = ended) ended.wait(now);
}

void CDBWrapper::Engine::CallWorker(uint64_t number)
{
    {
        const std::lock_guard lock(worksMutex);
        if (due >= number) return;
        due = number;
    }
    workCame.notify_one();
}

void CDBWrapper::Engine::Give(std::function<void()> function, size_t size)
{
    Work work{std::move(function), std::clamp<size_t>(size, 1, LARGE_WORK)};
    const uint64_t number = given + work.size;
    if (number > MOST_WAITING) Await(number - MOST_WAITING);
    RequireWritable();
    if (!worker.joinable()) {
        try {
            worker = std::jthread([this](std::stop_token stop) { Serve(stop); });
        } catch (const std::system_error&) {  // there are too many threads
            given = number;
            return Do(std::move(work));
        }
    }
    {
        const std::lock_guard lock(worksMutex);
        works.push_back(std::move(work));
        given = number;
    }
    if (number >= ended + LARGE_WORK) CallWorker(number);
}

void CDBWrapper::Engine::Serve(std::stop_token stop)
{
    RenameThread("kova-dbwork");
    std::unique_lock lock(worksMutex);
    while (workCame.wait(lock, stop, [this] { return ended < due; })) {
        Work work = std::move(works.front());
        works.pop_front();
        lock.unlock();
        Do(std::move(work));
        lock.lock();
    }
}

void CDBWrapper::Engine::Do(Work work)
{
    workingFor = this;
    try {
        // What follows a failure would not fit what is stored.
        if (!fWriteFailed) work.function();
    } catch (const std::exception& e) {
        LogPrintError("Work with a database failed: %s", e.what());
        fWriteFailed = true;
    }
    work.function = nullptr;  // what it holds may need the database
    workingFor = nullptr;
    ended += work.size;
    ended.notify_all();
}

CDBWrapper::CDBWrapper(const std::filesystem::path& path, size_t nCacheSize, bool fMemory,
                       bool fWipe, bool fObfuscate, size_t nWriteBuffer)
    : engine(std::make_unique<Engine>()), obfuscateKey(OBFUSCATE_KEY_BYTES)
{
    engine->cache.reset(leveldb::NewLRUCache(nCacheSize / 2));
    engine->filter.reset(leveldb::NewBloomFilterPolicy(10));

    leveldb::Options options;
    options.block_cache = engine->cache.get();
    options.write_buffer_size = nWriteBuffer ? nWriteBuffer : nCacheSize / 4;
    options.filter_policy = engine->filter.get();
    options.compression = leveldb::kNoCompression;
    options.max_open_files = FILES_AT_HAND;
    options.paranoid_checks = true;
    options.create_if_missing = true;

    const std::string strPath = path.string();
    if (fMemory) {
        engine->memory.reset(leveldb::NewMemEnv(leveldb::Env::Default()));
        options.env = engine->memory.get();
    } else {
        engine->files = std::make_unique<TableFileEnv>();
        engine->logs = MakeLogFileEnv(*engine->files);
        options.env = engine->logs.get();
        // Without this file the others are no database, but the engine would still replay the logs
        // among them. It goes first, so that the next opening ends a wipe that was interrupted.
        const std::filesystem::path current = path / "CURRENT";
        if (fWipe) {
            LogPrintMessage("Wiping LevelDB in %s\n", strPath);
            std::filesystem::remove(current);
        }
        if (!std::filesystem::exists(current)) HandleError(leveldb::DestroyDB(strPath, options));
        std::filesystem::create_directories(path);
        LogPrintMessage("Opening LevelDB in %s\n", strPath);
    }
    leveldb::DB* opened = nullptr;
    HandleError(leveldb::DB::Open(options, strPath, &opened));
    engine->db.reset(opened);
    LogPrintMessage("Opened LevelDB successfully\n");

    // The key's record is read and written while the key in force is all zeros, hence in clear.
    std::vector<unsigned char> key;
    if (Read(OBFUSCATE_KEY_KEY, key)) {
        obfuscateKey = key;
    } else if (fObfuscate && IsEmpty()) {
        key.resize(OBFUSCATE_KEY_BYTES);
        GetRandBytes(key.data(), key.size());
        CDBBatch batch(obfuscateKey);
        batch.Write(OBFUSCATE_KEY_KEY, key);
        WriteBatch(batch);
        obfuscateKey = key;
        LogPrintMessage("Wrote new obfuscate key for %s: %s\n", strPath, HexStr(obfuscateKey));
    }
    LogPrintMessage("Using obfuscation key for %s: %s\n", strPath, HexStr(obfuscateKey));
}

CDBWrapper::~CDBWrapper()
{
    engine->AwaitWork();  // it uses all that is here
}

bool CDBWrapper::ReadBytes(const std::string& key, std::string& value) const
{
    engine->AwaitWork();
    const leveldb::Status status = engine->db->Get(ReadOptions(true), key, &value);
    if (status.IsNotFound()) return false;
    CheckRead(status);
    db_detail::Obfuscate(value, obfuscateKey);
    return true;
}

void CDBWrapper::EndNodeOnFailedRead()
{
    engine->fReadEndsNode = true;
}

void CDBWrapper::CheckRead(const leveldb::Status& status) const
{
    if (status.ok()) return;
    // The user is told once, whatever else fails on the way out.
    if (engine->fReadEndsNode.exchange(false)) {
        AbortWithFatalError("Failed to read a database: " + status.ToString(),
                            _("Error reading from database, shutting down."));
    }
    HandleError(status);
}

bool CDBWrapper::WriteBatch(CDBBatch& batch, bool fSync)
{
    engine->AwaitWork();
    const auto check = [this](const leveldb::Status& status) {
        if (!status.ok()) engine->fWriteFailed = true;
        HandleError(status);
    };
    {
        const std::lock_guard lock(engine->writeMutex);
        engine->RequireWritable();
        check(engine->db->Write({}, batch.batch.get()));
    }
    if (fSync && engine->logs) check(engine->logs->SyncRecords());
    return true;
}

bool CDBWrapper::IsEmpty() const
{
    const auto iterator = NewIterator();
    iterator->SeekToFirst();
    return !iterator->Valid();
}

void CDBWrapper::WorkBehind(std::function<void()> work, size_t size)
{
    engine->Give(std::move(work), size);
}

std::unique_ptr<CDBIterator> CDBWrapper::NewIterator() const
{
    engine->AwaitWork();
    return std::make_unique<CDBIterator>(
        std::unique_ptr<leveldb::Iterator>(engine->db->NewIterator(ReadOptions(false))), *this);
}
