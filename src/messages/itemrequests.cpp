#include "messages/itemrequests.h"

#include "util/sync.h"

ItemRequests itemRequests;

namespace
{
bool IsLarge(const CInv& inv)
{
    return inv.type == MSG_TX || inv.type == MSG_TXLOCK_REQUEST || inv.type == MSG_UBTX ||
           inv.type == MSG_GOVERNANCE_OBJECT;
}
}  // namespace

void ItemRequests::Choose(const CInv& inv, int64_t now)
{
    const auto item = items.find(inv);
    if (item == items.end()) return;
    size_t nAnswering = 0;
    size_t nSilent = 0;
    for (const bool fChosen : {true, false}) {
        for (const Offer& offer : item->second) {
            if (offer.fChosen != fChosen || offer.nAsked == 0) continue;
            ++(now < offer.nAsked + ANSWER_TIME ? nAnswering : nSilent);
        }
        for (Offer& offer : item->second) {
            if (offer.fChosen != fChosen || offer.nAsked != 0) continue;
            if (IsLarge(inv) && nAnswering > nSilent) break;
            offer.nAsked = now;
            ++nAnswering;
            peers[offer.peer].due.push_back(inv);
            requests.insert({now, inv, offer.peer});
        }
    }
}

void ItemRequests::PassTime(int64_t now)
{
    while (!requests.empty() && requests.begin()->nTime + ANSWER_TIME <= now) {
        const auto moved = overdue.insert(requests.extract(requests.begin()));
        Choose(moved.position->inv, now);
    }
    while (!overdue.empty() && overdue.begin()->nTime + MEMORY <= now) {
        const CInv inv = overdue.begin()->inv;
        RemoveOffers(inv, [now](const Offer& offer) {
            return offer.nAsked != 0 && offer.nAsked + MEMORY <= now;
        });
    }
}

void ItemRequests::RemoveOffers(const CInv& inv, const auto& isOver)
{
    const auto item = items.find(inv);
    if (item == items.end()) return;
    std::erase_if(item->second, [&](const Offer& offer) {
        if (!isOver(offer)) return false;
        const Request request{offer.nAsked, inv, offer.peer};
        if (requests.erase(request) == 0) overdue.erase(request);
        if (const auto peer = peers.find(offer.peer); peer != peers.end()) {
            peer->second.offers.erase(inv);
        }
        return true;
    });
    if (item->second.empty()) items.erase(item);
}

void ItemRequests::Add(const CNode& peer, const CInv& inv, int64_t now)
{
    if (!HasRoomFor(1, peer)) return;
    LOCK(mutex);
    if (!peers[peer.id].offers.insert(inv).second) return;
    items[inv].push_back({peer.id, IsChosen(peer)});
    Choose(inv, now);
}

std::vector<CInv> ItemRequests::TakeDue(NodeId peer, int64_t now)
{
    LOCK(mutex);
    PassTime(now);
    const auto found = peers.find(peer);
    return found == peers.end() ? std::vector<CInv>() : std::exchange(found->second.due, {});
}

bool ItemRequests::Finish(NodeId peer, const CInv& inv, int64_t now)
{
    LOCK(mutex);
    const auto found = peers.find(peer);
    if (found == peers.end() || !found->second.offers.contains(inv)) return false;
    RemoveOffers(inv, [peer](const Offer& offer) { return offer.peer == peer; });
    Choose(inv, now);
    return true;
}

void ItemRequests::Forget(const CInv& inv)
{
    LOCK(mutex);
    RemoveOffers(inv, [](const Offer&) { return true; });
}

void ItemRequests::RemovePeer(NodeId peer, int64_t now)
{
    LOCK(mutex);
    const auto removed = peers.extract(peer);
    if (!removed) return;
    for (const CInv& inv : removed.mapped().offers) {
        RemoveOffers(inv, [peer](const Offer& offer) { return offer.peer == peer; });
        Choose(inv, now);
    }
}

bool ItemRequests::HasRoomFor(size_t nItems, const CNode& peer) const
{
    LOCK(mutex);
    const auto found = peers.find(peer.id);
    const size_t nOffers = found == peers.end() ? 0 : found->second.offers.size();
    return nOffers + nItems <= (IsChosen(peer) ? MAX_OFFERS_PER_CHOSEN : MAX_OFFERS_PER_STRANGER);
}
