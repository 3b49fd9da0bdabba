// Writes to the disk while the node goes on.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

// Does one work after the other on a thread of its own. When the system gives none, the caller does
// the work itself.
//
// A work fails when it throws, which ends the node with a message, or when it gives false, having
// told the user itself. What comes after it would not fit what is stored, so it is dropped.
class BackgroundWriter
{
public:
    // The thread's name behind "kova-".
    explicit BackgroundWriter(const char* name) : name(name) {}
    ~BackgroundWriter();  // waits until all is written
    BackgroundWriter(const BackgroundWriter&) = delete;
    BackgroundWriter& operator=(const BackgroundWriter&) = delete;

    // A few works may wait; then the caller does. False when one has failed. For one caller at a
    // time.
    bool Give(std::function<bool()> work);
    // For all threads. Waits for what was given so far, not for what comes meanwhile: during a
    // synchronisation one work follows the other without a pause. The work itself waits for
    // nothing. False when one has failed.
    bool Await() const;
    // Waits until all is written, ends the thread and forgets a failure, for files that are opened
    // anew. The next work begins another thread.
    void Renew();

private:
    void Run();
    // Without the lock, which it takes again at the end.
    void Do(std::function<bool()> work, std::unique_lock<std::mutex>& lock);

    // Each may hold the records of a full block.
    static constexpr uint64_t MOST_WAITING = 3;

    const char* const name;
    std::atomic<uint64_t> given = 0;
    std::atomic<uint64_t> ended = 0;
    std::atomic<bool> failed = false;
    std::atomic<std::thread::id> worker;  // the thread that does a work, if any
    mutable std::mutex mutex;  // guards the following
    mutable std::condition_variable changed;
    std::deque<std::function<bool()>> works;  // given and not begun
    bool closing = false;
    std::thread thread;  // from the first work on
};
