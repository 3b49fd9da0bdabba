#include "rpc/timer.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "rpc/protocol.h"
#include "util/log.h"

namespace
{
std::mutex timersMutex;
bool fTimersEnabled = true;
std::vector<RPCTimerInterface*> timerInterfaces;
std::map<std::string, std::unique_ptr<RPCTimerBase>> mapPendingTimers;
}  // namespace

void RPCRegisterTimerInterface(RPCTimerInterface* iface)
{
    std::lock_guard lock(timersMutex);
    timerInterfaces.push_back(iface);
}

void RPCUnregisterTimerInterface(RPCTimerInterface* iface)
{
    std::lock_guard lock(timersMutex);
    const auto at = std::find(timerInterfaces.begin(), timerInterfaces.end(), iface);
    if (at == timerInterfaces.end()) {
        LogPrintError("RPCUnregisterTimerInterface -- not registered");
        std::abort();
    }
    timerInterfaces.erase(at);
}

void RPCRunLater(const std::string& name, const std::function<void()>& func, int64_t seconds)
{
    constexpr int64_t most = std::numeric_limits<int64_t>::max() / 1000;
    seconds = std::clamp<int64_t>(seconds, 0, most);

    std::unique_ptr<RPCTimerBase> replaced;  // destroyed after the lock is released
    std::lock_guard lock(timersMutex);
    if (!fTimersEnabled) throw JSONRPCError(RPC_CLIENT_NOT_CONNECTED, "Shutting down");
    if (timerInterfaces.empty()) {
        throw JSONRPCError(RPC_INTERNAL_ERROR, "No timer handler registered for RPC");
    }
    RPCTimerInterface* iface = timerInterfaces.back();
    LogPrintCategory("rpc", "queue run of timer %s in %i seconds (using %s)\n", name, seconds,
                     iface->Name());
    auto& pending = mapPendingTimers[name];
    replaced = std::move(pending);
    pending.reset(iface->NewTimer(func, seconds * 1000));
}

void RPCEnableTimers(bool enable)
{
    std::map<std::string, std::unique_ptr<RPCTimerBase>> cancelled;
    std::lock_guard lock(timersMutex);
    fTimersEnabled = enable;
    if (!enable) cancelled.swap(mapPendingTimers);
}
