/*
 * Unpacks a zip archive with minizip, either a given file or the one built into the program, which
 * is first written to disk. The minizip handle keeps a current entry, and its calls work on that
 * one, so each entry is opened, read and closed before moving to the next. The first failure ends
 * the run, and entries already unpacked stay.
 */
#include "assets/candy/archive.h"
#include "util/log.h"
#include "util/paths.h"

#include <minizip/unzip.h>
#include <sys/types.h>
#include <utime.h>

#include <cstdio>
#include <ctime>
#include <memory>
#include <system_error>

namespace fs = std::filesystem;

// Made by make_archive.py.
extern const unsigned char CANDY_ARCHIVE[];
extern const unsigned int CANDY_ARCHIVE_SIZE;

namespace
{
using Archive = std::unique_ptr<void, decltype(&unzClose)>;
using File = std::unique_ptr<FILE, int (*)(FILE*)>;

constexpr size_t MAX_NAME = 255;
constexpr size_t CHUNK = 8192;

bool Fail(const char* call, int error)
{
    LogPrintMessage("%s: error %d with zipfile in %s\n", "unzip", error, call);
    return false;
}

bool FailToOpen(const std::string& name)
{
    LogPrintMessage("%s: error opening %s\n", "unzip", name);
    return false;
}

// The part of an entry's name that leads nowhere but down.
std::string GetInnerName(std::string name)
{
    // Drops everything up to the last "..", then leading dots and slashes: "a/../../b/c.dat"
    // becomes "b/c.dat". A name made only of these ends up empty, and ".x" loses its dot.
    const size_t up = name.rfind("..");
    if (up != std::string::npos) name.erase(0, up + 2);
    name.erase(0, name.find_first_not_of("./"));
    return name;
}

void SetTime(const fs::path& path, const tm_unz& date)
{
    tm local{};
    local.tm_sec = date.tm_sec;
    local.tm_min = date.tm_min;
    local.tm_hour = date.tm_hour;
    local.tm_mday = date.tm_mday;
    local.tm_mon = date.tm_mon;
    // Takes both forms of the year: 2015 becomes 115, and 115 stays as it is.
    local.tm_year = date.tm_year > 1900 ? date.tm_year - 1900 : date.tm_year;
    // Lets mktime find out whether daylight saving time applied at that local time.
    local.tm_isdst = -1;
    const time_t time = std::mktime(&local);
    const utimbuf times{time, time};
    utime(path.c_str(), &times);
}

bool WriteContent(unzFile archive, const fs::path& path)
{
    // A directory that could not be made shows up right after, when the file fails to open.
    std::error_code ignored;
    fs::create_directories(path.parent_path(), ignored);
    const File file(std::fopen(path.c_str(), "wb"), std::fclose);
    if (!file) return FailToOpen(path.string());
    char bytes[CHUNK];
    int size;
    while ((size = unzReadCurrentFile(archive, bytes, sizeof(bytes))) > 0) {
        if (std::fwrite(bytes, 1, size, file.get()) != size_t(size)) break;
    }
    // After the loop, 0 means the entry was read to its end, a negative size is a read error, and
    // a positive one means that a write fell short.
    if (size < 0) return Fail("unzReadCurrentFile", size);
    if (size > 0 || !FileCommit(file.get())) {
        LogPrintMessage("%s:error in writing extracted file\n", "unzip");
        return false;
    }
    return true;
}

bool ExtractEntry(unzFile archive, const fs::path& dir)
{
    unz_file_info64 info;
    char bytes[MAX_NAME + 1] = {};
    // One byte less than the buffer has, because minizip adds no null when a name fills the space
    // it was given. The last byte thus stays zero.
    int error = unzGetCurrentFileInfo64(archive, &info, bytes, MAX_NAME, nullptr, 0, nullptr, 0);
    if (error != UNZ_OK) return Fail("unzGetCurrentFileInfo", error);
    const std::string stored = bytes;
    // The size is that of the full name, so a name that was cut to fit is refused instead of being
    // unpacked under a shortened one.
    if (info.size_filename > MAX_NAME) return FailToOpen(stored);
    const std::string name = GetInnerName(stored);
    if (stored.ends_with('/') || stored.ends_with('\\')) {
        std::error_code failure;
        fs::create_directories(dir / name, failure);
        if (!failure) return true;
        LogPrintMessage("%s: couldn't create directory %s\n", "unzip", name);
        return false;
    }
    // A file entry such as "a/.." has no name left and would stand for the directory itself.
    if (name.empty()) return FailToOpen(stored);

    error = unzOpenCurrentFilePassword(archive, nullptr);
    if (error != UNZ_OK) return Fail("unzOpenCurrentFilePassword", error);
    const bool fWritten = WriteContent(archive, dir / name);
    // Tells whether the content has its checksum.
    error = unzCloseCurrentFile(archive);
    // Checked only after the entry is closed, so that it does not stay open when writing failed.
    if (!fWritten) return false;
    if (error != UNZ_OK) return Fail("unzCloseCurrentFile", error);
    // WriteContent has closed the file by now; writing to it later would replace this time with
    // the current one.
    SetTime(dir / name, info.tmu_date);
    return true;
}
}  // namespace

bool unzip(const char* zipPath, const char* dir)
{
    const Archive archive(unzOpen64(zipPath), unzClose);
    if (!archive) return LogPrintError("Cannot open %s", zipPath);
    if (!fs::is_directory(dir)) return LogPrintError("Error changing into %s", dir);
    unz_global_info64 info;
    int error = unzGetGlobalInfo64(archive.get(), &info);
    if (error != UNZ_OK) return Fail("unzGetGlobalInfo", error);
    for (ZPOS64_T i = 0; i < info.number_entry; ++i) {
        // Opening the archive already selects its first entry, so moving on starts with the
        // second. An archive without entries succeeds.
        if (i > 0 && (error = unzGoToNextFile(archive.get())) != UNZ_OK) {
            return Fail("unzGoToNextFile", error);
        }
        if (!ExtractEntry(archive.get(), dir)) return false;
    }
    return true;
}

bool unzip_candy(const char* dir)
{
    const fs::path path = fs::path(dir) / "temp.zip";
    File file(std::fopen(path.c_str(), "wb"), std::fclose);
    if (!file) return LogPrintError("%s: create candy-zip failed", "unzip_candy");
    if (std::fwrite(CANDY_ARCHIVE, 1, CANDY_ARCHIVE_SIZE, file.get()) != CANDY_ARCHIVE_SIZE ||
        !FileCommit(file.get())) {
        return LogPrintError("%s: write candy-zip failed", "unzip_candy");
    }
    // Closes the file before unzip opens it again by name. It stays in the directory afterwards.
    file.reset();
    return unzip(path.c_str(), dir);
}
