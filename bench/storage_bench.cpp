// What the typed stores cost on top of LevelDB: each benchmark stands beside the plain operation on
// the same bytes.
#include <benchmark/benchmark.h>
#include <leveldb/db.h>
#include <leveldb/write_batch.h>
#include <unistd.h>

#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "storage/coinsdb.h"
#include "util/args.h"
#include "util/endian.h"
#include "util/paths.h"

namespace
{
constexpr int TRANSACTIONS = 500000;  // of two outputs each
constexpr size_t CACHE = 64 << 20;

// The data directory of all of them.
class Directory
{
public:
    // The path is initialised before this body runs. The directory has to exist and be set before
    // a store is opened.
    Directory()
    {
        std::filesystem::create_directories(path);
        SetArg("-datadir", path);
        SelectParams(CBaseChainParams::MAIN);
    }
    ~Directory() { std::filesystem::remove_all(path); }

    // The process number keeps runs at the same time apart.
    const std::string path =
        std::filesystem::temp_directory_path() / ("kova-bench-" + std::to_string(getpid()));
};

// Creates the directory at the first call and removes it at exit. Benchmarks that open a
// CCoinsViewDB call this first, even without using the result, because the data directory is set
// on the way.
const std::string& DataDir()
{
    static const Directory directory;
    return directory.path;
}

// The same number gives the same id, so lookups can compute the ids that FillCoins stored instead
// of keeping a list. Four rounds of eight bytes fill the 32, spread over the whole key range.
uint256 Id(uint64_t n)
{
    uint256 id;
    for (int i = 0; i < 4; ++i) {
        // Without the + 1 the number 0 would stay 0 in all rounds and give a null id.
        n = (n + 1) * 0x9E3779B97F4A7C15;
        WriteLE(id.data + 8 * i, n ^ n >> 29);
    }
    return id;
}

std::unique_ptr<leveldb::DB> OpenPlain(const std::string& name)
{
    leveldb::Options options;
    options.create_if_missing = true;
    options.compression = leveldb::kNoCompression;
    options.write_buffer_size = CACHE / 4;
    leveldb::DB* db = nullptr;
    if (!leveldb::DB::Open(options, DataDir() + "/" + name, &db).ok()) std::abort();
    return std::unique_ptr<leveldb::DB>(db);
}

template <typename Visit>
void ScanPlain(leveldb::DB& db, const Visit& visit)
{
    leveldb::ReadOptions options;
    // A scan of everything would otherwise push useful blocks out of the engine's cache.
    options.fill_cache = false;
    const std::unique_ptr<leveldb::Iterator> it(db.NewIterator(options));
    // Key and value point into the iterator and hold until it moves on, so a visitor has to copy
    // what it keeps.
    for (it->SeekToFirst(); it->Valid(); it->Next()) visit(it->key(), it->value());
}

void FillCoins(CCoinsViewCache& cache, int first = 0, int count = TRANSACTIONS)
{
    CScript script;
    script << OP_DUP << OP_HASH160 << std::vector<unsigned char>(20) << OP_EQUALVERIFY
           << OP_CHECKSIG;
    for (int i = first; i < first + count; ++i) {
        auto coins = cache.ModifyNewCoins(Id(i));
        // Overwrites the hash in place: two opcodes and the length byte come before it, so it
        // starts at byte 3.
        std::copy_n(Id(i + TRANSACTIONS).begin(), 20, script.begin() + 3);
        coins->nVersion = 103;
        coins->nHeight = i;
        coins->vout.assign(2, CTxOut(123456789 + i, script));
    }
    cache.SetBestBlock(Id(0));
}

void FlushCoins(benchmark::State& state)
{
    DataDir();
    for (auto _ : state) {
        state.PauseTiming();
        CCoinsViewDB db(CACHE, false, true);
        CCoinsViewCache cache(&db);
        FillCoins(cache);
        // Timing runs from here to the end of the body, so closing the cache and the database
        // counts as well.
        state.ResumeTiming();
        if (!cache.Flush()) std::abort();
    }
}
// Has to run before the benchmarks below that read "chainstate", as they use the coins that its
// last iteration leaves. Without it the lookups among stored coins abort.
BENCHMARK(FlushCoins)->Unit(benchmark::kMillisecond)->Iterations(3);

// In the order in which the cache hands them over, which is none.
void FlushCoinsPlain(benchmark::State& state)
{
    std::vector<std::pair<std::string, std::string>> records;
    // The temporary database is closed at the end of this statement, which frees its lock for
    // those who open it later.
    ScanPlain(*OpenPlain("chainstate"),
              [&](const leveldb::Slice& key, const leveldb::Slice& value) {
                  records.emplace_back(key.ToString(), value.ToString());
              });
    // The scan returns sorted keys, which are easier to insert than the cache's; ordering by hash
    // scatters them in a repeatable way.
    std::sort(records.begin(), records.end(), [](const auto& a, const auto& b) {
        return std::hash<std::string>()(a.first) < std::hash<std::string>()(b.first);
    });
    for (auto _ : state) {
        state.PauseTiming();
        // Each write starts with an empty store. The database of the previous iteration is closed
        // by now.
        std::filesystem::remove_all(DataDir() + "/plain");
        const auto db = OpenPlain("plain");
        state.ResumeTiming();
        leveldb::WriteBatch batch;
        for (const auto& [key, value] : records) batch.Put(key, value);
        if (!db->Write(leveldb::WriteOptions(), &batch).ok()) std::abort();
    }
}
BENCHMARK(FlushCoinsPlain)->Unit(benchmark::kMillisecond)->Iterations(3);

void FindCachedCoins(benchmark::State& state)
{
    CCoinsView nothing;
    CCoinsViewCache cache(&nothing);
    FillCoins(cache);
    uint64_t i = 0;
    for (auto _ : state) {
        // 7919 has no factor in common with 500,000, so the lookups jump about (0, 7919, 15838,
        // and at the 65th 6816) and reach every coin once before one repeats.
        benchmark::DoNotOptimize(cache.AccessCoins(Id(i++ * 7919 % TRANSACTIONS)));
    }
}
BENCHMARK(FindCachedCoins);

void FindStoredCoins(benchmark::State& state)
{
    DataDir();
    CCoinsViewDB db(CACHE);
    CCoinsViewCache cache(&db);
    uint64_t i = 0;
    for (auto _ : state) {
        const uint256 txid = Id(i++ * 7919 % TRANSACTIONS);
        if (!cache.AccessCoins(txid)) std::abort();
        // Drops the coin again, so that the next lookup of it goes to the database and the cache
        // does not grow.
        cache.Uncache(txid);
    }
}
BENCHMARK(FindStoredCoins);

void FindStoredCoinsPlain(benchmark::State& state)
{
    const auto db = OpenPlain("chainstate");
    uint64_t i = 0;
    std::string value;
    for (auto _ : state) {
        const uint256 txid = Id(i++ * 7919 % TRANSACTIONS);
        // The record's key in the store: the letter and the 32 bytes of the id.
        const std::string key = "c" + std::string(txid.begin(), txid.end());
        if (!db->Get(leveldb::ReadOptions(), key, &value).ok()) std::abort();
    }
}
BENCHMARK(FindStoredCoinsPlain);

// The processor time of this thread. The engine tidies up on another one.
double WorkSeconds()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return time.tv_sec + time.tv_nsec / 1e9;
}

