// Runs scripts and decides whether an input may spend an output.
#pragma once

#include "script/checker.h"
#include "script/script_error.h"

#include <vector>

class CScript;

// Rules that the caller switches on.
enum : unsigned int {
    SCRIPT_VERIFY_NONE = 0,
    SCRIPT_VERIFY_P2SH = 1U << 0,             // run the redeem scripts of script-hash outputs
    SCRIPT_VERIFY_STRICT_ENCODING = 1U << 1,  // strict DER, a defined hash type, a plain public key
    SCRIPT_VERIFY_STRICT_DER = 1U << 2,
    SCRIPT_VERIFY_LOW_S_ONLY = 1U << 3,
    SCRIPT_VERIFY_NULL_DUMMY = 1U << 4,  // the extra element of a multisignature check is empty
    SCRIPT_VERIFY_SIG_PUSH_ONLY = 1U << 5,
    SCRIPT_VERIFY_MINIMAL_PUSHES = 1U << 6,  // pushes and numbers in their shortest form
    SCRIPT_VERIFY_REJECT_UPGRADABLE_NOPS = 1U << 7,
    SCRIPT_VERIFY_CLEAN_STACK = 1U << 8,  // one element remains; only together with P2SH
    SCRIPT_VERIFY_LOCK_TIME = 1U << 9,    // OP_CHECKLOCKTIMEVERIFY
    SCRIPT_VERIFY_SEQUENCE = 1U << 10,    // OP_CHECKSEQUENCEVERIFY
};

// For the pool, and for checking what was signed here.
inline constexpr unsigned int STANDARD_VERIFY_FLAGS =
    SCRIPT_VERIFY_P2SH | SCRIPT_VERIFY_STRICT_ENCODING | SCRIPT_VERIFY_STRICT_DER |
    SCRIPT_VERIFY_LOW_S_ONLY | SCRIPT_VERIFY_NULL_DUMMY | SCRIPT_VERIFY_MINIMAL_PUSHES |
    SCRIPT_VERIFY_REJECT_UPGRADABLE_NOPS | SCRIPT_VERIFY_CLEAN_STACK | SCRIPT_VERIFY_LOCK_TIME |
    SCRIPT_VERIFY_SEQUENCE;
// A transaction that fails under these is invalid, not just unusual.
inline constexpr unsigned int MANDATORY_VERIFY_FLAGS = SCRIPT_VERIFY_P2SH;

// Whether the flags allow the form of a signature, which ends with its hash type. An empty one
// passes: it is the short way to give a signature that fails. Sets the error only on failure.
bool CheckSignatureEncoding(const std::vector<unsigned char>& vchSig, unsigned int flags,
                            ScriptError_t* error = nullptr);

// Runs one script on a stack. True when it came to its end.
bool EvalScript(std::vector<std::vector<unsigned char>>& stack, const CScript& script,
                unsigned int flags, const BaseSignatureChecker& checker,
                ScriptError_t* error = nullptr);

// Whether an input's script satisfies the script of the output that it spends.
bool VerifyScript(const CScript& scriptSig, const CScript& scriptPubKey, unsigned int flags,
                  const BaseSignatureChecker& checker, ScriptError_t* error = nullptr);

// Whether every push of the script is as short as it can be; the standard flags run no other.
bool HasMinimalPushes(const CScript& script);
