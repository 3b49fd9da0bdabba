// The standard forms of output scripts, and whom they pay.
#pragma once

#include "keys/destination.h"
#include "primitives/script.h"

#include <vector>

class CPubKey;

// The kind of an output script.
enum txnouttype {
    TXOUT_NONSTANDARD,
    TXOUT_PUBKEY,
    TXOUT_PUBKEYHASH,
    TXOUT_SCRIPTHASH,
    TXOUT_MULTISIG,
    TXOUT_NULLDATA,  // carries data and can never be spent
};

// "pubkeyhash" and so on; null for a value that is no kind.
const char* GetTxnOutputType(txnouttype type);

// Finds the kind of a script and its variable parts: the public key, the hash, or for a
// multisignature script the required count, the keys and their number, the counts as one byte each.
// Lengths are tested, not whether a key is a key. False for a nonstandard script, and for a
// multisignature script whose counts make no sense; that one keeps its kind and its parts.
bool Solver(const CScript& scriptPubKey, txnouttype& typeRet,
            std::vector<std::vector<unsigned char>>& vSolutionsRet);

// The one destination that a script pays. False, leaving it unchanged, when there is none: that
// includes multisignature scripts.
bool ExtractDestination(const CScript& scriptPubKey, CTxDestination& addressRet);

// Every destination and how many of them must sign. typeRet is set even on failure.
bool ExtractDestinations(const CScript& scriptPubKey, txnouttype& typeRet,
                         std::vector<CTxDestination>& addressRet, int& nRequiredRet);

// The script that pays a destination; empty for CNoDestination.
CScript GetScriptForDestination(const CTxDestination& dest);
CScript GetScriptForRawPubKey(const CPubKey& pubKey);
// Both the required count and the number of keys lie in 0 to 16.
CScript GetScriptForMultisig(int nRequired, const std::vector<CPubKey>& keys);
