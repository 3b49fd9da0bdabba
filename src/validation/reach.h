// How far back this node goes to follow another branch.
//
// Once the chain is produced, what lies deep enough below its tip is final. That is measured from
// the settled height: that of the last tip with which this node kept pace with the masternodes.
// While it catches up a stranger can give it any tip, so what comes then settles nothing, also
// after a restart.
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
