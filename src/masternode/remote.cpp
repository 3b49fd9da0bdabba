#include "masternode/remote.h"

#include "connections/connman.h"
#include "masternode/broadcast.h"
#include "masternode/list.h"
#include "primitives/transaction.h"
#include "util/tinyformat.h"

#include <algorithm>

namespace
{
using Entry = CMasternodeConfig::CMasternodeEntry;

AliasResult Create(const Entry& entry, bool offline, CMasternodeBroadcast& broadcast)
{
    AliasResult result;
    result.alias = entry.strAlias;
    result.fSuccess =
        CMasternodeBroadcast::Create(entry.strAddress, entry.strPrivKey, entry.strTxHash,
                                     entry.strOutputIndex, result.error, broadcast, offline);
    return result;
}

AliasResult Announce(const Entry& entry, bool fForce, CConnman& connman)
{
    CMasternodeBroadcast broadcast;
    AliasResult result = Create(entry, false, broadcast);
    if (!result.fSuccess) return result;
    if (!fForce) result.error = FindLoss(broadcast);
    if (!result.error.empty()) {
        result.fSuccess = false;
        result.fLeftAlone = true;
        return result;
    }
    result.error = connman.GetNodeCount(CConnman::CONNECTIONS_ALL) == 0
                       ? "There are no connections, so nobody would hear of it"
                       : mnodeman.UpdateMasternodeList(broadcast, connman);
    result.fSuccess = result.error.empty();
    if (result.fSuccess) broadcast.Relay(connman);
    return result;
}

bool IsWanted(const Entry& entry, StartMode mode)
{
    masternode_info_t listed;
    if (mode == StartMode::ALL || !mnodeman.GetMasternodeInfo(entry.GetOutPoint(), listed)) {
        return true;
    }
    return mode == StartMode::DISABLED && listed.nState != CMasternode::MASTERNODE_ENABLED;
}
}  // namespace

std::string FindLoss(const CMasternodeBroadcast& broadcast)
{
    const COutPoint& collateral = broadcast.vin.prevout;
    masternode_info_t listed;
    if (!mnodeman.GetMasternodeInfo(collateral, listed) || listed.sigTime == broadcast.sigTime ||
        listed.addr != broadcast.addr || listed.pubKeyMasternode != broadcast.pubKeyMasternode ||
        listed.nProtocolVersion != broadcast.nProtocolVersion) {
        return "";
    }
    if (listed.nState == CMasternode::MASTERNODE_PRE_ENABLED) {
        return tinyformat::format(
            "It was started %d minutes ago and has not answered yet from %s, which takes ten to "
            "twenty. If it takes longer, \"masternode status\" on its machine says why",
            std::max<int64_t>(0, SecondsBetween(listed.sigTime, broadcast.sigTime)) / 60,
            listed.addr.ToString());
    }
    if (listed.nState == CMasternode::MASTERNODE_ENABLED &&
        mnodeman.IsMasternodePingedWithin(collateral, 2 * MN_MIN_PING_SECONDS)) {
        return "It is enabled and answers at " + listed.addr.ToString() +
               ". If it has moved, put its new address into masternode.conf and start the wallet "
               "anew. Otherwise a start only costs it the payments of about five rounds";
    }
    return "";
}

AliasResult StartMasternode(const Entry& entry, bool fForce, CConnman& connman)
{
    const AliasResult result = Announce(entry, fForce, connman);
    mnodeman.NotifyMasternodeUpdates(connman);
    return result;
}

std::vector<AliasResult> StartMasternodes(StartMode mode, bool fForce, CConnman& connman)
{
    std::vector<AliasResult> results;
    for (const Entry& entry : masternodeConfig.entryList()) {
        if (IsWanted(entry, mode)) results.push_back(Announce(entry, fForce, connman));
    }
    mnodeman.NotifyMasternodeUpdates(connman);
    return results;
}

AliasResult PrepareBroadcast(const Entry& entry, std::vector<CMasternodeBroadcast>& broadcasts)
{
    CMasternodeBroadcast broadcast;
    const AliasResult result = Create(entry, true, broadcast);
    if (result.fSuccess) broadcasts.push_back(std::move(broadcast));
    return result;
}
