/*
 * Tests how an administrator puts part of an asset aside as candy and how holders of coins claim
 * their shares of it. Put() confirms an issue that carries candy, WaitForClaims() mines up to the
 * first height that accepts claims, and Share() computes what a claim must ask for. Rules are
 * tried in up to three places: against the pool, inside one block and against the confirmed chain.
 * Further tests cover waiting claims that a block or a reorganisation makes void, the heights
 * between which claims are valid, and the rounding of shares.
 */
#include "app_chain.h"
#include "assets/candy/totals.h"
#include "assets/candyqueries.h"
#include "assets/queries.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/validation_state.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "script/standard.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "validation/activate.h"

namespace
{
// Claims wait for a day of mined blocks.
constexpr int DAY = 576;

// Keeps the outpoint of the issued units in issued, which is set only once Put() has run. Put()
// returns output 3 of the same transaction, the one that holds the candy.
class Candy : public AppChain
{
protected:
    // The administrator puts a tenth of the asset aside in the issue itself.
    COutPoint Put()
    {
        const CTransaction issue = Confirm(Issue("Leaf", true));
        issued = COutPoint(issue.GetHash(), 0);
        return COutPoint(issue.GetHash(), 3);
    }
    // One block less than a day, since a claim is judged by the height of the block that would
    // hold it. After a put at height 1000 the tip is then 1575 and the next block 1576.
    void WaitForClaims() { chain.Mine(DAY - 1); }

    // The share of a user who kept so many coins, out of the candy of Put().
    static CAmount Share(int height, CAmount coins)
    {
        CAmount total = 0;
        EXPECT_TRUE(GetTotalAmountByHeight(height, total));
        // The product is formed in 128 bits and divided last, so nothing overflows and the share
        // is rounded down. 10000000 is the amount that Put() sets aside.
        return __int128(10000000) * coins / total;
    }

    COutPoint issued;
};
}  // namespace

TEST_F(Candy, TheAdministratorPutsItAsideFiveTimes)
{
    const auto issue = Issue();
    COutPoint rest(Confirm(issue).GetHash(), 0);
    const uint256 assetId = issue.record.GetId();
    const auto setAmount = [](CAmount amount) {
        return [=](Draft<CPutCandyData>& d) {
            // The difference goes to the change before vout[0] is overwritten, which keeps inputs
            // and outputs equal. For 99999 instead of 100000 the change grows by 1, so the draft
            // fails on the range and not on the balance.
            d.tx.vout[2].nValue += d.tx.vout[0].nValue - amount;
            d.record.amount = d.tx.vout[0].nValue = amount;
        };
    };
    const std::string outOfRange =
        "10 put_candy: candy amount out of range (min: 0.001 * total, max: 0.1 * total)";
    ExpectRefusals<CPutCandyData>(
        PutCandy(rest, 100000),
        {
            {"50 put_candy: conflict with locked txout",
             [](auto& d) { d.tx.vout[0].nUnlockedHeight = 20000; }},
            {"10 put_candy: invalid candy put address, ",
             [&](auto& d) { d.tx.vout[0].scriptPubKey = admin.script; }},
            {"10 put_candy: invalid candy expired", [](auto& d) { d.record.expired = 4; }},
            {"10 put_candy: invalid remarks",
             [](auto& d) { d.record.remarks = std::string(501, 'a'); }},
            {"10 put_candy: candy amount is different from txout value",
             [](auto& d) { ++d.record.amount; }},
            {outOfRange.c_str(), setAmount(99999)},
            {outOfRange.c_str(), setAmount(10000001)},
            {"50 put_candy: vin amount is different from vout amount",
             [](auto& d) { ++d.tx.vout[2].nValue; }},
            {"10 put_candy: tx cannot contain complex kova txout, ", AddRemark<CPutCandyData>},
            {"10 put_candy: repeated change txout or issue txout",
             [](auto& d) {
                 // Splits the change in two without altering its sum, so that the repeated output
                 // is the only thing wrong.
                 d.tx.vout.push_back(d.tx.vout[2]);
                 d.tx.vout[2].nValue -= 1;
                 d.tx.vout[3].nValue = 1;
             }},
        });

    const CTransaction gift = Confirm(Transfer(rest, 20000000, other));
    auto foreign = PutCandy(COutPoint(gift.GetHash(), 0), 100000);
    EXPECT_THAT(
        Check(Finish(foreign)),
        testing::StartsWith("10 put_candy: txin address is different from admin address, "));

    // Output 2 of the transfer is the change that went back to the administrator. In the loop each
    // put spends the change of the one before it.
    rest = COutPoint(gift.GetHash(), 2);
    const std::string usedUp = "put_candy: put candy times used up";
    for (int i = 0; i < 4; ++i) {
        const CTransaction put = Confirm(PutCandy(rest, 100000));
        rest = COutPoint(put.GetHash(), 2);
    }
    const CTransaction fifth = Sign(Finish(PutCandy(rest, 100000)));
    EXPECT_TRUE(chain.Send(fifth)) << chain.RejectReason();
    // The sixth spends the change of the fifth, in the pool as in a block.
    auto sixth = PutCandy(rest, 100000);
    // The draft was built on the coin that the fifth put spends and is now moved on to the change
    // of the fifth. The output index stays 2 in both, but the change has to be reduced by another
    // 100000.
    sixth.tx.vin[0].prevout.hash = fifth.GetHash();
    sixth.tx.vout[2] = AssetChange(assetId, fifth.vout[2].nValue - 100000);
    EXPECT_EQ(Check(Finish(sixth), true), "10 " + usedUp);
    ExpectBadBlock({fifth, Sign(Finish(sixth))}, usedUp);
    chain.Mine(1, {fifth});
    EXPECT_EQ(Check(Finish(sixth)), "10 " + usedUp);
    std::map<COutPoint, CCandyInfo> puts;
    EXPECT_TRUE(GetAssetIdCandyInfo(assetId, puts));
    EXPECT_EQ(puts.size(), 5u);
}

