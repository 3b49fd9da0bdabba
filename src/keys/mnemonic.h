#pragma once

#include "util/allocators.h"

// Sentences of 12, 18 or 24 words that stand for the entropy of a wallet's seed.
class CMnemonic
{
public:
    // A new sentence of the given strength in bits (128 to 256, a multiple of 32), else empty.
    static SecureString Generate(int strength);
    // The sentence for the first len bytes of data (16 to 32, a multiple of 4), else empty.
    static SecureString FromData(const SecureVector& data, int len);
    // 12, 18 or 24 known words, single spaces, right checksum.
    static bool Check(const SecureString& mnemonic);
    // The 64-byte seed. Slow on purpose. Does not check the words.
    static void ToSeed(const SecureString& mnemonic, const SecureString& passphrase,
                       SecureVector& seedRet);
};
