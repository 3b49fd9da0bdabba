// The answers to validation and the connection manager.
#include "connections/servicehooks.h"
#include "messages/alert.h"
#include "messages/mixingbroadcast.h"
#include "serialize/streams.h"
#include "validation/alerthooks.h"

bool GetAlertAbove(int priority, std::string& text)
{
    bool fFound = false;
    LOCK(cs_mapAlerts);
    for (const auto& [hash, alert] : mapAlerts) {
        if (alert.nPriority <= priority || !alert.AppliesToMe()) continue;
        priority = alert.nPriority;
        text = alert.strStatusBar;
        fFound = true;
    }
    return fFound;
}

bool GetMixingBroadcast(const uint256& txid, CDataStream& record)
{
    const std::optional<CUmbrixBroadcastTx> found = FindMixingBroadcast(txid);
    if (found) record << *found;
    return found.has_value();
}
