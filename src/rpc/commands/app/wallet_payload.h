// How the commands word what wallet/spend/payloadsend.h answers. The caller holds cs_main and the
// wallet's lock. Failures are thrown as a JSONRPCError.
#pragma once

#include "wallet/spend/payloadsend.h"

#include <univalue.h>

#include <string>

// Each fails the command unless it holds: the administrator's address is the wallet's; the wallet
// can use its keys and reach the network; it has more coins than the outputs carry, as there is a
// fee to pay.
void EnsureAdmin(const std::string& adminAddress);
void EnsureWalletCanSend();
void EnsureCoins(CAmount carried);

// What a registration or an issue burns in the next block.
CAmount GetBurnOrFail();
// Says so in their helps, whose examples do it, too. Needs no lock.
std::string WarnOfBurn();

// The action is named as what failed when the memory pool refuses the transaction.
CWalletTx SendOrFail(const char* action, const PayloadPayment& payment);
// The usual result of a command that sent one.
UniValue TxIdToJSON(const CWalletTx& wtx);
// In its help: that result, and the title of the examples.
extern const char* const TX_ID_RESULT;
