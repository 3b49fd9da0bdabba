#include "masternode/local.h"

#include "chain/chain.h"
#include "connections/local.h"
#include "connections/net.h"
#include "consensus/blockspacing.h"
#include "consensus/chainparams.h"
#include "masternode/broadcast.h"
#include "masternode/list.h"
#include "masternode/ping.h"
#include "masternode/sync.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/process.h"
#include "util/translation.h"
#include "validation/lookups.h"
#include "validation/payees.h"
#include "wallet/wallet.h"

#include <cstdlib>

CActiveMasternode activeMasternode;

namespace
{
constexpr const char* NOT_LISTED = "Masternode not in masternode list";

int RequiredConfirmations(int height)
{
    return ConvertMasternodeConfirmationsByHeight(height, Params().GetConsensus());
}

std::string DescribeWrongPort(int port)
{
    return tinyformat::format(IsMainNetwork()
                                  ? "Invalid port: %u - only %d is supported on mainnet."
                                  : "Invalid port: %u - %d is only supported on mainnet.",
                              port, GetMainNetworkPort());
}

// Why the wallet cannot announce a masternode, or null.
const char* GetWalletObstacle()
{
    if (!pwalletMain) return "Wallet not available";
    if (pwalletMain->IsLocked()) return "Wallet is locked";
    // A collateral is itself among the locked coins.
    if (pwalletMain->GetBalance() + pwalletMain->GetLockedBalance() < MN_COLLATERAL_AMOUNT) {
        return "Wallet balance is < 1000 KOVA";
    }
    return nullptr;
}

struct OwnCollateral {
    COutPoint outpoint;
    CPubKey pubkey;
    CKey key;

    bool Find() { return pwalletMain->GetMasternodeOutpointAndKeys(outpoint, pubkey, key); }
};
}  // namespace

bool GetOwnCollateral(COutPoint& collateral, CKeyID& owner)
{
    collateral = activeMasternode.GetCollateralOutpoint();
    masternode_info_t listed;
    if (!mnodeman.GetMasternodeInfo(collateral, listed)) return false;
    owner = listed.collateralKeyID;
    return true;
}

CActiveMasternode::Snapshot CActiveMasternode::GetSnapshot() const
{
    LOCK(csShared);
    return shared;
}

bool CActiveMasternode::IsOwnKey(const CPubKey& key) const
{
    return fMasterNode && key == pubKeyMasternode;
}

std::string CActiveMasternode::GetStateString() const
{
    switch (GetSnapshot().nLocalState) {
        case INITIAL:
            return "INITIAL";
        case SYNC_IN_PROCESS:
            return "SYNC_IN_PROCESS";
        case INPUT_TOO_NEW:
            return "INPUT_TOO_NEW";
        case NOT_CAPABLE:
            return "NOT_CAPABLE";
        case STARTED:
            return "STARTED";
    }
    return "UNKNOWN";
}

std::string CActiveMasternode::GetStatus() const
{
    const Snapshot now = GetSnapshot();
    switch (now.nLocalState) {
        case INITIAL:
            return "Node just started, not yet activated";
        case SYNC_IN_PROCESS:
            return "Sync in progress. Must wait until sync is complete to start Masternode";
        case INPUT_TOO_NEW: {
            LOCK(cs_main);
            return tinyformat::format("Masternode input must have at least %d confirmations",
                                      RequiredConfirmations(chainActive.Height()));
        }
        case NOT_CAPABLE:
            return "Not capable masternode: " + now.strNotCapableText;
        case STARTED:
            return "Masternode successfully started";
    }
    return "Unknown";
}

bool CActiveMasternode::UpdateSentinelPing(int version)
{
    const int64_t now = GetAdjustedTime();
    LOCK(csShared);
    nReportedSentinelVersion = version;
    nLastSentinelPingTime = now;
    return true;
}

void CActiveMasternode::Clear()
{
    LOCK2(csPass, csShared);
    nType = Type::UNKNOWN;
    fPingEnabled = false;
    shared = {};
    nLastSentinelPingTime = 0;
    nReportedSentinelVersion = 0;
}

void CActiveMasternode::SetState(State state)
{
    LOCK(csShared);
    shared.nLocalState = state;
}

void CActiveMasternode::SetCollateral(const COutPoint& collateral)
{
    LOCK(csShared);
    shared.collateralOutpoint = collateral;
}

void CActiveMasternode::SetStarted(const COutPoint& collateral)
{
    fPingEnabled = true;
    SetCollateral(collateral);
    SetState(STARTED);
}

