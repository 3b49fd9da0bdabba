#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "keys/ecc_context.h"
#include "keys/key.h"
#include "primitives/transaction.h"
#include "script/interpreter.h"
#include "script/keystore.h"
#include "script/sighash.h"
#include "script/sign.h"
#include "script/standard.h"
#include "storage/coins.h"
#include "util/random.h"
#include "validation/checkqueue.h"
#include "validation/globals.h"
#include "validation/inputs.h"
#include "validation/undo.h"
#include "yardstick.h"

#include <secp256k1.h>

#include <thread>

namespace
{
constexpr int PAYMENTS = 2000;

// As many signed payments as fit a block, and the coins that they spend.
struct Payments {
    Payments()
    {
        if (!secp256k1_context_sign) ECC_Start();
        static const ECCVerifyHandle verifyHandle;
        SelectParams("main");
        CBlockIndex* tip = InsertBlockIndex(GetRandHash());
        tip->nHeight = 1000;
        coins.SetBestBlock(tip->GetBlockHash());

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
            payment.vout.assign(2, CTxOut(40000, script));
            SignSignature(keystore, script, payment, 0, SIGHASH_ALL);
            txs.emplace_back(payment);
        }
    }

    CKey key;
    CScript script;
    CCoinsView nothing;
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
    boost::thread_group workers;
    for (int i = 1; i < state.range(0); ++i) workers.create_thread(ThreadScriptCheck);
    for (auto _ : state) {
        CCoinsViewCache view(&payments.coins);
        CCheckQueueControl<CScriptCheck> control(&scriptCheckQueue);
        CValidationState outcome;
        for (const CTransaction& tx : payments.txs) {
            std::vector<CScriptCheck> checks;
            if (!CheckInputs(tx, outcome, view, true, MANDATORY_VERIFY_FLAGS, false, &checks)) {
                state.SkipWithError("invalid payment");
            }
            control.Add(checks);
            CTxUndo undo;
            UpdateCoins(tx, view, undo, 1001);
        }
        if (!control.Wait()) state.SkipWithError("invalid signature");
    }
    workers.interrupt_all();
    workers.join_all();
    state.SetItemsProcessed(state.iterations() * PAYMENTS);
}
BENCHMARK(CheckPayments)->Arg(1)->Arg(4)->UseRealTime();

// The same signatures, verified by the library alone.
void VerifyPaymentSignatures(benchmark::State& state)
{
    Payments& payments = GetPayments();
    const CPubKey pubkey = payments.key.GetPubKey();
    std::vector<std::pair<uint256, std::vector<unsigned char>>> signatures;
    for (const CTransaction& tx : payments.txs) {
        const CScript& script = tx.vin[0].scriptSig;
        CScript::const_iterator pc = script.begin();
        opcodetype opcode;
        std::vector<unsigned char> signature;
        script.GetOp(pc, opcode, signature);
        signature.pop_back();
        signatures.emplace_back(SignatureHash(payments.script, tx, 0, SIGHASH_ALL), signature);
    }

    const int threads = state.range(0);
    const auto verifyShare = [&](int share) {
        const secp256k1_context* context = secp256k1_context_verify;
        for (size_t i = share; i < signatures.size(); i += threads) {
            secp256k1_pubkey point;
            secp256k1_ecdsa_signature signature;
            const auto& [digest, der] = signatures[i];
            if (!secp256k1_ec_pubkey_parse(context, &point, pubkey.data(), pubkey.size()) ||
                !secp256k1_ecdsa_signature_parse_der(context, &signature, der.data(), der.size()) ||
                !secp256k1_ecdsa_verify(context, &signature, digest.data, &point)) {
                std::abort();
            }
        }
    };
    for (auto _ : state) {
        std::vector<std::thread> workers;
        for (int i = 1; i < threads; ++i) workers.emplace_back(verifyShare, i);
        verifyShare(0);
        for (std::thread& worker : workers) worker.join();
    }
    state.SetItemsProcessed(state.iterations() * PAYMENTS);
}
BENCHMARK(VerifyPaymentSignatures)->Arg(1)->Arg(4)->UseRealTime();
}  // namespace
