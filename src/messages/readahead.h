// What idle threads do for the blocks that wait in the queues of the peers. For the message thread.
#pragma once

#include <memory>

class CBlock;
class CMessageHeader;
class CNode;
class uint256;

// Lets them begin with the blocks at the head of a peer's queue. Needs cs_main.
void ReadAhead(CNode& from);
// To be asked for each "block" message when it leaves the queue: the block, if another thread has
// read it and the message was in order. Takes cs_main.
std::shared_ptr<const CBlock> TakeReadBlock(const CNode& from);

// Whether a message with that header has a payload with this hash.
bool HasChecksumOf(const CMessageHeader& header, const uint256& payloadHash);
