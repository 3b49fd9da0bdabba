#include "masternode/config.h"
#include "mempool/txmempool.h"
#include "rpc/caller.h"
#include "support/governance.h"
#include "support/heights.h"
#include "util/time.h"
#include "wallet_commands.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace
{

struct WithMinedHeights {
    ScopedHeights heights{MinedHeights()};
};

class GovernanceCommands : private WithMinedHeights, public WalletCommandTest
{
protected:
    using Words = std::vector<std::string>;

    ~GovernanceCommands() override { masternodeConfig = CMasternodeConfig(); }

    static std::string Quoted(const Words& words)
    {
        std::string params;
        for (const std::string& word : words)
            params += (params.empty() ? "\"" : ",\"") + word + '"';
        return params;
    }
    static std::string Gobject(const Words& words) { return Call("gobject", Quoted(words)); }
    static UniValue Result(const Words& words) { return Run("gobject", Quoted(words)); }

    static Words Submission(const std::string& data, int64_t time = GetTime())
    {
        return {"submit", "0", "1", std::to_string(time), data};
    }
    std::string StoreTrigger()
    {
        const CGovernanceObject trigger =
            SignedObject(mns[0], TriggerData(1500, TestAddress(1), "1"));
        EXPECT_TRUE(governance.AddGovernanceObject(trigger, *g_connman));
        return trigger.GetHash().ToString();
    }
    static void Configure(const std::string& alias, const TestMasternode& mn,
                          const std::string& key = "", const std::string& index = "")
    {
        masternodeConfig.add(
            alias, mn.addr.ToString(), key.empty() ? CQuenarySecret(mn.key).ToString() : key,
            mn.outpoint.hash.ToString(), index.empty() ? std::to_string(mn.outpoint.n) : index);
    }

    ScopedGovernance scope;
    TestMasternodes mns{chain, 3};
    const std::string unknown = std::string(64, '1');
};

TEST_F(GovernanceCommands, AnswerBadInputWithTheirOwnTexts)
{
    const std::string help = "-1 gobject \"command\"...\nManage governance objects";
    const std::string badCast = "-1 bad lexical cast";
    const std::string tooLong = ProposalData() + std::string(16384, ' ');
    const std::string notAscii = ProposalData("\xc3\xa9");
    const std::pair<Words, std::string> cases[] = {
        {{}, help},
        {{"Count"}, help},
        {{"count", "x"}, "\"Governance Objects: 0 "},
        {{"check"}, "-8 Correct usage is 'gobject check <data-hex>'"},
        {{"check", ProposalData()}, R"({"Object status":"OK"})"},
        {{"check", WatchdogData()}, "-8 Invalid object type, only proposals can be validated"},
        {{"check", ProposalData("")}, "-8 Invalid proposal data, error messages:name is empty;"},
        {{"check", tooLong}, "-8 Object data exceeds 16384"},
        {{"check", notAscii}, "-8 Object data must be ASCII"},
        {{"prepare", "0", "1", "1", tooLong}, "-8 Object data exceeds"},
        {{"prepare", "x", "1", "1", ""}, "-8 fee-txid, parameter 1 must be"},
        {{"prepare", "0", "3.0", "1", ""}, badCast},
        {{"prepare", "0", "1", "9223372036854775808", ""}, badCast},
        {{"prepare", "0", "+3", "-2147483648", ""}, "-32603 Governance object is not valid - "},
        {{"prepare", "0", "1", "1", WatchdogData()}, "-8 Trigger and watchdog objects need not"},
        {{"prepare", "0", "1", "1", ProposalData()}, "-32603 Error making collateral transaction"},
        {Submission(notAscii), "-8 Object data must be ASCII"},
        {Submission(ProposalData()), "-8 The fee-txid parameter must be included"},
        {Submission(WatchdogData()), "-8 Only valid masternodes can submit this type of object"},
        {{"deserialize", HexStr(std::string("[1, 2]\0x", 8))}, "\"[1,2]\""},
        {{"deserialize", HexStr(std::string("[1, 2"))}, "\"null\""},
        {{"list", "Valid"}, "\"Invalid signal, should be"},
        {{"diff", "all", "x"}, "\"Invalid type, should be"},
        {{"get"}, "-8 Correct usage is 'gobject get <governance-hash>'"},
        {{"get", unknown}, "-8 Unknown governance object"},
        {{"getvotes"}, "-1 Correct usage is 'gobject getvotes"},
        {{"getvotes", unknown}, "-8 Unknown governance-hash"},
        {{"getcurrentvotes", unknown, unknown, "x"}, badCast},
        {{"getcurrentvotes", unknown, unknown, "-1"}, "-8 Unknown governance-hash"},
        {{"vote-many", unknown, "15", "yes"}, "-8 Invalid vote signal."},
        {{"vote-conf", unknown, "valid", "Yes"}, "-8 Invalid vote outcome."},
        {{"vote-alias", unknown, "valid", "yes"}, "-8 Correct usage is 'gobject vote-alias"},
    };
    for (const auto& [words, answer] : cases) EXPECT_THAT(Gobject(words), StartsWith(answer));
    EXPECT_THAT(tableRPC.help("gobject"), HasSubstr("\n  count              - Count governance"));

    pwalletMain = nullptr;
    EXPECT_EQ(Gobject({"prepare", "0", "1", "1", ProposalData()}),
              "-32601 Method not found (disabled)");
    SetSyncStage(MASTERNODE_SYNC_WAITING);
    EXPECT_THAT(Gobject(Submission("")), StartsWith("-10 Must wait for client to sync"));
}

TEST_F(GovernanceCommands, PrepareNeedsTheFullUnlockAndReportsARejectedPayment)
{
    MineFor(NewAddress(), 2);
    const Words prepare{"prepare", "0", "1", "1", ProposalData()};
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    ASSERT_TRUE(wallet->Unlock("secret", true));
    EXPECT_THAT(Gobject(prepare), StartsWith("-32603 Error making collateral transaction"));
    ASSERT_TRUE(wallet->Unlock("secret"));
    {
        const RPCCaller caller([] { return true; });
        EXPECT_EQ(Gobject(prepare), "-9 The client has left");
    }

    CTransaction fee;
    ASSERT_TRUE(mempool.lookup(uint256S(Result(prepare).get_str()), fee));
    // The wallet does not know that its other coin is spent.
    for (const int height : {13, 14}) {
        CMutableTransaction rival;
        rival.vin.emplace_back(chain.Coinbase(height).GetHash(), 0);
        rival.vout.emplace_back(COIN, chain.script);
        if (rival.vin[0].prevout != fee.vin[0].prevout) chain.ForceIntoPool(rival);
    }
    EXPECT_THAT(Gobject(prepare), StartsWith("-32603 Error: The transaction was rejected!"));
}

TEST_F(GovernanceCommands, SubmitFailsWhenTheObjectIsNotKept)
{
    mns.RunAs(mns[1], *g_connman);
    const std::string hash = Result(Submission(WatchdogData())).get_str();
    EXPECT_EQ(Member(Result({"get", hash}), "SigningMasternode"), mns[1].outpoint.ToStringShort());
    EXPECT_EQ(Result(Submission(WatchdogData())).get_str(), hash);
    EXPECT_EQ(Gobject(Submission(WatchdogData(), GetTime() + 3601)),
              "-8 Object creation rate limit exceeded");

    SetSyncStage(MASTERNODE_SYNC_GOVERNANCE);
    EXPECT_THAT(Gobject(Submission(WatchdogData(), GetTime() - 3600)),
                testing::MatchesRegex("-32603 Governance object is not valid - [0-9a-f]{64} - "
                                      "Watchdog not better than current"));
}

TEST_F(GovernanceCommands, SubmitTakesOnlyTriggersThatABlockCanPay)
{
    mns.RunAs(mns[1], *g_connman);
    const std::string payee = TestAddress(1);
    const std::string budget = Run("getsuperblockbudget", "1500").get_str();
    const std::tuple<int, std::string, std::string> cases[] = {
        {1490, "1", "there will be no superblock at height 1490, the next one is at 1500"},
        {1501, "1", "there will be no superblock at height 1501, the next one is at 1500"},
        {1500, "1|1", "CSuperblock::ParsePaymentSchedule -- Mismatched payments and amounts"},
        {1500, "1" + budget,
         "the superblock at height 1500 pays " + budget + " at most, and it asks for 1" + budget},
    };
    for (const auto& [height, amounts, obstacle] : cases) {
        EXPECT_THAT(Gobject(Submission(TriggerData(height, payee, amounts))),
                    StartsWith("-8 The trigger can never be paid: " + obstacle));
    }
    EXPECT_EQ(Result({"list", "all", "triggers"}).size(), 0u);
    Result(Submission(TriggerData(1500, payee, budget)));
    EXPECT_EQ(Result({"list", "all", "triggers"}).size(), 1u);
}

TEST_F(GovernanceCommands, EachAttemptToVoteIsReported)
{
    const std::string hash = StoreTrigger();
    Configure("good", mns[0]);
    Configure("key", mns[1], "nonsense");
    Configure("index", mns[1], "", "x");
    Configure("good", mns.Make());
    const auto failed = [](const std::string& name, const std::string& error) {
        return '"' + name + R"(":{"result":"failed","errorMessage":")" + error + "\"}";
    };
    const std::string notListed = "Can't find masternode by collateral output";
    EXPECT_THAT(Gobject({"vote-many", hash, "funding", "yes"}),
                StartsWith(R"({"overall":"Voted successfully 1 time(s) and failed 2 time(s).",)"
                           R"("detail":{"good":{"result":"success"},)" +
                           failed("key", "Masternode signing error, could not set key correctly") +
                           "," + failed("good", notListed) +
                           R"(},"warning":"No other node has heard of it yet.)"));
    EXPECT_THAT(Gobject({"vote-alias", hash, "valid", "no", "key"}),
                HasSubstr(":{" + failed("key", "Invalid masternode key.") + "}"));
    EXPECT_THAT(Gobject({"vote-alias", hash, "16", "no", "good"}),
                testing::AllOf(HasSubstr("Unsupported vote signal: CUSTOM1"),
                               HasSubstr("must be publically available")));
    EXPECT_THAT(Gobject({"vote-conf", hash, "valid", "no"}),
                HasSubstr(failed("kova.conf", notListed)));
    EXPECT_EQ(governance.GetVoteCount(), 1);
}

TEST_F(GovernanceCommands, VoterawTakesASignatureMadeElsewhere)
{
    const uint256 object = uint256S(StoreTrigger());
    const auto voteraw = [](const CGovernanceVote& vote, const char* outcome,
                            const char* tail = "") {
        const std::vector<unsigned char>& signature = vote.GetSignature();
        return Call("voteraw",
                    tinyformat::format(R"(%s,%d,%s,"funding","%s",%d,"%s%s")",
                                       Quote(vote.GetMasternodeOutpoint().hash),
                                       vote.GetMasternodeOutpoint().n, Quote(vote.GetParentHash()),
                                       outcome, vote.GetTimestamp(), tail,
                                       EncodeBase64(signature.data(), signature.size())));
    };
    const CGovernanceVote vote =
        SignedVote(mns[1], object, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_YES, 5);
    EXPECT_EQ(voteraw(vote, "yes", "A="), "-5 Malformed base64 encoding");
    EXPECT_EQ(voteraw(vote, "no"), "-32603 Failure to verify vote.");
    EXPECT_THAT(voteraw(SignedVote(mns.Make(), object), "yes"),
                StartsWith("-32603 Failure to find masternode in list : "));
    EXPECT_THAT(voteraw(SignedVote(mns[1], uint256S(unknown)), "yes"),
                StartsWith("-32603 Error voting : GOVERNANCE_EXCEPTION_WARNING:"));
    EXPECT_EQ(voteraw(vote, "yes"), "\"Voted successfully\"");
    EXPECT_EQ(Member(Result({"getvotes", object.ToString()}), vote.GetHash().ToString()),
              vote.ToString());
}

TEST_F(GovernanceCommands, ListsAreFilteredAndDiffGoesOnFromTheLastOne)
{
    mns.RunAs(mns[1], *g_connman);
    SetMockTime(int64_t{INT32_MAX} + 1000);
    const std::string first = Result(Submission(TriggerData(1500, TestAddress(1), "1"))).get_str();
    SetMockTime(GetTime() + 1);
    const UniValue listed = Result({"list"})[first];
    const std::string head =
        "DataHex DataString Hash CollateralHash ObjectType CreationTime SigningMasternode ";
    const std::string tail =
        "IsValidReason fCachedValid fCachedFunding fCachedDelete fCachedEndorsed ";
    EXPECT_EQ(Keys(listed),
              head + "AbsoluteYesCount YesCount NoCount AbstainCount fBlockchainValidity " + tail);
    EXPECT_EQ(
        Keys(Result({"get", first})),
        head + "FundingResult ValidResult DeleteResult EndorsedResult fLocalValidity " + tail);

    const std::string second = StoreTrigger();
    EXPECT_EQ(Keys(Result({"diff"})), second + " ");
    EXPECT_EQ(Result({"list", "all", "triggers"}).size(), 2u);
    EXPECT_EQ(Result({"list", "all", "proposals"}).size(), 0u);
    EXPECT_EQ(Result({"list", "funding"}).size(), 0u);
}

TEST_F(GovernanceCommands, TellTheParametersOfTheBudget)
{
    EXPECT_EQ(Call("getgovernanceinfo"),
              R"({"governanceminquorum":1,"masternodewatchdogmaxseconds":7200,"proposalfee":)"
              R"(5.00000000,"superblockcycle":10,"lastsuperblock":0,"nextsuperblock":1500})");
    EXPECT_EQ(Call("getsuperblockbudget", "1501"), "\"0.00\"");
    EXPECT_EQ(Call("getsuperblockbudget", "-1"), "-8 Block height out of range");
}

}  // namespace
