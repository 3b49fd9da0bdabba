// The command "gobject", and its subcommands that make and publish governance objects.
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "consensus/heights.h"
#include "consensus/superblocks.h"
#include "governance/manager.h"
#include "governance/proposal.h"
#include "governance/triggers.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "net/timedata.h"
#include "rpc/caller.h"
#include "rpc/commands/governance/governance.h"
#include "rpc/commands/node/connman.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/commands/wallet/payment.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/money.h"
#include "wallet/masternode.h"
#include "wallet/wallet.h"

#include <boost/lexical_cast.hpp>

#include <stdexcept>

void RequireGobjectUsage(bool fCorrect, const char* usage)
{
    if (fCorrect) return;
    throw JSONRPCError(RPC_INVALID_PARAMETER,
                       tinyformat::format("Correct usage is 'gobject %s'", usage));
}

namespace
{

// Refuses what no peer would take, before anything is paid for it.
const std::string& DataFromValue(const UniValue& value)
{
    const std::string& data = value.get_str();
    if (data.size() > MAX_GOVERNANCE_DATA_SIZE) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           tinyformat::format("Object data exceeds %d hexadecimal characters",
                                              MAX_GOVERNANCE_DATA_SIZE));
    }
    if (!IsAsciiGovernanceData(data)) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "Object data must be ASCII, write other characters as \\uXXXX");
    }
    return data;
}

void RequireValidProposal(const CGovernanceObject& proposal)
{
    CProposalValidator validator(proposal.GetDataAsHex());
    if (validator.Validate()) return;
    throw JSONRPCError(RPC_INVALID_PARAMETER,
                       "Invalid proposal data, error messages:" + validator.GetErrorMessages());
}

// Refuses a valid one that is hopeless, before its fee is burnt.
void RequirePayableProposal(const CGovernanceObject& proposal)
{
    const UniValue attributes = proposal.GetJSONObject();
    const int height = GetNextSuperblockHeight(g_nChainHeight);
    const int64_t time =
        GetAdjustedTime() + int64_t{height - g_nChainHeight} * g_nAdjacentBlockInterval;
    const CAmount limit = GetSuperblockPaymentsLimit(height);
    if (attributes["end_epoch"].get_int64() >= time &&
        attributes["payment_amount"].get_real() <= static_cast<double>(limit) / COIN) {
        return;
    }
    throw JSONRPCError(
        RPC_INVALID_PARAMETER,
        tinyformat::format("The next superblock cannot pay the proposal: it comes at %d or later "
                           "(end_epoch) and pays %s at most (payment_amount)",
                           time, FormatMoney(limit)));
}

void RequirePayableTrigger(const CGovernanceObject& trigger)
{
    const std::string obstacle = FindTriggerObstacle(trigger, g_nChainHeight);
    if (obstacle.empty()) return;
    throw JSONRPCError(RPC_INVALID_PARAMETER, "The trigger can never be paid: " + obstacle);
}

// From <parent-hash> <revision> <time> <data-hex>.
CGovernanceObject ObjectFromParams(const UniValue& params, const char* parentName,
                                   const uint256& feeTxid)
{
    const uint256 parent =
        params[1].get_str() == "0" ? uint256() : ParseHashV(params[1], parentName);
    const std::string& strRevision = params[2].get_str();
    const std::string& strTime = params[3].get_str();
    const auto revision = boost::lexical_cast<int32_t>(strRevision);
    const auto time = boost::lexical_cast<int64_t>(strTime);
    CGovernanceObject object(parent, revision, time, feeTxid, DataFromValue(params[4]));
    if (object.GetObjectType() == GOVERNANCE_OBJECT_PROPOSAL) RequireValidProposal(object);
    return object;
}

UniValue NotValidError(const CGovernanceObject& object, const ObjectValidity& validity)
{
    return JSONRPCError(RPC_INTERNAL_ERROR, "Governance object is not valid - " +
                                                object.GetHash().ToString() + " - " +
                                                validity.strError);
}

