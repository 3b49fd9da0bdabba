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

#include <string>

class CBlock;
class CBlockIndex;
class CValidationState;

// --- Which chain this node follows ---

// How far this node may go towards a block whose branch is complete: up to the first one that it
// objects to. Null when it may not leave its chain at all. Or how far the branch votes, which it may
// do before the node can go there.
CBlockIndex* FindFollowable(CBlockIndex* candidate, bool votes);
// Whether the block counts for its branch.
bool HasVote(const CBlockIndex& block);

// --- What a block is asked. A failure is an objection in the state; see IsObjection() there. ---

// Whose turn it was, for a block on top of prev that has passed CheckBlock.
bool CheckTurn(const CBlock& block, CValidationState& state, const CBlockIndex& prev);
// Before the first input is spent. Entries of blocks that are only tested have no status.
bool CheckLocks(const CBlock& block, CValidationState& state, const CBlockIndex& index);
// Once the fees are known. The reward is these and the subsidy.
bool CheckPayments(const CBlock& block, CValidationState& state, const CBlockIndex& index,
                   CAmount reward);

// For each block that was stored.
void NoteStoredBlock(const CBlock& block, const CBlockIndex& index);

// --- What has changed ---

// A lock, vote, trigger or spork came or went. If this node holds a block back, that one is
// asked again soon. Any thread may call, under any lock.
void ReviewObjections();
// True once after such a change, and now and then while a block is held back, for the thread that
// then activates the best chain. Needs no lock.
bool TakeReview();
// Every block that is here now passes as if it were old.
void WaiveObjections();

// --- For the owner ---

// Why this node does not follow a branch that is better than its chain; empty when nothing keeps
// it.
std::string GetObjection(const CBlockIndex& branchTip);
// Words that for the status of the windows, after the best chain was activated.
void TellOwner();

// When the block index is unloaded.
void ForgetObjections();
