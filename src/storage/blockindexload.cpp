// Turns the stored block index into the tree in memory.
#include <boost/thread/thread.hpp>

#include "chain/blockmap.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/diskblockindex.h"
#include "storage/indexkeys.h"
#include "util/log.h"

using namespace indexkeys;

namespace
{
// The front of a stored entry.
struct StoredHeight {
    int32_t nHeight = 0;

    SERIALIZATION_OP
    {
        int nStreamVersion = nVersion;
        READ_WRITE(CVarInt(nStreamVersion), CVarInt(self.nHeight));
    }
};

uint256 HashOf(const CDiskBlockIndex& disk)
{
    if (!disk.hashBlock.IsNull()) return disk.hashBlock;
    CBlockHeader header;
    static_cast<CBlockHeaderFields&>(header) = disk.header;
    return header.GetHash();
}

void Fill(CBlockIndex& index, const CDiskBlockIndex& disk)
{
    index.nHeight = disk.nHeight;
    index.nFile = disk.nFile;
    index.nBlockFilePos = disk.nBlockFilePos;
    index.nVersion = disk.header.nVersion;
    index.nTime = disk.header.nTime;
    index.nBits = disk.header.nBits;
    index.nStatus = disk.nStatus;
    index.nTx = disk.nTx;
}

// Produced blocks carry no work, nor does the fork block, which can be judged only when the entries
// before it are there.
bool HasItsWork(const CBlockIndex& index)
{
    return index.nHeight >= g_nStartJPOSHeight || index.nHeight == g_nCriticalHeight ||
           CheckProofOfWork(index.GetBlockHash(), index.nBits, Params().GetConsensus());
}

// The records come in the order of their hashes, which is none. In memory the entries lie by
// height: so each is found beside its parent, and whoever walks along the chain walks along the
// memory.
class Loader
{
public:
    explicit Loader(CDBIterator& records) : records(records) {}
    bool Load() { return CountHeights() && ReadEntries() && LinkParents(); }

private:
    static bool Fail(const std::string& what)
    {
        return LogPrintError("%s: %s", "LoadBlockIndexGuts", what);
    }

    // Calls visit with each record until it gives false.
    template <typename Record, typename Visit>
    bool ForEach(const Visit& visit)
    {
        const std::string_view tag(&BLOCK_INDEX, 1);
        for (records.Seek(BLOCK_INDEX); records.Valid() && records.KeyStartsWith(tag);
             records.Next()) {
            boost::this_thread::interruption_point();
            Record record;
            if (!records.GetValue(record)) return Fail("failed to read value");
            if (!visit(record)) return false;
        }
        return true;
    }

    bool CountHeights();
    bool ReadEntries();
    bool LinkParents();

    CDBIterator& records;
    // Where the entries of each height end; one height further on where they begin.
    std::vector<uint32_t> ends;
    std::vector<uint256> parents;
};

bool Loader::CountHeights()
{
    std::vector<int32_t> heights;
    if (!ForEach<StoredHeight>([&](const StoredHeight& record) {
            heights.push_back(record.nHeight);
            return true;
        })) {
        return false;
    }
    // A tree has no gap, so no height is larger than its number of blocks.
    ends.resize(heights.size() + 1);
    for (const int32_t height : heights) {
        if (height < 0 || size_t(height) >= heights.size()) return Fail("blocks are missing");
        ++ends[height + 1];
    }
    for (size_t i = 1; i < ends.size(); ++i) ends[i] += ends[i - 1];
    mapBlockIndex.Allocate(heights.size());
    parents.resize(heights.size());
    return true;
}

bool Loader::ReadEntries()
{
    return ForEach<CDiskBlockIndex>([&](const CDiskBlockIndex& disk) {
        const uint32_t place = ends[disk.nHeight]++;
        CBlockIndex& index = mapBlockIndex[place];
        mapBlockIndex.Name(index, HashOf(disk));
        Fill(index, disk);
        parents[place] = disk.header.hashPrevBlock;
        return HasItsWork(index) || Fail("CheckProofOfWork failed: " + index.ToString());
    });
}

bool Loader::LinkParents()
{
    for (size_t place = 0; place < parents.size(); ++place) {
        CBlockIndex& index = mapBlockIndex[place];
        if (index.nHeight == 0 && parents[place].IsNull()) continue;
        const uint32_t end = index.nHeight == 0 ? 0 : ends[index.nHeight - 1];
        for (uint32_t other = index.nHeight < 2 ? 0 : ends[index.nHeight - 2]; other < end; ++other) {
            if (mapBlockIndex[other].GetBlockHash() == parents[place]) {
                index.pprev = &mapBlockIndex[other];
            }
        }
        if (!index.pprev) return Fail("the index lacks block " + parents[place].ToString());
    }
    return true;
}
}  // namespace

bool CBlockTreeDB::LoadBlockIndexGuts()
{
    ForgetUnwritten();
    const auto records = NewIterator();
    return Loader(*records).Load();
}
