// The list's traffic with peers: broadcasts, pings, and requests for entries in both directions.

#include "chain/synchooks.h"
#include "masternode/list.h"

#include "chain/chain.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "keys/message_signer.h"
#include "masternode/local.h"
#include "masternode/mixinghooks.h"
#include "masternode/sync.h"
#include "messages/extensions.h"
#include "messages/itemrequests.h"
#include "messages/netfulfilled.h"
#include "messages/peerstate.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/time.h"

#include <algorithm>

namespace
{
// How long a peer is not asked, and may not ask, for the same thing again.
constexpr int UBEG_UPDATE_SECONDS = 3 * 60 * 60;
// The same for one entry.
constexpr int ENTRY_UPDATE_SECONDS = 60;
// After so many requests for single entries all of them are forgotten.
constexpr uint64_t MAX_ENTRY_REQUESTS = 50000;
// So long a broadcast stays before another may replace it.
constexpr int LEAST_STAY_SECONDS = 30;
// So many entries are told again in one go; the others follow a minute later.
constexpr size_t MAX_TOLD_ENTRIES = 9;
// A masternode's address counts as this old in the address manager.
constexpr int ADDRESS_PENALTY_SECONDS = 2 * 60 * 60;

bool IsPrivateOrLocal(const CNetAddr& addr)
{
    return addr.IsRFC1918() || addr.IsLocal();
}

bool AreListRequestsLimited(const CNode& node)
{
    return IsMainNetwork() && !IsPrivateOrLocal(node.addr);
}

// Whether the time is yet to come. One further ahead than the period comes from a clock that was
// fast.
bool IsTooSoon(int64_t nAskAgain, int nPeriod)
{
    const int64_t nWait = SecondsBetween(GetTime(), nAskAgain);
    return nWait > 0 && nWait <= nPeriod;
}

// Reads an item that the peer may have been asked for.
template <typename Item>
Item ReadItem(InvType type, CNode* pfrom, CDataStream& vRecv)
{
    Item item;
    vRecv >> item;
    itemRequests.Finish(pfrom->id, CInv(type, item.GetHash()));
    return item;
}

// Unasked: a peer that lists another broadcast of the same second takes no interest in the hash.
void Send(CNode* to, const CMasternodeBroadcast& mnb, CConnman& connman)
{
    connman.PushMessageWithVersionAndFlag(to, 0, 0, NetMsgType::MNANNOUNCE, mnb);
}

void SendToAll(const CMasternodeBroadcast& mnb, CConnman& connman)
{
    connman.ForEachNode([&](CNode* node) {
        if (CConnman::NodeFullyConnected(node)) Send(node, mnb, connman);
    });
}

void LogStep(const CMasternodeBroadcast& mnb, const char* before, const char* after)
{
    LogPrintCategory("masternode",
                     "CMasternodeMan::CheckMnbAndUpdateMasternodeList -- %smasternode=%s%s\n",
                     before, mnb.vin.prevout.ToStringShort(), after);
}
}  // namespace

void RegisterMasternodeListHandlers()
{
    RegisterMessageHandler(
        PeerService::MASTERNODES,
        {NetMsgType::MNANNOUNCE, NetMsgType::MNPING, NetMsgType::UBEG, NetMsgType::MNVERIFY},
        std::bind_front(&CMasternodeMan::ProcessMessage, &mnodeman));
    for (const InvType type :
         {MSG_MASTERNODE_ANNOUNCE, MSG_MASTERNODE_PING, MSG_MASTERNODE_VERIFY}) {
        RegisterInventoryType(type, {std::bind_front(&CMasternodeMan::HaveItem, &mnodeman),
                                     std::bind_front(&CMasternodeMan::ServeItem, &mnodeman)});
    }
}

