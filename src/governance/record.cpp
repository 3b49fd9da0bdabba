#include "governance/record.h"

#include "chain/synchooks.h"
#include "connections/connman.h"
#include "primitives/transaction.h"
#include "util/log.h"

#include <algorithm>

bool IsPlainInput(const CTxIn& input)
{
    return input.scriptSig.empty() && input.nSequence == CTxIn::SEQUENCE_FINAL_VALUE;
}

bool HasListeners(const CConnman& connman)
{
    return IsFullySynced() &&
           std::ranges::any_of(connman.CopyNodeVector(), [](const CNodeRef& node) {
               return CConnman::NodeFullyConnected(node.get());
           });
}

void RelayRecord(const char* who, const CInv& inv, CConnman& connman)
{
    if (IsFullySynced()) {
        connman.RelayInv(inv, MIN_GOVERNANCE_PEER_PROTO_VERSION);
    } else {
        LogPrintCategory("gobject", "%s -- won't relay until fully synced\n", who);
    }
}
