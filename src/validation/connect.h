#pragma once

#include "util/uint256.h"

class CBlock;
class CBlockIndex;
class CCoinsViewCache;
class CValidationState;

// Puts a block on top of the coins in a view, or takes it off again. Callers hold cs_main and throw
// the view away on failure.

// The view's best block is the parent. Unless checkOnly, also writes the undo data and, in one
// batch, every index record of the block.
bool ConnectBlock(const CBlock& block, CValidationState& state, CBlockIndex* index,
                  CCoinsViewCache& view, bool checkOnly = false);

// The view's best block is this one. With clean given nothing but the view changes, and it says
// whether the undo data agreed with the view. Without it a disagreement fails before any write, and
// success restores every record to what it was before the block; the caller keeps the view then.
// The coins on disk may still be those of this block: LoadBlockIndex puts that right.
bool DisconnectBlock(const CBlock& block, CValidationState& state, CBlockIndex* index,
                     CCoinsViewCache& view, bool* clean = nullptr);

// Whether the block is an ancestor of one whose scripts are known to be good, deep in the best
// chain. Needs cs_main.
bool MaySkipScripts(const CBlockIndex& index);

// Written from the options at start-up, before the threads that read them exist.
// Scripts of this block and its ancestors are taken as valid; zero runs all of them.
inline uint256 hashAssumeValid;
inline int nScriptCheckThreads = 0;
