// The candy that the wallet's addresses can still claim, for the windows and for commands.
#pragma once

#include "payload/records.h"

#include <cstddef>
#include <mutex>

// Taken after cs_main and the wallet's lock; nothing is locked or called under it.
extern std::mutex g_mutexAllCandyInfo;
// The newest comes first. Who has claimed a candy takes it out.
extern CCandy_BlockTime_InfoVec gAllCandyInfoVec;

// How many the windows show at once. They are told of a change as long as the list is no longer.
inline constexpr size_t nCandyPageCount = 20;

// Fills the list once the masternode list is there, and ends when there is something in it. From
// the first scan on, new candy comes in with the blocks. Runs once, while there is a wallet.
void ThreadGetAllCandyInfo();
