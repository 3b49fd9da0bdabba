// How far an output belongs to the holder of a key store.
#pragma once

#include "keys/destination.h"

#include <cstdint>
#include <vector>

class CKeyStore;
class CScript;

enum isminetype {
    MINE_NO = 0,
    // Watched, and even with the private keys no input script could be built.
    MINE_WATCH_UNSOLVABLE = 1,
    // Watched, and only the private keys are missing.
    MINE_WATCH_SOLVABLE = 2,
    MINE_SPENDABLE = 4,

    // For filters; no output has these.
    MINE_WATCH_ONLY = MINE_WATCH_UNSOLVABLE | MINE_WATCH_SOLVABLE,
    MINE_ALL = MINE_WATCH_ONLY | MINE_SPENDABLE,
};
// A set of isminetype bits. An output passes when the two have a bit in common.
using isminefilter = uint8_t;

// Exceptions of the key store pass through.
isminetype IsMine(const CKeyStore& keystore, const CScript& scriptPubKey);
isminetype IsMine(const CKeyStore& keystore, const CTxDestination& dest);

// How many of these public keys have their private key in the store.
unsigned int HaveKeys(const std::vector<std::vector<unsigned char>>& pubkeys,
                      const CKeyStore& keystore);
