// Claiming the wallet's shares of one put of candy, for the command and the window. The caller
// words what goes wrong. Any thread may call, with or without cs_main and the wallet's lock.
#pragma once

#include "wallet/spend/payloadsend.h"

#include <string>
#include <vector>

// Of all keys, those of the pool too, in the order of their ids. Takes both locks.
std::vector<std::string> GetWalletAddresses(const CWallet& wallet);

struct CandyClaim {
    CPutCandy_IndexKey put;
    int height = 0;          // of the block that holds the put
    CAmount coinsOfAll = 0;  // at that height; above 0
    int decimals = 0;        // of the asset
};

struct CandyShares {
    enum Outcome {
        FOUND,               // which may be none
        CLAIMED_UNREADABLE,  // how much is left is unknown
        PICKED_UP,           // less is left than the shares make
    };

    Outcome outcome = FOUND;
    std::vector<CRecipient> recipients;
    bool claimedBefore = false;  // by one of the addresses
};

// The shares that the addresses have not claimed yet. Each is logged behind the prefix.
CandyShares FindShares(const CandyClaim& claim, const std::vector<std::string>& addresses,
                       const char* logPrefix);

// As many transactions as the shares need. Each must be sent before the next is created.
std::vector<PayloadPayment> MakeClaims(const CPutCandy_IndexKey& put,
                                       const std::vector<CRecipient>& shares);

// Takes the put out of the list in candylist.h. False when it was not there.
bool RemoveFromCandyList(const COutPoint& put);
