/*
 * Tests the rules for registering applications, setting authorities and posting data under them.
 * Refusals mostly start from a draft that passes, apply one change and compare the beginning of
 * the resulting score and reason. The remaining tests send or mine transactions first, because
 * several rules answer differently for the pool and for a block. Authorities and posts refer to an
 * application by id, so it is registered in a block before they are checked.
 */
#include "app_chain.h"
#include "assets/permissions.h"
#include "assets/queries.h"
#include "chain/synchooks.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "masternode/sync.h"
#include "mempool/txmempool.h"
#include "util/tinyformat.h"

namespace
{
// A payload whose message is one byte.
std::vector<unsigned char> Unreadable(const CAppHeader& header)
{
    std::vector<unsigned char> payload;
    // The header is complete, so it is the record behind it that cannot be read.
    FillHeader(header, payload);
    payload.push_back(1);
    return payload;
}

class Applications : public AppChain
{
protected:
    // Registers one and gives its id.
    uint256 Registered()
    {
        const auto draft = Register();
        // Mined and not just sent, as the block rules do not see an application that waits in the
        // pool.
        Confirm(draft);
        return draft.header.appId;
    }
    // For reading data posted by the other user.
    std::string Post(const uint256& appId, uint32_t auth)
    {
        // Applies the rules for a block and sends nothing, so it can be repeated after each change
        // of permissions. Each call uses up one of the other user's coins.
        return Check(Finish(Extend(appId, auth, other)));
    }
};
}  // namespace

TEST_F(Applications, RegistrationFollowsEveryRule)
{
    // A changed record has a new id. Without this step a case could be refused for the conflict
    // between id and data and not for the rule it is meant to show.
    const auto setId = [](Draft<CAppData>& d) { d.header.appId = d.record.GetId(); };
    // Turns the draft into one of developer type 1, for which the three urls are checked. The
    // strings are captured by value because the returned lambda outlives the references, and the
    // id is set last, from the finished record.
    const auto company = [](const std::string& web, const std::string& logo,
                            const std::string& cover) {
        return [=](Draft<CAppData>& d) {
            d.record.devType = 1;
            d.record.webUrl = web;
            d.record.logoUrl = logo;
            d.record.coverUrl = cover;
            d.header.appId = d.record.GetId();
        };
    };
    const std::string url = "https://kova.example";
    // A second burn beside the 500 coins in output 2 of the draft. The cases on the amount change
    // that output itself, to one unit below 50 coins and one unit above 500, and the case without
    // a burn removes it.
    const CTxOut burn = To(OnSelectedNetwork(g_strCancelledKovaAddress), COIN);
    // Outcomes that end in a comma and a space leave out the detail that follows, since only the
    // beginning is compared. Drafts are checked unsigned here, so no case depends on a signature.
    ExpectRefusals<CAppData>(
        Register(),
        {
            {"50 register_app: conflict with locked txout",
             [](auto& d) { d.tx.vout[0].nUnlockedHeight = 20000; }},
            {"50 register_app: invalid txout value", [](auto& d) { ++d.tx.vout[0].nValue; }},
            {"50 register_app: parse reserve failed",
             [](auto& d) { d.tx.vout[0].vReserve = Unreadable(d.header); }},
            {"50 register_app: txout address is different from admin address, ",
             [&](auto& d) { d.admin = other.address; }},
            {"50 register_app: txin address is different from admin address, ",
             [&](auto& d) { d.tx.vin.emplace(d.tx.vin.begin(), Coin(other)); }},
            {"50 register_app: app id is conflicted with app data",
             [](auto& d) { d.record.appName += "s"; }},
            {"10 register_app: invalid app name or contain keyword, ",
             [&](auto& d) {
                 // One character too long; 50 are accepted at the end of this test.
                 d.record.appName = std::string(51, 'a');
                 setId(d);
             }},
            {"10 register_app: invalid app desc",
             [&](auto& d) {
                 // One character too long again, as 600 are accepted below.
                 d.record.appDesc = std::string(601, 'a');
                 setId(d);
             }},
            {"10 register_app: invalid developer type, 0",
             [&](auto& d) {
                 d.record.devType = 0;
                 setId(d);
             }},
            {"10 register_app: invalid developer name or contain keyword, KOVA",
             [&](auto& d) {
                 d.record.devName = "KOVA";
                 setId(d);
             }},
            {"10 register_app: personal app logo url, ",
             [&](auto& d) {
                 // The same url is fine for developer type 1. The draft has type 2, a personal
                 // application, which may not bring a logo.
                 d.record.logoUrl = url;
                 setId(d);
             }},
            {"10 register_app: invalid web url, http://", company("http://", url, url)},
            {"10 register_app: invalid app logo url, ", company(url, "", url)},
            {"10 register_app: invalid app cover url, ftp", company(url, url, "ftp://x")},
            {"10 register_app: tx can contain register txout and simple kova txout only, ",
             AddRemark<CAppData>},
            {"10 register_app: cannot parse txout address, ",
             [](auto& d) { d.tx.vout[1].scriptPubKey = CScript() << OP_1; }},
            {"10 register_app: cancel kova repeatedly",
             [&](auto& d) { d.tx.vout.push_back(burn); }},
            {"50 register_app: need cancel kova", [](auto& d) { d.tx.vout.pop_back(); }},
            {"10 register_app: invalid kova cancelld amount",
             [](auto& d) { d.tx.vout[2].nValue = 50 * COIN - 1; }},
            {"10 register_app: invalid kova cancelld amount",
             [](auto& d) { d.tx.vout[2].nValue = 500 * COIN + 1; }},
            {"10 invalid txout address, ",
             [](auto& d) { d.tx.vout[0].scriptPubKey = CScript() << OP_1; }},
            {"0 3-bad-txns-inputs-spent", [](auto& d) { d.tx.vin[0].prevout.n = 1000; }},
        });

    // The other side of the limits: the longest name and description, with all three urls. The
    // call to company has to come last, because it derives the id from everything set before.
    auto draft = Register();
    draft.record.appName = std::string(50, 'a');
    draft.record.appDesc = std::string(600, 'a');
    company(url, url, url)(draft);
    EXPECT_EQ(Check(Finish(draft)), "");
}

