#pragma once

#include "consensus/chainparams.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/coinsdb.h"
#include "storage/databases.h"
#include "validation/disk/load.h"

#include <memory>

// The chain state that lies in the data directory, opened and closed as by a process of its own.
// Only what was flushed survives it.
class StoredNode
{
public:
    // Anew forgets the databases, but not the block files.
    explicit StoredNode(bool anew = false)
    {
        constexpr size_t CACHE = 8 << 20;
        SelectParams("regtest");
        pblocktree = std::make_unique<CBlockTreeDB>(CACHE, false, anew);
        coinsdb = std::make_unique<CCoinsViewDB>(CACHE, false, anew);
        pcoinsTip = std::make_unique<CCoinsViewCache>(coinsdb.get());
        loaded = LoadBlockIndex() && InitBlockIndex(Params());
    }
    ~StoredNode()
    {
        UnloadBlockIndex();
        pcoinsTip.reset();
        pblocktree.reset();
        SelectParams("main");
    }

    bool loaded = false;

private:
    std::unique_ptr<CCoinsViewDB> coinsdb;
};
