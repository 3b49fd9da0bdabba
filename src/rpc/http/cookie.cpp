#include "rpc/http/cookie.h"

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
    if (!WriteAtOnce(path, text)) {
        LogPrintMessage("Unable to open cookie authentication file %s for writing\n",
                        path.string());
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
