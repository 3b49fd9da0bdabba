// The commands with which owners of masternodes vote.
#include "governance/manager.h"
#include "governance/record.h"
#include "keys/key.h"
#include "keys/message_signer.h"
#include "masternode/config.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "rpc/commands/governance/governance.h"
#include "rpc/commands/node/connman.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/strencodings.h"

#include <algorithm>
#include <optional>
#include <stdexcept>

namespace
{

const char* const NOT_LISTED = "Can't find masternode by collateral output";

// What is voted, by whichever masternode.
struct Ballot {
    uint256 object;
    vote_signal_enum_t signal;
    vote_outcome_enum_t outcome;

    // From the three parameters that begin at `first`.
    Ballot(const UniValue& params, size_t first, const char* hashName)
        : object(ParseHashV(params[first], hashName))
    {
        const std::string& strSignal = params[first + 1].get_str();
        const std::string& strOutcome = params[first + 2].get_str();
        signal = CGovernanceVoting::ConvertVoteSignal(strSignal);
        if (signal == VOTE_SIGNAL_NONE) {
            throw JSONRPCError(RPC_INVALID_PARAMETER,
                               "Invalid vote signal. Please using one of the following: "
                               "(funding|valid|delete|endorsed) OR `custom sentinel code` ");
        }
        outcome = CGovernanceVoting::ConvertVoteOutcome(strOutcome);
        if (outcome == VOTE_OUTCOME_NONE) {
            throw JSONRPCError(
                RPC_INVALID_PARAMETER,
                "Invalid vote outcome. Please use one of the following: 'yes', 'no' or 'abstain'");
        }
    }

    CGovernanceVote For(const COutPoint& masternode) const
    {
        return {masternode, object, signal, outcome};
    }
};

// Why an attempt failed; nothing when it did not.
using Failure = std::optional<std::string>;

Failure Count(const CGovernanceVote& vote)
{
    CGovernanceException exception;
    if (governance.ProcessVote(nullptr, vote, exception, EnsureConnman())) return std::nullopt;
    return exception.what();
}

Failure Cast(const Ballot& ballot, const COutPoint& masternode, const CKey& key,
             const CPubKey& pubkey, const char* notListed)
{
    if (!mnodeman.Has(masternode)) return notListed;
    CGovernanceVote vote = ballot.For(masternode);
    // Within one second the later vote would not count.
    for (const CGovernanceVote& cast : governance.GetCurrentVotes(ballot.object, masternode)) {
        if (cast.GetSignal() != ballot.signal) continue;
        vote.SetTime(std::max(vote.GetTimestamp(), cast.GetTimestamp() + 1));
    }
    if (!vote.Sign(key, pubkey)) return "Failure to sign.";
    return Count(vote);
}

class Report
{
public:
    void Add(const std::string& name, const Failure& failure)
    {
        UniValue attempt(UniValue::VOBJ);
        PushKey(attempt, "result", failure ? "failed" : "success");
        if (failure) PushKey(attempt, "errorMessage", *failure);
        PushKey(detail, name, attempt);
        ++(failure ? nFailed : nSuccessful);
    }

    UniValue ToJSON() const
    {
        UniValue result(UniValue::VOBJ);
        PushKey(result, "overall",
                tinyformat::format("Voted successfully %d time(s) and failed %d time(s).",
                                   nSuccessful, nFailed));
        PushKey(result, "detail", detail);
        if (nSuccessful > 0 && !HasListeners(EnsureConnman())) {
            PushKey(result, "warning",
                    "No other node has heard of it yet. Leave this one running until a minute "
                    "after it is connected and mnsync status shows IsSynced as true.");
        }
        return result;
    }

private:
    UniValue detail{UniValue::VOBJ};
    int nSuccessful = 0;
    int nFailed = 0;
};

// With the entries of masternode.conf: those of one alias, or all for null.
UniValue CastWithConfigured(const Ballot& ballot, const std::string* alias, const char* badKey,
                            const char* notListed)
{
    Report report;
    for (const CMasternodeConfig::CMasternodeEntry& entry : masternodeConfig.entryList()) {
        if (alias && entry.strAlias != *alias) continue;
        CKey key;
        CPubKey pubkey;
        int32_t index = 0;
        if (!CMessageSigner::GetKeysFromSecret(entry.strPrivKey, key, pubkey)) {
            report.Add(entry.strAlias, badKey);
        } else if (ParseInt32(entry.strOutputIndex, &index)) {
            const COutPoint masternode(uint256S(entry.strTxHash), index);
            report.Add(entry.strAlias, Cast(ballot, masternode, key, pubkey, notListed));
        }
    }
    return report.ToJSON();
}

UniValue voteraw(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 7) {
        throw std::runtime_error(
            "voteraw <masternode-tx-hash> <masternode-tx-index> <governance-hash> <vote-signal> "
            "[yes|no|abstain] <time> <vote-sig>\n"
            "Compile and relay a governance vote with provided external signature instead of "
            "signing vote internally\n");
    }
    const uint256 txid = ParseHashV(params[0], "mn tx hash");
    const COutPoint masternode(txid, params[1].get_int());
    CGovernanceVote vote = Ballot(params, 2, "Governance hash").For(masternode);
    vote.SetTime(params[5].get_int64());
    bool fMalformed = false;
    vote.SetSignature(DecodeBase64(params[6].get_str().c_str(), &fMalformed));
    if (fMalformed) throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Malformed base64 encoding");

    if (!mnodeman.Has(masternode)) {
        throw JSONRPCError(RPC_INTERNAL_ERROR,
                           "Failure to find masternode in list : " + masternode.ToStringShort());
    }
    if (!vote.IsValid(true)) throw JSONRPCError(RPC_INTERNAL_ERROR, "Failure to verify vote.");
    if (const Failure failure = Count(vote)) {
        throw JSONRPCError(RPC_INTERNAL_ERROR, "Error voting : " + *failure);
    }
    return "Voted successfully";
}

const CRPCCommand commands[] = {
    {"kova", "voteraw", voteraw, true, {.json = At(1, 5)}},
};
const RPCCommandRegistration registration(commands);

}  // namespace

UniValue GobjectVoteConf(const UniValue& params)
{
    RequireGobjectUsage(params.size() == 4,
                        "vote-conf <governance-hash> [funding|valid|delete] [yes|no|abstain]");
    Report report;
    report.Add(
        "kova.conf",
        Cast(Ballot(params, 1, "Object hash"), activeMasternode.GetCollateralOutpoint(),
             activeMasternode.privKeyMasternode, activeMasternode.pubKeyMasternode, NOT_LISTED));
    return report.ToJSON();
}

UniValue GobjectVoteMany(const UniValue& params)
{
    RequireGobjectUsage(params.size() == 4,
                        "vote-many <governance-hash> [funding|valid|delete] [yes|no|abstain]");
    return CastWithConfigured(Ballot(params, 1, "Object hash"), nullptr,
                              "Masternode signing error, could not set key correctly", NOT_LISTED);
}

UniValue GobjectVoteAlias(const UniValue& params)
{
    RequireGobjectUsage(
        params.size() == 5,
        "vote-alias <governance-hash> [funding|valid|delete] [yes|no|abstain] <alias-name>");
    const Ballot ballot(params, 1, "Object hash");
    return CastWithConfigured(
        ballot, &params[4].get_str(), "Invalid masternode key.",
        "Masternode must be publically available on network to vote. Masternode not found.");
}
