// The peer-to-peer side of the node: who is connected, who shall be, and who may not.
#include "chain/chain.h"
#include "connections/connman.h"
#include "connections/local.h"
#include "mempool/settings.h"
#include "messages/peerstate.h"
#include "net/timedata.h"
#include "rpc/commands/node/connman.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/time.h"
#include "util/tinyformat.h"
#include "util/version.h"
#include "validation/warnings.h"

#include <limits>
#include <stdexcept>

namespace
{
std::string ServicesText(uint64_t services)
{
    return tinyformat::format("%016x", services);
}

UniValue BytesToJSON(const std::map<std::string, uint64_t>& bytesByCommand)
{
    UniValue result(UniValue::VOBJ);
    for (const auto& [command, bytes] : bytesByCommand) {
        if (bytes > 0) PushKey(result, command, bytes);
    }
    return result;
}

UniValue PeerToJSON(const CNodeStats& stats)
{
    // What the least ping time reads before one was measured.
    constexpr double NO_PING = static_cast<double>(std::numeric_limits<int64_t>::max()) / 1e6;

    UniValue peer(UniValue::VOBJ);
    PushKey(peer, "id", stats.nPeerId);
    PushKey(peer, "addr", stats.strAddrName);
    if (!stats.strAddrLocal.empty()) PushKey(peer, "addrlocal", stats.strAddrLocal);
    PushKey(peer, "services", ServicesText(stats.nPeerServices));
    PushKey(peer, "relaytxes", stats.fPeerRelaysTxes);
    PushKey(peer, "lastsend", stats.nLastSendTime);
    PushKey(peer, "lastrecv", stats.nLastRecvTime);
    PushKey(peer, "bytessent", stats.nBytesSent);
    PushKey(peer, "bytesrecv", stats.nBytesRecv);
    PushKey(peer, "conntime", stats.nConnTime);
    PushKey(peer, "timeoffset", stats.nPeerTimeOffset);
    if (stats.dPingSeconds > 0) PushKey(peer, "pingtime", stats.dPingSeconds);
    if (stats.dMinPingSeconds < NO_PING) PushKey(peer, "minping", stats.dMinPingSeconds);
    if (stats.dPingWaitSeconds > 0) PushKey(peer, "pingwait", stats.dPingWaitSeconds);
    PushKey(peer, "version", stats.nPeerVersion);
    PushKey(peer, "subver", stats.strCleanSubVer);
    PushKey(peer, "inbound", stats.fInbound);
    PushKey(peer, "startingheight", stats.nPeerStartHeight);
    CNodeStateStats state;
    if (GetNodeStateStats(stats.nPeerId, state)) {
        PushKey(peer, "banscore", state.nMisbehavior);
        PushKey(peer, "synced_headers", state.nSyncHeight);
        PushKey(peer, "synced_blocks", state.nCommonHeight);
        UniValue heights(UniValue::VARR);
        for (const int height : state.vHeightInFlight) heights.push_back(height);
        PushKey(peer, "inflight", heights);
    }
    PushKey(peer, "whitelisted", stats.fPeerWhitelisted);
    PushKey(peer, "bytessent_per_msg", BytesToJSON(stats.mapBytesSentPerMsg));
    PushKey(peer, "bytesrecv_per_msg", BytesToJSON(stats.mapBytesRecvPerMsg));
    return peer;
}

UniValue NetworksToJSON()
{
    UniValue networks(UniValue::VARR);
    for (const Network net : {NET_IPV4, NET_IPV6, NET_TOR}) {
        proxyType proxy;
        GetProxy(net, proxy);
        UniValue network(UniValue::VOBJ);
        PushKey(network, "name", GetNetworkName(net));
        PushKey(network, "limited", IsLimited(net));
        PushKey(network, "reachable", IsReachable(net));
        PushKey(network, "proxy", proxy.IsValid() ? proxy.proxy.ToStringIPPort() : "");
        PushKey(network, "proxy_randomize_credentials", proxy.randomize_credentials);
        networks.push_back(network);
    }
    return networks;
}

UniValue LocalAddressesToJSON()
{
    UniValue addresses(UniValue::VARR);
    LOCK(cs_mapLocalHost);
    for (const auto& [address, info] : mapLocalHost) {
        UniValue entry(UniValue::VOBJ);
        PushKey(entry, "address", address.ToString());
        PushKey(entry, "port", info.nPort);
        PushKey(entry, "score", info.nScore);
        addresses.push_back(entry);
    }
    return addresses;
}
}  // namespace

