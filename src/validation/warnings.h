#pragma once

#include <string>

class CBlockIndex;

// What the user should know about the network: long forks, invalid chains better than ours, and
// rules that this version does not know.

// The one text for an audience: "gui", "statusbar" or "rpc". Any thread may ask.
std::string GetWarnings(const std::string& audience);
// Whether a long fork, or an invalid chain much better than ours, is known. Any thread may ask.
bool IsLargeWorkConflictFound();

// What speaks for another chain than ours, without turning safe mode on; empty when nothing does.
// Any thread may set it. True when it is news.
bool SetChainWarning(const std::string& warning);

// These need cs_main.

void CheckForkWarningConditions();
void CheckForkWarningConditionsOnNewFork(CBlockIndex* forkTip);
// Looks for rules that blocks signal and this version does not know. For every new tip.
void CheckBlockVersions(const CBlockIndex* tip);
// Forgets what refers to the block index, when that is unloaded.
void ForgetForks();
