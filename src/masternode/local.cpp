#include "masternode/local.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/local.h"
#include "connections/role.h"
#include "consensus/blockspacing.h"
#include "consensus/chainparams.h"
#include "consensus/collateral.h"
#include "keys/message_signer.h"
#include "masternode/broadcast.h"
#include "masternode/config.h"
#include "masternode/list.h"
#include "masternode/ping.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/translation.h"
#include "validation/lookups.h"
#include "wallet/balances.h"
#include "wallet/masternode.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

CActiveMasternode activeMasternode;

namespace
{
constexpr const char* NOT_LISTED = "Masternode not in masternode list";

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
    return pwalletMain->IsLocked() ? "Wallet is locked" : nullptr;
}

std::vector<COutPoint> GetWalletCollaterals()
{
    LOCK2(cs_main, pwalletMain->cs_wallet);
    std::vector<COutput> coins;
    pwalletMain->AvailableCoins(coins, {.type = ONLY_1000});
    std::vector<COutPoint> collaterals;
    for (const COutput& coin : coins) collaterals.emplace_back(coin.tx->GetHash(), coin.i);
    return collaterals;
}

// Whether masternode.conf or the list gives the collateral to another key than ours.
bool BelongsToAnother(const COutPoint& collateral)
{
    masternode_info_t listed;
    if (mnodeman.GetMasternodeInfo(collateral, listed) &&
        !activeMasternode.IsOwnKey(listed.pubKeyMasternode)) {
        return true;
    }
    return std::ranges::any_of(masternodeConfig.entryList(), [&](const auto& entry) {
        CKey key;
        CPubKey pubkey;
        return entry.GetOutPoint() == collateral &&
               !(CMessageSigner::GetKeysFromSecret(entry.strPrivKey, key, pubkey) &&
                 activeMasternode.IsOwnKey(pubkey));
    });
}

// Whether this is the only node of a regression-test network, where its masternode may run unheard.
// A connection to itself, which tells whether it can be reached, is never made fully.
bool IsOnlyNode(const CConnman& connman)
{
    return IsRegressionTestNetwork() && mnodeman.size() < 2 &&
           std::ranges::none_of(connman.CopyNodeVector(), [](const CNodeRef& peer) {
               return CConnman::NodeFullyConnected(peer.get());
           });
}

bool IsUnheard(const CConnman& connman)
{
    return connman.GetNodeCount(CConnman::CONNECTIONS_ALL) == 0 && !IsOnlyNode(connman);
}

void FreezeInWallet(const COutPoint& collateral)
{
    if (!pwalletMain) return;
    LOCK2(cs_main, pwalletMain->cs_wallet);
    if (pwalletMain->IsMine(CTxIn(collateral)) == MINE_SPENDABLE) {
        pwalletMain->setFrozenCoins.insert(collateral);
    }
}
}  // namespace

CActiveMasternode::Snapshot CActiveMasternode::GetSnapshot() const
{
    LOCK(csShared);
    return shared;
}

bool CActiveMasternode::IsOwnKey(const CPubKey& key) const
{
    return fMasterNode && key == pubKeyMasternode;
}

