// Whether a produced block came in its producer's turn, by one loop.
#pragma once

class CBlockHeader;
class CKeyID;
struct JposLoop;

// Why not: the signer does not have the slot, or claims more active time than it has. Null when all
// is well, also after a reset of the selection, when nobody can judge.
const char* FindTurnFault(const CKeyID& signer, const CBlockHeader& header, int height,
                          const JposLoop& loop);
