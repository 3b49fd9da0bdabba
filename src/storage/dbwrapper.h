// Typed access to one LevelDB database in a directory of its own.
//
// Keys and values are serialized records. Values, never keys, can be obfuscated with a random key
// that the database itself holds, so that scanners do not mistake what strangers put into the chain
// for malware. Any thread may read, iterate and write at any time; a caller that needs several
// records to agree holds a lock of its own, or reads through one iterator.
#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "serialize/streams.h"
#include "util/version.h"

namespace leveldb
{
class Iterator;
class Status;
class WriteBatch;
}  // namespace leveldb

// The storage engine failed: the disk is full or broken, or the files are damaged.
class dbwrapper_error : public std::runtime_error
{
public:
    using std::runtime_error::runtime_error;
};
// The system refused to read or write, which says nothing about the files.
class dbaccess_error : public dbwrapper_error
{
public:
    using dbwrapper_error::dbwrapper_error;
};

namespace db_detail
{
// A stream into bytes that the caller owns.
class Writer
{
public:
    explicit Writer(std::string& bytes) : bytes(bytes) {}
    void write(const void* from, size_t length)
    {
        bytes.append(static_cast<const char*>(from), length);
    }

private:
    std::string& bytes;
};

// Bytes that are a whole key or value as they stand.
struct Raw {
    std::string bytes;

    template <typename Stream>
    void Serialize(Stream& s, int, int) const
    {
        s.write(bytes.data(), bytes.size());
    }
    template <typename Stream>
    void Unserialize(Stream& s, int, int)
    {
        bytes = s.TakeRest();
    }
};

// The same for writing bytes that the caller owns.
struct RawView {
    std::string_view bytes;

    template <typename Stream>
    void Serialize(Stream& s, int, int) const
    {
        s.write(bytes.data(), bytes.size());
    }
};

// Into a buffer that is used again and again.
template <typename T>
void Encode(const T& record, std::string& bytes)
{
    bytes.clear();
    Writer writer(bytes);
    Serialize(writer, record, SER_DISK, CLIENT_VERSION);
}

template <typename T>
std::string Encode(const T& record)
{
    std::string bytes;
    bytes.reserve(GetSerializeSize(record, SER_DISK, CLIENT_VERSION));
    Encode(record, bytes);
    return bytes;
}

// False, with the record partly filled, when the bytes are no such record.
template <typename T>
bool Decode(std::string_view bytes, T& record)
{
    try {
        CViewReader reader(bytes);
        Unserialize(reader, record, SER_DISK, CLIENT_VERSION);
        return true;
    } catch (const std::ios_base::failure&) {
        return false;
    }
}

// Either direction.
void Obfuscate(std::string& value, const std::vector<unsigned char>& key);
}  // namespace db_detail

// Puts and deletes that reach the database together, in the order in which they were added.
class CDBBatch
{
public:
    // Takes the key of the database that it is meant for.
    explicit CDBBatch(const std::vector<unsigned char>& obfuscateKey);
    ~CDBBatch();
    CDBBatch(const CDBBatch&) = delete;
    CDBBatch& operator=(const CDBBatch&) = delete;

    template <typename K, typename V>
    void Write(const K& key, const V& value)
    {
        db_detail::Encode(key, keyBytes);
        db_detail::Encode(value, valueBytes);
        Put();
    }
    template <typename K>
    void Erase(const K& key)
    {
        db_detail::Encode(key, keyBytes);
        Delete();
    }
    void Clear();
    size_t SizeEstimate() const;

private:
    friend class CDBWrapper;

    void Put();
    void Delete();

    const std::vector<unsigned char>& obfuscateKey;
    std::unique_ptr<leveldb::WriteBatch> batch;
    std::string keyBytes;  // buffers that are used again for every record
    std::string valueBytes;
};

class CDBWrapper;

// Walks over the records in the order of their keys' bytes, as they were when it was made. Does not
// displace what the database caches.
//
// The engine itself passes over records that it cannot read. Each move therefore throws
// dbwrapper_error as soon as that has happened.
class CDBIterator
{
public:
    // The database outlives it.
    CDBIterator(std::unique_ptr<leveldb::Iterator> iterator, const CDBWrapper& db);
    ~CDBIterator();

    // To the first key that is not below this one.
    template <typename K>
    void Seek(const K& key)
    {
        SeekTo(db_detail::Encode(key));
    }
    void SeekToFirst();
    bool Valid() const;  // false at the end
    void Next();

    bool KeyStartsWith(std::string_view bytes) const { return KeyBytes().starts_with(bytes); }
    // False when the bytes do not decode as such a record.
    template <typename K>
    bool GetKey(K& key) const
    {
        return db_detail::Decode(KeyBytes(), key);
    }
    template <typename V>
    bool GetValue(V& value)
    {
        return db_detail::Decode(ValueBytes(), value);
    }
    size_t GetValueSize() const;

private:
    void SeekTo(const std::string& key);
    std::string_view KeyBytes() const;
    std::string_view ValueBytes();

    std::unique_ptr<leveldb::Iterator> iterator;
    const CDBWrapper& db;
    std::string clearValue;
};

class CDBWrapper
{
public:
    // Opens or creates the database; throws dbwrapper_error when that fails. In memory nothing
    // touches the disk. fWipe deletes what was there. fObfuscate takes effect on an empty database.
    // Records are gathered up to nWriteBuffer bytes before they become a file; 0 stands for a
    // quarter of the cache.
    CDBWrapper(const std::filesystem::path& path, size_t nCacheSize, bool fMemory = false,
               bool fWipe = false, bool fObfuscate = false, size_t nWriteBuffer = 0);
    ~CDBWrapper();  // iterators and batches end before it
    CDBWrapper(const CDBWrapper&) = delete;
    CDBWrapper& operator=(const CDBWrapper&) = delete;

    // False when there is no such record or it does not decode.
    template <typename K, typename V>
    bool Read(const K& key, V& value) const
    {
        std::string bytes;
        return ReadBytes(db_detail::Encode(key), bytes) && db_detail::Decode(bytes, value);
    }
    template <typename K>
    bool Exists(const K& key) const
    {
        std::string bytes;
        return ReadBytes(db_detail::Encode(key), bytes);
    }

    // The same for a key and a value that are bytes already.
    bool ReadBytes(const std::string& key, std::string& value) const;

    // Applies all of the batch or nothing. True, or throws. With fSync it has reached the disk.
    //
    // After a failure the database refuses every further write, since the engine's log may end in
    // half a record and lose what follows it. Reading still works; opening it again repairs it.
    bool WriteBatch(CDBBatch& batch, bool fSync = false);

    // Has a BackgroundWriter do some work with the database. Every other thread that reads, writes
    // or closes the database from now on waits for its end, so none sees what was there before.
    // When the work throws, the node ends, and the database refuses every further write, as after
    // one that failed.
    void WorkBehind(std::function<void()> work);

    // From now on a failed read also ends the node, with a message to its user. Many callers are
    // in the middle of something that they cannot leave half done.
    void EndNodeOnFailedRead();

    bool IsEmpty() const;
    const std::vector<unsigned char>& GetObfuscateKey() const { return obfuscateKey; }
    std::unique_ptr<CDBIterator> NewIterator() const;

private:
    friend class CDBIterator;
    struct Engine;

    void CheckRead(const leveldb::Status& status) const;

    std::unique_ptr<Engine> engine;
    std::vector<unsigned char> obfuscateKey;
};

// Throws dbwrapper_error for every status but success, and logs it.
void HandleError(const leveldb::Status& status);
