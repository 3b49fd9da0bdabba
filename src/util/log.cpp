#include "util/log.h"

#include <fcntl.h>
#include <pthread.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cassert>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <memory>
#include <mutex>
#include <set>
#include <typeinfo>

#include "util/args.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/time.h"

std::atomic<bool> fPrintToConsole{false};
std::atomic<bool> fPrintToDebugLog{true};
std::atomic<bool> fLogTimestamps{true};
std::atomic<bool> fLogTimeMicros{false};
std::atomic<bool> fLogThreadNames{false};
std::atomic<bool> fLogIPs{false};
std::atomic<bool> fDebug{false};
std::atomic<bool> fReopenDebugLog{false};

namespace
{
// The previous message of any thread ended its line, so the next one begins with the prefixes.
std::atomic<bool> fLogAtLineStart{true};

std::filesystem::path logPath()
{
    return GetDataDir(true) / "debug.log";
}

std::string threadName()
{
    char name[16] = "";
    pthread_getname_np(pthread_self(), name, sizeof(name));
    return name;
}

// The file with what waits for it. Guarded by its mutex.
class LogFile
{
public:
    std::mutex mutex;

    void open(const std::filesystem::path& path, int64_t sizeLimit)
    {
        assert(m_state == State::Waiting);
        m_path = path;
        m_sizeLimit = sizeLimit;
        reopen();
        for (const std::string& message : m_waiting) write(message);
        m_waiting = {};
    }

    int write(const std::string& message)
    {
        if (m_state == State::Waiting) {
            m_waiting.push_back(message);
            return static_cast<int>(message.size());
        }
        if (m_state == State::Open && fReopenDebugLog.exchange(false)) reopen();
        if (m_state == State::Failed) return 0;
        if (m_size > 2 * m_sizeLimit) truncateContent();
        return append(message.data(), message.size());
    }

private:
    enum class State { Waiting, Open, Failed };

    void reopen()
    {
        if (m_file >= 0) close(m_file);
        // Appending keeps every line whole when the file is cut behind our back; reading serves
        // truncateContent.
        m_file = ::open(m_path.c_str(), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC, 0666);
        m_state = m_file < 0 ? State::Failed : State::Open;
        if (m_state == State::Failed) {
            std::cerr << "debug.log is occupied by other program\n";
            return;
        }
        m_size = sizeOnDisk();
    }

    int64_t sizeOnDisk() const
    {
        struct stat status;
        return fstat(m_file, &status) == 0 ? status.st_size : 0;
    }

    // Keeps the last part of a file that has grown past twice the limit.
    void truncateContent()
    {
        m_size = sizeOnDisk();
        if (m_size <= 2 * m_sizeLimit) return;
        std::string tail(static_cast<std::size_t>(m_sizeLimit), '\0');
        const ssize_t kept = pread(m_file, tail.data(), tail.size(), m_size - m_sizeLimit);
        if (kept <= 0 || ftruncate(m_file, 0) != 0) return;
        m_size = 0;
        append(tail.data(), static_cast<std::size_t>(kept));
    }

    int append(const char* text, std::size_t size)
    {
        std::size_t written = 0;
        while (written < size) {
            const ssize_t step = ::write(m_file, text + written, size - written);
            if (step < 0 && errno == EINTR) continue;
            if (step <= 0) break;
            written += static_cast<std::size_t>(step);
        }
        m_size += static_cast<int64_t>(written);
        return static_cast<int>(written);
    }

    State m_state = State::Waiting;
    std::vector<std::string> m_waiting;
    std::filesystem::path m_path;
    int m_file = -1;
    int64_t m_size = 0;  // counted, so that a message costs one system call
    int64_t m_sizeLimit = 0;
};

// Never destroyed: objects that live until the process ends still log.
LogFile& logFile()
{
    static LogFile& instance = *new LogFile;
    return instance;
}

struct Categories {
    uint64_t generation;
    std::vector<std::string> values;  // of -debug, as given
    std::set<std::string, std::less<>> names;
    bool all;
};

std::atomic<const Categories*> currentCategories{nullptr};

constexpr const char* CATEGORIES[] = {
    "addrman",  "alert",    "asset", "bench",       "coindb",     "db",  "estimatefee", "http",
    "jposinfo", "libevent", "lock",  "mempool",     "mempoolrej", "net", "proxy",       "prune",
    "rand",     "reindex",  "rpc",   "selectcoins", "tor",        "zmq", "kova"};

struct ServiceCategory {
    const char* name;
    bool inKova = true;  // "kova" switches it on
};
constexpr ServiceCategory SERVICE_CATEGORIES[] = {{"gobject"},    {"quicklock"},  {"keepass"},
                                                  {"masternode"}, {"mnpayments"}, {"mnsync", false},
                                                  {"mixwell"},    {"spork"}};

void Append(std::string& joined, const char* name, const char* separator)
{
    joined += (joined.empty() ? "" : separator) + std::string(name);
}

// A replaced set is kept, since other threads may be reading it: a few bytes for each change that a
// user makes by hand.
const Categories* replaceCategories(const std::vector<std::string>& values)
{
    static std::mutex& mutex = *new std::mutex;
    static auto& sets = *new std::vector<std::unique_ptr<const Categories>>;
    const std::lock_guard lock(mutex);

    auto next = std::make_unique<Categories>();
    next->generation = sets.size() + 1;
    next->values = values;
    next->names = {values.begin(), values.end()};
    next->all = next->names.count("") || next->names.count("1");
    if (next->names.count("kova")) {
        for (const auto& [name, inKova] : SERVICE_CATEGORIES) {
            if (inKova) next->names.insert(name);
        }
    }
    currentCategories = next.get();
    sets.push_back(std::move(next));
    return currentCategories;
}
}  // namespace

