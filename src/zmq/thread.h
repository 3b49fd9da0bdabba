// The thread on which the ZeroMQ library works, with open files of its own: the library accepts all
// connections, and whoever reaches its port could take every file of the node.
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

class CZMQThread
{
public:
    CZMQThread();
    ~CZMQThread();
    CZMQThread(const CZMQThread&) = delete;

    // Runs the function there and waits for its end, one at a time; `errno` is then as the function
    // left it. The function only calls the library: the node's files do not exist there, and what
    // it logged might go to a subscriber.
    void Run(const std::function<void()>& function);

private:
    void Work();
    // Whether there were too many.
    bool DropNewestSubscribers();

    std::mutex mutex;
    std::condition_variable changed;
    const std::function<void()>* next = nullptr;  // under the mutex, like the next two
    int error = 0;
    bool ended = false;
    bool separate = false;  // the files are its own; of the thread alone
    std::thread thread;
};
