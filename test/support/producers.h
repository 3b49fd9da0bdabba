#pragma once

#include "chain/chain.h"
#include "consensus/heights.h"
#include "jpos/signature.h"
#include "jpos/turns.h"
#include "support/heights.h"
#include "support/masternodes.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/payee_feed.h"

#include <gmock/gmock.h>

// A synchronised node one block before the first selection, on a clock that the test moves. Twelve
// masternodes were paid just now; the first three are official. It can be given any branch, signed
// by whom the test likes.
class LoopTest : public testing::Test
{
protected:
    static constexpr int SLOT = 30;

    LoopTest()
    {
        fCheckBlockIndex = false;
        chain.Mine(g_nStartJPOSHeight - 2 - chainActive.Height());
        SwitchHeights withOfficial;
        for (int i = 0; i < 12; ++i) {
            const TestMasternode& mn = masternodes.Add();
            Pay(mn, chainActive.Height());
            if (i < 3) withOfficial.official.push_back({mn.outpoint.hash, mn.outpoint.n});
        }
        official.emplace(withOfficial);
        SelectParams("regtest");
    }
    ~LoopTest() override { gAllPayeeInfoMap.clear(); }

    static void Pay(const TestMasternode& mn, int height)
    {
        gAllPayeeInfoMap[mn.collateralKey.GetPubKey().GetID().ToString()].nHeight = height;
    }
    static const CBlockIndex* Tip()
    {
        LOCK(cs_main);
        return chainActive.Tip();
    }

    size_t NumberOf(const JposProducer& producer)
    {
        size_t number = 0;
        while (masternodes[number].PubKey().GetID() != producer.GetKeyID()) ++number;
        return number;
    }
    // The numbers of the masternodes in the present loop.
    std::vector<size_t> Seated()
    {
        std::vector<size_t> numbers;
        for (const JposProducer& producer : GetCurrentLoop().producers) {
            numbers.push_back(NumberOf(producer));
        }
        return numbers;
    }

    // A block so many seconds after prev, by the masternode of that slot in the loop or, with a
    // shift, of another seat.
    CBlock Produce(const CBlockIndex* prev, const JposLoop& loop, int seconds = SLOT, int shift = 0)
    {
        const int64_t slot = loop.SlotAt(prev->nTime + seconds) + shift;
        return ProduceBy(masternodes[NumberOf(loop.producers[loop.SeatOf(slot)])].key, prev,
                         seconds);
    }
    // The same by any key, whosever turn it is. Its active time is that of `collateralHeight`.
    CBlock ProduceBy(const CKey& key, const CBlockIndex* prev, int seconds = SLOT,
                     const std::vector<CTransaction>& txs = {})
    {
        CBlock block = chain.MakeBlock(txs, prev);
        block.nTime = prev->nTime + seconds;
        JposProducer producer;
        producer.strKeyID = key.GetPubKey().GetID().ToString();
        producer.nLockedTxHeight = collateralHeight;
        block.nNonce = getCanbeSelectTime(producer, prev->nHeight + 1);
        CMutableTransaction coinbase(block.vtx[0]);
        coinbase.vout[0].vReserve.resize(4);
        block.vtx[0] = coinbase;
        EXPECT_TRUE(CoinBaseAddJPosExtraData(block, *prev, producer, key));
        block.UpdateHash();
        return block;
    }
    void ProduceUpTo(int height)
    {
        if (chainActive.Height() + 1 < g_nStartJPOSHeight) chain.Mine();
        while (chainActive.Height() < height) {
            ASSERT_TRUE(chain.Submit(Produce(Tip(), GetCurrentLoop()))) << chain.RejectReason();
        }
    }

    int collateralHeight = 1;
    const ScopedHeights heights{LowHeights()};
    TestChain chain;
    TestMasternodes masternodes{chain};

private:
    std::optional<ScopedHeights> official;
};
