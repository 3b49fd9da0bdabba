#include "util/process.h"

#include "util/log.h"
#include "util/random.h"

#include <openssl/crypto.h>

#include <cstdlib>
#include <deque>
#include <mutex>
#include <thread>

bool fMasterNode = false;
bool fLiteMode = false;
bool fServer = false;
std::atomic<int> nWalletBackups = 10;

void SetupEnvironment()
{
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

void QueueCommand(const std::string& command)
{
    static constexpr size_t MAX_WAITING = 100000;
    struct Queue {
        std::mutex mutex;
        std::deque<std::string> waiting;
        bool running = false;
    };
    static Queue& queue = *new Queue;  // never destroyed: a command may outlast the program's end

    const std::lock_guard lock(queue.mutex);
    if (queue.waiting.size() >= MAX_WAITING) {
        LogPrintMessage("QueueCommand: too many commands are waiting, dropped: %s\n", command);
        return;
    }
    queue.waiting.push_back(command);
    if (queue.running) return;
    queue.running = true;
    std::thread([] {
        while (true) {
            std::string next;
            {
                const std::lock_guard guard(queue.mutex);
                queue.running = !queue.waiting.empty();
                if (!queue.running) return;
                next = std::move(queue.waiting.front());
                queue.waiting.pop_front();
            }
            runCommand(next);
        }
    }).detach();
}
