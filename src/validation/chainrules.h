#pragma once

#include "primitives/amount.h"

class CBlock;
class CBlockHeader;
class CBlockIndex;
class CTxOut;
class uint256;

// The chain's own rules where they need the stored chain. Callers hold cs_main.

// The fork block after the given entry; an empty block when there is none.
CBlock CreateCriticalBlock(const CBlockIndex* prev);
// Whether the header is the fork block.
bool CheckCriticalBlock(const CBlockHeader& header);

// The height of a transaction in the chain, else that of the next block. The version is set only
// when the transaction was found in a block.
int GetTxHeight(const uint256& txid, uint256* blockHash = nullptr, int* txVersion = nullptr);
bool IsLockedTxOut(const uint256& txid, const CTxOut& out);
