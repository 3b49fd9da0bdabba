#include "jpos/selection.h"

#include "consensus/chainparams.h"
#include "util/log.h"

CCriticalSection cs_jpos;
std::vector<JposProducer> g_vecResultMasternodes;
int64_t g_nStartNewLoopTimeMS = 0;
int g_nPushForwardTime = 0;
int g_nSelectMasterNodeRet = g_nSelectMasterNodeReset;
bool g_fReceiveBlock = false;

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
