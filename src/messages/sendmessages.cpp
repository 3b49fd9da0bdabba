// What this node says by itself: pings, addresses, announcements and requests.
#include <algorithm>

#include "chain/chain.h"
#include "connections/local.h"
#include "connections/relay.h"
#include "consensus/chainparams.h"
#include "crypto/hash.h"
#include "mempool/txmempool.h"
#include "messages/blocksync.h"
#include "messages/handlers.h"
#include "messages/headersync.h"
#include "messages/itemrequests.h"
#include "messages/payloads.h"
#include "messages/peerstate.h"
#include "messages/txrelay.h"
#include "net/timedata.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/random.h"
#include "util/time.h"
#include "validation/globals.h"
#include "validation/signals.h"
#include "validation/tip.h"

namespace
{
constexpr int64_t SECOND = 1000000;  // times are in microseconds

constexpr int64_t PING_INTERVAL = 120 * SECOND;
// Mean distances in seconds.
constexpr int AVG_LOCAL_ADDRESS_BROADCAST_INTERVAL = 34560;
constexpr int AVG_ADDRESS_BROADCAST_INTERVAL = 30;
constexpr int AVG_INVENTORY_BROADCAST_INTERVAL = 5;

// A seed that knows addresses answers with a delay of AVG_ADDRESS_BROADCAST_INTERVAL.
constexpr int64_t MAX_ONE_SHOT_TIME = 10 * AVG_ADDRESS_BROADCAST_INTERVAL * SECOND;

// Peers pass over what they hear while they are catching up. The other peers have asked long
// before.
constexpr int64_t OFFER_INTERVAL = 10 * SECOND;

constexpr size_t MAX_ADDR_IN_MESSAGE = 1000;
constexpr size_t MAX_BLOCKS_BY_HEADERS = 8;

constexpr int64_t BLOCK_STALLING_TIMEOUT = 2 * SECOND;
// For each second between two blocks, and for each other peer that also sends blocks.
constexpr int64_t BLOCK_DOWNLOAD_TIMEOUT = SECOND / 4;
constexpr int64_t BLOCK_DOWNLOAD_TIMEOUT_PER_PEER = SECOND / 8;

// One pass over one peer. From PunishIfDue() on everything needs cs_main.
class Sending
{
public:
    Sending(CNode& to, CConnman& connman) : to(to), connman(connman) {}

    void Run();

private:
    template <typename... Args>
    void Push(const char* command, const Args&... args)
    {
        connman.PushMessageWithVersionAndFlag(&to, 0, 0, command, args...);
    }
    // Sends a full list and starts a new one.
    template <typename T>
    void PushWhenFull(const char* command, std::vector<T>& list, size_t limit)
    {
        if (list.size() < limit) return;
        Push(command, list);
        list.clear();
    }

    void Ping();
    void PunishIfDue();
    void AdvertiseAddress();
    void SendAddresses();
    void SendRejects();
    void AskForDelayedHeaders();
    void AnnounceBlocks();
    bool CollectHeaders(const std::vector<uint256>& hashes, std::vector<HeaderEntry>& headers,
                        const CBlockIndex*& best);
    void AnnounceTip();
    void SendInventory();
    void RepeatOffers();
    void CheckBlockDownload();
    void RequestBlocks(std::vector<CInv>& requests);
    void RequestItems(std::vector<CInv>& requests);
    void PushRequests(std::vector<CInv>& requests, size_t limit);

    bool DoesBlockWait() const
    {
        LOCK(to.cs_vProcessMsg);
        return !to.vProcessMsg.empty() &&
               to.vProcessMsg.front().hdr.GetCommand() == NetMsgType::BLOCK;
    }
    // Whether the peer may be asked for blocks: others only while there is no preferred one. A new
    // node may know nobody but a seed.
    bool MayFetch() const
    {
        return state->fPreferredDownload || (nPreferredDownload == 0 && !to.fClient);
    }

