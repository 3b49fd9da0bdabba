// How the services that ride on the peer protocol take part in it: masternodes and their payments,
// transaction locks, sporks, governance and mixing.
//
// Each registers what it does before the connection manager starts; message processing knows none
// of them. Everything is called on the message thread. A node without them works, and never asks
// for what only they could use.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "net/protocol.h"

class CConnman;
class CDataStream;
class CNode;

// A message that several of them want is given to them in this order.
enum class PeerService {
    MIXING_CLIENT,
    MIXING_SERVER,
    MASTERNODES,
    MASTERNODE_PAYMENTS,
    QUICKLOCK,
    SPORKS,
    MASTERNODE_SYNC,
    GOVERNANCE,
};

// Reads the payload, whose stream has the peer's version; a payload that ends too early throws, and
// the peer is told. No lock is held.
using PeerMessageHandler =
    std::function<void(CNode* from, const std::string& command, CDataStream& payload, CConnman&)>;
// Replaces what the service registered before.
void RegisterMessageHandler(PeerService service, std::vector<std::string> commands,
                            PeerMessageHandler handler);

// Both are called with cs_main held.
struct InventoryHandler {
    // Whether an item that a peer announces need not be asked for.
    std::function<bool(const CInv&)> have;
    // Sends the peer what it asked for; false when it is not there.
    std::function<bool(const CInv&, CNode* to, CConnman&)> serve;
};
void RegisterInventoryType(InvType type, InventoryHandler handler);

// --- For message processing ---

void OfferMessage(CNode* from, const std::string& command, const CDataStream& payload,
                  CConnman& connman);
// True for a type that no service registered.
bool HaveExtensionItem(const CInv& inv);
// False when no service has it.
bool ServeExtensionItem(const CInv& inv, CNode* to, CConnman& connman);
