#include "validation/globals.h"

#include "consensus/heights.h"
#include "consensus/pow.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "validation/branches.h"

#include <stdexcept>

std::set<CBlockIndex*> setBlockIndexCandidates;
std::multimap<CBlockIndex*, CBlockIndex*> mapBlocksUnlinked;
std::set<CBlockIndex*> setChangedBlockIndex;
CBlockIndex* pindexBestInvalidBlock = nullptr;
uint32_t nNextSequenceId = 1;

VersionBitsCache versionbitscache;

std::atomic<bool> fImporting{false};
std::atomic<bool> fReindex{false};

std::atomic<bool> fVIP0001WasLockedIn{false};
std::atomic<bool> fVIP0001ActiveAtTip{false};

std::mutex csBestBlock;
std::condition_variable cvBlockChange;
uint256 hashBestBlock;

static bool BothMined(const CBlockIndex* a, const CBlockIndex* b)
{
    return a->nHeight < g_nStartJPOSHeight && b->nHeight < g_nStartJPOSHeight;
}

bool HasMoreChain(const CBlockIndex* a, const CBlockIndex* b)
{
    const arith_uint256& workOfA = a->GetMinedWork();
    const arith_uint256& workOfB = b->GetMinedWork();
    if (workOfA != workOfB) return workOfA > workOfB;
    return !BothMined(a, b) && a->nHeight > b->nHeight;
}

CBlockIndex* AddToBlockIndex(const CBlockHeader& header, const uint256& hash)
{
    if (CBlockIndex* known = LookupBlockIndex(hash)) return known;

    CBlockIndex* index = mapBlockIndex.Add(hash);
    index->nVersion = header.nVersion;
    index->nTime = header.nTime;
    index->nBits = header.nBits;
    pblocktree->KeepHeader(*index, header);
    index->pprev = LookupBlockIndex(header.hashPrevBlock);
    if (index->pprev) {
        index->nHeight = index->pprev->nHeight + 1;
        index->BuildSkip();
    }
    SetChainMeasure(index);
    index->RaiseValidityLevel(BLOCK_VALID_TREE);
    if (!pindexBestHeader || HasMoreChain(index, pindexBestHeader)) pindexBestHeader = index;
    setChangedBlockIndex.insert(index);
    NoteBranch(index);
    return index;
}

void SetChainMeasure(CBlockIndex* index)
{
    if (index->nHeight < g_nStartJPOSHeight) {
        arith_uint256 work = GetBlockProof(*index);
        if (index->pprev) work += index->pprev->GetMinedWork();
        index->SetMinedWork(work);
    } else if (index->pprev) {
        index->ShareMinedWork(*index->pprev);
    }
}
