// Whether a produced block came in its producer's turn.
//
// Loops are not part of the chain: a node knows only the present one and the one before. So each
// block is asked once, at the moment when the loop that answers for it is at hand. Honest nodes'
// loops may differ, so a refusal marks no block, costs no peer anything, and does not last.
//
// Everything needs cs_main unless it says otherwise. Mined blocks always pass.
#pragma once

#include <set>

class CBlock;
class CBlockIndex;
class CValidationState;

// Whether the entry descends from the tip. The loop that answers for its children is still to come.
bool IsAheadOfTip(const CBlockIndex& index);

// For a block that has passed CheckBlock, on top of prev. Asks now and remembers nothing.
bool CheckTurn(const CBlock& block, CValidationState& state, const CBlockIndex& prev);
// Before the block is stored. One whose parent is ahead of the tip is let through unasked.
bool CheckTurnOnArrival(const CBlock& block, CValidationState& state, const CBlockIndex& index);
// Before the block is connected, unless it has passed or was connected before.
bool CheckTurnOnConnection(const CBlock& block, CValidationState& state, const CBlockIndex& index);

// The blocks whose refusal stands: it is recent, and neither tip nor loop has changed since. They
// are neither fetched nor connected.
std::set<const CBlockIndex*> GetBlocksOutOfTurn();
// True once when refused blocks that are stored deserve another try. Takes cs_main if there are
// any.
bool TakeStoredBlockRetry();

// When the block index is unloaded.
void ForgetTurns();