    CNode& to;
    CConnman& connman;
    CNodeState* state = nullptr;
    int64_t now = 0;
};

void Sending::Run()
{
    if (to.fOneShot && to.nTimeConnected + MAX_ONE_SHOT_TIME < GetSteadyMicros()) {
        to.fDisconnect = true;
    }
    if (to.fDisconnect) return;
    if (to.fSuccessfullyConnected) Ping();

    // Validation may take long; the next peers do not wait for it.
    TRY_LOCK(cs_main, lock);
    if (!lock) return;
    state = &GetNodeState(to.id);
    now = GetSteadyMicros();
    PunishIfDue();
    SendRejects();
    // Its messages are handled from its "version" on, so it may owe us blocks already.
    if (!to.fSuccessfullyConnected) return CheckBlockDownload();
    AdvertiseAddress();
    SendAddresses();
    AskForHeaders(to, connman, MayFetch());
    AskForDelayedHeaders();
    if (!fImporting && !fReindex && !IsInitialBlockDownload()) {
        GetMainSignals().ResendWalletTransactions(nTimeBestReceived, &connman);
    }
    AnnounceBlocks();
    RepeatOffers();
    SendInventory();

    now = GetSteadyMicros();
    CheckBlockDownload();
    if (to.fDisconnect) return;
    std::vector<CInv> requests;
    RequestBlocks(requests);
    RequestItems(requests);
    PushRequests(requests, 1);
}

void Sending::Ping()
{
    const bool fDue =
        to.nPingNonceSent == 0 && to.nPingUsecStart + PING_INTERVAL < GetSteadyMicros();
    if (!to.fPingQueued && !fDue) return;
    uint64_t nonce = 0;
    while (nonce == 0) GetRandBytes(reinterpret_cast<unsigned char*>(&nonce), sizeof(nonce));
    to.fPingQueued = false;
    to.nPingUsecStart = GetSteadyMicros();
    to.nPingNonceSent = nonce;
    Push(NetMsgType::PING, nonce);
}

void Sending::AdvertiseAddress()
{
    if (IsInitialBlockDownload() || to.nNextLocalAddrSend >= now) return;
    AdvertiseLocal(&to);
    to.nNextLocalAddrSend = PoissonNextSend(now, AVG_LOCAL_ADDRESS_BROADCAST_INTERVAL);
}

void Sending::SendAddresses()
{
    if (to.nNextAddrSend >= now) return;
    to.nNextAddrSend = PoissonNextSend(now, AVG_ADDRESS_BROADCAST_INTERVAL);
    if (std::exchange(state->fAddressesAsked, false)) {
        for (const CAddress& addr : connman.GetAddresses()) to.PushAddress(addr);
    }
    std::vector<CAddress> batch;
    for (const CAddress& addr : to.vAddrToSend) {
        const std::vector<unsigned char> key = addr.GetKey();
        if (to.addrKnown.contains(key)) continue;
        to.addrKnown.insert(key);
        batch.push_back(addr);
        PushWhenFull(NetMsgType::ADDR, batch, MAX_ADDR_IN_MESSAGE);
    }
    to.vAddrToSend.clear();
    PushWhenFull(NetMsgType::ADDR, batch, 1);
}

void Sending::PunishIfDue()
{
    const bool fLeaves = std::exchange(state->fShouldLeave, false);
    if (fLeaves && !to.fWhitelisted) to.fDisconnect = true;
    if (!std::exchange(state->fShouldBan, false)) return;
    if (to.fWhitelisted) {
        LogPrintMessage("Warning: not punishing whitelisted peer %s!\n", to.addr.ToString());
        return;
    }
    to.fDisconnect = true;
    // Behind a gateway or a proxy all peers have the same address of this kind.
    if (!to.addr.IsRoutable()) {
        LogPrintMessage("Warning: not banning local peer %s!\n", to.addr.ToString());
    } else {
        connman.Ban(to.addr, BanReasonNodeMisbehaving);
    }
}

void Sending::SendRejects()
{
    for (const CBlockReject& reject : state->rejects) {
        PushReject(&to, connman, NetMsgType::BLOCK, reject.chRejectCode, reject.strRejectReason,
                   reject.hashBlock);
    }
    state->rejects.clear();
}

void Sending::AskForDelayedHeaders()
{
    if (MustNewBlocksWait(to)) return;
    std::vector<uint256> hashes;
    {
        LOCK(to.cs_inventory);
        hashes.swap(to.vBlockHashesFromINV);
    }
    for (const uint256& hash : hashes) {
        const CBlockIndex* best = GetBestHeader();
        LogPrintCategory("net", "process delayed getheaders (%d) to peer=%d\n", best->nHeight,
                         to.id);
        PushGetHeaders(&to, connman, best, hash);
    }
}

static bool PeerHasHeader(const CNodeState& state, const CBlockIndex* index)
{
    const auto isOn = [index](const CBlockIndex* tip) {
        return tip && tip->GetAncestor(index->nHeight) == index;
    };
    return isOn(state.pindexBestKnownBlock) || isOn(state.pindexBestHeaderSent);
}

void Sending::AnnounceBlocks()
{
    std::vector<uint256> hashes;
    {
        LOCK(to.cs_inventory);
        hashes.swap(to.vBlockHashesToAnnounce);
    }
    ProcessBlockAvailability(to.id);
    // The last block of a chain that stands still came before this node knew that it is the last.
    const bool fAnswers = state->fAnswerOwed && !IsCatchingUp();
    if (fAnswers) state->fAnswerOwed = false;
    if (hashes.empty() && !fAnswers) return;

    std::vector<HeaderEntry> headers;
    const CBlockIndex* best = nullptr;
    if (fAnswers || !state->fPreferHeaders || hashes.size() > MAX_BLOCKS_BY_HEADERS ||
        !CollectHeaders(hashes, headers, best)) {
        AnnounceTip();
        return;
    }
    if (headers.empty()) return;
    if (headers.size() > 1) {
        LogPrintCategory("net", "%s: %u headers, range (%s, %s), to peer=%d\n", "SendMessages",
                         headers.size(), hashes[hashes.size() - headers.size()].ToString(),
                         hashes.back().ToString(), to.id);
    } else {
        LogPrintCategory("net", "%s: sending header %s to peer=%d\n", "SendMessages",
                         hashes.back().ToString(), to.id);
    }
    Push(NetMsgType::HEADERS, headers);
    state->pindexBestHeaderSent = best;
}

// The headers that the peer lacks. False when they do not follow one another or do not connect to
// what it has.
bool Sending::CollectHeaders(const std::vector<uint256>& hashes, std::vector<HeaderEntry>& headers,
                             const CBlockIndex*& best)
{
    for (const uint256& hash : hashes) {
        const CBlockIndex* index = LookupBlockIndex(hash);
        if (!index || !chainActive.Contains(index) || (best && index->pprev != best)) return false;
        best = index;
        if (headers.empty()) {
            if (PeerHasHeader(*state, index)) continue;
            if (index->pprev && !PeerHasHeader(*state, index->pprev)) return false;
        }
        headers.push_back({pblocktree->ReadHeader(*index)});
    }
    return true;
}

// The last hash in the queue may be older: threads that connect blocks tell of them in any order.
void Sending::AnnounceTip()
{
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip || PeerHasHeader(*state, tip)) return;
    const uint256 hash = tip->GetBlockHash();
    to.PushInventory(CInv(MSG_BLOCK, hash));
    LogPrintCategory("net", "%s: sending inv peer=%d hash=%s\n", "SendMessages", to.id,
                     hash.ToString());
}

