#pragma once

#include "util/waitable.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <cassert>
#include <deque>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

// Work for which a check never waits long. Workers do it while there is no check.
class SpareWork
{
public:
    virtual ~SpareWork() = default;
    // Does a small part of it. False when there is nothing left to begin with.
    virtual bool DoPart() noexcept = 0;
};

// Spreads checks over worker threads that wait for them, and over the thread that needs the result.
//
// T is called without arguments and says whether its check passed; it can be swapped and made
// empty. Only one master at a time uses the queue, through a CCheckQueueControl.
template <typename T>
class CCheckQueue
{
public:
    // No thread takes more checks than that at a time.
    explicit CCheckQueue(unsigned int batchSize) : nBatchSize(batchSize) {}

    // Takes part in the work. A worker stays until its thread is interrupted while it waits. The
    // master returns when every check is done: true when all passed, and the next round begins.
    bool Loop(bool master);

    // Moves the checks into the queue.
    void Add(std::vector<T>& checks);

    // For up to so many workers at a time. The first added is the first done; what its owner has
    // let go is not done any more. Idle workers see it when they are called.
    void AddSpare(const std::shared_ptr<SpareWork>& work, int workers);
    void CallWorkers(int workers);

    // No thread checks anything and no check is left. There may be spare work.
    bool IsIdle() const
    {
        boost::lock_guard<CWaitableCriticalSection> lock(mutex);
        return nTotal == nIdle && nTodo == 0 && fAllOk;
    }

private:
    // Counts the calling thread in as long as it lives. Changes under the lock.
    struct Presence {
        int& count;
        explicit Presence(int& count) : count(count) { ++count; }
        ~Presence() { --count; }
    };

    void TakeBatch(std::vector<T>& batch);
    // False when there is none.
    bool DoSpareWork(boost::unique_lock<CWaitableCriticalSection>& lock);

    // With so much left, a worker that begins with it calls another.
    static constexpr size_t MUCH_SPARE = 4;
    const unsigned int nBatchSize;

    mutable CWaitableCriticalSection mutex;  // guards everything below
    boost::condition_variable workerCondition;
    boost::condition_variable masterCondition;
    std::vector<T> queue;                        // taken from the back
    std::deque<std::weak_ptr<SpareWork>> spare;  // an entry for each worker that may take part
    int nIdle = 0;
    int nTotal = 0;
    bool fAllOk = true;
    unsigned int nTodo = 0;  // with those that a thread has taken and not yet finished
};

template <typename T>
bool CCheckQueue<T>::Loop(bool master)
{
    // The checks point into the master's block: it does not leave before they are done.
    std::optional<boost::this_thread::disable_interruption> uninterrupted;
    if (master) uninterrupted.emplace();

    std::vector<T> batch;
    batch.reserve(nBatchSize);
    boost::unique_lock<CWaitableCriticalSection> lock(mutex);
    const Presence taking(nTotal);
    while (true) {
        while (queue.empty()) {
            if (master && nTodo == 0) return std::exchange(fAllOk, true);
            const Presence waiting(nIdle);
            if (!master && DoSpareWork(lock)) continue;
            (master ? masterCondition : workerCondition).wait(lock);
        }
        TakeBatch(batch);
        bool ok = fAllOk;
        lock.unlock();
        // After a failure the rest is only counted off.
        for (T& check : batch) ok = ok && check();
        const unsigned int done = batch.size();
        batch.clear();
        lock.lock();
        fAllOk = fAllOk && ok;
        nTodo -= done;
        if (nTodo == 0 && !master) masterCondition.notify_one();
    }
}

// Ever smaller batches towards the end, so that all threads finish at about the same time.
template <typename T>
void CCheckQueue<T>::TakeBatch(std::vector<T>& batch)
{
    const unsigned int share = queue.size() / (nTotal + nIdle + 1);
    const unsigned int count = std::max(1U, std::min(nBatchSize, share));
    for (unsigned int i = 0; i < count; ++i) {
        batch.emplace_back().swap(queue.back());
        queue.pop_back();
    }
}

template <typename T>
void CCheckQueue<T>::Add(std::vector<T>& checks)
{
    boost::lock_guard<CWaitableCriticalSection> lock(mutex);
    for (T& check : checks) queue.emplace_back().swap(check);
    nTodo += checks.size();
    if (checks.size() == 1) {
        workerCondition.notify_one();
    } else if (!checks.empty()) {
        workerCondition.notify_all();
    }
}

template <typename T>
void CCheckQueue<T>::AddSpare(const std::shared_ptr<SpareWork>& work, int workers)
{
    boost::lock_guard<CWaitableCriticalSection> lock(mutex);
    spare.insert(spare.end(), workers, work);
}

template <typename T>
void CCheckQueue<T>::CallWorkers(int workers)
{
    if (workers == 1) {
        workerCondition.notify_one();
    } else {
        workerCondition.notify_all();
    }
}

template <typename T>
bool CCheckQueue<T>::DoSpareWork(boost::unique_lock<CWaitableCriticalSection>& lock)
{
    if (spare.empty()) return false;
    boost::this_thread::interruption_point();
    const std::weak_ptr<SpareWork> entry = std::move(spare.front());
    spare.pop_front();
    if (spare.size() >= MUCH_SPARE) CallWorkers(1);
    lock.unlock();
    const auto doPart = [&] {
        const std::shared_ptr<SpareWork> work = entry.lock();
        return work && work->DoPart();
    };
    const bool more = doPart();
    lock.lock();
    if (more) spare.push_front(entry);
    return true;
}

// A master's use of the queue for one block; null when the checks run at once elsewhere. Whatever
// way the block's connection ends, no check is running afterwards.
template <typename T>
class CCheckQueueControl
{
public:
    explicit CCheckQueueControl(CCheckQueue<T>* queue) : queue(queue) {}
    ~CCheckQueueControl()
    {
        if (!fDone) Wait();
    }
    CCheckQueueControl(const CCheckQueueControl&) = delete;
    CCheckQueueControl& operator=(const CCheckQueueControl&) = delete;

    void Add(std::vector<T>& checks)
    {
        if (!queue || checks.empty()) return;
        // Not for a block without checks: workers would keep it waiting for their lock.
        if (std::exchange(fDone, false)) assert(queue->IsIdle());
        queue->Add(checks);
    }

    // Helps with the rest and tells whether every check passed.
    bool Wait()
    {
        if (fDone) return true;
        const bool passed = queue->Loop(true);
        fDone = true;
        return passed;
    }

private:
    CCheckQueue<T>* const queue;
    bool fDone = true;  // nothing was added since the last wait
};