// Or a name could be held for good by one that no miner takes.
TEST_F(Applications, ARegistrationBuildsOnNothingThatGoesFree)
{
    // One input and one output, so the fee is whatever the value falls short of the coin.
    const auto passOn = [&](const COutPoint& coin, CAmount value) {
        CMutableTransaction tx;
        tx.vin.emplace_back(coin);
        tx.vout.push_back(CoinsTo(admin, value));
        return Sign(tx);
    };
    // A fortune holds 502 coins and all of them are passed on, which makes the fee zero.
    const CTransaction free = passOn(Fortune(), 502 * COIN);
    ASSERT_TRUE(chain.Send(free)) << chain.RejectReason();
    // Pays 100000 itself but spends the free payment, which is still in the pool.
    const CTransaction paying = passOn({free.GetHash(), 0}, 502 * COIN - 100000);
    ASSERT_TRUE(chain.Send(paying)) << chain.RejectReason();
    // The coin is 100000 smaller than the fortune it replaces, so the returned coins shrink by the
    // same amount and the fee of the draft stays as it was.
    const auto onPaying = [&](auto draft) {
        draft.tx.vin[0].prevout = COutPoint(paying.GetHash(), 0);
        draft.tx.vout[1].nValue -= 100000;
        return Sign(Finish(draft));
    };
    const CTransaction registration = onPaying(Register());
    // The direct parent pays a fee, yet both are refused: the rule reaches back to the free
    // payment behind it. Issues are held to it just as registrations are.
    for (const CTransaction& tx : {registration, onPaying(Issue())}) {
        EXPECT_FALSE(chain.Send(tx));
        EXPECT_EQ(chain.RejectReason(),
                  "its coins come from a payment with too low a fee: wait for a block");
    }

    // What was in a block comes back all the same.
    const CBlockIndex* fork = chain.Mine(1, {free, paying, registration})->pprev;
    // Two blocks on the parent outweigh the single one, which is disconnected. Its transactions
    // return to the pool, among them the registration that Send refused above.
    chain.MineOn(fork, 2);
    EXPECT_TRUE(mempool.exists(registration.GetHash()));
    // Only the two payments are mined again, so the registration has to stay in the pool by
    // itself.
    chain.Mine(1, {free, paying});
    EXPECT_TRUE(mempool.exists(registration.GetHash()));
}

