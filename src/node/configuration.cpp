#include "node/configuration.h"

#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "util/args.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/translation.h"

#include <filesystem>
#include <stdexcept>

static void CheckDataDir()
{
    if (!GetDataDir(false).empty()) return;
    throw std::runtime_error(tinyformat::format(
        _("Specified data directory \"%s\" does not exist."), GetTextOption("-datadir")));
}

void ReadConfiguration()
{
    CheckDataDir();
    try {
        ReadConfigFile();
    } catch (const std::filesystem::filesystem_error& e) {
        throw std::runtime_error(
            tinyformat::format(_("Cannot open %s: %s"), e.path1().string(), e.code().message()));
    } catch (const std::exception& e) {
        throw std::runtime_error(tinyformat::format(
            _("Cannot parse configuration file: %s. Only use key=value syntax."), e.what()));
    }
    CheckDataDir();  // the file can name another one
    CheckArgs();
    SelectParams(ChainNameFromCommandLine());
}

void LogInitMessage(const std::string& message)
{
    LogPrintMessage("init message: %s\n", message);
}
