// What an operator may set about relaying. Start-up writes these from the options before any thread
// runs; afterwards they are only read.
#pragma once

#include "primitives/atomicfeerate.h"
#include "util/options.h"

#include <cstdint>

// The least fee that is relayed, and the rate that decides which outputs are dust.
inline constexpr CAmount DEFAULT_MIN_RELAY_TX_FEE = DefaultOf<Money>("-minrelaytxfee").units;
// It also follows the chain, so any thread may see it change.
inline CAtomicFeeRate minRelayTxFee{DEFAULT_MIN_RELAY_TX_FEE};

// Outputs that name several keys directly are standard.
inline bool fIsBareMultisigStd = true;

// Outputs that only carry data are standard, up to this script size with its OP_RETURN.
inline bool fAcceptDatacarrier = true;
inline uint32_t nMaxDatacarrierBytes = 83;
