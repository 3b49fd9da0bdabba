// How far back this node goes to follow another branch.
//
// Once the chain is produced, what lies deep enough below its tip is final. That is measured from
// the settled height. It moves up to a new tip once those have signed above it who signed most of
// the 1,000 blocks before. So whoever is the first to meet a node that was off for hours cannot
// settle a false chain for it, and the lesser part of a network can come back after days.
//
// On a young chain, and for a new node, one masternode's block is enough that came in turn.
//
// Everything needs cs_main.
#pragma once

class CBlockIndex;

// So many blocks below the settled height a branch may leave the chain.
inline constexpr int MAX_BRANCH_DEPTH = 1000;

// No branch leaves the chain at this height or below; negative while any may.
int GetFinalHeight();
// For each block that was connected.
void NoteConnected(const CBlockIndex& tip);

// With the block index, and when that is unloaded.
void LoadSettledHeight();
void ForgetSettledHeight();