// The coins of years, written by a node with the default cache: how much longer it takes to find
// one among four times as many. The goal is 2.5, as fewer of them fit into the engine's cache.
void FindCoinsOfYears(benchmark::State& state)
{
    constexpr int FLUSHED_AT_ONCE = 100000;
    constexpr int LOOKUPS = 20000;
    DataDir();
    CCoinsViewDB db(30 << 20, false, true);
    CCoinsViewCache cache(&db);
    int filled = 0;
    // Continues where the last call stopped: the first adds 500,000 transactions in 5 flushes, the
    // second 1,500,000 in 15. Flushing in portions keeps the memory for unwritten coins small. The
    // target has to be a multiple of a portion, or more are added than asked for.
    const auto grow = [&](int transactions) {
        for (; filled < transactions; filled += FLUSHED_AT_ONCE) {
            FillCoins(cache, filled, FLUSHED_AT_ONCE);
            if (!cache.Flush()) std::abort();
        }
    };
    const auto find = [&] {
        const double start = WorkSeconds();
        for (uint64_t i = 0; i < LOOKUPS; ++i) {
            // Spreads the lookups over all that is stored so far. Two calls without growth in
            // between ask for the same ids.
            const uint256 txid = Id(i * 7919 % filled);
            if (!cache.AccessCoins(txid)) std::abort();
            cache.Uncache(txid);
        }
        return (WorkSeconds() - start) / LOOKUPS;
    };
    for (auto _ : state) {
        grow(TRANSACTIONS);
        // An untimed first pass brings the blocks of these ids into the caches, so that both
        // measurements are of a warmed store.
        find();
        const double before = find();
        grow(4 * TRANSACTIONS);
        find();
        const double after = find();
        state.counters["find_us"] = after * 1e6;
        state.counters["growth"] = after / before;
    }
}
// One iteration, since the store does not shrink: a second would find all 2,000,000 transactions
// there already and report a growth of about 1.
BENCHMARK(FindCoinsOfYears)->Unit(benchmark::kMillisecond)->Iterations(1);
}  // namespace
