#include "mixwell/client.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/node.h"
#include "connections/role.h"
#include "consensus/chainparams.h"
#include "messages/mixingbroadcast.h"
#include "util/log.h"
#include "util/translation.h"
#include "wallet/wallet.h"

CMixwellClient mixwellClient;

namespace
{
// The masternode gets so much longer than it gives itself.
constexpr int64_t LAG_MILLIS = 10000;
// How long a failure is shown before the next attempt.
constexpr int64_t PAUSE_MILLIS = 10000;

bool IsInBounds(const char* tag, const char* field, int32_t value, int32_t last)
{
    if (value >= 0 && value <= last) return true;
    LogPrintCategory("mixwell", "%s -- %s is out of bounds: %d\n", tag, field, value);
    return false;
}
}  // namespace

bool CMixwellClient::IsCurrentMixingMasternode(const CService& addr) const
{
    const std::optional<MixingMasternode> masternode = GetSnapshot().masternode;
    return masternode && masternode->addr == addr;
}

void CMixwellClient::ProcessMessage(CNode* from, const std::string& command, CDataStream& payload,
                                    CConnman& connman)
{
    if (fMasterNode || fLiteMode || !IsBlockchainSynced()) return;
    if (command == NetMsgType::UBQUEUE) return ProcessQueue(*from, payload, connman);

    SessionLock lock(*this);
    if (command == NetMsgType::UBSTATUSUPDATE) {
        ProcessStatusUpdate(*from, payload);
    } else if (command == NetMsgType::UBFINALTX) {
        ProcessFinalTransaction(*from, payload, connman);
    } else if (command == NetMsgType::UBCOMPLETE) {
        ProcessCompletion(*from, payload);
    }
}

void CMixwellClient::ProcessQueue(CNode& from, CDataStream& payload, CConnman& connman)
{
    const COutPoint inUse = GetSnapshot().masternode.value_or(MixingMasternode()).outpoint;
    const auto ready = queues.Receive(from, payload, connman, inUse);
    if (!ready) return;

    SessionLock lock(*this);
    if (!infoMixingMasternode) return;
    if (infoMixingMasternode->addr != ready->addr) {
        LogPrintMessage(
            "UBQUEUE -- message doesn't match current Masternode: infoMixingMasternode=%s, "
            "addr=%s\n",
            infoMixingMasternode->addr.ToString(), ready->addr.ToString());
        return;
    }
    // Another peer could replay that of an earlier session: the entry would come too soon, and its
    // refusal would leave the client's seat to be charged.
    if (nState != POOL_STATE_QUEUE || !IsFromMasternode(from)) return;
    LogPrintCategory("mixwell", "UBQUEUE -- Mixwell queue (%s) is ready on masternode %s\n",
                     ready->queue.ToString(), ready->addr.ToString());
    SubmitDenominate(from, connman);
}

bool CMixwellClient::IsFromMasternode(const CNode& from) const
{
    return infoMixingMasternode && infoMixingMasternode->addr == CService(from.addr);
}

bool CMixwellClient::IsForSession(const char* tag, int nMsgSessionID) const
{
    if (nMsgSessionID == nSessionID) return true;
    LogPrintCategory("mixwell",
                     "%s -- message doesn't match current Mixwell session: nSessionID: %d  "
                     "nMsgSessionID: %d\n",
                     tag, nSessionID, nMsgSessionID);
    return false;
}

void CMixwellClient::ProcessStatusUpdate(const CNode& from, CDataStream& payload)
{
    const char* const tag = "UBSTATUSUPDATE";
    if (!SpeaksMixing(from, tag) || !IsFromMasternode(from)) return;
    MixingStatusUpdate update;
    payload >> update;
    LogPrintCategory("mixwell",
                     "UBSTATUSUPDATE -- nMsgSessionID %d  nMsgState: %d  nEntriesCount: %d  "
                     "nMsgStatusUpdate: %d  nMsgMessageID %d\n",
                     update.nSessionID, update.nState, nEntriesCount, update.nStatusUpdate,
                     update.nMessageID);
    if (!IsInBounds(tag, "nMsgState", update.nState, POOL_STATE_SUCCESS) ||
        !IsInBounds(tag, "nMsgStatusUpdate", update.nStatusUpdate, STATUS_UPDATE_ACCEPTED) ||
        !IsInBounds(tag, "nMsgMessageID", update.nMessageID, POOL_MSG_ENTRIES_ADDED)) {
        return;
    }
    LogPrintCategory("mixwell", "UBSTATUSUPDATE -- GetMessageByID: %s\n",
                     CMixwell::GetMessageByID(PoolMessage{update.nMessageID}));
    if (!CheckPoolStateUpdate(update)) {
        LogPrintCategory("mixwell", "UBSTATUSUPDATE -- CheckPoolStateUpdate failed\n");
    }
}

bool CMixwellClient::CheckPoolStateUpdate(const MixingStatusUpdate& update)
{
    const std::string message = CMixwell::GetMessageByID(PoolMessage{update.nMessageID});
    SetAutoStatus(_("Masternode:") + " " + message);
    if (update.nStatusUpdate == STATUS_UPDATE_REJECTED) {
        LogPrintMessage(
            "CMixwellClient::CheckPoolStateUpdate -- entry is rejected by Masternode\n");
        FailSession(message);
        return true;
    }
    if (update.nState != nState) return false;

    if (nState == POOL_STATE_QUEUE && nSessionID == 0 && update.nSessionID != 0) {
        nSessionID = update.nSessionID;
        nTimeLastStep = clock();
        LogPrintMessage("CMixwellClient::CheckPoolStateUpdate -- set nSessionID to %d\n",
                        nSessionID);
        return true;
    }
    // A count that went up and down would keep the coins frozen for ever.
    if (nState == POOL_STATE_ACCEPTING_ENTRIES && update.nEntriesCount > nEntriesCount &&
        update.nEntriesCount <= Params().MixwellMaxPoolTx()) {
        nEntriesCount = update.nEntriesCount;
        nTimeLastStep = clock();
        fEntryAccepted = true;
        LogPrintMessage("CMixwellClient::CheckPoolStateUpdate -- new entry accepted!\n");
        return true;
    }
    return false;
}