static UniValue getconnectioncount(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getconnectioncount\n"
            "\nReturns the number of peers.\n"
            "\nResult:\n"
            "n    (numeric) The number of connections, inbound and outbound\n"
            "\nExamples:\n" +
            HelpExampleCli("getconnectioncount", "") + HelpExampleRpc("getconnectioncount", ""));
    }
    return static_cast<int64_t>(EnsureConnman().GetNodeCount(CConnman::CONNECTIONS_ALL));
}

static UniValue ping(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "ping\n"
            "\nSends a ping to every peer. getpeerinfo then shows the answers in its members "
            "pingtime and pingwait, in decimal seconds.\n"
            "A ping waits behind the messages that are queued already, so it measures the backlog "
            "as "
            "well as the network.\n"
            "\nExamples:\n" +
            HelpExampleCli("ping", "") + HelpExampleRpc("ping", ""));
    }
    EnsureConnman().ForEachNode([](CNode* node) {
        if (CConnman::NodeFullyConnected(node)) node->fPingQueued = true;
    });
    return NullUniValue;
}

static UniValue getpeerinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getpeerinfo\n"
            "\nReturns what is known of each peer.\n"
            "\nResult:\n"
            "[\n"
            "  {\n"
            "    \"id\" : n,                  (numeric) The number of the peer\n"
            "    \"addr\" : \"host:port\",      (string) Its address\n"
            "    \"addrlocal\" : \"ip:port\",   (string) Our address as it sees it\n"
            "    \"services\" : \"xxxx\",       (string) What it offers\n"
            "    \"relaytxes\" : xx,          (boolean) Whether it wants to hear of transactions\n"
            "    \"lastsend\" : ttt,          (numeric) When something was sent last, in seconds "
            "since "
            "1970\n"
            "    \"lastrecv\" : ttt,          (numeric) When something came in last\n"
            "    \"bytessent\" : n,           (numeric) The bytes sent\n"
            "    \"bytesrecv\" : n,           (numeric) The bytes received\n"
            "    \"conntime\" : ttt,          (numeric) When it was connected\n"
            "    \"timeoffset\" : n,          (numeric) Its clock less ours in seconds\n"
            "    \"pingtime\" : n,            (numeric) The last ping time in seconds\n"
            "    \"minping\" : n,             (numeric) The least ping time\n"
            "    \"pingwait\" : n,            (numeric) How long a ping has been waiting for its "
            "answer\n"
            "    \"version\" : n,             (numeric) The protocol version\n"
            "    \"subver\" : \"xxxx\",         (string) The name of its program\n"
            "    \"inbound\" : xx,            (boolean) Whether it connected to us\n"
            "    \"startingheight\" : n,      (numeric) The height of its chain at the start\n"
            "    \"banscore\" : n,            (numeric) How it misbehaved\n"
            "    \"synced_headers\" : n,      (numeric) The last header that we share\n"
            "    \"synced_blocks\" : n,       (numeric) The last block that we share\n"
            "    \"inflight\" : [ n, ... ],   (array) The heights of the blocks asked for\n"
            "    \"whitelisted\" : xx,        (boolean) Whether it is never banned\n"
            "    \"bytessent_per_msg\" : { \"addr\" : n, ... },  (object) The bytes sent by kind "
            "of "
            "message\n"
            "    \"bytesrecv_per_msg\" : { \"addr\" : n, ... }   (object) The bytes received\n"
            "  }\n"
            "  ,...\n"
            "]\n"
            "\nExamples:\n" +
            HelpExampleCli("getpeerinfo", "") + HelpExampleRpc("getpeerinfo", ""));
    }
    std::vector<CNodeStats> peers;
    EnsureConnman().GetNodeStats(peers);
    UniValue result(UniValue::VARR);
    for (const CNodeStats& peer : peers) result.push_back(PeerToJSON(peer));
    return result;
}

