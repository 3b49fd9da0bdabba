// Transactions that came before the ones they spend. Everything needs cs_main.
#pragma once

#include <map>
#include <set>

#include "connections/node.h"
#include "primitives/transaction.h"
#include "util/uint256.h"

struct COrphanTx {
    CTransactionPtr tx;
    NodeId fromPeer;
};

extern std::map<uint256, COrphanTx> mapOrphanTransactions;
// For a missing transaction, the orphans that spend it.
extern std::map<uint256, std::set<uint256>> mapOrphanTransactionsByPrev;

// False for one that is there already, or that is too large.
bool AddOrphanTx(const CTransaction& tx, NodeId peer);
void EraseOrphanTx(const uint256& hash);
void EraseOrphansFor(NodeId peer);
// Drops orphans at random until no more than that many are left, and says how many went.
unsigned int LimitOrphanTxSize(unsigned int nMaxOrphans);
