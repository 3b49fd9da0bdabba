#include "wallet/storage/pages.h"

#include "wallet/storage/replacement.h"

#include <db_cxx.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>
#include <cstring>
#include <fstream>
#include <functional>
#include <vector>

namespace fs = std::filesystem;

namespace
{
// Where they stand in a page, and in the first one. A page begins with the number of the log that
// has its last change; 0 for none.
constexpr size_t KIND = 25;
constexpr size_t FILE_MAGIC = 12;
constexpr size_t PAGE_SIZE = 20;
constexpr uint32_t BTREE_MAGIC = 0x53162;

// Unused pages, the inner ones and the leaves of the tree, parts of long records, and the
// descriptions of the file and its database.
bool IsKnown(unsigned char kind)
{
    return kind == 0 || kind == 3 || kind == 5 || kind == 7 || kind == 9;
}

// Gives 0 when the first page is no start of a wallet file.
size_t PageSize(int descriptor)
{
    unsigned char start[PAGE_SIZE + 4];
    if (pread(descriptor, start, sizeof(start), 0) != sizeof(start)) return 0;
    uint32_t magic, size;
    std::memcpy(&magic, start + FILE_MAGIC, sizeof(magic));
    std::memcpy(&size, start + PAGE_SIZE, sizeof(size));
    if (magic == __builtin_bswap32(BTREE_MAGIC)) {  // written by a machine of the other byte order
        magic = BTREE_MAGIC;
        size = __builtin_bswap32(size);
    }
    return magic == BTREE_MAGIC && size >= 512 && size <= 65536 ? size : 0;
}

// Calls back with the place and the size of each unknown page.
void FindUnknownPages(int descriptor, const std::function<void(off_t, size_t)>& found)
{
    const size_t size = PageSize(descriptor);
    unsigned char kind;
    for (off_t at = 0; size != 0 && pread(descriptor, &kind, 1, at + KIND) == 1; at += size) {
        if (!IsKnown(kind)) found(at, size);
    }
}
}  // namespace

bool HasOnlyKnownPages(const fs::path& file)
{
    const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return true;
    bool fKnown = PageSize(descriptor) != 0 || lseek(descriptor, 0, SEEK_END) == 0;
    FindUnknownPages(descriptor, [&](off_t, size_t) { fKnown = false; });
    close(descriptor);
    return fKnown;
}

bool RefersToLogs(const fs::path& file)
{
    const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return true;
    const size_t size = PageSize(descriptor);
    uint32_t log = size == 0;
    for (off_t at = 0; log == 0 && pread(descriptor, &log, sizeof(log), at) == sizeof(log);) {
        at += size;
    }
    close(descriptor);
    return log != 0;
}

CSalvageCopy::CSalvageCopy(const fs::path& file)
    : file(file), descriptor(memfd_create("salvage", MFD_CLOEXEC))
{
    CopyPages("");
    if (PageSize(descriptor) == 0) ReplaceStart();
}

CSalvageCopy::~CSalvageCopy()
{
    close(descriptor);
}

void CSalvageCopy::CopyPages(const std::string& start)
{
    std::error_code error;
    fComplete = fs::copy_file(file, Path(), fs::copy_options::overwrite_existing, error);
    std::fstream(Path(), std::ios::binary | std::ios::in | std::ios::out) << start;
    FindUnknownPages(descriptor, [&](off_t at, size_t size) {
        const std::vector<char> nothing(size);
        static_cast<void>(pwrite(descriptor, nothing.data(), size, at));
    });
}

void CSalvageCopy::ReplaceStart()
{
    const fs::path empty = file.string() + ".empty";
    Db db(nullptr, DB_CXX_NO_EXCEPTIONS);
    u_int32_t pageSize = 0;
    db.open(nullptr, empty.c_str(), CDBReplacement::DATABASE, DB_BTREE, DB_CREATE, 0);
    db.get_pagesize(&pageSize);
    db.close(0);
    std::string page(pageSize, '\0');
    std::ifstream(empty, std::ios::binary).read(page.data(), page.size());
    std::error_code error;
    fs::remove(empty, error);
    CopyPages(page);
}
