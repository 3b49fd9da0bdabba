// The tree of headers after years: its memory, the start of a node, and the headers that arrive
// before the first block. KOVA_BENCH_BLOCKS sets another length of the chain than a million.
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "rpc/server.h"
#include "storage/blocktreedb.h"
#include "storage/blockundo.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "util/log.h"
#include "validation/activate.h"
#include "validation/disk/flush.h"
#include "validation/disk/headers.h"
#include "validation/disk/load.h"
#include "validation/globals.h"
#include "validation/unknownrules.h"
#include "yardstick.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <ctime>
#include <cstdlib>
#include <fstream>
#include <limits>
#include <string>
#include <vector>

namespace
{
constexpr int MINED = 300;

int Blocks()
{
    static const char* const given = std::getenv("KOVA_BENCH_BLOCKS");
    return given ? std::atoi(given) : 1'000'000;
}

double AllocatedBytes()
{
    const struct mallinfo2 info = mallinfo2();
    return double(info.uordblks) + info.hblkhd;
}

// The processor time of this thread, which other programs do not change.
double WorkSeconds()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return time.tv_sec + time.tv_nsec / 1e9;
}

// The most memory that the process had since the last call, in MB.
double TakePeak()
{
    std::ifstream status("/proc/self/status");
    std::string word;
    double peak = 0;
    while (status >> word) {
        if (word == "VmHWM:") status >> peak;
    }
    std::ofstream("/proc/self/clear_refs") << 5;
    return peak / 1000;
}

// A made-up header on top of another one. The hash meets the easiest target.
CBlockHeader MakeHeader(const CBlockIndex& prev, uint64_t number, uint256& hash)
{
    hash = uint256();
    for (int i = 0; i < 4; ++i) {
        number = (number + 1) * 0x9E3779B97F4A7C15;
        number ^= number >> 29;
        std::copy_n(reinterpret_cast<const unsigned char*>(&number), 8, hash.begin() + 8 * i);
    }
    hash.data[31] &= 0x7f;
    CBlockHeader header;
    header.nVersion = 0x20000000;
    header.hashPrevBlock = prev.GetBlockHash();
    header.hashMerkleRoot = hash;
    header.nTime = prev.nTime + 30;
    header.nBits = prev.nHeight + 1 < 1'092'826 ? 0x207fffff : 0;
    return header;
}

// The headers of the whole chain come before its blocks. The goals: no message takes more than
// 0.1 s, and the peak is at most 50 MB above what is kept.
void TakeHeaders(benchmark::State& state)
{
    constexpr int MESSAGE = 2000;
    UseKeys();
    TestChain chain(true);
    fCheckBlockIndex = false;
    fPrintToDebugLog = false;
    LOCK(cs_main);
    malloc_trim(0);
    TakePeak();
    const double programMB = TakePeak();
    const double before = AllocatedBytes();
    double longest = 0;
    for (auto _ : state) {
        CBlockIndex* tip = chainActive.Tip();
        for (int taken = 0; taken < Blocks(); taken += MESSAGE) {
            const double start = WorkSeconds();
            for (int i = 0; i < MESSAGE; ++i) {
                uint256 hash;
                const CBlockHeader header = MakeHeader(*tip, taken + i, hash);
                tip = AddToBlockIndex(header, hash);
            }
            CValidationState result;
            if (!FlushStateToDisk(result, FLUSH_MODE_IF_NEEDED)) std::abort();
            longest = std::max(longest, WorkSeconds() - start);
        }
    }
    const double kept = AllocatedBytes() - before;
    state.counters["bytes_per_block"] = kept / Blocks();
    state.counters["longest_ms"] = longest * 1000;
    state.counters["peak_above_kept_MB"] = TakePeak() - programMB - kept / 1e6;
}
BENCHMARK(TakeHeaders)->Iterations(1)->Unit(benchmark::kMillisecond);

