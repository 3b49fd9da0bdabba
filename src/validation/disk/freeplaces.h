// Places in the block files whose blocks this node has given up. New blocks take them before the
// files grow.
#pragma once

#include "chain/blockfileinfo.h"

#include <memory>

class CDBBatch;

// The size of the block that is stored there; 0 when it cannot be read.
unsigned int GetStoredSize(const CDiskBlockPos& pos);

// Gives up a block. Its place is free once the index on the disk does not point there any more: the
// next write of the index that the node waits for sees to that, and is due when much was given up.
void ReleasePlace(const CDiskBlockPos& pos);
bool IsReleaseDue();
// A place for a record of that size; null when there is none.
CDiskBlockPos TakeFreePlace(unsigned int recordSize);

// To be written before the index: what has been taken since must not seem free after a power
// failure.
std::unique_ptr<CDBBatch> EncodeFreePlaces();
// Once all that has changed in the index is on the disk.
void FreeReleasedPlaces();

// With the block index.
void LoadFreePlaces();
void ForgetFreePlaces();
