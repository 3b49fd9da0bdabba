#pragma once

class CTransaction;
class CTxMemPool;

// A new block can contradict the payload of a transaction in the pool without spending its inputs:
// it registers the same name, or claims the same candy. Every block made with such a transaction
// would be invalid.

// Whether the payload rules look at more than the coins that the transaction spends.
bool HasContestedPayload(const CTransaction& tx);

// Takes the transactions that the chain no longer admits out of the pool, with all that depends on
// them, and tells the listeners. One that only waits for another transaction of the pool stays. The
// caller holds cs_main, but not the pool's lock.
void RemoveContradictedPayloads(CTxMemPool& pool);
