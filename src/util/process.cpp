#include "util/process.h"

#include "util/log.h"
#include "util/random.h"

#include <malloc.h>
#include <openssl/crypto.h>

#include <boost/algorithm/string/replace.hpp>

#include <algorithm>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

void SetupEnvironment()
{
    // Else the heap raises this limit by and by, and keeps large blocks when they are freed.
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
    mallopt(M_TRIM_THRESHOLD, 2 << 20);
    OPENSSL_init_crypto(OPENSSL_INIT_NO_LOAD_CONFIG, nullptr);
    RandAddSeed();
}

bool SetupNetworking()
{
    return true;  // nothing to prepare on POSIX systems
}

void runCommand(const std::string& command)
{
    const int status = std::system(command.c_str());
    if (status != 0) {
        LogPrintMessage("runCommand error: system(%s) returned %d\n", command, status);
    }
}

namespace
{
constexpr size_t MAX_WAITING = 100000;
constexpr int MAX_RUNNING = 8;
constexpr auto TIME_TO_FINISH = std::chrono::seconds(3);

struct Lane {
    std::deque<std::string> waiting;
    int running = 0;
};

struct Commands {
    std::mutex mutex;
    std::condition_variable laneIdle;
    std::map<std::string, Lane> lanes;  // by option
};

// Never destroyed: a command may outlast the program's end.
Commands& commands()
{
    static Commands& instance = *new Commands;
    return instance;
}

void RunLane(Lane& lane)
{
    std::unique_lock lock(commands().mutex);
    while (!lane.waiting.empty()) {
        const std::string next = std::move(lane.waiting.front());
        lane.waiting.pop_front();
        lock.unlock();
        runCommand(next);
        lock.lock();
    }
    --lane.running;
    commands().laneIdle.notify_all();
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
    if (file && std::fputs(script.c_str(), file) >= 0 && std::fflush(file) == 0) {
        std::rewind(file);
        runCommand(tinyformat::format("sh /dev/fd/%d &", fileno(file)));
    } else {
        LogPrintError("FinishCommands: these commands did not run:\n%s", script);
    }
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
    if (lane.running == MAX_RUNNING) return;
    std::thread(RunLane, std::ref(lane)).detach();
    ++lane.running;
}

void FinishCommands()
{
    std::unique_lock lock(commands().mutex);
    commands().laneIdle.wait_for(lock, TIME_TO_FINISH, [] {
        return std::ranges::all_of(commands().lanes,
                                   [](const auto& lane) { return lane.second.running == 0; });
    });
    for (auto& [option, lane] : commands().lanes) {
        if (!lane.waiting.empty()) HandToShell(std::exchange(lane.waiting, {}));
    }
}