// A quarter of the transactions is announced at once, the rest waits: no peer can tell from the
// time where a transaction came from.
static bool IsAnnouncedAtOnce(const uint256& txid)
{
    static const uint256 salt = GetRandHash();
    uint256 salted;
    for (size_t i = 0; i < salted.size(); ++i) salted.data[i] = txid.data[i] ^ salt.data[i];
    return (Hash(salted.begin(), salted.end()).data[0] & 3) == 0;
}

// Peers keep few transactions whose parents they don't know, and forget the rest for good.
static bool KnowsParents(const CNode& peer, const uint256& txid)
{
    const CTransactionPtr tx = mempool.get(txid);
    return !tx || std::ranges::all_of(tx->vin, [&](const CTxIn& in) {
        return peer.filterInventoryKnown.contains(in.prevout.hash) ||
               !mempool.exists(in.prevout.hash);
    });
}

void Sending::SendInventory()
{
    std::vector<CInv>& delayed = state->vInventoryDelayed;
    std::vector<CInv> due;
    {
        LOCK(to.cs_inventory);
        const bool fTrickle = to.fWhitelisted || to.nNextInvSend < now;
        if (to.nNextInvSend < now) {
            to.nNextInvSend = PoissonNextSend(now, AVG_INVENTORY_BROADCAST_INTERVAL);
        }
        // Which ones wait is decided once, since there may be thousands for each peer.
        std::vector<CInv> items;
        if (fTrickle) items.swap(delayed);
        items.insert(items.end(), to.vInventoryToSend.begin(), to.vInventoryToSend.end());
        to.vInventoryToSend.clear();
        for (const CInv& inv : items) {
            if (inv.type == MSG_TX && to.filterInventoryKnown.contains(inv.hash)) continue;
            const bool fWaits = inv.type == MSG_TX && !fTrickle &&
                                (!IsAnnouncedAtOnce(inv.hash) || !KnowsParents(to, inv.hash));
            std::vector<CInv>& list = fWaits ? delayed : due;
            LogPrintCategory("net", "SendMessages -- queued inv%s: %s  index=%d peer=%d\n",
                             fWaits ? "(vInvWait)" : "", inv.ToString(), list.size(), to.id);
            list.push_back(inv);
            if (!fWaits) to.filterInventoryKnown.insert(inv.hash);
        }
    }
    for (size_t i = 0; i < due.size(); i += MAX_INV_TO_SEND) {
        const auto first = due.begin() + i;
        const std::vector<CInv> batch(first, first + std::min(MAX_INV_TO_SEND, due.size() - i));
        LogPrintCategory("net", "SendMessages -- pushing %sinv's: count=%d peer=%d\n",
                         batch.size() < MAX_INV_TO_SEND ? "tailing " : "", batch.size(), to.id);
        Push(NetMsgType::INV, batch);
    }
}

