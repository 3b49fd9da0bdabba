// The rules for application, asset and candy payloads: who may register, grant, issue, transfer,
// put and claim what.
#pragma once

#include "primitives/amount.h"
#include "storage/indexrecords.h"
#include "util/uint256.h"

#include <map>
#include <set>
#include <string>

class CCoinsViewCache;
class CTransaction;
class CValidationState;

// What the transactions checked so far add to the chain's records, which do not hold them yet. One
// object serves one block, in the order of its transactions; a transaction that is offered to the
// memory pool gets one of its own. Names are in lower case.
struct CPayloadsSoFar {
    std::set<std::string> appNames;
    std::set<std::string> assetNames;
    std::set<std::string> assetShortNames;
    std::map<uint256, CAmount> addedAmounts;
    std::map<uint256, int> putCounts;
    std::map<CPutCandy_IndexKey, CAmount> mapClaimedCandy;
    std::set<CGetCandy_IndexKey> claims;
};

// Whether the payloads of a transaction agree with the chain, with the transactions before them in
// the block and, with fWithMempool, with the pool. The height is that of the block that holds or
// would hold the transaction. The inputs are in the view; a transaction that fails leaves `soFar`
// as it was. Reads the chain's records and never a wallet, and waits for no other thread: the coins
// of all addresses at a candy height are recorded with its block. The caller holds cs_main, but not
// the pool's lock.
bool CheckAppTransaction(const CTransaction& tx, CValidationState& state,
                         const CCoinsViewCache& view, CPayloadsSoFar& soFar, int nHeight,
                         bool fWithMempool);
