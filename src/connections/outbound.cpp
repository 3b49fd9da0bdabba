// The connections that this node opens.
#include <netinet/in.h>

#include <algorithm>
#include <cmath>

#include "connections/connman.h"
#include "connections/local.h"
#include "connections/servicehooks.h"
#include "consensus/chainparams.h"
#include "net/addrman.h"
#include "net/timedata.h"
#include "util/args.h"
#include "util/log.h"
#include "util/options.h"
#include "util/random.h"
#include "util/time.h"

using namespace std::chrono_literals;

namespace
{
constexpr int FEELER_INTERVAL = 120;  // seconds
constexpr int64_t DAY = 24 * 60 * 60;
constexpr int64_t FIXED_SEEDS_DELAY = 60;

// How long a choice among the known addresses stays picky, in tries.
constexpr int MAX_TRIES = 100;
constexpr int TRIES_FOR_RESTED = 30;
constexpr int TRIES_FOR_DEFAULT_PORT = 50;
constexpr int64_t REST_AFTER_ATTEMPT = 600;  // seconds

// An address that is said to have been seen some days ago.
CAddress SeedAddress(const CService& service, int64_t nMinDays, int64_t nSpreadDays)
{
    CAddress addr(service, NODE_NETWORK);
    addr.nTime = GetTime() - nMinDays * DAY - GetRand(nSpreadDays * DAY);
    return addr;
}
}  // namespace

// What a connection is for. The slot passes to the new peer.
struct CConnman::ConnectionPurpose {
    bool fMasternode = false;
    bool fOneShot = false;
    bool fFeeler = false;
    CSemaphoreGrant* grantOutbound = nullptr;
};

enum class CConnman::ConnectionResult { FAILED, PRESENT, OPENED };

int64_t PoissonNextSend(int64_t nNow, int average_interval_seconds)
{
    constexpr uint64_t RANGE = uint64_t{1} << 48;
    const double u = static_cast<double>(GetRand(RANGE)) / RANGE;
    return nNow + static_cast<int64_t>(std::log1p(-u) * average_interval_seconds * -1e6 + 0.5);
}

CNodeRef CConnman::ReuseConnection(const CService& addr, bool fMasternode)
{
    LOCK(cs_vNodes);
    CNode* node = FindNode(addr);
    if (node && fMasternode && !node->fMasternode) {
        node->AddRef();
        node->fMasternode = true;
    }
    return MakeNodeRef(node);
}

CNodeRef CConnman::Connect(CAddress addrConnect, const char* pszDest,
                           const ConnectionPurpose& purpose, bool& fNew)
{
    fNew = false;
    if (!fNetworkActive) return nullptr;
    if (!pszDest) {
        if (IsLocal(addrConnect) && !purpose.fMasternode) return nullptr;
        if (CNodeRef node = ReuseConnection(addrConnect, purpose.fMasternode)) return node;
        // The list names masternodes of all networks, also of those that -onlynet excludes.
        if (purpose.fMasternode && IsLimited(addrConnect)) return nullptr;
    }
    LogPrintCategory("net", "trying connection %s lastseen=%.1fhrs\n",
                     pszDest ? pszDest : addrConnect.ToString(),
                     pszDest ? 0.0 : (GetAdjustedTime() - addrConnect.nTime) / 3600.0);

    SOCKET hSocket = INVALID_SOCKET;
    bool fProxyFailed = false;
    const bool fConnected =
        pszDest ? ConnectSocketByName(addrConnect, hSocket, pszDest, Params().DefaultPort(),
                                      nConnectTimeout, &fProxyFailed)
                : ConnectSocket(addrConnect, hSocket, nConnectTimeout, &fProxyFailed);
    if (!fConnected) {
        if (!fProxyFailed) addrman->Attempt(addrConnect, GetAdjustedTime());
        return nullptr;
    }
    // Behind a name there may be a peer that we have.
    if (pszDest && addrConnect.IsValid()) {
        if (CNodeRef node = ReuseConnection(addrConnect, purpose.fMasternode)) {
            CloseSocket(hSocket);
            return node;
        }
    }
    addrman->Attempt(addrConnect, GetAdjustedTime());

    auto* node = new CNode(nLastNodeId++, nLocalServices, nBestHeight, hSocket, addrConnect,
                           pszDest ? pszDest : "", false, true);
    node->nServicesExpected = static_cast<ServiceFlags>(addrConnect.nServices & nRelevantServices);
    node->fOneShot = purpose.fOneShot;
    node->fFeeler = purpose.fFeeler;
    if (purpose.grantOutbound) purpose.grantOutbound->MoveTo(node->grantOutbound);
    if (purpose.fMasternode) {
        node->AddRef();
        node->fMasternode = true;
    }
    {
        // If the peer is this node, it may read the greeting at once.
        LOCK(cs_vNodes);
        setGreetingNonces.insert(node->nLocalHostNonce);
    }
    GetNodeSignals().InitializeNode(node, *this);
    node->fInitialized = true;

    CNodeRef result = MakeNodeRef(node);
    PublishNode(node);
    fNew = true;
    return result;
}

