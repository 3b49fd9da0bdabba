// The masternode joins the entries, publishes the result, and charges collaterals.
#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "masternode/local.h"
#include "masternode/signing.h"
#include "mempool/txmempool.h"
#include "messages/mixingbroadcast.h"
#include "mixwell/server.h"
#include "net/timedata.h"
#include "primitives/txorder.h"
#include "util/log.h"
#include "validation/pool/accept.h"

#include <algorithm>

namespace
{
// The highest of a hundred lots that still charges.
constexpr int LAST_OFFENCE_LOT = 33;
constexpr int LAST_RANDOM_FEE_LOT = 10;

// To those who are still connected.
template <typename Body>
void SendToEntries(const std::vector<CUmbrixEntry>& entries, CConnman& connman, const char* command,
                   int32_t nSessionID, const Body& body)
{
    for (const CUmbrixEntry& entry : entries) {
        connman.ForNode(entry.addr, CConnman::NodeFullyConnected, [&](CNode* node) {
            connman.PushMessageWithVersionAndFlag(node, 0, 0, command, nSessionID, body);
            return true;
        });
    }
}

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

void CMixwellServer::CheckPool(CConnman& connman)
{
    LogPrintCategory("mixwell", "CMixwellServer::CheckPool -- entries count %lu\n",
                     vecSessionEntries.size());
    if (nState == POOL_STATE_ACCEPTING_ENTRIES && vecSessionEntries.size() == vecSeats.size()) {
        LogPrintCategory("mixwell", "CMixwellServer::CheckPool -- FINALIZE TRANSACTIONS\n");
        CreateFinalTransaction(connman);
    } else if (nState == POOL_STATE_SIGNING &&
               std::ranges::all_of(vecSessionEntries, &CUmbrixEntry::IsSigned)) {
        LogPrintCategory("mixwell", "CMixwellServer::CheckPool -- SIGNING\n");
        CommitFinalTransaction(connman);
    }
}

void CMixwellServer::CreateFinalTransaction(CConnman& connman)
{
    LogPrintCategory("mixwell",
                     "CMixwellServer::CreateFinalTransaction -- FINALIZE TRANSACTIONS\n");
    CMutableTransaction& tx = finalMutableTransaction;
    for (const CUmbrixEntry& entry : vecSessionEntries) entry.AddTo(tx);
    std::ranges::sort(tx.vin, CompareInputBIP69());
    std::ranges::sort(tx.vout, CompareOutputBIP69());
    LogPrintCategory("mixwell",
                     "CMixwellServer::CreateFinalTransaction -- finalMutableTransaction=%s",
                     tx.ToString());

    LogPrintCategory("mixwell",
                     "CMixwellServer::RelayFinalTransaction -- nSessionID: %d  nSessionDenom: %s\n",
                     nSessionID, DescribeDenom());
    SendToEntries(vecSessionEntries, connman, NetMsgType::UBFINALTX, nSessionID, tx);
    SetState(POOL_STATE_SIGNING);
}

void CMixwellServer::CommitFinalTransaction(CConnman& connman)
{
    CUmbrixBroadcastTx record;
    record.tx = finalMutableTransaction;
    LogPrintCategory("mixwell", "CMixwellServer::CommitFinalTransaction -- finalTransaction=%s",
                     record.tx.ToString());
    if (CValidationState state; !AcceptMixingTransaction(state, record.tx, MixingOffer::OWN)) {
        LogPrintMessage(
            "CMixwellServer::CommitFinalTransaction -- AcceptToMemoryPool() error: Transaction "
            "not valid\n");
        RelayCompletedTransaction(POOL_MSG_INVALID_TX, connman);
        return SetNull();
    }

    LogPrintMessage("CMixwellServer::CommitFinalTransaction -- CREATING UBTX\n");
    record.masternodeVin = CTxIn(activeMasternode.GetCollateralOutpoint());
    record.sigTime = GetAdjustedTime();
    SignAndVerify("CUmbrixBroadcastTx::Sign", record.GetSignedText(),
                  activeMasternode.privKeyMasternode, activeMasternode.pubKeyMasternode,
                  record.vchSig);
    AddMixingBroadcast(record);

    LogPrintMessage("CMixwellServer::CommitFinalTransaction -- TRANSMITTING UBTX\n");
    connman.RelayInv(CInv(MSG_UBTX, record.tx.GetHash()), MIXING_MIN_PEER_VERSION);
    RelayCompletedTransaction(POOL_MSG_TX_CREATED, connman);
    ChargeRandomFees(connman);
    LogPrintCategory("mixwell",
                     "CMixwellServer::CommitFinalTransaction -- COMPLETED -- RESETTING\n");
    SetNull();
}

void CMixwellServer::RelayCompletedTransaction(PoolMessage message, CConnman& connman) const
{
    LogPrintCategory(
        "mixwell",
        "CMixwellServer::RelayCompletedTransaction -- nSessionID: %d  nSessionDenom: %s\n",
        nSessionID, DescribeDenom());
    SendToEntries(vecSessionEntries, connman, NetMsgType::UBCOMPLETE, nSessionID, int32_t{message});
}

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
