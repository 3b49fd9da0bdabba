#include "validation/tip.h"

#include "chain/chain.h"
#include "consensus/blockversion.h"
#include "consensus/chainparams.h"
#include "consensus/checkpoints.h"
#include "consensus/heights.h"
#include "mempool/txmempool.h"
#include "primitives/script.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/globals.h"
#include "validation/payeehooks.h"
#include "validation/unknownrules.h"

#include <cmath>

namespace
{
// The first protocol version whose masternodes know the rules that ask for it.
constexpr int VIP0001_PROTOCOL_VERSION = 70208;

std::atomic<bool> caughtUp{false};
std::atomic<bool> peersKnowNoMore{false};

bool DoesNextPayeeKnowRules(const CBlockIndex* prev)
{
    CScript payee;
    int version = 0;
    return GetBlockPayee(prev ? prev->nHeight + 1 : 0, payee) &&
           GetPayeeProtocolVersion(payee, version) && version >= VIP0001_PROTOCOL_VERSION;
}
}  // namespace

void LetBestHeaderFollow()
{
    CBlockIndex* tip = chainActive.Tip();
    if (!pindexBestHeader || !HasMoreChain(pindexBestHeader, tip)) pindexBestHeader = tip;
}

void UpdateTip(CBlockIndex* index)
{
    chainActive.SetTip(index);
    LetBestHeaderFollow();
    mempool.AddTransactionsUpdated(1);
    g_nChainHeight = chainActive.Height();
    LogPrintMessage(
        "%s: new best=%s  height=%d  log2_work=%.8g  tx=%lu  date=%s progress=%f  "
        "cache=%.1fMiB(%utx)\n",
        "UpdateTip", index->GetBlockHash().ToString(), chainActive.Height(),
        std::log2(index->GetChainWork().getdouble()), index->nChainTx,
        DateTimeStrFormat("%Y-%m-%d %H:%M:%S", index->GetBlockTime()),
        Checkpoints::GuessVerificationProgress(Params().Checkpoints(), index),
        double(pcoinsTip->DynamicMemoryUsage()) / (1 << 20), pcoinsTip->GetCacheSize());
    {
        std::lock_guard lock(csBestBlock);
        hashBestBlock = index->GetBlockHash();
    }
    cvBlockChange.notify_all();

    if (!IsInitialBlockDownload()) CheckBlockVersions(index);
}

bool IsInitialBlockDownload()
{
    if (caughtUp) return false;
    if (fImporting || fReindex) return true;
    LOCK(cs_main);
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip || !HasMinimumWork(*tip)) return true;
    if (tip->GetBlockTime() < GetTime() - Params().TipAgeLimit()) return !peersKnowNoMore;
    caughtUp = true;
    return false;
}

void SetPeersKnowNoMore(bool knowNoMore)
{
    if (peersKnowNoMore.exchange(knowNoMore) == knowNoMore) return;
    if (knowNoMore) LogPrintMessage("The peers know no better chain than this node's\n");
}

bool DoPeersKnowNoMore()
{
    return peersKnowNoMore;
}

void ForgetProgress()
{
    caughtUp = false;
    peersKnowNoMore = false;
}

bool HasMinimumWork(const CBlockIndex& index)
{
    return index.nHeight >= g_nStartJPOSHeight ||
           index.GetMinedWork() >= UintToArith256(Params().GetConsensus().nMinChainWork);
}

int32_t ComputeBlockVersion(const CBlockIndex* prev, const Consensus::Params& params,
                            bool masternodesUpgraded)
{
    LOCK(cs_main);
    int32_t version = VERSION_TOP_BITS;
    for (int i = 0; i < Consensus::DEPLOY_COUNT; ++i) {
        const auto pos = static_cast<Consensus::DeploymentPos>(i);
        const ThresholdState state = VersionBitsState(prev, params, pos, versionbitscache);
        if (state != THRESHOLD_STARTED && state != THRESHOLD_LOCKED_IN) continue;
        if (state == THRESHOLD_STARTED && !masternodesUpgraded &&
            VersionBitsDeploymentInfo[pos].fCheckMasternodeProtocol &&
            !DoesNextPayeeKnowRules(prev)) {
            continue;
        }
        version |= VersionBitsMask(params, pos);
    }
    return version;
}

ThresholdState VersionBitsTipState(const Consensus::Params& params, Consensus::DeploymentPos pos)
{
    return VersionBitsState(chainActive.Tip(), params, pos, versionbitscache);
}