CNodeRef CConnman::ConnectNode(const CAddress& addrConnect, const char* pszDest,
                               bool fConnectToMasternode)
{
    bool fNew;
    return Connect(addrConnect, pszDest, {.fMasternode = fConnectToMasternode}, fNew);
}

CConnman::ConnectionResult CConnman::TryConnection(const CAddress& addrConnect, const char* pszDest,
                                                   const ConnectionPurpose& purpose)
{
    if (interruptNet || !fNetworkActive) return ConnectionResult::FAILED;
    if (!pszDest && (IsLocal(addrConnect) || IsBanned(addrConnect)))
        return ConnectionResult::FAILED;
    {
        LOCK(cs_vNodes);
        const bool fPresent = pszDest ? FindNode(std::string(pszDest)) != nullptr
                                      : FindNode(static_cast<const CNetAddr&>(addrConnect)) ||
                                            FindNode(addrConnect.ToStringIPPort());
        if (fPresent) return ConnectionResult::PRESENT;
    }
    bool fNew;
    if (!Connect(addrConnect, pszDest, purpose, fNew)) return ConnectionResult::FAILED;
    return fNew ? ConnectionResult::OPENED : ConnectionResult::PRESENT;
}

bool CConnman::OpenNetworkConnection(const CAddress& addrConnect, CSemaphoreGrant* grantOutbound,
                                     const char* pszDest, bool fOneShot, bool fFeeler)
{
    return TryConnection(
               addrConnect, pszDest,
               {.fOneShot = fOneShot, .fFeeler = fFeeler, .grantOutbound = grantOutbound}) ==
           ConnectionResult::OPENED;
}

void CConnman::AddOneShot(const std::string& strDest, int64_t nDelay)
{
    LOCK(cs_mapOneShots);
    mapOneShots.emplace(GetSteadyTime() + nDelay, strDest);
}

void CConnman::ProcessOneShot()
{
    std::string strDest;
    {
        LOCK(cs_mapOneShots);
        const auto first = mapOneShots.begin();
        if (first == mapOneShots.end() || first->first > GetSteadyTime()) return;
        strDest = first->second;
        mapOneShots.erase(first);
    }
    CSemaphoreGrant grant(*semOutbound, true);
    if (!grant) return;
    if (TryConnection(CAddress(), strDest.c_str(), {.fOneShot = true, .grantOutbound = &grant}) ==
        ConnectionResult::FAILED) {
        AddOneShot(strDest);
    }
}

