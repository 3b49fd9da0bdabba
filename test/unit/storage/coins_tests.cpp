#include "storage/coins.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <future>
#include <limits>
#include <map>
#include <memory>

#include "crypto/hash.h"
#include "primitives/payload_class.h"
#include "serialize/streams.h"
#include "storage/coinsdb.h"
#include "storage/databases.h"
#include "support/fulldisk.h"
#include "support/tempdir.h"
#include "util/misc_warning.h"
#include "util/paths.h"
#include "util/random.h"
#include "util/shutdown.h"
#include "util/strencodings.h"
#include "util/version.h"

namespace
{
CScript KeyHashScript(unsigned char fill = 7)
{
    CScript script;
    return script << OP_DUP << OP_HASH160 << std::vector<unsigned char>(20, fill) << OP_EQUALVERIFY
                  << OP_CHECKSIG;
}

// An output that belongs to a class of payloads.
CTxOut WithPayload(CAmount value, uint32_t code)
{
    CTxOut txout(value, KeyHashScript());
    txout.vReserve.resize(PAYLOAD_HEADER_BYTES);
    txout.vReserve[PAYLOAD_HEADER_BYTES - 4] = code;
    return txout;
}

CCoins CoinsWith(size_t outputs, std::initializer_list<size_t> unspent)
{
    CCoins coins;
    coins.nVersion = 103;
    coins.nHeight = 1000;
    coins.vout.resize(outputs);
    for (size_t i : unspent) coins.vout[i] = CTxOut(COIN + i, KeyHashScript(i));
    return coins;
}

std::vector<unsigned char> Stored(const CCoins& coins)
{
    CDataStream stream(SER_DISK, CLIENT_VERSION);
    stream << coins;
    return {stream.begin(), stream.end()};
}

uint256 Txid(int n)
{
    return Hash(reinterpret_cast<char*>(&n), reinterpret_cast<char*>(&n + 1));
}

class Coins : public testing::Test
{
protected:
    void SetUp() override { SetNetworkDataSubdir(""); }

    TemporaryDataDir dir;
};
}  // namespace

TEST_F(Coins, StoredForm)
{
    CCoins coins = CoinsWith(1, {0});
    coins.vout[0].nValue = COIN;
    EXPECT_EQ(HexStr(Stored(coins)), "670209000000000000000000000000000000000000000000" +
                                         std::string("0000000000000000046b6f76618668"));

    const struct {
        CCoins coins;
        size_t slots;
        std::vector<unsigned char> header;  // header code and mask
    } cases[] = {
        {CoinsWith(2, {1}), 2, {4}},
        {CoinsWith(2, {0, 1}), 2, {6}},
        {CoinsWith(3, {2}), 3, {0, 0x01}},
        {CoinsWith(11, {10}), 11, {0, 0x00, 0x01}},
        {CoinsWith(20, {0, 4, 19}), 20, {2 + 16, 0x04, 0x00, 0x02}},
    };
    for (auto [record, slots, header] : cases) {
        for (const bool fCoinBase : {false, true}) {
            record.fCoinBase = fCoinBase;
            std::vector<unsigned char> bytes = Stored(record);
            header[0] = (header[0] & ~1) | fCoinBase;
            EXPECT_EQ(std::vector(bytes.begin() + 1, bytes.begin() + 1 + header.size()), header);

            CCoins back;
            CDataStream(bytes.begin(), bytes.end(), SER_DISK, CLIENT_VERSION) >> back;
            EXPECT_EQ(back, record);
            EXPECT_EQ(back.vout.size(), slots);
            bytes.pop_back();
            CDataStream cut(bytes.begin(), bytes.end(), SER_DISK, CLIENT_VERSION);
            EXPECT_THROW(cut >> back, std::ios_base::failure);
        }
    }
}

