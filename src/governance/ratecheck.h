// How often a masternode may sign triggers and watchdogs.
#pragma once

#include "primitives/transaction.h"
#include "serialize/serialize.h"

#include <cstdint>
#include <map>
#include <vector>

class CGovernanceObject;

// The time from one superblock to the next, at the present height.
int64_t GetSuperblockCycleSeconds();

// The creation times of a masternode's last objects of one kind.
class CRateCheckBuffer
{
public:
    static constexpr int32_t SLOTS = 5;

    void AddTimestamp(int64_t time);
    int GetCount() const;
    // Objects per second; 0 until every slot is filled.
    double GetRate() const;

    SERIALIZATION_OP
    {
        READ_WRITE(self.vecRateTimes, self.nRingStart, self.nRingEnd, self.fRingEmpty);
        if constexpr (action.ForRead()) self.ThrowUnlessRing();
    }

private:
    void ThrowUnlessRing() const;

    std::vector<int64_t> vecRateTimes = std::vector<int64_t>(SLOTS);
    int32_t nRingStart = 0;  // the oldest
    int32_t nRingEnd = 0;    // where the next one goes
    bool fRingEmpty = true;
};

// Part of the governance manager and guarded by its lock. Proposals are not its concern: they pass,
// like everything before the synchronisation has finished.
class CMasternodeRateRecords
{
public:
    // Before the signature is checked: the object is of this time, and its masternode was not too
    // fast the last time or is not now.
    bool MayBeChecked(const CGovernanceObject& object);
    // The object is of this time and its masternode not too fast. With fUpdateFailStatus a failure
    // makes MayBeChecked look closer, so it is only for objects whose signature is good.
    bool Check(const CGovernanceObject& object, bool fUpdateFailStatus);
    // The object was stored.
    void Update(const CGovernanceObject& object);
    void Clear() { mapRecords.clear(); }

    SERIALIZATION_OP { READ_WRITE(self.mapRecords); }

private:
    struct last_object_rec {
        CRateCheckBuffer triggerRateBuffer;
        CRateCheckBuffer watchdogRateBuffer;
        bool fRateOk = true;

        CRateCheckBuffer& BufferFor(const CGovernanceObject& object);

        SERIALIZATION_OP
        {
            READ_WRITE(self.triggerRateBuffer, self.watchdogRateBuffer, self.fRateOk);
        }
    };

    std::map<COutPoint, last_object_rec> mapRecords;
};
