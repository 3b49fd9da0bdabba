// What validation asks about whose turn it is. Defined in jpos/. The caller holds cs_main.
#pragma once

class CBlockHeader;
class CBlockIndex;
class CKeyID;

// So far below the tip a node can tell whose turn it was. Further down it would take long to work
// out who had been paid by then.
inline constexpr int TURN_DEPTH = 100;

// Why a produced block on top of another one, on whatever branch, came out of turn: its signer does
// not have the slot, or claims more active time than it has. Null when all is well, and while this
// node cannot judge.
const char* FindTurnFault(const CKeyID& signer, const CBlockHeader& header,
                          const CBlockIndex& prev);
// Whether the list has any.
bool HasMasternodes();
// Whether a masternode of the list signs with that key that was old enough at a fork to have turns.
// So nobody gets voters for a branch after it has begun.
bool HasVote(const CKeyID& key, const CBlockIndex& fork);
// For each new tip. If a loop begins there its producers are selected now, since the masternode
// list changes.
void SelectProducers(const CBlockIndex& tip);
// Back to the state at start-up, when the chain is unloaded.
void ForgetLoops();
