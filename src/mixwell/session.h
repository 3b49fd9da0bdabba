// What the two sides of a mixing session, the masternode's and the wallet's, have in common.
#pragma once

#include "mixwell/queues.h"
#include "mixwell/records.h"
#include "util/sync.h"
#include "wallet/mixing/denominations.h"

#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

class CNode;

// The masternode that runs a wallet's session.
struct MixingMasternode {
    COutPoint outpoint;
    CService addr;
};

// A session as it stood when its lock was last released.
struct MixingSnapshot {
    PoolState nState = POOL_STATE_IDLE;
    int nSessionDenom = 0;
    int nEntries = 0;  // those that this side holds

    // Only of the client.
    std::optional<MixingMasternode> masternode;
    int nEntriesCount = 0;  // as the masternode reported it
    bool fEntryAccepted = false;
    std::string strLastPoolMessage;

    std::string GetStateString() const;
};

class CMixwellBase
{
public:
    // The steady clock in milliseconds, and a number below a bound. Only tests replace them.
    std::function<int64_t()> clock;
    std::function<int(int)> draw;

    MixingQueues queues;

    // Takes a leaf lock only.
    MixingSnapshot GetSnapshot() const;

protected:
    // Guards a session. Nearly every step looks at coins or tells the wallet something, so this
    // holds cs_main and the wallet's lock before it. Renews the snapshot when it goes.
    class SessionLock
    {
    public:
        explicit SessionLock(CMixwellBase& session);
        ~SessionLock();

    private:
        CMixwellBase& session;
        std::unique_lock<CCriticalSection> chain, wallet, own;
    };

    // The name is that of the class, for the log.
    explicit CMixwellBase(const char* name);
    virtual ~CMixwellBase() = default;

    // False, and logged under the tag of the message, for a peer that is too old to mix.
    static bool SpeaksMixing(const CNode& peer, const char* tag);

    // The caller holds a SessionLock for these.
    virtual MixingSnapshot MakeSnapshot() const;
    void SetState(PoolState nStateNew);
    void SetNull();
    // "5 (10.0001+0.100001)"
    std::string DescribeDenom() const;
    // Whether the session has stood still for as long as its state allows, and for the lag.
    bool IsTimedOut(int64_t nLagMillis) const;

    CCriticalSection cs;
    std::vector<CUmbrixEntry> vecSessionEntries;
    PoolState nState = POOL_STATE_IDLE;
    int64_t nTimeLastStep = 0;
    int nSessionID = 0;  // 0: none
    int nSessionDenom = 0;

private:
    const char* const name;
    mutable std::mutex csSnapshot;
    MixingSnapshot snapshot;
};
