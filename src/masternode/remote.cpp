#include "masternode/remote.h"

#include "connections/connman.h"
#include "masternode/broadcast.h"
#include "masternode/list.h"
#include "primitives/transaction.h"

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

AliasResult Announce(const Entry& entry, CConnman& connman)
{
    CMasternodeBroadcast broadcast;
    AliasResult result = Create(entry, false, broadcast);
    if (!result.fSuccess) return result;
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

AliasResult StartMasternode(const Entry& entry, CConnman& connman)
{
    const AliasResult result = Announce(entry, connman);
    mnodeman.NotifyMasternodeUpdates(connman);
    return result;
}

std::vector<AliasResult> StartMasternodes(StartMode mode, CConnman& connman)
{
    std::vector<AliasResult> results;
    for (const Entry& entry : masternodeConfig.entryList()) {
        if (IsWanted(entry, mode)) results.push_back(Announce(entry, connman));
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
