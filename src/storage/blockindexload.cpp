// Turns the stored block index into the tree in memory.
#include <array>
#include <atomic>
#include <cstdint>
#include <cstring>
#include <memory_resource>
#include <numeric>
#include <utility>
#include <vector>

#include "chain/blockmap.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/diskblockindex.h"
#include "storage/indexkeys.h"
#include "storage/indexrecords.h"
#include "util/largepages.h"
#include "util/log.h"
#include "util/random.h"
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

// The front of an entry's hash, as the keys have it.
struct HashFront {
    uint32_t front = 0;

    SERIALIZATION_OP { READ_WRITE(CBigEndian(self.front)); }
};

// Stands for a hash in a quarter of the room. A miner who chooses the hashes of his blocks cannot
// tell which of them look alike.
class Digest
{
public:
    Digest()
    {
        for (uint64_t& factor : factors) factor = GetRand(UINT64_MAX) | 1;
    }
    uint64_t operator()(const uint256& hash) const
    {
        std::array<uint64_t, 4> words;
        std::memcpy(words.data(), hash.begin(), sizeof(words));
        return std::inner_product(words.begin(), words.end(), factors.begin(), uint64_t{0});
    }

private:
    std::array<uint64_t, 4> factors;
};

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

    // Calls visit(record, place) for all until one gives false. What it stores as the place of a
    // record is there again in the next walk.
    template <typename Record, typename Visit>
    bool ForEach(const Visit& visit)
    {
        std::atomic<bool> fine = true;
        ShareAmongCores(places.size(), [&](size_t begin, size_t end) {
            std::pmr::vector<uint32_t>& known = places[begin];
            size_t count = 0;
            const auto records = db.NewIterator();
            std::pair<char, HashFront> key(BLOCK_INDEX, {uint32_t(begin << 16)});
            for (records->Seek(key); fine && records->Valid(); records->Next()) {
                if (!records->GetKey(key) || key.first != BLOCK_INDEX ||
                    key.second.front >> 16 >= end) {
                    return;
                }
                if (count + AHEAD < known.size()) Fetch(known[count + AHEAD]);
                Record record;
                if (count == known.size()) known.push_back(0);
                if (!records->GetValue(record)) {
                    fine = Fail("failed to read value");
                } else if (!visit(record, known[count++])) {
                    fine = false;
                }
            }
        });
        return fine;
    }

    // Entries lie anywhere. To wait for each would take longer than to read its record, so the
    // memory is asked for it some records earlier.
    static constexpr size_t AHEAD = 16;
    void Fetch(uint32_t place) const
    {
        const CBlockIndex* const index = &mapBlockIndex[place];
        __builtin_prefetch(index, 1);
        __builtin_prefetch(index + 1, 1);  // most go over the end of a cache line
        __builtin_prefetch(&parents[place], 1);
    }

    bool ReadHeights();
    bool ReadEntries();
    bool LinkParents();
    bool LinkParent(CBlockIndex& index, uint64_t parent);

    const CBlockTreeDB& db;
    // Where each record's entry is in memory; at first its height. Each core has a list of its own,
    // under the first two bytes with which its part of the hashes begins.
    std::pmr::vector<std::pmr::vector<uint32_t>> places{1 << 16, &LargePages::Instance()};
    // Where the entries of each height end.
    std::pmr::vector<uint32_t> ends{&LargePages::Instance()};
    const Digest digest;
    std::pmr::vector<uint64_t> parents{&LargePages::Instance()};
};

bool Loader::ReadHeights()
{
    if (!ForEach<StoredHeight>([](const StoredHeight& record, uint32_t& place) {
            place = record.nHeight;
            return true;
        })) {
        return false;
    }
    size_t count = 0;
    for (const auto& heights : places) count += heights.size();
    // A tree has no gap, so no height is larger than its number of blocks.
    ends.resize(count + 1);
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
    const bool read = ForEach<CDiskBlockIndex>([&](const CDiskBlockIndex& disk, uint32_t place) {
        CBlockIndex& index = mapBlockIndex[place];
        mapBlockIndex.Name(index, HashOf(disk));
        Fill(index, disk);
        parents[place] = digest(disk.header.hashPrevBlock);
        return HasItsWork(index) || Fail("CheckProofOfWork failed: " + index.ToString());
    });
    if (read) mapBlockIndex.LinkAll();
    return read;
}

bool Loader::LinkParents()
{
    std::atomic<bool> fine = true;
    ShareAmongCores(parents.size(), [&](size_t begin, size_t end) {
        for (size_t place = begin; place < end && fine; ++place) {
            if (!LinkParent(mapBlockIndex[place], parents[place])) fine = false;
        }
    });
    return fine;
}

bool Loader::LinkParent(CBlockIndex& index, uint64_t parent)
{
    if (index.nHeight == 0 && parent == digest(uint256())) return true;
    const uint32_t end = index.nHeight == 0 ? 0 : ends[index.nHeight - 1];
    for (uint32_t other = index.nHeight < 2 ? 0 : ends[index.nHeight - 2]; other < end; ++other) {
        CBlockIndex& below = mapBlockIndex[other];
        if (digest(below.GetBlockHash()) == parent) index.pprev = &below;
    }
    if (index.pprev) return true;
    return Fail("the index lacks block " + db.ReadHeader(index).hashPrevBlock.ToString());
}
}  // namespace

bool CBlockTreeDB::LoadBlockIndexGuts()
{
    ForgetUnwritten();
    return Loader(*this).Load();
}
