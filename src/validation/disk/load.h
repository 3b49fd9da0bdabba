#pragma once

#include "chain/blockfileinfo.h"

#include <cstdio>

class CChainParams;
class CCoinsView;

// Start-up's side of the chain state.

// Reads the stored index and the payee records, and makes the tip the block at which the stored
// coins stand. After an unclean end it first brings the records of the indexes to that block. False
// when something cannot be read or does not fit together: then the databases must be rebuilt.
bool LoadBlockIndex();
// Makes the genesis block unless there is one.
bool InitBlockIndex(const CChainParams& params);
void UnloadBlockIndex();

// Imports every block of the file and closes it. With a position the file is one of our own block
// files, and the blocks stay where they are. False when the disk refuses to give what a file holds:
// then blocks are missing that are there.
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