void CActiveMasternode::Fail(const char* step, const std::string& reason, State state)
{
    {
        LOCK(csShared);
        shared.nLocalState = state;
        shared.strNotCapableText = reason;
    }
    LogPrintMessage("CActiveMasternode::%s -- %s: %s\n", step, GetStateString(), reason);
}

std::string CActiveMasternode::DescribeProgress() const
{
    const char* type = nType == Type::LOCAL    ? "LOCAL"
                       : nType == Type::REMOTE ? "REMOTE"
                                               : "UNKNOWN";
    return tinyformat::format("status = %s, type = %s, pinger enabled = %d", GetStatus(), type,
                              fPingEnabled);
}

void CActiveMasternode::Restart(CConnman& connman)
{
    LOCK(csPass);
    if (GetSnapshot().nLocalState == STARTED) return;
    SetState(INITIAL);
    ManageState(connman);
}

void CActiveMasternode::ManageState(CConnman& connman)
{
    LogPrintCategory("masternode", "CActiveMasternode::ManageState -- Start\n");
    if (!fMasterNode) {
        LogPrintCategory("masternode",
                         "CActiveMasternode::ManageState -- Not a masternode, returning\n");
        return;
    }
    LOCK(csPass);
    // Entering our own announcement into the list leads here again.
    if (fInPass) return;
    struct PassMark {
        bool& inPass;
        ~PassMark() { inPass = false; }
    } mark{fInPass = true};
    RunPass(connman);
}

void CActiveMasternode::RunPass(CConnman& connman)
{
    if (!IsRegressionTestNetwork() && !masternodeSync.IsBlockchainSynced()) {
        SetState(SYNC_IN_PROCESS);
        LogPrintMessage("CActiveMasternode::ManageState -- %s: %s\n", GetStateString(),
                        GetStatus());
        return;
    }
    if (GetSnapshot().nLocalState == SYNC_IN_PROCESS) SetState(INITIAL);
    LogPrintCategory("masternode", "CActiveMasternode::ManageState -- %s\n", DescribeProgress());

    if (nType == Type::UNKNOWN) ManageStateInitial(connman);
    // An entry that is still listed needs no new announcement, whoever holds the collateral.
    if (nType != Type::UNKNOWN) ManageStateRemote();
    if (nType == Type::LOCAL && GetSnapshot().nLocalState != STARTED) ManageStateLocal(connman);
    SendMasternodePing(connman);
}

void CActiveMasternode::ManageStateInitial(CConnman& connman)
{
    LogPrintCategory("masternode", "CActiveMasternode::ManageStateInitial -- %s\n",
                     DescribeProgress());
    if (const std::string obstacle = CheckReachable(connman); !obstacle.empty()) {
        return Fail("ManageStateInitial", obstacle);
    }
    nType = Type::REMOTE;

    if (const char* obstacle = GetWalletObstacle()) {
        LogPrintMessage("CActiveMasternode::ManageStateInitial -- %s: %s\n", GetStateString(),
                        obstacle);
        return;
    }
    if (OwnCollateral own; own.Find()) {
        SetCollateral(own.outpoint);
        nType = Type::LOCAL;
    }
    LogPrintCategory("masternode", "CActiveMasternode::ManageStateInitial -- End %s\n",
                     DescribeProgress());
}

std::string CActiveMasternode::CheckReachable(CConnman& connman)
{
    if (!fListen) {
        return "Masternode must accept connections from outside. Make sure listen configuration "
               "option is not overwritten by some another parameter.";
    }

    CService address;
    const auto seenFrom = [&address](const CNetAddr* peer) {
        return GetLocal(address, peer) && CMasternode::IsValidNetAddr(address);
    };
    if (!seenFrom(nullptr)) {
        const std::vector<CNodeRef> peers = connman.CopyNodeVector();
        if (peers.empty()) {
            return "Can't detect valid external address. Will retry when there are some "
                   "connections available.";
        }
        if (std::ranges::none_of(peers, [&](const CNodeRef& peer) {
                return peer->addr.IsIPv4() && seenFrom(&peer->addr);
            })) {
            return "Can't detect valid external address. Please consider using the externalip "
                   "configuration option if problem persists. Make sure to use IPv4 address only.";
        }
    }
    {
        LOCK(csShared);
        shared.serviceAddress = address;
    }
    if (!IsMasternodePortAllowed(address.GetPort())) return DescribeWrongPort(address.GetPort());

    LogPrintMessage(
        "CActiveMasternode::ManageStateInitial -- Checking inbound connection to '%s'\n",
        address.ToString());
    if (!connman.ConnectNode(CAddress(address, NODE_NETWORK), nullptr, true)) {
        return "Could not connect to " + address.ToString();
    }
    return "";
}

