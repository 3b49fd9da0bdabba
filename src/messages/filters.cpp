// What light clients ask for: only the transactions that their filter matches.
#include <algorithm>
#include <iterator>
#include <set>

#include "chain/chain.h"
#include "mempool/txmempool.h"
#include "messages/handlers.h"
#include "messages/payloads.h"
#include "messages/peerstate.h"
#include "messages/txrelay.h"
#include "util/log.h"

namespace
{
constexpr size_t MAX_FILTER_ELEMENT = 520;  // what a script can push

// Adds them to the ordinary announcements. However often the peer asks, each waits there once.
void Delay(const CNode& peer, const std::vector<CInv>& items)
{
    if (items.empty()) return;
    LOCK(cs_main);
    std::vector<CInv>& waiting = GetNodeState(peer.id).vInventoryDelayed;
    const std::set<CInv> known(waiting.begin(), waiting.end());
    std::ranges::copy_if(items, std::back_inserter(waiting),
                         [&](const CInv& inv) { return !known.contains(inv); });
}
}  // namespace

bool HandleMempool(PeerMessage& message)
{
    CNode& from = message.from;
    if (message.connman.OutboundTargetReached(false) && !from.fWhitelisted) {
        LogPrintCategory(
            "net", "mempool request with bandwidth limit reached, disconnect peer=%d\n", from.id);
        from.fDisconnect = true;
        return true;
    }
    std::vector<std::pair<CTransactionPtr, bool>> txs;
    {
        LOCK(mempool.cs_pool);
        txs.reserve(mempool.mapTx.size());
        // Parents come before their children.
        for (const CTxMemPoolEntry& entry : mempool.mapTx.get<entry_time>()) {
            txs.emplace_back(entry.GetSharedTx(), IsOriginSecret(entry));
        }
    }
    std::vector<CInv> items, delayed;
    {
        LOCK2(from.cs_filter, from.cs_inventory);
        for (const auto& [tx, fSecret] : txs) {
            if (!from.pfilter->IsRelevantAndUpdate(*tx)) continue;
            // A peer that knows it learns nothing, and the announcements would leave it out.
            const bool fWaits = fSecret && !from.filterInventoryKnown.contains(tx->GetHash());
            (fWaits ? delayed : items).emplace_back(MSG_TX, tx->GetHash());
        }
    }
    Delay(from, delayed);
    for (size_t i = 0; i < items.size(); i += MAX_INV_SZ) {
        const auto first = items.begin() + i;
        message.Reply(NetMsgType::INV,
                      std::vector<CInv>(first, first + std::min(MAX_INV_SZ, items.size() - i)));
    }
    return true;
}

bool HandleFilterLoad(PeerMessage& message)
{
    auto filter = std::make_unique<CBloomFilter>();
    message.payload >> *filter;
    CNode& from = message.from;
    const bool fWithinLimits = filter->IsWithinSizeConstraints();
    {
        LOCK(from.cs_filter);
        if (fWithinLimits) from.pfilter = std::move(filter);
        from.fRelayTxes = true;
    }
    if (!fWithinLimits) message.Punish(100);
    return true;
}

bool HandleFilterAdd(PeerMessage& message)
{
    std::vector<unsigned char> element;
    message.payload >> element;
    if (element.size() > MAX_FILTER_ELEMENT) {
        message.Punish(100);
        return true;
    }
    LOCK(message.from.cs_filter);
    message.from.pfilter->insert(element);
    return true;
}

bool HandleFilterClear(PeerMessage& message)
{
    CNode& from = message.from;
    LOCK(from.cs_filter);
    from.pfilter = std::make_unique<CBloomFilter>();
    from.fRelayTxes = true;
    return true;
}
