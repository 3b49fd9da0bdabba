#include "messages/extensions.h"

#include <algorithm>
#include <map>

#include "serialize/streams.h"

namespace
{
struct MessageSubscription {
    std::vector<std::string> commands;
    PeerMessageHandler handler;
};

// Made when they are first used: services may register before main().
std::map<PeerService, MessageSubscription>& Subscriptions()
{
    static std::map<PeerService, MessageSubscription> subscriptions;
    return subscriptions;
}

std::map<int32_t, InventoryHandler>& InventoryHandlers()
{
    static std::map<int32_t, InventoryHandler> handlers;
    return handlers;
}
}  // namespace

void RegisterMessageHandler(PeerService service, std::vector<std::string> commands,
                            PeerMessageHandler handler)
{
    Subscriptions()[service] = {std::move(commands), std::move(handler)};
}

void RegisterInventoryType(InvType type, InventoryHandler handler)
{
    InventoryHandlers()[type] = std::move(handler);
}

void OfferMessage(CNode* from, const std::string& command, const CDataStream& payload,
                  CConnman& connman)
{
    for (const auto& [service, subscription] : Subscriptions()) {
        if (std::ranges::count(subscription.commands, command) == 0) continue;
        CDataStream copy = payload;  // each reads all of it
        subscription.handler(from, command, copy, connman);
    }
}

bool HaveExtensionItem(const CInv& inv)
{
    const auto found = InventoryHandlers().find(inv.type);
    return found == InventoryHandlers().end() || found->second.have(inv);
}

bool ServeExtensionItem(const CInv& inv, CNode* to, CConnman& connman)
{
    const auto found = InventoryHandlers().find(inv.type);
    return found != InventoryHandlers().end() && found->second.serve(inv, to, connman);
}
