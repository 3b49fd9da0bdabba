#include "messages/alert.h"

#include <algorithm>
#include <limits>
#include <span>

#include "connections/connman.h"
#include "crypto/hash.h"
#include "keys/message_signer.h"
#include "keys/pubkey.h"
#include "net/timedata.h"
#include "serialize/streams.h"
#include "util/log.h"
#include "util/ui_interface.h"
#include "util/version.h"
#include "validation/warnings.h"

CCriticalSection cs_mapAlerts;
std::map<uint256, CAlert> mapAlerts;

namespace
{
// With this id the key itself is declared unsafe. A thief could send such an alert too, so it has
// one fixed form, which says nothing else.
constexpr int32_t KEY_COMPROMISED_ID = std::numeric_limits<int32_t>::max();

bool IsKeyCompromisedAlert(const CAlert& alert)
{
    constexpr int32_t MAXIMUM = std::numeric_limits<int32_t>::max();
    return alert.nExpiration == MAXIMUM && alert.nCancel == MAXIMUM - 1 && alert.nMinVer == 0 &&
           alert.nMaxVer == MAXIMUM && alert.setSubVer.empty() && alert.nPriority == MAXIMUM &&
           alert.strStatusBar == "URGENT: Alert key compromised, upgrade required";
}

std::string Quoted(const std::string& text)
{
    return '"' + text + '"';
}
}  // namespace

std::string CUnsignedAlert::ToString() const
{
    std::string cancelled, agents;
    for (const int32_t id : setCancel) cancelled += tinyformat::format("%d ", id);
    for (const std::string& agent : setSubVer) agents += Quoted(agent) + ' ';

    std::string text = "CAlert(\n";
    const auto add = [&text](const char* name, const auto& value) {
        text += tinyformat::format("    %-12s = %s\n", name, value);
    };
    add("nVersion", nVersion);
    add("nRelayUntil", nRelayUntil);
    add("nExpiration", nExpiration);
    add("nID", nID);
    add("nCancel", nCancel);
    add("setCancel", cancelled);
    add("nMinVer", nMinVer);
    add("nMaxVer", nMaxVer);
    add("setSubVer", agents);
    add("nPriority", nPriority);
    add("strComment", Quoted(strComment));
    add("strStatusBar", Quoted(strStatusBar));
    return text + ")\n";
}

uint256 CAlert::GetHash() const
{
    return Hash(vchMsg.begin(), vchMsg.end());
}

bool CAlert::IsInEffect() const
{
    return GetAdjustedTime() < nExpiration;
}

bool CAlert::Cancels(const CAlert& alert) const
{
    return IsInEffect() && (alert.nID <= nCancel || setCancel.contains(alert.nID));
}

bool CAlert::AppliesTo(int nVersion, const std::string& strSubVer) const
{
    return IsInEffect() && nMinVer <= nVersion && nVersion <= nMaxVer &&
           (setSubVer.empty() || setSubVer.contains(strSubVer));
}

bool CAlert::AppliesToMe() const
{
    return AppliesTo(PROTOCOL_VERSION, FormatSubVersion(CLIENT_NAME, CLIENT_VERSION, {}));
}

bool CAlert::CheckSignature(const std::vector<unsigned char>& alertKey)
{
    // The holder may have signed a text that also reads as an alert, of a version beyond all
    // others.
    const bool fText =
        vchMsg.size() > strMessageMagic.size() &&
        std::ranges::equal(strMessageMagic,
                           std::span(vchMsg).subspan(1).first(strMessageMagic.size()));
    if (fText || !CPubKey(alertKey).Verify(GetHash(), vchSig)) {
        return LogPrintError("CAlert::CheckSignature(): verify signature failed");
    }
    CDataStream(vchMsg.begin(), vchMsg.end(), SER_NETWORK, PROTOCOL_VERSION) >>
        static_cast<CUnsignedAlert&>(*this);
    return true;
}

bool CAlert::ProcessAlert(const std::vector<unsigned char>& alertKey)
{
    if (!CheckSignature(alertKey) || !IsInEffect()) return false;
    if (nID == KEY_COMPROMISED_ID && !IsKeyCompromisedAlert(*this)) return false;

    // Listeners are told when the lock is free.
    std::vector<uint256> vDeleted;
    const bool fKept = Keep(vDeleted);
    for (const uint256& hash : vDeleted) uiInterface.NotifyAlertChanged(hash, CHANGE_DELETED);
    if (!fKept) return false;

    const bool fConcernsMe = AppliesToMe();
    if (fConcernsMe) {
        uiInterface.NotifyAlertChanged(GetHash(), CHANGE_NEW);
        AlertNotify(strStatusBar);
    }
    LogPrintCategory("alert", "accepted alert %d, AppliesToMe()=%d\n", nID, fConcernsMe);
    return true;
}

bool CAlert::Keep(std::vector<uint256>& vDeleted) const
{
    LOCK(cs_mapAlerts);
    std::erase_if(mapAlerts, [&](const auto& entry) {
        const auto& [hash, alert] = entry;
        if (Cancels(alert)) {
            LogPrintCategory("alert", "cancelling alert %d\n", alert.nID);
        } else if (!alert.IsInEffect()) {
            LogPrintCategory("alert", "expiring alert %d\n", alert.nID);
        } else {
            return false;
        }
        vDeleted.push_back(hash);
        return true;
    });
    for (const auto& [hash, alert] : mapAlerts) {
        if (!alert.Cancels(*this)) continue;
        LogPrintCategory("alert", "alert already cancelled by %d\n", alert.nID);
        return false;
    }
    mapAlerts.emplace(GetHash(), *this);
    return true;
}

bool CAlert::RelayTo(CNode* pnode, CConnman& connman) const
{
    if (!IsInEffect() || pnode->nVersion == 0) return false;
    {
        LOCK(pnode->cs_inventory);
        if (!pnode->setKnown.insert(GetHash()).second) return false;
    }
    std::string strSubVer;
    {
        std::lock_guard lock(pnode->cs_stats);
        strSubVer = pnode->strSubVer;
    }
    if (!AppliesTo(pnode->nVersion, strSubVer) && !AppliesToMe() &&
        GetAdjustedTime() >= nRelayUntil) {
        return false;
    }
    connman.PushMessageWithVersionAndFlag(pnode, 0, 0, NetMsgType::ALERT, *this);
    return true;
}

CAlert CAlert::getAlertByHash(const uint256& hash)
{
    LOCK(cs_mapAlerts);
    const auto found = mapAlerts.find(hash);
    return found == mapAlerts.end() ? CAlert() : found->second;
}
