#pragma once

class CBlock;
class CBlockHeader;
class CBlockIndex;

// The fork block of the stored chain. Callers hold cs_main.

// The fork block after the given entry; an empty block when there is none.
CBlock GetCriticalBlock(const CBlockIndex* prev);
// Whether it is the fork block.
bool CheckCriticalBlock(const CBlockHeader& header);
bool CheckCriticalBlock(const CBlockIndex& index);