TEST_F(Candy, HoldersClaimTheirShares)
{
    const COutPoint put = Put();
    const int height = chainActive.Height();
    const CAmount share = Share(height, 50 * COIN);
    const auto draft = GetCandy(put, share, other);
    const uint256& assetId = draft.record.assetId;
    EXPECT_GT(share, 0);

    WaitForClaims();
    EXPECT_EQ(chainActive.Height() + 1, height + DAY);
    // Sets record and output together, so that the draft passes the comparison of the two and
    // fails on the size of the share itself.
    const auto claim = [&](CAmount amount) {
        return [=](Draft<CGetCandyData>& d) { d.record.amount = d.tx.vout[0].nValue = amount; };
    };
    ExpectRefusals<CGetCandyData>(
        draft,
        {
            {"50 get_candy: conflict with locked txout",
             [](auto& d) { d.tx.vout[0].nUnlockedHeight = 20000; }},
            {"10 get_candy: invalid candy put address, ",
             [](auto& d) { std::swap(d.tx.vin[0], d.tx.vin[1]); }},
            {"10 get_candy: non-existent asset",
             [](auto& d) { d.record.assetId = uint256S("77"); }},
            {"10 get_candy: invalid candy amount", [](auto& d) { d.record.amount = 0; }},
            {"10 get_candy: candy amount is different from txout value",
             [](auto& d) { ++d.record.amount; }},
            {"10 get_candy: candy amount which can get is different from txout value",
             claim(share + 1)},
            {"10 get_candy: candy amount which can get is different from txout value",
             claim(share - 1)},
            {"10 get_candy: invalid kova amount of address[",
             [&](auto& d) { d.tx.vout[0].scriptPubKey = User(3).script; }},
            {"10 get_candy: address has no share of the candy, ",
             [](auto& d) {
                 d.tx.vout[0].scriptPubKey = GetScriptForDestination(
                     CQuenaryAddress(OnSelectedNetwork(g_strCancelledKovaAddress)).Get());
             }},
            {"10 get_candy: txout script is not the one of its address, ",
             [](auto& d) {
                 CScript& script = d.tx.vout[0].scriptPubKey;
                 std::vector<unsigned char> longer(script.begin(), script.end());
                 // In a pay-to-public-key-hash script the length of the hash stands at offset 2.
                 // With OP_PUSHDATA1 before it the same hash is pushed in a longer form, so the
                 // address stays the same while the script differs from the usual one.
                 longer.insert(longer.begin() + 2, OP_PUSHDATA1);
                 script = CScript(longer.begin(), longer.end());
             }},
            {"10 get_candy: invalid remarks",
             [](auto& d) { d.record.remarks = std::string(501, 'a'); }},
            {"10 get_candy: tx cannot contain complex kova txout, ", AddRemark<CGetCandyData>},
            {"50 get_candy: txin must be put-candy, ",
             [&](auto& d) { d.tx.vin.emplace(d.tx.vin.begin(), issued); }},
            {"50 get_candy: the output address already exists.",
             [](auto& d) { d.tx.vout.push_back(Finish(d).vout[0]); }},
        });

    // Several may claim in one transaction.
    CAmount held = 0;
    EXPECT_TRUE(GetAddressAmountByHeight(height, admin.address, held));
    CTxOut own = CoinsTo(admin, Share(height, held));
    // An added output needs claim data of its own, with the share of its own holder. The header is
    // the one of the draft, as both outputs claim from the same asset.
    own.vReserve = FillGetCandyData(draft.header, {assetId, own.nValue, ""});
    auto both = draft;
    both.tx.vout.push_back(own);
    const CTransaction first = Sign(Finish(both));
    // A second claim of the same holder on the same put. It is refused while the first waits in
    // the pool, next to it in a block, and after it has been mined.
    const CTransaction again = Sign(Finish(GetCandy(put, share, other)));
    const std::string repeated = "get_candy: current user got candy already, " + put.ToString();
    EXPECT_TRUE(chain.Send(first)) << chain.RejectReason();
    EXPECT_EQ(Check(again, true), "10 " + repeated);
    ExpectBadBlock({first, again}, repeated);
    chain.Mine(1, {first});
    EXPECT_EQ(Check(again), "10 " + repeated);

    CAmount amount = 0, inChain = 0, inPool = 0;
    EXPECT_TRUE(GetGetCandyAmount(assetId, put, other.address, amount, false));
    EXPECT_EQ(amount, share);
    EXPECT_TRUE(GetGetCandyTotalAmount(assetId, put, inChain, inPool, true));
    // The total counts both outputs of the one transaction, and nothing is left in the pool once
    // it is mined.
    EXPECT_EQ(inChain, share + own.nValue);
    EXPECT_EQ(inPool, 0);
    std::vector<COutPoint> puts;
    EXPECT_TRUE(GetCOutPointList(assetId, other.address, puts));
    EXPECT_EQ(puts, std::vector{put});
    std::map<COutPoint, std::vector<std::string>> claims;
    EXPECT_TRUE(GetCOutPointAddress(assetId, claims));
    EXPECT_THAT(claims[put], testing::UnorderedElementsAre(admin.address, other.address));

    // Claimed units can be transferred.
    Confirm(Transfer(COutPoint(first.GetHash(), 0), share, admin));
}