void CMasternodeMan::ProcessMessage(CNode* pfrom, const std::string& strCommand, CDataStream& vRecv,
                                    CConnman& connman)
{
    if (fLiteMode) return;
    if (strCommand == NetMsgType::MNANNOUNCE) {
        ProcessBroadcast(
            pfrom, ReadItem<CMasternodeBroadcast>(MSG_MASTERNODE_ANNOUNCE, pfrom, vRecv), connman);
    } else if (strCommand == NetMsgType::MNPING) {
        ProcessPing(pfrom, ReadItem<CMasternodePing>(MSG_MASTERNODE_PING, pfrom, vRecv), connman);
    } else if (strCommand == NetMsgType::UBEG) {
        ProcessListRequest(pfrom, vRecv, connman);
    } else if (strCommand == NetMsgType::MNVERIFY) {
        ProcessVerification(
            pfrom, ReadItem<CMasternodeVerification>(MSG_MASTERNODE_VERIFY, pfrom, vRecv), connman);
    }
}

bool CMasternodeMan::HaveItem(const CInv& inv) const
{
    LOCK(cs);
    if (inv.type == MSG_MASTERNODE_PING) return mapSeenPings.contains(inv.hash);
    if (inv.type == MSG_MASTERNODE_VERIFY) return mapSeenVerifications.contains(inv.hash);
    // Another peer's copy may have the ping that ours lacks.
    const auto seen = mapSeenBroadcasts.find(inv.hash);
    return seen != mapSeenBroadcasts.end() && seen->second.mnb.HasPingSinceBroadcast() &&
           !seen->second.fDoubted && !HasOpenRecoveryRequest(inv.hash);
}

bool CMasternodeMan::ServeItem(const CInv& inv, CNode* pto, CConnman& connman) const
{
    const auto serve = [&](const auto& seen, const char* command, auto getItem) {
        const auto record = seen.find(inv.hash);
        if (record == seen.end()) return false;
        connman.PushMessageWithVersionAndFlag(pto, 0, 0, command,
                                              std::invoke(getItem, record->second));
        return true;
    };
    LOCK(cs);
    if (inv.type == MSG_MASTERNODE_PING) {
        return serve(mapSeenPings, NetMsgType::MNPING, std::identity());
    }
    if (inv.type == MSG_MASTERNODE_VERIFY) {
        return serve(mapSeenVerifications, NetMsgType::MNVERIFY, std::identity());
    }
    return serve(mapSeenBroadcasts, NetMsgType::MNANNOUNCE, &SeenBroadcast::mnb);
}

// --- Broadcasts ---

void CMasternodeMan::ProcessBroadcast(CNode* pfrom, const CMasternodeBroadcast& mnb,
                                      CConnman& connman)
{
    LogPrintCategory(
        "jposinfo", "JPOS_Message:processmsg:from:%s,mn:%s,status:%d,mnodeman size:%d\n",
        pfrom->addr.ToString(), mnb.addr.ToString(), masternodeSync.GetStage(), size());
    if (!IsBlockchainSynced()) return;
    LogPrintCategory("masternode", "MNANNOUNCE -- Masternode announce, masternode=%s\n",
                     mnb.vin.prevout.ToStringShort());

    int nDos = 0;
    if (CheckMnbAndUpdateMasternodeList(pfrom, mnb, nDos, connman)) {
        connman.AddNewAddress(CAddress(mnb.addr, NODE_NETWORK), pfrom->addr,
                              ADDRESS_PENALTY_SECONDS);
    } else if (nDos > 0) {
        PunishPeer(pfrom->id, nDos);
    }
    NotifyMasternodeUpdates(connman);
}

bool CMasternodeMan::CheckMnbAndUpdateMasternodeList(CNode* pfrom, CMasternodeBroadcast mnb,
                                                     int& nDos, CConnman& connman)
{
    // The sequence is hashed but not signed: a relay could give one broadcast any number of names.
    mnb.vin.nSequence = CTxIn::SEQUENCE_FINAL_VALUE;
    const Acceptance result = AcceptBroadcast(pfrom, mnb, nDos, connman);
    // This node has been started from another wallet.
    if (result == Acceptance::ACCEPTED_OURS) activeMasternode.ManageState(connman);
    return result != Acceptance::REFUSED;
}

