#include "chain/blockindex.h"

#include "primitives/block.h"
#include "util/tinyformat.h"

#include <algorithm>

namespace
{

constexpr int MEDIAN_TIME_SPAN = 11;

int ClearLowestBit(int number)
{
    return number & (number - 1);
}

int GetSkipHeight(int height)
{
    if (height < 2) return 0;
    return height & 1 ? ClearLowestBit(ClearLowestBit(height - 1)) + 1 : ClearLowestBit(height);
}

}  // namespace

// With six years of blocks each byte takes six megabytes.
static_assert(sizeof(CBlockIndex) <= 84);

StableArray<CBlockIndex> blockEntries;
StableArray<arith_uint256> minedWork;

CBlockIndex::CBlockIndex(const CBlockHeader& header, const uint256& hash)
    : nVersion(header.nVersion), nTime(header.nTime), nBits(header.nBits), hash(hash)
{
}

const arith_uint256& CBlockIndex::GetMinedWork() const
{
    static const arith_uint256 none;
    return work ? minedWork[work] : none;
}

arith_uint256 CBlockIndex::GetChainWork() const
{
    return sharesWork ? arith_uint256() : GetMinedWork();
}

void CBlockIndex::SetMinedWork(const arith_uint256& sum)
{
    if (!work || sharesWork) work = minedWork.Add();
    sharesWork = false;
    minedWork[work] = sum;
}

void CBlockIndex::ShareMinedWork(const CBlockIndex& parent)
{
    work = parent.work;
    sharesWork = true;
}

int64_t CBlockIndex::GetPastMedianTime() const
{
    int64_t times[MEDIAN_TIME_SPAN];
    int count = 0;
    for (const CBlockIndex* index = this; index && count < MEDIAN_TIME_SPAN; index = index->pprev) {
        times[count++] = index->GetBlockTime();
    }
    std::nth_element(times, times + count / 2, times + count);
    return times[count / 2];
}

bool CBlockIndex::IsValid(BlockStatus level) const
{
    return !(nStatus & BLOCK_FAILED_MASK) && (nStatus & BLOCK_VALID_MASK) >= level;
}

bool CBlockIndex::RaiseValidityLevel(BlockStatus level)
{
    if ((nStatus & BLOCK_FAILED_MASK) || (nStatus & BLOCK_VALID_MASK) >= level) return false;
    nStatus = (nStatus & ~BLOCK_VALID_MASK) | level;
    return true;
}

void CBlockIndex::BuildSkip()
{
    if (pprev) pskip = pprev->GetAncestor(GetSkipHeight(nHeight));
}

const CBlockIndex* CBlockIndex::GetAncestor(int height) const
{
    if (height > nHeight || height < 0) return nullptr;
    const CBlockIndex* index = this;
    int walk = nHeight;
    while (walk > height) {
        const int skip = GetSkipHeight(walk);
        const int skipOfPrev = GetSkipHeight(walk - 1);
        // The long jump pays unless the one from the predecessor lands closer to the target.
        if (index->pskip && (skip == height ||
                             (skip > height && !(skipOfPrev < skip - 2 && skipOfPrev >= height)))) {
            index = index->pskip;
            walk = skip;
        } else {
            index = index->pprev;
            walk--;
        }
    }
    return index;
}

CBlockIndex* CBlockIndex::GetAncestor(int height)
{
    return const_cast<CBlockIndex*>(static_cast<const CBlockIndex*>(this)->GetAncestor(height));
}

std::string CBlockIndex::ToString() const
{
    return tinyformat::format("CBlockIndex(pprev=%p, nHeight=%d, hashBlock=%s)",
                              static_cast<void*>(pprev), nHeight, hash.ToString());
}
