// What this node holds against a block without calling it invalid.
//
// A block that breaks the chain's own rules is invalid for every node and for ever. Transaction
// locks, payment votes, triggers, sporks, the masternode list and the clock are different: honest
// nodes hear of them at different times. On such grounds a node only objects: it stays where it is
// while the network decides. An objection marks no block, costs no peer anything, and ends by the
// block's age. None is raised against a block that was connected before, nor by a node that lacks
// the masternode data.
//
// Everything needs cs_main unless it says otherwise.
#pragma once

#include "primitives/amount.h"

class CBlock;
class CBlockIndex;
class CValidationState;

// Whether there is a masternode list to judge by: this node is synchronised, and has heard of some.
// Others bring the list on their own thread, so the answer holds from one choice to the next.
bool HasList();

// --- What the choice of a branch asks (validation/choice.h) ---

// Before anything else, once for each choice.
void LookForList();

// A produced block whose time has not come: its producer's clock was fast, or this one is slow.
bool IsEarly(const CBlockIndex& block);
// Whether this node leaves a produced block to the masternodes that build on it: it is old enough,
// or this node cannot tell whose turn it was.
bool IsDecided(const CBlockIndex& block);
// Why its producer did not have the slot; null when he had it. A block that was found in turn stays
// so.
const char* FindTurnObjection(const CBlockIndex& block);
// Moves the end of a branch below all blocks that take no part yet: those whose money this node
// objects to, and those whose time has not come. Says why; null when it stays.
const char* CutBack(CBlockIndex*& end);

// --- What a block is asked. A failure is an objection in the state; see IsObjection() there. ---

// Whose turn it was, for a block on top of prev that has passed CheckBlock.
bool CheckTurn(const CBlock& block, CValidationState& state, const CBlockIndex& prev);
// Before the first input is spent. Entries of blocks that are only tested have no status.
bool CheckLocks(const CBlock& block, CValidationState& state, const CBlockIndex& index);
// Once the fees are known. The reward is these and the subsidy.
bool CheckPayments(const CBlock& block, CValidationState& state, const CBlockIndex& index,
                   CAmount reward);

// --- What has changed ---

// A lock, vote, trigger or spork came or went. If this node holds a block back, that one is asked
// again soon. Any thread may call, under any lock.
void ReviewObjections();
// Whether the best chain is to be activated now: after such a change, and once a second while a
// block is held back, since objections end by themselves. Needs no lock.
bool TakeReview();
// Something else than an objection keeps a better branch waiting.
void HoldBack();
// Every block that is here now passes as if it were old.
void WaiveObjections();

// For each block that was stored.
void NoteStoredBlock(const CBlock& block, const CBlockIndex& index);
// When the block index is unloaded.
void ForgetObjections();
