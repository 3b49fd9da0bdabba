#include "storage/dbwrapper.h"

#include <leveldb/cache.h>
#include <leveldb/db.h>
#include <leveldb/env.h>
#include <leveldb/filter_policy.h>
#include <leveldb/helpers/memenv.h>
#include <leveldb/write_batch.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <utility>

#include "storage/backgroundwriter.h"
#include "storage/logfiles.h"
#include "storage/tablefiles.h"
#include "util/fatalerror.h"
#include "util/log.h"
#include "util/random.h"
#include "util/strencodings.h"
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

// The parts are destroyed from the last to the first: the writer needs all others, and the database
// needs those above it.
struct CDBWrapper::Engine {
    std::unique_ptr<TableFileEnv> files;
    std::unique_ptr<RecordLogEnv> logs;  // on top of the files; or this one:
    std::unique_ptr<leveldb::Env> memory;
    std::unique_ptr<leveldb::Cache> cache;
    std::unique_ptr<const leveldb::FilterPolicy> filter;
    std::mutex writeMutex;
    std::atomic<bool> fWriteFailed = false;
    std::atomic<bool> fReadEndsNode = false;
    std::unique_ptr<leveldb::DB> db;
    BackgroundWriter writer{"dbwork"};
};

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
    engine->writer.Await();  // it uses all that is here
}

bool CDBWrapper::ReadBytes(const std::string& key, std::string& value) const
{
    engine->writer.Await();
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
    LogPrintMessage("LevelDB read failure: %s\n", status.ToString());
    // The user is told once, whatever else fails on the way out.
    if (engine->fReadEndsNode.exchange(false)) {
        AbortWithFatalError("Failed to read a database: " + status.ToString(),
                            _("Error reading from database, shutting down."));
    }
    HandleError(status);
}

bool CDBWrapper::WriteBatch(CDBBatch& batch, bool fSync)
{
    const bool writable = engine->writer.Await();
    const auto check = [this](const leveldb::Status& status) {
        if (!status.ok()) engine->fWriteFailed = true;
        HandleError(status);
    };
    {
        const std::lock_guard lock(engine->writeMutex);
        if (!writable || engine->fWriteFailed) throw dbaccess_error("Database I/O error");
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

void CDBWrapper::WorkBehind(std::function<void()> work)
{
    const bool given = engine->writer.Give([work = std::move(work)] {
        work();
        return true;
    });
    if (!given) throw dbaccess_error("Database I/O error");
}

std::unique_ptr<CDBIterator> CDBWrapper::NewIterator() const
{
    engine->writer.Await();
    return std::make_unique<CDBIterator>(
        std::unique_ptr<leveldb::Iterator>(engine->db->NewIterator(ReadOptions(false))), *this);
}
