#include "wallet/storage/pages.h"

#include "util/allocators.h"
#include "wallet/storage/replacement.h"

#include <db_cxx.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <fstream>
#include <functional>
#include <vector>

namespace fs = std::filesystem;

namespace
{
// Where they stand in a page, and in the first one. A page begins with the place in the logs of its
// last change: the number of the log, 0 for none, and an offset, then 1.
constexpr size_t KIND = 25;
constexpr size_t FILE_MAGIC = 12;
constexpr size_t PAGE_SIZE = 20;
constexpr uint32_t BTREE_MAGIC = 0x53162;
constexpr size_t MAX_PAGE_SIZE = 65536;
constexpr unsigned char LEAF = 5;

// Unused pages, the inner ones and the leaves of the tree, parts of long records, and the
// descriptions of the file and its database.
bool IsKnown(unsigned char kind)
{
    return kind == 0 || kind == 3 || kind == LEAF || kind == 7 || kind == 9;
}

struct FileFormat {
    size_t pageSize = 0;    // 0 when the first page is no start of a wallet file
    bool fSwapped = false;  // written by a machine of the other byte order
};

FileFormat FormatOf(int descriptor)
{
    unsigned char start[PAGE_SIZE + 4];
    if (pread(descriptor, start, sizeof(start), 0) != sizeof(start)) return {};
    uint32_t magic, size;
    std::memcpy(&magic, start + FILE_MAGIC, sizeof(magic));
    std::memcpy(&size, start + PAGE_SIZE, sizeof(size));
    const bool fSwapped = magic == __builtin_bswap32(BTREE_MAGIC);
    if (fSwapped) size = __builtin_bswap32(size);
    const bool fValid = std::has_single_bit(size) && size >= 512 && size <= MAX_PAGE_SIZE;
    if (!fValid || !(fSwapped || magic == BTREE_MAGIC)) return {};
    return {size, fSwapped};
}

// Calls back with the place of each page and its first bytes, which end behind its kind. False when
// the file could not be read to its end.
bool ForEachPage(int descriptor, size_t size,
                 const std::function<void(off_t, const unsigned char*)>& use)
{
    CSerializeData pages(MAX_PAGE_SIZE);  // wiped: there are keys in them
    off_t at = 0;
    ssize_t length;
    while ((length = pread(descriptor, pages.data(), pages.size(), at)) > 0) {
        for (size_t i = 0; i + KIND < static_cast<size_t>(length); i += size) {
            use(at + i, reinterpret_cast<const unsigned char*>(&pages[i]));
        }
        at += length;
        // Only the file's end may cut a page. A disk that gave less has failed.
        if (length % size != 0) return pread(descriptor, pages.data(), 1, at) == 0;
    }
    return length == 0;
}
}  // namespace

PageSurvey SurveyPages(const fs::path& file)
{
    PageSurvey survey;
    const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return survey;
    if (const size_t size = FormatOf(descriptor).pageSize; size != 0) {
        survey.fLogged = false;
        survey.fReadable = ForEachPage(descriptor, size, [&](off_t, const unsigned char* page) {
            survey.fKnown &= IsKnown(page[KIND]);
            survey.fLogged |= std::any_of(page, page + sizeof(uint32_t), [](int c) { return c; });
        });
    } else {
        survey.fKnown = lseek(descriptor, 0, SEEK_END) == 0;
    }
    close(descriptor);
    return survey;
}

bool BeginsLikeWallet(const fs::path& file)
{
    std::error_code error;
    if (!fs::is_regular_file(file, error)) return false;
    const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return true;
    const bool fWallet = FormatOf(descriptor).pageSize != 0;
    close(descriptor);
    return fWallet;
}

bool ForgetLogs(const fs::path& file)
{
    const int descriptor = open(file.c_str(), O_RDWR | O_CLOEXEC);
    if (descriptor < 0) return false;
    const FileFormat format = FormatOf(descriptor);
    const uint32_t notLogged[] = {0, format.fSwapped ? __builtin_bswap32(1) : 1};
    bool fWritten = format.pageSize != 0;
    const auto forget = [&](off_t at, const unsigned char* page) {
        if (std::memcmp(page, notLogged, sizeof(notLogged)) == 0) return;
        fWritten &= pwrite(descriptor, notLogged, sizeof(notLogged), at) == sizeof(notLogged);
    };
    const bool fDone = fWritten && ForEachPage(descriptor, format.pageSize, forget) && fWritten &&
                       fdatasync(descriptor) == 0;
    close(descriptor);
    return fDone;
}

CSalvageCopy::CSalvageCopy(const fs::path& file)
    : file(file), descriptor(memfd_create("salvage", MFD_CLOEXEC))
{
    CopyPages("", false);
    if (FormatOf(descriptor).pageSize == 0) ReplaceStart(false);
}

CSalvageCopy::~CSalvageCopy()
{
    close(descriptor);
}

void CSalvageCopy::CopyPages(const std::string& start, bool fLeavesOnly)
{
    std::error_code error;
    fComplete = fs::copy_file(file, Path(), fs::copy_options::overwrite_existing, error);
    std::fstream(Path(), std::ios::binary | std::ios::in | std::ios::out) << start;
    const size_t size = FormatOf(descriptor).pageSize;
    if (size == 0) return;
    const std::vector<char> nothing(size);
    ForEachPage(descriptor, size, [&](off_t at, const unsigned char* page) {
        if (fLeavesOnly ? at == 0 || page[KIND] == LEAF : IsKnown(page[KIND])) return;
        static_cast<void>(pwrite(descriptor, nothing.data(), size, at));
    });
}

void CSalvageCopy::ReplaceStart(bool fLeavesOnly)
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
    CopyPages(page, fLeavesOnly);
}
