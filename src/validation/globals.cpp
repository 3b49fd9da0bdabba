#include "validation/globals.h"

#include "consensus/heights.h"
#include "consensus/pow.h"
#include "mempool/txmempool.h"
#include "policy/settings.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"

#include <stdexcept>

std::set<CBlockIndex*> setBlockIndexCandidates;
std::multimap<CBlockIndex*, CBlockIndex*> mapBlocksUnlinked;
std::set<CBlockIndex*> setChangedBlockIndex;
CBlockIndex* pindexBestInvalidBlock = nullptr;
uint32_t nNextSequenceId = 1;

std::unique_ptr<CCoinsViewCache> pcoinsTip;
std::unique_ptr<CBlockTreeDB> pblocktree;
CTxMemPool mempool{CFeeRate(DEFAULT_MIN_RELAY_TX_FEE)};

VersionBitsCache versionbitscache;

size_t nCoinCacheUsage = 1500000;
uint256 hashAssumeValid;
int nScriptCheckThreads = 0;

std::atomic<bool> fImporting{false};
std::atomic<bool> fReindex{false};
bool fTxIndex = true;
bool fAddressIndex = false;
bool fTimestampIndex = false;
bool fSpentIndex = false;
bool fCheckBlockIndex = false;
bool fCheckpointsEnabled = true;
bool fRequireStandard = true;
unsigned int nBytesPerSigOp = 20;
bool fEnableReplacement = false;
bool fAlerts = true;
bool fHaveGUI = false;
bool fPruneMode = false;
uint64_t nPruneTarget = 0;
bool fHavePruned = false;
bool fPruneCheckDue = false;

std::atomic<bool> fVIP0001WasLockedIn{false};
std::atomic<bool> fVIP0001ActiveAtTip{false};

std::map<uint256, int64_t> mapRejectedBlocks;

std::mutex csBestBlock;
std::condition_variable cvBlockChange;
uint256 hashBestBlock;

bool CompareBestChainActiveTime(const CBlockIndex* a, const CBlockIndex* b, bool orEqual)
{
    return a->nChainActiveTime > b->nChainActiveTime ||
           (orEqual && a->nChainActiveTime == b->nChainActiveTime);
}

bool HasMoreChain(const CBlockIndex* a, const CBlockIndex* b)
{
    const bool producedA = a->nHeight >= g_nStartJPOSHeight;
    const bool producedB = b->nHeight >= g_nStartJPOSHeight;
    if (producedA != producedB) return producedA;
    return producedA ? CompareBestChainActiveTime(a, b, false) : a->nChainWork > b->nChainWork;
}

bool CBlockIndexCandidateComparator::operator()(const CBlockIndex* a, const CBlockIndex* b) const
{
    if (a->nHeight >= g_nStartJPOSHeight || b->nHeight >= g_nStartJPOSHeight) {
        if (a->nHeight > b->nHeight && a->nChainActiveTime > b->nChainActiveTime) return false;
        if (a->nHeight < b->nHeight && a->nChainActiveTime < b->nChainActiveTime) return true;
    }
    if (a->nChainWork != b->nChainWork) return a->nChainWork < b->nChainWork;
    // The block whose data came first is the better one.
    if (a->nSequenceId != b->nSequenceId) return a->nSequenceId > b->nSequenceId;
    return std::greater<const CBlockIndex*>()(a, b);
}

static CBlockIndex* Insert(const uint256& hash, std::unique_ptr<CBlockIndex> entry)
{
    const auto inserted = mapBlockIndex.emplace(hash, entry.get()).first;
    entry->pBlockHash = &inserted->first;
    return entry.release();
}

CBlockIndex* AddToBlockIndex(const CBlockHeader& header, const uint256& hash)
{
    if (CBlockIndex* known = LookupBlockIndex(hash)) return known;

    CBlockIndex* index = Insert(hash, std::make_unique<CBlockIndex>(header));
    index->pprev = LookupBlockIndex(header.hashPrevBlock);
    if (index->pprev) {
        index->nHeight = index->pprev->nHeight + 1;
        index->BuildSkip();
    }
    SetChainMeasure(index);
    index->RaiseValidityLevel(BLOCK_VALID_TREE);
    if (!pindexBestHeader || HasMoreChain(index, pindexBestHeader)) pindexBestHeader = index;
    setChangedBlockIndex.insert(index);
    return index;
}

void SetChainMeasure(CBlockIndex* index)
{
    if (index->nHeight < g_nStartJPOSHeight) {
        index->nChainWork = GetBlockProof(*index);
        if (index->pprev) index->nChainWork += index->pprev->nChainWork;
    } else {
        index->nChainActiveTime = index->nNonce;
        if (index->pprev) index->nChainActiveTime += index->pprev->nChainActiveTime;
    }
}

CBlockIndex* InsertBlockIndex(const uint256& hash)
{
    if (hash.IsNull()) return nullptr;
    if (CBlockIndex* known = LookupBlockIndex(hash)) return known;
    return Insert(hash, std::make_unique<CBlockIndex>());
}
