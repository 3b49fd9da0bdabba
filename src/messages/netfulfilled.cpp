#include "messages/netfulfilled.h"

#include "connections/node.h"
#include "consensus/chainparams.h"
#include "net/protocol.h"
#include "util/time.h"
#include "util/tinyformat.h"

CNetFulfilledRequestManager netfulfilledman;

bool MayGive(CNode& node, const std::string& strCommand, int64_t nSeconds)
{
    const int64_t now = GetSteadyTime();
    const auto [given, first] = node.mapListsGiven.try_emplace(strCommand, now);
    if (!first && now < given->second + nSeconds) return false;
    given->second = now;
    return true;
}

void CNetFulfilledRequestManager::AddFulfilledRequest(const CAddress& addr,
                                                      const std::string& strRequest,
                                                      int64_t nExtraSeconds)
{
    constexpr int64_t SWEEP_INTERVAL = 60;  // seconds
    const int64_t now = GetSteadyTime();
    LOCK(cs_mapFulfilledRequests);
    if (now >= nLastSweep + SWEEP_INTERVAL) CheckAndRemove();
    mapFulfilledRequests[addr][strRequest] =
        now + Params().FulfilledExpireSeconds() + nExtraSeconds;
}

bool CNetFulfilledRequestManager::HasFulfilledRequest(const CAddress& addr,
                                                      const std::string& strRequest) const
{
    LOCK(cs_mapFulfilledRequests);
    const auto requests = mapFulfilledRequests.find(addr);
    if (requests == mapFulfilledRequests.end()) return false;
    const auto request = requests->second.find(strRequest);
    return request != requests->second.end() && request->second > GetSteadyTime();
}

void CNetFulfilledRequestManager::RemoveFulfilledRequest(const CAddress& addr,
                                                         const std::string& strRequest)
{
    LOCK(cs_mapFulfilledRequests);
    const auto requests = mapFulfilledRequests.find(addr);
    if (requests != mapFulfilledRequests.end()) requests->second.erase(strRequest);
}

void CNetFulfilledRequestManager::CheckAndRemove()
{
    const int64_t now = GetSteadyTime();
    LOCK(cs_mapFulfilledRequests);
    nLastSweep = now;
    for (auto& [addr, requests] : mapFulfilledRequests) {
        std::erase_if(requests, [now](const auto& request) { return request.second < now; });
    }
    std::erase_if(mapFulfilledRequests, [](const auto& entry) { return entry.second.empty(); });
}

void CNetFulfilledRequestManager::Clear()
{
    LOCK(cs_mapFulfilledRequests);
    mapFulfilledRequests.clear();
}

std::string CNetFulfilledRequestManager::ToString() const
{
    LOCK(cs_mapFulfilledRequests);
    return tinyformat::format("Nodes with fulfilled requests: %d", mapFulfilledRequests.size());
}

CNetFulfilledRequestManager::Requests CNetFulfilledRequestManager::Shift(Requests requests,
                                                                         int64_t nSeconds)
{
    for (auto& [addr, times] : requests) {
        for (auto& [name, time] : times) time += nSeconds;
    }
    return requests;
}
