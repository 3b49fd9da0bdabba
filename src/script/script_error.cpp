/*
 * Turns a script error code into fixed English text for messages; the results are string literals,
 * so callers never free them and may keep them.
 */
#include "script/script_error.h"

const char* ScriptErrorString(ScriptError_t error)
{
    switch (error) {
        case SCRIPT_ERR_NONE:
            return "No error";
        // The script ran to its end, but the element left on top counts as false, as an empty one
        // does.
        case SCRIPT_ERR_FALSE_RESULT:
            return "Script evaluated without error but finished with a false/empty top stack "
                   "element";
        case SCRIPT_ERR_OP_RETURN_MET:
            return "OP_RETURN was encountered";
        case SCRIPT_ERR_SCRIPT_TOO_BIG:
            return "Script is too big";
        case SCRIPT_ERR_PUSH_TOO_BIG:
            return "Push value size limit exceeded";
        case SCRIPT_ERR_TOO_MANY_OPS:
            return "Operation limit exceeded";
        case SCRIPT_ERR_STACK_TOO_BIG:
            return "Stack size limit exceeded";
        // For three public keys, a signature count of 4 or -1 belongs here; a bad number of keys
        // has the next code.
        case SCRIPT_ERR_BAD_SIG_COUNT:
            return "Signature count negative or greater than pubkey count";
        case SCRIPT_ERR_BAD_KEY_COUNT:
            return "Pubkey count negative or limit exceeded";
        case SCRIPT_ERR_VERIFY_FAILED:
            return "Script failed an OP_VERIFY operation";
        // The four opcodes that join a test to OP_VERIFY have codes of their own, so the text
        // tells which of them stopped the script.
        case SCRIPT_ERR_EQUALVERIFY_FAILED:
            return "Script failed an OP_EQUALVERIFY operation";
        case SCRIPT_ERR_CHECKMULTISIGVERIFY_FAILED:
            return "Script failed an OP_CHECKMULTISIGVERIFY operation";
        case SCRIPT_ERR_CHECKSIGVERIFY_FAILED:
            return "Script failed an OP_CHECKSIGVERIFY operation";
        case SCRIPT_ERR_NUMEQUALVERIFY_FAILED:
            return "Script failed an OP_NUMEQUALVERIFY operation";
        case SCRIPT_ERR_BAD_OPCODE:
            return "Opcode missing or not understood";
        case SCRIPT_ERR_DISABLED_OPCODE:
            return "Attempted to use a disabled opcode";
        case SCRIPT_ERR_STACK_UNDERFLOW:
            return "Operation not valid with the current stack size";
        case SCRIPT_ERR_ALTSTACK_UNDERFLOW:
            return "Operation not valid with the current altstack size";
        case SCRIPT_ERR_BAD_CONDITIONAL:
            return "Invalid OP_IF construction";
        // Script numbers carry a sign, so an argument can be negative whatever the transaction
        // says. The next code depends on the transaction as well.
        case SCRIPT_ERR_NEGATIVE_LOCK_TIME:
            return "Negative locktime";
        case SCRIPT_ERR_LOCK_TIME_NOT_MET:
            return "Locktime requirement not satisfied";
        // From here on the codes concern the form of signatures, pushes, keys and opcodes. The
        // verify flags govern such rules, so one script can pass under some flags and fail under
        // others.
        case SCRIPT_ERR_BAD_HASH_TYPE:
            return "Signature hash type missing or not understood";
        case SCRIPT_ERR_NON_STRICT_DER:
            return "Non-canonical DER signature";
        case SCRIPT_ERR_NON_MINIMAL_PUSH:
            return "Data push larger than necessary";
        case SCRIPT_ERR_SIG_NOT_PUSH_ONLY:
            return "Only non-push operators allowed in signatures";
        // For a valid S, the curve order minus S is valid too; demanding the lower one leaves a
        // single form.
        case SCRIPT_ERR_HIGH_S:
            return "Non-canonical signature: S value is unnecessarily high";
        case SCRIPT_ERR_NONZERO_DUMMY:
            return "Dummy CHECKMULTISIG argument must be zero";
        case SCRIPT_ERR_BAD_PUBKEY_ENCODING:
            return "Public key is neither compressed or uncompressed";
        case SCRIPT_ERR_UPGRADABLE_NOP:
            return "NOPx reserved for soft-fork upgrades";
        // A value without a case still gets a text, so the result is never null and can be printed
        // unchecked.
        default:
            return "unknown error";
    }
}
