#include "governance/ratecheck.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/blockspacing.h"
#include "governance/object.h"
#include "governance/record.h"
#include "masternode/rules.h"
#include "messages/blocksync.h"
#include "net/timedata.h"

#include <algorithm>

namespace
{

// Triggers in a superblock cycle, watchdogs in an hour.
constexpr double MAX_OBJECTS_PER_PERIOD = 2.2;
constexpr int64_t WATCHDOG_PERIOD = 3600;
constexpr double RATE_OF_EQUAL_TIMES = 1.0e10;

bool IsExempt(const CGovernanceObject& object)
{
    return !IsFullySynced() || !object.NeedsMasternode();
}

bool IsOfThisTime(const CGovernanceObject& object)
{
    const int64_t now = GetAdjustedTime();
    const int64_t time = object.GetCreationTime();
    const bool fTooOld = time < now - 2 * GetSuperblockCycleSeconds();
    if (!fTooOld && time <= now + GOVERNANCE_MAX_TIME_AHEAD) return true;
    LogPrintMessage(
        "CGovernanceManager::MasternodeRateCheck -- object %s rejected due to too %s timestamp, "
        "masternode vin = %s, timestamp = %d, current time = %d\n",
        object.GetHash().ToString(), fTooOld ? "old" : "new (future)",
        object.GetMasternodeVin().prevout.ToStringShort(), time, now);
    return false;
}

}  // namespace

int64_t GetSuperblockCycleSeconds()
{
    const int height = g_nChainHeight;
    return ConvertSuperblockCycle(height) * GetBlockSpacing(height);
}

void CRateCheckBuffer::AddTimestamp(int64_t time)
{
    if (GetCount() == SLOTS) nRingStart = (nRingStart + 1) % SLOTS;
    vecRateTimes[nRingEnd] = time;
    nRingEnd = (nRingEnd + 1) % SLOTS;
    fRingEmpty = false;
}

int CRateCheckBuffer::GetCount() const
{
    if (fRingEmpty) return 0;
    return nRingEnd > nRingStart ? nRingEnd - nRingStart : SLOTS - nRingStart + nRingEnd;
}

double CRateCheckBuffer::GetRate() const
{
    if (GetCount() < SLOTS) return 0;
    const auto [oldest, newest] = std::ranges::minmax(vecRateTimes);
    const int64_t span = SecondsBetween(oldest, std::max<int64_t>(newest, 0));
    return span == 0 ? RATE_OF_EQUAL_TIMES : double(SLOTS) / double(span);
}

void CRateCheckBuffer::ThrowUnlessRing() const
{
    const auto isSlot = [](int32_t index) { return index >= 0 && index < SLOTS; };
    if (vecRateTimes.size() != SLOTS || !isSlot(nRingStart) || !isSlot(nRingEnd)) {
        ThrowStreamFailure("CRateCheckBuffer: not a ring of 5 slots");
    }
}

CRateCheckBuffer& CMasternodeRateRecords::last_object_rec::BufferFor(
    const CGovernanceObject& object)
{
    return object.GetObjectType() == GOVERNANCE_OBJECT_TRIGGER ? triggerRateBuffer
                                                               : watchdogRateBuffer;
}

bool CMasternodeRateRecords::MayBeChecked(const CGovernanceObject& object)
{
    const auto record = mapRecords.find(object.GetMasternodeVin().prevout);
    if (record != mapRecords.end() && !record->second.fRateOk) return Check(object, false);
    return IsExempt(object) || IsOfThisTime(object);
}

bool CMasternodeRateRecords::Check(const CGovernanceObject& object, bool fUpdateFailStatus)
{
    if (IsExempt(object)) return true;
    if (!IsOfThisTime(object)) return false;
    const auto record = mapRecords.find(object.GetMasternodeVin().prevout);
    if (record == mapRecords.end()) return true;

    CRateCheckBuffer buffer = record->second.BufferFor(object);
    buffer.AddTimestamp(object.GetCreationTime());
    const int64_t period = object.GetObjectType() == GOVERNANCE_OBJECT_TRIGGER
                               ? GetSuperblockCycleSeconds()
                               : WATCHDOG_PERIOD;
    const double maxRate = MAX_OBJECTS_PER_PERIOD / double(period);
    if (buffer.GetRate() < maxRate) return true;

    LogPrintMessage(
        "CGovernanceManager::MasternodeRateCheck -- Rate too high: object hash = %s, masternode "
        "vin "
        "= %s, object timestamp = %d, rate = %f, max rate = %f\n",
        object.GetHash().ToString(), record->first.ToStringShort(), object.GetCreationTime(),
        buffer.GetRate(), maxRate);
    if (fUpdateFailStatus) record->second.fRateOk = false;
    return false;
}

void CMasternodeRateRecords::Update(const CGovernanceObject& object)
{
    if (!object.NeedsMasternode()) return;
    last_object_rec& record = mapRecords[object.GetMasternodeVin().prevout];
    record.BufferFor(object).AddTimestamp(object.GetCreationTime());
    record.fRateOk = true;
}
