#include "jpos/selection.h"

#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "util/log.h"
#include "util/strencodings.h"

#include <algorithm>

CCriticalSection cs_jpos;
std::vector<JposProducer> g_vecResultMasternodes;
int64_t g_nStartNewLoopTimeMS = 0;
int g_nJposGeneratedIndex = NOTHING_GENERATED;
int g_nTimeoutCount = 0;
int g_nPushForwardTime = 0;
int g_nSelectMasterNodeRet = g_nSelectMasterNodeReset;
int64_t g_nFirstSelectMasterNodeTime = 0;
int g_nLastSelectMasterNodeHeight = 0;

namespace
{
int64_t SlotSeconds()
{
    return Params().GetConsensus().nJposBlockSpacing;
}

bool StartsWithEarlierBlock(int height)
{
    return height - g_nPushForwardHeight > g_nStartJPOSHeight;
}
}  // namespace

bool SplitJposSpork(int64_t value, int& height, int& officialSeats)
{
    const std::string text = std::to_string(value);
    officialSeats = text.back() - '0';
    return ParseInt32(text.substr(0, text.size() - 1), &height);
}

void updateForwardHeightAndScoreHeight(int height, int& forwardHeight, int& scoreHeight)
{
    LOCK(cs_jpos);
    forwardHeight = StartsWithEarlierBlock(height) ? height - g_nPushForwardHeight : height;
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

int GetTimeoutCount()
{
    LOCK(cs_jpos);
    return g_nTimeoutCount;
}

void UpdateGlobalTimeoutCount(int count)
{
    LOCK(cs_jpos);
    g_nTimeoutCount = count;
}

void UpdateGlobalPushforwardTime(int height)
{
    LOCK(cs_jpos);
    g_nPushForwardTime = StartsWithEarlierBlock(height) ? g_nPushForwardHeight * SlotSeconds() : 0;
}