static UniValue getnettotals(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getnettotals\n"
            "\nReturns the traffic of the network.\n"
            "\nResult:\n"
            "{\n"
            "  \"totalbytesrecv\" : n,   (numeric) The bytes received\n"
            "  \"totalbytessent\" : n,   (numeric) The bytes sent\n"
            "  \"timemillis\" : t,       (numeric) The time in milliseconds since 1970\n"
            "  \"uploadtarget\" : {\n"
            "    \"timeframe\" : n,                 (numeric) The length of a cycle in seconds\n"
            "    \"target\" : n,                    (numeric) The most bytes to send in it, 0 for "
            "no "
            "limit\n"
            "    \"target_reached\" : xx,           (boolean) Whether they are sent\n"
            "    \"serve_historical_blocks\" : xx,  (boolean) Whether peers still get old blocks\n"
            "    \"bytes_left_in_cycle\" : n,       (numeric) The bytes left\n"
            "    \"time_left_in_cycle\" : n         (numeric) The seconds left\n"
            "  }\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getnettotals", "") + HelpExampleRpc("getnettotals", ""));
    }
    const CConnman& connman = EnsureConnman();
    UniValue target(UniValue::VOBJ);
    PushKey(target, "timeframe", connman.GetMaxOutboundTimeframe());
    PushKey(target, "target", connman.GetMaxOutboundTarget());
    PushKey(target, "target_reached", connman.OutboundTargetReached(false));
    PushKey(target, "serve_historical_blocks", !connman.OutboundTargetReached(true));
    PushKey(target, "bytes_left_in_cycle", connman.GetOutboundTargetBytesLeft());
    PushKey(target, "time_left_in_cycle", connman.GetMaxOutboundTimeLeftInCycle());

    UniValue result(UniValue::VOBJ);
    PushKey(result, "totalbytesrecv", connman.GetTotalBytesRecv());
    PushKey(result, "totalbytessent", connman.GetTotalBytesSent());
    PushKey(result, "timemillis", GetTimeMillis());
    PushKey(result, "uploadtarget", target);
    return result;
}