void CConnman::ThreadDNSAddressSeed()
{
    // Their addresses would be of no use. Behind a proxy the seeds themselves know others.
    if (IsLimited(NET_IPV4) && IsLimited(NET_IPV6) && !HaveNameProxy()) return;
    if (addrman->size() > 0 && !GetBoolOption("-forcednsseed")) {
        // The known addresses may do.
        if (!interruptNet.sleep_for(11s)) return;
        if (GetNodeCount(CONNECTIONS_ALL) >= 2) {
            LogPrintMessage("P2P peers available. Skipped DNS seeding.\n");
            return;
        }
    }

    LogPrintMessage("Loading addresses from DNS seeds (could take a while)\n");
    size_t nFound = 0;
    for (const CDNSSeedData& seed : Params().SeedHosts()) {
        if (interruptNet) return;
        if (HaveNameProxy()) {
            AddOneShot(seed.strHost);
            continue;
        }
        std::vector<CNetAddr> hosts;
        if (!LookupHost(seed.strHost.c_str(), hosts, 0, true)) continue;
        std::vector<CAddress> addresses;
        for (const CNetAddr& host : hosts) {
            addresses.push_back(SeedAddress(CService(host, Params().DefaultPort()), 3, 4));
        }
        nFound += addresses.size();
        CService source;
        Lookup(seed.strName.c_str(), source, 0, true);
        addrman->Add(addresses, source);
    }
    LogPrintMessage("%d addresses found from DNS seeds\n", nFound);
}

void CConnman::AddFixedSeeds()
{
    LogPrintMessage("Adding fixed seed nodes as DNS doesn't seem to be available.\n");
    std::vector<CAddress> addresses;
    for (const SeedSpec6& seed : Params().FixedSeeds()) {
        in6_addr ip;
        std::ranges::copy(seed.addr, ip.s6_addr);
        addresses.push_back(SeedAddress(CService(ip, seed.port), 7, 7));
    }
    addrman->Add(addresses, LookupNumeric("127.0.0.1"));
}

CAddress CConnman::ChooseAddress(const std::set<std::vector<unsigned char>>& groupsInUse,
                                 bool fFeeler)
{
    const int64_t now = GetAdjustedTime();
    for (int nTries = 1; nTries <= MAX_TRIES && !interruptNet; ++nTries) {
        const CAddrInfo addr = addrman->Select(fFeeler);
        if (!addr.IsValid() || groupsInUse.contains(addr.GetGroup()) || IsLocal(addr)) break;
        if (IsLimited(addr) || !(addr.nServices & NODE_NETWORK)) continue;
        if (now - addr.nLastAttempt < REST_AFTER_ATTEMPT && nTries < TRIES_FOR_RESTED) continue;
        if (addr.GetPort() != Params().DefaultPort() && nTries < TRIES_FOR_DEFAULT_PORT) continue;
        return addr;
    }
    return CAddress();
}

void CConnman::ThreadOpenConnections()
{
    if (const std::vector<std::string> only = GetArgs("-connect"); !only.empty()) {
        for (int64_t nPass = 0;; ++nPass) {
            ProcessOneShot();
            for (const std::string& strDest : only) {
                OpenNetworkConnection(CAddress(), nullptr, strDest.c_str());
                if (!interruptNet.sleep_for(500ms * std::min<int64_t>(nPass, 10))) return;
            }
            if (!interruptNet.sleep_for(500ms)) return;
        }
    }

    static std::atomic<bool> fFixedSeedsAdded{false};
    const int64_t nStart = GetSteadyTime();
    int64_t nNextFeeler = PoissonNextSend(GetSteadyMicros(), FEELER_INTERVAL);
    while (!interruptNet) {
        ProcessOneShot();
        if (!interruptNet.sleep_for(500ms)) return;
        CSemaphoreGrant grant(*semOutbound);
        if (interruptNet) return;

        if (addrman->size() == 0 && GetSteadyTime() - nStart > FIXED_SEEDS_DELAY &&
            !fFixedSeedsAdded.exchange(true)) {
            AddFixedSeeds();
        }

        // One outbound peer for each network group: the owner of a group must not surround us.
        std::set<std::vector<unsigned char>> groupsInUse;
        int nOutbound = 0;
        {
            LOCK(cs_vNodes);
            for (const CNode* node : vNodes) {
                if (node->fInbound || node->fMasternode) continue;
                groupsInUse.insert(node->addr.GetGroup());
                ++nOutbound;
            }
        }
        // With all peers in place, now and then one more address is tested, so that the address
        // manager has good ones when they are needed.
        const bool fFeeler = nOutbound >= nMaxOutbound;
        if (fFeeler) {
            const int64_t now = GetSteadyMicros();
            if (now <= nNextFeeler) continue;
            nNextFeeler = PoissonNextSend(now, FEELER_INTERVAL);
        }

        const CAddress addr = ChooseAddress(groupsInUse, fFeeler);
        if (!addr.IsValid()) continue;
        if (fFeeler) {
            if (!interruptNet.sleep_for(std::chrono::milliseconds(GetRandInt(1000)))) return;
            LogPrintCategory("net", "Making feeler connection to %s\n", addr.ToString());
        }
        OpenNetworkConnection(addr, &grant, nullptr, false, fFeeler);
    }
}

