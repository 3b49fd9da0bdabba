// What the rules and queries of applications ask of validation, which defines it.
#pragma once

#include "primitives/amount.h"
#include "primitives/feerate.h"

class CBlockIndex;
class CTransaction;
class uint256;

// The least that the chain's rules ask of a transaction with a payload in the next block. The fee
// that this node relays for must not decide which blocks it takes. The caller holds cs_main.
CFeeRate GetPayloadFeeRate();

// The coins that a block creates, without its fees. It has a block before it.
CAmount GetCreatedCoins(const CBlockIndex& index);

// From the pool or the chain. With the transaction index it does not wait for cs_main.
bool FindTransaction(const uint256& txid, CTransaction& tx);
