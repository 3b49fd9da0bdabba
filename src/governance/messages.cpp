// The three messages of governance, and the announcements and requests that lead to two of them.
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "consensus/chainparams.h"
#include "governance/manager.h"
#include "governance/record.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "messages/extensions.h"
#include "messages/itemrequests.h"
#include "messages/netfulfilled.h"
#include "messages/peerstate.h"
#include "net/bloom.h"
#include "serialize/streams.h"

#include <functional>

void RegisterGovernanceHandlers()
{
    RegisterMessageHandler(PeerService::GOVERNANCE,
                           {NetMsgType::MNGOVERNANCESYNC, NetMsgType::MNGOVERNANCEOBJECT,
                            NetMsgType::MNGOVERNANCEOBJECTVOTE},
                           std::bind_front(&CGovernanceManager::ProcessMessage, &governance));
    const auto have = [](const CInv& inv) { return !governance.ConfirmInventoryRequest(inv); };
    RegisterInventoryType(MSG_GOVERNANCE_OBJECT,
                          {have, std::bind_front(&CGovernanceManager::ServeObject, &governance)});
    RegisterInventoryType(MSG_GOVERNANCE_OBJECT_VOTE,
                          {have, std::bind_front(&CGovernanceManager::ServeVote, &governance)});
}

void CGovernanceManager::ProcessMessage(CNode* from, const std::string& command,
                                        CDataStream& payload, CConnman& connman)
{
    if (fLiteMode || !IsBlockchainSynced()) return;
    if (from->nVersion < MIN_GOVERNANCE_PEER_PROTO_VERSION) return;

    if (command == NetMsgType::MNGOVERNANCESYNC) {
        ProcessSyncRequest(from, payload, connman);
    } else if (command == NetMsgType::MNGOVERNANCEOBJECT) {
        ProcessObjectMessage(from, payload, connman);
    } else if (command == NetMsgType::MNGOVERNANCEOBJECTVOTE) {
        ProcessVoteMessage(from, payload, connman);
    }
}

void CGovernanceManager::ProcessSyncRequest(CNode* from, CDataStream& payload,
                                            CConnman& connman) const
{
    if (!IsFullySynced()) return;
    uint256 nProp;
    CBloomFilter filter;
    payload >> nProp >> filter;
    if (!filter.IsWithinSizeConstraints()) {
        LogPrintCategory("gobject", "MNGOVERNANCESYNC -- filter is too large, peer=%d\n", from->id);
        return PunishPeer(from->id, GOVERNANCE_PENALTY);
    }
    if (nProp.IsNull() &&
        !MayGive(*from, NetMsgType::MNGOVERNANCESYNC, Params().FulfilledExpireSeconds())) {
        LogPrintCategory("gobject", "MNGOVERNANCESYNC -- peer already asked me for the list\n");
        return;
    }
    Sync(from, nProp, filter, connman);
    LogPrintCategory("gobject",
                     "MNGOVERNANCESYNC -- syncing governance objects to our peer at %s\n",
                     from->addr.ToString());
}

void CGovernanceManager::ProcessObjectMessage(CNode* from, CDataStream& payload, CConnman& connman)
{
    CGovernanceObject object;
    payload >> object;
    const bool fRequested =
        itemRequests.Finish(from->id, CInv(MSG_GOVERNANCE_OBJECT, object.GetHash()));
    if (!IsMasternodeListSynced()) {
        LogPrintCategory("gobject", "MNGOVERNANCEOBJECT -- masternode list not synced\n");
        return;
    }
    const std::string strHash = object.GetHash().ToString();
    LogPrintCategory("gobject", "MNGOVERNANCEOBJECT -- Received object: %s\n", strHash);
    if (!fRequested) {
        LogPrintMessage("MNGOVERNANCEOBJECT -- Received unrequested object: %s\n", strHash);
        return;
    }
    LOCK2(cs_main, cs);
    ReceiveObject(from, object, connman);
}

