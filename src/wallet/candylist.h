// The candy that the wallet's addresses can still claim, for the windows and for commands.
#pragma once

#include "payload/records.h"

#include <cstddef>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

class CTransaction;

// Taken after cs_main and the wallet's lock; nothing is locked or called under it.
extern std::mutex g_mutexAllCandyInfo;
// The newest comes first. Who has claimed a candy takes it out. Candy whose time is over stays.
extern CCandy_BlockTime_InfoVec gAllCandyInfoVec;

// How many the windows show at once. They are told of a change as long as the list is no longer.
inline constexpr size_t nCandyPageCount = 20;

// What claims in the next block can still reach.
CCandy_BlockTime_InfoVec GetOpenCandy();

// Looks through the candy that was put at a height, or at any, for what the addresses can claim,
// and adds it. Given a height, it also takes out what they cannot claim any more, so they must be
// all of the wallet's. The caller holds no lock.
void ListCandy(std::optional<int> nOnlyHeight, const std::vector<std::string>& addresses);

// Has the candy that the wallet's transaction claims, if any, looked at again by other threads:
// now, and when the transaction is out of the pool. The caller holds cs_main.
void ReviewClaimedCandy(const CTransaction& tx);

// Fills the list once the masternode list is there, and again for keys that come in later. From the
// first scan on it follows new candy and the wallet's claims. Runs until it is interrupted, while
// there is a wallet.
void ThreadGetAllCandyInfo();
