#pragma once

#include "primitives/amount.h"

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

class CCoins;
class COutPoint;
class CTransaction;
class CTxOut;
class uint160;
class uint256;
struct CAddressIndexKey;
struct CAddressUnspentKey;
struct CAddressUnspentValue;
struct CSpentIndexKey;
struct CSpentIndexValue;
namespace Consensus
{
struct Params;
}

// Read-only questions about the active chain, its coins and the optional indexes. Each takes the
// locks that it needs.

// Looks in the pool, then in the transaction index, then (with allowSlow) in the block of an
// unspent output. The block hash stays as it was for a pool transaction.
bool GetTransaction(const uint256& txid, CTransaction& tx, const Consensus::Params& params,
                    uint256& blockHash, bool allowSlow = false);

// The first two of these only. Reads without cs_main, so that no other thread waits for the disk;
// takes it when the block hash is asked for.
bool FindInPoolOrIndex(const uint256& txid, CTransaction& tx, uint256* blockHash = nullptr);

// Unspent outputs of the chain; those of the pool count as absent.
bool GetUTXOCoins(const COutPoint& outpoint, CCoins& coins);
int GetUTXOHeight(const COutPoint& outpoint);
int GetUTXOConfirmations(const COutPoint& outpoint);

// The height of a transaction in the chain, else that of the next block.
int GetTxHeight(const uint256& txid, uint256* blockHash = nullptr);

// Height -1 means the tip.
bool GetBlockHash(uint256& hash, int height = -1);

bool GetTimestampIndex(unsigned int high, unsigned int low, std::vector<uint256>& hashes);
bool GetSpentIndex(CSpentIndexKey& key, CSpentIndexValue& value);
bool GetAddressIndex(const uint160& addressHash, int type,
                     std::vector<std::pair<CAddressIndexKey, CAmount>>& entries, int start = 0,
                     int end = 0);
bool GetAddressUnspent(const uint160& addressHash, int type,
                       std::vector<std::pair<CAddressUnspentKey, CAddressUnspentValue>>& outputs);
