#include "jpos/selection.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "util/log.h"
#include "util/strencodings.h"

#include <algorithm>

bool SplitJposSpork(int64_t value, int& height, int& officialSeats)
{
    const std::string text = std::to_string(value);
    officialSeats = text.back() - '0';
    return ParseInt32(text.substr(0, text.size() - 1), &height);
}

void updateForwardHeightAndScoreHeight(int height, int timeouts, int& forwardHeight,
                                       int& scoreHeight)
{
    const int earlier = height - g_nPushForwardHeight;
    forwardHeight = earlier > g_nStartJPOSHeight ? earlier : height;
    scoreHeight =
        timeouts > 0 ? std::max(0, height - timeouts * g_nTimeoutPushForwardHeight) : forwardHeight;
}

JposLoop SelectLoop(const LoopOccasion& occasion)
{
    const int height = occasion.block->nHeight;
    if (!HasPayeeHistory(height)) return {};
    int forwardHeight, scoreHeight;
    updateForwardHeightAndScoreHeight(height, occasion.timeouts, forwardHeight, scoreHeight);
    const int pushForwardTime =
        (height - forwardHeight) * Params().GetConsensus().nJposBlockSpacing;
    LogPrintMessage(
        "JPOS_Message:forwardHeight:%d,scoreHeight:%d,nCurrBlockHeight:%d,g_nTimeoutCount:%d,"
        "g_nPushForwardTime:%d\n",
        forwardHeight, scoreHeight, height, occasion.timeouts, pushForwardTime);
    LogPrintMessage("JPOS_Info:--------------------------------------------------------\n");
    LogPrintMessage(
        "JPOS_Message:start select masternode,nCurrHeight:%d,fTimeoutReselect:%s,"
        "g_nTimeoutCount:%d.\n",
        height, occasion.timeouts > 0 ? "true" : "false", occasion.timeouts);

    JposSelection selection{height, occasion.block->GetAncestor(scoreHeight)->nTime,
                            GetFullMasternodeData(*occasion.block)};
    JposLoop& loop = selection.loop;
    loop.nStartTimeMS = occasion.block->GetAncestor(forwardHeight)->GetBlockTime() * 1000;
    loop.nPushForwardTime = pushForwardTime;
    SelectMasterNodeByPayee(occasion.seats, occasion.kind, selection);
    if (occasion.seats < g_nMasternodeJPosCount && loop.nResult > 0) {
        SelectMasterNodeByPayee(g_nMasternodeJPosCount - occasion.seats, SELECT_BESIDE_OFFICIAL,
                                selection);
    }
    return loop;
}
