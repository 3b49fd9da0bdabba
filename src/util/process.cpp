#include "util/process.h"

#include "util/log.h"
#include "util/random.h"
#include "util/time.h"

#include <fcntl.h>
#include <malloc.h>
#include <openssl/crypto.h>
#include <unistd.h>

#include <boost/algorithm/string/replace.hpp>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <map>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>

namespace
{
constexpr int STANDARD_STREAMS[] = {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO};
}  // namespace

void SetupEnvironment()
{
    // Else the next files take the numbers of closed streams, and get what is written there.
    for (const int stream : STANDARD_STREAMS) {
        if (fcntl(stream, F_GETFD) == -1) open("/dev/null", O_RDWR);
    }
    // Else the heap raises this limit by and by, and keeps large blocks when they are freed.
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
    mallopt(M_TRIM_THRESHOLD, 2 << 20);
    OPENSSL_init_crypto(OPENSSL_INIT_NO_LOAD_CONFIG, nullptr);
    RandAddSeed();
}

void LeaveStandardStreams()
{
    const int nowhere = open("/dev/null", O_RDWR | O_CLOEXEC);
    for (const int stream : STANDARD_STREAMS) dup2(nowhere, stream);
    close(nowhere);
}

bool SetupNetworking()
{
    return true;  // nothing to prepare on POSIX systems
}

bool runCommand(const std::string& command)
{
    errno = 0;
    const int status = std::system(command.c_str());
    // A shell that ran leaves these alone.
    if (errno == EAGAIN || errno == ENOMEM) return false;
    if (status != 0) {
        LogPrintMessage("runCommand error: system(%s) returned %d\n", command, status);
    }
    return true;
}

namespace
{
constexpr size_t MAX_WAITING = 100000;
constexpr size_t MAX_RUNNING = 8;
constexpr int64_t SECONDS_TO_RUN = 600;
constexpr int64_t MORE_SECONDS_TO_RUN = 10;  // for each command that still runs after its time
constexpr int64_t SECONDS_BETWEEN_WORDS = 60;
constexpr auto TIME_TO_FINISH = std::chrono::seconds(3);

struct Place {
    std::string command;
    int64_t begun = GetSteadyTime();
};

struct Lane {
    std::deque<std::string> waiting;
    std::map<int, Place> running;  // each has a thread
    size_t late = 0;               // gave up their places and still run
    int64_t refusalLogged = 0;
};

struct Commands {
    std::mutex mutex;
    std::condition_variable laneIdle;
    std::map<std::string, Lane> lanes;  // by option
    int places = 0;                     // that there ever were
};

// Never destroyed: a command may outlast the program's end.
Commands& commands()
{
    static Commands& instance = *new Commands;
    return instance;
}

// The system has no thread or process left.
void LogRefusal(Lane& lane)
{
    const int64_t now = GetSteadyTime();
    if (now - lane.refusalLogged < SECONDS_BETWEEN_WORDS) return;
    lane.refusalLogged = now;
    LogPrintMessage("The system starts no command now; %u wait\n", lane.waiting.size());
}

// Ends when nothing waits, or when the place was given to another thread.
void RunLane(Lane& lane, int place)
{
    std::unique_lock lock(commands().mutex);
    bool ran = true;
    while (ran && !lane.waiting.empty() && lane.running.contains(place)) {
        const std::string next = std::move(lane.waiting.front());
        lane.waiting.pop_front();
        lane.running[place] = {next};
        lock.unlock();
        ran = runCommand(next);
        lock.lock();
        if (!ran) {
            lane.waiting.push_front(next);
            LogRefusal(lane);
        }
    }
    if (lane.running.erase(place) == 0) --lane.late;
    commands().laneIdle.notify_all();
}

void FillPlaces(Lane& lane)
{
    const size_t free = MAX_RUNNING - lane.running.size();
    for (size_t i = std::min(free, lane.waiting.size()); i > 0; --i) {
        const int place = ++commands().places;
        try {
            std::thread(RunLane, std::ref(lane), place).detach();
        } catch (const std::system_error&) {
            return LogRefusal(lane);
        }
        lane.running[place];
    }
}

// The shell reads them from a file without a name, and runs them one after the other.
void HandToShell(const std::deque<std::string>& waiting)
{
    std::string script;
    for (const std::string& command : waiting) {
        script += "sh -c '";
        for (const char c : command) script += c == '\'' ? "'\\''" : std::string(1, c);
        script += "' </dev/null\n";
    }
    FILE* const file = std::tmpfile();
    bool handed = file && std::fputs(script.c_str(), file) >= 0 && std::fflush(file) == 0;
    if (handed) {
        std::rewind(file);
        handed = runCommand(tinyformat::format("sh /dev/fd/%d &", fileno(file)));
    }
    if (!handed) LogPrintError("FinishCommands: these commands did not run:\n%s", script);
    if (file) std::fclose(file);
}
}  // namespace

void RunNotifyCommand(OptionOf<const char*> option, const std::string& text)
{
    const std::string command = boost::replace_all_copy(GetTextOption(option), "%s", text);
    if (command.empty()) return;
    const std::lock_guard lock(commands().mutex);
    Lane& lane = commands().lanes[std::string((*option).name)];
    if (lane.waiting.size() >= MAX_WAITING) {
        LogPrintMessage("RunNotifyCommand: too many commands are waiting, dropped: %s\n", command);
        return;
    }
    lane.waiting.push_back(command);
    FillPlaces(lane);
}

void TendCommands()
{
    const std::lock_guard lock(commands().mutex);
    for (auto& [option, lane] : commands().lanes) {
        // Where all hang they fill the memory ever more slowly; where few do, others go on in time.
        const int64_t patience = SECONDS_TO_RUN + lane.late * MORE_SECONDS_TO_RUN;
        lane.late += std::erase_if(lane.running, [=](const auto& item) {
            const Place& place = item.second;
            const bool late = GetSteadyTime() - place.begun >= patience;
            if (late) {
                LogPrintMessage("This command still runs after ten minutes; others go on: %s\n",
                                place.command);
            }
            return late;
        });
        FillPlaces(lane);
    }
}

void FinishCommands()
{
    TendCommands();
    std::unique_lock lock(commands().mutex);
    commands().laneIdle.wait_for(lock, TIME_TO_FINISH, [] {
        return std::ranges::all_of(commands().lanes,
                                   [](const auto& lane) { return lane.second.running.empty(); });
    });
    for (auto& [option, lane] : commands().lanes) {
        if (!lane.waiting.empty()) HandToShell(std::exchange(lane.waiting, {}));
    }
}