CMasternodeMan::Acceptance CMasternodeMan::AcceptBroadcast(CNode* pfrom, CMasternodeBroadcast& mnb,
                                                           int& nDos, CConnman& connman)
{
    LOCK2(cs_main, cs);
    nDos = 0;
    LogStep(mnb, "", "");
    const auto seen = mapSeenBroadcasts.find(mnb.GetHash());
    if (seen != mapSeenBroadcasts.end() && !mnb.fRecoveryReply) {
        seen->second.fDoubted = false;
        // The owner may have signed two in one second, which share the hash.
        if (mnb.GetSignedText() == seen->second.mnb.GetSignedText()) {
            AcceptRepeat(pfrom, mnb, seen->second, connman);
            return Acceptance::ACCEPTED;
        }
    }
    LogStep(mnb, "", " new");
    if (!mnb.SimpleCheck(nDos)) {
        LogStep(mnb, "SimpleCheck() failed, ", "");
        return Acceptance::REFUSED;
    }
    CMasternode* pmn = Find(mnb.vin.prevout);
    if (!pmn) return AcceptNewEntry(mnb, nDos, connman);
    const CMasternodeBroadcast listed(*pmn);
    if (pfrom && listed.IsNewerThan(mnb)) Send(pfrom, listed, connman);
    return AcceptUpdate(*pmn, mnb, nDos, connman);
}

void CMasternodeMan::AcceptRepeat(CNode* pfrom, const CMasternodeBroadcast& mnb,
                                  SeenBroadcast& seen, CConnman& connman)
{
    LogStep(mnb, "", " seen");
    // It is about two pings from needing a new start: the synchronisation should wait for those.
    if (SecondsBetween(seen.nTime, GetTime()) >
        MN_NEW_START_REQUIRED_SECONDS - 2 * MN_MIN_PING_SECONDS) {
        LogStep(mnb, "", " seen update");
        seen.nTime = GetTime();
        masternodeSync.BumpStageTime("CMasternodeMan::CheckMnbAndUpdateMasternodeList - seen");
    }
    if (pfrom) CountRecoveryReply(*pfrom, mnb, seen.mnb);

    // A relay that gave the first copy an old ping must not keep the masternode down.
    CMasternode* pmn = Find(mnb.vin.prevout);
    if (pmn && !pmn->HasPingSinceBroadcast() && mnb.HasOwnPing()) {
        mnb.lastPing.CheckAndUpdate(pmn, true, connman);
        if (pmn->HasPingSinceBroadcast()) mnb.Relay(connman);
    }
}

// An owner can sign any number of broadcasts, and each costs every node.
bool CMasternodeMan::MustWait(const CMasternode& mn, const CMasternodeBroadcast& mnb)
{
    if (!HasNewBroadcast(mn)) return false;
    CMasternodeBroadcast& waiting =
        waitingBroadcasts.try_emplace(mn.vin.prevout, mnb).first->second;
    if (mnb.IsNewerThan(waiting)) waiting = mnb;
    return true;
}

bool CMasternodeMan::HasNewBroadcast(const CMasternode& mn) const
{
    const auto seen = mapSeenBroadcasts.find(mn.GetBroadcastHash());
    return seen != mapSeenBroadcasts.end() &&
           GetSteadyTime() - seen->second.nFirstTime < LEAST_STAY_SECONDS;
}

void CMasternodeMan::AcceptWaitingBroadcasts(CConnman& connman)
{
    std::vector<CMasternodeBroadcast> due;
    {
        LOCK(cs);
        std::erase_if(waitingBroadcasts, [&](const auto& waiting) {
            const CMasternode* pmn = FindEntry(waiting.first);
            if (pmn && HasNewBroadcast(*pmn)) return false;
            due.push_back(waiting.second);
            return true;
        });
    }
    int nDos;
    for (const CMasternodeBroadcast& mnb : due) {
        CheckMnbAndUpdateMasternodeList(nullptr, mnb, nDos, connman);
    }
    if (!due.empty()) NotifyMasternodeUpdates(connman);
}

