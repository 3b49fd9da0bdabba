#include "keys/ecc_context.h"

#include "keys/key.h"
#include "util/allocators.h"
#include "util/random.h"

#include <secp256k1.h>

#include <cassert>

secp256k1_context* secp256k1_context_sign = nullptr;
secp256k1_context* secp256k1_context_verify = nullptr;
int ECCVerifyHandle::refcount = 0;

void ECC_Start()
{
    assert(secp256k1_context_sign == nullptr);
    secp256k1_context* context = secp256k1_context_create(SECP256K1_CONTEXT_SIGN);
    assert(context != nullptr && "secp256k1_context_create");

    // Blinds the computations with secrets against observers of time and power.
    SecureVector seed(32);
    GetRandBytes(seed.data(), 32);
    const bool randomized = secp256k1_context_randomize(context, seed.data());
    assert(randomized && "secp256k1_context_randomize");

    secp256k1_context_sign = context;
}

void ECC_Stop()
{
    secp256k1_context* context = secp256k1_context_sign;
    secp256k1_context_sign = nullptr;
    if (context) secp256k1_context_destroy(context);
}

bool ECC_InitSanityCheck()
{
    CKey key;
    key.MakeNewKey(true);
    return key.VerifyPubKey(key.GetPubKey());
}

ECCVerifyHandle::ECCVerifyHandle()
{
    if (refcount == 0) {
        assert(secp256k1_context_verify == nullptr);
        secp256k1_context_verify = secp256k1_context_create(SECP256K1_CONTEXT_VERIFY);
        assert(secp256k1_context_verify != nullptr && "secp256k1_context_create");
    }
    ++refcount;
}

ECCVerifyHandle::~ECCVerifyHandle()
{
    if (--refcount == 0) {
        secp256k1_context_destroy(secp256k1_context_verify);
        secp256k1_context_verify = nullptr;
    }
}
