// The worker threads of the HTTP server and the bounded queues from which they take requests: one
// for clients that have shown credentials, and one for strangers, who come second and never have
// all workers.
#pragma once

#include <array>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "rpc/http/httprequest.h"
#include "rpc/http/routes.h"

enum HTTPCaller { CALLER_ADMITTED, CALLER_STRANGER };

// Destroying it before it is run answers the request with an error.
struct HTTPWork {
    std::unique_ptr<HTTPRequest> request;
    std::string path;
    HTTPRequestHandler handler;
};

class HTTPWorkers
{
public:
    // The depth counts the waiting requests of either queue, not those being handled.
    HTTPWorkers(size_t maxDepth, size_t count);

    // Throws std::system_error when there are too many threads.
    void Start();
    // False when the queue is full; the caller keeps the work then.
    bool Enqueue(HTTPWork& work, HTTPCaller caller);
    // Requests that still wait are not handled.
    void Interrupt();
    // Waits for the threads; then the requests that still wait are answered with an error.
    void Stop();

private:
    using Queues = std::array<std::deque<HTTPWork>, 2>;

    void Run();
    // False after Interrupt.
    bool TakeNext(HTTPWork& work, HTTPCaller& caller);
    bool HasWork() const;

    const size_t maxDepth;
    const size_t count;
    const size_t maxStrangers;
    std::vector<std::thread> threads;
    std::mutex mutex;  // guards the following
    std::condition_variable condition;
    Queues queues;
    size_t strangers = 0;  // being served
    bool running = true;
};
