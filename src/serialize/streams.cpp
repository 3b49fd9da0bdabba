/*
 * Moves raw bytes for a memory buffer, a plain C file and a file read through a ring buffer, and
 * reports file errors by ThrowStreamFailure. CBufferedFile counts positions that only grow as the
 * file is loaded: sourcePos is the end of what was loaded, readPos is where the caller stands, and
 * the remainder by the ring size gives the slot. Fill leaves the last rewindReserve bytes in place
 * so that SetPos can go back to them.
 */
#include "serialize/streams.h"

#include <algorithm>
#include <cassert>
#include <cstring>

void CDataStream::read(void* target, size_t length)
{
    // Returns before memcpy, which may not be given a null pointer even for no bytes.
    if (length == 0) return;
    Require(length);
    std::memcpy(target, data(), length);
    position += length;
    // Once all is read, the buffer is emptied, so consumed bytes do not pile up before later
    // writes.
    if (position == buffer.size()) clear();
}

void CDataStream::clear()
{
    buffer.clear();
    position = 0;
}

void CDataStream::Xor(const std::vector<unsigned char>& key)
{
    if (key.empty()) return;
    size_t k = 0;
    for (char& byte : *this) {
        byte ^= key[k];
        if (++k == key.size()) k = 0;
    }
}

void CAutoFile::fclose()
{
    // The handle is nulled as it is closed, so a second call does nothing.
    if (file) std::fclose(std::exchange(file, nullptr));
}

void CAutoFile::read(void* target, size_t length)
{
    if (!file) ThrowStreamFailure("CAutoFile::read: file handle is NULL");
    if (std::fread(target, 1, length, file) != length) {
        ThrowStreamFailure(std::feof(file) ? "CAutoFile::read: end of file"
                                           : "CAutoFile::read: fread failed");
    }
}

void CAutoFile::write(const void* bytes, size_t length)
{
    if (!file) ThrowStreamFailure("CAutoFile::write: file handle is NULL");
    if (std::fwrite(bytes, 1, length, file) != length) {
        ThrowStreamFailure("CAutoFile::write: write failed");
    }
}

CBufferedFile::CBufferedFile(FILE* file, uint64_t ringSize, uint64_t rewind, int nType,
                             int nVersion)
    : nType(nType), nVersion(nVersion), file(file), rewindReserve(rewind), ring(ringSize)
{
    assert(rewind < ringSize);
}

void CBufferedFile::fclose()
{
    if (file) std::fclose(std::exchange(file, nullptr));
}

bool CBufferedFile::eof() const
{
    return readPos == sourcePos && (!file || std::feof(file));
}

void CBufferedFile::Fill()
{
    const uint64_t index = sourcePos % ring.size();
    // One fread must not run past the end of the ring nor overwrite the reserve. With a ring of
    // 100, a reserve of 20 and sourcePos 170, the index is 70 and min(30, 80) = 30 bytes are
    // wanted.
    const uint64_t wanted = std::min<uint64_t>(ring.size() - index, ring.size() - rewindReserve);
    const size_t got = file ? std::fread(&ring[index], 1, wanted, file) : 0;
    if (got == 0) {
        ThrowStreamFailure(!file || std::feof(file) ? "CBufferedFile::Fill: end of file"
                                                    : "CBufferedFile::Fill: fread failed");
    }
    sourcePos += got;
}

void CBufferedFile::read(void* target, size_t length)
{
    // The first test keeps the subtraction from wrapping below zero.
    if (readPos > readLimit || length > readLimit - readPos) {
        ThrowStreamFailure("Read attempted past buffer limit");
    }
    if (length > ring.size() - rewindReserve) ThrowStreamFailure("Read larger than buffer size");
    char* out = static_cast<char*>(target);
    while (length > 0) {
        if (readPos == sourcePos) Fill();
        const uint64_t index = readPos % ring.size();
        const size_t step = std::min({uint64_t(length), ring.size() - index, sourcePos - readPos});
        std::memcpy(out, &ring[index], step);
        out += step;
        readPos += step;
        length -= step;
    }
}

bool CBufferedFile::SetPos(uint64_t position)
{
    // The inner min stops the subtraction at zero while less than the reserve has been loaded.
    const uint64_t oldest = sourcePos - std::min(sourcePos, rewindReserve);
    readPos = std::clamp(position, oldest, sourcePos);
    // An unreachable position moves to the nearest one still held, and false tells the caller so.
    return readPos == position;
}

bool CBufferedFile::SetLimit(uint64_t limit)
{
    if (limit < readPos) return false;
    readLimit = limit;
    return true;
}

void CBufferedFile::FindByte(char byte)
{
    while (true) {
        if (readPos == sourcePos) Fill();
        const uint64_t index = readPos % ring.size();
        const size_t length = std::min(ring.size() - index, sourcePos - readPos);
        const char* from = &ring[index];
        if (const void* found = std::memchr(from, byte, length)) {
            // Stops on the byte itself, so the next read returns it.
            readPos += static_cast<const char*>(found) - from;
            return;
        }
        readPos += length;
    }
}
