// What every address holds, as records of the block-tree database that come and go with the blocks.
//
// An address has one record for what it holds now, unless that is nothing, and one for each candy
// height after which its coins changed before the next, with what it held there. They stand in this
// order, so the first record from a candy height on says what the address held at that height.
#pragma once

#include "primitives/amount.h"

#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <string>
#include <utility>
#include <vector>

class CBlockIndexBatch;
class CBlockTreeDB;
class CDBIterator;

// Stands for what an address holds now.
inline constexpr int32_t HEIGHT_NOW = std::numeric_limits<int32_t>::max();

// Adds a block's changes. The last candy height below the block is 0 when there is none.
void ChangeBalances(CBlockIndexBatch& batch, const std::map<std::string, CAmount>& changes,
                    int nLastCandyHeight);

// What an address held at a candy height, or holds now.
CAmount ReadBalance(const CBlockTreeDB& db, const std::string& address, int nHeight = HEIGHT_NOW);

// The records of one address from a height on, in their order.
std::vector<std::pair<int32_t, CAmount>> ReadBalances(CDBIterator& records,
                                                      const std::string& address, int nHeight);

// Calls apply(address, height, amount, next) for every record in the order of the addresses' bytes.
// Between its height and the next candy height the address went from `amount` to `next`; what it
// holds now has the height HEIGHT_NOW. Can be interrupted.
void ForEachBalance(CDBIterator& records,
                    const std::function<void(const std::string& address, int nHeight,
                                             CAmount nAmount, CAmount nNext)>& apply);

// Records by address and height.
using BalanceRecords = std::map<std::pair<std::string, int32_t>, CAmount>;
// Puts these in the place of all that are stored, in one step. The caller holds cs_main.
void ReplaceBalances(CBlockTreeDB& db, const BalanceRecords& balances);
