#include "governance/triggers.h"

#include "consensus/superblocks.h"
#include "governance/object.h"
#include "masternode/list.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/money.h"
#include "util/tinyformat.h"

#include <algorithm>

namespace
{

constexpr int64_t TRIGGER_EXPIRATION_BLOCKS = 576;

bool IsPayable(const CSuperblock& superblock)
{
    return superblock.GetPaymentsTotalAmount() <=
           GetSuperblockPaymentsLimit(superblock.GetBlockStart());
}

bool IsOutdated(const CSuperblock& superblock, int tipHeight)
{
    const int64_t nExpirationBlock = superblock.GetBlockStart() + TRIGGER_EXPIRATION_BLOCKS;
    LogPrintCategory(
        "gobject",
        "CGovernanceTriggerManager::CleanAndRemove -- nTriggerBlock = %d, nExpirationBlock = %d\n",
        superblock.GetBlockStart(), nExpirationBlock);
    return tipHeight > nExpirationBlock;
}

bool IsFundedAt(CGovernanceObject& object, const CSuperblock& superblock, int height, int enabled)
{
    LogPrintCategory("gobject", "CSuperblockManager::IsSuperblockTriggered -- data = %s\n",
                     object.GetDataAsString());
    if (superblock.GetBlockStart() != height) {
        LogPrintCategory("gobject",
                         "CSuperblockManager::IsSuperblockTriggered -- block height doesn't match "
                         "nBlockHeight = %d, blockStart = %d, continuing\n",
                         height, superblock.GetBlockStart());
        return false;
    }
    if (!IsPayable(superblock)) return false;
    object.UpdateSentinelVariables(enabled);
    LogPrintCategory("gobject", "CSuperblockManager::IsSuperblockTriggered -- fCacheFunding = %s\n",
                     object.IsSetCachedFunding() ? "true, returning true" : "false, continuing");
    return object.IsSetCachedFunding();
}

}  // namespace

std::string FindTriggerObstacle(const CGovernanceObject& trigger, int tipHeight)
{
    try {
        const CSuperblock superblock(trigger);
        const int height = superblock.GetBlockStart();
        if (height <= tipHeight || !IsSuperblockHeight(height)) {
            return tinyformat::format(
                "there will be no superblock at height %d, the next one is at %d "
                "(event_block_height)",
                height, GetNextSuperblockHeight(tipHeight));
        }
        if (IsPayable(superblock)) return "";
        return tinyformat::format(
            "the superblock at height %d pays %s at most, and it asks for %s (payment_amounts)",
            height, FormatMoney(GetSuperblockPaymentsLimit(height)),
            FormatMoney(superblock.GetPaymentsTotalAmount()));
    } catch (const std::exception& e) {
        return e.what();
    }
}

bool CGovernanceTriggerManager::AddNewTrigger(CGovernanceObject& trigger)
{
    if (mapTrigger.contains(trigger.GetHash())) return false;
    try {
        mapTrigger.emplace(trigger.GetHash(), Trigger{&trigger, CSuperblock(trigger)});
        return true;
    } catch (const std::exception& e) {
        LogPrintMessage(
            "CGovernanceTriggerManager::AddNewTrigger -- Error creating superblock: %s\n",
            e.what());
        return false;
    }
}

void CGovernanceTriggerManager::CleanAndRemove(int tipHeight)
{
    const auto log = [](const std::string& text) {
        LogPrintCategory("gobject", "CGovernanceTriggerManager::CleanAndRemove -- %s\n", text);
    };
    log("Start");
    log("mapTrigger.size() = " + std::to_string(mapTrigger.size()));
    std::erase_if(mapTrigger, [&](const auto& entry) {
        const auto& [object, superblock] = entry.second;
        if (!IsOutdated(superblock, tipHeight)) return false;
        log("Outdated trigger found");
        log("Expiring outdated object: " + entry.first.ToString());
        const int64_t now = GetAdjustedTime();
        object->Expire(now);
        object->SetDeletionTime(now);
        log("Removing trigger object");
        return true;
    });
}

bool CGovernanceTriggerManager::IsSuperblockTriggered(int height)
{
    LogPrintCategory("gobject",
                     "CSuperblockManager::IsSuperblockTriggered -- vecTriggers.size() = %d\n",
                     mapTrigger.size());
    // While no masternode is enabled the funding flag is as old as the last one that was.
    if (!GetBestSuperblock(height)) return false;
    const int enabled = mnodeman.CountEnabled();
    return std::ranges::any_of(mapTrigger, [&](const auto& entry) {
        return IsFundedAt(*entry.second.object, entry.second.superblock, height, enabled);
    });
}

const CSuperblock* CGovernanceTriggerManager::GetBestSuperblock(int height) const
{
    if (!IsSuperblockHeight(height)) return nullptr;
    const CSuperblock* best = nullptr;
    int bestCount = 0;
    for (const auto& [hash, trigger] : mapTrigger) {
        if (trigger.superblock.GetBlockStart() != height) continue;
        const int count = trigger.object->GetAbsoluteYesCount(VOTE_SIGNAL_FUNDING);
        if (count > bestCount && IsPayable(trigger.superblock)) {
            best = &trigger.superblock;
            bestCount = count;
        }
    }
    return best;
}

void CGovernanceTriggerManager::CreateSuperblock(CMutableTransaction& coinbase, int height,
                                                 std::vector<CTxOut>& payments) const
{
    const CSuperblock* winner = GetBestSuperblock(height);
    if (!winner) {
        LogPrintCategory(
            "gobject",
            "CSuperblockManager::CreateSuperblock -- Can't find superblock for height %d\n",
            height);
        return;
    }
    payments.clear();
    for (const CGovernancePayment& payment : winner->GetPayments()) {
        LogPrintMessage("NEW Superblock : output %d (addr %s, amount %d)\n", payments.size(),
                        payment.GetAddress(), payment.nAmount);
        payments.emplace_back(payment.nAmount, payment.script);
        coinbase.vout.push_back(payments.back());
    }
}

bool CGovernanceTriggerManager::IsValid(const CTransaction& coinbase, int height,
                                        CAmount blockReward) const
{
    const CSuperblock* winner = GetBestSuperblock(height);
    return winner && winner->IsValid(coinbase, height, blockReward);
}

std::string CGovernanceTriggerManager::GetRequiredPaymentsString(int height) const
{
    const CSuperblock* winner = GetBestSuperblock(height);
    if (!winner) {
        LogPrintCategory(
            "gobject",
            "CSuperblockManager::GetRequiredPaymentsString -- Can't find superblock for "
            "height %d\n",
            height);
        return "error";
    }
    std::string text;
    for (const CGovernancePayment& payment : winner->GetPayments()) {
        text += (text.empty() ? "" : ", ") + payment.GetAddress();
    }
    return text;
}