TEST_F(Coins, SpendingTrimsTheRecord)
{
    CMutableTransaction tx;
    tx.vin.resize(2);
    tx.vout = {CTxOut(1, KeyHashScript()), CTxOut(2, CScript() << OP_RETURN),
               CTxOut(3, KeyHashScript()), CTxOut(4, CScript() << OP_RETURN)};
    CCoins coins(tx, 5);
    EXPECT_EQ(coins.vout.size(), 3u) << "what cannot be spent is not kept";
    EXPECT_FALSE(coins.Spend(1));
    EXPECT_FALSE(coins.Spend(3));
    EXPECT_TRUE(coins.Spend(2));
    EXPECT_EQ(coins.vout.size(), 1u);
    EXPECT_FALSE(coins.IsFullySpent());
    EXPECT_TRUE(coins.Spend(0));
    EXPECT_TRUE(coins.IsFullySpent());
    EXPECT_EQ(coins.vout.capacity(), 0u);
}

// A stack of caches over the database must always look like one plain map, and a cache that is
// dropped leaves those below as they were.
TEST_F(Coins, LayersBehaveLikeOneMap)
{
    InsecureRand random(true);
    CCoinsViewDB db(1 << 20, true);
    std::vector<std::unique_ptr<CCoinsViewCache>> layers;
    layers.push_back(std::make_unique<CCoinsViewCache>(&db));
    std::vector<std::map<uint256, CCoins>> models(1);  // one for each layer
    const auto flush = [&] {
        EXPECT_TRUE(layers.back()->Flush());
        if (models.size() > 1) models[models.size() - 2] = models.back();
    };

    for (int step = 0; step < 20000; ++step) {
        const uint256 txid = Txid(random(50));
        CCoinsViewCache& top = *layers.back();
        CCoins& expected = models.back()[txid];
        if (expected.IsFullySpent()) {
            expected = CoinsWith(1 + random(4), {0});
            expected.nHeight = step;
            if (random(3) == 0) expected.vout[0].vReserve.resize(20000);  // a large record
            if (random(2)) {
                *top.ModifyNewCoins(txid) = expected;
            } else {
                *top.ModifyCoins(txid) = expected;
            }
            expected.Cleanup();
        } else if (random(3) == 0) {
            top.Uncache(txid);
        } else {
            const CTxOut first = expected.vout[0];
            expected.Spend(0);
            if (random(2)) {
                top.ModifyCoins(txid)->Spend(0);
            } else {
                CCoins rest;
                EXPECT_EQ(top.SpendOutput({txid, 0}, rest), first);
                EXPECT_EQ(rest.nHeight, expected.IsFullySpent() ? expected.nHeight : 0);
            }
        }

        if (random(30) == 0) {
            const uint256 best = GetRandHash();
            top.SetBestBlock(best);
            flush();
            EXPECT_EQ(top.GetCacheSize(), 0u);
            EXPECT_EQ(top.GetBestBlock(), best);
        }
        if (random(50) == 0 && layers.size() > 1) {
            if (random(2)) flush();
            layers.pop_back();
            models.pop_back();
        } else if (random(50) == 0 && layers.size() < 4) {
            layers.push_back(std::make_unique<CCoinsViewCache>(layers.back().get()));
            models.push_back(models.back());
        }
        if (random(200) == 0) {
            for (const auto& [id, coins] : models.back()) {
                const CCoins* found = layers.back()->AccessCoins(id);
                EXPECT_EQ(layers.back()->HaveCoins(id), !coins.IsFullySpent());
                ASSERT_EQ(found ? *found : CCoins(), coins) << step;
            }
        }
    }

    for (; layers.size() > 1; layers.pop_back(), models.pop_back()) flush();
    flush();
    uint64_t unspent = 0;
    for (const auto& [id, coins] : models[0]) {
        EXPECT_EQ(db.HaveCoins(id), !coins.IsFullySpent());
        unspent += !coins.IsFullySpent();
    }
    CCoinsStats stats;
    EXPECT_TRUE(db.AwaitWriting());
    EXPECT_TRUE(db.GetStats(stats));
    EXPECT_EQ(stats.nTransactions, unspent) << "spent records are erased";
}

TEST_F(Coins, MemoryUsageFollowsTheRecords)
{
    CCoinsView nothing;
    CCoinsViewCache cache(&nothing);
    const auto usage = [&] { return cache.DynamicMemoryUsage(); };
    *cache.ModifyNewCoins(Txid(1)) = CoinsWith(1, {0});
    const size_t small = usage();
    cache.ModifyCoins(Txid(1))->vout[0].vReserve.resize(3000);
    EXPECT_GT(usage(), small + 2900) << "payloads count";
    cache.ModifyCoins(Txid(1))->vout[0].vReserve = CTxOut().vReserve;
    EXPECT_LT(usage(), small + 100);
    cache.ModifyCoins(Txid(1))->Spend(0);
    EXPECT_EQ(cache.GetCacheSize(), 0u) << "nobody below has heard of it";
}

