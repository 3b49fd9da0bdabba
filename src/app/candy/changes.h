// The coins of every address, which decide the shares of candy, follow the active chain.
#pragma once

#include "primitives/amount.h"

#include <cstdint>
#include <map>
#include <string>

class CBlockIndexBatch;

// What one block changes. Blocks below g_nCriticalHeight change nothing here.
struct CChangeInfo {
    int32_t nHeight = 0;
    // Of the last block before this one that put candy; 0 when there is none.
    int32_t nPrevCandyHeight = 0;
    CAmount nReward = 0;  // new coins, without fees
    bool fCandy = false;  // the block puts candy
    // By the text of the address. Never 0, so an address that received what it spent is absent.
    std::map<std::string, CAmount> mapChangeAmount;
};

// Block connection calls these two with cs_main held; neither waits for another thread. The heights
// at which candy was put, and the coins that all addresses together held there, are not kept here:
// they are in the block's records already (see CBlockTreeDB).

// Takes over the changes of a block that is being connected on top of the last one. What it adds to
// the batch is stored together with the block's records and undone with them. False when the
// balances do not reach up to the block before: then the node must stop.
bool PutChangeInfoToList(CBlockIndexBatch& batch, const CChangeInfo& info);

// Takes the changes of the last block back, after its records were undone.
void TakeBackChangeInfo(const CChangeInfo& info);
