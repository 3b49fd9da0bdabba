#pragma once

#include <gtest/gtest.h>

#include <map>
#include <string>

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "storage/blocktreedb.h"
#include "storage/blockundo.h"
#include "support/tempdir.h"
#include "util/uint256.h"

// A block-tree database whose blocks are numbered from 1; block 0 is the genesis block.
class IndexTest : public testing::Test
{
protected:
    IndexTest() { g_nChainHeight = 1000000; }
    ~IndexTest() override { g_nChainHeight = -1; }

    static uint256 Id(int n)
    {
        uint256 id;
        id.data[0] = n;
        id.data[1] = n >> 8;
        id.data[31] = 1;
        return id;
    }
    static uint256 Block(int nHeight)
    {
        return nHeight == 0 ? Params().GetConsensus().hashGenesisBlock : Id(nHeight + 10000);
    }
    static CBlockIndexBatch Connect(CBlockTreeDB& db, int nHeight)
    {
        return CBlockIndexBatch(db, Block(nHeight), nHeight, Block(nHeight - 1));
    }

    // Everything that is stored, byte for byte.
    static std::map<std::string, std::string> Everything(const CBlockTreeDB& db)
    {
        std::map<std::string, std::string> records;
        const auto it = db.NewIterator();
        for (it->SeekToFirst(); it->Valid(); it->Next()) {
            db_detail::Raw key, value;
            it->GetKey(key);
            it->GetValue(value);
            records[key.bytes] = value.bytes;
        }
        return records;
    }

    struct Network {
        Network() { SelectParams(CBaseChainParams::REGTEST); }
    } network;
    TemporaryDataDir dir;
    CBlockTreeDB db{1 << 20, true};
};
