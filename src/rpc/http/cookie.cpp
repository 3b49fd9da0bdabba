#include "rpc/http/cookie.h"

#include <cstdio>
#include <fstream>
#include <iterator>
#include <utility>

#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/random.h"
#include "util/strencodings.h"

static std::string ownCookie;  // empty unless this process wrote one

std::filesystem::path GetAuthCookieFile()
{
    const std::filesystem::path path = GetTextOption("-rpccookiefile");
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
    ownCookie = text;
    if (cookie) *cookie = text;
    return true;
}

void RemoveAuthCookie()
{
    const std::string cookie = std::exchange(ownCookie, {});
    if (cookie.empty()) return;
    const std::filesystem::path path = GetAuthCookieFile();
    std::ifstream file(path);
    if (std::string(std::istreambuf_iterator<char>(file), {}) != cookie) return;
    std::error_code error;
    std::filesystem::remove(path, error);
    if (error) LogPrintMessage("Unable to remove %s: %s\n", path.string(), error.message());
}
