#include "validation/signals.h"

#include <utility>

namespace
{

CMainSignals g_signals;

// Calls the action with each signal and the operation it stands for.
template <typename Action>
void ForEachSignal(Action action)
{
    action(g_signals.AcceptedBlockHeader, &CValidationInterface::AcceptedBlockHeader);
    action(g_signals.NotifyHeaderTip, &CValidationInterface::NotifyHeaderTip);
    action(g_signals.UpdatedBlockTip, &CValidationInterface::UpdatedBlockTip);
    action(g_signals.SyncTransaction, &CValidationInterface::SyncTransaction);
    action(g_signals.NotifyTransactionLock, &CValidationInterface::NotifyTransactionLock);
    action(g_signals.UpdatedTransaction, &CValidationInterface::UpdatedTransaction);
    action(g_signals.SetBestChain, &CValidationInterface::SetBestChain);
    action(g_signals.Inventory, &CValidationInterface::Inventory);
    action(g_signals.ResendWalletTransactions, &CValidationInterface::ResendWalletTransactions);
    action(g_signals.BlockChecked, &CValidationInterface::BlockChecked);
    action(g_signals.GetScriptForMining, &CValidationInterface::GetScriptForMining);
    action(g_signals.ResetRequestCount, &CValidationInterface::ResetRequestCount);
}

// One operation of one listener. Equal slots compare equal, which is how they are disconnected.
template <typename Operation>
struct Slot {
    CValidationInterface* listener;
    Operation operation;

    template <typename... Args>
    auto operator()(Args&&... args) const
    {
        return (listener->*operation)(std::forward<Args>(args)...);
    }
    friend bool operator==(const Slot&, const Slot&) = default;
};
template <typename Operation>
Slot(CValidationInterface*, Operation) -> Slot<Operation>;

}  // namespace

CMainSignals& GetMainSignals()
{
    return g_signals;
}

void RegisterValidationInterface(CValidationInterface* listener)
{
    ForEachSignal([&](auto& signal, auto operation) { signal.connect(Slot{listener, operation}); });
}

void UnregisterValidationInterface(CValidationInterface* listener)
{
    ForEachSignal([&](auto& signal, auto operation) {
        signal.disconnect(Slot{listener, operation});
    });
}

void UnregisterAllValidationInterfaces()
{
    ForEachSignal([](auto& signal, auto) { signal.disconnect_all_slots(); });
}
