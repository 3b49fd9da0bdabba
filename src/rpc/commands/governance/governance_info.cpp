// The commands that show governance objects, their votes and the parameters of the budget.
#include "chain/chain.h"
#include "consensus/blockspacing.h"
#include "consensus/chainparams.h"
#include "consensus/superblocks.h"
#include "governance/manager.h"
#include "rpc/commands/governance/governance.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/money.h"
#include "util/time.h"

#include <boost/lexical_cast.hpp>

#include <map>
#include <stdexcept>

namespace
{

void PushCounts(UniValue& json, const CGovernanceObject& object, vote_signal_enum_t signal)
{
    PushKey(json, "AbsoluteYesCount", object.GetAbsoluteYesCount(signal));
    PushKey(json, "YesCount", object.GetYesCount(signal));
    PushKey(json, "NoCount", object.GetNoCount(signal));
    PushKey(json, "AbstainCount", object.GetAbstainCount(signal));
}

void PushAllCounts(UniValue& json, const CGovernanceObject& object)
{
    for (const auto& [key, signal] : {std::pair("FundingResult", VOTE_SIGNAL_FUNDING),
                                      std::pair("ValidResult", VOTE_SIGNAL_VALID),
                                      std::pair("DeleteResult", VOTE_SIGNAL_DELETE),
                                      std::pair("EndorsedResult", VOTE_SIGNAL_ENDORSED)}) {
        UniValue counts(UniValue::VOBJ);
        PushCounts(counts, object, signal);
        PushKey(json, key, counts);
    }
}

// A list shows the votes on funding only.
UniValue Describe(const CGovernanceObject& object, bool fInFull)
{
    UniValue json(UniValue::VOBJ);
    PushKey(json, "DataHex", object.GetDataAsHex());
    PushKey(json, "DataString", object.GetDataAsString());
    PushKey(json, "Hash", object.GetHash().ToString());
    PushKey(json, "CollateralHash", object.GetCollateralHash().ToString());
    PushKey(json, "ObjectType", object.GetObjectType());
    PushKey(json, "CreationTime", object.GetCreationTime());
    if (object.GetMasternodeVin() != CTxIn()) {
        PushKey(json, "SigningMasternode", object.GetMasternodeVin().prevout.ToStringShort());
    }
    if (fInFull) {
        PushAllCounts(json, object);
    } else {
        PushCounts(json, object, VOTE_SIGNAL_FUNDING);
    }
    const ObjectValidity validity = object.IsValidLocally(false);
    PushKey(json, fInFull ? "fLocalValidity" : "fBlockchainValidity", bool(validity));
    PushKey(json, "IsValidReason", validity.strError);
    PushKey(json, "fCachedValid", object.IsSetCachedValid());
    PushKey(json, "fCachedFunding", object.IsSetCachedFunding());
    PushKey(json, "fCachedDelete", object.IsSetCachedDelete());
    PushKey(json, "fCachedEndorsed", object.IsSetCachedEndorsed());
    return json;
}

template <typename Votes>
UniValue ListVotes(const Votes& votes)
{
    UniValue json(UniValue::VOBJ);
    for (const CGovernanceVote& vote : votes) {
        PushKey(json, vote.GetHash().ToString(), vote.ToString());
    }
    return json;
}

// The caller holds governance's lock.
const CGovernanceObject& FindOrFail(const uint256& hash, const char* error)
{
    const CGovernanceObject* object = governance.FindGovernanceObject(hash);
    if (!object) throw JSONRPCError(RPC_INVALID_PARAMETER, error);
    return *object;
}

UniValue getgovernanceinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getgovernanceinfo\n"
            "Returns an object containing governance parameters.\n"
            "\nResult:\n"
            "{\n"
            "  \"governanceminquorum\": xxxxx,           (numeric) the absolute minimum number of "
            "votes needed to trigger a governance action\n"
            "  \"masternodewatchdogmaxseconds\": xxxxx,  (numeric) sentinel watchdog expiration "
            "time in seconds\n"
            "  \"proposalfee\": xxx.xx,                  (numeric) the fee that a proposal burns\n"
            "  \"superblockcycle\": xxxxx,               (numeric) the number of blocks between "
            "superblocks\n"
            "  \"lastsuperblock\": xxxxx,                (numeric) the height of the last "
            "superblock\n"
            "  \"nextsuperblock\": xxxxx                 (numeric) the height of the next "
            "superblock\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getgovernanceinfo", "") + HelpExampleRpc("getgovernanceinfo", ""));
    }
    const Consensus::Params& consensus = Params().GetConsensus();
    const int height = g_nChainHeight;

    UniValue result(UniValue::VOBJ);
    PushKey(result, "governanceminquorum", consensus.nGovernanceQuorum);
    PushKey(result, "masternodewatchdogmaxseconds", GOVERNANCE_WATCHDOG_EXPIRATION_TIME);
    PushKey(result, "proposalfee", ValueFromAmount(GOVERNANCE_PROPOSAL_FEE_TX));
    PushKey(result, "superblockcycle", ConvertSuperblockCycle(height));
    PushKey(result, "lastsuperblock", GetLastSuperblockHeight(height));
    PushKey(result, "nextsuperblock", GetNextSuperblockHeight(height));
    return result;
}

