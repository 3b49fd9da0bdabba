// What a share of candy is worth: the coins of one address at a candy height, as a part of the coins
// that all addresses held there.
//
// A candy height is the height of a block that put candy. Both figures are stored with the blocks
// they come from, so no call here waits for another thread; any thread may ask, also under cs_main.
// The coins of all addresses together are CBlockTreeDB::Read_CandyHeight_TotalAmount_Index.
#pragma once

#include "primitives/amount.h"

#include <string>
#include <vector>

// The coins of an address right after the block at a candy height; 0 for one that had none. False,
// with an error in the log, for a height that is not a candy height or is more than three months
// old.
bool GetAddressAmountByHeight(const int& nCandyHeight, const std::string& address,
                              CAmount& nAmount);

// Every candy height from this one on, ascending. False, and none, when it is not a candy height.
bool GetRangeChangeHeight(int nCandyHeight, std::vector<int>& vHeights);