TEST_F(Coins, BothWaysToSpendCountAlike)
{
    CCoinsViewDB below(1 << 20, true);
    {
        CCoinsViewCache cache(&below);
        *cache.ModifyNewCoins(Txid(1)) = CoinsWith(5, {0, 1, 2, 3, 4});
        EXPECT_TRUE(cache.Flush());
    }
    CCoinsViewCache a(&below), b(&below);
    for (const uint32_t n : {1, 4, 3, 0, 2}) {
        CCoins rest;
        a.ModifyCoins(Txid(1))->Spend(n);
        b.SpendOutput({Txid(1), n}, rest);
        EXPECT_EQ(a.DynamicMemoryUsage(), b.DynamicMemoryUsage()) << n;
    }
}

TEST_F(Coins, RestoredOutputsAreAsBeforeAndCountAlike)
{
    const CCoins before = CoinsWith(5, {0, 1, 2, 3, 4});
    CCoinsView nothing;
    CCoinsViewCache a(&nothing), b(&nothing);
    for (CCoinsViewCache* cache : {&a, &b}) {
        *cache->ModifyNewCoins(Txid(1)) = before;
        for (const uint32_t n : {2, 4, 3, 0}) cache->ModifyCoins(Txid(1))->Spend(n);
    }
    for (const uint32_t n : {0, 3, 4, 2}) {
        {
            CCoinsModifier coins = a.ModifyCoins(Txid(1));
            if (coins->vout.size() <= n) coins->vout.resize(n + 1);
            coins->vout[n] = before.vout[n];
        }
        b.RestoreOutput({Txid(1), n}, before.vout[n]);
        EXPECT_EQ(a.DynamicMemoryUsage(), b.DynamicMemoryUsage()) << n;
    }
    EXPECT_EQ(*b.AccessCoins(Txid(1)), before);
}

// A payout has thousands of outputs, of which a payment spends one.
TEST_F(Coins, ReadingARecordOfTheCacheBelowTakesNoCopy)
{
    CCoinsView nothing;
    CCoinsViewCache below(&nothing);
    *below.ModifyNewCoins(Txid(1)) = CoinsWith(5, {0, 1, 2, 3, 4});
    CCoinsViewCache middle(&below), top(&middle);
    const CCoins* const record = below.AccessCoins(Txid(1));
    EXPECT_EQ(top.AccessCoins(Txid(1)), record);
    EXPECT_TRUE(top.HaveCoins(Txid(1)));
    EXPECT_FALSE(top.HaveCoins(Txid(2)));
    EXPECT_EQ(top.GetCacheSize() + middle.GetCacheSize(), 0u);

    top.ModifyCoins(Txid(1))->Spend(3);
    EXPECT_FALSE(top.AccessCoins(Txid(1))->IsAvailable(3));
    EXPECT_TRUE(middle.AccessCoins(Txid(1))->IsAvailable(3));
}

TEST_F(Coins, ChangingALargeRecordLeavesNoCopyInTheCacheBelow)
{
    CCoinsViewDB db(1 << 20, true);
    CCoinsViewCache below(&db);
    for (const size_t outputs : {2, 2000}) {
        CCoins stored = CoinsWith(outputs, {0});
        stored.vout.back() = stored.vout[0];
        *below.ModifyNewCoins(Txid(outputs)) = stored;
        EXPECT_TRUE(below.Flush());
        below.AccessCoins(Txid(outputs));
        {
            CCoinsViewCache dropped(&below);
            dropped.ModifyCoins(Txid(outputs))->Spend(0);
            EXPECT_EQ(below.HaveCoinsInCache(Txid(outputs)), outputs == 2);
        }
        EXPECT_EQ(*below.AccessCoins(Txid(outputs)), stored);
    }
}

