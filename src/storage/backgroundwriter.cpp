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
            lock.unlock();
            Do(work);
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
    worker = std::this_thread::get_id();
    std::unique_lock lock(mutex);
    while (true) {
        changed.wait(lock, [this] { return closing || !works.empty(); });
        if (works.empty()) break;
        std::function<bool()> work = std::exchange(works.front(), nullptr);
        works.pop_front();
        lock.unlock();
        Do(work);
        work = nullptr;  // what it holds may need the files
        lock.lock();
        ++ended;
        changed.notify_all();
    }
    worker = std::thread::id();  // the system may give it to another thread
}

void BackgroundWriter::Do(const std::function<bool()>& work)
{
    if (failed) return;
    try {
        failed = !work();
    } catch (const std::exception& e) {
        failed = !AbortWithFatalError(std::string("System error while flushing: ") + e.what());
    }
}
