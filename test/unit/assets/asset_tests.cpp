/*
 * Exercises the rules for issuing, extending, transferring and destroying assets, and for payments
 * that carry a remark. The refusal tables start from one draft, and each row pairs an expected
 * refusal with a change meant to break a single rule. A draft holds a header, a record and a
 * transaction; Finish makes a transaction of it, Check answers with the refusal text or an empty
 * string, and Confirm puts it into the chain for later steps to build on. Rules about conflicts
 * are tried against the chain, against the pool and inside one block, since a transaction can pass
 * one of these and fail another.
 */
#include "app_chain.h"
#include "assets/queries.h"
#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "consensus/validation_state.h"
#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "payload/names.h"
#include "storage/coins.h"

namespace
{
class Assets : public AppChain
{
protected:
    // Half of what can ever be is in the output.
    COutPoint Issued(const std::string& name = "Leaf")
    {
        // The issued units sit in output 0, so the returned point can go straight into Transfer or
        // Destroy as the asset input.
        return COutPoint(Confirm(Issue(name)).GetHash(), 0);
    }
};
}  // namespace

TEST_F(Assets, IssuesFollowEveryRule)
{
    // Builds a change that writes one record field, chosen by a pointer to member. The inner
    // lambda captures by copy because it runs long after set has returned and its arguments are
    // gone.
    const auto set = [](auto field, auto value) {
        return [=](Draft<CAssetData>& d) { d.record.*field = value; };
    };
    using A = CAssetData;
    // Amounts are tried just past their limits. With 50000000 units issued first, a total of
    // 49999999 is one too small. A first actual amount of 999999 is one short of 1000000, which is
    // 100 with four decimals. Setting decimals to 255 trips the minimum amount before the rule on
    // decimals is reached, so that rule has its own row with 3.
    ExpectRefusals<CAssetData>(
        Issue(),
        {
            {"50 issue_asset: conflict with locked txout",
             [](auto& d) { d.tx.vout[0].nUnlockedHeight = 20000; }},
            {"50 issue_asset: txin address is different from txout address, ",
             [&](auto& d) { d.tx.vin.emplace(d.tx.vin.begin(), Coin(other)); }},
            {"10 issue_asset: invalid asset short name", set(&A::shortName, "a leaf")},
            {"10 issue_asset: invalid asset short name", set(&A::shortName, std::string(21, 'a'))},
            {"10 issue_asset: invalid asset name", set(&A::assetName, "kova")},
            {"10 issue_asset: invalid asset description", set(&A::assetDesc, "")},
            {"10 issue_asset: invalid asset unit", set(&A::assetUnit, std::string(11, 'a'))},
            {"10 issue_asset: invalid asset total amount (min: 100, max: 2e+14)",
             set(&A::totalAmount, MAX_ASSETS + 1)},
            {"10 issue_asset: invalid asset first issue amount", set(&A::totalAmount, 49999999)},
            {"10 issue_asset: invalid asset first actual amount (min: 100)",
             set(&A::firstActualAmount, 999999)},
            {"10 issue_asset: invalid asset first actual amount (min: 100)",
             set(&A::decimals, 255)},
            // More in the output than in the record would be money from nothing.
            {"10 issue_asset: first actual amount is different from txout value",
             [](auto& d) { ++d.tx.vout[0].nValue; }},
            {"10 issue_asset: invalid asset decimals", set(&A::decimals, 3)},
            {"10 issue_asset: candy is disabled, don't need candy amount", set(&A::candyAmount, 1)},
            {"10 issue_asset: candy is disabled, don't need candy expired",
             set(&A::candyExpired, 1)},
            {"10 issue_asset: invalid remarks", set(&A::remarks, std::string(501, 'a'))},
            {"10 issue_asset: tx cannot contain complex kova txout, ", AddRemark<A>},
            {"10 issue_asset: cannot parse txout address, ",
             [](auto& d) { d.tx.vout[1].scriptPubKey = CScript() << OP_1; }},
            {"50 issue_asset: need cancel kova", [](auto& d) { d.tx.vout.pop_back(); }},
        });

    // Changes only the value of the put output and leaves the record alone, so the two disagree.
    const auto setPut = [](CAmount value) {
        return [=](Draft<CAssetData>& d) { d.tx.vout[3].nValue = value; };
    };
    // The put names the asset, so it changes with the record.
    const auto change = [](const std::function<void(CAssetData&)>& apply) {
        // Order matters here: the record is changed first, because GetId is taken from the changed
        // record. With the old id in the put output, a row could be refused for naming another
        // asset instead of for the rule it is about.
        return [=](Draft<CAssetData>& d) {
            apply(d.record);
            // Works on a copy, since the draft's own header has to go on naming the issue while
            // the put output needs a different command.
            CAppHeader header = d.header;
            header.nAppCmd = PAYLOAD_PUT_CANDY;
            d.tx.vout[3].vReserve =
                FillPutCandyData(header, {d.record.GetId(), d.tx.vout[3].nValue, 1, ""});
        };
    };
    // The total is 100000000, so a candy amount of 10000001 is one above the tenth that is
    // allowed. 9999999 lies within the range but no longer adds up with the first issue amount and
    // the first actual amount. Output 3, the last one, is the put: copying it gives two puts, and
    // dropping it gives none.
    ExpectRefusals<CAssetData>(
        Issue("Candied", true),
        {
            {"10 issue_asset: candy amount out of range (min: 0.001 * total, max: 0.1 * total)",
             change([](A& asset) { asset.candyAmount = 10000001; })},
            {"10 issue_asset: candy amount is conflicted with first issue amount and first actual "
             "amount",
             change([](A& asset) { asset.candyAmount = 9999999; })},
            {"10 issue_asset: invalid candy expired",
             change([](A& asset) { asset.candyExpired = 4; })},
            {"10 issue_asset: candy amount is different put candy txout value", setPut(9999999)},
            {"10 issue_asset: put candy txout repeatedly",
             [](auto& d) { d.tx.vout.push_back(d.tx.vout[3]); }},
            {"10 issue_asset: tx need put candy txout when paycandy is opened",
             [](auto& d) { d.tx.vout.pop_back(); }},
            {"10 put_candy: put candy is closed when issue asset", change([](A& asset) {
                 // The amount and the expiry must go to zero together with the flag. Otherwise the
                 // rules for disabled candy, tried in the first table, would refuse the issue
                 // before the put itself is looked at.
                 asset.payCandy = false;
                 asset.candyAmount = asset.candyExpired = 0;
             })},
        });
}