void CMasternodeMan::TellAgain(const COutPoint& outpoint)
{
    LOCK(cs);
    if (std::ranges::count(entriesToTell, outpoint) == 0) entriesToTell.push_back(outpoint);
}

void CMasternodeMan::TellOfEntries(CConnman& connman)
{
    LOCK(cs);
    const auto end = entriesToTell.begin() + std::min(entriesToTell.size(), MAX_TOLD_ENTRIES);
    for (auto outpoint = entriesToTell.begin(); outpoint != end; ++outpoint) {
        const CMasternode* pmn = FindEntry(*outpoint);
        if (pmn) SendToAll(CMasternodeBroadcast(*pmn), connman);
    }
    entriesToTell.erase(entriesToTell.begin(), end);
}

CMasternodeMan::Acceptance CMasternodeMan::AcceptUpdate(CMasternode& mn,
                                                        const CMasternodeBroadcast& mnb, int& nDos,
                                                        CConnman& connman)
{
    const uint256 hashOld = mn.GetBroadcastHash();
    if (!mnb.Update(&mn, nDos, connman)) {
        LogStep(mnb, "Update() failed, ", "");
        return Acceptance::REFUSED;
    }
    const bool fApplied = RememberIfApplied(mnb, mn, hashOld);
    if (fApplied && mnb.GetHash() == hashOld) SendToAll(mnb, connman);
    return fApplied && mn.IsOurs() && mn.nProtocolVersion == PROTOCOL_VERSION
               ? Acceptance::ACCEPTED_OURS
               : Acceptance::ACCEPTED;
}

CMasternodeMan::Acceptance CMasternodeMan::AcceptNewEntry(CMasternodeBroadcast& mnb, int& nDos,
                                                          CConnman& connman)
{
    const std::string name = mnb.vin.prevout.ToStringShort();
    if (!mnb.CheckOutpoint(nDos)) {
        LogPrintMessage(
            "CMasternodeMan::CheckMnbAndUpdateMasternodeList -- Rejected Masternode "
            "entry: %s  addr=%s\n",
            name, mnb.addr.ToString());
        return Acceptance::REFUSED;
    }
    Add(CMasternode(mnb));
    masternodeSync.BumpStageTime("CMasternodeMan::CheckMnbAndUpdateMasternodeList - new");

    const bool fOurs = mnb.IsOurs();
    if (fOurs && mnb.nProtocolVersion != PROTOCOL_VERSION) {
        LogPrintMessage(
            "CMasternodeMan::CheckMnbAndUpdateMasternodeList -- wrong PROTOCOL_VERSION, "
            "re-activate your MN: message nProtocolVersion=%d  PROTOCOL_VERSION=%d\n",
            mnb.nProtocolVersion, PROTOCOL_VERSION);
        return Acceptance::REFUSED;
    }
    RememberBroadcast(mnb);
    mnb.Relay(connman);
    if (!fOurs) return Acceptance::ACCEPTED;
    LogPrintMessage(
        "CMasternodeMan::CheckMnbAndUpdateMasternodeList -- Got NEW Masternode entry: "
        "masternode=%s  sigTime=%lld  addr=%s\n",
        name, mnb.sigTime, mnb.addr.ToString());
    return Acceptance::ACCEPTED_OURS;
}

// --- Pings ---

void CMasternodeMan::ProcessPing(CNode* pfrom, const CMasternodePing& mnp, CConnman& connman)
{
    if (!IsBlockchainSynced()) return;
    const COutPoint& outpoint = mnp.vin.prevout;
    LogPrintCategory("masternode", "MNPING -- Masternode ping, masternode=%s\n",
                     outpoint.ToStringShort());
    if (HaveItem(CInv(MSG_MASTERNODE_PING, mnp.GetHash()))) return;
    LogPrintCategory("masternode", "MNPING -- Masternode ping, masternode=%s new\n",
                     outpoint.ToStringShort());

    LOCK2(cs_main, cs);
    CMasternode* pmn = Find(outpoint);
    if (mnp.CheckAndUpdate(pmn, false, connman)) {
        if (IsFullySynced() && mnp.IsFromTip()) {
            AddTimeData(outpoint.ToStringShort(), GetPeerClockOffset(mnp.sigTime));
        }
        return;
    }
    // A masternode that still pings although it needs a new start may have had one.
    if (pmn && !pmn->IsNewStartRequired() && mnp.IsSignedBy(pmn->pubKeyMasternode)) return;
    AskForMN(pfrom, outpoint, connman);
    if (!CMessageSigner::FitsSomeKey(mnp.vchSig, mnp.GetSignedText())) Misbehaving(pfrom->id, 33);
}

