// The connection manager: its settings and sockets first, its threads when everything else is up.
#include "chain/chain.h"
#include "connections/connman.h"
#include "connections/local.h"
#include "connections/torcontrol.h"
#include "connections/upnp.h"
#include "messages/peerlogic.h"
#include "net/netbase.h"
#include "node/notification.h"
#include "node/steps.h"
#include "util/args.h"
#include "util/options.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "util/version.h"
#include "zmq/interface.h"

#include <algorithm>
#include <memory>
#include <set>

namespace
{
constexpr int DEFAULT_PROXY_PORT = 9050;
constexpr int MAX_OUTBOUND = 8;

std::unique_ptr<PeerLogicValidation> peerLogic;
std::unique_ptr<CZMQNotificationInterface> publishers;
std::unique_ptr<CUBNotificationInterface> masternodeNotification;

bool SetUserAgent()
{
    constexpr size_t MAX_LENGTH = 256;
    const std::vector<std::string> comments = GetArgs("-uacomment");
    for (const std::string& comment : comments) {
        if (comment != SanitizeString(comment, SANITIZE_UA_COMMENT)) {
            return InitError(tinyformat::format(
                _("User Agent comment (%s) contains unsafe characters."), comment));
        }
    }
    strSubVersion = FormatSubVersion(CLIENT_NAME, CLIENT_VERSION, comments);
    if (strSubVersion.size() <= MAX_LENGTH) return true;
    return InitError(tinyformat::format(
        _("Total length of network version string (%i) exceeds maximum length (%i). Reduce the "
          "number or size of uacomments."),
        strSubVersion.size(), MAX_LENGTH));
}

bool LimitNetworks()
{
    const std::vector<std::string> names = GetArgs("-onlynet");
    if (names.empty()) return true;
    std::set<Network> wanted;
    for (const std::string& name : names) {
        const Network network = ParseNetwork(name);
        if (network == NET_UNROUTABLE) {
            return InitError(
                tinyformat::format(_("Unknown network specified in -onlynet: '%s'"), name));
        }
        wanted.insert(network);
    }
    for (const Network network : {NET_IPV4, NET_IPV6, NET_TOR}) {
        if (!wanted.count(network)) SetLimited(network);
    }
    return true;
}

bool SetWhitelist()
{
    for (const std::string& text : GetArgs("-whitelist")) {
        CSubNet subnet;
        if (!LookupSubNet(text.c_str(), subnet) || !subnet.IsValid()) {
            return InitError(
                tinyformat::format(_("Invalid netmask specified in -whitelist: '%s'"), text));
        }
        g_connman->AddWhitelistedRange(subnet);
    }
    return true;
}

proxyType ParseProxy(const std::string& text)
{
    return proxyType(LookupNumeric(text.c_str(), DEFAULT_PROXY_PORT),
                     GetBoolOption("-proxyrandomize"));
}

// Onion addresses are out of reach without a proxy.
bool SetProxies()
{
    SetLimited(NET_TOR);
    const std::string general = GetTextOption("-proxy");
    if (!general.empty() && general != "0") {
        const proxyType proxy = ParseProxy(general);
        if (!proxy.IsValid()) {
            return InitError(tinyformat::format(_("Invalid -proxy address: '%s'"), general));
        }
        for (const Network network : {NET_IPV4, NET_IPV6, NET_TOR}) SetProxy(network, proxy);
        SetNameProxy(proxy);
        SetLimited(NET_TOR, false);
    }

    const std::string onion = GetTextOption("-onion");
    if (onion == "0") {
        SetLimited(NET_TOR);
    } else if (!onion.empty()) {
        const proxyType proxy = ParseProxy(onion);
        if (!proxy.IsValid()) {
            return InitError(tinyformat::format(_("Invalid -onion address: '%s'"), onion));
        }
        SetProxy(NET_TOR, proxy);
        SetLimited(NET_TOR, false);
    }
    return true;
}

// A failure is shown, and only the last chance ends the start.
bool Bind(const CService& address, bool whitelisted = false)
{
    std::string error;
    return g_connman->BindListenPort(address, error, whitelisted) || InitError(error);
}

bool BindEverywhere()
{
    const auto bind = [](Network network, const char* any, std::string& error) {
        return !IsLimited(network) &&
               g_connman->BindListenPort(LookupNumeric(any, GetListenPort()), error);
    };
    std::string ignored;
    std::string error;
    const bool boundIPv6 = bind(NET_IPV6, "::", ignored);
    const bool boundIPv4 = bind(NET_IPV4, "0.0.0.0", error);
    if (boundIPv4 || boundIPv6) return true;
    if (!error.empty()) InitError(error);
    return false;
}

bool BindSockets()
{
    const std::vector<std::string> addresses = GetArgs("-bind");
    const std::vector<std::string> whitelisted = GetArgs("-whitebind");
    bool bound = false;
    if (addresses.empty() && whitelisted.empty()) bound = BindEverywhere();
    for (const std::string& text : addresses) {
        CService address;
        if (!Lookup(text.c_str(), address, GetListenPort(), false)) {
            return InitError(tinyformat::format(_("Cannot resolve -bind address: '%s'"), text));
        }
        bound |= Bind(address);
    }
    for (const std::string& text : whitelisted) {
        CService address;
        if (!Lookup(text.c_str(), address, 0, false)) {
            return InitError(
                tinyformat::format(_("Cannot resolve -whitebind address: '%s'"), text));
        }
        if (address.GetPort() == 0) {
            return InitError(
                tinyformat::format(_("Need to specify a port with -whitebind: '%s'"), text));
        }
        bound |= Bind(address, true);
    }
    return bound || InitError(_("Failed to listen on any port. Use -listen=0 if you want this."));
}

bool AddOwnAddresses()
{
    for (const std::string& text : GetArgs("-externalip")) {
        CService address;
        if (!Lookup(text.c_str(), address, GetListenPort(), fNameLookup) || !address.IsValid()) {
            return InitError(
                tinyformat::format(_("Cannot resolve -externalip address: '%s'"), text));
        }
        AddLocal(address, LOCAL_MANUAL);
    }
    return true;
}

int ChainHeight()
{
    LOCK(cs_main);
    return chainActive.Height();
}
}  // namespace