// Two claims by one holder need not spend the same coins.
TEST_F(Candy, AWaitingClaimGoesWhenABlockHoldsAnotherOne)
{
    const COutPoint put = Put();
    const int height = chainActive.Height();
    WaitForClaims();
    const auto claim = [&](const User& user, CAmount held) {
        return Sign(Finish(GetCandy(put, Share(height, held), user)));
    };
    CAmount held = 0;
    ASSERT_TRUE(GetAddressAmountByHeight(height, admin.address, held));
    const CTransaction waiting[] = {claim(other, 50 * COIN), claim(admin, held)};
    for (const CTransaction& tx : waiting) ASSERT_TRUE(chain.Send(tx)) << chain.RejectReason();
    // Neither of these two blocks contains the claims, and both must go on waiting.
    chain.Mine(2);
    EXPECT_TRUE(mempool.exists(waiting[0].GetHash()));
    EXPECT_TRUE(mempool.exists(waiting[1].GetHash()));

    // A claim of one holder pushes out only the waiting claim of that holder. The one of the
    // administrator draws on the same put and stays.
    chain.Mine(1, {claim(other, 50 * COIN)});
    EXPECT_FALSE(mempool.exists(waiting[0].GetHash()));
    EXPECT_TRUE(mempool.exists(waiting[1].GetHash()));
}

