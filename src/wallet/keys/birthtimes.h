#pragma once

#include "keys/pubkey.h"

#include <cstdint>
#include <map>

class CWallet;

// When each key of the wallet came into use, or an earlier time. The caller holds cs_main and
// cs_wallet.
std::map<CKeyID, int64_t> GetKeyBirthTimes(const CWallet& wallet);
