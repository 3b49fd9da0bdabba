// Objects and votes on their own: their bytes, their texts and their checks.
#include "crypto/hash.h"
#include "fixture.h"
#include "keys/message_signer.h"
#include "primitives/payload_class.h"
#include "script/standard.h"

namespace
{

using GovernanceRecord = GovernanceTest;

TEST(GovernanceWords, SignalsAndOutcomes)
{
    const std::pair<const char*, const char*> signals[] = {
        {"funding", "FUNDING"}, {"endorsed", "ENDORSED"},
        {"16", "CUSTOM1"},      {"+20", "CUSTOM5"},
        {"35", "CUSTOM20"},     {"36", "NONE"},
        {"15", "NONE"},         {"1", "NONE"},
        {"Funding", "NONE"},    {"", "NONE"},
        {" 16", "NONE"},
    };
    using V = CGovernanceVoting;
    for (const auto& [word, name] : signals) {
        EXPECT_EQ(V::ConvertSignalToString(V::ConvertVoteSignal(word)), name) << word;
    }
    EXPECT_EQ(V::ConvertSignalToString(vote_signal_enum_t(15)), "NOOP11");
    EXPECT_EQ(V::ConvertSignalToString(vote_signal_enum_t(-1)), "NONE");
    EXPECT_EQ(V::ConvertOutcomeToString(V::ConvertVoteOutcome("abstain")), "ABSTAIN");
    EXPECT_EQ(V::ConvertOutcomeToString(V::ConvertVoteOutcome("Yes")), "NONE");
    EXPECT_EQ(V::ConvertOutcomeToString(vote_outcome_enum_t(4)), "error");
}

TEST_F(GovernanceRecord, AVoteIsSentOutcomeFirstButHashedAndSignedSignalFirst)
{
    const uint256 parent = uint256S("abc");
    const CGovernanceVote vote =
        SignedVote(mns[0], parent, VOTE_SIGNAL_DELETE, VOTE_OUTCOME_NO, -5);
    EXPECT_EQ(GetSerializeSize(vote, SER_NETWORK, PROTOCOL_VERSION), 155u);
    const auto wire = OverTheWire<WireVote>(vote);
    EXPECT_EQ(std::pair(wire.outcome, wire.signal), std::pair(2, 3));
    EXPECT_EQ(
        vote.GetHash(),
        (CHashWriter(SER_GETHASH, 0) << wire.vin << parent << 3 << 2 << int64_t{-5}).GetHash());
    std::string error;
    EXPECT_TRUE(CMessageSigner::VerifyMessage(
        mns[0].PubKey(), wire.signature,
        mns[0].outpoint.ToStringShort() + "|" + parent.ToString() + "|3|2|-5", error));
    EXPECT_EQ(vote.ToString(), wire.vin.ToString() + ":-5:NO:DELETE");
}

TEST_F(GovernanceRecord, AnObjectsHashCoversItsSignatureButNotItsFee)
{
    const uint256 parent = uint256S("1"), fee = uint256S("2");
    CGovernanceObject object(parent, -3, 77, fee, WatchdogData());
    object.SetMasternodeVin(mns[0].outpoint);
    ASSERT_TRUE(object.Sign(mns[0].key, mns[0].PubKey()));
    const auto wire = OverTheWire<WireObject>(object);
    EXPECT_EQ(wire.type, 3);
    EXPECT_EQ(object.GetHash(),
              (CHashWriter(SER_GETHASH, 0)
               << parent << -3 << int64_t{77} << wire.data << wire.vin << wire.signature)
                  .GetHash());
    std::string error;
    EXPECT_TRUE(CMessageSigner::VerifyMessage(mns[0].PubKey(), wire.signature,
                                              parent.ToString() + "|-3|77|" + wire.data + "|" +
                                                  mns[0].outpoint.ToStringShort() + "|" +
                                                  fee.ToString(),
                                              error));
    EXPECT_FALSE(object.Sign(mns[0].key, mns[1].PubKey()));
}

TEST_F(GovernanceRecord, TheDataSaysTheType)
{
    const std::string unparsable = "Object data unparseable";
    const std::pair<std::string, std::string> cases[] = {
        {WatchdogData(), ""},
        {WatchdogData() + "7zz", ""},
        {"", "Invalid object type 0"},
        {GovernanceData(R"("type":4)"), "Invalid object type 4"},
        {GovernanceData(R"("type":"1")"), unparsable},
        {GovernanceData(""), unparsable},
        {HexStr(std::string(R"([["object",{"type":1}])")), unparsable},
        {HexStr(std::string(R"([[{"type":1}]])")), unparsable},
        {HexStr(std::string(8000, '[')), unparsable},
        {GovernanceData("\"type\":1,\"a\":\"\xc3\xa9\""), unparsable},
        {WatchdogData() + "\xff", unparsable},
    };
    for (const auto& [data, error] : cases) {
        const CGovernanceObject object(uint256(), 1, 1, uint256(), data);
        EXPECT_EQ(object.IsValidLocally(false).strError, error) << data;
        EXPECT_EQ(OverTheWire<CGovernanceObject>(object).IsValidLocally(false).strError, error);
    }
    EXPECT_THROW(OverTheWire<CGovernanceObject>(WireObject{.data = std::string(16385, '0')}),
                 std::ios_base::failure);
}

TEST_F(GovernanceRecord, AVerdictOnASignatureLastsAsLongAsTheKey)
{
    const CGovernanceVote vote = SignedVote(mns[0], uint256S("1"));
    EXPECT_TRUE(vote.IsValid(true));
    CGovernanceVote redated = vote;
    redated.SetTime(1);
    EXPECT_FALSE(redated.IsValid(true));

    mns[0].Edit([&](CMasternode& mn) { mn.pubKeyMasternode = mns[1].PubKey(); });
    EXPECT_FALSE(vote.IsValid(true));
    EXPECT_TRUE(vote.IsValid(false));
    mns[0].Edit([&](CMasternode& mn) { mn.pubKeyMasternode = mns[0].PubKey(); });
    EXPECT_TRUE(vote.IsValid(true));
}

TEST_F(GovernanceRecord, ASignerMustBeListedAndHoldTheKey)
{
    TestMasternode impostor = mns[0];
    impostor.key = mns[1].key;
    const TestMasternode& unlisted = mns.Make();
    const auto check = [&](const TestMasternode& mn) {
        LOCK(cs_main);
        const ObjectValidity validity = Trigger(mn).IsValidLocally(true);
        EXPECT_EQ(validity.state == ObjectValidity::MISSING_MASTERNODE,
                  validity.strError.starts_with("Masternode not found: "));
        return validity.strError;
    };
    EXPECT_EQ(check(mns[0]), "");
    EXPECT_THAT(check(impostor), HasSubstr("Invalid masternode signature for: "));
    EXPECT_EQ(check(unlisted), "Masternode not found: " + unlisted.outpoint.ToStringShort());
    mns.SetCollateral(unlisted, CTxOut(999 * COIN, unlisted.Payee(), 1000000));
    EXPECT_THAT(check(unlisted), HasSubstr("should have 1000 KOVA"));
    mns.SetCollateral(unlisted, CTxOut(1000 * COIN, unlisted.Payee()));
    EXPECT_THAT(check(unlisted), HasSubstr("should be locked 6 months"));
    mns.Spend(unlisted);
    EXPECT_THAT(check(unlisted), HasSubstr("Failed to find Masternode UTXO"));
}

TEST_F(GovernanceRecord, TheFeeMustBurnFiveCoinsForThisObject)
{
    const uint256 hash = Proposal().GetHash();
    const CTxOut toScript(COIN, GetScriptForDestination(CScriptID(chain.script)));
    CMutableTransaction units(Pay({FeeOutput(hash)}));
    std::swap(units.vout[0], units.vout[1]);
    const std::pair<CTransaction, std::string> cases[] = {
        {Pay({FeeOutput(hash)}), "(it has only 0), rejected -- try again later"},
        {Pay({FeeOutput(hash, 5 * COIN - 1)}), "Couldn't find opReturn"},
        {Pay({FeeOutput(uint256S("1"))}), "Couldn't find opReturn"},
        {chain.AddPayload(units, PAYLOAD_TRANSFER_ASSET), "Couldn't find opReturn"},
        {Pay({FeeOutput(hash), toScript}), "Invalid Script"},
    };
    LOCK(cs_main);
    for (const auto& [tx, error] : cases) {
        const CGovernanceObject proposal = Proposal(tx.GetHash());
        EXPECT_THAT(proposal.IsValidLocally(true).strError, HasSubstr("Can't find collateral tx"));
        chain.ForceIntoPool(tx);
        EXPECT_THAT(proposal.IsValidLocally(true).strError, HasSubstr(error));
    }
}

}  // namespace
