#pragma once

#include "primitives/amount.h"

class CBlock;
class CBlockHeader;
class CBlockIndex;
class uint256;

// The chain's own rules where they need the stored chain. Callers hold cs_main.

// The fork block after the given entry; an empty block when there is none.
CBlock CreateCriticalBlock(const CBlockIndex* prev);
// Whether it is the fork block.
bool CheckCriticalBlock(const CBlockHeader& header);
bool CheckCriticalBlock(const CBlockIndex& index);

// The height of a transaction in the chain, else that of the next block.
int GetTxHeight(const uint256& txid, uint256* blockHash = nullptr);