UniValue getsuperblockbudget(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "getsuperblockbudget index\n"
            "\nReturns the most that the superblock at a height may pay.\n"
            "\nArguments:\n"
            "1. index         (numeric, required) The block height\n"
            "\nResult:\n"
            "\"n\"              (string) The limit in coins, 0.00 where there is no superblock\n"
            "\nExamples:\n" +
            HelpExampleCli("getsuperblockbudget", "1000") +
            HelpExampleRpc("getsuperblockbudget", "1000"));
    }
    const int height = params[0].get_int();
    if (height < 0) throw JSONRPCError(RPC_INVALID_PARAMETER, "Block height out of range");
    return FormatMoney(GetSuperblockPaymentsLimit(height));
}

const CRPCCommand commands[] = {
    {"kova", "getgovernanceinfo", getgovernanceinfo, true},
    {"kova", "getsuperblockbudget", getsuperblockbudget, true, {.json = At(0)}},
};
const RPCCommandRegistration registration(commands);

}  // namespace

UniValue GobjectList(const UniValue& params)
{
    static const std::map<std::string, bool (CGovernanceObject::*)() const> FLAGS = {
        {"valid", &CGovernanceObject::IsSetCachedValid},
        {"funding", &CGovernanceObject::IsSetCachedFunding},
        {"delete", &CGovernanceObject::IsSetCachedDelete},
        {"endorsed", &CGovernanceObject::IsSetCachedEndorsed},
        {"all", nullptr},
    };
    static const std::map<std::string, int32_t> TYPES = {
        {"proposals", GOVERNANCE_OBJECT_PROPOSAL},
        {"triggers", GOVERNANCE_OBJECT_TRIGGER},
        {"watchdogs", GOVERNANCE_OBJECT_WATCHDOG},
        {"all", GOVERNANCE_OBJECT_UNKNOWN},
    };
    RequireGobjectUsage(params.size() <= 3, "[list|diff] ( signal type )");
    const auto flag = FLAGS.find(params.size() > 1 ? params[1].get_str() : "valid");
    if (flag == FLAGS.end()) {
        return "Invalid signal, should be 'valid', 'funding', 'delete', 'endorsed' or 'all'";
    }
    const auto type = TYPES.find(params.size() > 2 ? params[2].get_str() : "all");
    if (type == TYPES.end()) {
        return "Invalid type, should be 'proposals', 'triggers', 'watchdogs' or 'all'";
    }

    LOCK(governance.cs);
    const int64_t lastListed = governance.ExchangeLastDiffTime(GetTime());
    const int64_t since = params[0].get_str() == "diff" ? lastListed : 0;
    UniValue result(UniValue::VOBJ);
    for (const CGovernanceObject* object : governance.GetAllNewerThan(since)) {
        if (flag->second && !(object->*flag->second)()) continue;
        if (type->first != "all" && object->GetObjectType() != type->second) continue;
        PushKey(result, object->GetHash().ToString(), Describe(*object, false));
    }
    return result;
}

UniValue GobjectGet(const UniValue& params)
{
    RequireGobjectUsage(params.size() == 2, "get <governance-hash>");
    const uint256 hash = ParseHashV(params[1], "GovObj hash");
    LOCK(governance.cs);
    return Describe(FindOrFail(hash, "Unknown governance object"), true);
}

UniValue GobjectGetVotes(const UniValue& params)
{
    if (params.size() != 2) {
        throw std::runtime_error("Correct usage is 'gobject getvotes <governance-hash>'");
    }
    const uint256 hash = ParseHashV(params[1], "Governance hash");
    LOCK(governance.cs);
    return ListVotes(FindOrFail(hash, "Unknown governance-hash").GetVoteFile().GetVotes());
}

UniValue GobjectGetCurrentVotes(const UniValue& params)
{
    if (params.size() != 2 && params.size() != 4) {
        throw std::runtime_error(
            "Correct usage is 'gobject getcurrentvotes <governance-hash> [txid vout_index]'");
    }
    const uint256 hash = ParseHashV(params[1], "Governance hash");
    COutPoint masternode;
    if (params.size() == 4) {
        masternode.hash = ParseHashV(params[2], "Masternode Collateral hash");
        masternode.n = boost::lexical_cast<uint32_t>(params[3].get_str());
    }
    LOCK(governance.cs);
    FindOrFail(hash, "Unknown governance-hash");
    return ListVotes(governance.GetCurrentVotes(hash, masternode));
}