TEST_F(Applications, TheBurnIsExactOnceTheNodeIsSynchronised)
{
    auto draft = Register();
    // Lies between the outer bounds of 50 and 500 coins, so only the rule for the exact amount can
    // refuse it.
    draft.tx.vout[2].nValue = 60 * COIN;
    EXPECT_EQ(Check(Finish(draft), true), "") << "the height is not known yet";
    // The check for a block is given a height and is exact whether or not the node is
    // synchronised.
    EXPECT_EQ(Check(Finish(draft)), "10 register_app: invalid kova cancelld amount");

    while (!IsBlockchainSynced()) masternodeSync.SwitchToNextStage(nullptr);
    // The pool now gives the same answer as a block, and the untouched draft with its 500 coins
    // still passes.
    EXPECT_EQ(Check(Finish(draft), true), "10 register_app: invalid kova cancelld amount");
    EXPECT_EQ(Check(Finish(Register()), true), "");
    // The sync state is global; left as it is, it would change what later tests get from the pool.
    masternodeSync.Reset();
}

TEST_F(Applications, NamesAndIdsAreTakenOnce)
{
    const auto first = Register("Notes");
    const CTransaction tx = Sign(Finish(first));
    // Each draft spends a fortune of its own, so they clash with the first one by id or name and
    // not over inputs. Equal fields give an equal id, while the name in other letter case is taken
    // although its record differs.
    auto sameId = Register("Notes");
    auto sameName = Register("nOTES");
    EXPECT_TRUE(chain.Send(tx)) << chain.RejectReason();

    // While the first one waits, and once it is in the chain.
    for (const bool confirmed : {false, true}) {
        if (confirmed) chain.Mine(1, {tx});
        // Without the pool the name is free until the block is mined; with it, the name is taken
        // from the moment the first registration is sent.
        EXPECT_EQ(ExistAppName("NOTES", false), confirmed);
        EXPECT_TRUE(ExistAppName("NOTES", true));
        for (const bool inPool : {false, true}) {
            // A block is judged by the chain alone, as its validity cannot depend on what happens
            // to wait in one node's pool.
            const bool visible = confirmed || inPool;
            EXPECT_EQ(
                Check(Finish(sameId), inPool),
                visible ? "10 register_app: existent app, " + first.header.appId.GetHex() : "");
            EXPECT_EQ(Check(Finish(sameName), inPool),
                      visible ? "10 register_app: existent app name, nOTES" : "");
        }
    }

    // One block cannot hold a name twice either.
    ExpectBadBlock({Sign(Finish(Register("Maps"))), Sign(Finish(Register("maps")))},
                   "register_app: existent app name, maps");
}