// --- Requests of peers ---

void CMasternodeMan::ProcessListRequest(CNode* pfrom, CDataStream& vRecv, CConnman& connman)
{
    if (!IsFullySynced()) {
        LogPrintMessage("JPOS_Message:UBGE is syncing\n");
        return;
    }
    CTxIn vin;
    vRecv >> vin;
    LogPrintCategory("masternode", "UBEG -- Masternode list, masternode=%s\n",
                     vin.prevout.ToStringShort());
    if (!(vin == CTxIn())) {
        SendEntry(pfrom, vin);
    } else if (!AreListRequestsLimited(*pfrom) ||
               MayGive(*pfrom, NetMsgType::UBEG, UBEG_UPDATE_SECONDS)) {
        SendList(pfrom, connman);
    } else {
        LogPrintMessage("JPOS_Warning:UBGE peer already asked me for the list,peer:%s\n",
                        pfrom->addr.ToString());
    }
}

void CMasternodeMan::SendList(CNode* pto, CConnman& connman)
{
    LOCK(cs);
    int32_t nCount = 0;
    for (const auto& [outpoint, mn] : mapMasternodeEntries) nCount += AnnounceEntry(pto, mn);
    connman.PushMessageWithVersionAndFlag(pto, 0, 0, NetMsgType::SYNCSTATUSCOUNT,
                                          int32_t{MASTERNODE_SYNC_LIST}, nCount);
    LogPrintMessage("UBEG -- Sent %d Masternode invs to peer %d\n", nCount, pto->id);
    LogPrintMessage("JPOS_Message:UBGE -- Sent %d Masternode invs to peer %d(%s)\n", nCount,
                    pto->id, pto->addr.ToString());
}

void CMasternodeMan::SendEntry(CNode* pto, const CTxIn& vin)
{
    LOCK(cs);
    const CMasternode* pmn = FindEntry(vin.prevout);
    if (pmn && pmn->IsOurs()) activeMasternode.NoteDoubt(*pto);
    if (pmn && pmn->vin == vin && AnnounceEntry(pto, *pmn)) {
        LogPrintMessage("UBEG -- Sent 1 Masternode inv to peer %d\n", pto->id);
        LogPrintMessage("JPOS_Message:UBGE:Sent 1 Masternode inv to peer,%s\n",
                        pmn->addr.ToString());
    } else {
        LogPrintCategory("masternode", "UBEG -- No invs sent to peer %d\n", pto->id);
    }
}

// False for an entry that is not passed on.
bool CMasternodeMan::AnnounceEntry(CNode* pto, const CMasternode& mn)
{
    if (IsPrivateOrLocal(mn.addr)) {
        LogPrintMessage("JPOS_Warning:UBGE ip is local:%s\n", mn.addr.ToString());
        return false;
    }
    if (mn.IsUpdateRequired()) {
        LogPrintMessage("JPOS_Warning:UBGE no need update:%d\n", mn.nState);
        return false;
    }
    LogPrintCategory("masternode", "UBEG -- Sending Masternode entry: masternode=%s  addr=%s\n",
                     mn.vin.prevout.ToStringShort(), mn.addr.ToString());
    const uint256 hashBroadcast = mn.GetBroadcastHash();
    if (!mapSeenBroadcasts.contains(hashBroadcast)) RememberBroadcast(CMasternodeBroadcast(mn));
    pto->PushInventory(CInv(MSG_MASTERNODE_ANNOUNCE, hashBroadcast));
    if (mn.lastPing.IsEmpty()) return true;
    RememberPing(mn.lastPing);
    pto->PushInventory(CInv(MSG_MASTERNODE_PING, mn.lastPing.GetHash()));
    return true;
}

