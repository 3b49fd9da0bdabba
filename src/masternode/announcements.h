#pragma once

#include <set>

class CService;
class uint256;

// The next masternode to be asked for announcements that no other peer gave, with their hashes. False
// when there is none. Any thread may call.
bool PopScheduledMnbRequestConnection(CService& address, std::set<uint256>& hashes);
