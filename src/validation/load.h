#pragma once

#include "chain/blockfileinfo.h"

#include <cstdio>

class CChainParams;
class CCoinsView;

// Start-up's side of the chain state.

// Reads the stored index. False when it cannot be read or does not fit the stored coins.
bool LoadBlockIndex();
// Makes the genesis block unless there is one.
bool InitBlockIndex(const CChainParams& params);
void UnloadBlockIndex();

// Brings the index records back to the block at which the stored coins stand, after an unclean end.
// Needs the loaded block index and the coins.
bool RepairIndexRecords();

// Imports every block of the file and closes it. With a position the file is one of our own block
// files, and the blocks stay where they are. True when at least one block was accepted.
bool LoadExternalBlockFile(const CChainParams& params, FILE* file, CDiskBlockPos* pos = nullptr);

// Walks the last blocks backwards, and at level 4 forwards again, in a scratch view. Writes
// nothing.
class CVerifyDB
{
public:
    CVerifyDB();
    ~CVerifyDB();
    bool VerifyDB(const CChainParams& params, CCoinsView* coinsview, int checkLevel,
                  int checkDepth);
};
