#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "keys/address.h"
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

enum class Kind { ENCRYPTED, HD, PLAIN };

// A wallet after some years: 50,000 keys, half of them with an entry in the address book, nearly
// all in use, and 100,000 payments. Every third of them spends what the one before it brought.
void WriteLargeWallet(const std::string& file, Kind kind)
{
    constexpr int KEYS = 50000;
    constexpr int PAYMENTS = 100000;
    const auto wallet = OpenWallet(file);
    if (kind == Kind::HD) wallet->GenerateNewHDChain();
    wallet->TopUpKeyPool(kind == Kind::HD ? KEYS / 2 : KEYS);
    if (kind == Kind::ENCRYPTED) wallet->EncryptWallet("passphrase");

    CWalletDB walletdb(file);
    walletdb.BeginTxn();
    const auto commitSometimes = [&](int i) {
        if (i % 1000 == 999) walletdb.CommitTxn() && walletdb.BeginTxn();
    };
    std::set<CKeyID> keys;
    wallet->GetKeys(keys);
    std::vector<CScript> scripts;
    for (const CKeyID& id : keys) {
        const int i = static_cast<int>(scripts.size());
        scripts.push_back(GetScriptForDestination(id));
        if (i < KEYS - 1000) walletdb.ErasePool(i + 1);
        if (i % 2 == 0) {
            walletdb.WriteName(CQuenaryAddress(id).ToString(), "");
            walletdb.WritePurpose(CQuenaryAddress(id).ToString(), "receive");
        }
        commitSometimes(i);
    }

    CMutableTransaction tx;
    tx.vin.resize(1);
    tx.vin[0].scriptSig = CScript()
                          << std::vector<unsigned char>(71) << std::vector<unsigned char>(33);
    const CScript stranger = GetScriptForDestination(CKeyID());
    uint256 last;
    for (int i = 0; i < PAYMENTS; ++i) {
        const bool spends = i % 3 == 2;
        tx.vin[0].prevout = COutPoint(spends ? last : uint256S(std::to_string(i + 1)), 0);
        tx.vout = {CTxOut(COIN, scripts[i % KEYS]), CTxOut(COIN, stranger)};
        CWalletTx wtx(nullptr, tx);
        wtx.hashBlock = Params().GenesisBlock().GetHash();
        wtx.nIndex = 0;
        wtx.nOrderPos = i;
        wtx.nTimeReceived = wtx.nTimeSmart = 1700000000 + i;
        walletdb.WriteTx(last = wtx.GetHash(), wtx);
        commitSometimes(i);
    }
    walletdb.CommitTxn();
}

// A start after an orderly end: the file is checked, then read. Goal: 2 s, which is 50,000
// verifications. For a wallet that is not encrypted, the public key of each key comes on top.
void LoadLargeWallet(benchmark::State& state)
{
    const Node node;
    WriteLargeWallet("large", static_cast<Kind>(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        CWallet::Flush(true);
        state.ResumeTiming();
        std::string warning, error;
        CWallet::Verify("large", warning, error);
        if (!error.empty()) std::abort();
        const auto wallet = OpenWallet("large");
        state.PauseTiming();
        if (wallet->mapWallet.size() != 100000) std::abort();
        state.ResumeTiming();
    }
    CompareWithVerification(state);
}
BENCHMARK(LoadLargeWallet)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

// What follows each payment once the wallet is idle, and the end of the program. Goal: 0.1 s, which
// is 2,500 verifications.
void FlushLargeWallet(benchmark::State& state)
{
    const Node node;
    WriteLargeWallet("large", Kind::HD);
    CWallet::Flush(false);
    for (auto _ : state) {
        state.PauseTiming();
        CWalletDB("large").WriteOrderPosNext(state.iterations());
        state.ResumeTiming();
        CWallet::Flush(false);
    }
    CompareWithVerification(state);
}
BENCHMARK(FlushLargeWallet)->Unit(benchmark::kMillisecond);

}  // namespace