static UniValue getnetworkinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getnetworkinfo\n"
            "\nReturns this node's place in the network.\n"
            "\nResult:\n"
            "{\n"
            "  \"version\" : n,               (numeric) The version of this program\n"
            "  \"subversion\" : \"xxxx\",       (string) Its name and version, as peers see it\n"
            "  \"protocolversion\" : n,       (numeric) The protocol version\n"
            "  \"localservices\" : \"xxxx\",    (string) What we offer to peers\n"
            "  \"localrelay\" : xx,           (boolean) Whether we want to hear of transactions\n"
            "  \"timeoffset\" : n,            (numeric) The network's clock less ours in seconds\n"
            "  \"networkactive\" : xx,        (boolean) Whether networking is on\n"
            "  \"connections\" : n,           (numeric) The number of peers\n"
            "  \"networks\" : [               (array) The kinds of network\n"
            "  {\n"
            "    \"name\" : \"xxxx\",           (string) ipv4, ipv6 or onion\n"
            "    \"limited\" : xx,            (boolean) Whether -onlynet excludes it\n"
            "    \"reachable\" : xx,          (boolean) Whether it can be reached\n"
            "    \"proxy\" : \"host:port\",     (string) The proxy, or nothing\n"
            "    \"proxy_randomize_credentials\" : xx  (boolean) Whether each connection has its "
            "own "
            "credentials there\n"
            "  }\n"
            "  ,...\n"
            "  ],\n"
            "  \"relayfee\" : x.xxxxxxxx,     (numeric) The least fee for 1000 bytes, in " +
            CURRENCY_UNIT +
            "\n"
            "  \"localaddresses\" : [         (array) Our addresses\n"
            "  {\n"
            "    \"address\" : \"xxxx\",        (string) The address\n"
            "    \"port\" : n,                (numeric) The port\n"
            "    \"score\" : n                (numeric) How sure we are of it\n"
            "  }\n"
            "  ,...\n"
            "  ],\n"
            "  \"warnings\" : \"...\"           (string) Warnings\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getnetworkinfo", "") + HelpExampleRpc("getnetworkinfo", ""));
    }
    LOCK(cs_main);
    UniValue result(UniValue::VOBJ);
    PushKey(result, "version", CLIENT_VERSION);
    PushKey(result, "subversion", strSubVersion);
    PushKey(result, "protocolversion", PROTOCOL_VERSION);
    if (g_connman) PushKey(result, "localservices", ServicesText(g_connman->GetLocalServices()));
    PushKey(result, "localrelay", fRelayTxes.load());
    PushKey(result, "timeoffset", GetTimeOffset());
    if (g_connman) {
        PushKey(result, "networkactive", g_connman->GetNetworkActive());
        PushKey(result, "connections", g_connman->GetNodeCount(CConnman::CONNECTIONS_ALL));
    }
    PushKey(result, "networks", NetworksToJSON());
    PushKey(result, "relayfee", ValueFromAmount(minRelayTxFee.GetFeePerK()));
    PushKey(result, "localaddresses", LocalAddressesToJSON());
    PushKey(result, "warnings", GetWarnings("statusbar"));
    return result;
}

static UniValue addnode(const UniValue& params, bool fHelp)
{
    const std::string command = params.size() == 2 ? params[1].get_str() : "";
    if (fHelp || (command != "add" && command != "remove" && command != "onetry")) {
        throw std::runtime_error(
            "addnode \"node\" \"add|remove|onetry\"\n"
            "\nAdds a node to the list of those to stay connected to, removes it, or tries to "
            "connect "
            "to it once.\n"
            "\nArguments:\n"
            "1. \"node\"       (string, required) The name or address, with or without a port\n"
            "2. \"command\"    (string, required) add, remove or onetry\n"
            "\nExamples:\n" +
            HelpExampleCli("addnode", "\"192.168.0.6:5553\" \"onetry\"") +
            HelpExampleRpc("addnode", "\"192.168.0.6:5553\", \"onetry\""));
    }
    CConnman& connman = EnsureConnman();
    const std::string& node = params[0].get_str();
    if (command == "onetry") {
        connman.OpenNetworkConnection(CAddress(), nullptr, node.c_str());
    } else if (command == "add") {
        if (!connman.AddNode(node)) {
            throw JSONRPCError(RPC_CLIENT_NODE_ALREADY_ADDED, "Error: Node already added");
        }
    } else if (!connman.RemoveAddedNode(node)) {
        throw JSONRPCError(RPC_CLIENT_NODE_NOT_ADDED, "Error: Node has not been added.");
    }
    return NullUniValue;
}

static UniValue disconnectnode(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "disconnectnode \"node\"\n"
            "\nDisconnects a peer.\n"
            "\nArguments:\n"
            "1. \"node\"    (string, required) The peer's address as getpeerinfo shows it\n"
            "\nExamples:\n" +
            HelpExampleCli("disconnectnode", "\"192.168.0.6:5553\"") +
            HelpExampleRpc("disconnectnode", "\"192.168.0.6:5553\""));
    }
    if (!EnsureConnman().DisconnectNode(params[0].get_str())) {
        throw JSONRPCError(RPC_CLIENT_NODE_NOT_CONNECTED, "Node not found in connected nodes");
    }
    return NullUniValue;
}