TEST_F(Coins, AFailedFlushKeepsEveryChange)
{
    struct Failing : CCoinsView {
        bool fThrow = false;
        bool BatchWrite(CCoinsMap&, const uint256&) override
        {
            if (fThrow) throw dbwrapper_error("full");
            return false;
        }
    } failing;
    CCoinsViewCache cache(&failing);
    *cache.ModifyNewCoins(Txid(1)) = CoinsWith(1, {0});
    EXPECT_FALSE(cache.Flush());
    failing.fThrow = true;
    EXPECT_THROW(cache.Flush(), dbwrapper_error);
    EXPECT_TRUE(cache.HaveCoinsInCache(Txid(1)));

    CCoinsViewDB db(1 << 20, true);
    cache.SetBackend(db);
    EXPECT_TRUE(cache.Flush());
    EXPECT_TRUE(db.HaveCoins(Txid(1)));
}

// The disk always has one whole set, and never a best block without its coins.
TEST_F(Coins, AFullDiskKeepsTheSetBefore)
{
    {
        CCoinsViewDB db(1 << 20);
        CCoinsViewCache cache(&db);
        *cache.ModifyNewCoins(Txid(1)) = CoinsWith(1, {0});
        cache.SetBestBlock(Txid(100));
        ASSERT_TRUE(cache.Flush());

        cache.ModifyCoins(Txid(1))->Spend(0);
        for (int i = 2; i < 3000; ++i) *cache.ModifyNewCoins(Txid(i)) = CoinsWith(1, {0});
        cache.SetBestBlock(Txid(101));
        {
            FullDisk full(50000);
            EXPECT_TRUE(cache.Flush());
            EXPECT_FALSE(cache.AwaitWriting());
        }
        EXPECT_TRUE(fRequestShutdown.exchange(false)) << "nobody need ask";
        EXPECT_EQ(GetMiscWarning(), "System error while flushing: Database I/O error");
        SetMiscWarning("");
        EXPECT_TRUE(cache.HaveCoins(Txid(2999)));
        EXPECT_FALSE(cache.HaveCoins(Txid(1)));
        *cache.ModifyNewCoins(Txid(3000)) = CoinsWith(1, {0});
        EXPECT_FALSE(cache.Flush()) << "the shutdown tries once more";
        EXPECT_TRUE(cache.HaveCoinsInCache(Txid(3000)));
    }
    CCoinsViewDB db(1 << 20);
    EXPECT_EQ(db.GetBestBlock(), Txid(100));
    EXPECT_TRUE(db.HaveCoins(Txid(1)));
    EXPECT_FALSE(db.HaveCoins(Txid(2)));
}

TEST_F(Coins, FollowTheBlockIndexToTheDisk)
{
    for (const bool succeeds : {true, false}) {
        CCoinsViewDB db(1 << 20, true);
        CCoinsViewCache cache(&db);
        std::promise<bool> index;
        ASSERT_TRUE(indexWriter.Give([&] { return index.get_future().get(); }));
        *cache.ModifyNewCoins(Txid(1)) = CoinsWith(1, {0});
        cache.SetBestBlock(Txid(100));
        EXPECT_TRUE(cache.Flush()) << "waits for nothing";
        EXPECT_TRUE(cache.HaveCoins(Txid(1)));
        const auto countStored = [&] {
            CCoinsStats stats;
            EXPECT_TRUE(db.GetStats(stats));
            return stats.nTransactions;
        };
        EXPECT_EQ(countStored(), 0u);
        index.set_value(succeeds);
        EXPECT_EQ(cache.AwaitWriting(), succeeds);
        EXPECT_EQ(countStored(), succeeds);
        EXPECT_EQ(indexWriter.Give([] { return true; }), succeeds);
        EXPECT_EQ(cache.Flush(), succeeds);
    }
    indexWriter.Renew();
}

// The engine's newest log holds what is in its memory and in no table yet.
TEST_F(Coins, ALargeFlushLeavesTheMemory)
{
    CCoinsViewDB db(1 << 20);
    CCoinsViewCache cache(&db);
    for (int i = 0; i < 5000; ++i) *cache.ModifyNewCoins(Txid(i)) = CoinsWith(1, {0});
    ASSERT_TRUE(cache.Flush());
    ASSERT_TRUE(cache.AwaitWriting());
    std::filesystem::path newest;
    for (const auto& file : std::filesystem::directory_iterator(dir.path / "chainstate")) {
        if (file.path().extension() == ".log") newest = std::max(newest, file.path());
    }
    EXPECT_LT(std::filesystem::file_size(newest), 1000u);
    EXPECT_TRUE(db.HaveCoins(Txid(4999)));
}

