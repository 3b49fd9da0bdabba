#include "rpc/http/eventloop.h"

#include <event2/event.h>

#include <future>
#include <limits>
#include <memory>
#include <new>
#include <thread>
#include <utility>

#include "util/log.h"
#include "util/threads.h"

namespace
{
constexpr auto MAX_LOOP_EXIT_TIME = std::chrono::milliseconds(2000);
constexpr timeval NEVER{std::numeric_limits<int32_t>::max(), 0};

event_base* eventBase = nullptr;
std::thread loopThread;
std::future<void> loopEnded;
// As long as it waits the loop goes on.
std::unique_ptr<HTTPEvent> loopEnd;
std::function<bool()> mayEnd;  // set before loopEnd is triggered

void EndLoop()
{
    if (mayEnd()) {
        event_base_loopbreak(eventBase);
    } else {
        const timeval soon{0, 10000};
        loopEnd->trigger(&soon);
    }
}

void RunLoop(std::promise<void> ended)
{
    RenameThread("kova-http");
    LogPrintCategory("http", "Entering http event loop\n");
    event_base_dispatch(eventBase);
    LogPrintCategory("http", "Exited http event loop\n");
    ended.set_value();
}
}  // namespace

bool MakeEventLoop()
{
    eventBase = event_base_new();
    return eventBase;
}

void StartEventLoop()
{
    loopEnd = std::make_unique<HTTPEvent>(eventBase, false, EndLoop);
    loopEnd->trigger(&NEVER);
    std::promise<void> ended;
    loopEnded = ended.get_future();
    loopThread = std::thread(RunLoop, std::move(ended));
}

bool IsEventLoopRunning()
{
    return loopThread.joinable();
}

void StopEventLoop(const std::function<bool()>& isDone)
{
    if (!loopThread.joinable()) return;
    LogPrintCategory("http", "Waiting for HTTP event thread to exit\n");
    mayEnd = isDone;
    loopEnd->trigger(nullptr);
    if (loopEnded.wait_for(MAX_LOOP_EXIT_TIME) == std::future_status::timeout) {
        LogPrintMessage("HTTP event loop did not exit within allotted time, sending loopbreak\n");
        event_base_loopbreak(eventBase);
    }
    loopThread.join();
}

void FreeEventLoop()
{
    loopEnd.reset();
    if (eventBase) event_base_free(std::exchange(eventBase, nullptr));
}

event_base* EventBase()
{
    return eventBase;
}

struct HTTPEvent::Callback {
    std::function<void()> handler;
    HTTPEvent* deleteAfterwards;

    static void Run(evutil_socket_t, short, void* self)
    {
        auto* callback = static_cast<Callback*>(self);
        // The owner may destroy the event while the handler runs, but not this.
        HTTPEvent* const event = callback->deleteAfterwards;
        callback->handler();
        delete event;
    }
    static void Free(event*, void* self) { delete static_cast<Callback*>(self); }
};

HTTPEvent::HTTPEvent(event_base* base, bool deleteWhenTriggered,
                     const std::function<void()>& handler)
    : callback(new Callback{handler, deleteWhenTriggered ? this : nullptr}),
      ev(event_new(base, -1, 0, Callback::Run, callback))
{
    if (!ev) {
        delete callback;
        throw std::bad_alloc();
    }
}

HTTPEvent::~HTTPEvent()
{
    event_free_finalize(0, ev, Callback::Free);
}

void HTTPEvent::trigger(const timeval* delay)
{
    if (delay) {
        event_add(ev, delay);
    } else {
        event_active(ev, 0, 0);
    }
}

void RunOnEventLoop(const std::function<void()>& function, std::chrono::milliseconds delay)
{
    auto* const event = new HTTPEvent(eventBase, true, function);
    const timeval wait{delay.count() / 1000, delay.count() % 1000 * 1000};
    event->trigger(delay.count() > 0 ? &wait : nullptr);
}
