// Places in the block files whose blocks this node has given up. New blocks take them before the
// files grow.
#pragma once

#include "chain/blockfileinfo.h"

// The size of the block that is stored there; 0 when it cannot be read.
unsigned int GetStoredSize(const CDiskBlockPos& pos);

// Gives up a block. Its place is free once the index on the disk does not point there any more: the
// next write of the index sees to that, and is due when much waits for it.
void ReleasePlace(const CDiskBlockPos& pos);
bool IsReleaseDue();
// A place for a record of that size; null when there is none.
CDiskBlockPos TakeFreePlace(unsigned int recordSize);

// Before the index is written: what has been taken since must not seem free after a power failure.
void StoreFreePlaces();
// After it was written.
void FreeReleasedPlaces();

// With the block index.
void LoadFreePlaces();
void ForgetFreePlaces();
