#pragma once

class CTransaction;
class CTxMemPool;
class CTxMemPoolEntry;

// Whether the transaction agrees to be replaced in the pool by one that pays more.
bool SignalsOptInRBF(const CTransaction& tx);

// Whether the transaction or one that it depends on does. Throws std::runtime_error when that would
// need the pool and the transaction is not in it. The caller holds the pool's lock.
bool IsRBFOptIn(const CTxMemPoolEntry& entry, const CTxMemPool& pool);
