#include "chain/blockfileinfo.h"

#include "util/time.h"
#include "util/tinyformat.h"

#include <algorithm>

std::string CDiskBlockPos::ToString() const
{
    return tinyformat::format("CBlockDiskPos(nFile=%i, nPos=%i)", nFile, nPos);
}

void CBlockFileInfo::RecordBlock(unsigned int height, uint64_t time)
{
    nMinHeight = nBlockCount == 0 ? height : std::min(nMinHeight, height);
    nMinTime = nBlockCount == 0 ? time : std::min(nMinTime, time);
    nBlockCount++;
    nMaxHeight = std::max(nMaxHeight, height);
    nMaxTime = std::max(nMaxTime, time);
}

std::string CBlockFileInfo::ToString() const
{
    return tinyformat::format("CBlockFileInfo(blocks=%u, size=%u, heights=%u...%u, time=%s...%s)",
                       nBlockCount, nDataSize, nMinHeight, nMaxHeight,
                       DateTimeStrFormat("%Y-%m-%d", nMinTime),
                       DateTimeStrFormat("%Y-%m-%d", nMaxTime));
}
