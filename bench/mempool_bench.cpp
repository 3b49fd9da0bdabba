#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "keys/key.h"
#include "mempool/txmempool.h"
#include "script/keystore.h"
#include "script/sign.h"
#include "script/standard.h"
#include "storage/blocktreedb.h"
#include "storage/coinsdb.h"
#include "storage/databases.h"
#include "util/args.h"
#include "util/paths.h"
#include "util/random.h"
#include "util/time.h"
#include "validation/disk/flush.h"
#include "validation/pool/accept.h"
#include "yardstick.h"

#include <malloc.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <ranges>

namespace
{
constexpr int PAYMENTS = 20000;
constexpr size_t DATABASE_CACHE = 1 << 20;

// A chain of one empty block with a coin for each payment.
class Node
{
public:
    Node()
    {
        std::filesystem::create_directories(datadir);
        SetArg("-datadir", datadir);
        ClearDatadirCache();
        SelectParams("regtest");
        UseKeys();
        key.MakeNewKey(true);
        keys.AddKey(key);
        script = GetScriptForDestination(key.GetPubKey().GetID());

        pblocktree = std::make_unique<CBlockTreeDB>(DATABASE_CACHE, true);
        coins = std::make_unique<CCoinsViewDB>(DATABASE_CACHE, true);
        pcoinsTip = std::make_unique<CCoinsViewCache>(coins.get());
        // Nothing is written meanwhile.
        nCoinCacheUsage = size_t{1} << 30;
        CBlockIndex* tip = mapBlockIndex.Add(hash);
        tip->nTime = GetTime();
        chainActive.SetTip(tip);
        g_nChainHeight = 0;
        pcoinsTip->SetBestBlock(hash);
    }
    ~Node()
    {
        mempool.clear();
        chainActive.SetTip(nullptr);
        mapBlockIndex.clear();
        pcoinsTip.reset();
        pblocktree.reset();
        std::filesystem::remove_all(datadir);
    }

    CKey key;

    CTransaction MakePayment(uint32_t number) { return Spend(MakePayout(number, 1), 0); }

    // One that pays so many, in the chain.
    uint256 MakePayout(uint32_t number, int outputs)
    {
        CMutableTransaction from;
        from.vin.emplace_back(uint256(), number);
        from.vout.assign(outputs, CTxOut(COIN, script));
        pcoinsTip->ModifyNewCoins(from.GetHash())->FromTx(from, 0);
        return from.GetHash();
    }

    CTransaction Spend(const uint256& from, uint32_t output)
    {
        CMutableTransaction tx;
        tx.vin.emplace_back(from, output);
        tx.vout.assign(2, CTxOut(COIN / 2 - 50000, script));
        const CTransaction draft(tx);
        const TransactionSignatureCreator creator(&keys, &draft, 0, SIGHASH_ALL);
        if (!ProduceSignature(creator, script, tx.vin[0].scriptSig)) std::abort();
        return tx;
    }

private:
    const uint256 hash = uint256S("01");
    const std::string datadir =
        std::filesystem::temp_directory_path() / ("kova-bench-pool-" + std::to_string(getpid()));
    CBasicKeyStore keys;
    CScript script;
    std::unique_ptr<CCoinsViewDB> coins;
};

void Accept(benchmark::State& state, const std::vector<CTransaction>& payments)
{
    auto payment = payments.begin();
    const double before = mallinfo2().uordblks;
    LOCK(cs_main);
    for (auto _ : state) {
        CValidationState result;
        if (!AcceptToMemoryPool(mempool, result, *payment++, true, nullptr)) {
            state.SkipWithError(FormatStateMessage(result).c_str());
            break;
        }
    }
    CompareWithVerification(state);
    state.counters["kept_to_counted"] =
        (mallinfo2().uordblks - before) / mempool.DynamicMemoryUsage();
}

// The goal is 1.5 times a new signature, and 1.2 times the memory that the pool counts.
void AcceptPayment(benchmark::State& state)
{
    Node node;
    std::vector<CTransaction> payments;
    for (int i = 0; i < PAYMENTS; ++i) payments.push_back(node.MakePayment(i));
    Accept(state, payments);
}
BENCHMARK(AcceptPayment)->Iterations(PAYMENTS);

// From the customers of a pool that has paid so many at once. The goal is the same for all.
void AcceptPaymentAfterPayout(benchmark::State& state)
{
    constexpr int CUSTOMERS = 500;
    Node node;
    const uint256 payout = node.MakePayout(0, state.range(0));
    std::vector<CTransaction> payments;
    for (int i = 0; i < CUSTOMERS; ++i) payments.push_back(node.Spend(payout, i));
    Accept(state, payments);
}
BENCHMARK(AcceptPaymentAfterPayout)->Arg(500)->Arg(8000)->Iterations(500);

// Payments of which each spends the one before, as many to a block as may wait together. The blocks
// are taken back, the last one first, and the pool drops what no longer fits. The goal is 4.5 times
// the time for four times the blocks.
void TakeBackLongChains(benchmark::State& state)
{
    constexpr int CHAINS = 5;
    constexpr int TO_A_BLOCK = 25;
    const int blocks = state.range(0);
    std::vector<std::vector<CTransaction>> chain(blocks);
    for (int c = 0; c < CHAINS; ++c) {
        COutPoint from(uint256(), c);
        for (std::vector<CTransaction>& block : chain) {
            for (int i = 0; i < TO_A_BLOCK; ++i) {
                CMutableTransaction tx;
                tx.vin.emplace_back(from, CScript() << std::vector<unsigned char>(100));
                tx.vout.emplace_back(0, CScript() << OP_1);
                block.emplace_back(tx);
                from = COutPoint(block.back().GetHash(), 0);
            }
        }
    }

    CCoinsView nothing;
    const CCoinsViewCache view(&nothing);
    CTxMemPool pool{CFeeRate(1000)};
    for (auto _ : state) {
        for (const std::vector<CTransaction>& block : std::views::reverse(chain)) {
            std::vector<uint256> returned;
            for (const CTransaction& tx : block) {
                LOCK(pool.cs_pool);
                const CTxMemPoolEntry entry(std::make_shared<const CTransaction>(tx), 1000, 0, 0, 1,
                                            false, 0, false, 1, LockPoints());
                CTxMemPool::EntrySet ancestors;
                std::string error;
                pool.CalculateMemPoolAncestors(entry, ancestors, PackageLimits(), error);
                pool.addUnchecked(tx.GetHash(), entry, view, ancestors);
                returned.push_back(tx.GetHash());
            }
            pool.UpdateTransactionsFromBlock(returned);
        }
        pool.TrimToSize(0);
    }
    state.SetItemsProcessed(state.iterations() * blocks * TO_A_BLOCK * CHAINS);
}
BENCHMARK(TakeBackLongChains)->Arg(20)->Arg(80)->Unit(benchmark::kMillisecond);

// The yardstick checks one signature again and again, which the processor learns by heart. Each
// payment brings a new one, which costs more.
void VerifyNewSignature(benchmark::State& state)
{
    const Node node;
    const CPubKey pubkey = node.key.GetPubKey();
    std::vector<std::pair<uint256, std::vector<unsigned char>>> signatures(PAYMENTS);
    for (auto& [hash, signature] : signatures) {
        hash = GetRandHash();
        node.key.Sign(hash, signature);
    }
    auto next = signatures.begin();
    for (auto _ : state) {
        if (!pubkey.Verify(next->first, next->second)) std::abort();
        ++next;
    }
    CompareWithVerification(state);
}
BENCHMARK(VerifyNewSignature)->Iterations(PAYMENTS);
}  // namespace
