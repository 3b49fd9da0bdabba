#include "storage/backgroundwriter.h"

#include <exception>
#include <string>
#include <utility>

#include "util/fatalerror.h"
#include "util/threads.h"

BackgroundWriter::~BackgroundWriter()
{
    Renew();
}

bool BackgroundWriter::Give(std::function<bool()> work)
{
    std::unique_lock lock(mutex);
    changed.wait(lock, [this] { return given - ended < MOST_WAITING; });
    if (failed) return false;
    if (!thread.joinable()) {
        try {
            thread = std::thread([this] { Run(); });
        } catch (const std::exception&) {  // there are too many threads, or no memory for one
            ++given;
            Do(std::move(work), lock);
            return true;
        }
    }
    works.push_back(std::move(work));
    ++given;
    changed.notify_all();
    return true;
}

bool BackgroundWriter::Await() const
{
    const uint64_t number = given;
    if (ended < number && worker != std::this_thread::get_id()) {
        std::unique_lock lock(mutex);
        changed.wait(lock, [&] { return ended >= number; });
    }
    return !failed;
}

void BackgroundWriter::Renew()
{
    {
        const std::lock_guard lock(mutex);
        closing = true;
    }
    changed.notify_all();
    if (thread.joinable()) thread.join();
    closing = false;
    failed = false;
}

void BackgroundWriter::Run()
{
    RenameThread((std::string("kova-") + name).c_str());
    std::unique_lock lock(mutex);
    while (true) {
        changed.wait(lock, [this] { return closing || !works.empty(); });
        if (works.empty()) return;
        std::function<bool()> work = std::move(works.front());
        works.pop_front();
        Do(std::move(work), lock);
    }
}

void BackgroundWriter::Do(std::function<bool()> work, std::unique_lock<std::mutex>& lock)
{
    lock.unlock();
    worker = std::this_thread::get_id();
    try {
        if (!failed) failed = !work();
    } catch (const std::exception& e) {
        failed = !AbortWithFatalError(std::string("System error while flushing: ") + e.what());
    }
    work = nullptr;  // what it holds may need the files
    worker = std::thread::id();
    lock.lock();
    ++ended;
    changed.notify_all();
}
