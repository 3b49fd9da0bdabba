// The thread on which the ZeroMQ library works, with open files of its own: the library accepts all
// connections, and whoever reaches its port could take every file of the node.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

class CZMQThread
{
public:
    CZMQThread();
    ~CZMQThread();
    CZMQThread(const CZMQThread&) = delete;

    // Has the function run there, after those before it. It only calls the library: the node's
    // files do not exist there, and what it logged might go to a subscriber.
    void Post(std::function<void()> function);
    // The same, and waits for its end; `errno` is then as the function left it.
    void Run(const std::function<void()>& function);

private:
    void Work();
    // Whether there were too many.
    bool DropNewestSubscribers();

    std::mutex mutex;
    std::condition_variable changed;
    std::deque<std::function<void()>> waiting;  // under the mutex, like the next one
    bool ended = false;
    bool separate = false;  // the files are its own; of the thread alone
    std::thread thread;
};
