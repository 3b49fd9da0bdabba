// What holding a session up costs its participants, and when the masternode gives it up.
#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "mixwell/server.h"
#include "util/log.h"
#include "validation/pool/accept.h"

namespace
{
// The highest of a hundred lots that still charges.
constexpr int LAST_OFFENCE_LOT = 33;
constexpr int LAST_RANDOM_FEE_LOT = 10;

void PublishCollateral(const char* caller, const CTransaction& txCollateral, CConnman& connman)
{
    CValidationState state;
    if (AcceptToMemoryPool(mempool, state, txCollateral, false, nullptr, false, true)) {
        connman.RelayTransaction(txCollateral);
    } else {
        LogPrintMessage("CMixwellServer::%s -- ERROR: AcceptToMemoryPool failed!\n", caller);
    }
}
}  // namespace

// Mixing pays no fee, so the miners get a collateral now and then.
void CMixwellServer::ChargeRandomFees(CConnman& connman) const
{
    for (const Seat& seat : vecSeats) {
        if (draw(100) > LAST_RANDOM_FEE_LOT) return;
        LogPrintMessage("CMixwellServer::ChargeRandomFees -- charging random fees, txCollateral=%s",
                        seat.txCollateral.ToString());
        PublishCollateral("ChargeRandomFees", seat.txCollateral, connman);
    }
}

std::vector<const CMixwellServer::Seat*> CMixwellServer::FindOffenders() const
{
    std::vector<const Seat*> offenders;
    for (const Seat& seat : vecSeats) {
        const CUmbrixEntry* entry = FindEntry(seat);
        const bool fNoEntry = nState == POOL_STATE_ACCEPTING_ENTRIES && !entry;
        const bool fUnsigned = nState == POOL_STATE_SIGNING && !entry->IsSigned();
        if (seat.fSentAway || !(fNoEntry || fUnsigned)) continue;
        LogPrintMessage(
            "CMixwellServer::ChargeFees -- found uncooperative node (didn't %s), found offence\n",
            fNoEntry ? "send transaction" : "sign");
        offenders.push_back(&seat);
    }
    return offenders;
}

// By lot, and the less likely the more have failed: then the fault may be this node's.
void CMixwellServer::ChargeFees(CConnman& connman) const
{
    if (draw(100) > LAST_OFFENCE_LOT) return;
    const std::vector<const Seat*> offenders = FindOffenders();
    const int nOffenders = static_cast<int>(offenders.size());
    const int nSeats = Params().MixwellMaxPoolTx();
    if (nOffenders == 0 || (nOffenders >= nSeats - 1 && draw(100) > LAST_OFFENCE_LOT) ||
        nOffenders >= nSeats) {
        return;
    }
    const CTransaction& txCollateral = offenders[draw(nOffenders)]->txCollateral;
    LogPrintMessage(
        "CMixwellServer::ChargeFees -- found uncooperative node (didn't %s transaction), charging "
        "fees: %s\n",
        nState == POOL_STATE_SIGNING ? "sign" : "send", txCollateral.ToString());
    PublishCollateral("ChargeFees", txCollateral, connman);
}

void CMixwellServer::CheckTimeout(CConnman& connman)
{
    queues.RemoveExpired();
    if (GetSnapshot().nState == POOL_STATE_IDLE) return;
    SessionLock lock(*this);
    if (!IsTimedOut(0)) return;
    ChargeFees(connman);
    SetNull();
}
