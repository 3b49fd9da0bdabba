#include "validation/disk/record.h"

#include "util/endian.h"
#include "util/log.h"
#include "util/sync.h"
#include "validation/disk/blockfiles.h"

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <map>
#include <string>

namespace
{
// The file to which the last record of a kind went. It stays open, for opening takes longer than
// writing a small block.
struct LastFile {
    std::filesystem::path path;
    FilePtr file;
    struct stat opened;

    // False once a rebuilding has deleted the file, even if there is a new one.
    bool IsAt(const std::filesystem::path& place) const
    {
        struct stat there;
        return file && path == place && stat(place.c_str(), &there) == 0 &&
               there.st_ino == opened.st_ino && there.st_dev == opened.st_dev;
    }
};

// Only the log and GetDataDir() lock anything under it.
CCriticalSection csLastFiles;
std::map<std::string, LastFile, std::less<>> lastFiles;
}  // namespace

bool WriteRecord(const char* prefix, CDiskBlockPos& pos,
                 const std::array<unsigned char, 4>& messageStart, std::string_view data,
                 std::string_view checksum)
{
    char length[sizeof(uint32_t)];
    WriteLE<uint32_t>(length, data.size());
    std::string record(messageStart.begin(), messageStart.end());
    record.append(length, sizeof(length)).append(data).append(checksum);

    LOCK(csLastFiles);
    LastFile& last = lastFiles[prefix];
    if (const std::filesystem::path path = GetBlockPosFilename(pos, prefix); !last.IsAt(path)) {
        last.path = path;
        last.file = OpenDiskFile(CDiskBlockPos(pos.nFile, 0), prefix, false);
        if (last.file && fstat(fileno(last.file.get()), &last.opened) != 0) last.file.reset();
    }
    if (!last.file || pwrite(fileno(last.file.get()), record.data(), record.size(), pos.nPos) !=
                          ssize_t(record.size())) {
        return LogPrintError("WriteRecord: cannot write at %s", pos.ToString());
    }
    pos.nPos += RECORD_FRAME_BYTES;
    return true;
}
