// The masternode joins the entries, has the result signed, and publishes it.
#include "connections/connman.h"
#include "consensus/validation_state.h"
#include "masternode/local.h"
#include "masternode/signing.h"
#include "messages/mixingbroadcast.h"
#include "mixwell/server.h"
#include "net/timedata.h"
#include "primitives/txorder.h"
#include "util/log.h"

#include <algorithm>

namespace
{
// To the wallets that are still connected.
template <typename Body>
void SendToEntries(const std::vector<CUmbrixEntry>& entries, CConnman& connman, const char* command,
                   int32_t nSessionID, const Body& body)
{
    // ForNode runs the callback just for a peer that passes the filter, and its result is ignored:
    // a wallet that has left is passed over and the others still get the message. The session's
    // number goes ahead of the body.
    for (const CUmbrixEntry& entry : entries) {
        connman.ForNode(entry.addr, CConnman::NodeFullyConnected, [&](CNode* node) {
            connman.PushMessageWithVersionAndFlag(node, 0, 0, command, nSessionID, body);
            return true;
        });
    }
}
}  // namespace

void CMixwellServer::CheckPool(CConnman& connman)
{
    LogPrintCategory("mixwell", "CMixwellServer::CheckPool -- entries count %lu\n",
                     vecSessionEntries.size());
    // With three seats and two entries nothing happens; the third entry starts the joining. The
    // else lets one call take one step at most, so signatures are looked at in a later call.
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
    // The entries are appended to the member itself, so it must be empty when a session gets here.
    // CommitFinalTransaction later publishes this same object.
    for (const CUmbrixEntry& entry : vecSessionEntries) entry.AddTo(tx);
    // Sorting mixes the entries, so the order no longer shows which belong together. It must come
    // before the sending: wallets refuse an unsorted transaction, and their signatures cover the
    // outputs in this order.
    std::ranges::sort(tx.vin, CompareInputBIP69());
    std::ranges::sort(tx.vout, CompareOutputBIP69());
    LogPrintCategory("mixwell",
                     "CMixwellServer::CreateFinalTransaction -- finalMutableTransaction=%s",
                     tx.ToString());

    LogPrintCategory("mixwell",
                     "CMixwellServer::RelayFinalTransaction -- nSessionID: %d  nSessionDenom: %s\n",
                     nSessionID, DescribeDenom());
    SendToEntries(vecSessionEntries, connman, NetMsgType::UBFINALTX, nSessionID, tx);
    // From now on CheckPool waits for signatures and no longer counts entries.
    SetState(POOL_STATE_SIGNING);
}

void CMixwellServer::CommitFinalTransaction(CConnman& connman)
{
    CUmbrixBroadcastTx record;
    record.tx = finalMutableTransaction;
    LogPrintCategory("mixwell", "CMixwellServer::CommitFinalTransaction -- finalTransaction=%s",
                     record.tx.ToString());
    // The transaction has to be accepted here before it is signed for and announced. If it is not,
    // the wallets are told and the session is reset.
    if (CValidationState state; !AcceptMixingTransaction(state, record.tx, MixingOffer::OWN)) {
        LogPrintMessage(
            "CMixwellServer::CommitFinalTransaction -- AcceptToMemoryPool() error: Transaction "
            "not valid\n");
        RelayCompletedTransaction(POOL_MSG_INVALID_TX, connman);
        return SetNull();
    }

    LogPrintMessage("CMixwellServer::CommitFinalTransaction -- CREATING UBTX\n");
    // The masternode's outpoint and the time are filled in before GetSignedText is called for the
    // signature.
    record.masternodeVin = CTxIn(activeMasternode.GetCollateralOutpoint());
    record.sigTime = GetAdjustedTime();
    SignAndVerify("CUmbrixBroadcastTx::Sign", record.GetSignedText(),
                  activeMasternode.privKeyMasternode, activeMasternode.pubKeyMasternode,
                  record.vchSig);
    // The inventory message carries just a hash, and peers then ask for the record behind it. It
    // therefore has to be stored before it is announced.
    AddMixingBroadcast(record);

    LogPrintMessage("CMixwellServer::CommitFinalTransaction -- TRANSMITTING UBTX\n");
    connman.RelayInv(CInv(MSG_UBTX, record.tx.GetHash()), MIXING_MIN_PEER_VERSION);
    // This reads the entries and the session's number, so it comes before SetNull.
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
    // Serves success and failure alike; the message tells them apart. The conversion to int32_t
    // fixes its width on the wire at four bytes.
    SendToEntries(vecSessionEntries, connman, NetMsgType::UBCOMPLETE, nSessionID, int32_t{message});
}
