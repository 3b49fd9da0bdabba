/*
 * Writes the height files by way of a temporary file next to the target: the constructor opens it,
 * Write appends records, and Commit puts it in place of the target. Without a successful Commit
 * the destructor removes it.
 */
#include "assets/candy/files.h"

#include "consensus/heights.h"
#include "util/paths.h"
#include "util/version.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <system_error>
#include <utility>

namespace fs = std::filesystem;

fs::path GetHeightDir()
{
    return GetDataDir() / "height";
}

std::string GetChangeFileName(int nCandyHeight)
{
    return std::to_string(nCandyHeight) + ".change";
}

// Call this right after the failure, before another call can change errno.
void ThrowFileError(const fs::path& path)
{
    throw fs::filesystem_error("height files", path,
                               std::error_code(errno, std::generic_category()));
}

CAddressAmountFile::CAddressAmountFile(fs::path target)
    : path(std::move(target)),
      temporary(path.string() + ".temp"),
      file(std::fopen(temporary.c_str(), "wb"), SER_DISK, CLIENT_VERSION)
{
    if (file.IsNull()) ThrowFileError(temporary);
}

CAddressAmountFile::~CAddressAmountFile()
{
    if (file.IsNull()) return;
    file.fclose();
    std::error_code ignored;
    fs::remove(temporary, ignored);
}

void CAddressAmountFile::Write(const std::string& address, CAmount nAmount)
{
    CAddressAmountRecord record;
    // Copies at most 35 characters; the array starts out zeroed, so the text keeps its final null.
    std::copy_n(address.begin(), std::min(address.size(), sizeof(record.szAddress) - 1),
                record.szAddress);
    record.nAmount = nAmount;
    file << record;
}

void CAddressAmountFile::Commit()
{
    // The content must reach the disk before the rename, or a crash could leave a partial file
    // under the final name.
    if (!FileCommit(file.Get()) || !RenameOver(temporary, path)) ThrowFileError(temporary);
    file.fclose();
}

int GetDetailFileLastHeight(const fs::path& dir)
{
    // If g_nCriticalHeight were 100, a file of 96 bytes would hold three records, the last for
    // 102. An unfinished record at the end is not counted.
    return g_nCriticalHeight - 1 +
           int(fs::file_size(dir / "detail.dat") / CBlockDetailRecord::SIZE);
}
