#include "validation/signals.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <vector>

namespace
{
struct Listener {
    explicit Listener(CValidationInterface* target) : target(target) {}

    CValidationInterface* const target;
    std::atomic<bool> registered{true};
};
using Listeners = std::vector<std::shared_ptr<Listener>>;

// Replaced as a whole, so that firing needs no lock while it walks.
std::mutex g_mutex;
std::shared_ptr<const Listeners> g_listeners = std::make_shared<Listeners>();

template <typename Operation>
void ForEach(Operation operation)
{
    std::shared_ptr<const Listeners> listeners;
    {
        std::lock_guard lock(g_mutex);
        listeners = g_listeners;
    }
    for (const std::shared_ptr<Listener>& listener : *listeners) {
        if (listener->registered) operation(*listener->target);
    }
}

template <typename Match>
void Unregister(Match match)
{
    std::lock_guard lock(g_mutex);
    auto left = std::make_shared<Listeners>();
    for (const std::shared_ptr<Listener>& listener : *g_listeners) {
        if (match(listener->target))
            listener->registered = false;
        else
            left->push_back(listener);
    }
    g_listeners = std::move(left);
}
}  // namespace

const CMainSignals& GetMainSignals()
{
    static const CMainSignals signals;
    return signals;
}

void RegisterValidationInterface(CValidationInterface* listener)
{
    std::lock_guard lock(g_mutex);
    auto more = std::make_shared<Listeners>(*g_listeners);
    more->push_back(std::make_shared<Listener>(listener));
    g_listeners = std::move(more);
}

void UnregisterValidationInterface(CValidationInterface* listener)
{
    Unregister([listener](const CValidationInterface* target) { return target == listener; });
}

void UnregisterAllValidationInterfaces()
{
    Unregister([](const CValidationInterface*) { return true; });
}

void CMainSignals::AcceptedBlockHeader(const CBlockIndex* index) const
{
    ForEach([&](CValidationInterface& listener) { listener.AcceptedBlockHeader(index); });
}

void CMainSignals::NotifyHeaderTip(const CBlockIndex* index, bool initialDownload) const
{
    ForEach(
        [&](CValidationInterface& listener) { listener.NotifyHeaderTip(index, initialDownload); });
}

void CMainSignals::UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                                   bool initialDownload) const
{
    ForEach([&](CValidationInterface& listener) {
        listener.UpdatedBlockTip(tip, fork, initialDownload);
    });
}

void CMainSignals::SyncTransaction(const CTransaction& tx, const CBlock* block) const
{
    ForEach([&](CValidationInterface& listener) { listener.SyncTransaction(tx, block); });
}

void CMainSignals::NotifyTransactionLock(const CTransaction& tx) const
{
    ForEach([&](CValidationInterface& listener) { listener.NotifyTransactionLock(tx); });
}

bool CMainSignals::UpdatedTransaction(const uint256& hash) const
{
    bool result = false;
    ForEach([&](CValidationInterface& listener) { result = listener.UpdatedTransaction(hash); });
    return result;
}

void CMainSignals::SetBestChain(const CBlockLocator& locator) const
{
    ForEach([&](CValidationInterface& listener) { listener.SetBestChain(locator); });
}

void CMainSignals::Inventory(const uint256& hash) const
{
    ForEach([&](CValidationInterface& listener) { listener.Inventory(hash); });
}

void CMainSignals::ResendWalletTransactions(int64_t bestBlockTime, CConnman* connman) const
{
    ForEach([&](CValidationInterface& listener) {
        listener.ResendWalletTransactions(bestBlockTime, connman);
    });
}

void CMainSignals::BlockChecked(const CBlock& block, const CValidationState& state) const
{
    ForEach([&](CValidationInterface& listener) { listener.BlockChecked(block, state); });
}

void CMainSignals::GetScriptForMining(std::shared_ptr<CReserveScript>& script) const
{
    ForEach([&](CValidationInterface& listener) { listener.GetScriptForMining(script); });
}

void CMainSignals::ResetRequestCount(const uint256& hash) const
{
    ForEach([&](CValidationInterface& listener) { listener.ResetRequestCount(hash); });
}