TEST_F(Coins, InputsOfATransaction)
{
    CCoinsView nothing;
    CCoinsViewCache cache(&nothing);
    {
        auto coins = cache.ModifyNewCoins(Txid(1));
        coins->nHeight = 100;
        coins->vout = {CTxOut(21000000 * COIN, KeyHashScript()), WithPayload(500, 202),
                       WithPayload(30, 100), CTxOut(7, KeyHashScript())};
    }
    {
        auto coins = cache.ModifyNewCoins(Txid(2));
        coins->nHeight = 10001;
        coins->vout = {CTxOut(40, KeyHashScript())};
    }
    CMutableTransaction tx;
    for (uint32_t n = 0; n < 3; ++n) tx.vin.emplace_back(Txid(1), n);
    tx.vin.emplace_back(Txid(2), 0);
    EXPECT_TRUE(cache.HaveInputs(tx));
    EXPECT_EQ(cache.GetValueIn(tx, false), 21000000 * COIN + 30 + 40);
    EXPECT_EQ(cache.GetValueIn(tx, true), 500);

    CAmount counted = 0;
    const double priority = cache.GetPriority(tx, 10000, counted);
    EXPECT_EQ(counted, 21000000 * COIN + 30) << "neither assets nor what is above the height";
    EXPECT_DOUBLE_EQ(priority, CTransaction(tx).ComputePriority((21000000.0 * COIN + 30) * 9900));

    // The units of five assets do not fit the sum.
    cache.ModifyNewCoins(Txid(3))->vout.assign(5, WithPayload(MAX_ASSETS, 202));
    CMutableTransaction many;
    for (uint32_t n = 0; n < 5; ++n) many.vin.emplace_back(Txid(3), n);
    EXPECT_EQ(cache.GetValueIn(many, true), std::numeric_limits<CAmount>::max());

    tx.vin.emplace_back(Txid(1), 4);
    EXPECT_FALSE(cache.HaveInputs(tx));
    CMutableTransaction coinbase;
    coinbase.vin.resize(1);
    EXPECT_TRUE(cache.HaveInputs(coinbase));
    EXPECT_EQ(cache.GetValueIn(coinbase, false), 0);
}

TEST_F(Coins, StatisticsOfTheSet)
{
    const auto statsOf = [](const CTxOut& second) {
        CCoinsViewDB db(1 << 20, true);
        EXPECT_TRUE(db.GetBestBlock().IsNull());
        CCoinsViewCache cache(&db);
        *cache.ModifyNewCoins(Txid(1)) = CoinsWith(3, {0, 2});
        cache.ModifyCoins(Txid(1))->vout[2] = second;
        cache.SetBestBlock(Txid(9));
        EXPECT_TRUE(cache.Flush());
        cache.SetBestBlock(uint256());
        EXPECT_TRUE(cache.Flush()) << "leaves the stored best block";
        EXPECT_TRUE(cache.AwaitWriting());
        CCoinsStats stats;
        EXPECT_TRUE(cache.GetStats(stats));
        return stats;
    };
    const CTxOut first(COIN, KeyHashScript(0));
    CTxOut second(5, KeyHashScript());
    const CCoinsStats stats = statsOf(second);
    EXPECT_EQ(stats.hashBlock, Txid(9));
    EXPECT_EQ(stats.nTransactions, 1u);
    EXPECT_EQ(stats.nTransactionOutputs, 2u);
    EXPECT_EQ(stats.nTotalAmount, COIN + 5);

    CHashWriter content(SER_GETHASH, PROTOCOL_VERSION);
    const uint8_t numbers[] = {1, 3, 0};
    content << Txid(9) << numbers[0] << first << numbers[1] << second << numbers[2];
    EXPECT_EQ(stats.hashSerialized, content.GetHash());

    second.nUnlockedHeight = 1;
    EXPECT_NE(statsOf(second).hashSerialized, stats.hashSerialized);
    EXPECT_EQ(statsOf(WithPayload(MAX_ASSETS, 202)).nTotalAmount, COIN) << "assets are no coins";
}
