#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "primitives/block.h"
#include "script/standard.h"
#include "util/args.h"
#include "util/log.h"
#include "util/paths.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"
#include "yardstick.h"

#include <unistd.h>
#include <filesystem>
#include <memory>

namespace
{

// A data directory and a chain of one block.
struct Node {
    Node()
    {
        UseKeys();
        static const bool quiet = [] { return fPrintToDebugLog = false; }();
        static_cast<void>(quiet);
        std::filesystem::remove_all(directory);
        std::filesystem::create_directories(directory);
        SetArg("-datadir", directory.string());
        ClearDatadirCache();
        SelectParams("regtest");
        chainActive.SetTip(mapBlockIndex.Add(Params().GenesisBlock().GetHash()));
    }
    ~Node()
    {
        CWallet::Flush(true);
        chainActive.SetTip(nullptr);
        mapBlockIndex.clear();
        std::filesystem::remove_all(directory);
    }

    const std::filesystem::path directory =
        std::filesystem::temp_directory_path() / ("wallet_bench." + std::to_string(getpid()));
};

std::unique_ptr<CWallet> OpenWallet(const std::string& file)
{
    auto wallet = std::make_unique<CWallet>(file);
    bool firstRun;
    if (wallet->LoadWallet(firstRun) != WALLET_LOAD_OK) std::abort();
    return wallet;
}

// 500 keys to receive with and 500 for change, stored.
void FillKeyPool(benchmark::State& state)
{
    const Node node;
    int number = 0;
    for (auto _ : state) {
        state.PauseTiming();
        const auto wallet = OpenWallet("pool" + std::to_string(++number));
        wallet->GenerateNewHDChain();
        state.ResumeTiming();
        wallet->TopUpKeyPool(500);
    }
    CompareWithVerification(state);
    state.SetItemsProcessed(state.iterations() * 1000);
}
BENCHMARK(FillKeyPool)->Unit(benchmark::kMillisecond);

// 100,000 payments received in the chain; every second one is spent again.
void WriteTransactions(const std::string& file)
{
    const auto wallet = OpenWallet(file);
    wallet->TopUpKeyPool(1);
    CPubKey pubkey;
    wallet->GetKeyFromPool(pubkey, false);
    CMutableTransaction tx;
    tx.vout.emplace_back(COIN, GetScriptForDestination(pubkey.GetID()));
    CWalletDB walletdb(file);
    walletdb.BeginTxn();
    uint256 last;
    for (int i = 0; i < 100000; ++i) {
        tx.vin.assign(1, CTxIn(i % 3 == 2 ? last : uint256S(std::to_string(i + 1)), 0));
        tx.vin[0].scriptSig = CScript() << std::vector<unsigned char>(71)
                                        << std::vector<unsigned char>(pubkey.begin(), pubkey.end());
        CWalletTx wtx(nullptr, tx);
        wtx.hashBlock = Params().GenesisBlock().GetHash();
        wtx.nIndex = 0;
        wtx.nOrderPos = i;
        walletdb.WriteTx(last = wtx.GetHash(), wtx);
        if (i % 1000 == 999) walletdb.CommitTxn() && walletdb.BeginTxn();
    }
    walletdb.CommitTxn();
}

// A start after an orderly end: the file is checked, then read. Goal: 2 s, which is 50,000
// verifications.
void LoadLargeWallet(benchmark::State& state)
{
    const Node node;
    WriteTransactions("large");
    for (auto _ : state) {
        state.PauseTiming();
        CWallet::Flush(true);
        state.ResumeTiming();
        std::string warning, error;
        if (!CWallet::Verify("large", warning, error) || !error.empty()) std::abort();
        const auto wallet = OpenWallet("large");
        state.PauseTiming();
        if (wallet->mapWallet.size() != 100000) std::abort();
        state.ResumeTiming();
    }
    CompareWithVerification(state);
}
BENCHMARK(LoadLargeWallet)->Unit(benchmark::kMillisecond);

}  // namespace
