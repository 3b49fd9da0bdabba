// The record by which a produced block names its producer; validation/jpos_check.h reads it.
#pragma once

class CBlock;
class CBlockIndex;
class CKey;
struct JposProducer;

// Signs the record with the producer's key, adds it to the coinbase of a block that was assembled
// on prev, and signs the whole block, which may not be changed any more. False is logged and leaves
// the block as it was.
bool CoinBaseAddJPosExtraData(CBlock& block, const CBlockIndex& prev, const JposProducer& producer,
                              const CKey& key);
