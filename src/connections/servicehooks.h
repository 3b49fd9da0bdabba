// What the connection manager asks of the services, which define these functions. Any thread may
// call.
#pragma once

#include <set>

class CDataStream;
class CService;
class uint256;

// The next masternode to be asked for announcements that no other peer gave, with their hashes.
// False when there is none.
bool PopScheduledMnbRequestConnection(CService& address, std::set<uint256>& hashes);

// Appends the record of a mixing transaction to the stream; false when there is none.
bool GetMixingBroadcast(const uint256& txid, CDataStream& record);
