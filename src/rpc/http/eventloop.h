// The event loop of the HTTP server, on a thread of its own: there connections are accepted,
// requests read and replies sent.
#pragma once

#include <chrono>
#include <functional>

struct event;
struct event_base;
struct timeval;

// The order of calls is MakeEventLoop, StartEventLoop, StopEventLoop, FreeEventLoop; the last two
// are safe in every state. False when the system gives no loop.
bool MakeEventLoop();
// Goes on without any connection, so that workers can still answer. Throws std::system_error when
// there are too many threads.
void StartEventLoop();
bool IsEventLoopRunning();
// Ends the thread as soon as the function, which runs on the loop, gives true, and after two
// seconds in any case.
void StopEventLoop(const std::function<bool()>& isDone);
void FreeEventLoop();

// Null without a loop.
event_base* EventBase();

// A function run once on an event loop. Destroying the event cancels it without waiting for a
// function that is just running. Destroyed before the event loop.
class HTTPEvent
{
public:
    HTTPEvent(event_base* base, bool deleteWhenTriggered, const std::function<void()>& handler);
    ~HTTPEvent();
    HTTPEvent(const HTTPEvent&) = delete;
    HTTPEvent& operator=(const HTTPEvent&) = delete;

    void trigger(const timeval* delay);  // null: at once

private:
    struct Callback;
    Callback* callback;  // lives on until the event loop has let go of it
    event* ev;
};

// From any thread.
void RunOnEventLoop(const std::function<void()>& function,
                    std::chrono::milliseconds delay = std::chrono::milliseconds(0));