static bool IsOriginSecret(const uint256& txid)
{
    LOCK(mempool.cs_pool);
    const auto entry = mempool.mapTx.find(txid);
    return entry != mempool.mapTx.end() && IsOriginSecret(*entry);
}

void Sending::RepeatOffers()
{
    if (now < state->nNextOffers) return;
    state->nNextOffers = now + OFFER_INTERVAL;
    std::vector<CInv> items;
    for (const CInv& inv : GetOffersFor(to)) {
        const bool fAnnounced = WasAnnounced(to, inv.hash);
        // Who only passes it on tells all peers once, and none that come later.
        if ((fAnnounced || !IsOrdinaryOutbound(to)) && IsOriginSecret(inv.hash)) continue;
        if (!fAnnounced) {
            to.PushInventory(inv);
            continue;
        }
        items.push_back(inv);
        PushWhenFull(NetMsgType::INV, items, MAX_INV_TO_SEND);
    }
    PushWhenFull(NetMsgType::INV, items, 1);
}

void Sending::CheckBlockDownload()
{
    state->nBytesReceived = to.nRecvBytes;
    MeasureLine(connman.GetTotalBytesRecv());
    if (to.fDisconnect || state->vBlocksInFlight.empty() || IsDelivering(*state)) return;
    const bool fStalls =
        state->nStallingSince != 0 && state->nStallingSince < now - BLOCK_STALLING_TIMEOUT;
    const int nOthers = nPeersWithValidatedDownloads - (state->nBlocksInFlightValidHeaders > 0);
    const int64_t nTimeout = GetBlockSpacing(chainActive.Height()) *
                             (BLOCK_DOWNLOAD_TIMEOUT + nOthers * BLOCK_DOWNLOAD_TIMEOUT_PER_PEER);
    const bool fLate = now > state->nDownloadingSince + nTimeout && IsAnyAwaitedFrom(to.id);
    if (!fStalls && !fLate) return;
    if (HasArrived(*state, state->vBlocksInFlight.front().hash)) {
        state->nStallingSince = 0;
        state->nDownloadingSince = now;
        return;
    }
    to.fDisconnect = true;
    if (fStalls) {
        LogPrintMessage("Peer=%d is stalling block download, disconnecting\n", to.id);
        return;
    }
    LogPrintMessage("Timeout downloading block %s from peer=%d, disconnecting\n",
                    state->vBlocksInFlight.front().hash.ToString(), to.id);
    // The line may have become slower, and then no other peer will do better.
    nLineSpeed /= 2;
}

