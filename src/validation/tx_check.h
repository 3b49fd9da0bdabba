#pragma once

#include <cstdint>
#include <vector>

class CBlockIndex;
class CCoinsViewCache;
class COutPoint;
class CTransaction;
class CTxIn;
class CValidationState;

// Rules for a transaction by itself, which need no knowledge of the coins that it spends.

// Where a transaction comes from; the reject reasons begin with its name.
enum CTxSrcType { TX_SRC_BLOCK, TX_SRC_NEW };

// The height is that of the transaction's block. A new one is judged by the next height, whatever
// is given.
bool CheckTransaction(const CTransaction& tx, CValidationState& state, CTxSrcType source,
                      int height);
// Whether the locks of all outputs have an allowed length in a block of that height. A lock gets
// shorter while its transaction waits.
bool HasValidLocks(const CTransaction& tx, int height);
// A transaction that spends units of an asset has an asset output; the rules of assets/ count them.
bool CheckAssetTxInputAndOutput(const CTransaction& tx, CValidationState& state,
                                const CCoinsViewCache& view);
bool ContextualCheckTransaction(const CTransaction& tx, CValidationState& state,
                                const CBlockIndex* prev);
bool ExistForbidTxin(int height, const std::vector<int>& inputHeights);
