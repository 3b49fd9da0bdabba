// The amounts that are mixed, what takes part in mixing must leave as security, and the words in
// which the masternode of a session answers.
//
// A set of denominations is a number: bit i stands for entry i of the standard list.
#pragma once

#include "primitives/amount.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class COutPoint;
class CTransaction;
class CTxOut;

// The least fee of a collateral transaction, which a masternode may publish when a participant
// breaks a session off.
inline constexpr CAmount MIXING_COLLATERAL = 100000;
// The coin that a wallet sets aside for collaterals.
inline constexpr CAmount MIXING_MAX_COLLATERAL = 4 * MIXING_COLLATERAL;

// For the log.
inline float InCoins(CAmount amount)
{
    return static_cast<float>(amount) / COIN;
}

enum PoolState : int32_t {
    POOL_STATE_IDLE = 0,
    POOL_STATE_QUEUE = 1,              // admits participants
    POOL_STATE_ACCEPTING_ENTRIES = 2,  // full
    POOL_STATE_SIGNING = 3,
    POOL_STATE_ERROR = 4,    // only on the client's side
    POOL_STATE_SUCCESS = 5,  // only on the client's side
};

enum PoolStatusUpdate : int32_t {
    STATUS_UPDATE_REJECTED = 0,
    STATUS_UPDATE_ACCEPTED = 1,
};

enum PoolMessage : int32_t {
    POOL_MSG_ALREADY_HAVE_INPUT = 0,
    POOL_MSG_NO_MATCHING_DENOMS = 1,
    POOL_MSG_ENTRIES_FULL = 2,
    POOL_MSG_INCOMPATIBLE_WITH_EXISTING = 3,
    POOL_MSG_FEES_TOO_HIGH = 4,
    POOL_MSG_INVALID_COLLATERAL = 5,
    POOL_MSG_INVALID_INPUT = 6,
    POOL_MSG_INVALID_SCRIPT = 7,
    POOL_MSG_INVALID_TX = 8,
    POOL_MSG_ENTRY_TOO_LARGE = 9,
    POOL_MSG_NOT_IN_MN_LIST = 10,
    POOL_MSG_INCOMPATIBLE_MODE = 11,
    POOL_MSG_NON_STANDARD_PUBKEY = 12,
    POOL_MSG_NOT_A_MASTERNODE = 13,
    POOL_MSG_QUEUE_FULL = 14,
    POOL_MSG_TOO_RECENT = 15,
    POOL_MSG_SESSION_INCOMPLETE = 16,
    POOL_MSG_MISSING_INPUT_TX = 17,
    POOL_MSG_INCOMPATIBLE_VERSION = 18,
    POOL_MSG_NO_ERROR = 19,
    POOL_MSG_TX_CREATED = 20,
    POOL_MSG_ENTRIES_ADDED = 21,
};

class CMixwell
{
public:
    // The largest comes first.
    static constexpr std::array<CAmount, 4> vecStandardDenominations = {1000010000, 100001000,
                                                                        10000100, 1000010};

    // The set of the outputs' amounts; 0 when one of them is no denomination. fSingleRandomDenom
    // leaves at most one of the set, drawn by lot.
    static int GetDenominations(const std::vector<CTxOut>& vecTxOut,
                                bool fSingleRandomDenom = false);
    static int GetDenominationsByAmounts(const std::vector<CAmount>& vecAmount);
    // The indexes in the set, ascending. False for the empty set and for a number that is no set.
    static bool GetDenominationsBits(int nDenom, std::vector<int>& vecBitsRet);
    // "10.0001+0.100001"
    static std::string GetDenominationsToString(int nDenom);

    // The coins in an unspent output of the chain: 0 when it holds an asset, nothing when it is not
    // there. Takes cs_main.
    static std::optional<CAmount> GetCoinValue(const COutPoint& outpoint);
    // Whether a transaction could be published as a participant's security. Takes cs_main.
    static bool IsCollateralValid(const CTransaction& txCollateral);

    // For the user.
    static std::string GetMessageByID(PoolMessage nMessageID);
};

bool IsDenominatedAmount(CAmount nInputAmount);
// Of a coin that can pay for a collateral.
bool IsCollateralAmount(CAmount nInputAmount);
