#include "validation/disk/record.h"

#include "util/endian.h"
#include "util/log.h"
#include "util/sync.h"
#include "validation/disk/blockfiles.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <map>
#include <string>
#include <string_view>

namespace
{
// Some hundred empty blocks.
constexpr size_t MAX_WAITING_BYTES = 64 << 10;

// The file to which the last records of a kind went. It stays open, for opening takes longer than
// writing a small block.
class LastFile
{
public:
    bool Write(const char* prefix, const CDiskBlockPos& pos, std::string_view record, bool mayWait)
    {
        const bool follows = pos == CDiskBlockPos(begin.nFile, begin.nPos + waiting.size());
        if (!follows && !WriteWaiting()) return false;
        if (waiting.empty()) {
            if (!Open(prefix, pos)) return false;
            begin = pos;
        }
        if (mayWait && waiting.size() + record.size() < MAX_WAITING_BYTES) {
            waiting += record;
            return true;
        }
        return WriteWaiting() && WriteAt(pos, record);
    }

    bool WriteWaiting()
    {
        if (!WriteAt(begin, waiting)) return false;
        waiting.clear();
        return true;
    }

    int GetNumber() const { return begin.nFile; }

private:
    bool Open(const char* prefix, const CDiskBlockPos& pos)
    {
        const std::filesystem::path place = GetBlockPosFilename(pos, prefix);
        struct stat there;
        // The user may have put another file there.
        if (file && place == path && stat(place.c_str(), &there) == 0 &&
            there.st_ino == opened.st_ino && there.st_dev == opened.st_dev) {
            return true;
        }
        path = place;
        file = OpenDiskFile(pos, prefix, false);
        if (file && fstat(fileno(file.get()), &opened) != 0) file.reset();
        return file != nullptr;
    }

    bool WriteAt(const CDiskBlockPos& pos, std::string_view bytes) const
    {
        for (size_t written = 0; written < bytes.size();) {
            const ssize_t count = pwrite(fileno(file.get()), bytes.data() + written,
                                         bytes.size() - written, off_t{pos.nPos} + written);
            if (count < 0 && errno == EINTR) continue;
            if (count <= 0) return LogPrintError("WriteRecord: cannot write at %s", pos.ToString());
            written += count;
        }
        return true;
    }

    std::filesystem::path path;
    FilePtr file;
    struct stat opened;
    CDiskBlockPos begin;  // of what waits
    std::string waiting;
};

// Only the log and GetDataDir() lock anything under it.
CCriticalSection csLastFiles;
std::map<std::string, LastFile, std::less<>> lastFiles;
}  // namespace

bool WriteRecord(const char* prefix, CDiskBlockPos& pos,
                 const std::array<unsigned char, 4>& messageStart, std::string_view data,
                 std::string_view checksum, bool mayWait)
{
    std::string record(RECORD_FRAME_BYTES, 0);
    std::ranges::copy(messageStart, record.begin());
    WriteLE<uint32_t>(&record[messageStart.size()], data.size());
    record.append(data).append(checksum);
    LOCK(csLastFiles);
    if (!lastFiles[prefix].Write(prefix, pos, record, mayWait)) return false;
    pos.nPos += RECORD_FRAME_BYTES;
    return true;
}

bool WriteWaitingRecords(const char* prefix, int file)
{
    LOCK(csLastFiles);
    const auto last = lastFiles.find(prefix);
    return last == lastFiles.end() || last->second.GetNumber() != file ||
           last->second.WriteWaiting();
}
