#pragma once

#include "primitives/amount.h"
#include "primitives/script.h"

#include <string>
#include <vector>

class CGovernanceObject;
class CTransaction;

struct CGovernancePayment {
    CScript script;
    CAmount nAmount;

    std::string GetAddress() const;
};

// Both throw std::runtime_error. Amounts are in coins; the two lists are separated by "|".
CAmount ParsePaymentAmount(const std::string& text);
std::vector<CGovernancePayment> ParsePaymentSchedule(const std::string& addresses,
                                                     const std::string& amounts);

// What a trigger asks for: payments, in their order, in the coinbase of one height. A plain value.
class CSuperblock
{
public:
    // Throws a standard exception when the object is no trigger or its schedule does not parse.
    explicit CSuperblock(const CGovernanceObject& trigger);

    int GetBlockStart() const { return nEpochStart; }
    const std::vector<CGovernancePayment>& GetPayments() const { return vecPayments; }
    CAmount GetPaymentsTotalAmount() const { return nTotal; }

    // The coinbase makes every payment and takes no more than the reward besides, and its producer
    // puts no masternode of his choice on record as paid. Logs why not.
    bool IsValid(const CTransaction& coinbase, int height, CAmount blockReward) const;

private:
    bool HasEveryPayment(const CTransaction& coinbase) const;
    bool PaysMasternode(const CTransaction& coinbase, int height) const;

    int nEpochStart = 0;
    std::vector<CGovernancePayment> vecPayments;
    CAmount nTotal = 0;
    std::string strDataHex;  // for the log
};
