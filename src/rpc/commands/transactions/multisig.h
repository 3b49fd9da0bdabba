// Scripts that several keys redeem, as the commands take them from their parameters.
#pragma once

#include "primitives/script.h"

class UniValue;

// From the required count and the array of keys: public keys as hex, or addresses whose public key
// the wallet knows. Throws std::runtime_error with a text for the user.
CScript _createmultisig_redeemScript(const UniValue& params);
