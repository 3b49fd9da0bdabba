// Turns the stored block index into the tree in memory.
#include <atomic>
#include <cstdint>
#include <memory_resource>
#include <utility>
#include <vector>

#include "chain/blockmap.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "storage/blocktreedb.h"
#include "storage/diskblockindex.h"
#include "storage/indexkeys.h"
#include "storage/indexrecords.h"
#include "util/endian.h"
#include "util/largepages.h"
#include "util/log.h"
#include "util/threads.h"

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
// height: so each is found beside its parent, and a walk along the chain is one along the
// memory.
//
// All cores share each step, since nearly every entry waits for the memory.
class Loader
{
public:
    explicit Loader(const CBlockTreeDB& db) : db(db) {}
    bool Load() { return ReadHeights() && ReadEntries() && LinkParents(); }

private:
    static bool Fail(const std::string& what)
    {
        return LogPrintError("%s: %s", "LoadBlockIndexGuts", what);
    }

    // Calls visit(hash, record, place) for all until one gives false. What it stores as the place
    // of a record is there again in the next walk.
    template <typename Record, typename Visit>
    bool ForEach(const Visit& visit)
    {
        std::atomic<bool> fine = true;
        ShareAmongCores(places.size(), [&](size_t begin, size_t end) {
            std::vector<uint32_t>& known = places[begin];
            size_t count = 0;
            const auto records = db.NewIterator();
            std::pair<char, uint256> key(BLOCK_INDEX, {});
            WriteBE<uint16_t>(key.second.data, begin);
            for (records->Seek(key); fine && records->Valid(); records->Next()) {
                if (!records->GetKey(key) || key.first != BLOCK_INDEX ||
                    ReadBE<uint16_t>(key.second.data) >= end) {
                    return;
                }
                Record record;
                if (count == known.size()) known.push_back(0);
                if (!records->GetValue(record)) {
                    fine = Fail("failed to read value");
                } else if (!visit(key.second, record, known[count++])) {
                    fine = false;
                }
            }
        });
        return fine;
    }

    bool ReadHeights();
    bool ReadEntries();
    bool LinkParents();

    const CBlockTreeDB& db;
    // Where each record's entry is in memory; at first its height. Each core has a list of its own,
    // under the first two bytes with which its part of the hashes begins.
    std::vector<std::vector<uint32_t>> places{1 << 16};
    std::pmr::vector<uint256> parents{&LargePages::Instance()};
};

bool Loader::ReadHeights()
{
    if (!ForEach<StoredHeight>([](const uint256&, const StoredHeight& record, uint32_t& place) {
            place = record.nHeight;
            return true;
        })) {
        return false;
    }
    size_t count = 0;
    for (const auto& heights : places) count += heights.size();
    // Where the entries of each height end. A tree has no gap, so no height is larger than its
    // number of blocks.
    std::vector<uint32_t> ends(count + 1);
    for (const auto& heights : places) {
        for (const uint32_t height : heights) {
            if (height >= count) return Fail("blocks are missing");
            ++ends[height + 1];
        }
    }
    for (size_t i = 1; i < ends.size(); ++i) ends[i] += ends[i - 1];
    for (auto& heights : places) {
        for (uint32_t& height : heights) height = ends[height]++;
    }
    mapBlockIndex.Allocate(count);
    parents.resize(count);
    return true;
}

bool Loader::ReadEntries()
{
    const auto fill = [&](const uint256& hash, const CDiskBlockIndex& disk, uint32_t place) {
        CBlockIndex& index = mapBlockIndex[place];
        mapBlockIndex.Name(index, hash);
        Fill(index, disk);
        parents[place] = disk.header.hashPrevBlock;
        return HasItsWork(index) || Fail("CheckProofOfWork failed: " + index.ToString());
    };
    const bool read = ForEach<CDiskBlockIndex>(fill);
    if (read) mapBlockIndex.LinkAll();
    return read;
}

bool Loader::LinkParents()
{
    std::atomic<bool> fine = true;
    ShareAmongCores(parents.size(), [&](size_t begin, size_t end) {
        for (size_t place = begin; place < end && fine; ++place) {
            CBlockIndex& index = mapBlockIndex[place];
            const uint256& parent = parents[place];
            index.pprev = mapBlockIndex.Find(parent);
            const bool follows = index.pprev ? index.nHeight == index.pprev->nHeight + 1
                                             : index.nHeight == 0 && parent.IsNull();
            if (!follows) fine = Fail("the index lacks block " + parent.ToString());
        }
    });
    return fine;
}
}  // namespace

bool CBlockTreeDB::LoadBlockIndexGuts()
{
    ForgetUnwritten();
    return Loader(*this).Load();
}
