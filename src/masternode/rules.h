// What every part of the masternode code agrees on: the collateral, the times, the port and what
// counts as a payment.
#pragma once

#include "consensus/collateral.h"
#include "primitives/amount.h"

#include <cstdint>
#include <limits>

class CScript;
class CTxOut;

// Least distance of two unforced checks of an entry, on the local clock.
inline constexpr int MN_CHECK_SECONDS = 5;
// All times below count in network time. So long an owner waits before he starts one again.
inline constexpr int MN_MIN_BROADCAST_SECONDS = 5 * 60;
inline constexpr int MN_MIN_PING_SECONDS = 10 * 60;
inline constexpr int MN_EXPIRATION_SECONDS = 65 * 60;
inline constexpr int MN_WATCHDOG_MAX_SECONDS = 120 * 60;
inline constexpr int MN_NEW_START_REQUIRED_SECONDS = 180 * 60;
// After so long without hearing the masternodes this node first waits for two pings of each.
inline constexpr int MN_ABSENCE_SECONDS = 60 * 60;
inline constexpr int MN_RETURN_SECONDS = 2 * MN_MIN_PING_SECONDS;
// How far ahead a broadcast or a ping may be dated.
inline constexpr int MN_MAX_FUTURE_SECONDS = 60 * 60;

// A proof-of-service score of this much bans; one of minus this much counts as verified.
inline constexpr int MN_POSE_BAN_MAX_SCORE = 5;

// to - from. It saturates, because peers may sign any time they like.
inline int64_t SecondsBetween(int64_t from, int64_t to)
{
    int64_t difference;
    if (!__builtin_sub_overflow(to, from, &difference)) return difference;
    return to > from ? std::numeric_limits<int64_t>::max() : std::numeric_limits<int64_t>::min();
}

bool IsMainNetwork();
bool IsRegressionTestNetwork();

// The main network's default port: masternodes must use it there, and must not anywhere else.
int GetMainNetworkPort();
bool IsMasternodePortAllowed(int port);

// Whether an output makes a payment in coins that the payee can spend. With a lock or a payload of
// its choice a producer could otherwise freeze or destroy what it owes.
bool MakesPayment(const CTxOut& out, const CScript& payee, CAmount amount);
