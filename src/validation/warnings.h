#pragma once

#include <string>

class CBlockIndex;

// What the user should know about the network: long forks, and invalid chains better than ours.

// The one text for an audience: "gui", "statusbar" or "rpc". Any thread may ask.
std::string GetWarnings(const std::string& audience);
// Whether a long fork, or an invalid chain much better than ours, is known. Any thread may ask.
bool IsLargeWorkConflictFound();

// Runs the user's -alertnotify command with a warning, without waiting for it. Any thread may call.
void AlertNotify(const std::string& warning);

// These need cs_main.

// So many blocks after that height were replaced by those of another branch.
void NoteReplacedBlocks(int height, int count);
// Where the peers' chain leaves ours, if that is so far below the tip that neither side takes the
// other's headers; else null.
void NoteFarBranch(const CBlockIndex* fork);
// Words both for the status of the windows, after the best chain was activated.
void TellOwner();

void CheckForkWarningConditions();
void CheckForkWarningConditionsOnNewFork(CBlockIndex* forkTip);
// Forgets what refers to the block index, when that is unloaded.
void ForgetForks();
