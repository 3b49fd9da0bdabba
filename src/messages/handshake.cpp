// The first messages of a connection, by which both sides decide whether they will talk.
#include <algorithm>
#include <array>

#include "chain/chain.h"
#include "connections/local.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "messages/alert.h"
#include "messages/handlers.h"
#include "messages/payloads.h"
#include "messages/peerstate.h"
#include "net/netbase.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "util/version.h"
#include "validation/tip.h"

namespace
{
// Versions that do not know the present rules. From g_nForbidOldVersionHeight on a peer whose user
// agent contains one of these texts is refused.
constexpr std::array g_versionVec{"Kova Core:2.5.0", "Kova Core:2.5.1"};

// What a peer says about itself.
struct VersionPayload {
    int32_t nVersion = 0;
    uint64_t nServices = 0;
    int64_t nTime = 0;
    CAddress addrMe;  // where it sees us
    CAddress addrFrom;
    uint64_t nNonce = 1;
    std::string strSubVer;
    int32_t nStartingHeight = -1;
    bool fRelay = true;

    // Older versions left the last fields away.
    void ReadFirst(CDataStream& s) { s >> nVersion >> nServices >> nTime >> addrMe; }
    void ReadRest(CDataStream& s)
    {
        if (!s.empty()) s >> addrFrom >> nNonce;
        if (!s.empty()) s >> LimitedString<256>(strSubVer);
        if (!s.empty()) s >> nStartingHeight;
        if (!s.empty()) s >> fRelay;
    }
};

void Reject(const PeerMessage& message, uint8_t nCode, const std::string& strReason)
{
    PushReject(&message.from, message.connman, INIT_PROTO_VERSION, message.command, nCode,
               strReason);
}

bool IsVersionRefused(const std::string& strSubVer)
{
    return g_nChainHeight >= g_nForbidOldVersionHeight &&
           std::ranges::any_of(g_versionVec, [&](const char* refused) {
               return strSubVer.find(refused) != std::string::npos;
           });
}

// Refuses peers that are of no use to us.
bool CheckVersion(const PeerMessage& message, const VersionPayload& version)
{
    CNode& from = message.from;
    if (from.nServicesExpected & ~version.nServices) {
        LogPrintCategory("net",
                         "peer=%d does not offer the expected services (%08x offered, %08x "
                         "expected); disconnecting\n",
                         from.id, version.nServices, uint64_t{from.nServicesExpected});
        Reject(message, REJECT_NONSTANDARD,
               tinyformat::format("Expected to offer services %08x",
                                  uint64_t{from.nServicesExpected}));
        return false;
    }
    if (version.nVersion < MIN_PEER_PROTO_VERSION) {
        LogPrintMessage("peer=%d using obsolete version %i; disconnecting\n", from.id,
                        version.nVersion);
        Reject(message, REJECT_OBSOLETE,
               tinyformat::format("Version must be %d or greater", MIN_PEER_PROTO_VERSION));
        return false;
    }
    return true;
}

bool CheckSubVersion(const PeerMessage& message, const VersionPayload& version)
{
    if (!IsVersionRefused(version.strSubVer)) return true;
    LogPrintMessage("peer=%d using sub version %s; disconnecting\n", message.from.id,
                    SanitizeString(version.strSubVer));
    Reject(message, REJECT_OBSOLETE,
           tinyformat::format("Sub version(%s) must be %s or greater", version.strSubVer,
                              FormatFullVersion()));
    return false;
}

void RecordVersion(const PeerMessage& message, const VersionPayload& version)
{
    CNode& from = message.from;
    from.nServices = static_cast<ServiceFlags>(version.nServices);
    {
        std::lock_guard lock(from.cs_stats);
        from.addrLocal = version.addrMe;
        from.strSubVer = version.strSubVer;
        from.cleanSubVer = SanitizeString(version.strSubVer);
    }
    from.nStartingHeight = version.nStartingHeight;
    from.fClient = !(version.nServices & NODE_NETWORK);
    {
        LOCK(from.cs_filter);
        from.fRelayTxes = version.fRelay;
    }
    from.SetSendVersion(std::min(version.nVersion, PROTOCOL_VERSION));
    from.nVersion = version.nVersion;

    LOCK(cs_main);
    SetPreferredDownload(GetNodeState(from.id),
                         (!from.fInbound || from.fWhitelisted) && !from.fOneShot && !from.fClient);
}

void AdvertiseOwnAddress(CNode& to, const CService& addrSeen)
{
    if (!fListen || IsInitialBlockDownload()) return;
    CAddress addr = GetLocalAddress(to);
    if (!addr.IsRoutable()) {
        if (!IsPeerAddrLocalGood(&to)) return;
        addr.SetIP(addrSeen);
    }
    LogPrintMessage("ProcessMessages: advertising address %s\n", addr.ToString());
    to.PushAddress(addr);
}
}  // namespace

