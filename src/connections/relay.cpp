#include "connections/relay.h"

#include <algorithm>
#include <deque>
#include <map>
#include <ranges>

#include "connections/connman.h"
#include "connections/servicehooks.h"
#include "mempool/txmempool.h"
#include "primitives/transaction.h"
#include "util/time.h"
#include "validation/lockhooks.h"

namespace
{
constexpr int64_t RELAY_MEMORY = 15 * 60;  // seconds
// A peer can take and refuse a payment all the time, and the wallet stores each change. After so
// many it stays unsent.
constexpr int MAX_REFUSALS = 10000;
// Callers can come and go by the thousand while a payment waits.
constexpr size_t MAX_TAKERS = 100;
// Peers ask within seconds, and what waits for a block is also found in the pool. So a flood of
// transactions fills no more than this beside the pool.
constexpr size_t MAX_RELAY_BYTES = 64'000'000;
constexpr size_t ENTRY_BYTES = 256;  // beside the payload

CCriticalSection cs_mapRelay;
std::map<CInv, std::shared_ptr<const CDataStream>> mapRelay;
size_t relayBytes = 0;
std::deque<std::pair<int64_t, CInv>> vRelayExpiration;  // one for every call

CCriticalSection cs_offers;
struct Offer {
    uint64_t number;
    // Peers that asked for it and did not refuse it, and whether this node chose them.
    std::map<NodeId, bool> takers;
    int64_t nRefusals = 0;  // of the last taker
};
std::map<uint256, Offer> offers;
uint64_t nOffers = 0;

// Gives the item to announce, which peers can then ask for.
CInv PrepareRelay(const CTransaction& tx)
{
    CInv inv(MSG_TX, tx.GetHash());
    CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
    if (GetMixingBroadcast(inv.hash, payload)) {
        inv.type = MSG_UBTX;
    } else {
        payload << tx;
        if (HasTxLockRequest(inv.hash)) inv.type = MSG_TXLOCK_REQUEST;
    }
    RememberRelayed(inv, std::move(payload));
    return inv;
}

bool WantsToHearOf(const CTransaction& tx, CNode& peer)
{
    if (!peer.fRelayTxes) return false;
    LOCK(peer.cs_filter);
    return peer.pfilter->IsRelevantAndUpdate(tx);
}

bool IsOfferedTo(CNode& peer, const uint256& txid, const std::map<NodeId, bool>& takers)
{
    if (takers.empty()) return true;
    // Whoever has it from others asks for nothing, and would learn who pays.
    const int nEnough = WasAnnounced(peer, txid) ? 1 : 2;
    return IsOrdinaryOutbound(peer) &&
           std::ranges::count(std::views::values(takers), true) < nEnough;
}
}  // namespace

bool WasAnnounced(CNode& peer, const uint256& txid)
{
    LOCK(peer.cs_inventory);
    return peer.filterInventoryKnown.contains(txid) ||
           std::ranges::count(peer.vInventoryToSend, txid, &CInv::hash) > 0;
}

void RememberRelayed(const CInv& inv, CDataStream payload)
{
    const int64_t now = GetSteadyTime();
    LOCK(cs_mapRelay);
    while (!vRelayExpiration.empty() &&
           (vRelayExpiration.front().first < now || relayBytes > MAX_RELAY_BYTES)) {
        if (const auto oldest = mapRelay.extract(vRelayExpiration.front().second)) {
            relayBytes -= oldest.mapped()->size() + ENTRY_BYTES;
        }
        vRelayExpiration.pop_front();
    }
    if (!mapRelay.contains(inv)) {
        relayBytes += payload.size() + ENTRY_BYTES;
        mapRelay.emplace(inv, std::make_shared<const CDataStream>(std::move(payload)));
    }
    vRelayExpiration.emplace_back(now + RELAY_MEMORY, inv);
}

std::shared_ptr<const CDataStream> FindRelayed(const CInv& inv)
{
    LOCK(cs_mapRelay);
    const auto found = mapRelay.find(inv);
    return found == mapRelay.end() ? nullptr : found->second;
}

void OfferTransaction(const uint256& txid)
{
    LOCK(cs_offers);
    if (offers.try_emplace(txid, nOffers).second) ++nOffers;
}

bool NoteTaker(const uint256& txid, const CNode& peer)
{
    LOCK(cs_offers);
    const auto found = offers.find(txid);
    if (found == offers.end()) return true;
    Offer& offer = found->second;
    if (IsOrdinaryOutbound(peer) || offer.takers.size() < MAX_TAKERS) {
        offer.takers.emplace(peer.id, IsOrdinaryOutbound(peer));
    }
    return offer.nRefusals < MAX_REFUSALS;
}

bool NoteRefusal(const uint256& txid, NodeId peer)
{
    LOCK(cs_offers);
    const auto found = offers.find(txid);
    if (found == offers.end()) return false;
    Offer& offer = found->second;
    if (offer.takers.erase(peer) == 0 || !offer.takers.empty()) return false;
    ++offer.nRefusals;
    return true;
}

std::vector<CInv> GetOffersFor(CNode& peer)
{
    std::map<uint64_t, uint256> inOrder;
    {
        LOCK(cs_offers);
        std::erase_if(offers, [](const auto& entry) { return !mempool.exists(entry.first); });
        for (const auto& [txid, offer] : offers) {
            if (IsOfferedTo(peer, txid, offer.takers)) inOrder.emplace(offer.number, txid);
        }
    }
    std::vector<CInv> items;
    for (const auto& [number, txid] : inOrder) {
        const CTransactionPtr tx = mempool.get(txid);
        if (tx && WantsToHearOf(*tx, peer)) items.push_back(PrepareRelay(*tx));
    }
    return items;
}

void CConnman::RelayTransaction(const CTransaction& tx)
{
    const CInv inv = PrepareRelay(tx);
    ForEachNode([&](CNode* node) {
        if (WantsToHearOf(tx, *node)) node->PushInventory(inv);
    });
}

void CConnman::RelayInv(const CInv& inv, int nMinVersion)
{
    ForEachNode([&](CNode* node) {
        if (node->nVersion >= nMinVersion) node->PushInventory(inv);
    });
}
