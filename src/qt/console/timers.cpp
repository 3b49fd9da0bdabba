#include "qt/console/timers.h"

#include "util/threads.h"

#include <memory>

namespace
{
// Its function goes with it, unless that is just running.
struct Timer final : RPCTimerBase {
    explicit Timer(const std::function<void()>& func)
        : function(std::make_shared<std::function<void()>>(func))
    {
    }
    const std::shared_ptr<std::function<void()>> function;
};
}  // namespace

QtRPCTimerInterface::QtRPCTimerInterface()
    : thread([this] {
          RenameThread("kova-rpctimer");
          scheduler.serviceQueue();
      })
{
    RPCRegisterTimerInterface(this);
}

QtRPCTimerInterface::~QtRPCTimerInterface()
{
    RPCUnregisterTimerInterface(this);
    stop();
}

RPCTimerBase* QtRPCTimerInterface::NewTimer(const std::function<void()>& func, int64_t millis)
{
    auto timer = std::make_unique<Timer>(func);
    const auto run = [pending = std::weak_ptr(timer->function)] {
        if (const auto function = pending.lock()) (*function)();
    };
    scheduler.schedule(run, BootClock::in(std::chrono::milliseconds(millis)));
    return timer.release();
}

void QtRPCTimerInterface::stop()
{
    thread.interrupt();
    if (thread.joinable()) thread.join();
}