UniValue Check(const UniValue& params)
{
    RequireGobjectUsage(params.size() == 2, "check <data-hex>");
    const CGovernanceObject object(uint256(), 1, GetAdjustedTime(), uint256(),
                                   DataFromValue(params[1]));
    if (object.GetObjectType() != GOVERNANCE_OBJECT_PROPOSAL) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "Invalid object type, only proposals can be validated");
    }
    RequireValidProposal(object);
    UniValue result(UniValue::VOBJ);
    PushKey(result, "Object status", "OK");
    return result;
}

uint256 PayFee(const CGovernanceObject& proposal)
{
    LOCK2(cs_main, pwalletMain->cs_wallet);
    CWalletTx wtx;
    // A wallet that is unlocked for mixing only could sign this too.
    if (pwalletMain->IsLocked() ||
        !GetBudgetSystemCollateralTX(*pwalletMain, wtx, proposal.GetHash(),
                                     proposal.GetMinCollateralFee(), false)) {
        throw JSONRPCError(
            RPC_INTERNAL_ERROR,
            "Error making collateral transaction for governance object. Please check "
            "your wallet balance and make sure your wallet is unlocked.");
    }
    EnsureRPCCallerWaits();
    CReserveKey reservekey(pwalletMain);
    if (!CommitPayment(wtx, reservekey, false)) {
        throw JSONRPCError(RPC_INTERNAL_ERROR, PAYMENT_REJECTED);
    }
    return wtx.GetHash();
}

UniValue Prepare(const UniValue& params)
{
    EnsureWalletIsAvailable(false);
    RequireGobjectUsage(params.size() == 5, "prepare <parent-hash> <revision> <time> <data-hex>");
    const CGovernanceObject object = ObjectFromParams(params, "fee-txid, parameter 1", uint256());
    if (object.NeedsMasternode()) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "Trigger and watchdog objects need not be prepared (however only "
                           "masternodes can create them)");
    }
    const ObjectValidity validity = object.IsValidLocally(false);
    if (!validity) throw NotValidError(object, validity);
    RequirePayableProposal(object);
    return PayFee(object).ToString();
}

void LogRejection(const std::string& reason)
{
    LogPrintMessage("gobject(submit) -- Object submission rejected because %s\n", reason);
}

[[noreturn]] void RejectAsNotValid(const CGovernanceObject& object, const ObjectValidity& validity)
{
    LogRejection("object is not valid - hash = " + object.GetHash().ToString() +
                 ", strError = " + validity.strError);
    throw NotValidError(object, validity);
}

// A signature that is no good shows when the object is checked.
void SignAsMasternode(CGovernanceObject& object)
{
    const COutPoint collateral = activeMasternode.GetCollateralOutpoint();
    if (!mnodeman.Has(collateral)) {
        LogRejection("node is not a masternode");
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "Only valid masternodes can submit this type of object");
    }
    object.SetMasternodeVin(collateral);
    object.Sign(activeMasternode.privKeyMasternode, activeMasternode.pubKeyMasternode);
}

void Publish(const CGovernanceObject& object, CConnman& connman)
{
    // Under one lock, so that the block which completes the confirmations cannot be missed.
    LOCK(cs_main);
    const ObjectValidity validity = object.IsValidLocally(true);
    const bool fWaits = validity.state == ObjectValidity::MISSING_CONFIRMATIONS;
    if (!validity && !fWaits) RejectAsNotValid(object, validity);

    const std::string strHash = object.GetHash().ToString();
    if (!governance.MasternodeRateCheck(object)) {
        LogRejection("of rate check failure - hash = " + strHash);
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Object creation rate limit exceeded");
    }
    LogPrintMessage("gobject(submit) -- Adding locally created governance object - %s\n", strHash);
    if (fWaits) {
        governance.AddPostponedObject(object);
        object.Relay(connman);
    } else if (const ObjectValidity added = governance.AddGovernanceObject(object, connman);
               !added) {
        RejectAsNotValid(object, added);
    }
}

