#include "chain/chain.h"

#include "primitives/block.h"

#include <algorithm>

CCriticalSection cs_main;
BlockMap mapBlockIndex;
CChain chainActive;
CBlockIndex* pindexBestHeader = nullptr;
std::atomic<int> g_nChainHeight{-1};

void CChain::SetTip(CBlockIndex* index)
{
    if (!index) {
        vChain.clear();
        return;
    }
    const size_t length = index->nHeight + 1;
    // A vector that grows by itself doubles.
    if (length > vChain.capacity()) vChain.reserve(length + length / 16);
    vChain.resize(length);
    for (BlockRef block(index); block && vChain[block->nHeight] != block; block = block->pprev) {
        vChain[block->nHeight] = block;
    }
}

CBlockLocator CChain::GetLocator(const CBlockIndex* index) const
{
    constexpr size_t DENSE_HASHES = 10;

    CBlockLocator locator;
    if (!index) index = Tip();
    if (!index) return locator;
    locator.vHave.reserve(32);
    int step = 1;
    while (index) {
        locator.vHave.push_back(index->GetBlockHash());
        if (index->nHeight == 0) break;
        const int height = std::max(index->nHeight - step, 0);
        index = Contains(index) ? (*this)[height] : index->GetAncestor(height);
        if (locator.vHave.size() > DENSE_HASHES) step *= 2;
    }
    return locator;
}

const CBlockIndex* CChain::FindFork(const CBlockIndex* index) const
{
    if (!index) return nullptr;
    if (index->nHeight > Height()) index = index->GetAncestor(Height());
    while (index && !Contains(index)) {
        const CBlockIndex* further = index->pskip;
        index = further && !Contains(further) ? further : index->pprev;
    }
    return index;
}

CBlockIndex* LookupBlockIndex(const uint256& hash)
{
    return mapBlockIndex.Find(hash);
}

int GetPrevBlockHeight(const uint256& hash)
{
    LOCK(cs_main);
    const CBlockIndex* index = LookupBlockIndex(hash);
    return index ? index->nHeight : -1;
}

const CBlockIndex* FindCommonBlock(const CBlockIndex* a, const CBlockIndex* b)
{
    const int height = std::min(a->nHeight, b->nHeight);
    a = a->GetAncestor(height);
    b = b->GetAncestor(height);
    while (a != b) {
        const bool isFurther = a->pskip != b->pskip;
        a = isFurther ? a->pskip : a->pprev;
        b = isFurther ? b->pskip : b->pprev;
    }
    return a;
}

CBlockIndex* FindForkInGlobalIndex(const CChain& chain, const CBlockLocator& locator)
{
    for (const uint256& hash : locator.vHave) {
        CBlockIndex* index = LookupBlockIndex(hash);
        if (index && chain.Contains(index)) return index;
    }
    return chain.Genesis();
}