TEST_F(Assets, AnIssueIsUniqueInPoolChainAndBlock)
{
    const auto first = Issue("Leaf");
    auto again = first;
    // Confirming the first issue spends its coin. The repeated issue gets a fresh one, so that it
    // is refused for its asset and not for a spent input.
    again.tx.vin[0].prevout = Fortune();
    // LEAF collides with the confirmed Leaf, which shows that short names are compared without
    // regard to case. The next draft has a short name of its own and collides by its full name
    // only.
    auto shortName = Issue("LEAF");
    auto fullName = Issue("Twig");
    fullName.record.assetName = "leaf share";
    Confirm(first);
    EXPECT_EQ(Check(Finish(again)), "10 issue_asset: existent asset");
    EXPECT_EQ(Check(Finish(shortName)), "10 issue_asset: existent asset short name");
    EXPECT_EQ(Check(Finish(fullName)), "10 issue_asset: existent asset name");

    const CTransaction waiting = Sign(Finish(Issue("Root")));
    const CTransaction rival = Sign(Finish(Issue("root")));
    EXPECT_TRUE(chain.Send(waiting)) << chain.RejectReason();
    // With true as second argument the check also sees what waits in the pool. Without it only the
    // chain counts, and there neither Root nor root exists yet, so the rival passes on the next
    // line.
    EXPECT_EQ(Check(rival, true), "10 issue_asset: existent asset short name");
    EXPECT_EQ(Check(rival), "");
    // Both transactions are valid alone, so the block can only be refused by comparing its
    // transactions with each other.
    ExpectBadBlock({waiting, rival}, "issue_asset: existent asset short name");
    // A block with the rival drives the other one out of the pool.
    chain.Mine(1, {rival});
    EXPECT_FALSE(mempool.exists(waiting.GetHash()));
}

