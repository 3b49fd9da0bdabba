// Files that are merely out of reach must not pass for damaged or missing ones: the user would be
// told to salvage his wallet or to rebuild the databases for hours.
#include "assets/candy/files.h"
#include "node/steps.h"
#include "util/cleanse.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/shutdown.h"
#include "util/translation.h"
#include "validation/disk/blockfiles.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <system_error>
#include <vector>

namespace fs = std::filesystem;

namespace
{
bool IsHere(const fs::path& path)
{
    std::error_code error;
    const fs::file_type type = fs::symlink_status(path, error).type();
    return type != fs::file_type::not_found;
}

bool Refuse(const fs::path& path, const std::error_code& reason)
{
    return InitError(tinyformat::format(_("Cannot open %s: %s"), path.string(), reason.message()));
}

bool CanOpen(const fs::path& path, bool write)
{
    if (!IsHere(path)) return true;
    const FilePtr file(std::fopen(path.c_str(), write ? "rb+" : "rb"));
    return file || Refuse(path, std::error_code(errno, std::generic_category()));
}

// Reads the file to its end, since a disk can fail anywhere.
bool CanRead(const fs::path& path)
{
    if (!IsHere(path)) return true;
    const FilePtr file(std::fopen(path.c_str(), "rb"));
    std::array<char, 1 << 16> bytes;
    if (file) {
        std::setvbuf(file.get(), nullptr, _IONBF, 0);  // keeps the keys of a wallet out of the heap
        while (!ShutdownRequested() && std::fread(bytes.data(), 1, bytes.size(), file.get()) > 0) {
            continue;
        }
    }
    const std::error_code reason(errno, std::generic_category());
    memory_cleanse(bytes.data(), bytes.size());
    return (file && !std::ferror(file.get())) || Refuse(path, reason);
}

// In their order. Throws when the directory cannot be read.
std::vector<fs::path> FilesIn(const fs::path& directory)
{
    std::vector<fs::path> files;
    if (!IsHere(directory)) return files;
    for (const fs::directory_entry& entry : fs::directory_iterator(directory)) {
        if (!entry.is_directory()) files.push_back(entry.path());
    }
    std::ranges::sort(files);
    return files;
}

// The last block file and its undo file, which go on to grow.
std::vector<fs::path> GrowingFiles(const std::vector<fs::path>& files)
{
    std::vector<fs::path> growing;
    for (const char* prefix : {"blk", "rev"}) {
        const auto found = std::find_if(files.rbegin(), files.rend(), [&](const fs::path& file) {
            return file.filename().string().starts_with(prefix);
        });
        if (found != files.rend()) growing.push_back(*found);
    }
    return growing;
}

bool CanOpenAllIn(const fs::path& directory)
{
    const std::vector<fs::path> files = FilesIn(directory);
    std::vector<fs::path> written = GrowingFiles(files);
    written.push_back(directory / "LOCK");
    return std::ranges::all_of(files, [&written](const fs::path& file) {
        return CanOpen(file, std::ranges::count(written, file) != 0);
    });
}

bool IsWalletInReach(const fs::path& data)
{
    if (GetBoolOption("-disablewallet")) return true;
    const fs::path wallet = data / GetTextOption("-wallet");
    if (!CanOpen(wallet, true)) return false;
    // A user who salvages a wallet wants what is left of it.
    return GetBoolOption("-salvagewallet") ||
           (CanRead(wallet) && std::ranges::all_of(FilesIn(data / "database"), CanRead));
}

bool IsEmpty(const fs::path& directory)
{
    std::error_code error;
    return !fs::exists(directory, error) || fs::is_empty(directory, error);
}

bool AreFilesInReach()
{
    const fs::path data = GetDataDir();
    const fs::path blocks = data / "blocks";
    const fs::path coins = data / "chainstate";
    if (!IsWalletInReach(data)) return false;
    for (const fs::path& directory : {blocks, blocks / "index", coins}) {
        if (!CanOpenAllIn(directory)) return false;
    }
    if (!CanOpen(GetHeightDir() / "detail.dat", true)) return false;
    if (!IsEmpty(blocks) || IsEmpty(coins) || GetBoolOption("-reindex")) return true;
    return InitError(tinyformat::format(
        _("The blocks are missing in %s. Make sure that the disk which holds them is connected."),
        blocks.string()));
}

bool IsChainReadable()
{
    const fs::path blocks = GetDataDir() / "blocks";
    return std::ranges::all_of(FilesIn(blocks / "index"), CanRead) &&
           std::ranges::all_of(FilesIn(GetDataDir() / "chainstate"), CanRead) &&
           std::ranges::all_of(GrowingFiles(FilesIn(blocks)), CanRead);
}

bool RefuseUnless(bool (*check)())
{
    try {
        return check();
    } catch (const fs::filesystem_error& e) {
        return Refuse(e.path1(), e.code());
    }
}
}  // namespace

bool CheckFilesInReach(StartUp&)
{
    return RefuseUnless(AreFilesInReach);
}

bool CheckChainReadable()
{
    return RefuseUnless(IsChainReadable);
}
