// Transactions and output scripts as JSON: the one layout of all commands and of REST.
#pragma once

#include "primitives/transaction.h"
#include "util/uint256.h"

#include <univalue.h>

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>

class CScript;

// What the inputs of transactions spend and what assets look like, remembered for the length of one
// call. A command that shows many transactions uses the same one for all.
class TxLookups
{
public:
    // A transaction of the chain or the pool, else null. Valid until the next call.
    const CTransaction* FindTransaction(const uint256& txid);
    // The decimals of an asset that the chain or the pool knows.
    std::optional<uint8_t> FindDecimals(const uint256& assetId);

private:
    std::map<uint256, std::optional<CTransaction>> transactions;
    std::size_t bytes = 0;
    std::map<uint256, std::optional<uint8_t>> decimals;
};

// All append to the object and leave its earlier members. They take the locks that they need.

// With withHex the script's bytes are shown too.
void ScriptPubKeyToJSON(const CScript& script, UniValue& out, bool withHex);
// An unspent output by itself. Its value is what spending it brings: coins, units of an asset as
// text, or nothing. Version and height are those of its transaction; without a block that is the
// next height.
void UnspentToJSON(const CTxOut& txout, int32_t txVersion, int txHeight, UniValue& coin,
                   TxLookups& lookups);
// A transaction of that height.
void TxToJSON(const CTransaction& tx, int height, UniValue& entry, TxLookups& lookups);
// With the block that holds it, unless the hash is null because none is known.
void TxToJSON(const CTransaction& tx, const uint256& blockHash, UniValue& entry);
