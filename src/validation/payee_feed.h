#pragma once

#include "storage/indexrecords.h"

#include <atomic>
#include <map>
#include <mutex>
#include <string>

class CBlock;
class CBlockIndex;
class CBlockIndexBatch;
class CTransaction;

// Which masternodes the connected blocks paid, and since when this node knows. The stored records
// belong to the block-tree database; this is the copy from which producers are selected.

// By the text of the key id that was paid. Guarded by its mutex, which is taken last and only for a
// look-up or a change. Holds what is stored, or about to be.
extern std::map<std::string, CMasternodePayee_IndexValue> gAllPayeeInfoMap;
extern std::mutex g_mutexAllPayeeInfo;

// From this height on all payments are recorded here, whether or not that block made one; 0 until
// it is reached.
extern std::atomic<int> g_nLocalStartSavePayeeHeight;

// Reads both from the database. LoadBlockIndex does it, before anything can connect a block.
void LoadPayeeRecords();
// When the block index is unloaded.
void ForgetPayeeRecords();

// The key id, as text, of the masternode that a block pays; empty when it pays none. Only the exact
// payment counts: the second output of a superblock is something else.
std::string GetPaidMasternode(const CTransaction& coinbase, int height);

// The records as the chain up to that block has them, on whatever branch. The caller holds cs_main.
std::map<std::string, CMasternodePayee_IndexValue> GetPayeesAt(const CBlockIndex& last);

// Counts the payment of a block that is being connected, if it made one, in the copy. The caller
// sees to it that the stored record follows (CBlockIndexBatch::AddMasternodePayee).
void NotePayee(CBlockIndexBatch& batch, const std::string& payee, const CBlockIndex& index);
// Brings the copy of a payee in line after a block was taken back; gives what is stored now, with
// no payments when that is nothing.
CMasternodePayee_IndexValue RefreshPayee(const std::string& payee);
