// What this node announces, and keeps for the peers that then ask for it. Any thread may call.
#pragma once

#include <memory>
#include <vector>

#include "connections/node.h"

// Keeps a payload for 15 minutes, less while very much is announced. One that is there already
// stays, and goes at its own time.
void RememberRelayed(const CInv& inv, CDataStream payload);
// Null when it is not there. Peers ask by the item that was announced to them.
std::shared_ptr<const CDataStream> FindRelayed(const CInv& inv);

// Whether this node chose the peer itself. Callers and masternodes may only want to know who pays.
inline bool IsOrdinaryOutbound(const CNode& peer)
{
    return !peer.fInbound && !peer.fMasternode;
}

// Whether the peer was told of it, or is about to be. Told twice, it may guess who pays.
bool WasAnnounced(CNode& peer, const uint256& txid);

// A transaction that this node itself brings to the network, and that waits in the pool. An
// announcement is lost when no peer hears it, so this one is repeated until a peer asks for the
// transaction. That peer may pass on nothing, so those that this node chose itself hear of it until
// one of them has it, and new ones until two have it.
void OfferTransaction(const uint256& txid);
// A peer asked for the transaction or announced it. False when so many refused it before that it
// does not count as sent.
bool NoteTaker(const uint256& txid, const CNode& peer);
// It refuses it after all. True when no other has taken it.
bool NoteRefusal(const uint256& txid, NodeId peer);
// What the peer is to hear of, in the order of the offers.
std::vector<CInv> GetOffersFor(CNode& peer);
