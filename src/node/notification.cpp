#include "node/notification.h"

#include "chain/chain.h"
#include "masternode/governancehooks.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "masternode/votes.h"
#include "messages/mixingbroadcast.h"
#include "mixwell/client.h"
#include "quicklock/quicklock.h"
#include "util/args.h"
#include "util/options.h"
#include "validation/globals.h"
#include "validation/news.h"
#include "validation/pool/relayfee.h"
#include "validation/tip.h"
#include "wallet/fees.h"

void FollowFees(const CBlockIndex* tip)
{
    LOCK(cs_main);
    if (!FollowVIP0001(tip)) return;
    const auto rate = [](Money before) {
        return CFeeRate(fVIP0001ActiveAtTip ? 1000 : before.units);
    };
    if (!IsArgSet("-mintxfee")) minTxFee = rate(DefaultOf<Money>("-mintxfee"));
    if (!IsArgSet("-fallbackfee")) fallbackFee = rate(DefaultOf<Money>("-fallbackfee"));
}

void CUBNotificationInterface::InitializeCurrentBlockTip()
{
    {
        LOCK(cs_main);
        AddNews([this, tip = chainActive.Tip(), initialDownload = IsInitialBlockDownload()] {
            UpdatedBlockTip(tip, nullptr, initialDownload);
        });
    }
    TellNews();
}

void CUBNotificationInterface::TellTipThatStands()
{
    if (!toldTip && !IsInitialBlockDownload()) InitializeCurrentBlockTip();
}

void CUBNotificationInterface::AcceptedBlockHeader(const CBlockIndex* index)
{
    masternodeSync.AcceptedBlockHeader(index);
}

void CUBNotificationInterface::NotifyHeaderTip(const CBlockIndex* index, bool initialDownload)
{
    masternodeSync.NotifyHeaderTip(index, initialDownload, &connman);
}

void CUBNotificationInterface::UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                                               bool initialDownload)
{
    if (tip == fork) return;
    // Each call moves the synchronisation on by a stage, so it gets a tip only once.
    if (!initialDownload && toldTip.exchange(tip) == tip) return;
    masternodeSync.UpdatedBlockTip(tip, initialDownload, &connman);

    FollowFees(tip);
    if (initialDownload) return;

    mnodeman.UpdatedBlockTip(tip);
    mixwellClient.UpdatedBlockTip(tip);
    quicklock.UpdatedBlockTip(tip);
    mnpayments.UpdatedBlockTip(tip, connman);
    GovernanceUpdatedBlockTip(tip, connman);
}

void CUBNotificationInterface::SyncTransaction(const CTransaction& tx, const CBlock* block)
{
    quicklock.SyncTransaction(tx, block);
    SyncMixingBroadcast(tx, block);
}
