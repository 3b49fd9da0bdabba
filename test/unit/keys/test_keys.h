#pragma once

#include "crypto/hash.h"
#include "ecc_environment.h"
#include "keys/key.h"

#include <string_view>

// The same key for the same text on every run.
inline CKey KeyOf(std::string_view text, bool fCompressed = true)
{
    const uint256 secret = Hash(text.begin(), text.end());
    CKey key;
    key.Set(secret.begin(), secret.end(), fCompressed);
    return key;
}