bool SetUpNetwork(StartUp&)
{
    assert(!g_connman);
    g_connman = std::make_unique<CConnman>();
    // Validation tells its listeners in the order of their registration.
    peerLogic = std::make_unique<PeerLogicValidation>(g_connman.get());
    RegisterValidationInterface(peerLogic.get());
    RegisterNodeSignals(GetNodeSignals());

    if (!SetUserAgent() || !LimitNetworks() || !SetWhitelist() || !SetProxies()) return false;
    fListen = GetBoolOption("-listen");
    fDiscover = GetBoolOption("-discover");
    fNameLookup = GetBoolOption("-dns");
    fRelayTxes = !GetBoolOption("-blocksonly");
    if (fListen && !BindSockets()) return false;
    if (!AddOwnAddresses()) return false;
    for (const std::string& node : GetArgs("-seednode")) g_connman->AddOneShot(node);

    publishers = CZMQNotificationInterface::CreateWithArguments();
    if (publishers) RegisterValidationInterface(publishers.get());
    masternodeNotification = std::make_unique<CUBNotificationInterface>(*g_connman);
    RegisterValidationInterface(masternodeNotification.get());

    constexpr uint64_t MEBIBYTE = 1048576;
    if (IsArgSet("-maxuploadtarget")) {
        g_connman->SetMaxOutboundTarget(GetNumberOption("-maxuploadtarget") * MEBIBYTE);
    }
    return true;
}

bool TellTip(StartUp&)
{
    masternodeNotification->InitializeCurrentBlockTip();
    return true;
}

void TellTipThatStands()
{
    masternodeNotification->TellTipThatStands();
}

bool StartNetwork(StartUp& start)
{
    if (GetBoolOption("-listenonion")) StartTorControl(start.threads, start.scheduler);
    Discover(start.threads);
    MapPort(GetBoolOption("-upnp"));

    CConnman::Options options;
    options.nLocalServices = start.localServices;
    options.nRelevantServices = NODE_NETWORK;
    options.nMaxConnections = start.maxConnections;
    options.nMaxOutbound = std::min(MAX_OUTBOUND, start.maxConnections);
    options.nMaxFeeler = 1;
    options.nBestHeight = ChainHeight();
    options.uiInterface = &uiInterface;
    options.nSendBufferMaxSize = 1000 * GetNumberOption("-maxsendbuffer");
    options.nReceiveFloodSize = 1000 * GetNumberOption("-maxreceivebuffer");
    options.nMaxWaitingBytes = 100000000;  // the process grows by twice as much
    std::string error;
    return g_connman->Start(start.scheduler, error, options) || InitError(error);
}

void InterruptNetwork()
{
    InterruptTorControl();
    if (g_connman) g_connman->Interrupt();
}

void StopNetwork()
{
    MapPort(false);
    if (!g_connman) return;
    UnregisterValidationInterface(peerLogic.get());
    // Joins the message thread, which may still be inside the listener.
    g_connman.reset();
    peerLogic.reset();
    UnregisterNodeSignals(GetNodeSignals());
}

void StopPublishers()
{
    if (!publishers) return;
    UnregisterValidationInterface(publishers.get());
    publishers.reset();
}

void StopMasternodeNotification()
{
    if (!masternodeNotification) return;
    UnregisterValidationInterface(masternodeNotification.get());
    masternodeNotification.reset();
}
