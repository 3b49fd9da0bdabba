// What a share of candy is worth: the coins of one address at a candy height, as a part of the
// coins that all addresses held there.
//
// A candy height is the height of a block that put candy. Both figures are stored with the blocks
// they come from, so no call here waits for another thread; any thread may ask, also under cs_main.
// The coins of all addresses together are CBlockTreeDB::Read_CandyHeight_TotalAmount_Index.
#pragma once

#include "primitives/amount.h"

#include <boost/signals2/signal.hpp>

#include <string>

// The coins of an address right after the block at a candy height; 0 for one that had none. False,
// with an error in the log, for a height that is not a candy height or is more than three months
// old.
bool GetAddressAmountByHeight(const int& nCandyHeight, const std::string& address,
                              CAmount& nAmount);

// Whether the coins at a candy height are still told when the chain is this high.
bool IsWithinThreeMonths(int nCandyHeight, int nChainHeight);

// Tells of a new candy height, soon after its block became part of the chain, and of the coins that
// all addresses held there. Emitted by ThreadCalculateAddressAmount without any lock; handlers may
// take their time.
extern boost::signals2::signal<void(int nCandyHeight, CAmount nTotal)> NotifyCandyHeight;

// Has the thread tell of a height whose block is about to become the tip.
void AnnounceCandyHeight(int nCandyHeight);

// Runs until it is interrupted.
void ThreadCalculateAddressAmount();
