#include "app/candy/balances.h"
#include "app/candy/totals.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "keys/address.h"
#include "masternode/sync.h"
#include "storage/blocktreedb.h"
#include "storage/blockundo.h"
#include "storage/databases.h"
#include "support/tempdir.h"
#include "support/testchain.h"
#include "util/log.h"
#include "wallet/candylist.h"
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
    for (size_t i = 0; i < id.size(); ++i) id[i] = (n = n * 1664525 + 1013904223) >> 24;
    return CQuenaryAddress(CKeyID(uint160(id))).ToString();
}

// What one of very many addresses held at a candy height long ago.
void ReadOldBalance(benchmark::State& state)
{
    const TemporaryDataDir dir;
    SelectParams("regtest");
    constexpr size_t CACHE = 2 << 20;
    std::vector<std::string> addresses;
    BalanceRecords records;
    for (int i = 0; i < HOLDERS; ++i) {
        const std::string& address = addresses.emplace_back(Address(i));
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
    pwalletMain = &wallet;
    const int puts = static_cast<int>(state.range(0));
    BalanceRecords balances;
    for (int i = 0; i < puts / 2; ++i) {
        CKey key;
        key.MakeNewKey(true);
        LOCK(wallet.cs_wallet);
        wallet.LoadKey(key, key.GetPubKey());
        balances[{CQuenaryAddress(key.GetPubKey().GetID()).ToString(), HEIGHT_NOW}] = 2 * COIN;
    }
    ReplaceBalances(*pblocktree, balances);
    CBlockIndexBatch batch(*pblocktree, uint256S("3"), 102, chainActive.Tip()->GetBlockHash());
    const uint256 asset = uint256S("1");
    batch.Write_AssetId_AssetInfo_Index(asset, {"", {"SWT", "Sweet"}, 1});
    for (int i = 0; i < puts; ++i) {
        const int height = 1 + i % 100;
        batch.Write_CandyHeight_TotalAmount_Index(height, 100 * puts * COIN);
        batch.Write_PutCandy_Index({asset, COutPoint(uint256S("2"), i), {1000000 * COIN, 3}},
                                   {height, chainActive[height]->GetBlockHash(), 1});
    }
    if (!batch.Commit()) std::abort();
    while (!masternodeSync.IsMasternodeListSynced()) masternodeSync.SwitchToNextAsset(nullptr);
    for (auto _ : state) {
        gAllCandyInfoVec.clear();
        ThreadGetAllCandyInfo();
        NotifyCandyHeight.disconnect_all_slots();
        if (std::ssize(gAllCandyInfoVec) != puts) std::abort();
    }
    gAllCandyInfoVec.clear();
    masternodeSync.Reset();
    pwalletMain = nullptr;
    CompareWithVerification(state);
}
BENCHMARK(ListClaimableCandy)->Arg(500)->Arg(2000)->Iterations(1)->Unit(benchmark::kMillisecond);
}  // namespace