void CActiveMasternode::NoteDoubt(const CNode& peer)
{
    if (peer.fInbound) return;
    LOCK(csShared);
    doubts.now.insert(peer.id);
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
    nAnnouncedTime = 0;
    doubts = {};
    shared = {};
    nOwnPingTime = 0;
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

void CActiveMasternode::SetStarted(const masternode_info_t& own)
{
    const COutPoint& collateral = own.vin.prevout;
    fPingEnabled = true;
    {
        LOCK(csShared);
        // The listed ping may come from the last run, whose clock was fast.
        nOwnPingTime = std::max(GetAdjustedTime(), own.nLastPingTime);
    }
    SetCollateral(collateral);
    SetState(STARTED);
    FreezeInWallet(collateral);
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
    if (!IsRegressionTestNetwork() && !IsBlockchainSynced()) {
        SetState(SYNC_IN_PROCESS);
        LogPrintMessage("CActiveMasternode::ManageState -- %s: %s\n", GetStateString(),
                        GetStatus());
        return;
    }
    if (GetSnapshot().nLocalState == SYNC_IN_PROCESS) SetState(INITIAL);
    LogPrintCategory("masternode", "CActiveMasternode::ManageState -- %s\n", DescribeProgress());

    if (nType == Type::UNKNOWN) ManageStateInitial(connman);
    if (nType != Type::UNKNOWN) {
        // An entry that is still listed needs no new announcement, in whichever wallet the
        // collateral is.
        ManageStateRemote();
        if (GetSnapshot().nLocalState != STARTED) ManageStateLocal(connman);
    }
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

    masternode_info_t listed;
    if (!mnodeman.CheckOwnEntry(listed)) return Fail(STEP, NOT_LISTED);
    if (listed.nProtocolVersion != PROTOCOL_VERSION) return Fail(STEP, "Invalid protocol version");
    if (std::exchange(nAnnouncedTime, listed.sigTime) != listed.sigTime) {
        LOCK(csShared);
        doubts = {};
    }
    const Snapshot now = GetSnapshot();
    if (listed.addr != now.serviceAddress) {
        return Fail(STEP,
                    "Broadcasted IP doesn't match our external address. Make sure you issued a new "
                    "broadcast if IP of this masternode changed recently.");
    }
    if (!CMasternode::IsValidStateForAutoStart(listed.nState)) {
        return Fail(STEP, "Masternode in " + CMasternode::StateToString(listed.nState) + " state");
    }
    if (now.nLocalState == STARTED && now.collateralOutpoint == listed.vin.prevout) return;
    LogPrintMessage("CActiveMasternode::ManageStateRemote -- STARTED!\n");
    SetStarted(listed);
}

void CActiveMasternode::ManageStateLocal(CConnman& connman)
{
    constexpr const char* STEP = "ManageStateLocal";
    LogPrintCategory("masternode", "CActiveMasternode::ManageStateLocal -- %s\n",
                     DescribeProgress());
    if (const char* obstacle = GetWalletObstacle()) {
        LogPrintMessage("CActiveMasternode::ManageStateLocal -- %s: %s\n", GetStateString(),
                        obstacle);
        return;
    }
    const std::vector<COutPoint> collaterals = GetWalletCollaterals();
    if (collaterals.empty()) {
        // Not before, since the balance leaves out locked coins, and so every collateral.
        if (GetBalance(*pwalletMain) < MN_COLLATERAL_AMOUNT) {
            LogPrintMessage(
                "CActiveMasternode::ManageStateLocal -- %s: Wallet balance is < 1000 KOVA\n",
                GetStateString());
        }
        return;
    }
    const auto unclaimed = std::ranges::find_if_not(collaterals, BelongsToAnother);
    if (unclaimed == collaterals.end()) {
        return Fail(STEP, "Every collateral in this wallet belongs to another masternode");
    }
    COutPoint collateral;
    CPubKey pubKeyCollateral;
    CKey keyCollateral;
    if (!GetMasternodeOutpointAndKeys(*pwalletMain, collateral, pubKeyCollateral, keyCollateral,
                                      unclaimed->hash.ToString(), std::to_string(unclaimed->n))) {
        return;
    }
    nType = Type::LOCAL;
    SetCollateral(collateral);

    const int confirmations = GetUTXOConfirmations(collateral);
    if (confirmations < 0 ||
        confirmations < ConvertMasternodeConfirmationsByHeight(GetUTXOHeight(collateral),
                                                               Params().GetConsensus())) {
        SetState(INPUT_TOO_NEW);
        return Fail(STEP,
                    tinyformat::format(_("%s - %d confirmations"), GetStatus(), confirmations),
                    INPUT_TOO_NEW);
    }
    // Before that the list may lack the masternode to which the collateral belongs, and no peer
    // would hear the announcement.
    if (!IsFullySynced() && !IsOnlyNode(connman)) return SetState(SYNC_IN_PROCESS);
    if (IsUnheard(connman)) {
        return Fail(STEP, "There are no connections, so nobody would hear of its start");
    }

    CMasternodeBroadcast broadcast;
    std::string error;
    if (!CMasternodeBroadcast::Create(collateral, GetSnapshot().serviceAddress, keyCollateral,
                                      pubKeyCollateral, privKeyMasternode, pubKeyMasternode, error,
                                      broadcast)) {
        return Fail(STEP, "Error creating mastenode broadcast: " + error);
    }

    LogPrintMessage("CActiveMasternode::ManageStateLocal -- Update Masternode List\n");
    error = mnodeman.UpdateMasternodeList(broadcast, connman);
    if (!error.empty()) return Fail(STEP, error);
    SetStarted(broadcast.GetInfo());
    mnodeman.NotifyMasternodeUpdates(connman);
    LogPrintMessage("CActiveMasternode::ManageStateLocal -- Relay broadcast, collateral=%s\n",
                    collateral.ToStringShort());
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
    masternode_info_t listed;
    if (!mnodeman.GetMasternodeInfo(collateral, listed) || !IsOwnKey(listed.pubKeyMasternode)) {
        return Fail("SendMasternodePing", NOT_LISTED);
    }
    // The other nodes judge by the pings that reach them, and take none once a new start is due.
    if (listed.nState == CMasternode::MASTERNODE_NEW_START_REQUIRED || IsUnheard(connman)) {
        return;
    }

    CMasternodePing ping(collateral);
    const int64_t now = GetAdjustedTime();
    {
        LOCK(csShared);
        ping.nPingSentinelVersion = nReportedSentinelVersion;
        ping.fSentinelCurrent = std::abs(now - nLastSentinelPingTime) < MN_WATCHDOG_MAX_SECONDS;
    }
    // By its own clock, from which the others read the time: a wrong one would else confirm itself.
    if (!ping.Sign(GetTime(), privKeyMasternode, pubKeyMasternode)) {
        LogPrintMessage(
            "CActiveMasternode::SendMasternodePing -- ERROR: Couldn't sign Masternode Ping\n");
        return;
    }
    if (mnodeman.IsMasternodePingedWithin(collateral, MN_MIN_PING_SECONDS, ping.sigTime)) {
        LogPrintMessage(
            "CActiveMasternode::SendMasternodePing -- Too early to send Masternode Ping\n");
        return;
    }
    const size_t nPeers = connman.GetNodeCount(CConnman::CONNECTIONS_OUT);
    {
        LOCK(csShared);
        doubts = {.before = std::move(doubts.now), .nPeersPinged = nPeers};
        nOwnPingTime = ping.sigTime;
    }
    mnodeman.SetMasternodeLastPing(collateral, ping);
    LogPrintMessage("CActiveMasternode::SendMasternodePing -- Relaying ping, collateral=%s\n",
                    collateral.ToStringShort());
    ping.Relay(connman);
}
