#include "validation/balance_changes.h"

#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "keys/address.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "script/standard.h"
#include "storage/outputs.h"

#include <algorithm>

// By kind first, as the texts of the addresses.
static uint64_t GetOrder(const CTxDestination& destination)
{
    uint64_t order = 0;
    const auto take = [&](const uint160& id) {
        for (int i = 0; i < 7; ++i) order = order << 8 | id.data[i];
    };
    if (const CKeyID* key = std::get_if<CKeyID>(&destination)) take(*key);
    if (const CScriptID* script = std::get_if<CScriptID>(&destination)) take(*script);
    return uint64_t{destination.index()} << 56 | order;
}

bool BalanceChanges::IsNeeded() const
{
    return height >= g_nCriticalHeight;
}

void BalanceChanges::AddTransaction(const CTransaction& tx, const std::vector<SpentOutput>& spent)
{
    if (!IsNeeded()) return;
    for (const SpentOutput& input : spent) {
        if (input.nHeight >= g_nCriticalHeight) {
            Add(*input.out, -input.out->nValue, input.nHeight);
        }
    }
    for (const CTxOut& out : tx.vout) Add(out, out.nValue, height);
}

void BalanceChanges::Add(const CTxOut& out, CAmount amount, int madeAt)
{
    if (IsAssetOutput(out)) return;
    CTxDestination destination;
    const bool hasAddress = ExtractDestination(out.scriptPubKey, destination);
    // The exact rules begin with what the addresses hold. Other coins from before are new to them
    // when they move.
    if (hasAddress || HasExactRules(madeAt)) created += amount;
    if (hasAddress) changes.push_back({GetOrder(destination), destination, amount});
}

CChangeInfo BalanceChanges::GetInfo(CAmount reward, bool putsCandy)
{
    CChangeInfo info;
    info.nHeight = height;
    info.nReward = HasExactRules(height) ? created : reward;
    info.fCandy = putsCandy;
    std::ranges::sort(changes, [](const Change& a, const Change& b) {
        return a.order != b.order ? a.order < b.order : a.destination < b.destination;
    });
    for (auto first = changes.cbegin(); first != changes.cend();) {
        const CTxDestination& destination = first->destination;
        CAmount sum = 0;
        auto next = first;
        for (; next != changes.cend() && next->destination == destination; ++next) {
            sum += next->amount;
        }
        // The texts nearly always come in the same order.
        if (sum != 0) {
            info.mapChangeAmount.emplace_hint(info.mapChangeAmount.end(),
                                              CQuenaryAddress(destination).ToString(), sum);
        }
        first = next;
    }
    return info;
}
