// Files that are merely out of reach must not pass for damaged or missing ones: the user would be
// told to salvage his wallet or to rebuild the databases for hours.
#include "assets/candy/files.h"
#include "node/steps.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/translation.h"

#include <algorithm>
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
    FILE* const file = std::fopen(path.c_str(), write ? "rb+" : "rb");
    if (!file) return Refuse(path, std::error_code(errno, std::generic_category()));
    std::fclose(file);
    return true;
}

bool CanOpenAllIn(const fs::path& directory)
{
    if (!IsHere(directory)) return true;
    std::vector<fs::path> files;
    try {
        for (const fs::directory_entry& entry : fs::directory_iterator(directory)) {
            if (!entry.is_directory()) files.push_back(entry.path());
        }
    } catch (const fs::filesystem_error& e) {
        return Refuse(directory, e.code());
    }
    std::ranges::sort(files);
    // The last block file and its undo file go on to grow.
    const auto last = [&files](const std::string& prefix) {
        const auto isOne = [&](const fs::path& file) {
            return file.filename().string().starts_with(prefix);
        };
        const auto found = std::find_if(files.rbegin(), files.rend(), isOne);
        return found == files.rend() ? fs::path() : *found;
    };
    const fs::path written[] = {directory / "LOCK", last("blk"), last("rev")};
    return std::ranges::all_of(files, [&written](const fs::path& file) {
        return CanOpen(file, std::ranges::count(written, file) != 0);
    });
}

bool IsEmpty(const fs::path& directory)
{
    std::error_code error;
    return !fs::exists(directory, error) || fs::is_empty(directory, error);
}
}  // namespace

bool CheckFilesInReach(StartUp&)
{
    const fs::path data = GetDataDir();
    const fs::path blocks = data / "blocks";
    const fs::path coins = data / "chainstate";
    const bool wallet = !GetBoolOption("-disablewallet");
    if (wallet && !CanOpen(data / GetTextOption("-wallet"), true)) return false;
    for (const fs::path& directory : {blocks, blocks / "index", coins}) {
        if (!CanOpenAllIn(directory)) return false;
    }
    if (!CanOpen(GetHeightDir() / "detail.dat", true)) return false;
    if (!IsEmpty(blocks) || IsEmpty(coins) || GetBoolOption("-reindex")) return true;
    return InitError(tinyformat::format(
        _("The blocks are missing in %s. Make sure that the disk which holds them is connected."),
        blocks.string()));
}
