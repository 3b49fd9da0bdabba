// The node's two databases. Created at start-up, released at shutdown.
#pragma once

#include <memory>

class BackgroundWriter;
class CBlockTreeDB;
class CCoinsViewCache;

// The coins at the tip, over the coin database. Guarded by cs_main.
extern std::unique_ptr<CCoinsViewCache> pcoinsTip;
// Written under cs_main.
extern std::unique_ptr<CBlockTreeDB> pblocktree;
// Writes the block index and what it points to. The coins follow once that has ended well: on the
// disk they must never stand at a block that is not there.
extern BackgroundWriter indexWriter;

// Which indexes are kept. Written at start-up, before the threads that read them exist.
extern bool fTxIndex;
extern bool fAddressIndex;
extern bool fTimestampIndex;
extern bool fSpentIndex;
