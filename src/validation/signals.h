#pragma once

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
    // The active tip moved from a chain that left the new one at the fork. Without cs_main, except
    // while blocks are replayed.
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
    // The time, by the steady clock, at which the tip last moved.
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

// Calls every listener's operation, one after the other. A listener that is unregistered meanwhile
// is skipped, one that is registered meanwhile hears of the next event. An exception of a listener
// reaches the caller.
class CMainSignals
{
public:
    void AcceptedBlockHeader(const CBlockIndex* index) const;
    void NotifyHeaderTip(const CBlockIndex* index, bool initialDownload) const;
    void UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                         bool initialDownload) const;
    void SyncTransaction(const CTransaction& tx, const CBlock* block) const;
    void NotifyTransactionLock(const CTransaction& tx) const;
    // The answer of the last listener; false without any.
    bool UpdatedTransaction(const uint256& hash) const;
    void SetBestChain(const CBlockLocator& locator) const;
    void Inventory(const uint256& hash) const;
    void ResendWalletTransactions(int64_t bestBlockTime, CConnman* connman) const;
    void BlockChecked(const CBlock& block, const CValidationState& state) const;
    void GetScriptForMining(std::shared_ptr<CReserveScript>& script) const;
    void ResetRequestCount(const uint256& hash) const;
};

const CMainSignals& GetMainSignals();
