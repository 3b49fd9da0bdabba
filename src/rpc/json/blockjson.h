// Headers, blocks and the state of the chain as JSON. The caller holds cs_main, but for
// blockToJSON.
#pragma once

#include <univalue.h>

class CBlock;
class CBlockIndex;
struct CBlockHeaderFields;

// The work of a block as a multiple of the least; 0 for a block that a masternode produced. Null
// stands for the tip.
double GetDifficulty(const CBlockIndex* index = nullptr);
UniValue blockheaderToJSON(const CBlockIndex* index);
// The same for a header that was read before.
UniValue blockheaderToJSON(const CBlockIndex* index, const CBlockHeaderFields& header);
// With txDetails whole transactions stand in place of their ids. That can take long, so it takes
// cs_main only for moments.
UniValue blockToJSON(const CBlock& block, const CBlockIndex* index, bool txDetails = false);
// The answer of getblockchaininfo.
UniValue chainInfoToJSON();
