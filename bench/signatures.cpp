/*
 * Takes signature, key and digest out of finished payments, and then times their verification by
 * libsecp256k1 alone. All parsing of scripts and hashing happens in the constructor, so the timed
 * part holds just the parsing of key and signature and the verification itself, spread over
 * threads. Anything malformed or invalid ends the program.
 */
#include "signatures.h"

#include "keys/ecc_context.h"
#include "keys/pubkey.h"
#include "primitives/transaction.h"
#include "script/interpreter.h"
#include "script/sighash.h"
#include "script/standard.h"

#include <secp256k1.h>

#include <chrono>
#include <cstdlib>
#include <thread>

PaymentSignatures::PaymentSignatures(const std::vector<CTransaction>& payments)
{
    for (const CTransaction& tx : payments) {
        const CScript& scriptSig = tx.vin[0].scriptSig;
        CScript::const_iterator pc = scriptSig.begin();
        opcodetype opcode;
        Signature& signature = signatures.emplace_back();
        // The input script pushes the signature first and the key second. An empty signature is
        // refused here because a byte is taken off its end below.
        if (!scriptSig.GetOp(pc, opcode, signature.der) ||
            !scriptSig.GetOp(pc, opcode, signature.key) || signature.der.empty()) {
            std::abort();
        }
        // The last byte is the hash type, which is not part of the DER encoding.
        signature.der.pop_back();
        // The spent output is not at hand, but its script follows from the key.
        const CScript script = GetScriptForDestination(CPubKey(signature.key).GetID());
        signature.digest = SignatureHash(script, tx, 0, SIGHASH_ALL);
    }
}

double PaymentSignatures::Verify(int threads) const
{
    const auto verifyShare = [&](size_t share) {
        const secp256k1_context* context = secp256k1_context_verify;
        // Each thread takes every threads-th signature: with four, share 1 gets 1, 5, 9 and so on.
        // At least one thread is required, or the index would not advance.
        for (size_t i = share; i < signatures.size(); i += threads) {
            const auto& [key, der, digest] = signatures[i];
            secp256k1_pubkey point;
            secp256k1_ecdsa_signature signature;
            if (!secp256k1_ec_pubkey_parse(context, &point, key.data(), key.size()) ||
                !secp256k1_ecdsa_signature_parse_der(context, &signature, der.data(), der.size()) ||
                !secp256k1_ecdsa_verify(context, &signature, digest.data, &point)) {
                std::abort();
            }
        }
    };
    const auto start = std::chrono::steady_clock::now();
    std::vector<std::thread> workers;
    // The calling thread does share 0 itself, so one thread means that none is started.
    for (int i = 1; i < threads; ++i) workers.emplace_back(verifyShare, i);
    verifyShare(0);
    for (std::thread& worker : workers) worker.join();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}