TEST_F(Applications, OnlyTheAdministratorSetsAuthorities)
{
    const uint256 appId = Registered();
    ExpectRefusals<CAuthData>(
        SetAuthority(appId, 1000, other.address),
        {
            {"50 set_auth: conflict with locked txout",
             [](auto& d) { d.tx.vout[0].nUnlockedHeight = 20000; }},
            {"50 set_auth: invalid kova amount", [](auto& d) { ++d.tx.vout[0].nValue; }},
            {"10 set_auth: non-existent app", [](auto& d) { d.header.appId = uint256S("77"); }},
            {"50 set_auth: txout address is different from admin address",
             [&](auto& d) { d.tx.vout[0].scriptPubKey = other.script; }},
            {"50 set_auth: parse reserve failed",
             [](auto& d) { d.tx.vout[0].vReserve = Unreadable(d.header); }},
            {"10 set_auth: invalid set type", [](auto& d) { d.record.setType = 0; }},
            {"10 set_auth: set type is conflicted with app cmd",
             [](auto& d) { d.record.setType = 2; }},
            {"10 set_auth: invalid user address", [](auto& d) { d.record.userAddress = "you"; }},
            {"10 set_auth: invalid user address", [](auto& d) { d.record.userAddress += " "; }},
            {"10 set_auth: admin don't need to set auth",
             [&](auto& d) { d.record.userAddress = admin.address; }},
            {"10 set_auth: non-existent auth, cann't delete it",
             [](auto& d) {
                 // Type and command have to change together. With the type alone, the draft runs
                 // into the conflict shown above before anyone asks whether the authority exists.
                 d.record.setType = 2;
                 d.header.nAppCmd = PAYLOAD_DELETE_AUTH;
             }},
            {"10 set_auth: tx can contain set_auth txout and simple kova txout only, ",
             AddRemark<CAuthData>},
            {"10 set_auth: txin address is different from admin address, ",
             [&](auto& d) { d.tx.vin.emplace_back(Coin(other)); }},
        });

    // Once the authority is confirmed the answers turn round: adding it again is refused and
    // deleting it passes.
    Confirm(SetAuthority(appId, 1000, other.address));
    EXPECT_EQ(Check(Finish(SetAuthority(appId, 1000, other.address))),
              "10 set_auth: existent auth, don't need to add it");
    EXPECT_EQ(Check(Finish(SetAuthority(appId, 1000, other.address, false))), "");

    // A change in the pool blocks the next one of the same kind there, not in a block.
    chain.Send(Sign(Finish(SetAuthority(appId, 0, ALL_USERS))));
    chain.Send(Sign(Finish(SetAuthority(appId, 1001, ALL_USERS))));
    // Code 1 is not the one that waits, but 0 and 1 share a rule, so the waiting 0 blocks it. Code
    // 1001 is blocked by the same code in the pool.
    const auto everything = Finish(SetAuthority(appId, 1, ALL_USERS));
    const auto again = Finish(SetAuthority(appId, 1001, ALL_USERS));
    EXPECT_EQ(Check(everything, true),
              "10 set_auth: don't set auth(0 or 1) repeatedlly util next block is comming");
    EXPECT_EQ(Check(again, true),
              "10 set_auth: don't set auth repeatedlly util next block is comming");
    // Both outcomes are empty when they pass, so one comparison covers the two.
    EXPECT_EQ(Check(everything) + Check(again), "");
}

// A new node, or one in lite mode, does not know the sporks under which old blocks were made.
TEST_F(Applications, NoBlockIsJudgedByTheLimitsThatSporksRaise)
{
    auto registration = Register();
    // Types 1 and 2 are accepted elsewhere in these tests. Type 3 is refused by the pool with
    // score 0, which does not count against the sender, and a block that holds it passes.
    registration.record.devType = 3;
    registration.header.appId = registration.record.GetId();
    EXPECT_EQ(Check(Finish(registration), true), "0 register_app: invalid developer type, 3");
    EXPECT_EQ(Check(Finish(registration)), "");

    auto change = SetAuthority(Registered(), 1000, other.address);
    // The id needs no update here, since it belongs to the registered application and not to this
    // record.
    change.record.setType = 3;
    EXPECT_EQ(Check(Finish(change), true), "0 set_auth: invalid set type");
    EXPECT_EQ(Check(Finish(change)), "");
}

