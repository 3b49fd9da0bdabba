#include "support/tempdir.h"

#include <stdlib.h>

#include <string>
#include <system_error>

#include "util/args.h"
#include "util/paths.h"

namespace
{
std::filesystem::path MakeDirectory()
{
    std::string name =
        std::filesystem::absolute(std::filesystem::temp_directory_path()) / "kova-test-XXXXXX";
    if (!mkdtemp(name.data())) {
        throw std::system_error(errno, std::generic_category(), "cannot create " + name);
    }
    return name;
}
}  // namespace

TemporaryDirectory::TemporaryDirectory() : path(MakeDirectory()) {}

TemporaryDirectory::~TemporaryDirectory()
{
    std::error_code ignored;
    std::filesystem::remove_all(path, ignored);
}

TemporaryDataDir::TemporaryDataDir()
{
    SetArg("-datadir", path.string());
    ClearDatadirCache();
}

TemporaryDataDir::~TemporaryDataDir()
{
    EraseArg("-datadir");
    ClearDatadirCache();
}