// A node with a long chain in its data directory: mined blocks, made-up entries, then mined ones
// again.
struct LongChain {
    LongChain() : chain((UseKeys(), true))
    {
        fCheckBlockIndex = false;
        fPrintToDebugLog = false;
        chain.Mine(MINED);
        CBlockIndex* tip = chainActive.Tip();
        const int count = Blocks() - 2 * MINED;
        LOCK(cs_main);
        CValidationState state;
        for (int i = 0; i < count; ++i) {
            uint256 hash;
            const CBlockHeader header = MakeHeader(*tip, i, hash);
            CBlockIndex* index = AddToBlockIndex(header, hash);
            index->nTx = 1;
            index->nChainTx = tip->nChainTx + 1;
            index->nStatus = BLOCK_VALID_SCRIPTS | BLOCK_HAVE_DATA;
            index->nBlockFilePos = 8;
            tip = index;
            if (i % 2000 == 0) FlushStateToDisk(state, FLUSH_MODE_IF_NEEDED);
        }
        chainActive.SetTip(tip);
        g_nChainHeight = tip->nHeight;
        PruneBlockIndexCandidates();
        pcoinsTip->SetBestBlock(tip->GetBlockHash());
        pblocktree->ClearBlockRecords();
        CBlockIndexBatch(*pblocktree, tip->GetBlockHash(), tip->nHeight,
                         tip->pprev->GetBlockHash())
            .Commit();
        chain.Mine(MINED);
        FlushStateToDisk();
    }

    // The made-up blocks have no signatures.
    static SwitchHeights AnySigner()
    {
        SwitchHeights heights;
        heights.knownSignerBlocks = std::numeric_limits<int>::max();
        return heights;
    }

    const ScopedHeights heights{AnySigner()};
    TestChain chain;
};

LongChain& StoredChain()
{
    static LongChain chain;
    return chain;
}

// The goals for six million blocks: 100 bytes for each, and ten times the plain walk. The first
// 1,092,826 are mined and take 32 bytes more than the others.
void StartWithLongChain(benchmark::State& state)
{
    LongChain& node = StoredChain();
    const int height = chainActive.Height();
    double load = 0, walk = 0, bytes = 0, peak = 0;
    for (auto _ : state) {
        UnloadBlockIndex();
        malloc_trim(0);
        double start = WorkSeconds();
        size_t walked = 0;
        {
            const auto it = pblocktree->NewIterator();
            for (it->Seek('b'); it->Valid() && it->KeyStartsWith("b"); it->Next()) {
                walked += it->GetValueSize();
            }
        }
        benchmark::DoNotOptimize(walked);
        walk += WorkSeconds() - start;
        const double before = AllocatedBytes();
        TakePeak();
        start = WorkSeconds();
        if (!node.chain.Restart()) std::abort();
        load += WorkSeconds() - start;
        bytes += AllocatedBytes() - before;
        peak = TakePeak();
    }
    if (chainActive.Height() != height) state.SkipWithError("another chain was loaded");
    state.counters["bytes_per_block"] = bytes / state.iterations() / height;
    state.counters["plain_walks"] = load / walk;
    state.counters["load_s"] = load / state.iterations();
    state.counters["peak_MB"] = peak;
}
BENCHMARK(StartWithLongChain)->Iterations(2)->Unit(benchmark::kMillisecond);

// The goal: 10 ms, however long the chain is.
void GetChainTips(benchmark::State& state)
{
    StoredChain();
    for (auto _ : state) {
        const UniValue none(UniValue::VARR);
        benchmark::DoNotOptimize(tableRPC["getchaintips"]->handler(none, false));
    }
}
BENCHMARK(GetChainTips)->Unit(benchmark::kMillisecond);

// For a peer, the last headers from the block files, and the same number of those that are only in
// the index. A peer hashes each of them, which takes longer.
void ReadHeaders(benchmark::State& state)
{
    StoredChain();
    std::vector<const CBlockIndex*> blocks;
    const int last = chainActive.Height() - int(state.range(0));
    for (int i = 0; i < MINED; ++i) blocks.push_back(chainActive[last - i]);
    for (auto _ : state) benchmark::DoNotOptimize(ReadHeadersFromDisk(blocks));
    state.SetItemsProcessed(state.iterations() * MINED);
}
BENCHMARK(ReadHeaders)->Arg(0)->Arg(10 * MINED)->Unit(benchmark::kMicrosecond);

// After a start the versions of all blocks are looked at once.
void FirstLookAtVersions(benchmark::State& state)
{
    StoredChain();
    for (auto _ : state) {
        ForgetBlockVersions();
        CheckBlockVersions(chainActive.Tip());
    }
}
BENCHMARK(FirstLookAtVersions)->Unit(benchmark::kMillisecond);
}  // namespace