static UniValue getaddednodeinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 1 || params.size() > 2) {
        throw std::runtime_error(
            "getaddednodeinfo dummy ( \"node\" )\n"
            "\nReturns the nodes that were added with addnode, without those of onetry.\n"
            "\nArguments:\n"
            "1. dummy       (boolean, required) Ignored\n"
            "2. \"node\"      (string, optional) Show only this node\n"
            "\nResult:\n"
            "[\n"
            "  {\n"
            "    \"addednode\" : \"xxxx\",        (string) The node as it was added\n"
            "    \"connected\" : xx,            (boolean) Whether it is connected\n"
            "    \"addresses\" : [              (array) Its connection\n"
            "       {\n"
            "         \"address\" : \"xxxx\",     (string) The address\n"
            "         \"connected\" : \"xxxx\"    (string) inbound or outbound\n"
            "       }\n"
            "     ]\n"
            "  }\n"
            "  ,...\n"
            "]\n"
            "\nExamples:\n" +
            HelpExampleCli("getaddednodeinfo", "true") +
            HelpExampleRpc("getaddednodeinfo", "true, \"192.168.0.201\""));
    }
    std::vector<AddedNodeInfo> nodes = EnsureConnman().GetAddedNodeInfo();
    if (params.size() > 1) {
        const std::string& wanted = params[1].get_str();
        std::erase_if(nodes,
                      [&](const AddedNodeInfo& node) { return node.strAddedNode != wanted; });
        if (nodes.empty()) {
            throw JSONRPCError(RPC_CLIENT_NODE_NOT_ADDED, "Error: Node has not been added.");
        }
    }
    UniValue result(UniValue::VARR);
    for (const AddedNodeInfo& node : nodes) {
        UniValue addresses(UniValue::VARR);
        if (node.fConnected) {
            UniValue address(UniValue::VOBJ);
            PushKey(address, "address", node.resolvedAddress.ToString());
            PushKey(address, "connected", node.fInbound ? "inbound" : "outbound");
            addresses.push_back(address);
        }
        UniValue entry(UniValue::VOBJ);
        PushKey(entry, "addednode", node.strAddedNode);
        PushKey(entry, "connected", node.fConnected);
        PushKey(entry, "addresses", addresses);
        result.push_back(entry);
    }
    return result;
}

// Adds or removes the ban of an address or of a subnet.
template <typename Target>
static void ChangeBan(CConnman& connman, const Target& target, const UniValue& params, bool add)
{
    if (!add) {
        if (!connman.Unban(target)) throw JSONRPCError(RPC_MISC_ERROR, "Error: Unban failed");
        return;
    }
    if (connman.IsBanned(target)) {
        throw JSONRPCError(RPC_CLIENT_NODE_ALREADY_ADDED, "Error: IP/Subnet already banned");
    }
    const int64_t banTime = params.size() > 2 && !params[2].isNull() ? params[2].get_int64() : 0;
    const bool absolute = params.size() == 4 && params[3].isTrue();
    if (absolute && banTime > 0 && banTime <= GetTime()) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Error: The end of the ban is in the past");
    }
    connman.Ban(target, BanReasonManuallyAdded, banTime, absolute);
}

