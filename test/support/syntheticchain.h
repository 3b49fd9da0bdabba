#pragma once

#include "chain/chain.h"
#include "ecc_environment.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/tempdir.h"
#include "util/random.h"
#include "util/time.h"
#include "validation/branches.h"
#include "validation/globals.h"

#include <gtest/gtest.h>

// The chain state of made-up headers, which may begin at any height, over empty coins. Blocks have
// no data, and times are 100 seconds apart.
class SyntheticChain : public testing::Test
{
protected:
    SyntheticChain()
    {
        pcoinsTip = std::make_unique<CCoinsViewCache>(&noCoins);
        pblocktree = std::make_unique<CBlockTreeDB>(1 << 20, true);
    }
    ~SyntheticChain() override
    {
        chainActive.SetTip(nullptr);
        g_nChainHeight = -1;
        mapBlockIndex.clear();
        ForgetBranches();
        setBlockIndexCandidates.clear();
        setChangedBlockIndex.clear();
        mapBlocksUnlinked.clear();
        pindexBestHeader = nullptr;
        versionbitscache.Clear();
        pblocktree.reset();
        pcoinsTip.reset();
        SetMockTime(0);
        SelectParams("main");
    }

    // An entry on top of another, or one without a predecessor.
    static CBlockIndex* AddEntry(CBlockIndex* prev, int height, uint32_t time)
    {
        CBlockIndex* index = mapBlockIndex.Add(GetRandHash());
        index->pprev = prev;
        index->nHeight = height;
        index->nTime = time;
        index->nVersion = 4;
        index->nBits = UintToArith256(Params().GetConsensus().hashPowLimit).GetCompact();
        index->RaiseValidityLevel(BLOCK_VALID_TREE);
        NoteBranch(index);
        pblocktree->KeepHeader(*index, {.nVersion = index->nVersion,
                                        .hashPrevBlock = prev ? prev->GetBlockHash() : uint256(),
                                        .nTime = time,
                                        .nBits = index->nBits});
        return index;
    }

    // Makes a new active chain of so many blocks that ends at the height and the time.
    static CBlockIndex* MakeChain(int tipHeight, int count = 12, uint32_t tipTime = 1600000000)
    {
        CBlockIndex* tip = nullptr;
        for (int i = count - 1; i >= 0; --i) {
            tip = AddEntry(tip, tipHeight - i, tipTime - 100 * i);
        }
        chainActive.SetTip(tip);
        g_nChainHeight = tipHeight;
        pcoinsTip->SetBestBlock(tip->GetBlockHash());
        return tip;
    }

    // Puts a transaction's outputs into the coins.
    static COutPoint AddCoins(const CMutableTransaction& tx, int height, bool coinbase = false)
    {
        const uint256 txid = tx.GetHash();
        CCoinsModifier coins = pcoinsTip->ModifyCoins(txid);
        coins->FromTx(tx, height);
        coins->fCoinBase = coinbase;
        return COutPoint(txid, 0);
    }

    TemporaryDataDir dir;
    CCoinsView noCoins;
};
