/*
 * Times three things done with candy: reading a balance of long ago, listing what a wallet can
 * claim, and reviewing the claims in the pool when a block comes. The records are written straight
 * into a block database instead of being mined, the first time into one in a temporary directory,
 * then into the test chain's own. Each benchmark checks its result, so that a wrong answer can't
 * pass for a fast one.
 */
#include "assets/candy/balances.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "storage/blocktreedb.h"
#include "storage/blockundo.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/tempdir.h"
#include "support/testchain.h"
#include "util/log.h"
#include "validation/pool/review.h"
#include "wallet/candylist.h"
#include "wallet/spend/candyclaim.h"
#include "wallet/wallet.h"
#include "yardstick.h"

#include <cstdlib>
#include <string>
#include <vector>

namespace
{
constexpr int HOLDERS = 500000;
constexpr int CANDY_HEIGHTS = 1000;

std::string Address(uint32_t n)
{
    std::vector<unsigned char> id(uint160::size());
    // Takes the top byte of each step of a generator that wraps at 32 bits. The same n gives the
    // same address in every run.
    for (size_t i = 0; i < id.size(); ++i) id[i] = (n = n * 1664525 + 1013904223) >> 24;
    return CQuenaryAddress(CKeyID(uint160(id))).ToString();
}

// What one of very many addresses held at a candy height long ago.
void ReadOldBalance(benchmark::State& state)
{
    const TemporaryDataDir dir;
    SelectParams("regtest");
    // Two MiB, far less than the million records written below, so the database's cache can't hold
    // them all.
    constexpr size_t CACHE = 2 << 20;
    std::vector<std::string> addresses;
    BalanceRecords records;
    for (int i = 0; i < HOLDERS; ++i) {
        const std::string& address = addresses.emplace_back(Address(i));
        // Holder 5 has 5 at height 6 and 6 now. Asked about height 1, the read must find 5: the
        // next record above that height counts, not the current one.
        records[{address, 1 + i % CANDY_HEIGHTS}] = i;
        records[{address, HEIGHT_NOW}] = i + 1;
    }
    {
        CBlockTreeDB db(CACHE);
        ReplaceBalances(db, records);
    }
    // Opened again it reads from its files.
    const CBlockTreeDB db(CACHE);
    int i = 0;
    for (auto _ : state) {
        // The step has no factor in common with HOLDERS, so each holder is read once before any
        // comes round again.
        i = (i + 7919) % HOLDERS;
        if (ReadBalance(db, addresses[i], 1) != i) std::abort();
    }
    CompareWithVerification(state);
}
BENCHMARK(ReadOldBalance)->Unit(benchmark::kMicrosecond);

// Half as many addresses as puts of candy, and all can claim from all. Goal: four times as much
// takes at most 4.5 times as long.
void ListClaimableCandy(benchmark::State& state)
{
    UseKeys();
    fPrintToDebugLog = false;
    TestChain chain;
    chain.Mine(101);
    CWallet wallet;
    const int puts = static_cast<int>(state.range(0));
    BalanceRecords balances;
    for (int i = 0; i < puts / 2; ++i) {
        CKey key;
        key.MakeNewKey(true);
        LOCK(wallet.cs_wallet);
        wallet.LoadKey(key, key.GetPubKey());
        // All holders together have as many COIN as there are puts, which is a hundredth of the
        // total written for each height below.
        balances[{CQuenaryAddress(key.GetPubKey().GetID()).ToString(), HEIGHT_NOW}] = 2 * COIN;
    }
    ReplaceBalances(*pblocktree, balances);
    // The batch stands for a made-up block 102 on top of the 101 that were mined. The puts
    // themselves are dated in blocks 1 to 100, which exist.
    CBlockIndexBatch batch(*pblocktree, uint256S("3"), 102, chainActive.Tip()->GetBlockHash());
    const uint256 asset = uint256S("1");
    batch.Write_AssetId_AssetInfo_Index(asset, {"", {"SWT", "Sweet"}, 1});
    for (int i = 0; i < puts; ++i) {
        const int height = 1 + i % 100;
        // A height comes round puts / 100 times and is given the same total each time.
        batch.Write_CandyHeight_TotalAmount_Index(height, 100 * puts * COIN);
        // All puts share one made-up transaction, and the output number i tells them apart.
        batch.Write_PutCandy_Index({asset, COutPoint(uint256S("2"), i), {1000000 * COIN, 3}},
                                   {height, chainActive[height]->GetBlockHash(), 1});
    }
    if (!batch.Commit()) std::abort();
    for (auto _ : state) {
        // The list is global. It is emptied so that the count below is of this round alone.
        gAllCandyInfoVec.clear();
        ListCandy({}, GetWalletAddresses(wallet));
        if (std::ssize(gAllCandyInfoVec) != puts) std::abort();
    }
    gAllCandyInfoVec.clear();
    CompareWithVerification(state);
}
BENCHMARK(ListClaimableCandy)->Arg(2500)->Arg(10000)->Iterations(5)->Unit(benchmark::kMillisecond);

// Each new tip may end the claims that wait in the pool, here one in each transaction. Goal: a
// tenth of what it took to check their signatures.
void ReviewWaitingClaims(benchmark::State& state)
{
    constexpr int DAY = 576;  // before claims are taken
    UseKeys();
    fPrintToDebugLog = false;
    TestChain chain;
    // With the tip at 577, the put in block 1 lies exactly DAY blocks below it.
    chain.Mine(DAY + 1);
    const int claims = static_cast<int>(state.range(0));
    const CAmount share = 10000;
    // The claims use up the put exactly. With 2000 of them it is 20000000, and each holder, with
    // one COIN of 2000, claims a 2000th of it, which is 10000.
    const CPutCandyData put{uint256S("1"), claims * share, 3, ""};
    const CAppHeader header{g_nAppHeaderVersion, uint256S(g_strKovaAssetId), PAYLOAD_PUT_CANDY};

    CMutableTransaction from;
    from.vin.emplace_back(uint256S("2"), 0);
    // Output 0 becomes the put, and outputs 1 to claims are one coin for each claim.
    from.vout.assign(claims + 1, CTxOut(COIN, chain.script));
    from.vout[0] = CTxOut(
        put.amount,
        GetScriptForDestination(CQuenaryAddress(OnSelectedNetwork(g_strPutCandyAddress)).Get()));
    from.vout[0].vReserve = FillPutCandyData(header, put);
    // Taken only after the last change to the transaction, as any change gives another hash. The
    // claims, the coins and the put record all refer to it.
    const uint256 txid = from.GetHash();
    pcoinsTip->ModifyNewCoins(txid)->FromTx(from, 1);

    CAppHeader claimHeader = header;
    claimHeader.nAppCmd = PAYLOAD_GET_CANDY;
    BalanceRecords balances;
    for (int i = 1; i <= claims; ++i) {
        CKey key;
        key.MakeNewKey(true);
        const CKeyID owner = key.GetPubKey().GetID();
        balances[{CQuenaryAddress(owner).ToString(), HEIGHT_NOW}] = COIN;
        CMutableTransaction claim;
        // All claims spend output 0, the put, and differ only in the coin beside it. They are left
        // unsigned.
        claim.vin = {CTxIn(txid, i), CTxIn(txid, 0)};
        claim.vout = {CTxOut(share, GetScriptForDestination(owner))};
        claim.vout[0].vReserve = FillGetCandyData(claimHeader, {put.assetId, share, ""});
        TestChain::ForceIntoPool(claim);
    }
    ReplaceBalances(*pblocktree, balances);
    CBlockIndexBatch batch(*pblocktree, uint256S("3"), DAY + 2, chainActive.Tip()->GetBlockHash());
    batch.Write_AssetId_AssetInfo_Index(put.assetId, {"", {"SWT", "Sweet"}, 1});
    batch.Write_CandyHeight_TotalAmount_Index(1, claims * COIN);
    batch.Write_PutCandy_Index({put.assetId, COutPoint(txid, 0), {put.amount, put.expired}},
                               {1, chainActive[1]->GetBlockHash(), 1});
    if (!batch.Commit()) std::abort();
    LOCK(cs_main);
    // One review goes before the clock starts, so that no timed round is the pool's first.
    ReviewMempool(mempool);
    // An empty block on the tip: it spends nothing that the claims need, so all of them have to
    // stay.
    CBlock next;
    next.hashPrevBlock = chainActive.Tip()->GetBlockHash();
    for (auto _ : state) ReviewMempool(mempool, &next);
    // Had claims been dropped, the later rounds would have had less to review and looked faster.
    if (std::ssize(mempool.mapTx) != claims) state.SkipWithError("claims were refused");
    mempool.clear();
    CompareWithVerification(state);
}
BENCHMARK(ReviewWaitingClaims)->Arg(2000)->Arg(8000)->Unit(benchmark::kMillisecond);
}  // namespace
