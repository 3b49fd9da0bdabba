/*
 * Measures the script checks of transaction inputs. One benchmark signs a payment once and
 * verifies its input over and over, next to the cost of a bare verification; the other computes
 * the signature digests for all inputs of ever larger transactions, without any keys.
 */
#include "keys/key.h"
#include "primitives/transaction.h"
#include "script/interpreter.h"
#include "script/keystore.h"
#include "script/sign.h"
#include "script/standard.h"
#include "yardstick.h"

namespace
{

void VerifyInput(benchmark::State& state)
{
    UseKeys();

    CKey key;
    key.MakeNewKey(true);
    CBasicKeyStore keystore;
    keystore.AddKey(key);
    const CScript scriptPubKey = GetScriptForDestination(key.GetPubKey().GetID());
    CMutableTransaction signing;
    signing.vin.emplace_back(uint256S("aa"), 0);
    for (int i = 0; i < 2; ++i) signing.vout.emplace_back(100000, scriptPubKey, 0);
    SignSignature(keystore, scriptPubKey, signing, 0, SIGHASH_ALL);

    // Copied after the signing, since a signature added later to the mutable transaction would not
    // reach this one.
    const CTransaction tx(signing);
    for (auto _ : state) {
        if (!VerifyScript(tx.vin[0].scriptSig, scriptPubKey, STANDARD_VERIFY_FLAGS,
                          TransactionSignatureChecker(&tx, 0))) {
            state.SkipWithError("invalid input");
        }
    }
    CompareWithVerification(state);
}
BENCHMARK(VerifyInput);

// The digests alone, for each input of transactions of growing size.
void HashForEveryInput(benchmark::State& state)
{
    const unsigned int inputs = state.range(0);
    CMutableTransaction tx;
    for (unsigned int i = 0; i < inputs; ++i) tx.vin.emplace_back(uint256S("aa"), i);
    tx.vout.emplace_back(100000, GetScriptForDestination(CKeyID()), 0);
    const CTransaction fixed(tx);
    for (auto _ : state) {
        // Built inside the loop, so what the hasher prepares for a transaction is timed once for
        // all its inputs.
        const SignatureHasher hasher(fixed);
        for (unsigned int i = 0; i < inputs; ++i) {
            benchmark::DoNotOptimize(hasher.Hash(tx.vout[0].scriptPubKey, i, SIGHASH_ALL));
        }
    }
    // Counts digests, not transactions: if the cost for an input does not depend on their number,
    // the rate is about the same for 100 and 6000.
    state.SetItemsProcessed(state.iterations() * inputs);
}
BENCHMARK(HashForEveryInput)->Arg(1)->Arg(100)->Arg(1000)->Arg(6000);

}  // namespace
