// The coins of every address, which decide the shares of candy, follow the active chain.
#pragma once

#include "primitives/amount.h"

#include <cstdint>
#include <map>
#include <string>

class CBlockIndexBatch;
class CDBIterator;

// What one block changes. Blocks below g_nCriticalHeight change nothing here.
struct CChangeInfo {
    int32_t nHeight = 0;
    // New coins, without fees: all that the block added to those that count, a superblock's payments
    // among them, so that the coins of the addresses are never more than all together.
    CAmount nReward = 0;
    bool fCandy = false;  // the block puts candy
    // By the text of the address. Never 0, so an address that received what it spent is absent.
    std::map<std::string, CAmount> mapChangeAmount;
};

// The addresses where coins and assets end for good. They hold nothing, as far as shares of candy
// are concerned.
bool IsFilteredAddress(const std::string& address);
// What the block moved to them.
CAmount GetFilterAmount(const CChangeInfo& info);
// The same for the connected blocks from one height to another. Blocks without any are absent.
std::map<int32_t, CAmount> ReadFilterAmounts(CDBIterator& records, int nFirst, int nLast);

// Records the changes together with the other records of a block that is being connected on top of
// the last one: the coins of the addresses, those of all together, and the candy height if the
// block is one. Undoing the block's records takes all of it back. The caller holds cs_main.
void PutChangeInfoToList(CBlockIndexBatch& batch, const CChangeInfo& info);
