#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string_view>
#include <utility>
#include <vector>

#include "serialize/serialize.h"
#include "util/allocators.h"

// Where serialized records are read from and written to. Each stream belongs to the code that made
// it and carries the serialization type and version of its records. All failures are thrown as
// std::ios_base::failure.

// A stream in memory, wiped when it is freed. Its contents are what has not been read yet: begin(),
// size(), operator[] and the like speak of these bytes only. Copying copies everything.
class CDataStream
{
public:
    CDataStream(int nType, int nVersion) : nType(nType), nVersion(nVersion) {}
    // A copy of a contiguous range of bytes or characters.
    template <typename Iterator>
    CDataStream(Iterator begin, Iterator end, int nType, int nVersion)
        : buffer(begin, end), nType(nType), nVersion(nVersion)
    {
    }

    void write(const void* bytes, size_t length)
    {
        const char* from = static_cast<const char*>(bytes);
        buffer.insert(buffer.end(), from, from + length);
    }
    // Fails with "end of data", and stays as it is, when fewer bytes are left.
    void read(void* target, size_t length);
    // The same without reading.
    void Require(size_t length) const
    {
        if (length > size()) ThrowStreamFailure("CDataStream::read(): end of data");
    }

    char* data() { return buffer.data() + position; }
    const char* data() const { return buffer.data() + position; }
    char* begin() { return data(); }
    char* end() { return buffer.data() + buffer.size(); }
    const char* begin() const { return data(); }
    const char* end() const { return buffer.data() + buffer.size(); }
    char& operator[](size_t i) { return data()[i]; }
    const char& operator[](size_t i) const { return data()[i]; }
    size_t size() const { return buffer.size() - position; }
    bool empty() const { return size() == 0; }
    // New bytes are zero.
    void resize(size_t length) { buffer.resize(position + length); }
    void reserve(size_t length) { buffer.reserve(position + length); }
    void clear();

    int GetType() const { return nType; }
    int GetVersion() const { return nVersion; }
    void SetVersion(int n) { nVersion = n; }

    template <typename T>
    CDataStream& operator<<(const T& value)
    {
        ::Serialize(*this, value, nType, nVersion);
        return *this;
    }
    template <typename T>
    CDataStream& operator>>(T&& value)
    {
        ::Unserialize(*this, value, nType, nVersion);
        return *this;
    }
    template <typename T>
    size_t GetSerializeSize(const T& value) const
    {
        return ::GetSerializeSize(value, nType, nVersion);
    }

    // Written to another stream, it gives its contents as they are, without a length.
    template <typename Stream>
    void Serialize(Stream& s, int, int) const
    {
        if (!empty()) s.write(data(), size());
    }

    // The key repeats from the first unread byte on; an empty key changes nothing.
    void Xor(const std::vector<unsigned char>& key);

private:
    CSerializeData buffer;
    size_t position = 0;  // of the first unread byte
    int nType;
    int nVersion;
};

// Reads bytes that the caller owns, and leaves them whole.
class CViewReader
{
public:
    explicit CViewReader(std::string_view bytes) : rest(bytes) {}

    void Require(size_t length) const
    {
        if (length > rest.size()) ThrowStreamFailure("end of data");
    }
    void read(void* target, size_t length)
    {
        Require(length);
        rest.copy(static_cast<char*>(target), length);
        rest.remove_prefix(length);
    }
    size_t size() const { return rest.size(); }
    std::string_view TakeRest() { return std::exchange(rest, {}); }

private:
    std::string_view rest;
};

// A file that it owns and closes. The handle may be null: then every use fails.
class CAutoFile
{
public:
    CAutoFile(FILE* file, int nType, int nVersion) : nType(nType), nVersion(nVersion), file(file) {}
    ~CAutoFile() { fclose(); }
    CAutoFile(const CAutoFile&) = delete;
    CAutoFile& operator=(const CAutoFile&) = delete;

    // A caller that must know that the data reached the disk commits the file first (FileCommit).
    void fclose();
    FILE* release() { return std::exchange(file, nullptr); }
    FILE* Get() const { return file; }
    bool IsNull() const { return file == nullptr; }

    void read(void* target, size_t length);
    void write(const void* bytes, size_t length);

    int GetType() const { return nType; }
    int GetVersion() const { return nVersion; }

    template <typename T>
    CAutoFile& operator<<(const T& value)
    {
        if (IsNull()) ThrowStreamFailure("CAutoFile::operator<<: file handle is NULL");
        ::Serialize(*this, value, nType, nVersion);
        return *this;
    }
    template <typename T>
    CAutoFile& operator>>(T&& value)
    {
        if (IsNull()) ThrowStreamFailure("CAutoFile::operator>>: file handle is NULL");
        ::Unserialize(*this, value, nType, nVersion);
        return *this;
    }

private:
    int nType;
    int nVersion;
    FILE* file;
};

// Reads a file through a ring buffer, so that the last `rewind` bytes can be read again. Owns the
// file.
class CBufferedFile
{
public:
    // The ring must be larger than the rewind reserve.
    CBufferedFile(FILE* file, uint64_t ringSize, uint64_t rewind, int nType, int nVersion);
    ~CBufferedFile() { fclose(); }
    CBufferedFile(const CBufferedFile&) = delete;
    CBufferedFile& operator=(const CBufferedFile&) = delete;

    void fclose();
    bool eof() const;

    // One read takes at most the ring size less the rewind reserve.
    void read(void* target, size_t length);
    uint64_t GetPos() const { return readPos; }
    // Moves as near to the position as the ring allows; false when that is somewhere else.
    bool SetPos(uint64_t position);
    // Reading beyond the limit fails. False, and nothing changes, for a limit behind the position.
    bool SetLimit(uint64_t limit = UINT64_MAX);
    // Moves to the next such byte, which is then the next to be read. Fails at the end of the file.
    void FindByte(char byte);

    int GetType() const { return nType; }
    int GetVersion() const { return nVersion; }

    template <typename T>
    CBufferedFile& operator>>(T&& value)
    {
        ::Unserialize(*this, value, nType, nVersion);
        return *this;
    }

private:
    // Takes more bytes from the file once all taken ones are read.
    void Fill();

    int nType;
    int nVersion;
    FILE* file;
    uint64_t sourcePos = 0;  // bytes taken from the file so far
    uint64_t readPos = 0;
    uint64_t readLimit = UINT64_MAX;
    uint64_t rewindReserve;
    std::vector<char> ring;  // byte p of the file is at p modulo the ring's size
};