void CGovernanceManager::ReceiveObject(CNode* from, const CGovernanceObject& object,
                                       CConnman& connman)
{
    const uint256& hash = object.GetHash();
    const auto logInvalid = [](const std::string& strError) {
        LogPrintMessage("MNGOVERNANCEOBJECT -- Governance object is invalid - %s\n", strError);
    };
    const auto logTooFast = [&](const char* when) {
        LogPrintMessage(
            "MNGOVERNANCEOBJECT -- masternode rate check failed%s - %s - (current block height %d) "
            "\n",
            when, hash.ToString(), nCachedBlockHeight);
    };

    if (!object.IsWellFormed()) {
        logInvalid("Malformed masternode input or signature");
        return Misbehaving(from->id, GOVERNANCE_PENALTY);
    }
    if (IsObjectKnown(hash)) {
        LogPrintCategory("gobject", "MNGOVERNANCEOBJECT -- Received already seen object: %s\n",
                         hash.ToString());
        return;
    }
    if (!mapMasternodeRateRecords.MayBeChecked(object)) return logTooFast("");

    const ObjectValidity validity = object.IsValidLocally(true);
    if ((validity || validity.state == ObjectValidity::MISSING_MASTERNODE) &&
        !mapMasternodeRateRecords.Check(object, true)) {
        return logTooFast(" (after signature verification)");
    }
    switch (validity.state) {
        case ObjectValidity::VALID:
            StoreObject(object, connman, from);
            break;
        case ObjectValidity::MISSING_MASTERNODE:
            ParkObject(from, object, validity.strError, connman);
            break;
        case ObjectValidity::MISSING_CONFIRMATIONS:
            AddPostponedObject(object);
            LogPrintMessage(
                "MNGOVERNANCEOBJECT -- Not enough fee confirmations for: %s, strError = %s\n",
                hash.ToString(), validity.strError);
            break;
        case ObjectValidity::OUT_OF_SIGHT:
            logInvalid(validity.strError);
            if (object.NeedsMasternode()) {
                mnodeman.AskForMN(from, object.GetMasternodeVin().prevout, connman);
            }
            break;
        case ObjectValidity::INVALID:
            logInvalid(validity.strError);
            // Other programs take more than ASCII, and an honest peer would be banned in the end.
            if (IsAsciiGovernanceData(object.GetDataAsHex())) {
                Misbehaving(from->id, GOVERNANCE_PENALTY);
            }
            break;
    }
}

void CGovernanceManager::ProcessVoteMessage(CNode* from, CDataStream& payload, CConnman& connman)
{
    CGovernanceVote vote;
    payload >> vote;
    // Another peer may have answered first.
    const bool fRequested =
        itemRequests.Finish(from->id, CInv(MSG_GOVERNANCE_OBJECT_VOTE, vote.GetHash())) &&
        !HaveVoteForHash(vote.GetHash());
    if (!IsMasternodeListSynced()) {
        LogPrintCategory("gobject", "MNGOVERNANCEOBJECTVOTE -- masternode list not synced\n");
        return;
    }
    LogPrintCategory("gobject", "MNGOVERNANCEOBJECTVOTE -- Received vote: %s\n", vote.ToString());
    if (!fRequested) {
        LogPrintCategory(
            "gobject",
            "MNGOVERNANCEOBJECTVOTE -- Received unrequested vote object: %s, hash: %s, "
            "peer = %d\n",
            vote.ToString(), vote.GetHash().ToString(), from->id);
        return;
    }

    CGovernanceException exception;
    if (ProcessVote(from, vote, exception, connman)) {
        LogPrintCategory("gobject", "MNGOVERNANCEOBJECTVOTE -- %s new\n",
                         vote.GetHash().ToString());
        masternodeSync.BumpStageTime("MNGOVERNANCEOBJECTVOTE");
        return;
    }
    LogPrintCategory("gobject", "MNGOVERNANCEOBJECTVOTE -- Rejected vote, error = %s\n",
                     exception.what());
    if (exception.GetNodePenalty() != 0 && IsFullySynced()) {
        PunishPeer(from->id, exception.GetNodePenalty());
    }
}

bool CGovernanceManager::ConfirmInventoryRequest(const CInv& inv) const
{
    if (!IsWinnersListSynced()) return false;
    const auto answer = [](bool fWanted, const char* reason) {
        LogPrintCategory("gobject",
                         "CGovernanceManager::ConfirmInventoryRequest %s, returning %s\n", reason,
                         fWanted ? "true" : "false");
        return fWanted;
    };
    LogPrintCategory("gobject", "CGovernanceManager::ConfirmInventoryRequest inv = %s\n",
                     inv.ToString());
    if (inv.type == MSG_GOVERNANCE_OBJECT) {
        LOCK(cs);
        if (IsObjectKnown(inv.hash)) return answer(false, "already have governance object");
    } else if (inv.type == MSG_GOVERNANCE_OBJECT_VOTE) {
        if (HaveVoteForHash(inv.hash)) return answer(false, "already have governance vote");
    } else {
        return answer(false, "unknown type");
    }
    return answer(true, "reached end");
}

bool CGovernanceManager::ServeObject(const CInv& inv, CNode* to, CConnman& connman) const
{
    LogPrintCategory("net", "ProcessGetData -- MSG_GOVERNANCE_OBJECT: inv = %s\n", inv.ToString());
    LOCK(cs);
    const CGovernanceObject* object = FindServableObject(inv.hash);
    LogPrintCategory("net", "ProcessGetData -- MSG_GOVERNANCE_OBJECT: topush = %d, inv = %s\n",
                     object ? 1 : 0, inv.ToString());
    if (!object) return false;
    connman.PushMessageWithVersionAndFlag(to, 0, 0, NetMsgType::MNGOVERNANCEOBJECT, *object);
    return true;
}

bool CGovernanceManager::ServeVote(const CInv& inv, CNode* to, CConnman& connman) const
{
    LOCK(cs);
    const CGovernanceVote* vote = FindVote(inv.hash);
    if (!vote) return false;
    LogPrintCategory("net", "ProcessGetData -- pushing: inv = %s\n", inv.ToString());
    connman.PushMessageWithVersionAndFlag(to, 0, 0, NetMsgType::MNGOVERNANCEOBJECTVOTE, *vote);
    return true;
}
