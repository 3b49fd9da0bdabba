/*
 * Provides a synthetic chain on which tests connect and disconnect blocks that consist only of
 * balance changes. Connect writes a block's changes to the database and then appends the resulting
 * balances to blocks; Disconnect undoes both, so database and model can be compared at any point.
 */
#pragma once

#include "assets/candy/changes.h"
#include "assets/candy/files.h"
#include "assets/candy/totals.h"
#include "assets/chainhooks.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "storage/blockundo.h"
#include "support/heights.h"
#include "support/syntheticchain.h"

#include <map>
#include <string>
#include <vector>

// A made-up chain whose blocks only change what addresses hold, and the same told in the plainest
// way: what every address held after each block.
class CandyChain : public SyntheticChain
{
protected:
    using Amounts = std::map<std::string, CAmount>;
    static constexpr int FIRST = 100;  // the first block that counts

    struct Block {
        Amounts held;
        bool fCandy = false;
        CAmount nFiltered = 0;
    };

    // The switch heights are set in the initialiser list, before the network is selected and the
    // chain is made. The chain ends at 99, so the first Connect gives block 100.
    CandyChain() : heights(MakeHeights())
    {
        SelectParams("regtest");
        MakeChain(FIRST - 1);
    }

    // An address text of the selected network for each number.
    static std::string Address(int i)
    {
        // Repeats the number in all 20 bytes of the key hash, so numbers from 0 to 255 give
        // distinct addresses.
        return CQuenaryAddress(CKeyID(uint160(std::vector<unsigned char>(20, i)))).ToString();
    }

    void Connect(const Amounts& changes = {}, bool fCandy = false)
    {
        CBlockIndex* prev = chainActive.Tip();
        CBlockIndex* index = AddEntry(prev, prev->nHeight + 1, prev->nTime + 100);
        CChangeInfo info;
        info.nHeight = index->nHeight;
        info.nReward = GetCreatedCoins(*index);
        info.fCandy = fCandy;
        info.mapChangeAmount = changes;
        CBlockIndexBatch batch(*pblocktree, index->GetBlockHash(), index->nHeight,
                               prev->GetBlockHash());
        PutChangeInfoToList(batch, info);
        // A failed commit returns here, before the tip and the model have moved.
        ASSERT_TRUE(batch.Commit());
        SetTip(index);

        Block block;
        if (!blocks.empty()) block.held = blocks.back().held;
        for (const auto& [address, nChange] : changes) {
            // Addresses that drop to zero are removed: 10 followed by -10 leaves no entry.
            if ((block.held[address] += nChange) == 0) block.held.erase(address);
        }
        block.fCandy = fCandy;
        block.nFiltered = GetFilterAmount(info);
        blocks.push_back(block);
    }

    // Needs at least one connected block. The records are undone first, as their hash is read from
    // the tip.
    void Disconnect()
    {
        ASSERT_TRUE(pblocktree->UndoBlockRecords(chainActive.Tip()->GetBlockHash()));
        SetTip(chainActive.Tip()->pprev);
        blocks.pop_back();
    }

    std::vector<int> CandyHeights() const
    {
        std::vector<int> result;
        for (size_t i = 0; i < blocks.size(); ++i) {
            if (blocks[i].fCandy) result.push_back(FIRST + int(i));
        }
        return result;
    }

    // Gives the changes that lead from one state to the other, without zeros. From 8 to no entry,
    // the result is -8.
    static Amounts Difference(const Amounts& to, const Amounts& from)
    {
        Amounts result = to;
        for (const auto& [address, nAmount] : from) {
            if ((result[address] -= nAmount) == 0) result.erase(address);
        }
        return result;
    }

    std::vector<Block> blocks;  // from the height FIRST on

private:
    static SwitchHeights MakeHeights()
    {
        SwitchHeights heights;
        heights.critical = FIRST;
        return heights;
    }
    static void SetTip(CBlockIndex* index)
    {
        chainActive.SetTip(index);
        // Code that measures the age of a candy reads this global, so it has to follow the tip.
        g_nChainHeight = index->nHeight;
    }

    const ScopedHeights heights;
};
