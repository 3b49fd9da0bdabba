#pragma once

#include <boost/signals2/signal.hpp>

#include <cstdint>
#include <memory>

class CBlock;
class CBlockIndex;
class CConnman;
class CReserveScript;
class CTransaction;
class CValidationState;
class uint256;
struct CBlockLocator;

// What a listener hears of validation. Operations run on the thread that fires them, in the order
// in which the listeners registered, most of them with cs_main held: a listener may take cs_main
// again, but never waits for another thread that needs it. A listener must outlive its
// registration.
class CValidationInterface
{
public:
    // A header was newly added to the block index.
    virtual void AcceptedBlockHeader(const CBlockIndex* index) {}
    // Without cs_main.
    virtual void NotifyHeaderTip(const CBlockIndex* index, bool initialDownload) {}
    // The active tip moved from a chain that left the new one at the fork. Without cs_main.
    virtual void UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                                 bool initialDownload)
    {
    }
    // A transaction entered the pool, was mined (then with its block), left a disconnected block or
    // was evicted as a conflict.
    virtual void SyncTransaction(const CTransaction& tx, const CBlock* block) {}
    virtual void NotifyTransactionLock(const CTransaction& tx) {}
    virtual void SetBestChain(const CBlockLocator& locator) {}
    virtual bool UpdatedTransaction(const uint256& hash) { return false; }
    virtual void Inventory(const uint256& hash) {}
    virtual void ResendWalletTransactions(int64_t bestBlockTime, CConnman* connman) {}
    virtual void BlockChecked(const CBlock& block, const CValidationState& state) {}
    virtual void GetScriptForMining(std::shared_ptr<CReserveScript>& script) {}
    virtual void ResetRequestCount(const uint256& hash) {}

protected:
    ~CValidationInterface() = default;
};

void RegisterValidationInterface(CValidationInterface* listener);
void UnregisterValidationInterface(CValidationInterface* listener);
void UnregisterAllValidationInterfaces();

// One signal for each operation of CValidationInterface.
struct CMainSignals {
    template <typename Signature>
    using Signal = boost::signals2::signal<Signature>;

    Signal<void(const CBlockIndex*)> AcceptedBlockHeader;
    Signal<void(const CBlockIndex*, bool)> NotifyHeaderTip;
    Signal<void(const CBlockIndex*, const CBlockIndex*, bool)> UpdatedBlockTip;
    Signal<void(const CTransaction&, const CBlock*)> SyncTransaction;
    Signal<void(const CTransaction&)> NotifyTransactionLock;
    Signal<bool(const uint256&)> UpdatedTransaction;
    Signal<void(const CBlockLocator&)> SetBestChain;
    Signal<void(const uint256&)> Inventory;
    Signal<void(int64_t, CConnman*)> ResendWalletTransactions;
    Signal<void(const CBlock&, const CValidationState&)> BlockChecked;
    Signal<void(std::shared_ptr<CReserveScript>&)> GetScriptForMining;
    Signal<void(const uint256&)> ResetRequestCount;
};

CMainSignals& GetMainSignals();
