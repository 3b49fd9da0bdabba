#include "governance/superblock.h"

#include "consensus/subsidy.h"
#include "consensus/superblocks.h"
#include "governance/object.h"
#include "keys/address.h"
#include "masternode/rules.h"
#include "masternode/votes.h"
#include "script/standard.h"
#include "util/log.h"
#include "util/strencodings.h"

#include <univalue.h>

#include <algorithm>
#include <stdexcept>

namespace
{

constexpr size_t MAX_AMOUNT_TEXT_SIZE = 20;
constexpr int AMOUNT_DECIMALS = 8;

// Without the empty pieces.
std::vector<std::string> SplitBy(const std::string& text, char delimiter)
{
    std::vector<std::string> pieces;
    for (size_t begin = 0; begin < text.size();) {
        const size_t end = std::min(text.find(delimiter, begin), text.size());
        if (end > begin) pieces.push_back(text.substr(begin, end - begin));
        begin = end + 1;
    }
    return pieces;
}

[[noreturn]] void RefuseAmount(const std::string& reason)
{
    throw std::runtime_error("ParsePaymentAmount: " + reason);
}

[[noreturn]] void RefuseSchedule(const std::string& reason)
{
    const std::string message = "CSuperblock::ParsePaymentSchedule -- " + reason;
    LogPrintMessage("%s\n", message);
    throw std::runtime_error(message);
}

template <typename... Args>
bool RefuseBlock(const char* reason, const Args&... args)
{
    LogPrintMessage("CSuperblock::IsValid -- ERROR: Block invalid%s\n",
                    tinyformat::format(reason, args...));
    return false;
}

}  // namespace

std::string CGovernancePayment::GetAddress() const
{
    return PayeeToString(script);
}

CAmount ParsePaymentAmount(const std::string& text)
{
    if (text.empty()) RefuseAmount("Amount is empty");
    if (text.size() > MAX_AMOUNT_TEXT_SIZE) RefuseAmount("Amount string too long");
    if (text.find_first_not_of("0123456789.") != text.npos) {
        RefuseAmount("Amount string contains invalid character");
    }
    if (text[0] == '.') RefuseAmount("Invalid amount string, leading decimal point not allowed");
    if (std::ranges::count(text, '.') > 1) {
        RefuseAmount("Invalid amount string, too many decimal points");
    }
    CAmount amount = 0;
    if (!ParseFixedPoint(text, AMOUNT_DECIMALS, &amount)) {
        RefuseAmount("ParseFixedPoint failed for string: " + text);
    }
    if (!MoneyRange(amount))
        RefuseAmount("Invalid amount string, value outside of valid money range");
    return amount;
}

std::vector<CGovernancePayment> ParsePaymentSchedule(const std::string& addresses,
                                                     const std::string& amounts)
{
    const std::vector<std::string> addressList = SplitBy(addresses, '|');
    const std::vector<std::string> amountList = SplitBy(amounts, '|');
    if (addressList.size() != amountList.size()) RefuseSchedule("Mismatched payments and amounts");
    if (addressList.empty()) RefuseSchedule("Error no payments");

    std::vector<CGovernancePayment> payments;
    for (size_t i = 0; i < addressList.size(); ++i) {
        const CQuenaryAddress address(addressList[i]);
        if (!address.IsValid()) {
            RefuseSchedule("Invalid Kova Address : " + SanitizeString(addressList[i]));
        }
        payments.push_back(
            {GetScriptForDestination(address.Get()), ParsePaymentAmount(amountList[i])});
    }
    return payments;
}

CSuperblock::CSuperblock(const CGovernanceObject& trigger) : strDataHex(trigger.GetDataAsHex())
{
    if (trigger.GetObjectType() != GOVERNANCE_OBJECT_TRIGGER) {
        throw std::runtime_error("CSuperblock: Governance Object not a trigger");
    }
    const UniValue attributes = trigger.GetJSONObject();
    nEpochStart = attributes["event_block_height"].get_int();
    const std::string& addresses = attributes["payment_addresses"].get_str();
    const std::string& amounts = attributes["payment_amounts"].get_str();
    vecPayments = ParsePaymentSchedule(addresses, amounts);
    // The data has room for a few hundred payments, so this cannot overflow.
    for (const CGovernancePayment& payment : vecPayments) nTotal += payment.nAmount;
    LogPrintCategory("gobject",
                     "CSuperblock -- nEpochStart = %d, strAddresses = %s, strAmounts = %s, "
                     "vecPayments.size() = %d\n",
                     nEpochStart, addresses, amounts, vecPayments.size());
}

bool CSuperblock::IsValid(const CTransaction& coinbase, int height, CAmount blockReward) const
{
    if (!IsSuperblockHeight(height)) return RefuseBlock(", incorrect block height");
    LogPrintCategory("gobject",
                     "CSuperblock::IsValid nOutputs = %d, nPayments = %d, strData = %s\n",
                     coinbase.vout.size(), vecPayments.size(), strDataHex);
    if (coinbase.vout.size() < vecPayments.size()) {
        return RefuseBlock(", too few superblock payments");
    }
    if (const CAmount limit = GetSuperblockPaymentsLimit(height); nTotal > limit) {
        return RefuseBlock(", payments limit exceeded: payments %lld, limit %lld", nTotal, limit);
    }
    if (const CAmount value = coinbase.GetValueOut(false); value > blockReward + nTotal) {
        return RefuseBlock(", block value limit exceeded: block %lld, limit %lld", value,
                           blockReward + nTotal);
    }
    if (PaysMasternode(coinbase, height)) return RefuseBlock(", no masternode is due");
    return HasEveryPayment(coinbase);
}

// The chain records a masternode's payment in the second output.
bool CSuperblock::PaysMasternode(const CTransaction& coinbase, int height) const
{
    if (coinbase.vout.size() < 2) return false;
    const CTxOut& second = coinbase.vout[1];
    return second.nValue == GetMasternodePayment(height, coinbase.GetValueOut(false)) &&
           std::ranges::none_of(vecPayments, [&](const CGovernancePayment& payment) {
               return MakesPayment(second, payment.script, payment.nAmount);
           });
}

// Each payment needs an output of its own, or the producer could keep one of two equal ones.
bool CSuperblock::HasEveryPayment(const CTransaction& coinbase) const
{
    auto cursor = coinbase.vout.begin();
    for (size_t i = 0; i < vecPayments.size(); ++i, ++cursor) {
        const CGovernancePayment& payment = vecPayments[i];
        cursor = std::find_if(cursor, coinbase.vout.end(), [&](const CTxOut& out) {
            return MakesPayment(out, payment.script, payment.nAmount);
        });
        if (cursor == coinbase.vout.end()) {
            return RefuseBlock(": %d payment %d to %s not found", i, payment.nAmount,
                               payment.GetAddress());
        }
    }
    return true;
}