void Sending::PushRequests(std::vector<CInv>& requests, size_t limit)
{
    if (requests.size() < limit) return;
    Push(NetMsgType::GETDATA, requests);
    LogPrintCategory("net", "SendMessages -- GETDATA -- pushed size = %lu peer=%d\n",
                     requests.size(), to.id);
    requests.clear();
}

void Sending::RequestBlocks(std::vector<CInv>& requests)
{
    if (to.fClient || (!MayFetch() && IsInitialBlockDownload()) ||
        state->nBlocksInFlight >= MAX_BLOCKS_IN_TRANSIT_PER_PEER) {
        return;
    }
    // While its blocks come faster than they are handled, one request can name several.
    if (state->nBlocksInFlight > MAX_BLOCKS_IN_TRANSIT_PER_PEER / 2 && DoesBlockWait()) return;
    // Another peer may keep back even the header.
    if (const uint256 hash = state->hashLastUnknownBlock; IsHeldBack(hash, to.id)) {
        requests.emplace_back(MSG_BLOCK, hash);
        MarkBlockAsInFlight(to.id, hash, nullptr);
        if (state->nBlocksInFlight == MAX_BLOCKS_IN_TRANSIT_PER_PEER) return;
    }
    const bool fIdle = state->nBlocksInFlight == 0;
    NodeId nodeStaller;
    for (const CBlockIndex* index : FindNextBlocksToDownload(
             to.id, MAX_BLOCKS_IN_TRANSIT_PER_PEER - state->nBlocksInFlight, nodeStaller)) {
        const uint256 hash = index->GetBlockHash();
        requests.emplace_back(MSG_BLOCK, hash);
        MarkBlockAsInFlight(to.id, hash, index);
        LogPrintCategory("net", "Requesting block %s (%d) peer=%d\n", hash.ToString(),
                         index->nHeight, to.id);
    }
    if (!fIdle || nodeStaller == -1) return;
    CNodeState& staller = GetNodeState(nodeStaller);
    if (staller.nStallingSince != 0) return;
    staller.nStallingSince = now;
    LogPrintCategory("net", "Stall started peer=%d\n", nodeStaller);
}

void Sending::RequestItems(std::vector<CInv>& requests)
{
    // The first masternode announcements that come in are asked for even when they are known.
    static bool fAnnouncementsRequested = false;
    bool fAnnouncements = false;
    for (const CInv& inv : itemRequests.TakeDue(to.id)) {
        const bool fAlways = inv.type == MSG_MASTERNODE_ANNOUNCE && !fAnnouncementsRequested;
        fAnnouncements |= fAlways;
        if (!fAlways && AlreadyHave(inv)) {
            LogPrintCategory("net", "SendMessages -- GETDATA -- already have inv = %s peer=%d\n",
                             inv.ToString(), to.id);
            itemRequests.Forget(inv);
            continue;
        }
        LogPrintCategory("net", "SendMessages -- GETDATA -- requesting inv = %s peer=%d\n",
                         inv.ToString(), to.id);
        requests.push_back(inv);
        PushRequests(requests, MAX_INV_TO_SEND);
    }
    fAnnouncementsRequested |= fAnnouncements;
}
}  // namespace

void SendMessages(CNode* pto, CConnman& connman)
{
    Sending(*pto, connman).Run();
}
