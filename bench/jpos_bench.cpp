/*
 * Times the choice of nine block producers among 5000 masternodes, and the search through nonces
 * for a header.
 */
#include "chain/chain.h"
#include "jpos/miner.h"
#include "jpos/selection.h"
#include "support/heights.h"
#include "support/masternodes.h"
#include "util/arith_uint256.h"
#include "validation/payee_feed.h"
#include "yardstick.h"

namespace
{
// The goal is 50 ms.
void SelectAmong5000(benchmark::State& state)
{
    constexpr int COUNT = 5000;
    UseKeys();
    SwitchHeights anyAge;
    anyAge.selectableAge = 0;
    const ScopedHeights heights(anyAge);
    TestChain chain;
    TestMasternodes masternodes(chain);
    for (int i = 0; i < COUNT; ++i) {
        const TestMasternode& mn = masternodes.Make();
        const CPubKey collateralKey = mn.collateralKey.GetPubKey();
        mnodeman.Add(CMasternode(mn.addr, mn.outpoint, collateralKey, mn.PubKey(), 0));
        // The heights 0, -1, -2 and so on differ for every masternode, so no two tie on it.
        gAllPayeeInfoMap[collateralKey.GetID().ToString()].nHeight = -i;
    }
    LOCK(cs_main);
    for (auto _ : state) {
        const CBlockIndex& tip = *chainActive.Tip();
        // Built anew in each iteration because the selection fills it, so the time includes
        // gathering the masternode data.
        JposSelection selection{tip.nHeight, tip.nTime, GetFullMasternodeData(tip)};
        SelectMasterNodeByPayee(9, SELECT_GENERAL, selection);
        if (selection.loop.producers.size() != 9) state.SkipWithError("no loop");
    }
    CompareWithVerification(state);
    gAllPayeeInfoMap.clear();
}
BENCHMARK(SelectAmong5000)->Unit(benchmark::kMillisecond);

// The goal is 0.9 times the rate of HashHeader.
void ScanOf256Nonces(benchmark::State& state)
{
    CBlockHeader header;
    // With a target of zero no nonce can be expected to succeed, so a call tries its whole range,
    // counted below as 256 items.
    for (auto _ : state) benchmark::DoNotOptimize(ScanNonces(header, arith_uint256()));
    state.SetItemsProcessed(state.iterations() * 256);
}
BENCHMARK(ScanOf256Nonces);
}  // namespace
