#include "masternode/list.h"

#include "masternode/votes.h"
#include "script/standard.h"
#include "util/log.h"
#include "util/time.h"

#include <algorithm>

CMasternodeMan mnodeman;

const std::string CMasternodeMan::SERIALIZATION_VERSION_STRING = "CMasternodeMan-Version-7";

namespace
{
using Entries = std::map<COutPoint, CMasternode>;

int Count(const Entries& entries, int nProtocolVersion, bool fEnabledOnly)
{
    return std::ranges::count_if(entries, [&](const auto& entry) {
        const CMasternode& mn = entry.second;
        return mn.nProtocolVersion >= nProtocolVersion && (!fEnabledOnly || mn.IsEnabled());
    });
}
}  // namespace

bool CMasternodeMan::Add(const CMasternode& mn)
{
    LOCK(cs);
    const auto [entry, fNew] = mapMasternodeEntries.try_emplace(mn.vin.prevout, mn);
    if (!fNew) return false;
    entry->second.collateralKeyID = mn.pubKeyCollateralAddress.GetID();
    scoreOrders.clear();
    dirtyVoters.insert(mn.vin.prevout);
    ++nChanges;
    LogPrintCategory("masternode",
                     "CMasternodeMan::Add -- Adding new Masternode: addr=%s, %i now\n",
                     mn.addr.ToString(), size());
    return true;
}

bool CMasternodeMan::Has(const COutPoint& outpoint) const
{
    LOCK(cs);
    const CMasternode* pmn = FindEntry(outpoint);
    return pmn && !pmn->IsOutpointSpent();
}

const CMasternode* CMasternodeMan::FindEntry(const COutPoint& outpoint) const
{
    LOCK(cs);
    const auto entry = mapMasternodeEntries.find(outpoint);
    return entry == mapMasternodeEntries.end() ? nullptr : &entry->second;
}

CMasternode* CMasternodeMan::Find(const COutPoint& outpoint)
{
    return const_cast<CMasternode*>(FindEntry(outpoint));
}

bool CMasternodeMan::Get(const COutPoint& outpoint, CMasternode& mnRet) const
{
    LOCK(cs);
    const CMasternode* pmn = FindEntry(outpoint);
    if (pmn) mnRet = *pmn;
    return pmn != nullptr;
}

bool CMasternodeMan::GetMasternodeInfo(const COutPoint& outpoint, masternode_info_t& infoRet) const
{
    LOCK(cs);
    const CMasternode* pmn = FindEntry(outpoint);
    if (pmn) infoRet = pmn->GetInfo();
    return pmn != nullptr;
}

bool CMasternodeMan::GetMasternodeInfo(const CScript& payee, masternode_info_t& infoRet) const
{
    CTxDestination destination;
    if (!ExtractDestination(payee, destination)) return false;
    const CKeyID* keyID = std::get_if<CKeyID>(&destination);
    if (!keyID) return false;
    LOCK(cs);
    for (const auto& [outpoint, mn] : mapMasternodeEntries) {
        if (mn.collateralKeyID != *keyID || mn.IsOutpointSpent() || mn.GetPayee() != payee) {
            continue;
        }
        infoRet = mn.GetInfo();
        return true;
    }
    return false;
}

bool CMasternodeMan::GetPayeeRival(const COutPoint& outpoint, const CKeyID& collateralKeyID,
                                   masternode_info_t& infoRet) const
{
    LOCK(cs);
    const auto rival = std::ranges::find_if(mapMasternodeEntries, [&](const auto& entry) {
        return entry.first != outpoint && entry.second.collateralKeyID == collateralKeyID &&
               !entry.second.IsOutpointSpent();
    });
    if (rival == mapMasternodeEntries.end()) return false;
    infoRet = rival->second.GetInfo();
    return true;
}

void CMasternodeMan::ForgetRanks()
{
    LOCK(cs);
    scoreOrders.clear();
}

std::map<COutPoint, CMasternode> CMasternodeMan::CopyMasternodeMap() const
{
    LOCK(cs);
    return mapMasternodeEntries;
}

void CMasternodeMan::ForEachMasternode(const std::function<void(const CMasternode&)>& visit) const
{
    LOCK(cs);
    for (const auto& [outpoint, mn] : mapMasternodeEntries) visit(mn);
}

