// Whom to ask for an announced item, and when: decided here for all items but blocks.
//
// A peer can announce items that it does not have, and the hashes of most signed records can be
// foreseen. So nothing that one peer announces moves the request to another. A large item is asked
// of one peer, and when that stays silent, of twice as many with each round; peers that this node
// chose never wait for inbound ones. The small records of the services are asked from every peer
// that has announced them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <mutex>
#include <set>
#include <vector>

#include "connections/node.h"
#include "net/protocol.h"
#include "util/time.h"

// Any thread may call, with any lock held. Times are in microseconds of the steady clock.
class ItemRequests
{
public:
    // Announced by one peer and not delivered: what it announces beyond that is ignored. There can
    // be more than a hundred strangers.
    static constexpr size_t MAX_OFFERS_PER_CHOSEN = 50000;
    static constexpr size_t MAX_OFFERS_PER_STRANGER = 5000;
    // A peer that has sent nothing for so long no longer keeps others from being asked.
    static constexpr int64_t ANSWER_TIME = 3 * 1000000;
    // So long an answer is still expected. Then the peer may announce the item again.
    static constexpr int64_t MEMORY = 60 * 1000000;

    // A peer announced an item that this node lacks.
    void Add(const CNode& peer, const CInv& inv, int64_t now = GetSteadyMicros());
    // What this peer is to be asked for now. Each item is given once.
    std::vector<CInv> TakeDue(NodeId peer, int64_t now = GetSteadyMicros());
    // The peer has sent the item, or has none. False when it had not announced it.
    bool Finish(NodeId peer, const CInv& inv, int64_t now = GetSteadyMicros());
    // No peer needs to be asked any more.
    void Forget(const CInv& inv);
    void RemovePeer(NodeId peer, int64_t now = GetSteadyMicros());

    // Whether the peer may announce so many more.
    bool HasRoomFor(size_t nItems, const CNode& peer) const;

private:
    struct Offer {
        NodeId peer;
        bool fChosen;        // this node connected to the peer, or trusts it
        int64_t nAsked = 0;  // 0: not yet
    };
    struct Peer {
        std::set<CInv> offers;
        std::vector<CInv> due;
    };
    // Goes with its offer: a peer can take back what it announced, and announce it again, any
    // number of times.
    struct Request {
        int64_t nTime;
        CInv inv;
        NodeId peer;
        auto operator<=>(const Request&) const = default;
    };

    static bool IsChosen(const CNode& peer) { return !peer.fInbound || peer.fWhitelisted; }

    // All under the lock.
    void Choose(const CInv& inv, int64_t now);
    void PassTime(int64_t now);
    void RemoveOffers(const CInv& inv, const auto& isOver);

    mutable std::mutex mutex;
    std::map<CInv, std::vector<Offer>> items;  // each in the order of the announcements
    std::map<NodeId, Peer> peers;
    std::set<Request> requests;  // the oldest first
    std::set<Request> overdue;
};

extern ItemRequests itemRequests;
