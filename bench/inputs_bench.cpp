/*
 * Times the work of checking a block's payments in two ways. CheckPayments follows the path of a
 * block: CheckInputs gathers script checks, a queue shared by worker threads runs them, and
 * UpdateCoins spends the coins. VerifyPaymentSignatures checks the signatures of the same
 * transactions without coins or queue. Both take their payments from one set that is built once,
 * and both count 2000 items an iteration, so their rates can be compared directly.
 */
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "keys/key.h"
#include "primitives/transaction.h"
#include "script/keystore.h"
#include "script/sign.h"
#include "script/standard.h"
#include "signatures.h"
#include "storage/coins.h"
#include "util/random.h"
#include "validation/checkqueue.h"
#include "validation/disk/undo.h"
#include "validation/inputs.h"
#include "yardstick.h"

#include <boost/thread/thread.hpp>

namespace
{
constexpr int PAYMENTS = 2000;

// As many signed payments as fit a block, and the coins that they spend.
struct Payments {
    Payments()
    {
        UseKeys();
        SelectParams("main");
        // CheckPayments reads this hash back and enters it into mapBlockIndex at height 1000, so
        // that the coins belong to a known block.
        coins.SetBestBlock(GetRandHash());

        key.MakeNewKey(true);
        CBasicKeyStore keystore;
        keystore.AddKey(key);
        script = GetScriptForDestination(key.GetPubKey().GetID());
        for (int i = 0; i < PAYMENTS; ++i) {
            CMutableTransaction from;
            from.vin.emplace_back(GetRandHash(), 0);
            from.vout.assign(2, CTxOut(100000, script));
            const CTransaction spent(from);
            coins.ModifyCoins(spent.GetHash())->FromTx(spent, 10);

            CMutableTransaction payment;
            payment.vin.emplace_back(spent.GetHash(), 0);
            // Two outputs of 40000 from a coin of 100000 leave a fee of 20000.
            payment.vout.assign(2, CTxOut(40000, script));
            SignSignature(keystore, script, payment, 0, SIGHASH_ALL);
            txs.emplace_back(payment);
        }
    }

    CKey key;
    CScript script;
    CCoinsView nothing;
    // Keeps a pointer to the view above, which must therefore be declared first.
    CCoinsViewCache coins{&nothing};
    std::vector<CTransaction> txs;
};

Payments& GetPayments()
{
    static Payments payments;
    return payments;
}

// What connecting a block does to its payments, with so many threads in all.
void CheckPayments(benchmark::State& state)
{
    Payments& payments = GetPayments();
    const uint256 tip = payments.coins.GetBestBlock();
    mapBlockIndex.Add(tip)->nHeight = 1000;
    boost::thread_group workers;
    // Counts from 1 because the benchmark's own thread takes part in Wait: an argument of 4 starts
    // three workers, and 1 starts none.
    for (int i = 1; i < state.range(0); ++i) workers.create_thread(ThreadScriptCheck);
    for (auto _ : state) {
        // The spends stay in this cache, so the next iteration finds the shared coins unspent.
        CCoinsViewCache view(&payments.coins);
        CCheckQueueControl<CScriptCheck> control(&scriptCheckQueue);
        CValidationState outcome;
        for (const CTransaction& tx : payments.txs) {
            std::vector<CScriptCheck> checks;
            // Given a vector, CheckInputs leaves the scripts to the queue, so a bad signature
            // shows up only in Wait.
            if (!CheckInputs(tx, outcome, view, true, MANDATORY_VERIFY_FLAGS, false, &checks)) {
                state.SkipWithError("invalid payment");
            }
            control.Add(checks);
            CTxUndo undo;
            UpdateCoins(tx, view, undo, 1001);
        }
        if (!control.Wait()) state.SkipWithError("invalid signature");
    }
    // The workers wait for new checks until they are interrupted; a join alone would not return.
    workers.interrupt_all();
    workers.join_all();
    // The chains of later benchmarks allow no second root.
    mapBlockIndex.clear();
    state.SetItemsProcessed(state.iterations() * PAYMENTS);
}
// Real time, since the CPU time of the main thread would leave out the workers.
BENCHMARK(CheckPayments)->Arg(1)->Arg(4)->UseRealTime();

// The same signatures, verified by the library alone.
void VerifyPaymentSignatures(benchmark::State& state)
{
    const PaymentSignatures signatures(GetPayments().txs);
    for (auto _ : state) signatures.Verify(state.range(0));
    state.SetItemsProcessed(state.iterations() * PAYMENTS);
}
BENCHMARK(VerifyPaymentSignatures)->Arg(1)->Arg(4)->UseRealTime();
}  // namespace