TEST_F(Applications, DataIsPostedWithPermission)
{
    const uint256 appId = Registered();
    // The good draft is the administrator's own, and it passes although no authority has been set
    // for the code.
    ExpectRefusals<CExtendData>(
        Extend(appId, 1000, admin),
        {
            {"50 extenddata: conflict with locked txout",
             [](auto& d) { d.tx.vout[0].nUnlockedHeight = 20000; }},
            {"50 extenddata: invalid kova amount", [](auto& d) { ++d.tx.vout[0].nValue; }},
            {"10 extenddata: non-existent app", [](auto& d) { d.header.appId = uint256S("77"); }},
            {"10 extenddata: invalid auth", [](auto& d) { d.record.auth = 999; }},
            {"10 extenddata: invalid extend data", [](auto& d) { d.record.extendData = ""; }},
            {"10 extenddata: invalid extend data",
             [](auto& d) { d.record.extendData = std::string(2957, 'x'); }},
            {"10 extenddata: tx can contain extenddata txout and simple kova txout only, ",
             AddRemark<CExtendData>},
            {"10 extenddata: txin address is different from txout address, ",
             [&](auto& d) { d.tx.vin.emplace_back(Coin(other)); }},
        });

    const char* const denied = "10 extenddata: current user's permission is denied";
    const char* const allDenied = "10 extenddata: all users's all permissions are denied";
    const char* const ownDenied = "10 extenddata: current user's all permissions are denied";
    // The steps build on one another, so their order matters. The outcome is for code 1000 and
    // otherCode is for 1001, which is never granted by itself. Code 0 closes all permissions and 1
    // opens them: a 0 for the user outweighs the grant of 1000 to everyone, and a 0 for everyone
    // outweighs the user's own 1.
    const struct {
        uint32_t auth;
        std::string user;
        bool grant;
        std::string outcome, otherCode;
    } steps[] = {
        {1000, other.address, true, "", denied},
        {1000, other.address, false, denied, denied},
        {1000, ALL_USERS, true, "", denied},
        {0, other.address, true, ownDenied, ownDenied},
        {1, other.address, true, "", ""},
        {0, ALL_USERS, true, allDenied, allDenied},
        {1, ALL_USERS, true, "", ""},
    };
    // The starting point: without any authority, a user other than the administrator may not post.
    EXPECT_EQ(Post(appId, 1000), denied);
    for (const auto& step : steps) {
        const auto change = SetAuthority(appId, step.auth, step.user, step.grant);
        const CTransaction tx = Sign(Finish(change));
        EXPECT_TRUE(chain.Send(tx)) << chain.RejectReason();
        // A waiting change blocks the posts it bears on, even when it would allow them. Codes 0
        // and 1 bear on all permissions, so the post uses 1000 for them, while the reason names
        // the code of the change.
        EXPECT_EQ(
            Check(Finish(Extend(appId, step.auth > 1 ? step.auth : 1000, other)), true),
            tinyformat::format("10 extenddata: %s's permission (%u) are unconfirmed in memory "
                               "pool",
                               step.user == ALL_USERS ? "all users" : "current user", step.auth));
        // Only the block puts the change into effect for the two checks that follow.
        chain.Mine(1, {tx});
        EXPECT_EQ(Post(appId, 1000), step.outcome);
        EXPECT_EQ(Post(appId, 1001), step.otherCode);
    }

    // Passes because the last step opened all permissions to everyone.
    const CTransaction posted = Confirm(Extend(appId, 1000, other));
    EXPECT_TRUE(DependsOnPermission(posted));
    // The administrator posts without a grant, so nothing that happens to permissions can affect
    // this one.
    EXPECT_FALSE(DependsOnPermission(Finish(Extend(appId, 1000, admin))));
    std::vector<std::pair<uint256, std::string>> data;
    EXPECT_TRUE(GetExtendDataByTxId(posted.GetHash(), data));
    EXPECT_EQ(data, (std::vector<std::pair<uint256, std::string>>{{appId, "a note"}}));
    // An id that is not in the chain makes the query return false.
    EXPECT_FALSE(GetExtendDataByTxId(uint256S("77"), data));
}
