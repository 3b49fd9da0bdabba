// What a shop's wallet does all day. Each figure is for a wallet and for one four times as large:
// where the answer stays the same, the second takes at most 1.3 times as long, else 4.5 times; 8
// times where it looks at every coin, since so many no longer fit into the processor's cache.
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "masternode/sync.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "rpc/server.h"
#include "script/standard.h"
#include "support/testchain.h"
#include "util/args.h"
#include "util/log.h"
#include "wallet/balances.h"
#include "wallet/keys/hdkeys.h"
#include "wallet/mixing/balances.h"
#include "wallet/wallet.h"
#include "yardstick.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace
{
constexpr int SMALLER = 25000;
constexpr int LARGER = 100000;

// Before the chain, which has keys.
struct Keys {
    Keys() { UseKeys(); }
};

// Payments to a thousand addresses, confirmed long ago and unspent, of amounts that no two share.
struct Shop : private Keys {
    explicit Shop(int payments)
    {
        fPrintToDebugLog = false;
        if (RPCIsInWarmup(nullptr)) SetRPCWarmupFinished();
        chain.Mine(120);
        while (!IsBlockchainSynced()) masternodeSync.SwitchToNextStage(nullptr);
        pwalletMain = &wallet;
        SetArg("-keypool", "10");
        bool firstRun;
        wallet.LoadWallet(firstRun);
        for (int i = 0; i < 1000; ++i) {
            CKey key;
            key.MakeNewKey(true);
            LOCK(wallet.cs_wallet);
            wallet.LoadKey(key, key.GetPubKey());
            scripts.push_back(GetScriptForDestination(key.GetPubKey().GetID()));
        }
        wallet.TopUpKeyPool();
        LOCK2(cs_main, wallet.cs_wallet);
        wallet.fFileBacked = false;
        for (int i = 0; i < payments; ++i) {
            CMutableTransaction tx;
            tx.vin.emplace_back(uint256S(std::to_string(i + 1)), 0);
            tx.vout.emplace_back(COIN / 2 + i * 977, scripts[i % scripts.size()]);
            tx.vout.emplace_back(COIN, chain.script);
            CWalletTx wtx(&wallet, tx);
            wtx.hashBlock = chainActive[1]->GetBlockHash();
            wtx.nIndex = 1;
            wtx.nOrderPos = i;
            wallet.AddToWallet(wtx, false, nullptr);
        }
        wallet.fFileBacked = true;
    }
    ~Shop()
    {
        masternodeSync.Reset();
        pwalletMain = nullptr;
        CWallet::Flush(true);
        EraseArg("-keypool");
    }

    void Call(const std::string& method, const std::string& parameters) const
    {
        UniValue params;
        params.read(parameters);
        benchmark::DoNotOptimize(tableRPC.execute(method, params));
    }
    std::string Address(int i) const
    {
        CTxDestination address;
        ExtractDestination(scripts[i % scripts.size()], address);
        return '"' + CQuenaryAddress(address).ToString() + '"';
    }

    TestChain chain;
    CWallet wallet{"wallet.dat"};
    std::vector<CScript> scripts;
};

// Goal: 0.2 s with 100,000 coins, which is 5,000 verifications.
void Pay(benchmark::State& state)
{
    Shop shop(static_cast<int>(state.range(0)));
    CAmount amount = 37 * COIN;
    for (auto _ : state) {
        CWalletTx wtx;
        CReserveKey key(&shop.wallet);
        CAmount fee;
        int change;
        std::string reason;
        const CRecipient to = {shop.chain.script, amount += 12345, 0, false};
        if (GetBalance(shop.wallet) < amount ||
            !shop.wallet.CreateTransaction({to}, wtx, key, fee, change, reason)) {
            state.SkipWithError(reason.c_str());
        }
    }
    CompareWithVerification(state);
}
BENCHMARK(Pay)->Arg(SMALLER)->Arg(LARGER)->Iterations(5)->Unit(benchmark::kMillisecond);

// Imports an address to watch, and lists the unspent coins after it. Goal: the same for both.
void WatchAddress(benchmark::State& state)
{
    Shop shop(static_cast<int>(state.range(0)));
    shop.Call("getreceivedbyaddress", "[" + shop.Address(0) + "]");  // makes the index
    for (auto _ : state) {
        CKey key;
        key.MakeNewKey(true);
        const std::string address = CQuenaryAddress(key.GetPubKey().GetID()).ToString();
        shop.Call("importaddress", "[\"" + address + "\", \"\", false]");
        LOCK2(cs_main, shop.wallet.cs_wallet);
        benchmark::DoNotOptimize(shop.wallet.OwnUnspent().size());
    }
    CompareWithVerification(state);
}
BENCHMARK(WatchAddress)->Arg(SMALLER)->Arg(LARGER)->Iterations(20)->Unit(benchmark::kMicrosecond);

// Goal: four times as long, since each address has four times as many payments.
void AskForReceived(benchmark::State& state)
{
    const Shop shop(static_cast<int>(state.range(0)));
    int i = 0;
    for (auto _ : state) shop.Call("getreceivedbyaddress", "[" + shop.Address(++i) + "]");
    CompareWithVerification(state);
}
BENCHMARK(AskForReceived)->Arg(SMALLER)->Arg(LARGER)->Iterations(50)->Unit(benchmark::kMicrosecond);

void AskForUnspent(benchmark::State& state)
{
    const Shop shop(static_cast<int>(state.range(0)));
    int i = 0;
    for (auto _ : state) shop.Call("listunspent", "[1, 999, [" + shop.Address(++i) + "]]");
    CompareWithVerification(state);
}
BENCHMARK(AskForUnspent)->Arg(SMALLER)->Arg(LARGER)->Iterations(50)->Unit(benchmark::kMicrosecond);

// The whole history. The counter says how many times the answer's length it takes to make it; the
// goal is 3.
void AskForHistory(benchmark::State& state)
{
    const Shop shop(SMALLER);
    JSONRequest request;
    request.method = state.range(0) == 0 ? "listtransactions" : "listsinceblock";
    request.params.read(state.range(0) == 0 ? "[\"*\", 1000000]" : "[]");
    double share = 0;
    for (auto _ : state) {
        ForgetPeak();
        const double before = PeakBytes();
        const std::string answer = request.Execute();
        share = std::max(share, (PeakBytes() - before) / answer.size());
    }
    state.counters["times_answer"] = share;
    CompareWithVerification(state);
}
BENCHMARK(AskForHistory)->Arg(0)->Arg(1)->Iterations(3)->Unit(benchmark::kMillisecond);

// Goal: the same for both.
void AskForAccounts(benchmark::State& state)
{
    const Shop shop(static_cast<int>(state.range(0)));
    shop.Call("listaccounts", "[]");  // adds up what lies deep in the chain
    for (auto _ : state) {
        shop.Call("listaccounts", "[]");
        shop.Call("getbalance", "[\"*\"]");
    }
    CompareWithVerification(state);
}
BENCHMARK(AskForAccounts)->Arg(SMALLER)->Arg(LARGER)->Iterations(50)->Unit(benchmark::kMicrosecond);

// What the overview page counts with each block. Goal: 0.1 s with 100,000 coins, which is 2,500
// verifications.
void CountForMixing(benchmark::State& state)
{
    Shop shop(static_cast<int>(state.range(0)));
    const CWallet& wallet = shop.wallet;
    GetAnonymizableBalance(wallet, false, false);
    for (auto _ : state) {
        state.PauseTiming();
        const CBlockIndex* const tip = chainActive.Tip();
        shop.wallet.UpdatedBlockTip(shop.chain.Mine(), tip, false);
        state.ResumeTiming();
        benchmark::DoNotOptimize(GetAnonymizableBalance(wallet, false, false));
        benchmark::DoNotOptimize(GetDenominatedBalance(wallet, false));
        benchmark::DoNotOptimize(GetDenominatedBalance(wallet, true));
        benchmark::DoNotOptimize(GetNormalizedAnonymizedBalance(wallet));
        benchmark::DoNotOptimize(GetAverageAnonymizedRounds(wallet));
    }
    CompareWithVerification(state);
}
BENCHMARK(CountForMixing)->Arg(SMALLER)->Arg(LARGER)->Iterations(5)->Unit(benchmark::kMillisecond);

// What the windows show of each asset, at their start and when a payment names some. Every
// hundredth coin is one of an asset. Goal: 200 assets take at most 1.3 times as long as one.
void CountUnits(benchmark::State& state)
{
    Shop shop(LARGER);
    std::map<uint256, WalletBalances> assets;
    {
        LOCK2(cs_main, shop.wallet.cs_wallet);
        const CAppHeader header = {g_nAppHeaderVersion, uint256S(g_strKovaAssetId),
                                   PAYLOAD_TRANSFER_ASSET};
        for (int i = 0; i < LARGER / 100; ++i) {
            const uint256 asset = uint256S(std::to_string(1 + i % 200));
            if (i < state.range(0)) assets[asset];
            CMutableTransaction tx;
            tx.vin.emplace_back(uint256S(std::to_string(i + 1)), 1);
            tx.vout.emplace_back(COIN, shop.scripts[0]);
            tx.vout[0].vReserve = FillCommonData(header, {asset, COIN, ""});
            CWalletTx wtx(&shop.wallet, tx);
            wtx.hashBlock = chainActive[1]->GetBlockHash();
            wtx.nIndex = 1;
            shop.wallet.AddToWallet(wtx, false, nullptr);
        }
    }
    for (auto _ : state) CountAssets(shop.wallet, assets);
    CompareWithVerification(state);
}
BENCHMARK(CountUnits)->Arg(1)->Arg(200)->Iterations(5)->Unit(benchmark::kMillisecond);

// The time that the wallet adds to a -reindex when its file has all payments already. Goal: a
// quarter of what it takes to connect them, which is 0.3 verifications for each.
void MeetKnownPayments(benchmark::State& state)
{
    Shop shop(static_cast<int>(state.range(0)));
    shop.wallet.fFileBacked = false;
    CBlock empty = shop.chain.MakeBlock();
    if (!shop.chain.Submit(empty)) std::abort();
    empty.UpdateHash();
    empty.vtx.clear();
    std::vector<CBlock> blocks;
    for (const auto& [position, entry] : shop.wallet.mapOrderedTx) {
        if (blocks.empty() || blocks.back().vtx.size() == 500) blocks.push_back(empty);
        blocks.back().vtx.push_back(*entry.first);
    }
    const auto connect = [&] {
        for (const CBlock& block : blocks) {
            for (const CTransaction& tx : block.vtx) shop.wallet.SyncTransaction(tx, &block);
        }
    };
    connect();
    for (const auto& [hash, wtx] : shop.wallet.mapWallet) {
        if (wtx.hashBlock != empty.GetHash()) std::abort();
    }
    for (auto _ : state) connect();
    CompareWithVerification(state);
}
BENCHMARK(MeetKnownPayments)
    ->Arg(SMALLER)
    ->Arg(LARGER)
    ->Iterations(3)
    ->Unit(benchmark::kMillisecond);

// An encrypted wallet as it is after a start. Every second key follows from the seed.
std::unique_ptr<CWallet> MakeLockedWallet(int keys, const SecureString& passphrase)
{
    SelectParams("regtest");
    auto wallet = std::make_unique<CWallet>();
    LOCK(wallet->cs_wallet);
    CHDChain seed;
    seed.SetSeed(SecureVector(64, 7), true);
    HDParentKeys parents(seed);
    for (int i = 0; i < keys / 2; ++i) {
        CKey key;
        key.MakeNewKey(true);
        wallet->LoadKey(key, key.GetPubKey());
        CExtKey child;
        parents.Derive(0, false, i, child);
        CHDPubKey place;
        place.extPubKey = child.Neuter();
        place.hdchainID = seed.GetID();
        wallet->LoadHDPubKey(place);
    }
    wallet->SetHDChain(seed, true);
    const SecureVector master(32, 7);
    wallet->EncryptKeys(master);
    wallet->EncryptHDChain(master);
    CMasterKey record;
    record.vchSalt.resize(WALLET_CRYPTO_SALT_SIZE);
    CCrypter crypter;
    crypter.SetKeyFromPassphrase(passphrase, record.vchSalt, record.nDeriveIterations,
                                 record.nDerivationMethod);
    crypter.Encrypt(master, record.vchCryptedKey);
    wallet->mapMasterKeys[1] = record;
    return wallet;
}

// The unlock itself, for which the user waits. Goal: 0.3 s with 50,000 keys, which is 7,500
// verifications.
void UnlockFirst(benchmark::State& state)
{
    UseKeys();
    const SecureString passphrase = "correct horse";
    for (auto _ : state) {
        state.PauseTiming();
        const auto wallet = MakeLockedWallet(state.range(0), passphrase);
        state.ResumeTiming();
        if (!wallet->Unlock(passphrase)) std::abort();
    }
    CompareWithVerification(state);
}
BENCHMARK(UnlockFirst)
    ->Arg(12500)
    ->Arg(50000)
    ->Iterations(1)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);

// The check of all keys, which runs in the background after the unlock. Goal: at most 4.5 times as
// long.
void CheckKeysLater(benchmark::State& state)
{
    UseKeys();
    const SecureString passphrase = "correct horse";
    for (auto _ : state) {
        state.PauseTiming();
        const auto wallet = MakeLockedWallet(state.range(0), passphrase);
        if (!wallet->Unlock(passphrase)) std::abort();
        state.ResumeTiming();
        wallet->CheckKeys();
        if (!wallet->damagedKeys.Get().empty()) std::abort();
    }
    CompareWithVerification(state);
}
BENCHMARK(CheckKeysLater)
    ->Arg(12500)
    ->Arg(50000)
    ->Iterations(1)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
}  // namespace
