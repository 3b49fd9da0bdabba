#pragma once

#include "chain/blockfileinfo.h"

#include <cstdio>
#include <optional>

class CChainParams;
class CCoinsView;

// Start-up's side of the chain state.

// Reads the stored index and the payee records, and makes the tip the block at which the stored
// coins stand. After an unclean end it first brings the records of the indexes to that block. False
// when something cannot be read or does not fit together: then the databases must be rebuilt.
bool LoadBlockIndex();
// Set by that at the first start of this version, when it has taken back the marks of failed blocks
// that may have been sound. What peers were charged for them has to go too.
extern bool fMarksTakenBack;
// Makes the genesis block unless there is one.
bool InitBlockIndex(const CChainParams& params);
void UnloadBlockIndex();
// The first block of the stored chain that its producer should have signed whole and did not: a
// version of the program that did not ask for that has followed it. Looks through the chain once,
// and remembers that it is sound.
std::optional<int> FindUnsignedBlock();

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
