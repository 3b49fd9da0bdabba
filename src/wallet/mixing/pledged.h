// Coins that a masternode may have spent without the wallet hearing of it: their signatures are out
// in a joint transaction or in a collateral, and the connection may have ended before either was
// received.
//
// They stay in the balance and can be mixed again at once. Payments leave them alone until the
// chain has grown by a few blocks, the first of which would hold that transaction. The record of
// the coin's own transaction says so, and a restart does not forget it.
//
// The caller holds cs_main and the wallet's lock.
#pragma once

#include "primitives/amount.h"

#include <cstdint>
#include <vector>

class COutPoint;
class CWallet;
class CWalletTx;

inline constexpr int PLEDGE_BLOCKS = 6;

// The key of the note in a transaction's record. It is the wallet's own business.
inline constexpr char PLEDGE_NOTE[] = "pledged";

// Comes before the signatures leave. False when the wallet file could not take it: then they stay.
bool PledgeCoins(CWallet& wallet, const std::vector<COutPoint>& coins);
bool IsPledged(const CWalletTx& wtx, uint32_t n);
// What payments have to leave alone now.
CAmount GetPledgedBalance(const CWallet& wallet);