UniValue Submit(const UniValue& params)
{
    const bool fHasFee = params.size() == 6;
    RequireGobjectUsage(fHasFee || params.size() == 5,
                        "submit <parent-hash> <revision> <time> <data-hex> <fee-txid>");
    if (!IsBlockchainSynced()) {
        throw JSONRPCError(
            RPC_CLIENT_IN_INITIAL_DOWNLOAD,
            "Must wait for client to sync with masternode network. Try again in a minute or so.");
    }
    const uint256 feeTxid = fHasFee ? ParseHashV(params[5], "fee-txid, parameter 6") : uint256();
    CGovernanceObject object = ObjectFromParams(params, "parent object hash, parameter 2", feeTxid);
    if (object.NeedsMasternode()) {
        SignAsMasternode(object);
        if (object.GetObjectType() == GOVERNANCE_OBJECT_TRIGGER) RequirePayableTrigger(object);
    } else if (!fHasFee) {
        LogRejection("fee tx not provided");
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "The fee-txid parameter must be included to submit this type of object");
    }
    Publish(object, EnsureConnman());
    return object.GetHash().ToString();
}

UniValue Deserialize(const UniValue& params)
{
    RequireGobjectUsage(params.size() == 2, "deserialize <data-hex>");
    UniValue document;
    if (!document.read(DecodeGovernanceData(params[1].get_str()).c_str())) document.setNull();
    return document.write();
}

UniValue Count(const UniValue&)
{
    return governance.ToString();
}

struct Subcommand {
    const char* word;
    UniValue (*run)(const UniValue& params);
    const char* description;
};

constexpr Subcommand SUBCOMMANDS[] = {
    {"check", Check, "Validate governance object data (proposal only)"},
    {"prepare", Prepare,
     "Burn 5 KOVA for good and prepare governance object by signing and creating tx"},
    {"submit", Submit, "Submit governance object to network"},
    {"deserialize", Deserialize, "Deserialize governance object from hex string to JSON"},
    {"count", Count, "Count governance objects and votes"},
    {"get", GobjectGet, "Get governance object by hash"},
    {"getvotes", GobjectGetVotes,
     "Get all votes for a governance object hash (including old votes)"},
    {"getcurrentvotes", GobjectGetCurrentVotes,
     "Get only current (tallying) votes for a governance object hash (does not include old votes)"},
    {"list", GobjectList, "List governance objects (can be filtered by signal and/or object type)"},
    {"diff", GobjectList, "List differences since last diff"},
    {"vote-alias", GobjectVoteAlias,
     "Vote on a governance object by masternode alias (using masternode.conf setup)"},
    {"vote-conf", GobjectVoteConf,
     "Vote on a governance object by masternode configured in kova.conf"},
    {"vote-many", GobjectVoteMany,
     "Vote on a governance object by all masternodes (using masternode.conf setup)"},
};

UniValue gobject(const UniValue& params, bool fHelp)
{
    if (!fHelp && !params.empty()) {
        for (const Subcommand& subcommand : SUBCOMMANDS) {
            if (params[0].get_str() == subcommand.word) return subcommand.run(params);
        }
    }
    std::string help =
        "gobject \"command\"...\n"
        "Manage governance objects\n"
        "\nAvailable commands:\n";
    for (const Subcommand& subcommand : SUBCOMMANDS) {
        help += tinyformat::format("  %-19s- %s\n", subcommand.word, subcommand.description);
    }
    throw std::runtime_error(
        help +
        "\nVotes alone do not pay a proposal: a masternode must submit a trigger that lists its "
        "payment for the next superblock, and the trigger needs votes for funding of its own. "
        "Nothing is paid while superblocks are switched off.\n");
}

const CRPCCommand commands[] = {
    {"kova", "gobject", gobject, true},
};
const RPCCommandRegistration registration(commands);

}  // namespace
