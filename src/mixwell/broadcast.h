#pragma once

class CDataStream;
class uint256;

// A mixing transaction that a masternode vouches for is relayed in a signed record. Appends the record
// of a transaction to the stream; false when there is none. Any thread may call.
bool GetMixingBroadcast(const uint256& txid, CDataStream& record);
