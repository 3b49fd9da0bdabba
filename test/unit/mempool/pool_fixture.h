#pragma once

#include "chain/chain.h"
#include "ecc_environment.h"
#include "mempool/txmempool.h"
#include "script/standard.h"
#include "util/time.h"

#include <gtest/gtest.h>

#include <initializer_list>

// A pool of its own over coins in memory. What a test leaves in it must be consistent.
class PoolTest : public testing::Test
{
protected:
    static constexpr int HEIGHT = 100;
    static constexpr CAmount RELAY_FEE = 1000;
    static constexpr int64_t START = 1600000000;

    PoolTest()
    {
        SetMockTime(START);
        mapBlockIndex.Add(TIP)->nHeight = HEIGHT;
        coins.SetBestBlock(TIP);
        pool.setSanityCheck(1);
    }
    ~PoolTest() override
    {
        pool.check(coins);
        mapBlockIndex.clear();
        SetMockTime(0);
    }

    static CScript Script(unsigned char owner = 1)
    {
        uint160 id;
        id.data[0] = owner;
        return GetScriptForDestination(CKeyID(id));
    }

    // An output of the chain.
    COutPoint Coin(CTxOut out = CTxOut(100 * COIN, Script()))
    {
        CMutableTransaction tx;
        tx.vin.emplace_back(uint256(), ++coinCount);
        tx.vout.push_back(std::move(out));
        coins.ModifyNewCoins(tx.GetHash())->FromTx(tx, 1);
        return COutPoint(tx.GetHash(), 0);
    }

    // Its inputs are signed in name only. The outputs are worth nothing, so that each can be spent
    // to any number of others. The padding makes it larger.
    static CMutableTransaction Draft(const std::vector<COutPoint>& inputs, int outputs = 1,
                                     size_t padding = 1)
    {
        CMutableTransaction tx;
        for (const COutPoint& prevout : inputs) {
            tx.vin.emplace_back(prevout, CScript() << std::vector<unsigned char>(padding));
        }
        tx.vout.assign(outputs, CTxOut(0, Script()));
        return tx;
    }

    CTxMemPool::entryIter Add(const CTransaction& tx, CAmount fee = 10000, int64_t time = START)
    {
        LOCK(pool.cs_pool);
        const CAmount in = fee + tx.GetValueOut(false);
        const CTxMemPoolEntry entry(std::make_shared<const CTransaction>(tx), fee, time, 0, HEIGHT,
                                    pool.HasNoInputsOf(tx), in, false, 1, LockPoints());
        CTxMemPool::EntrySet ancestors;
        std::string error;
        EXPECT_TRUE(pool.CalculateMemPoolAncestors(entry, ancestors, PackageLimits(), error));
        CCoinsViewMemPool poolView(&coins, pool);
        const CCoinsViewCache view(&poolView);
        pool.addUnchecked(tx.GetHash(), entry, view, ancestors);
        pool.addIndexes(entry, view);
        return pool.mapTx.find(tx.GetHash());
    }

    // A chain of transactions, each of which spends the one before.
    std::vector<CTransaction> AddChain(int length, CAmount fee = 10000)
    {
        std::vector<CTransaction> chain;
        COutPoint from = Coin();
        for (int i = 0; i < length; ++i) {
            chain.emplace_back(Draft({from}));
            Add(chain.back(), fee);
            from = COutPoint(chain.back().GetHash(), 0);
        }
        return chain;
    }

    CTxMemPool pool{CFeeRate(RELAY_FEE)};
    CCoinsView nothing;
    CCoinsViewCache coins{&nothing};

private:
    static inline const uint256 TIP = uint256S("7100");
    uint32_t coinCount = 0;
};
