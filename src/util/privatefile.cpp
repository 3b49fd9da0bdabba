#include "util/privatefile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>

#include "util/paths.h"

bool WritePrivateFile(const std::filesystem::path& path, std::string_view content)
{
    const std::filesystem::path temporary = path.string() + ".new";
    const int descriptor = open(temporary.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (descriptor < 0) return false;
    fchmod(descriptor, 0600);
    FILE* const file = fdopen(descriptor, "wb");
    if (!file) {
        close(descriptor);
        return false;
    }
    const bool written =
        std::fwrite(content.data(), 1, content.size(), file) == content.size() && FileCommit(file);
    if (std::fclose(file) == 0 && written && RenameOver(temporary, path)) return true;
    unlink(temporary.c_str());
    return false;
}