void PushVersionMessage(CNode* pnode, CConnman& connman, int64_t nTime)
{
    // A peer that reached us through our proxy has no address that we could tell.
    const bool fTellAddress = pnode->addr.IsRoutable() && !IsProxy(pnode->addr);
    const CAddress addrYou =
        fTellAddress ? pnode->addr : CAddress(CService(), pnode->addr.nServices);
    const CAddress addrMe(CService(), pnode->nLocalServices);
    connman.PushMessageWithVersionAndFlag(
        pnode, INIT_PROTO_VERSION, 0, NetMsgType::VERSION, int32_t{PROTOCOL_VERSION},
        uint64_t{pnode->nLocalServices}, nTime, addrYou, addrMe, pnode->nLocalHostNonce,
        strSubVersion, int32_t{pnode->nMyStartingHeight}, fRelayTxes.load());

    const std::string strThem = fLogIPs ? ", them=" + addrYou.ToString() : "";
    LogPrintCategory("net", "send version message: version %d, blocks=%d, us=%s%s, peer=%d\n",
                     PROTOCOL_VERSION, pnode->nMyStartingHeight, addrMe.ToString(), strThem,
                     pnode->id);
}

bool HandleVersion(PeerMessage& message)
{
    CNode& from = message.from;
    CConnman& connman = message.connman;
    // A feeler wants to know only whether a node answers there.
    if (from.fFeeler) from.fDisconnect = true;
    if (from.nVersion != 0) {
        Reject(message, REJECT_DUPLICATE, "Duplicate version message");
        message.Punish(1);
        return false;
    }

    VersionPayload version;
    version.ReadFirst(message.payload);
    if (!from.fInbound) {
        connman.SetServices(from.addr, static_cast<ServiceFlags>(version.nServices));
    }
    if (!CheckVersion(message, version)) {
        from.fDisconnect = true;
        return false;
    }
    version.ReadRest(message.payload);
    if (!CheckSubVersion(message, version)) {
        from.fDisconnect = true;
        return false;
    }
    if (from.fInbound && !connman.CheckIncomingNonce(version.nNonce)) {
        LogPrintMessage("connected to self at %s, disconnecting\n", from.addr.ToString());
        from.fDisconnect = true;
        return true;
    }

    if (from.fInbound) {
        if (version.addrMe.IsRoutable()) SeenLocal(version.addrMe);
        PushVersionMessage(&from, connman, GetAdjustedTime());
    }
    connman.PushMessageWithVersionAndFlag(&from, INIT_PROTO_VERSION, 0, NetMsgType::VERACK);
    RecordVersion(message, version);

    if (!from.fInbound) {
        AdvertiseOwnAddress(from, version.addrMe);
        message.Reply(NetMsgType::GETADDR);
        from.fGetAddr = true;
        connman.MarkAddressGood(from.addr);
    }
    {
        LOCK(cs_mapAlerts);
        for (const auto& [hash, alert] : mapAlerts) alert.RelayTo(&from, connman);
    }

    LogPrintMessage("receive version message: %s: version %d, blocks=%d, us=%s, peer=%d%s\n",
                    SanitizeString(version.strSubVer), version.nVersion, version.nStartingHeight,
                    version.addrMe.ToString(), from.id,
                    fLogIPs ? ", peeraddr=" + from.addr.ToString() : "");
    const int64_t nTimeOffset = GetPeerClockOffset(version.nTime);
    from.nTimeOffset = nTimeOffset;
    // Strangers could set our clock.
    if (!from.fInbound && !from.fFeeler) AddTimeData(from.addr.ToStringIP(), nTimeOffset);
    return true;
}

bool HandleVerack(PeerMessage& message)
{
    CNode& from = message.from;
    from.nRecvVersion = std::min(from.nVersion.load(), PROTOCOL_VERSION);
    if (from.fNetworkNode) {
        LOCK(cs_main);
        GetNodeState(from.id).fCurrentlyConnected = true;
    }
    message.Reply(NetMsgType::SENDHEADERS);
    from.fSuccessfullyConnected = true;
    return true;
}
