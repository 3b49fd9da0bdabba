#include "node/maintenance.h"

#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "consensus/heights.h"
#include "masternode/governancehooks.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "masternode/sync.h"
#include "masternode/votes.h"
#include "node/steps.h"
#include "quicklock/quicklock.h"
#include "util/shutdown.h"
#include "util/time.h"

#include <atomic>

void RunMasternodeMaintenance(uint32_t second, CConnman& connman)
{
    mnodeman.NoteContact(connman.GetNodeCount(CConnman::CONNECTIONS_ALL) > 0);
    mnodeman.AcceptWaitingBroadcasts(connman);
    mnodeman.Check();
    // The first pass waits a moment for the list to arrive.
    if (second % MN_MIN_PING_SECONDS == 15) activeMasternode.ManageState(connman);
    // Time enough for a newer vote to replace them.
    if (second % 5 == 0) RelayGovernanceVotes(connman);
    if (second % 60 == 0) {
        mnodeman.ProcessMasternodeConnections(connman);
        mnodeman.CheckAndRemove(connman);
        mnpayments.CheckAndRemove();
        quicklock.CheckAndRemove();
        StoreMasternodeListIfDue();
    }
    if (second % 300 == 0) {
        if (fMasterNode) mnodeman.DoFullVerificationStep(connman);
        DoGovernanceMaintenance(connman);
    }
}

void ThreadCheckMixwell(CConnman& connman)
{
    static std::atomic<bool> fStarted{false};
    if (fLiteMode || fStarted.exchange(true)) return;

    uint32_t nMaintenanceTick = 1;
    while (true) {
        MilliSleep(g_nMaintenanceSleeptime);
        TellTipThatStands();
        masternodeSync.ProcessTick(connman);
        if (IsBlockchainSynced() && !ShutdownRequested()) {
            RunMasternodeMaintenance(nMaintenanceTick++, connman);
        }
    }
}
