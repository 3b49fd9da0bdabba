// What keeps the list current apart from messages: the periodic checks, this node's own
// announcements, new blocks and governance.

#include "chain/synchooks.h"
#include "masternode/list.h"

#include "chain/chain.h"
#include "connections/role.h"
#include "consensus/chainparams.h"
#include "consensus/subsidy.h"
#include "masternode/governancehooks.h"
#include "masternode/local.h"
#include "masternode/sync.h"
#include "masternode/votes.h"
#include "net/timedata.h"
#include "primitives/block.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/disk/blockfiles.h"
#include "validation/reach.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

namespace
{
// A masternode looks at every new tip, so after the first time this depth is plenty.
constexpr int LAST_PAID_SHORT_SCAN_BLOCKS = 100;
// A block is read only for payees with so many votes.
constexpr int LAST_PAID_MIN_VOTES = 2;

// The search for the newest payment to one script, which several entries may share.
struct PaymentSearch {
    int nKnownHeight = INT_MAX;  // the lowest last payment among those entries
    const CBlockIndex* found = nullptr;
};
using PaymentSearches = std::map<CScript, PaymentSearch>;

// The scripts to which a block's coinbase pays exactly a masternode's share.
std::vector<CScript> ReadPaidScripts(const CBlockIndex* index)
{
    CDiskBlockPos pos;
    {
        LOCK(cs_main);
        if (!(index->nStatus & BLOCK_HAVE_DATA)) return {};
        pos = CDiskBlockPos(index->nFile, index->nBlockFilePos);
    }
    CBlock block;
    if (!ReadBlockFromDisk(block, pos, Params().GetConsensus()) || block.vtx.empty()) return {};
    const CTransaction& coinbase = block.vtx[0];
    const CAmount share = GetMasternodePayment(index->nHeight, coinbase.GetValueOut(false));
    std::vector<CScript> scripts;
    for (const CTxOut& out : coinbase.vout) {
        if (out.nValue == share) scripts.push_back(out.scriptPubKey);
    }
    return scripts;
}

// One walk for all, newest block first, which reads a block only when it can tell something new.
void FindPayments(const CBlockIndex* index, int nDepth, PaymentSearches& searches)
{
    for (; index && nDepth > 0; index = index->pprev, --nDepth) {
        std::optional<std::vector<CScript>> paid;
        for (const CScript& payee :
             mnpayments.GetPayeesWithVotes(index->nHeight, LAST_PAID_MIN_VOTES)) {
            const auto entry = searches.find(payee);
            if (entry == searches.end()) continue;
            PaymentSearch& search = entry->second;
            if (search.found || index->nHeight <= search.nKnownHeight) continue;
            if (!paid) paid = ReadPaidScripts(index);
            if (std::ranges::count(*paid, payee) != 0) search.found = index;
        }
    }
}

// Whether a branch can still win on which the missing collateral of an entry is unspent.
bool MayReturn(const CMasternode& mn)
{
    const int nFinal = chainActive.Height() - MAX_BRANCH_DEPTH;
    int nHeight;
    if (CMasternode::CheckCollateral(mn.vin.prevout, nHeight, nFinal) ==
        CMasternode::COLLATERAL_OK) {
        return true;
    }
    // After a reorganisation its transaction may wait for a block of the new branch.
    const CBlockIndex* confirmation = LookupBlockIndex(mn.collateralConfBlockHash);
    return confirmation && confirmation->nHeight > nFinal && !chainActive.Contains(confirmation);
}
}  // namespace

void CMasternodeMan::Check()
{
    LOCK2(cs_main, cs);
    LogPrintCategory("masternode",
                     "CMasternodeMan::Check -- nLastWatchdogVoteTime=%d, IsWatchdogActive()=%d\n",
                     nLastWatchdogVoteTime, IsWatchdogActive());
    for (auto& [outpoint, mn] : mapMasternodeEntries) mn.Check();
}