void CMixwellClient::ProcessFinalTransaction(CNode& from, CDataStream& payload, CConnman& connman)
{
    if (!SpeaksMixing(from, "UBFINALTX") || !IsFromMasternode(from)) return;
    int32_t nMsgSessionID;
    CTransaction txFinal;
    payload >> nMsgSessionID >> txFinal;
    if (!IsForSession("UBFINALTX", nMsgSessionID) || nState != POOL_STATE_ACCEPTING_ENTRIES) return;
    LogPrintCategory("mixwell", "UBFINALTX -- txNew %s", txFinal.ToString());
    if (!SignFinalTransaction(txFinal, from, connman)) EndSession();
}

void CMixwellClient::ProcessCompletion(const CNode& from, CDataStream& payload)
{
    const char* const tag = "UBCOMPLETE";
    if (!SpeaksMixing(from, tag) || !infoMixingMasternode) return;
    if (!IsFromMasternode(from)) {
        LogPrintCategory("mixwell",
                         "UBCOMPLETE -- message doesn't match current Masternode: "
                         "infoMixingMasternode=%s  addr=%s\n",
                         infoMixingMasternode->addr.ToString(), from.addr.ToString());
        return;
    }
    int32_t nMsgSessionID, nMsgMessageID;
    payload >> nMsgSessionID >> nMsgMessageID;
    if (!IsInBounds(tag, "nMsgMessageID", nMsgMessageID, POOL_MSG_ENTRIES_ADDED) ||
        !IsForSession(tag, nMsgSessionID)) {
        return;
    }
    LogPrintCategory("mixwell", "UBCOMPLETE -- nMsgSessionID %d  nMsgMessageID %d (%s)\n",
                     nMsgSessionID, nMsgMessageID,
                     CMixwell::GetMessageByID(PoolMessage{nMsgMessageID}));
    CompletedTransaction(PoolMessage{nMsgMessageID});
}

void CMixwellClient::CompletedTransaction(PoolMessage nMessageID)
{
    const bool fSuccess = nMessageID == POOL_MSG_TX_CREATED;
    LogPrintMessage("CompletedTransaction -- %s\n", fSuccess ? "success" : "error");
    if (fSuccess) nLastSuccessBlock = nCachedBlockHeight.load();
    EndSession();
    strLastPoolMessage = CMixwell::GetMessageByID(nMessageID);
}

void CMixwellClient::EndSession()
{
    UnfreezeCoins();
    sessionKeys.ReturnAll();
    nEntriesCount = 0;
    fEntryAccepted = false;
    infoMixingMasternode.reset();
    SetNull();
}

void CMixwellClient::FailSession(const std::string& reason)
{
    EndSession();
    SetState(POOL_STATE_ERROR);
    strLastPoolMessage = reason;
}

void CMixwellClient::UnfreezeCoins()
{
    SessionLock lock(*this);
    for (const COutPoint& outpoint : vecFrozenOutpoints)
        pwalletMain->setFrozenCoins.erase(outpoint);
    vecFrozenOutpoints.clear();
}

void CMixwellClient::ResetPool()
{
    SessionLock lock(*this);
    nLastSuccessBlock = 0;
    txSessionCollateral = CMutableTransaction();
    vecMasternodesUsed.clear();
    EndSession();
}

void CMixwellClient::CheckTimeout()
{
    queues.RemoveExpired();
    if (GetSnapshot().nState == POOL_STATE_IDLE) return;

    SessionLock lock(*this);
    if (nState == POOL_STATE_ERROR) {
        LogPrintCategory("mixwell",
                         "CMixwellClient::CheckTimeout -- Pool error -- Running CheckPool\n");
        if (clock() - nTimeLastStep < PAUSE_MILLIS) return;
        LogPrintCategory("mixwell", "CMixwellClient::CheckPool -- timeout, RESETTING\n");
        EndSession();
    } else if (IsTimedOut(LAG_MILLIS)) {
        FailSession(_("Session timed out."));
    }
}

void CMixwellClient::UpdatedBlockTip(const CBlockIndex* tip)
{
    nCachedBlockHeight = tip->nHeight;
    LogPrintCategory("mixwell", "CMixwellClient::UpdatedBlockTip -- nCachedBlockHeight: %d\n",
                     tip->nHeight);
    if (!fLiteMode && IsMasternodeListSynced()) NewBlock();
    CheckMixingBroadcasts(tip->nHeight);
}

void CMixwellClient::NewBlock()
{
    constexpr int64_t LEAST_SECONDS = 10;
    const int64_t now = GetSteadyTime();
    if (now - nTimeLastNewBlock < LEAST_SECONDS) return;
    nTimeLastNewBlock = now;
    LogPrintCategory("mixwell", "CMixwellClient::NewBlock\n");
    CheckTimeout();
}

MixingSnapshot CMixwellClient::MakeSnapshot() const
{
    MixingSnapshot now = CMixwellBase::MakeSnapshot();
    now.masternode = infoMixingMasternode;
    now.nEntriesCount = nEntriesCount;
    now.fEntryAccepted = fEntryAccepted;
    now.strLastPoolMessage = strLastPoolMessage;
    return now;
}
