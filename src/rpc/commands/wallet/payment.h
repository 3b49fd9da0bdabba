// Payments from the wallet, as the commands make them. The caller holds cs_main and the wallet's
// lock and has made sure that the wallet is unlocked. Failures are thrown as a JSONRPCError.
#pragma once

#include "keys/destination.h"
#include "primitives/amount.h"

#include <univalue.h>

#include <cstddef>
#include <vector>

class CReserveKey;
class CWalletTx;
struct CRecipient;

// What to say about a payment that the memory pool refused.
extern const char* const PAYMENT_REJECTED;

// An amount to pay, which is never 0.
CAmount PaymentFromValue(const UniValue& value);
// What the payments need together. Sums above all the money there is are cut off there.
CAmount TotalOf(const std::vector<CRecipient>& recipients);

// Fails while the wallet is to broadcast and the node has no network, and when the client has left.
void EnsureCanBroadcast();

// In the help of the commands that pay: their result, and the title of the examples.
extern const char* const PAYMENT_RESULT;

// Keeps the transaction in the wallet and sends it. False when the memory pool refused it; the
// wallet has given it up then.
bool CommitPayment(CWalletTx& wtx, CReserveKey& changeKey, bool quicklock);
// Makes the payments in one transaction, wtx, and commits it.
bool SendPayments(const std::vector<CRecipient>& recipients, CWalletTx& wtx, bool quicklock = false,
                  bool mixedCoins = false);

// An ordinary payment. With `quicklock` the masternodes are asked to lock it at once; with
// `mixedCoins` it spends only coins that were mixed.
void PayToDestination(const CTxDestination& destination, CAmount value, bool subtractFee,
                      CWalletTx& wtx, bool quicklock, bool mixedCoins);

// Keeps the text that the user attached to the payment under the key, if there is one.
void AttachText(CWalletTx& wtx, const char* key, const UniValue& params, std::size_t position);
