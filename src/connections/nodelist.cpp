// Questions about the connected peers.
#include <algorithm>

#include "connections/connman.h"
#include "util/log.h"
#include "util/ui_interface.h"

void CConnman::PublishNode(CNode* node)
{
    LOCK(cs_vNodes);
    if (!fNetworkActive) node->fDisconnect = true;  // switched off while it was connecting
    vNodes.push_back(node);
    setGreetingNonces.erase(node->nLocalHostNonce);
}

std::vector<CNodeRef> CConnman::CopyNodeVector() const
{
    LOCK(cs_vNodes);
    std::vector<CNodeRef> nodes;
    nodes.reserve(vNodes.size());
    for (CNode* node : vNodes) nodes.push_back(MakeNodeRef(node));
    return nodes;
}

void CConnman::ForEachNode(const std::function<void(CNode*)>& func) const
{
    for (const CNodeRef& node : CopyNodeVector()) func(node.get());
}

bool CConnman::ForNode(const CService& addr, const std::function<bool(const CNode*)>& cond,
                       const std::function<bool(CNode*)>& func) const
{
    LOCK(cs_vNodes);
    CNode* node = FindNode(addr);
    return node && cond(node) && func(node);
}

CNode* CConnman::FindNode(const std::function<bool(const CNode&)>& matches) const
{
    const auto found =
        std::ranges::find_if(vNodes, [&](const CNode* node) { return matches(*node); });
    return found == vNodes.end() ? nullptr : *found;
}

CNode* CConnman::FindNode(const CNetAddr& addr) const
{
    return FindNode(
        [&](const CNode& node) { return static_cast<const CNetAddr&>(node.addr) == addr; });
}

CNode* CConnman::FindNode(const std::string& addrName) const
{
    return FindNode([&](const CNode& node) { return node.addrName == addrName; });
}

CNode* CConnman::FindNode(const CService& addr) const
{
    return FindNode(
        [&](const CNode& node) { return static_cast<const CService&>(node.addr) == addr; });
}

size_t CConnman::GetNodeCount(NumConnections flags) const
{
    LOCK(cs_vNodes);
    return std::ranges::count_if(vNodes, [&](const CNode* node) {
        return flags & (node->fInbound ? CONNECTIONS_IN : CONNECTIONS_OUT);
    });
}

void CConnman::GetNodeStats(std::vector<CNodeStats>& stats) const
{
    LOCK(cs_vNodes);
    stats.resize(vNodes.size());
    for (size_t i = 0; i < vNodes.size(); ++i) vNodes[i]->copyStats(stats[i]);
}

bool CConnman::DisconnectNode(const std::string& name)
{
    LOCK(cs_vNodes);
    CNode* node = FindNode(name);
    if (node) node->fDisconnect = true;
    return node != nullptr;
}

bool CConnman::DisconnectNode(NodeId id)
{
    LOCK(cs_vNodes);
    CNode* node = FindNode([&](const CNode& candidate) { return candidate.id == id; });
    if (node) node->fDisconnect = true;
    return node != nullptr;
}

bool CConnman::CheckIncomingNonce(uint64_t nonce) const
{
    LOCK(cs_vNodes);
    return !setGreetingNonces.contains(nonce) && !FindNode([&](const CNode& node) {
        return !node.fInbound && !node.fSuccessfullyConnected && node.nLocalHostNonce == nonce;
    });
}

void CConnman::SetNetworkActive(bool active)
{
    LogPrintCategory("net", "SetNetworkActive: %d\n", active);
    fNetworkActive = active;
    if (!active) {
        LOCK(cs_vNodes);
        for (CNode* node : vNodes) node->CloseSocketDisconnect();
    }
    uiInterface.NotifyNetworkActiveChanged(active);
}
