#include "connections/local.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>

#include <array>
#include <memory>

#include "connections/node.h"
#include "consensus/chainparams.h"
#include "net/timedata.h"
#include "util/args.h"
#include "util/log.h"
#include "util/random.h"

std::atomic<bool> fDiscover{true};
std::atomic<bool> fListen{true};
std::atomic<bool> fRelayTxes{true};
std::string strSubVersion;

CCriticalSection cs_mapLocalHost;
std::map<CNetAddr, LocalServiceInfo> mapLocalHost;

namespace
{
std::array<bool, NET_MAX> vfLimited{};  // under cs_mapLocalHost
}

uint16_t GetListenPort()
{
    return static_cast<uint16_t>(GetArg("-port", Params().DefaultPort()));
}

bool AddLocal(const CService& addr, int nScore)
{
    if (!addr.IsRoutable()) return false;
    if (!fDiscover && nScore < LOCAL_MANUAL) return false;
    if (IsLimited(addr)) return false;
    LogPrintMessage("AddLocal(%s,%i)\n", addr.ToString(), nScore);

    LOCK(cs_mapLocalHost);
    const auto [entry, isNew] = mapLocalHost.try_emplace(addr);
    LocalServiceInfo& info = entry->second;
    if (isNew || nScore >= info.nScore) info = {nScore + (isNew ? 0 : 1), addr.GetPort()};
    return true;
}

bool AddLocal(const CNetAddr& addr, int nScore)
{
    return AddLocal(CService(addr, GetListenPort()), nScore);
}

bool RemoveLocal(const CService& addr)
{
    LogPrintMessage("RemoveLocal(%s)\n", addr.ToString());
    LOCK(cs_mapLocalHost);
    mapLocalHost.erase(addr);
    return true;
}

bool SeenLocal(const CService& addr)
{
    LOCK(cs_mapLocalHost);
    const auto entry = mapLocalHost.find(addr);
    if (entry == mapLocalHost.end()) return false;
    ++entry->second.nScore;
    return true;
}

bool IsLocal(const CService& addr)
{
    LOCK(cs_mapLocalHost);
    return mapLocalHost.contains(addr);
}

int GetnScore(const CService& addr)
{
    LOCK(cs_mapLocalHost);
    const auto entry = mapLocalHost.find(addr);
    return entry == mapLocalHost.end() ? 0 : entry->second.nScore;
}

bool GetLocal(CService& addr, const CNetAddr* paddrPeer)
{
    if (!fListen) return false;
    std::pair<int, int> best(-1, -1);
    LOCK(cs_mapLocalHost);
    for (const auto& [local, info] : mapLocalHost) {
        const std::pair rank(local.GetReachabilityFrom(paddrPeer), info.nScore);
        if (rank <= best) continue;
        best = rank;
        addr = CService(local, info.nPort);
    }
    return !mapLocalHost.empty();
}

CAddress GetLocalAddress(const CNode& peer)
{
    CService local(CNetAddr(), GetListenPort());
    GetLocal(local, &peer.addr);
    // Visitors of our onion service come from a private address, and onion names that we call have
    // none. They must not learn where we are.
    const bool mayBePastTor = peer.fInbound ? !peer.addr.IsRoutable() : !peer.addr.IsValid();
    if (mayBePastTor && !local.IsTor()) local.SetIP(CNetAddr());
    CAddress result(local, peer.nLocalServices);
    result.nTime = GetAdjustedTime();
    return result;
}

bool IsPeerAddrLocalGood(CNode* pnode)
{
    std::lock_guard lock(pnode->cs_stats);
    return fDiscover && pnode->addr.IsRoutable() && pnode->addrLocal.IsRoutable() &&
           !IsLimited(pnode->addrLocal);
}

void AdvertiseLocal(CNode* pnode)
{
    if (!fListen || !pnode->fSuccessfullyConnected) return;
    CAddress addr = GetLocalAddress(*pnode);
    // The peer may know better than we, but it may also lie.
    if (IsPeerAddrLocalGood(pnode) &&
        (!addr.IsRoutable() || GetRand(GetnScore(addr) > LOCAL_MANUAL ? 8 : 2) == 0)) {
        std::lock_guard lock(pnode->cs_stats);
        addr.SetIP(pnode->addrLocal);
    }
    if (!addr.IsRoutable()) return;
    LogPrintMessage("AdvertiseLocal: advertising address %s\n", addr.ToString());
    pnode->PushAddress(addr);
}

void SetLimited(Network net, bool fLimited)
{
    if (net == NET_UNROUTABLE) return;
    LOCK(cs_mapLocalHost);
    vfLimited[net] = fLimited;
}

bool IsLimited(Network net)
{
    LOCK(cs_mapLocalHost);
    return vfLimited[net];
}

bool IsLimited(const CNetAddr& addr)
{
    return IsLimited(addr.GetNetwork());
}

bool IsReachable(Network net)
{
    return !IsLimited(net);
}

bool IsReachable(const CNetAddr& addr)
{
    return !IsLimited(addr);
}

void Discover(boost::thread_group& /*threadGroup*/)
{
    if (!fDiscover) return;
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0) return;
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(list, freeifaddrs);
    for (const ifaddrs* entry = list; entry; entry = entry->ifa_next) {
        const std::string name = entry->ifa_name;
        if (!entry->ifa_addr || !(entry->ifa_flags & IFF_UP) || name == "lo" || name == "lo0") {
            continue;
        }
        CService addr;
        if (!addr.SetSockAddr(entry->ifa_addr)) continue;
        if (!AddLocal(static_cast<const CNetAddr&>(addr), LOCAL_IF)) continue;
        LogPrintMessage("%s: %s %s: %s\n", "Discover",
                        entry->ifa_addr->sa_family == AF_INET ? "IPv4" : "IPv6", name,
                        addr.ToStringIP());
    }
}
