#include "validation/turn.h"

#include "consensus/heights.h"
#include "keys/destination.h"
#include "primitives/block.h"
#include "validation/producers.h"

const char* FindTurnFault(const CKeyID& signer, const CBlockHeader& header, int height,
                          const JposLoop& loop)
{
    if (loop.producers.empty()) {
        return loop.nResult == g_nSelectMasterNodeReset ? nullptr : "bad-mnSize";
    }
    const int seat = loop.SeatOf(loop.SlotAt(header.nTime));
    if (seat < 0) return "bad-index";
    const JposProducer& producer = loop.producers[seat];
    if (producer.strKeyID != signer.ToString()) return "bad-blockaddress";
    const bool tooYoung = header.nNonce <= uint32_t(g_nMasternodeCanBeSelectedTime);
    if (tooYoung || header.nNonce > getCanbeSelectTime(producer, height)) return "bad-nNonce";
    return nullptr;
}