bool CMasternodeMan::CheckOwnEntry(masternode_info_t& infoRet)
{
    LOCK2(cs_main, cs);
    CMasternode* own = nullptr;
    for (auto& [outpoint, mn] : mapMasternodeEntries) {
        if (!mn.IsOurs() || mn.IsFromFastClock()) continue;
        if (!own || own->sigTime < mn.sigTime) own = &mn;
    }
    if (!own) return false;
    own->Check(true);
    infoRet = own->GetInfo();
    return true;
}

// Whether most of the masternodes that should ping have done so lately. They don't fall silent all
// at once, but a neighbour may share this node's line.
bool CMasternodeMan::HearsMost() const
{
    const int64_t nNow = GetAdjustedTime();
    int nHeard = 0, nSilent = 0;
    for (const auto& [outpoint, mn] : mapMasternodeEntries) {
        if (!CMasternode::IsValidStateForAutoStart(mn.nState)) continue;
        ++(mn.IsPingedWithin(2 * MN_MIN_PING_SECONDS, nNow) ? nHeard : nSilent);
    }
    return nHeard >= nSilent;
}

void CMasternodeMan::NoteContact(bool fConnected)
{
    LOCK(cs);
    if (!fConnected || !HearsMost()) return;
    const int64_t nNow = GetTime();
    // A clock that was put back counts as an absence too.
    if (std::abs(SecondsBetween(nLastContactTime, nNow)) >= MN_ABSENCE_SECONDS) nReturnTime = nNow;
    nLastContactTime = nNow;
}

bool CMasternodeMan::HasMissedPings() const
{
    LOCK(cs);
    if (nLastContactTime == 0) return false;
    return IsCutOff() || GetTime() - nReturnTime < MN_RETURN_SECONDS;
}

bool CMasternodeMan::IsCutOff() const
{
    LOCK(cs);
    return nLastContactTime != 0 && GetTime() - nLastContactTime >= MN_ABSENCE_SECONDS;
}

void CMasternodeMan::CheckAndRemove(CConnman& connman)
{
    if (!IsMasternodeListSynced()) return;
    LogPrintMessage("CMasternodeMan::CheckAndRemove\n");

    std::vector<CMasternodeBroadcast> recovered;
    bool fRemoved;
    {
        LOCK2(cs_main, cs);
        Check();
        RemoveSpentEntries();
        StartRecoveries();
        recovered = FinishRecoveries();
        fRemoved = fEntriesRemoved;
    }
    for (const CMasternodeBroadcast& mnb : recovered) {
        int nDos;
        CheckMnbAndUpdateMasternodeList(nullptr, mnb, nDos, connman);
    }
    TellOfEntries(connman);
    AskForEntriesOfOthers(connman);
    ForgetOldRecords();
    if (fRemoved) NotifyMasternodeUpdates(connman);
}

void CMasternodeMan::RemoveSpentEntries()
{
    for (auto entry = mapMasternodeEntries.begin(); entry != mapMasternodeEntries.end();) {
        const CMasternode& mn = entry->second;
        if (!mn.IsOutpointSpent() || MayReturn(mn)) {
            ++entry;
            continue;
        }
        LogPrintCategory(
            "masternode",
            "CMasternodeMan::CheckAndRemove -- Removing Masternode: %s  addr=%s  %i now\n",
            mn.GetStateString(), mn.addr.ToString(), size() - 1);
        mapSeenBroadcasts.erase(mn.GetBroadcastHash());
        mEntriesWeAskedFor.erase(entry->first);
        mn.FlagGovernanceItemsAsDirty();
        scoreOrders.clear();
        entry = mapMasternodeEntries.erase(entry);
        fEntriesRemoved = true;
    }
}

