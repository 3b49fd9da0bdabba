// The addresses that may not connect, and those that always may.
#include <algorithm>
#include <limits>

#include "connections/connman.h"
#include "net/addrdb.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/time.h"
#include "util/ui_interface.h"

void CConnman::Ban(const CNetAddr& addr, BanReason reason, int64_t bantimeoffset,
                   bool sinceUnixEpoch)
{
    Ban(CSubNet(addr), reason, bantimeoffset, sinceUnixEpoch);
}

void CConnman::Ban(const CSubNet& subnet, BanReason reason, int64_t bantimeoffset,
                   bool sinceUnixEpoch)
{
    CBanEntry entry(GetTime());
    entry.banReason = reason;
    if (bantimeoffset <= 0) {
        bantimeoffset = GetNumberOption("-bantime");
        sinceUnixEpoch = false;
    }
    // The user may mean to ban for ever.
    if (__builtin_add_overflow(sinceUnixEpoch ? 0 : entry.nCreateTime, bantimeoffset,
                               &entry.nBanUntil)) {
        entry.nBanUntil = std::numeric_limits<int64_t>::max();
    }
    {
        LOCK(cs_setBanned);
        const auto known = setBanned.find(subnet);
        if ((known == setBanned.end() ? 0 : known->second.nBanUntil) < entry.nBanUntil) {
            setBanned[subnet] = entry;
            if (reason == BanReasonNodeMisbehaving) BoundBans(setBanned);
            setBannedIsDirty = true;
        }
    }
    if (clientInterface) clientInterface->BannedListChanged();
    {
        LOCK(cs_vNodes);
        for (CNode* node : vNodes) {
            if (subnet.Match(node->addr)) node->fDisconnect = true;
        }
    }
    if (reason == BanReasonManuallyAdded) DumpBanlist();
}

bool CConnman::Unban(const CNetAddr& addr)
{
    return Unban(CSubNet(addr));
}

bool CConnman::Unban(const CSubNet& subnet)
{
    {
        LOCK(cs_setBanned);
        if (setBanned.erase(subnet) == 0) return false;
        setBannedIsDirty = true;
    }
    if (clientInterface) clientInterface->BannedListChanged();
    DumpBanlist();
    return true;
}

void CConnman::ClearBanned()
{
    SetBanned({});
    DumpBanlist();
    if (clientInterface) clientInterface->BannedListChanged();
}

bool CConnman::IsBanned(const CNetAddr& addr) const
{
    const int64_t now = GetTime();
    LOCK(cs_setBanned);
    return std::ranges::any_of(setBanned, [&](const auto& ban) {
        return now < ban.second.nBanUntil && ban.first.Match(addr);
    });
}

bool CConnman::IsBanned(const CSubNet& subnet) const
{
    LOCK(cs_setBanned);
    const auto ban = setBanned.find(subnet);
    return ban != setBanned.end() && GetTime() < ban->second.nBanUntil;
}

void CConnman::GetBanned(banmap_t& out) const
{
    LOCK(cs_setBanned);
    out = setBanned;
}

void CConnman::SetBanned(const banmap_t& bans)
{
    LOCK(cs_setBanned);
    setBanned = bans;
    setBannedIsDirty = true;
}

void CConnman::SweepBanned()
{
    const int64_t now = GetTime();
    LOCK(cs_setBanned);
    std::erase_if(setBanned, [&](const auto& ban) {
        if (ban.second.nBanUntil >= now) return false;
        setBannedIsDirty = true;
        LogPrintCategory("net", "%s: Removed banned node ip/subnet from banlist.dat: %s\n",
                         "SweepBanned", ban.first.ToString());
        return true;
    });
}

bool CConnman::BannedSetIsDirty() const
{
    LOCK(cs_setBanned);
    return setBannedIsDirty;
}

void CConnman::LoadBanlist()
{
    const int64_t nStart = GetSteadyMillis();
    banmap_t bans;
    if (CBanDB().Read(bans)) {
        {
            LOCK(cs_setBanned);
            setBanned = bans;
            setBannedIsDirty = false;
        }
        SweepBanned();
        LogPrintCategory("net", "Loaded %d banned node ips/subnets from banlist.dat  %dms\n",
                         bans.size(), GetSteadyMillis() - nStart);
        return;
    }
    LogPrintMessage("Invalid or missing banlist.dat; recreating\n");
    // It may be out of reach only for now, with bans that the user made.
    RenameOver(GetDataDir() / "banlist.dat", GetDataDir() / "banlist.dat.old");
    {
        LOCK(cs_setBanned);
        setBannedIsDirty = true;
    }
    DumpBanlist();
}

void CConnman::DumpBanlist()
{
    std::lock_guard fileLock(cs_banlistFile);
    SweepBanned();
    const int64_t nStart = GetSteadyMillis();
    banmap_t bans;
    {
        LOCK(cs_setBanned);
        if (!setBannedIsDirty) return;
        setBannedIsDirty = false;
        bans = setBanned;
    }
    if (!CBanDB().Write(bans)) {
        LOCK(cs_setBanned);
        setBannedIsDirty = true;
    }
    LogPrintCategory("net", "Flushed %d banned node ips/subnets to banlist.dat  %dms\n",
                     bans.size(), GetSteadyMillis() - nStart);
}

void CConnman::AddWhitelistedRange(const CSubNet& subnet)
{
    LOCK(cs_vWhitelistedRange);
    vWhitelistedRange.push_back(subnet);
}

bool CConnman::IsWhitelistedRange(const CNetAddr& addr) const
{
    LOCK(cs_vWhitelistedRange);
    return std::ranges::any_of(vWhitelistedRange,
                               [&](const CSubNet& subnet) { return subnet.Match(addr); });
}