void CActiveMasternode::ManageStateRemote()
{
    constexpr const char* STEP = "ManageStateRemote";
    LogPrintCategory(
        "masternode",
        "CActiveMasternode::ManageStateRemote -- Start %s, pubKeyMasternode.GetID() = %s\n",
        DescribeProgress(), pubKeyMasternode.GetID().ToString());

    mnodeman.CheckMasternode(pubKeyMasternode, true);
    masternode_info_t listed;
    if (!mnodeman.GetMasternodeInfo(pubKeyMasternode, listed)) return Fail(STEP, NOT_LISTED);
    if (listed.nProtocolVersion != PROTOCOL_VERSION) return Fail(STEP, "Invalid protocol version");
    const Snapshot now = GetSnapshot();
    if (listed.addr != now.serviceAddress) {
        return Fail(STEP,
                    "Broadcasted IP doesn't match our external address. Make sure you issued a new "
                    "broadcast if IP of this masternode changed recently.");
    }
    if (!CMasternode::IsValidStateForAutoStart(listed.nState)) {
        return Fail(STEP, "Masternode in " + CMasternode::StateToString(listed.nState) + " state");
    }
    if (now.nLocalState == STARTED) return;
    LogPrintMessage("CActiveMasternode::ManageStateRemote -- STARTED!\n");
    SetStarted(listed.vin.prevout);
}

void CActiveMasternode::ManageStateLocal(CConnman& connman)
{
    constexpr const char* STEP = "ManageStateLocal";
    LogPrintCategory("masternode", "CActiveMasternode::ManageStateLocal -- %s\n",
                     DescribeProgress());
    OwnCollateral own;
    if (!own.Find()) return;
    SetCollateral(own.outpoint);

    const int confirmations = GetUTXOConfirmations(own.outpoint);
    if (confirmations < 0 || confirmations < RequiredConfirmations(GetUTXOHeight(own.outpoint))) {
        SetState(INPUT_TOO_NEW);
        return Fail(STEP,
                    tinyformat::format(_("%s - %d confirmations"), GetStatus(), confirmations),
                    INPUT_TOO_NEW);
    }
    {
        LOCK(pwalletMain->cs_wallet);
        pwalletMain->FreezeCoin(own.outpoint);
    }

    CMasternodeBroadcast broadcast;
    std::string error;
    if (!CMasternodeBroadcast::Create(own.outpoint, GetSnapshot().serviceAddress, own.key,
                                      own.pubkey, privKeyMasternode, pubKeyMasternode, error,
                                      broadcast)) {
        return Fail(STEP, "Error creating mastenode broadcast: " + error);
    }

    LogPrintMessage("CActiveMasternode::ManageStateLocal -- Update Masternode List\n");
    // The chain may have changed since the confirmations were counted.
    if (!mnodeman.UpdateMasternodeList(broadcast, connman)) return Fail(STEP, NOT_LISTED);
    SetStarted(own.outpoint);
    mnodeman.NotifyMasternodeUpdates(connman);
    LogPrintMessage("CActiveMasternode::ManageStateLocal -- Relay broadcast, collateral=%s\n",
                    own.outpoint.ToStringShort());
    broadcast.Relay(connman);
}

void CActiveMasternode::SendMasternodePing(CConnman& connman)
{
    if (!fPingEnabled) {
        LogPrintCategory("masternode",
                         "CActiveMasternode::SendMasternodePing -- %s: masternode ping service is "
                         "disabled, skipping...\n",
                         GetStateString());
        return;
    }
    const COutPoint collateral = GetCollateralOutpoint();
    if (!mnodeman.Has(collateral)) return Fail("SendMasternodePing", NOT_LISTED);

    CMasternodePing ping(collateral);
    const int64_t now = GetAdjustedTime();
    {
        LOCK(csShared);
        ping.nPingSentinelVersion = nReportedSentinelVersion;
        ping.fSentinelCurrent = std::abs(now - nLastSentinelPingTime) < MN_WATCHDOG_MAX_SECONDS;
    }
    if (!ping.Sign(privKeyMasternode, pubKeyMasternode)) {
        LogPrintMessage(
            "CActiveMasternode::SendMasternodePing -- ERROR: Couldn't sign Masternode Ping\n");
        return;
    }
    if (mnodeman.IsMasternodePingedWithin(collateral, MN_MIN_PING_SECONDS, ping.sigTime)) {
        LogPrintMessage(
            "CActiveMasternode::SendMasternodePing -- Too early to send Masternode Ping\n");
        return;
    }
    mnodeman.SetMasternodeLastPing(collateral, ping);
    LogPrintMessage("CActiveMasternode::SendMasternodePing -- Relaying ping, collateral=%s\n",
                    collateral.ToStringShort());
    ping.Relay(connman);
}
