// How much a coinbase may pay, and to whom. The caller holds no lock of the masternodes or of
// governance.
#pragma once

#include "primitives/amount.h"

#include <string>
#include <vector>

class CMutableTransaction;
class CTransaction;
class CTxOut;

// validation/payeehooks.h tells what each of them answers.
namespace CoinbaseRules
{
bool IsValueValid(const CTransaction& coinbase, int height, CAmount blockReward,
                  std::string& error);
bool IsValueExpected(const CTransaction& coinbase, int height, CAmount blockReward);
bool IsPayeeValid(const CTransaction& coinbase, int height, CAmount blockReward);
void FillPayments(CMutableTransaction& coinbase, int height, CAmount blockReward,
                  CTxOut& masternodePayment, std::vector<CTxOut>& superblockPayments);
}  // namespace CoinbaseRules
