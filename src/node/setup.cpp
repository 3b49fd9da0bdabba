// The process, the libraries, the data directory and the threads that every later step relies on.
#include "keys/ecc_context.h"
#include "masternode/config.h"
#include "node/steps.h"
#include "util/args.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/process.h"
#include "util/random.h"
#include "util/sanity.h"
#include "util/scheduler.h"
#include "util/secretarguments.h"
#include "util/shutdown.h"
#include "util/threads.h"
#include "util/time.h"
#include "util/translation.h"
#include "validation/connect.h"
#include "validation/disk/blockfiles.h"
#include "validation/inputs.h"

#include <db_cxx.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <boost/interprocess/sync/file_lock.hpp>
#include <boost/thread/thread.hpp>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>
#include <new>
#include <string_view>

namespace fs = std::filesystem;

namespace
{
std::unique_ptr<ECCVerifyHandle> verifyHandle;
fs::path ownPidFile;  // empty unless this process wrote one
fs::path logPath;

void HandleSIGTERM(int)
{
    fEndedBySignal = true;
    fRequestShutdown = true;
}

void HandleSIGHUP(int)
{
    fReopenDebugLog = true;
}

// As if the power had failed, which loses nothing. A thread that caught the exception instead would
// go on with half a block in the coins, or with a database that can never be opened again. The log
// itself takes memory.
void EndWithoutMemory()
{
    constexpr std::string_view reason = "Error: Out of memory. The program ends at once.\n";
    for (const int file : {STDERR_FILENO, open(logPath.c_str(), O_WRONLY | O_APPEND)}) {
        [[maybe_unused]] const ssize_t ignored = write(file, reason.data(), reason.size());
    }
    std::_Exit(EXIT_FAILURE);
}

void HandleSignal(int signal, void (*handler)(int))
{
    struct sigaction action = {};
    action.sa_handler = handler;
    sigemptyset(&action.sa_mask);
    sigaction(signal, &action, nullptr);
}

bool InitSanityCheck()
{
    if (!ECC_InitSanityCheck()) {
        return InitError("Elliptic curve cryptography sanity check failure. Aborting.");
    }
    return glibc_sanity_test() && glibcxx_sanity_test();
}

// The lock is held until the process ends.
bool LockDataDirectory(const fs::path& directory)
{
    const auto refuse = [&](const std::string& reason) {
        return InitError(tinyformat::format(_("Cannot write to data directory %s: %s."),
                                            directory.string(), reason));
    };
    const fs::path file = directory / ".lock";
    if (!std::ofstream(file, std::ios::app)) return refuse(std::strerror(errno));
    try {
        static boost::interprocess::file_lock lock(file.c_str());
        return AwaitLock([] { return lock.try_lock(); }) ||
               InitError(tinyformat::format(_("Cannot obtain a lock on data directory %s. Kova "
                                              "Core is probably already running."),
                                            directory.string()));
    } catch (const boost::interprocess::interprocess_exception& e) {
        return refuse(e.what());
    }
}

// Whether every user of the computer can read the file, for which its folders must let him through.
bool IsOpenToAll(const fs::path& file)
{
    const auto gives = [](const fs::path& path, fs::perms right) {
        std::error_code ignored;
        return (fs::status(path, ignored).permissions() & right) != fs::perms::none;
    };
    for (fs::path path = file; path.has_relative_path();) {
        path = path.parent_path();
        if (!gives(path, fs::perms::others_exec)) return false;
    }
    return gives(file, fs::perms::others_read);
}

void WarnOfOpenSecrets()
{
    std::string secrets;
    if (IsOpenToAll(GetConfigFile())) {
        for (const std::string& name : SecretsInConfigFile()) secrets += " " + name;
    }
    const auto warn = [](const fs::path& file, const std::string& names) {
        InitWarning(tinyformat::format(
            _("Every user of this computer can read %s, which holds secrets:%s. Close the file to "
              "them (chmod 600)."),
            file.string(), names));
    };
    if (!secrets.empty()) warn(GetConfigFile(), secrets);
    if (masternodeConfig.entryCount() > 0 && IsOpenToAll(GetMasternodeConfigFile())) {
        warn(GetMasternodeConfigFile(), " masternodeprivkey");
    }
}

void LogStart(const StartUp& start, const fs::path& directory)
{
    LogPrintMessage("Using BerkeleyDB version %s\n", DbEnv::version(nullptr, nullptr, nullptr));
    if (!fLogTimestamps) {
        LogPrintMessage("Startup time: %s\n", DateTimeStrFormat("%Y-%m-%d %H:%M:%S", GetTime()));
    }
    LogPrintMessage("Default data directory %s\n", GetDefaultDataDir().string());
    LogPrintMessage("Using data directory %s\n", directory.string());
    LogPrintMessage("Using config file %s\n", GetConfigFile().string());
    LogPrintMessage("Using at most %i connections (%i file descriptors available)\n",
                    start.maxConnections, start.openFiles);
    LogPrintMessage("Using %u threads for script verification\n", nScriptCheckThreads);
}
}  // namespace

bool PrepareProcess(StartUp&)
{
    if (!SetupNetworking()) return InitError("Initializing networking failed");
    if (!GetBoolOption("-sysperms")) {
        umask(077);
    } else if (!GetBoolOption("-disablewallet")) {
        return InitError(
            "-sysperms is not allowed in combination with enabled wallet functionality");
    }
    HandleSignal(SIGTERM, HandleSIGTERM);
    HandleSignal(SIGINT, HandleSIGTERM);
    HandleSignal(SIGHUP, HandleSIGHUP);
    HandleSignal(SIGPIPE, SIG_IGN);
    return true;
}

bool StartLibraries(StartUp&)
{
    seed_insecure_rand();
    ECC_Start();
    verifyHandle = std::make_unique<ECCVerifyHandle>();
    if (InitSanityCheck()) return true;
    return InitError(_("Initialization sanity check failed. Kova Core is shutting down."));
}

void StopLibraries()
{
    if (!verifyHandle) return;
    verifyHandle.reset();
    ECC_Stop();
}

bool OpenDataDirectory(StartUp& start)
{
    const fs::path directory = GetDataDir();
    if (!LockDataDirectory(directory)) return false;

    ownPidFile = GetPidFile();
    CreatePidFile(ownPidFile, getpid());
    if (GetBoolArg("-shrinkdebugfile", !fDebug)) ShrinkDebugFile();
    if (fPrintToDebugLog) OpenDebugLog();
    logPath = directory / "debug.log";
    std::set_new_handler(EndWithoutMemory);
    LogStart(start, directory);
    WarnOfOpenSecrets();
    // Here already, not only before the node is up: the databases, the wallet's above all, cannot
    // recover from an unclean end on a full disk.
    return CheckDiskSpace() && CheckDiskSpace(0, "blocks");
}

void RemovePidFile()
{
    if (ownPidFile.empty()) return;
    std::error_code error;
    // Root can remove /dev/null, too.
    if (fs::is_regular_file(ownPidFile, error)) fs::remove(ownPidFile, error);
    if (error) {
        LogPrintMessage("%s: Unable to remove pidfile: %s\n", "PrepareShutdown", error.message());
    }
    ownPidFile.clear();
}

bool StartWorkers(StartUp& start)
{
    for (int i = 1; i < nScriptCheckThreads; ++i) start.threads.create_thread(ThreadScriptCheck);
    start.threads.create_thread([&scheduler = start.scheduler] {
        TraceThread("scheduler", [&scheduler] { scheduler.serviceQueue(); });
    });
    start.scheduler.scheduleEvery(TendCommands, 1);
    return true;
}
