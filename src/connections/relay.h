// What this node announces, and keeps for the peers that then ask for it. Any thread may call.
#pragma once

#include <memory>
#include <vector>

class CDataStream;
class CInv;
class CNode;
class uint256;

// Keeps a payload for 15 minutes, less while very much is announced. One that is there already
// stays, and goes at its own time.
void RememberRelayed(const CInv& inv, CDataStream payload);
// Null when it is not there. Peers ask by the item that was announced to them.
std::shared_ptr<const CDataStream> FindRelayed(const CInv& inv);

// A transaction that this node itself brings to the network, and that waits in the pool. An
// announcement is lost when no peer hears it, so this one is repeated until a peer is known to have
// the transaction.
void OfferTransaction(const uint256& txid);
// A peer has the transaction.
void EndOffer(const uint256& txid);
bool IsOffered(const uint256& txid);
// False while an offered transaction waits for the first peer that could hear of it.
bool WasRelayed(const uint256& txid);
// A caller may pass on nothing. So what had to wait for a line goes to an outbound peer first, if
// one comes within a minute. That begins when this is first asked, as callers may all leave soon.
bool IsCallersTurn(const uint256& txid);
// What the peer is to hear of, in the order of the offers.
std::vector<CInv> GetOffersFor(CNode& peer);