void CMasternodeMan::ForgetOldRecords()
{
    LOCK(cs);
    const int64_t nNow = GetTime();
    // Until then the request keeps the same recovery from starting again.
    std::erase_if(mMnbRecoveryAsked, [&](const auto& request) {
        return SecondsBetween(request.second.nDeadline, nNow) > MN_NEW_START_REQUIRED_SECONDS;
    });
    const auto isOver = [&](const auto& record) { return record.second < nNow; };
    std::erase_if(mPeersWeAskedForList, isOver);
    for (auto& [outpoint, peers] : mEntriesWeAskedFor) std::erase_if(peers, isOver);
    std::erase_if(mEntriesWeAskedFor, [](const auto& entry) { return entry.second.empty(); });

    const auto isOutdated = [&](const auto& record) {
        return record.second.nBlockHeight < nCachedBlockHeight - POSE_VERIFY_MAX_AGE_BLOCKS;
    };
    std::erase_if(mPeersWeAskedToVerify, isOutdated);
    std::erase_if(mapSeenPings, [](const auto& record) {
        if (!record.second.IsExpired()) return false;
        LogPrintCategory(
            "masternode",
            "CMasternodeMan::CheckAndRemove -- Removing expired Masternode ping: hash=%s\n",
            record.first.ToString());
        return true;
    });
    std::erase_if(mapSeenVerifications, [&](const auto& record) {
        if (!isOutdated(record)) return false;
        LogPrintCategory(
            "masternode",
            "CMasternodeMan::CheckAndRemove -- Removing expired Masternode verification: hash=%s\n",
            record.first.ToString());
        return true;
    });
    LogPrintMessage("CMasternodeMan::CheckAndRemove -- %s\n", ToString());
}

void CMasternodeMan::NotifyMasternodeUpdates(CConnman& connman)
{
    bool fChanged, fRemoved;
    {
        // In one step, so that a change during the calls is reported the next time.
        LOCK(cs);
        fChanged = std::exchange(nChangesTold, nChanges) != nChanges;
        fRemoved = std::exchange(fEntriesRemoved, false);
    }
    if (fChanged) GovernanceMasternodesAdded(connman);
    if (fRemoved) GovernanceMasternodesRemoved();
}

std::string CMasternodeMan::UpdateMasternodeList(CMasternodeBroadcast mnb, CConnman& connman)
{
    mnb.vin = CTxIn(mnb.vin.prevout);
    {
        LOCK2(cs_main, cs);
        LogPrintMessage("CMasternodeMan::UpdateMasternodeList -- masternode=%s  addr=%s\n",
                        mnb.vin.prevout.ToStringShort(), mnb.addr.ToString());
        CMasternode* pmn = Find(mnb.vin.prevout);
        if (std::string obstacle = mnb.FindObstacle(pmn); !obstacle.empty()) return obstacle;
        RememberPing(mnb.lastPing);
        if (!pmn) {
            RememberBroadcast(mnb);
            Add(CMasternode(mnb));
            masternodeSync.BumpStageTime("CMasternodeMan::UpdateMasternodeList - new");
        } else {
            const uint256 hashOld = pmn->GetBroadcastHash();
            const bool fUpdated = pmn->UpdateFromNewBroadcast(mnb, connman);
            RememberIfApplied(mnb, *pmn, hashOld);
            if (!fUpdated) return "";
            masternodeSync.BumpStageTime("CMasternodeMan::UpdateMasternodeList - seen");
        }
    }
    if (mnb.IsOurs()) activeMasternode.ManageState(connman);
    return "";
}

std::string CMasternodeMan::FindObstacle(CMasternodeBroadcast mnb)
{
    LOCK2(cs_main, cs);
    return mnb.FindObstacle(Find(mnb.vin.prevout));
}

bool CMasternodeMan::IsMasternodePingedWithin(const COutPoint& outpoint, int nSeconds,
                                              int64_t nTimeToCheckAt) const
{
    LOCK(cs);
    const CMasternode* pmn = FindEntry(outpoint);
    // No node took a ping that a fast clock dated so, and the clock may be right again.
    return pmn && !pmn->lastPing.IsTooFarAhead() && pmn->IsPingedWithin(nSeconds, nTimeToCheckAt);
}

