#pragma once

#include "chain/blockmap.h"
#include "util/sync.h"
#include "util/uint256.h"

#include <atomic>
#include <vector>

struct CBlockLocator;

// One path through the tree of headers, from the genesis block to its tip, by height.
class CChain
{
public:
    // Null when the chain is empty.
    CBlockIndex* Genesis() const { return vChain.empty() ? nullptr : vChain.front(); }
    CBlockIndex* Tip() const { return vChain.empty() ? nullptr : vChain.back(); }
    // -1 when the chain is empty.
    int Height() const { return static_cast<int>(vChain.size()) - 1; }

    // Null outside the chain.
    CBlockIndex* operator[](int height) const
    {
        return height < 0 || height > Height() ? nullptr : vChain[height];
    }
    bool Contains(const CBlockIndex* index) const { return (*this)[index->nHeight] == index; }
    // The entry after this one, or null when it is the tip or not in the chain.
    CBlockIndex* Next(const CBlockIndex* index) const
    {
        return Contains(index) ? (*this)[index->nHeight + 1] : nullptr;
    }

    // Null empties the chain.
    void SetTip(CBlockIndex* index);

    // Hashes from the given entry (the tip when null) back to the genesis block, ever sparser.
    CBlockLocator GetLocator(const CBlockIndex* index = nullptr) const;
    // The last common entry of this chain and the one that ends in the given entry.
    const CBlockIndex* FindFork(const CBlockIndex* index) const;

private:
    std::vector<BlockRef> vChain;
};

// Guards all chain state: the block index, the active chain, the coin cache and the block files.
// See util/sync.h for its place among the locks.
extern CCriticalSection cs_main;

extern BlockMap mapBlockIndex;
extern CChain chainActive;
// The best header known; null until there is one.
extern CBlockIndex* pindexBestHeader;

// The height of the active chain, for readers that do not hold cs_main; -1 while it is empty.
extern std::atomic<int> g_nChainHeight;

// The entry of a known block, else null. The caller holds cs_main.
CBlockIndex* LookupBlockIndex(const uint256& hash);
// The height of a known block, else -1. Takes cs_main.
int GetPrevBlockHeight(const uint256& hash);

// The last common entry of two chains.
const CBlockIndex* FindCommonBlock(const CBlockIndex* a, const CBlockIndex* b);

// The entry of the first hash of the locator that lies on the chain; its genesis block when none
// does.
CBlockIndex* FindForkInGlobalIndex(const CChain& chain, const CBlockLocator& locator);