std::string JoinLogCategories(const char* separator)
{
    std::string joined;
    for (const char* name : CATEGORIES) Append(joined, name, separator);
    return joined;
}

std::string JoinServiceCategories(const char* separator)
{
    std::string joined;
    for (const ServiceCategory& category : SERVICE_CATEGORIES) {
        Append(joined, category.name, separator);
    }
    return joined;
}

int LogPrintStr(const std::string& message)
{
    const bool startsLine = fLogAtLineStart.exchange(!message.empty() && message.back() == '\n');
    std::string line;
    if (startsLine && fLogTimestamps) {
        const int64_t now = GetLogTimeMicros();
        line = DateTimeStrFormat("%Y-%m-%d %H:%M:%S", now / 1000000);
        if (fLogTimeMicros) line += tinyformat::format(".%06d", now % 1000000);
        line += ' ';
    }
    if (startsLine && fLogThreadNames) line += tinyformat::format("%16s | ", threadName());
    line += message;

    if (fPrintToConsole) {
        const std::size_t written = std::fwrite(line.data(), 1, line.size(), stdout);
        std::fflush(stdout);
        return static_cast<int>(written);
    }
    if (!fPrintToDebugLog) return 0;
    const std::lock_guard lock(logFile().mutex);
    return logFile().write(line);
}

bool LogAcceptCategory(const char* category)
{
    // The set that this thread last reported; 0 while debugging is off.
    static thread_local uint64_t reported = 0;

    if (!category) return true;
    if (!fDebug) {
        if (reported) {
            reported = 0;
            LogPrintStr(tinyformat::format("debug turned off: thread %s\n", threadName()));
        }
        return false;
    }
    const Categories* categories = currentCategories;
    if (!categories) categories = replaceCategories(GetArgs("-debug"));
    if (reported != categories->generation) {
        reported = categories->generation;
        LogPrintStr("debug turned on:\n");
        for (const std::string& value : categories->values)
            LogPrintStr(tinyformat::format("  thread %s category %s\n", threadName(), value));
    }
    return categories->all || categories->names.find(category) != categories->names.end();
}

void SetDebugCategories(const std::vector<std::string>& categories)
{
    SetArgs("-debug", categories);
    replaceCategories(categories);
    fDebug = !categories.empty() && categories.back() != "0";
}

void ShrinkDebugFile()
{
    constexpr std::uintmax_t LARGEST = 11000000;
    constexpr std::size_t KEPT = 10000000;
    const std::filesystem::path path = logPath();
    std::ifstream old(path, std::ios::binary);
    if (!old || std::filesystem::file_size(path) <= LARGEST) return;

    std::string tail(KEPT, '\0');
    old.seekg(-static_cast<std::streamoff>(KEPT), std::ios::end);
    old.read(tail.data(), static_cast<std::streamsize>(tail.size()));
    tail.resize(static_cast<std::size_t>(old.gcount()));
    old.close();
    std::ofstream(path, std::ios::binary) << tail;
}

void OpenDebugLog()
{
    const int64_t sizeLimit = GetNumberOption("-logsize");
    const std::filesystem::path path = logPath();
    const std::lock_guard lock(logFile().mutex);
    logFile().open(path, sizeLimit);
}

void PrintExceptionContinue(const std::exception* exception, const char* thread)
{
    const std::string report =
        exception
            ? tinyformat::format("EXCEPTION: %s       \n%s       \n%s in %s       \n",
                                 typeid(*exception).name(), exception->what(), "kova", thread)
            : tinyformat::format("UNKNOWN EXCEPTION       \n%s in %s       \n", "kova", thread);
    const std::string framed = tinyformat::format("\n\n************************\n%s\n", report);
    LogPrintStr(framed);
    std::cerr << framed;
}

bool LogPrintError(const std::string& message)
{
    LogPrintStr("ERROR: " + message + "\n");
    return false;
}
