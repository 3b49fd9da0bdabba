#pragma once

class CBlock;
class CTransaction;
class CTxMemPool;

// A new tip can rule out transactions of the pool without spending their inputs: the block
// registers the same name or claims the same candy, or a lock has become too short. Every block
// made with such a transaction would be invalid.

// Takes the transactions that no further block can hold out of the pool, with all that depends on
// them, and tells the listeners. What only waits for another transaction of the pool stays. Does
// nothing while the node catches up: heights far below the present say little. The caller holds
// cs_main, but not the pool's lock.
//
// Given the block that has just become the tip, it looks only at what that can have ended.
void ReviewMempool(CTxMemPool& pool, const CBlock* connected = nullptr);

// Whether no further block can hold the transaction, though no other spends its coins: the active
// chain has given its name or candy to another, or its lock has become too short. That lasts until
// the tip is replaced. Never while the node catches up. The caller holds cs_main.
bool IsRuledOut(const CTransaction& tx);
