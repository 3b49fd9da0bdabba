// An entry that needs a new start takes no more pings, so a node that merely missed them would
// never get it back. It asks some masternodes for their copy of the broadcast, and takes that over
// when enough of them know a newer ping.

#include "masternode/list.h"

#include "chain/synchooks.h"
#include "connections/node.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/random.h"
#include "util/time.h"

namespace
{
constexpr int RECOVERY_MAX_PER_RUN = 10;
constexpr size_t RECOVERY_QUORUM_TOTAL = 10;
constexpr size_t RECOVERY_QUORUM_REQUIRED = 6;
constexpr int RECOVERY_WAIT_SECONDS = 60;
}  // namespace

bool CMasternodeMan::HasOpenRecoveryRequest(const uint256& hashBroadcast) const
{
    LOCK(cs);
    return mMnbRecoveryAsked.contains(hashBroadcast);
}

void CMasternodeMan::StartRecoveries()
{
    if (!IsFullySynced()) return;
    int nBudget = RECOVERY_MAX_PER_RUN;
    std::vector<const CMasternode*> ranked;
    for (const auto& [outpoint, mn] : mapMasternodeEntries) {
        if (!mn.IsNewStartRequired() || HasOpenRecoveryRequest(mn.GetBroadcastHash())) continue;
        // At a random height, so that no masternode knows whether it will be asked.
        if (ranked.empty()) ranked = GetRanked(GetRandInt(nCachedBlockHeight), 0);
        if (StartRecovery(mn, ranked) && --nBudget == 0) return;
    }
}

// True when there was a masternode to ask.
bool CMasternodeMan::StartRecovery(const CMasternode& mn,
                                   const std::vector<const CMasternode*>& ranked)
{
    const uint256 hash = mn.GetBroadcastHash();
    RecoveryRequest& request = mMnbRecoveryAsked[hash];
    request.nDeadline = GetTime() + RECOVERY_WAIT_SECONDS;
    const auto asked = mEntriesWeAskedFor.find(mn.vin.prevout);
    for (const CMasternode* witness : ranked) {
        if (request.setAsked.size() == RECOVERY_QUORUM_TOTAL) break;
        if (asked != mEntriesWeAskedFor.end() && asked->second.contains(witness->addr)) continue;
        request.setAsked.insert(witness->addr);
        listMnbRequestConnections[witness->addr].insert(hash);
    }
    if (request.setAsked.empty()) return false;
    LogPrintCategory("masternode",
                     "CMasternodeMan::CheckAndRemove -- Recovery initiated, masternode=%s\n",
                     mn.vin.prevout.ToStringShort());
    return true;
}

std::pair<CService, std::set<uint256>> CMasternodeMan::PopScheduledMnbRequestConnection()
{
    LOCK(cs);
    if (listMnbRequestConnections.empty()) return {};
    auto next = listMnbRequestConnections.extract(listMnbRequestConnections.begin());
    return {next.key(), std::move(next.mapped())};
}

// A peer sent a broadcast that we know.
void CMasternodeMan::CountRecoveryReply(const CNode& node, const CMasternodeBroadcast& mnb,
                                        const CMasternodeBroadcast& known)
{
    const uint256 hash = mnb.GetHash();
    const auto request = mMnbRecoveryAsked.find(hash);
    if (request == mMnbRecoveryAsked.end() || GetTime() >= request->second.nDeadline) return;
    LogPrintCategory("masternode",
                     "CMasternodeMan::CheckMnbAndUpdateMasternodeList -- mnb=%s seen request\n",
                     hash.ToString());
    if (request->second.setAsked.erase(node.addr) == 0) return;
    LogPrintCategory(
        "masternode",
        "CMasternodeMan::CheckMnbAndUpdateMasternodeList -- mnb=%s seen request, addr=%s\n",
        hash.ToString(), node.addr.ToString());
    // The first reply stands for all, so one forgery would spoil the recovery.
    if (mnb.lastPing.sigTime <= known.lastPing.sigTime || !mnb.IsSigned() || !mnb.HasOwnPing()) {
        return;
    }

    CMasternode projected(mnb);
    projected.Check();
    LogPrintCategory("masternode",
                     "CMasternodeMan::CheckMnbAndUpdateMasternodeList -- mnb=%s seen request, "
                     "addr=%s, better lastPing: %d min ago, projected mn state: %s\n",
                     hash.ToString(), node.addr.ToString(),
                     SecondsBetween(mnb.lastPing.sigTime, GetAdjustedTime()) / 60,
                     projected.GetStateString());
    if (!CMasternode::IsValidStateForAutoStart(projected.nState)) return;
    LogPrintCategory("masternode",
                     "CMasternodeMan::CheckMnbAndUpdateMasternodeList -- masternode=%s seen good\n",
                     mnb.vin.prevout.ToStringShort());
    mMnbRecoveryGoodReplies[hash].push_back(mnb);
}

// Drops the replies whose time is up, and gives the broadcasts that enough of them vouch for.
std::vector<CMasternodeBroadcast> CMasternodeMan::FinishRecoveries()
{
    LogPrintCategory("masternode",
                     "CMasternodeMan::CheckAndRemove -- mMnbRecoveryGoodReplies size=%d\n",
                     mMnbRecoveryGoodReplies.size());
    std::vector<CMasternodeBroadcast> recovered;
    std::erase_if(mMnbRecoveryGoodReplies, [&](const auto& entry) {
        const auto& [hash, replies] = entry;
        if (replies.empty()) return true;
        const auto request = mMnbRecoveryAsked.find(hash);
        if (request != mMnbRecoveryAsked.end() && request->second.nDeadline >= GetTime()) {
            return false;
        }
        const std::string name = replies[0].vin.prevout.ToStringShort();
        if (replies.size() >= RECOVERY_QUORUM_REQUIRED) {
            LogPrintCategory("masternode",
                             "CMasternodeMan::CheckAndRemove -- reprocessing mnb, masternode=%s\n",
                             name);
            recovered.emplace_back(replies[0]).fRecoveryReply = true;
        }
        LogPrintCategory("masternode",
                         "CMasternodeMan::CheckAndRemove -- removing mnb recovery reply, "
                         "masternode=%s, size=%d\n",
                         name, replies.size());
        return true;
    });
    return recovered;
}
