// Counting traffic, and what may be sent in a day.
#include "connections/connman.h"
#include "consensus/limits.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/globals.h"

namespace
{
constexpr uint64_t BLOCK_INTERVAL = 600;  // seconds
}  // namespace

void CConnman::RecordBytesRecv(uint64_t bytes)
{
    LOCK(cs_bytesRecv);
    nBytesRecvTotal += bytes;
}

void CConnman::RecordBytesSent(uint64_t bytes)
{
    LOCK(cs_bytesSent);
    nBytesSentTotal += bytes;
    const uint64_t now = GetSteadyTime();
    if (nUploadCycleStart + nUploadCycleLength < now) {
        nUploadCycleStart = now;
        nUploadCycleBytes = 0;
    }
    nUploadCycleBytes += bytes;
}

uint64_t CConnman::GetTotalBytesRecv() const
{
    LOCK(cs_bytesRecv);
    return nBytesRecvTotal;
}

uint64_t CConnman::GetTotalBytesSent() const
{
    LOCK(cs_bytesSent);
    return nBytesSentTotal;
}

void CConnman::SetMaxOutboundTarget(uint64_t limit)
{
    LOCK(cs_bytesSent);
    nUploadTarget = limit;
    const uint64_t nRecommended = nUploadCycleLength / BLOCK_INTERVAL * MAX_BLOCK_BYTES;
    if (limit > 0 && limit < nRecommended) {
        LogPrintMessage(
            "Max outbound target is very small (%s bytes) and will be overshot. Recommended "
            "minimum "
            "is %s bytes.\n",
            limit, nRecommended);
    }
}

uint64_t CConnman::GetMaxOutboundTarget() const
{
    LOCK(cs_bytesSent);
    return nUploadTarget;
}

uint64_t CConnman::GetMaxOutboundTimeframe() const
{
    return nUploadCycleLength;
}

uint64_t CConnman::GetMaxOutboundTimeLeftInCycle() const
{
    LOCK(cs_bytesSent);
    if (nUploadTarget == 0) return 0;
    if (nUploadCycleStart == 0) return nUploadCycleLength;
    const uint64_t nEnd = nUploadCycleStart + nUploadCycleLength;
    const uint64_t now = GetSteadyTime();
    return nEnd < now ? 0 : nEnd - now;
}

uint64_t CConnman::GetOutboundTargetBytesLeft() const
{
    LOCK(cs_bytesSent);
    return nUploadCycleBytes < nUploadTarget ? nUploadTarget - nUploadCycleBytes : 0;
}

bool CConnman::OutboundTargetReached(bool historicalBlockServingLimit) const
{
    LOCK(cs_bytesSent);
    if (nUploadTarget == 0) return false;
    if (!historicalBlockServingLimit) return nUploadCycleBytes >= nUploadTarget;
    // What one new block in every interval will still take.
    const uint64_t nReserve =
        GetMaxOutboundTimeLeftInCycle() / BLOCK_INTERVAL * MaxBlockBytes(fVIP0001ActiveAtTip);
    return nReserve >= nUploadTarget || nUploadCycleBytes >= nUploadTarget - nReserve;
}
