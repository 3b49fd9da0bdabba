// One payment from the wallet, as the commands make it. The caller holds cs_main and the wallet's
// lock and has made sure that the wallet is unlocked. Failures are thrown as a JSONRPCError.
#pragma once

#include "keys/destination.h"
#include "primitives/amount.h"

#include <univalue.h>

#include <cstddef>

class CWalletTx;
struct CRecipient;

// What to say about a payment that the memory pool refused.
extern const char* const PAYMENT_REJECTED;

// Creates the payment in wtx, keeps it in the wallet and sends it. False when the memory pool
// refused it; the wallet has given it up then.
bool SendPayment(const CRecipient& recipient, CWalletTx& wtx, bool quicklock = false,
                 bool mixedCoins = false);

// An ordinary payment. With `quicklock` the masternodes are asked to lock it at once; with
// `mixedCoins` it spends only coins that were mixed.
void PayToDestination(const CTxDestination& destination, CAmount value, bool subtractFee,
                      CWalletTx& wtx, bool quicklock, bool mixedCoins);

// Keeps the text that the user attached to the payment under the key, if there is one.
void AttachText(CWalletTx& wtx, const char* key, const UniValue& params, std::size_t position);
