// One transaction with a payload, paid for by the wallet, as the commands make it. The caller holds
// cs_main and the wallet's lock. Failures are thrown as a JSONRPCError.
#pragma once

#include "app/payload/records.h"
#include "keys/address.h"
#include "primitives/amount.h"
#include "primitives/payload_class.h"
#include "wallet/types.h"
#include "wallet/wallettx.h"

#include <univalue.h>

#include <optional>
#include <string>
#include <vector>

// Each fails the command unless it holds: the administrator's address is the wallet's; the wallet
// can use its keys and reach the network; it has more coins than the outputs carry, as there is a
// fee to pay.
void EnsureAdmin(const std::string& adminAddress);
void EnsureWalletCanSend();
void EnsureCoins(CAmount carried);

// What a registration or an issue burns in the next block.
CRecipient GetBurnRecipient();
CRecipient GetAssetRecipient(const std::string& address, CAmount amount);

CAppHeader GetAssetHeader(PayloadClass payloadClass);

struct PayloadPayment {
    const char* action;  // what failed when the memory pool refuses the transaction
    CAppHeader header;
    const void* record;  // of the type that the header's class names
    std::vector<CRecipient> recipients;
    // Whose coins and units of the asset are spent; those of the whole wallet when absent.
    std::optional<CQuenaryAddress> coinsFrom = {};
    std::optional<CQuenaryAddress> assetsFrom = {};
    bool quicklock = false;
};

// Creates the transaction, keeps it in the wallet and sends it.
CWalletTx SendPayload(const PayloadPayment& payment);
// The usual result of a command that sent one.
UniValue TxIdToJSON(const CWalletTx& wtx);
