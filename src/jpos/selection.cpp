#include "jpos/selection.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "governance/spork.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "util/time.h"

#include <algorithm>

CCriticalSection cs_jpos;
std::vector<JposProducer> g_vecResultMasternodes;
int64_t g_nStartNewLoopTimeMS = 0;
int g_nJposGeneratedIndex = -2;
int g_nTimeoutCount = 0;
int g_nPushForwardTime = 0;
int g_nSelectMasterNodeRet = g_nSelectMasterNodeReset;
bool g_fReceiveBlock = false;
int64_t g_nFirstSelectMasterNodeTime = 0;

unsigned int getCanbeSelectTime(const JposProducer& producer, int height)
{
    if (producer.nLockedTxHeight < 0) {
        LogPrintMessage(
            "JPOS_Warning:masternode(ip:%s,vin:%s) tx height not found,height:%d,locked tx "
            "height:%d\n",
            producer.strAddress, producer.strKeyID, height, producer.nLockedTxHeight);
        return 0;
    }
    if (producer.nLockedTxHeight > height) {
        LogPrintMessage(
            "JPOS_Error:masternode(ip:%s,vin:%s) height error,curr height(%d) is less than locked "
            "tx height(%d)\n",
            producer.strAddress, producer.strKeyID, height, producer.nLockedTxHeight);
        return 0;
    }
    return (height - producer.nLockedTxHeight) * Params().GetConsensus().nJposBlockSpacing;
}

bool SplitJposSpork(int64_t value, int& height, int& officialSeats)
{
    const std::string text = std::to_string(value);
    officialSeats = text.back() - '0';
    return ParseInt32(text.substr(0, text.size() - 1), &height);
}

void updateForwardHeightAndScoreHeight(int height, int& forwardHeight, int& scoreHeight)
{
    LOCK(cs_jpos);
    const int before = height - g_nPushForwardHeight;
    forwardHeight = before > g_nStartJPOSHeight ? before : height;
    scoreHeight = g_nTimeoutCount > 0
                      ? std::max(0, height - g_nTimeoutCount * g_nTimeoutPushForwardHeight)
                      : forwardHeight;
    LogPrintMessage(
        "JPOS_Message:forwardHeight:%d,scoreHeight:%d,nCurrBlockHeight:%d,g_nTimeoutCount:%d,"
        "g_nPushForwardTime:%d\n",
        forwardHeight, scoreHeight, height, g_nTimeoutCount, g_nPushForwardTime);
}

void UpdateMasternodeGlobalData(const JposSelection& selection)
{
    const auto update = [](auto& published, auto value) {
        if (value != g_nSelectGlobalDefaultValue) published = value;
    };
    LOCK(cs_jpos);
    if (selection.fReplaceList || !selection.producers.empty()) {
        g_vecResultMasternodes = selection.producers;
    }
    update(g_nSelectMasterNodeRet, selection.nResult);
    update(g_nJposGeneratedIndex, selection.nGeneratedIndex);
    update(g_nStartNewLoopTimeMS, selection.nStartTimeMS);
}

void SelectProducersForTip(const CBlockIndex* tip)
{
    const int height = tip->nHeight;
    int forwardHeight, scoreHeight;
    updateForwardHeightAndScoreHeight(height, forwardHeight, scoreHeight);
    const CBlockIndex* forward = chainActive[forwardHeight];
    const CBlockIndex* score = chainActive[scoreHeight];
    if (!forward || !score) {
        LogPrintMessage("JPOS_Warning:%s is NULL,height:%d,connect new block:%d\n",
                        forward ? "scoreIndex" : "forwardIndex", forwardHeight, height);
        return;
    }
    JposSelection selection;
    const auto select = [&](int seats, SPORK_SELECT_LOOP kind) {
        SelectMasterNodeByPayee(height, forward->nTime, score->nTime, seats, kind, false,
                                selection);
    };

    int sporkHeight, officialSeats;
    if (sporkManager.IsSporkActive(SPORK_6_JPOS_ENABLED) &&
        SplitJposSpork(sporkManager.GetSporkValue(SPORK_6_JPOS_ENABLED), sporkHeight,
                       officialSeats) &&
        height + 1 >= sporkHeight) {
        if (officialSeats <= 0 || officialSeats > g_nMasternodeJPosCount) {
            LogPrintMessage(
                "JPOS_Warning: ConnectTip() nOfficialMasterNodeCount is "
                "error,pindexNew->nHeight:%d, nOfficialMasterNodeCount:%d, "
                "g_nMasternodeJPosCount:%d\n",
                height, officialSeats, g_nMasternodeJPosCount);
            return;
        }
        select(officialSeats, SELECT_OFFICIAL);
        if (officialSeats < g_nMasternodeJPosCount && selection.nResult > 0) {
            select(g_nMasternodeJPosCount - officialSeats, SELECT_BESIDE_OFFICIAL);
        }
    } else {
        const int64_t now = GetTime();
        const int64_t grace = g_nAllowMasterNodeSyncErrorTime;
        if (grace != 0 && now - g_nFirstSelectMasterNodeTime <= grace) {
            LogPrintMessage(
                "JPOS_Warning:Does not satisfy the condition of selecting the master "
                "node,height:%d,connect new block:%d,nCurrentTime:%lld,"
                "g_nFirstSelectMasterNodeTime:%lld,g_nAllowMasterNodeSyncErrorTime:%lld\n",
                forwardHeight, height, now, g_nFirstSelectMasterNodeTime, grace);
            return;
        }
        select(g_nMasternodeJPosCount, SELECT_GENERAL);
    }
    UpdateMasternodeGlobalData(selection);
}
