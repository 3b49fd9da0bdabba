// Transactions with a payload that the wallet pays for, as commands and forms make them. The caller
// checks the fields, and words what goes wrong.
//
// The caller holds cs_main and the wallet's lock from those checks to SendPayload.
#pragma once

#include "keys/address.h"
#include "payload/records.h"
#include "primitives/amount.h"
#include "primitives/payload_class.h"
#include "storage/indexrecords.h"
#include "wallet/payloadrecord.h"
#include "wallet/types.h"
#include "wallet/wallettx.h"

#include <functional>
#include <optional>
#include <string>
#include <variant>
#include <vector>

// What a registration or an issue burns in the next block; nothing while the chain allows neither.
std::optional<CAmount> GetNextBurn();
// Both count what waits in the memory pool, and need no lock.
int CountCandyPuts(const uint256& assetId);
CAmount GetAddableAmount(const uint256& assetId, const CAssetData& asset);

// Watching the address is enough.
bool IsAdmin(const CWallet& wallet, const std::string& adminAddress);
// True when the wallet is to broadcast and the node has no means to.
bool LacksNetwork(const CWallet& wallet);

struct PayloadPayment {
    CAppHeader header;
    std::variant<AppRecord, AssetRecord> record;
    std::vector<CRecipient> recipients;
    // Whose coins and units of the asset are spent; those of the whole wallet when absent.
    std::optional<CQuenaryAddress> coinsFrom = {};
    std::optional<CQuenaryAddress> assetsFrom = {};
    bool quicklock = false;
};

CAppHeader GetAssetHeader(PayloadClass payloadClass);
CRecipient GetAssetRecipient(const std::string& address, CAmount amount);

// The holder of the first coin that these two spend becomes the administrator.
PayloadPayment MakeRegistration(const CAppData& app, CAmount burn);
PayloadPayment MakeIssue(const CAssetData& asset, CAmount burn);
PayloadPayment MakeAddition(const CCommonData& addition, const std::string& adminAddress);
PayloadPayment MakeCandyPut(const CPutCandyData& put, const std::string& adminAddress);

struct PayloadResult {
    bool sent = false;
    CWalletTx wtx;
    CAmount fee = 0;
    // The wallet's reason why it was not sent, empty when the memory pool refused it; and whether
    // it was not created for want of coins for the fee and the outputs.
    std::string reason;
    bool coinsFallShort = false;
};

// Creates the transaction, keeps it in the wallet and sends it, all under one hold of the locks.
// To build and sign it may take long: the check that follows can still give it up by throwing.
PayloadResult SendPayload(CWallet& wallet, const PayloadPayment& payment,
                          const std::function<void()>& lastCheck = {});