// --- Our requests ---

void CMasternodeMan::UbegUpdate(CNode* pnode, CConnman& connman)
{
    LOCK(cs);
    int64_t& nAskAgain = mPeersWeAskedForList[pnode->addr];
    if (AreListRequestsLimited(*pnode) && IsTooSoon(nAskAgain, UBEG_UPDATE_SECONDS)) {
        LogPrintMessage(
            "CMasternodeMan::UbegUpdate -- we already asked %s for the list; skipping...\n",
            pnode->addr.ToString());
        return;
    }
    connman.PushMessageWithVersionAndFlag(pnode, 0, 0, NetMsgType::UBEG, CTxIn());
    nAskAgain = GetTime() + UBEG_UPDATE_SECONDS;
    LogPrintCategory("masternode", "CMasternodeMan::UbegUpdate -- asked %s for the list\n",
                     pnode->addr.ToString());
}

void CMasternodeMan::AskForMN(CNode* pnode, const COutPoint& outpoint, CConnman& connman)
{
    // Without an outpoint it would be a request for the whole list.
    if (!pnode || outpoint.IsNull()) return;
    LOCK(cs);
    // Another broadcast of the same second has the same hash.
    if (const CMasternode* pmn = FindEntry(outpoint)) {
        const auto seen = mapSeenBroadcasts.find(pmn->GetBroadcastHash());
        if (seen != mapSeenBroadcasts.end()) seen->second.fDoubted = true;
    }
    // Strangers choose the outpoints. What is forgotten may be asked for again too soon, no more.
    if (++nMissingEntries % MAX_ENTRY_REQUESTS == 0) mEntriesWeAskedFor.clear();
    std::map<CNetAddr, int64_t>& asked = mEntriesWeAskedFor[outpoint];
    const auto last = asked.find(pnode->addr);
    const char* text;
    if (asked.empty()) {
        text =
            "CMasternodeMan::AskForMN -- Asking peer %s for missing masternode entry for the "
            "first time: %s\n";
    } else if (last != asked.end()) {
        if (IsTooSoon(last->second, ENTRY_UPDATE_SECONDS)) return;
        text =
            "CMasternodeMan::AskForMN -- Asking same peer %s for missing masternode entry "
            "again: %s\n";
    } else {
        text = "CMasternodeMan::AskForMN -- Asking new peer %s for missing masternode entry: %s\n";
    }
    LogPrintMessage(text, pnode->addr.ToString(), outpoint.ToStringShort());
    asked[pnode->addr] = GetTime() + ENTRY_UPDATE_SECONDS;
    connman.PushMessageWithVersionAndFlag(pnode, 0, 0, NetMsgType::UBEG, CTxIn(outpoint));
}

void CMasternodeMan::AskForEntriesOfOthers(CConnman& connman)
{
    LOCK2(cs_main, cs);
    for (const auto& [outpoint, mn] : mapMasternodeEntries) {
        if (!mn.IsFromFastClock()) continue;
        for (const CNodeRef& node : connman.CopyNodeVector()) {
            if (CConnman::NodeFullyConnected(node.get())) AskForMN(node.get(), outpoint, connman);
        }
    }
}

void CMasternodeMan::ProcessMasternodeConnections(CConnman& connman)
{
    if (IsRegressionTestNetwork()) return;
    // A copy, because mixing is not asked under the node list's lock.
    for (const CNodeRef& node : connman.CopyNodeVector()) {
        if (!node->fMasternode || IsMixingWithMasternode(node->addr)) continue;
        LogPrintMessage("Closing Masternode connection: peer=%d, addr=%s\n", node->id,
                        node->addr.ToString());
        node->fDisconnect = true;
    }
}
