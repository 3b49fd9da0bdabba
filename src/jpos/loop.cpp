#include "jpos/loop.h"

#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "keys/destination.h"
#include "primitives/block.h"
#include "util/log.h"
#include "util/strencodings.h"

#include <algorithm>

static int64_t SlotSeconds()
{
    return Params().GetConsensus().nJposBlockSpacing;
}

CKeyID JposProducer::GetKeyID() const
{
    CKeyID id;
    std::vector<unsigned char> bytes = ParseHex(strKeyID);
    bytes.resize(id.size());
    std::reverse_copy(bytes.begin(), bytes.end(), id.begin());
    return id;
}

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
    return (height - producer.nLockedTxHeight) * SlotSeconds();
}

int64_t JposLoop::SlotAt(int64_t seconds) const
{
    return (seconds - nStartTimeMS / 1000 - nPushForwardTime) / SlotSeconds() - 1;
}

int64_t JposLoop::SlotStartMS(int64_t slot) const
{
    return nStartTimeMS + (nPushForwardTime + (slot + 1) * SlotSeconds()) * 1000;
}

const char* JposLoop::FindFault(const CKeyID& signer, const CBlockHeader& header, int height) const
{
    if (producers.empty()) return nResult == g_nSelectMasterNodeReset ? nullptr : "bad-mnSize";
    const int seat = SeatOf(SlotAt(header.nTime));
    if (seat < 0) return "bad-index";
    const JposProducer& producer = producers[seat];
    if (producer.strKeyID != signer.ToString()) return "bad-blockaddress";
    const bool tooYoung = header.nNonce <= uint32_t(g_nMasternodeCanBeSelectedTime);
    if (tooYoung || header.nNonce > getCanbeSelectTime(producer, height)) return "bad-nNonce";
    return nullptr;
}
