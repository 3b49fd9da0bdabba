#include "validation/balance_changes.h"

#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "keys/address.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "script/standard.h"
#include "storage/outputs.h"

#include <map>

bool BalanceChanges::IsNeeded() const
{
    return height >= g_nCriticalHeight;
}

void BalanceChanges::AddTransaction(const CTransaction& tx, const std::vector<SpentOutput>& spent)
{
    if (!IsNeeded()) return;
    for (const SpentOutput& input : spent) {
        if (input.nHeight >= g_nCriticalHeight) Add(*input.out, -input.out->nValue);
    }
    for (const CTxOut& out : tx.vout) Add(out, out.nValue);
}

void BalanceChanges::Add(const CTxOut& out, CAmount amount)
{
    if (IsAssetOutput(out)) return;
    created += amount;
    CTxDestination destination;
    if (!ExtractDestination(out.scriptPubKey, destination)) return;
    changes.emplace_back(destination, amount);
}

CChangeInfo BalanceChanges::GetInfo(CAmount reward, bool putsCandy)
{
    CChangeInfo info;
    info.nHeight = height;
    info.nReward = HasExactRules(height) ? created : reward;
    info.fCandy = putsCandy;
    std::map<CTxDestination, CAmount> sums;
    for (const auto& [destination, amount] : changes) sums[destination] += amount;
    for (const auto& [destination, sum] : sums) {
        if (sum != 0) info.mapChangeAmount[CQuenaryAddress(destination).ToString()] = sum;
    }
    return info;
}
