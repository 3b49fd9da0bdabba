#include "masternode/notification.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/versionbits.h"
#include "masternode/sync.h"
#include "mempool/txmempool.h"
#include "policy/settings.h"
#include "quicklock/quicklock.h"
#include "util/args.h"
#include "validation/globals.h"
#include "validation/tip.h"
#include "wallet/wallet.h"

// Fees fall to a tenth or less once larger blocks are in force. What the user set stays.
static void SetDefaultFees(bool active)
{
    if (!IsArgSet("-minrelaytxfee")) {
        minRelayTxFee = CFeeRate(active ? 1000 : DEFAULT_MIN_RELAY_TX_FEE);
        mempool.UpdateMinFee(minRelayTxFee);
    }
    if (!IsArgSet("-mintxfee")) CWallet::minTxFee = CFeeRate(active ? 1000 : 10000);
    if (!IsArgSet("-fallbackfee")) CWallet::fallbackFee = CFeeRate(active ? 1000 : 20000);
}

void CUBNotificationInterface::InitializeCurrentBlockTip()
{
    LOCK(cs_main);
    UpdatedBlockTip(chainActive.Tip(), nullptr, IsInitialBlockDownload());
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
    masternodeSync.UpdatedBlockTip(tip, initialDownload, &connman);

    ThresholdState state;
    {
        LOCK(cs_main);
        state = VersionBitsState(tip, Params().GetConsensus(), Consensus::DEPLOY_VIP0001,
                                 versionbitscache);
    }
    const bool active = state == THRESHOLD_ACTIVE;
    fVIP0001WasLockedIn = active || state == THRESHOLD_LOCKED_IN;
    if (fVIP0001ActiveAtTip.exchange(active) != active) SetDefaultFees(active);

    if (!initialDownload) quicklock.UpdatedBlockTip(tip);
}

void CUBNotificationInterface::SyncTransaction(const CTransaction& tx, const CBlock* block)
{
    quicklock.SyncTransaction(tx, block);
}