// The issue leaves 50000000 units of the total open. Row by row the draft breaks one rule of an
// additional issue; after that the open part is used up exactly, to show where confirmed, waiting
// and same-block amounts are counted.
TEST_F(Assets, AdditionalIssuesStayWithinTheTotal)
{
    const auto issue = Issue();
    const COutPoint issued(Confirm(issue).GetHash(), 0);
    const uint256 assetId = issue.record.GetId();
    const auto draft = AddIssue(assetId, 20000000);
    // The row with 50000001 sets the output and the record alike, as a difference between them
    // would be refused by another rule first.
    ExpectRefusals<CCommonData>(
        draft, {
                   {"50 add_asset: conflict with locked txout",
                    [](auto& d) { d.tx.vout[0].nUnlockedHeight = 20000; }},
                   {"10 add_asset: non-existent asset",
                    [](auto& d) { d.record.assetId = uint256S("77"); }},
                   {"10 add_asset: txout address is different from admin address, ",
                    [&](auto& d) { d.tx.vout[0].scriptPubKey = other.script; }},
                   {"10 add_asset: invalid add amount", [](auto& d) { d.record.amount = 0; }},
                   {"10 add_asset: add amount is different from txout value",
                    [](auto& d) { ++d.tx.vout[0].nValue; }},
                   {"10 add_asset: added amount exceed total amount",
                    [](auto& d) { d.tx.vout[0].nValue = d.record.amount = 50000001; }},
                   {"10 add_asset: invalid remarks",
                    [](auto& d) { d.record.remarks = std::string(501, 'a'); }},
                   {"50 add_asset: vin asset amount must be 0",
                    [&](auto& d) { d.tx.vin.emplace_back(issued); }},
                   {"10 add_asset: tx can contain add txout and simple kova txout only, ",
                    AddRemark<CCommonData>},
                   {"10 add_asset: txin address is different from admin address, ",
                    [&](auto& d) { d.tx.vin.emplace_back(Coin(other)); }},
               });

    Confirm(draft);
    EXPECT_EQ(GetAddedAmountByAssetId(assetId, false), 20000000);
    // 20000000 confirmed and 30000000 waiting fill the open 50000000 to the last unit. One more
    // unit is therefore too much when the pool counts, still fine against the chain alone, and too
    // much for the chain as well once the waiting issue is mined.
    const CTransaction waiting = Sign(Finish(AddIssue(assetId, 30000000)));
    EXPECT_TRUE(chain.Send(waiting)) << chain.RejectReason();
    const CTransaction more = Sign(Finish(AddIssue(assetId, 1)));
    const std::string tooMuch = "add_asset: added amount exceed total amount";
    EXPECT_EQ(Check(more, true), "10 " + tooMuch);
    EXPECT_EQ(Check(more), "");
    ExpectBadBlock({waiting, more}, tooMuch);
    chain.Mine(1, {waiting});
    EXPECT_EQ(Check(more), "10 " + tooMuch);
}

// A transfer draft has the receiver's units in output 0, kova change in output 1 and asset change
// in output 2. The rows below rely on these positions.
TEST_F(Assets, TransfersKeepTheSum)
{
    const COutPoint leaves = Issued("Leaf");
    const COutPoint twigs = Issued("Twig");
    const auto draft = Transfer(leaves, 30000000, other);
    const uint256& assetId = draft.record.assetId;
    // Divides the asset change into two outputs, one of them holding a single unit. The sum stays
    // the same, so only the rule against a second change output is broken.
    const auto split = [&](Draft<CCommonData>& d) {
        d.tx.vout.push_back(d.tx.vout[2]);
        d.tx.vout[2].nValue -= 1;
        d.tx.vout[3].nValue = 1;
    };
    ExpectRefusals<CCommonData>(
        draft,
        {
            {"10 transfer_asset: non-existent asset",
             [](auto& d) {
                 d.record.assetId = uint256S("77");
                 // The change output still names the real asset. If it stayed, the transaction
                 // would be refused for mixing two ids, as the next row shows, and the unknown id
                 // would never be reported.
                 d.tx.vout.pop_back();
             }},
            {"50 tx contain different asset id",
             [](auto& d) { d.record.assetId = uint256S("77"); }},
            {"10 transfer_asset: invalid transfer amount", [](auto& d) { d.record.amount = 0; }},
            {"10 transfer_asset: invalid remarks",
             [](auto& d) { d.record.remarks = std::string(501, 'a'); }},
            {"50 transfer_asset: vin amount is different from vout amount",
             [](auto& d) { ++d.tx.vout[0].nValue; }},
            {"10 transfer_asset: tx cannot contain complex kova txout, ", AddRemark<CCommonData>},
            {"10 transfer_asset: change txout repeatedly", split},
            {"50 transfer_asset: asset id must be same between vin and vout",
             [&](auto& d) { d.tx.vin[0].prevout = twigs; }},
            {"50 asset_tx: vin can contain 1 asset only, ",
             [&](auto& d) { d.tx.vin.emplace_back(twigs); }},
            {"50 app_tx/asset_tx: invalid tx(size: ",
             [](auto& d) { d.tx.vout[1].nValue += COIN / 2; }},
            {"50 change_asset: conflict with locked txout",
             [](auto& d) { d.tx.vout[2].nUnlockedHeight = 20000; }},
            {"50 change_asset: tx must contain transfer/destory/putcandy txout at least, ",
             [](auto& d) {
                 d.header.nAppCmd = PAYLOAD_CHANGE_ASSET;
                 // The asset change is folded into output 0 and its own output dropped, so the
                 // units still balance and the transaction holds nothing but change under the new
                 // command.
                 d.tx.vout[0].nValue += d.tx.vout[2].nValue;
                 d.tx.vout.pop_back();
             }},
        });

    // Several receivers, one of them with a lock, and the rest goes on from there.
    auto several = draft;
    // 10 of the 30000000 units move to an extra output, which leaves 29999990 in output 0, just
    // what the onward transfer spends. The extra output is locked, which is allowed for a receiver
    // though the change output above may not have a lock.
    several.tx.vout[0].nValue -= 10;
    several.tx.vout.push_back(Finish(draft).vout[0]);
    several.tx.vout.back().nValue = 10;
    several.tx.vout.back().nUnlockedHeight = chainActive.Height() + 90000;
    const COutPoint received(Confirm(several).GetHash(), 0);
    auto onward = Transfer(received, 29999990, admin);
    // The received units belong to the other key, so the coin that pays the fee is replaced by one
    // of the same owner.
    onward.tx.vin.back().prevout = Coin(other);
    Confirm(onward);
    std::vector<uint256> known;
    EXPECT_TRUE(GetAssetIdByAddress(other.address, known, false));
    EXPECT_EQ(known, std::vector{assetId});
}

