// Which transactions this node relays and mines: fewer than the rules of the chain allow.
#pragma once

#include "primitives/amount.h"
#include "script/interpreter.h"
#include "script/standard.h"

#include <string>

class CCoinsViewCache;
class CTransaction;

// A standard transaction is smaller than this.
inline constexpr unsigned int MAX_STANDARD_TX_BYTES = 100000;
inline constexpr unsigned int MAX_STANDARD_SCRIPTSIG_BYTES = 1650;
inline constexpr unsigned int MAX_P2SH_REDEEM_SIGOPS = 15;
inline constexpr unsigned int MAX_BARE_MULTISIG_KEYS = 3;

// A coin is stored and read together with all others of its payment, so a small transaction could
// fill a node's memory. The transactions of a block share this limit. A single one from ordinary
// addresses never exceeds it, even if each of its coins comes from an ordinary payout to thousands.
inline constexpr unsigned int MAX_OUTPUTS_READ = 1600000;

// A transaction of a higher priority is relayed even when it pays no fee: that of one coin after a
// day of 144 blocks, in 250 bytes.
inline constexpr double FREE_RELAY_PRIORITY = COIN * 144 / 250;
// The wallet sends no larger one without a fee.
inline constexpr unsigned int MAX_FREE_TX_BYTES = 1000;

// An output is dust when spending it costs more than a third of its value.
inline constexpr unsigned int DUST_SPEND_INPUT_BYTES = 148;
inline constexpr int DUST_FEE_MULTIPLE = 3;

// Whether an output script is standard. The kind is always set.
bool IsStandard(const CScript& scriptPubKey, txnouttype& whichType);

// Looks at the transaction alone; on failure reason says why, as in "dust".
bool IsStandardTx(const CTransaction& tx, std::string& reason);

// Looks at the outputs that the transaction spends, all of which the view must hold.
bool AreInputsStandard(const CTransaction& tx, const CCoinsViewCache& view);