void CMasternodeMan::SetMasternodeLastPing(const COutPoint& outpoint, const CMasternodePing& mnp)
{
    LOCK(cs);
    CMasternode* pmn = Find(outpoint);
    if (!pmn) return;
    StorePing(*pmn, mnp);
    if (mnp.fSentinelCurrent) UpdateWatchdogVoteTime(mnp.vin.prevout, mnp.sigTime);
}

void CMasternodeMan::StorePing(CMasternode& mn, const CMasternodePing& mnp)
{
    mn.lastPing = mnp;
    RememberPing(mnp);
    // Peers that fetch the broadcast get the newest ping with it.
    const auto seen = mapSeenBroadcasts.find(mn.GetBroadcastHash());
    if (seen != mapSeenBroadcasts.end()) seen->second.mnb.lastPing = mnp;
}

void CMasternodeMan::UpdatedBlockTip(const CBlockIndex* pindex)
{
    {
        LOCK(cs);
        nCachedBlockHeight = pindex->nHeight;
    }
    LogPrintCategory("masternode", "CMasternodeMan::UpdatedBlockTip -- nCachedBlockHeight=%d\n",
                     pindex->nHeight);
    // Other nodes do this when a command asks.
    if (fMasterNode) UpdateLastPaid(pindex);
}

void CMasternodeMan::UpdateLastPaid(const CBlockIndex* pindex)
{
    if (fLiteMode || !IsWinnersListSynced()) return;
    PaymentSearches searches;
    int nDepth;
    {
        LOCK(cs);
        if (mapMasternodeEntries.empty()) return;
        nDepth = fMasterNode && fLastPaidScanned ? LAST_PAID_SHORT_SCAN_BLOCKS
                                                 : mnpayments.GetStorageLimit();
        for (const auto& [outpoint, mn] : mapMasternodeEntries) {
            int& nKnownHeight = searches[mn.GetPayee()].nKnownHeight;
            nKnownHeight = std::min(nKnownHeight, mn.nLastPaidBlock);
        }
    }
    FindPayments(pindex, nDepth, searches);

    LOCK(cs);
    fLastPaidScanned = true;
    for (auto& [outpoint, mn] : mapMasternodeEntries) {
        const auto search = searches.find(mn.GetPayee());
        const CBlockIndex* found = search == searches.end() ? nullptr : search->second.found;
        if (!found || found->nHeight <= mn.nLastPaidBlock) continue;
        mn.nLastPaidBlock = found->nHeight;
        mn.nLastPaidTime = found->GetBlockTime();
        LogPrintCategory("masternode",
                         "CMasternode::UpdateLastPaidBlock -- searching for block with payment to "
                         "%s -- found new %d\n",
                         outpoint.ToStringShort(), mn.nLastPaidBlock);
    }
}

bool CMasternodeMan::AddGovernanceVote(const COutPoint& outpoint, const uint256& hashObject)
{
    LOCK(cs);
    CMasternode* pmn = Find(outpoint);
    if (pmn) pmn->AddGovernanceVote(hashObject);
    return pmn != nullptr;
}

void CMasternodeMan::RemoveGovernanceObject(const uint256& hashObject)
{
    LOCK(cs);
    for (auto& [outpoint, mn] : mapMasternodeEntries) mn.RemoveGovernanceObject(hashObject);
}

void CMasternodeMan::AddDirtyVoter(const COutPoint& outpoint)
{
    LOCK(cs);
    dirtyVoters.insert(outpoint);
}

std::set<COutPoint> CMasternodeMan::GetAndClearDirtyVoters()
{
    LOCK(cs);
    return std::exchange(dirtyVoters, {});
}