static UniValue setban(const UniValue& params, bool fHelp)
{
    const std::string command = params.size() >= 2 ? params[1].get_str() : "";
    if (fHelp || (command != "add" && command != "remove")) {
        throw std::runtime_error(
            "setban \"ip(/netmask)\" \"add|remove\" (bantime) (absolute)\n"
            "\nBans an address or a subnet, or takes the ban back.\n"
            "\nArguments:\n"
            "1. \"ip(/netmask)\"    (string, required) The address, or a subnet as address/bits or "
            "address/netmask\n"
            "2. \"command\"         (string, required) add or remove\n"
            "3. bantime           (numeric, optional) The length of the ban in seconds, or its end "
            "in "
            "seconds since 1970; 0 or less for the default of 24 hours or of -bantime\n"
            "4. absolute          (boolean, optional) Whether the time is the end\n"
            "\nExamples:\n" +
            HelpExampleCli("setban", "\"192.168.0.6\" \"add\" 86400") +
            HelpExampleRpc("setban", "\"192.168.0.0/24\", \"add\", 86400"));
    }
    CConnman& connman = EnsureConnman();
    const std::string& text = params[0].get_str();
    CNetAddr address;
    CSubNet subnet;
    const bool isSubnet = text.find('/') != std::string::npos;
    const bool valid = isSubnet ? LookupSubNet(text.c_str(), subnet) && subnet.IsValid()
                                : LookupHost(text.c_str(), address, false) && address.IsValid();
    if (!valid) throw JSONRPCError(RPC_CLIENT_NODE_ALREADY_ADDED, "Error: Invalid IP/Subnet");
    if (isSubnet) {
        ChangeBan(connman, subnet, params, command == "add");
    } else {
        ChangeBan(connman, address, params, command == "add");
    }
    return NullUniValue;
}

static UniValue listbanned(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "listbanned\n"
            "\nReturns all banned addresses and subnets.\n"
            "\nResult:\n"
            "[\n"
            "  {\n"
            "    \"address\" : \"xxxx\",      (string) The subnet\n"
            "    \"banned_until\" : ttt,    (numeric) The end of the ban in seconds since 1970\n"
            "    \"ban_created\" : ttt,     (numeric) Its beginning\n"
            "    \"ban_reason\" : \"xxxx\"    (string) The reason\n"
            "  }\n"
            "  ,...\n"
            "]\n"
            "\nExamples:\n" +
            HelpExampleCli("listbanned", "") + HelpExampleRpc("listbanned", ""));
    }
    banmap_t bans;
    EnsureConnman().GetBanned(bans);
    UniValue result(UniValue::VARR);
    for (const auto& [subnet, ban] : bans) {
        UniValue entry(UniValue::VOBJ);
        PushKey(entry, "address", subnet.ToString());
        PushKey(entry, "banned_until", ban.nBanUntil);
        PushKey(entry, "ban_created", ban.nCreateTime);
        PushKey(entry, "ban_reason", ban.ReasonText());
        result.push_back(entry);
    }
    return result;
}

static UniValue clearbanned(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "clearbanned\n"
            "\nTakes back all bans.\n"
            "\nExamples:\n" +
            HelpExampleCli("clearbanned", "") + HelpExampleRpc("clearbanned", ""));
    }
    EnsureConnman().ClearBanned();
    return NullUniValue;
}

static UniValue setnetworkactive(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "setnetworkactive true|false\n"
            "Disable/enable all p2p network activity.");
    }
    CConnman& connman = EnsureConnman();
    connman.SetNetworkActive(params[0].get_bool());
    return connman.GetNetworkActive();
}

static const CRPCCommand commands[] = {
    {"network", "getnetworkinfo", getnetworkinfo, true},
    {"network", "addnode", addnode, true},
    {"network", "disconnectnode", disconnectnode, true},
    {"network", "getaddednodeinfo", getaddednodeinfo, true, {.json = At(0)}},
    {"network", "getconnectioncount", getconnectioncount, true},
    {"network", "getnettotals", getnettotals, true},
    {"network", "getpeerinfo", getpeerinfo, true},
    {"network", "ping", ping, true},
    {"network", "setban", setban, true, {.json = At(2, 3)}},
    {"network", "listbanned", listbanned, true},
    {"network", "clearbanned", clearbanned, true},
    {"network", "setnetworkactive", setnetworkactive, true, {.json = At(0)}},
};
static const RPCCommandRegistration registration(commands);
