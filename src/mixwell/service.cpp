#include "mixwell/service.h"

#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "messages/extensions.h"
#include "messages/mixingbroadcast.h"
#include "mixwell/client.h"
#include "mixwell/server.h"
#include "util/log.h"
#include "util/shutdown.h"
#include "util/time.h"

#include <atomic>
#include <exception>
#include <functional>

namespace
{
// The client takes a step after so many seconds, and then after as many and up to nine more.
constexpr int FEWEST_SECONDS_TO_STEP = 5;
constexpr int SPREAD_SECONDS = 10;

bool ServeBroadcast(const CInv& inv, CNode* to, CConnman& connman)
{
    const std::optional<CUmbrixBroadcastTx> record = FindMixingBroadcast(inv.hash);
    if (record) connman.PushMessageWithVersionAndFlag(to, 0, 0, NetMsgType::UBTX, *record);
    return record.has_value();
}

void RunEverySecond(std::atomic<bool>& fStarted, const std::function<void()>& work)
{
    if (fLiteMode || fStarted.exchange(true)) return;
    while (true) {
        MilliSleep(1000);
        if (!IsBlockchainSynced() || ShutdownRequested()) continue;
        try {
            work();
        } catch (const std::exception& e) {
            // Such as a damaged record of the key pool: no reason to end the node.
            LogPrintError("Mixwell: %s", e.what());
        }
    }
}
}  // namespace

void RegisterMixingHandlers()
{
    RegisterMessageHandler(PeerService::MIXING_CLIENT,
                           {NetMsgType::UBQUEUE, NetMsgType::UBSTATUSUPDATE, NetMsgType::UBFINALTX,
                            NetMsgType::UBCOMPLETE},
                           std::bind_front(&CMixwellClient::ProcessMessage, &mixwellClient));
    RegisterMessageHandler(
        PeerService::MIXING_SERVER,
        {NetMsgType::UBACCEPT, NetMsgType::UBQUEUE, NetMsgType::UBVIN, NetMsgType::UBSIGNFINALTX},
        std::bind_front(&CMixwellServer::ProcessMessage, &mixwellServer));
    RegisterInventoryType(
        MSG_UBTX, {[](const CInv& inv) { return HaveMixingBroadcast(inv.hash); }, ServeBroadcast});
}

void ThreadCheckMixwellServer(CConnman& connman)
{
    static std::atomic<bool> fStarted{false};
    RunEverySecond(fStarted, [&] {
        mixwellServer.CheckTimeout(connman);
        mixwellServer.CheckForCompleteQueue(connman);
    });
}

void ThreadCheckMixwellClient(CConnman& connman)
{
    static std::atomic<bool> fStarted{false};
    int nSecondsToStep = FEWEST_SECONDS_TO_STEP;
    RunEverySecond(fStarted, [&] {
        mixwellClient.CheckTimeout();
        if (--nSecondsToStep > 0) return;
        nSecondsToStep = FEWEST_SECONDS_TO_STEP + mixwellClient.draw(SPREAD_SECONDS);
        mixwellClient.DoAutomaticDenominating(connman);
    });
}