int CMasternodeMan::size() const
{
    LOCK(cs);
    return static_cast<int>(mapMasternodeEntries.size());
}

int64_t CMasternodeMan::CountChanges() const
{
    LOCK(cs);
    return nChanges;
}

int CMasternodeMan::ResolveProtocol(int nProtocolVersion)
{
    return nProtocolVersion == -1 ? mnpayments.GetMinMasternodePaymentsProto() : nProtocolVersion;
}

int CMasternodeMan::CountMasternodes(int nProtocolVersion) const
{
    LOCK(cs);
    return Count(mapMasternodeEntries, ResolveProtocol(nProtocolVersion), false);
}

int CMasternodeMan::CountEnabled(int nProtocolVersion) const
{
    LOCK(cs);
    return Count(mapMasternodeEntries, ResolveProtocol(nProtocolVersion), true);
}

bool CMasternodeMan::AllowMixing(const COutPoint& outpoint)
{
    LOCK(cs);
    CMasternode* pmn = Find(outpoint);
    if (!pmn) return false;
    pmn->nLastUbq = ++nUbqCount;
    pmn->fMixingAllowed = true;
    return true;
}

bool CMasternodeMan::DisallowMixing(const COutPoint& outpoint)
{
    LOCK(cs);
    CMasternode* pmn = Find(outpoint);
    if (pmn) pmn->fMixingAllowed = false;
    return pmn != nullptr;
}

int64_t CMasternodeMan::GetUbqCount() const
{
    LOCK(cs);
    return nUbqCount;
}

bool CMasternodeMan::PoSeBan(const COutPoint& outpoint)
{
    LOCK(cs);
    CMasternode* pmn = Find(outpoint);
    if (pmn) pmn->nPoSeScore = MN_POSE_BAN_MAX_SCORE;
    return pmn != nullptr;
}

bool CMasternodeMan::IsWatchdogActive() const
{
    LOCK(cs);
    return SecondsBetween(nLastWatchdogVoteTime, GetTime()) <= MN_WATCHDOG_MAX_SECONDS;
}

void CMasternodeMan::UpdateWatchdogVoteTime(const COutPoint& outpoint, uint64_t nVoteTime)
{
    LOCK(cs);
    CMasternode* pmn = Find(outpoint);
    if (!pmn) return;
    pmn->UpdateWatchdogVoteTime(nVoteTime);
    nLastWatchdogVoteTime = GetTime();
}

void CMasternodeMan::RememberBroadcast(const CMasternodeBroadcast& mnb)
{
    mapSeenBroadcasts.try_emplace(mnb.GetHash(), SeenBroadcast{GetTime(), mnb, GetSteadyTime()});
}

void CMasternodeMan::RememberPing(const CMasternodePing& mnp)
{
    if (!mnp.IsEmpty()) mapSeenPings.try_emplace(mnp.GetHash(), mnp);
}

// After an update: when the entry now stands for the broadcast, that replaces the one seen before.
bool CMasternodeMan::RememberIfApplied(const CMasternodeBroadcast& mnb, const CMasternode& mn,
                                       const uint256& hashOld)
{
    if (mnb.vchSig != mn.vchSig) return false;
    mapSeenBroadcasts.erase(hashOld);
    RememberBroadcast(CMasternodeBroadcast(mn));
    ++nChanges;
    return true;
}

void CMasternodeMan::Clear()
{
    LOCK(cs);
    scoreOrders.clear();
    mapMasternodeEntries.clear();
    mPeersWeAskedForList.clear();
    mEntriesWeAskedFor.clear();
    mapSeenBroadcasts.clear();
    waitingBroadcasts.clear();
    entriesToTell.clear();
    mapSeenPings.clear();
    nUbqCount = 0;
    nLastWatchdogVoteTime = 0;
    nLastContactTime = 0;
    nReturnTime = 0;
}

std::string CMasternodeMan::ToString() const
{
    LOCK(cs);
    return tinyformat::format(
        "Masternodes: %d, peers "
        "we asked for Masternode list: %d, entries in Masternode list we "
        "asked for: %d, nUbqCount: %d",
        size(), mPeersWeAskedForList.size(), mEntriesWeAskedFor.size(),
        static_cast<int32_t>(nUbqCount));
}
