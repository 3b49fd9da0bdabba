#include "rpc/http/cookie.h"

#include <cstdio>

#include "util/args.h"
#include "util/log.h"
#include "util/paths.h"
#include "util/random.h"
#include "util/strencodings.h"

std::filesystem::path GetAuthCookieFile()
{
    const std::filesystem::path path = GetArg("-rpccookiefile", ".cookie");
    return path.is_absolute() ? path : GetDataDir() / path;
}

bool GenerateAuthCookie(std::string* cookie)
{
    unsigned char secret[32];
    GetRandBytes(secret, sizeof(secret));
    const std::string text = "__cookie__:" + HexStr(secret, secret + sizeof(secret));

    const std::filesystem::path path = GetAuthCookieFile();
    // An old file may be open to others, a new one has the rights of all new files.
    std::error_code ignored;
    if (std::filesystem::is_regular_file(std::filesystem::symlink_status(path, ignored))) {
        std::filesystem::remove(path, ignored);
    }
    FILE* const file = std::fopen(path.c_str(), "wb");
    if (!file) {
        LogPrintMessage("Unable to open cookie authentication file %s for writing\n",
                        path.string());
        return false;
    }
    const bool written = std::fwrite(text.data(), 1, text.size(), file) == text.size();
    if (std::fclose(file) != 0 || !written) {
        LogPrintMessage("Unable to write cookie authentication file %s\n", path.string());
        return false;
    }
    LogPrintMessage("Generated RPC authentication cookie %s\n", path.string());
    if (cookie) *cookie = text;
    return true;
}