TEST_F(Assets, TheFeeThatThisNodeRelaysForIsNoRuleOfTheChain)
{
    // The transaction is finished before the relay fee goes up, so its own fee cannot follow the
    // raised rate.
    const CTransaction tx = Finish(Transfer(Issued(), 30000000, other));
    const CFeeRate before = minRelayTxFee;
    minRelayTxFee = CFeeRate(100 * COIN);
    EXPECT_EQ(Check(tx), "");
    // The rate is global and has to be put back for later tests. EXPECT_EQ does not leave the
    // function when it fails, so this line is reached either way.
    minRelayTxFee = before;
}

TEST_F(Assets, UnitsAreDestroyedForGood)
{
    const COutPoint issued = Issued();
    const auto draft = Destroy(issued, 10);
    const std::string graveyard = OnSelectedNetwork(g_strCancelledAssetAddress);
    ExpectRefusals<CCommonData>(
        draft,
        {
            {"50 destory_asset: conflict with locked txout",
             [](auto& d) { d.tx.vout[0].nUnlockedHeight = 20000; }},
            {"50 destory_asset: invalid asset cancelled address",
             [&](auto& d) { d.tx.vout[0].scriptPubKey = admin.script; }},
            {"10 destory_asset: invalid destory amount", [](auto& d) { d.record.amount = -1; }},
            {"50 destory_asset: vin amount is different from vout amount",
             [](auto& d) { --d.tx.vout[0].nValue; }},
            {"10 destory_asset: tx can contain destory txout, change txout and simple kova txout "
             "only, ",
             [](auto& d) {
                 // A second destroy output of 10 is paid for by taking 10 from the asset change in
                 // output 2. The units still balance, and only the extra output is left to refuse.
                 d.tx.vout.push_back(Finish(d).vout[0]);
                 d.tx.vout[2].nValue -= 10;
             }},
        });
    Confirm(draft);

    // Whether units may be destroyed is fixed by the issue, so this needs a confirmed asset of its
    // own with the flag off; the same amount of 10 was accepted for the asset above.
    auto solid = Issue("Solid");
    solid.record.destory = false;
    const COutPoint lasting(Confirm(solid).GetHash(), 0);
    EXPECT_EQ(Check(Finish(Destroy(lasting, 10))), "10 destory_asset: disable to destory asset");
}

TEST_F(Assets, PaymentsWithRemarksCarryNothingElse)
{
    // The record is the remark, the header names what the output pretends to be.
    const auto pay = [&](uint32_t payloadClass, CAmount fee, size_t size) {
        CMutableTransaction tx;
        tx.vin.emplace_back(Coin(admin));
        tx.vout = {CoinsTo(other, COIN - fee)};
        const CAppHeader header{g_nAppHeaderVersion, uint256S(g_strKovaPayId), payloadClass};
        tx.vout[0].vReserve = FillTransferKovaData(header, {"thanks"});
        // The part of a transaction that is not a payload.
        tx.vin[0].scriptSig.resize(size - CTransaction(tx).GetTotalSize());
        return Check(tx);
    };
    // A small payment may go without a fee, but a fee that is paid has to be sufficient: at 500
    // bytes 0 and 20000 pass while 10 is refused. At 1100 bytes a fee of 0 is no longer accepted.
    EXPECT_EQ(pay(PAYLOAD_COIN_REMARK, 0, 500), "");
    EXPECT_EQ(pay(PAYLOAD_COIN_REMARK, 20000, 500), "");
    EXPECT_EQ(pay(PAYLOAD_COIN_REMARK, 0, 1100), "50 kovapay_tx: must have fees in the tx");
    EXPECT_THAT(pay(PAYLOAD_COIN_REMARK, 10, 500),
                testing::StartsWith("50 kovapay_tx: invalid tx"));
    // A payment cannot register a name.
    EXPECT_EQ(pay(PAYLOAD_REGISTER_APP, 20000, 500), "50 kovapay_tx: parse txout reserve failed");
}
