#pragma once

// The process-wide contexts of the curve library.
//
// Start-up calls ECC_Start, creates one ECCVerifyHandle that lives until shutdown, and ends the
// start when ECC_InitSanityCheck is false; shutdown releases the handle and calls ECC_Stop. All
// this happens while only one thread runs. In between any thread may sign and verify.

typedef struct secp256k1_context_struct secp256k1_context;

// Null outside their lifetime. Private keys use the first, public keys the second.
extern secp256k1_context* secp256k1_context_sign;
extern secp256k1_context* secp256k1_context_verify;

void ECC_Start();
void ECC_Stop();
// A new key signs, and its public key agrees.
bool ECC_InitSanityCheck();

// Keeps the verification context alive.
class ECCVerifyHandle
{
public:
    ECCVerifyHandle();
    ~ECCVerifyHandle();
    ECCVerifyHandle(const ECCVerifyHandle&) = delete;
    ECCVerifyHandle& operator=(const ECCVerifyHandle&) = delete;

private:
    static int refcount;
};