void CConnman::ThreadOpenAddedConnections()
{
    for (const std::string& strNode : GetArgs("-addnode")) AddNode(strNode);
    do {
        for (const AddedNodeInfo& info : GetAddedNodeInfo()) {
            if (info.fConnected) continue;
            CSemaphoreGrant grant(*semOutbound);
            if (interruptNet) return;
            const char* pszDest = info.strAddedNode.c_str();
            OpenNetworkConnection(
                CAddress(LookupNumeric(pszDest, Params().DefaultPort()), NODE_NONE), &grant,
                pszDest);
            if (!interruptNet.sleep_for(500ms)) return;
        }
    } while (interruptNet.sleep_for(2min));
}

bool CConnman::AddNode(const std::string& strNode)
{
    LOCK(cs_addedNodeNames);
    if (std::ranges::find(vAddedNodeNames, strNode) != vAddedNodeNames.end()) return false;
    vAddedNodeNames.push_back(strNode);
    return true;
}

bool CConnman::RemoveAddedNode(const std::string& strNode)
{
    LOCK(cs_addedNodeNames);
    return std::erase(vAddedNodeNames, strNode) > 0;
}

std::vector<AddedNodeInfo> CConnman::GetAddedNodeInfo() const
{
    std::vector<std::string> names;
    {
        LOCK(cs_addedNodeNames);
        names = vAddedNodeNames;
    }
    std::vector<AddedNodeInfo> infos;
    for (const std::string& name : names) {
        const CService service = LookupNumeric(name.c_str(), Params().DefaultPort());
        LOCK(cs_vNodes);
        const CNode* node = service.IsValid() ? FindNode(service) : FindNode(name);
        AddedNodeInfo& info = infos.emplace_back(AddedNodeInfo{name});
        if (!node) continue;
        info.resolvedAddress = node->addr;
        info.fConnected = true;
        info.fInbound = node->fInbound;
    }
    return infos;
}

void CConnman::ThreadMnbRequestConnections()
{
    if (!GetArgs("-connect").empty()) return;
    while (interruptNet.sleep_for(1s)) {
        CSemaphoreGrant grant(*semMasternodeOutbound);
        if (interruptNet) return;
        CService service;
        std::set<uint256> hashes;
        if (!PopScheduledMnbRequestConnection(service, hashes)) continue;

        const CNodeRef node = ConnectNode(CAddress(service, NODE_NETWORK), nullptr, true);
        if (!node) continue;
        {
            LOCK(cs_vNodes);
            if (node->fDisconnect) continue;
            grant.MoveTo(node->grantMasternodeOutbound);
        }
        std::vector<CInv> items;
        for (const uint256& hash : hashes) {
            if (hash.IsNull()) continue;
            items.emplace_back(MSG_MASTERNODE_ANNOUNCE, hash);
            LogPrintCategory("masternode",
                             "ThreadMnbRequestConnections -- asking for mnb %s from addr=%s\n",
                             hash.ToString(), service.ToString());
        }
        PushMessageWithVersionAndFlag(node.get(), 0, 0, NetMsgType::GETDATA, items);
    }
}