TEST_F(Candy, AWaitingClaimGoesWhenItsPutIsUndone)
{
    const COutPoint put = Put();
    // Taken before any further block is mined, while the tip is still the block with the put.
    // Undoing it later also undoes the blocks mined on top.
    CBlockIndex* putBlock = chainActive.Tip();
    WaitForClaims();
    const CTransaction claim =
        Sign(Finish(GetCandy(put, Share(putBlock->nHeight, 50 * COIN), other)));
    ASSERT_TRUE(chain.Send(claim)) << chain.RejectReason();

    LOCK(cs_main);
    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), putBlock));
    ASSERT_TRUE(mempool.exists(put.hash));
    EXPECT_FALSE(mempool.exists(claim.GetHash()));
    // Nothing ties a claim to its put, so the put would leave alone.
    std::vector<CTransactionPtr> removed;
    mempool.remove(*mempool.get(put.hash), removed, true);
    mempool.check(*pcoinsTip);
}

TEST_F(Candy, ClaimsKeepToTheirTime)
{
    const COutPoint put = Put();
    const int height = chainActive.Height();
    const CTransaction claim = Finish(GetCandy(put, Share(height, 50 * COIN), other));
    EXPECT_EQ(Check(claim), "10 get_candy: get candy need wait");
    // The next block is now at height + DAY - 1, one too early.
    chain.Mine(DAY - 2);
    EXPECT_EQ(Check(claim), "10 get_candy: get candy need wait");

    // The other limits lie too far away to mine up to them.
    const int J = 1000000, c = 5;
    // Heights before start count in full and those after it are stretched by c. With the switch
    // 100 blocks after the put, claims open at 476 * 5 + 100 = 2480 blocks after the put and end
    // at 17180 * 5 + 100 = 86000. With the switch at the put itself they open at 576 * 5 = 2880,
    // but end at 77760 and not at 17280 * 5 = 86400.
    const struct {
        int start, first, last;
    } cases[] = {
        {J, height + DAY, height + 17280},
        {height + 100, (DAY - 100) * c + height + 100, (17280 - 100) * c + height + 100},
        {height, height + 2880, height + 77760},
    };
    for (const auto& test : cases) {
        SwitchHeights heights;
        heights.startJpos = test.start;
        const ScopedHeights scope(heights);
        // Both limits are inclusive, so each is tried on the limit and one block outside it.
        const std::pair<int, std::string> outcomes[] = {
            {test.first - 1, "get_candy: get candy need wait"},
            {test.first, ""},
            {test.last, ""},
            {test.last + 1, "get_candy: candy is expired"},
        };
        for (const auto& [at, reason] : outcomes) EXPECT_EQ(CheckAt(claim, at), reason) << at;
    }
}

TEST_F(Candy, SharesNeverExceedThePut)
{
    // Floating point gives one unit too much for some holders of so much candy.
    const CAmount candy = 200'000'000'000'000'007, total = 999'999'999'999'989;
    CAmount sum = 0;
    // The three holdings add up to total exactly, so their shares together may come close to the
    // candy but must not pass it.
    for (const CAmount held : {total / 3, total / 7, total - total / 3 - total / 7}) {
        const CAmount share = GetCandyShare(held, total, candy, 0);
        // The two comparisons hold only for the exact quotient rounded down: the share fits, and
        // one unit more would not. The products need 128 bits, as they go far beyond the range of
        // CAmount.
        EXPECT_LE(__int128(share) * total, __int128(candy) * held);
        EXPECT_GT(__int128(share + 1) * total, __int128(candy) * held);
        sum += share;
    }
    EXPECT_LE(sum, candy);

    std::map<CPutCandy_IndexKey, CAmount> claimed;
    const CPutCandy_IndexKey put{uint256S("1"), COutPoint(uint256S("2"), 0), {100, 1}};
    const struct {
        CAmount before, claim;
        bool fits;
        CAmount running;
    } steps[] = {{60, 20, true, 20}, {60, 20, true, 40}, {60, 1, false, 41}, {0, 60, true, 100}};
    // The steps share claimed, so their order matters. 60 + 20 and 60 + 40 fit into 100, while 60
    // + 41 does not. The refused step reports 41 but leaves 40 in the map, which is why the last
    // one gives 40 + 60 = 100 and fits.
    for (const auto& step : steps) {
        CAmount running = 0;
        EXPECT_EQ(CompareGetCandyPutCandyTotal(claimed, put, step.before, 100, step.claim, running),
                  step.fits);
        EXPECT_EQ(running, step.running);
    }
    std::map<COutPoint, std::vector<std::string>> claims;
    std::vector<COutPoint> puts;
    EXPECT_FALSE(GetCOutPointAddress(uint256(), claims));
    EXPECT_FALSE(GetCOutPointList(put.assetId, "", puts));
}
