/*
 * Checks how masternode announcements enter the list, replace one another or are refused. They
 * arrive as message "mnb" through a test peer, whose Send returns the penalty points, or directly
 * through Announce. Two things recur: what a node has stored must not change through a forgery,
 * and a refused copy must not be remembered as seen, since the true one can have the same hash.
 * Times are offsets from a clock that the tests move. A listed entry can be replaced only after 30
 * seconds, and until then a newer announcement waits for AcceptWaitingBroadcasts.
 */
#include "masternode/broadcast.h"

#include "../wallet/wallet_fixture.h"
#include "connections/local.h"
#include "consensus/chainparams.h"
#include "keys/address.h"
#include "listfixture.h"
#include "masternode/local.h"
#include "net/timedata.h"
#include "support/heights.h"
#include "support/testpeer.h"
#include "validation/globals.h"
#include "wallet/wallet.h"

namespace
{
using BroadcastTest = ListTest;
using Change = std::function<void(CMasternodeBroadcast&)>;

TEST_F(BroadcastTest, NewEntryKeepsItsConfirmationBlock)
{
    const TestMasternode& mn = masternodes.Make();
    // Confirmed in block 5, well below the tip, so the entry must look up that block and not take
    // the newest one.
    masternodes.SetCollateral(mn, masternodes.Collateral(mn), 5);
    const CMasternodeBroadcast mnb = mn.Broadcast();
    EXPECT_EQ(peer.Send("mnb", mnb), 0);

    const CMasternode entry = mn.Entry();
    EXPECT_EQ(entry.collateralConfBlockHash, chainActive[5]->GetBlockHash());
    EXPECT_EQ(entry.nTimeLastWatchdogVote, mnb.sigTime);
    EXPECT_EQ(entry.lastPing.vchSig, mnb.lastPing.vchSig);
    EXPECT_TRUE(Seen(mnb));
    // A new entry also hands its network address to the connection manager.
    EXPECT_EQ(masternodes.connman.GetAddressCount(), 1u);
}

// A reorganisation changes that block, and then some nodes would refuse whom the others list. But
// whoever ran another masternode of the owner before must not take this one.
TEST_F(BroadcastTest, ItMayBeSomeHoursOlderThanTheCollateralsBlock)
{
    const TestMasternode& mn = masternodes.Make();
    const int64_t block = chain.Mine()->GetBlockTime();
    masternodes.SetCollateral(mn, masternodes.Collateral(mn), chainActive.Height());
    // Broadcast takes an offset from the present, so a fixed time is turned into one.
    const auto dated = [&](int64_t time) { return mn.Broadcast(time - GetAdjustedTime()); };
    // The limit is 30000 seconds, or 8 hours and 20 minutes, before the block. The refused one
    // goes first because after an accepted one the masternode would already be listed.
    EXPECT_FALSE(masternodes.Announce(dated(block - 30001)));
    EXPECT_TRUE(masternodes.Announce(dated(block - 30000)));
}

TEST_F(BroadcastTest, RefusedOnesLeaveNoTraceAndTheTrueOneStillPasses)
{
    const TestMasternode& mn = masternodes.Make();
    const TestMasternode& thief = masternodes.Make();
    // Signs again after the change, so that the case is judged by its content and not by a broken
    // signature. The change is captured by value because the returned function outlives the
    // parameter.
    const auto resigned = [&](Change change) -> Change {
        return [&, change](auto& mnb) {
            change(mnb);
            mn.Sign(mnb);
        };
    };
    // Broken signatures and a script in the input cost 100 points, while the rest cost nothing.
    // The last two are not signed again and still cost nothing, because the signature does not
    // cover the collateral.
    const std::tuple<const char*, int, Change> cases[] = {
        {"signature", 100, [&](auto& mnb) { thief.Sign(mnb); }},
        {"address", 100, [&](auto& mnb) { mnb.addr = thief.addr; }},
        {"operating key", 100, [&](auto& mnb) { mnb.pubKeyMasternode = thief.PubKey(); }},
        {"script", 100, [](auto& mnb) { mnb.vin.scriptSig << OP_1; }},
        {"future", 0, resigned([](auto& mnb) { mnb.sigTime += 3601; })},
        {"old protocol", 0, resigned([](auto& mnb) { mnb.nProtocolVersion = 70205; })},
        {"main port", 0, resigned([](auto& mnb) { mnb.addr = Address("11.1.1.1:5555"); })},
        {"no collateral", 0, [](auto& mnb) { mnb.vin.prevout.n = 9; }},
        {"foreign collateral", 0, [&](auto& mnb) { mnb.vin.prevout = thief.outpoint; }},
    };
    const std::string before = Stored();
    for (const auto& [what, points, change] : cases) {
        // Each case starts from a good announcement and differs from it in one respect.
        CMasternodeBroadcast mnb = mn.Broadcast();
        change(mnb);
        EXPECT_EQ(peer.Send("mnb", mnb), points) << what;
        EXPECT_FALSE(masternodes.Announce(mnb)) << what;
        EXPECT_EQ(Stored(), before) << what;
    }
    EXPECT_EQ(masternodes.connman.GetAddressCount(), 0u);
    // 3600 seconds ahead is the last time that passes; the case above used 3601.
    EXPECT_TRUE(masternodes.Announce(mn.Broadcast(3600)));
}

TEST_F(BroadcastTest, OwnerOfASisterOutputCannotClaimTheCollateral)
{
    const TestMasternode& owner = masternodes.Make();
    TestMasternode thief = masternodes.Make();
    // The next output of the same transaction, paid to the thief's own key.
    thief.outpoint = COutPoint(owner.outpoint.hash, owner.outpoint.n + 1);
    masternodes.SetCollateral(thief, masternodes.Collateral(thief));
    // The thief now names the owner's output but signs with the key of its own. Sharing the
    // transaction must not be enough.
    thief.outpoint = owner.outpoint;
    EXPECT_EQ(peer.Send("mnb", thief.Broadcast()), 33);
    EXPECT_TRUE(masternodes.Announce(owner.Broadcast()));
}

TEST_F(BroadcastTest, UnconfirmedCollateralIsEnteredByNoPathUntilItIsConfirmed)
{
    const TestMasternode& mn = masternodes.Make();
    // One block above the tip, so the collateral counts as not yet confirmed.
    masternodes.SetCollateral(mn, masternodes.Collateral(mn), chainActive.Height() + 1);
    const CMasternodeBroadcast mnb = mn.Broadcast(1000);
    EXPECT_EQ(peer.Send("mnb", mnb), 0);
    // This second way into the list returns its reason as text, and an empty text means success.
    EXPECT_EQ(mnodeman.UpdateMasternodeList(mnb, masternodes.connman),
              "Masternode input must have at least 1 confirmations");
    EXPECT_FALSE(mnodeman.Has(mn.outpoint));

    const CBlockIndex* confirmation = chain.Mine();
    // The very same announcement passes once the block is there, so the earlier attempts must not
    // have marked it as used.
    EXPECT_EQ(mnodeman.UpdateMasternodeList(mnb, masternodes.connman), "");
    EXPECT_EQ(mn.Entry().collateralConfBlockHash, confirmation->GetBlockHash());
}

TEST_F(BroadcastTest, ACopyWithoutItsOwnPingIsRefusedAndTheTrueOneStillPasses)
{
    const TestMasternode& other = masternodes.Make();
    using Forge = std::function<void(const TestMasternode&, CMasternodePing&)>;
    // In turn: no ping at all, a ping signed by another masternode, one dated 3601 seconds ahead,
    // and one properly signed but naming another collateral.
    const Forge forgeries[] = {
        [](auto&, auto& ping) { ping = {}; },
        [&](auto&, auto& ping) { other.Sign(ping); },
        [](auto& mn, auto& ping) { ping = mn.Ping(3601); },
        [&](auto& mn, auto& ping) {
            ping.vin.prevout = other.outpoint;
            mn.Sign(ping);
        },
    };
    for (const Forge& forge : forgeries) {
        // A new masternode for each forgery, as the previous one is listed by the end of its
        // round.
        const TestMasternode& mn = masternodes.Make();
        CMasternodeBroadcast forged = mn.Broadcast(-600);
        forge(mn, forged.lastPing);
        EXPECT_EQ(peer.Send("mnb", forged), 0);
        EXPECT_FALSE(mnodeman.Has(mn.outpoint));
        // The hash leaves out the ping, so forged and true copy share it. If the forged one were
        // remembered, the true one would be passed over as known.
        EXPECT_FALSE(Seen(forged));

        // Dated ten minutes back, it is ENABLED at once, where an announcement of this very second
        // starts as PRE_ENABLED.
        peer.Send("mnb", mn.Broadcast(-600));
        EXPECT_EQ(mn.Entry().GetStatus(), "ENABLED");
        EXPECT_TRUE(Seen(forged));
    }
}

TEST_F(BroadcastTest, ReplayedOldPingGivesWayToThatOfTheTrueCopy)
{
    const TestMasternode& mn = masternodes.Make();
    const CMasternodeBroadcast honest = mn.Broadcast();
    CMasternodeBroadcast forged = honest;
    // The ping is genuine, only old, so nothing about its signature gives the copy away. Its age
    // puts the entry straight into the state that asks for a new start.
    forged.lastPing = mn.Ping(-MN_NEW_START_REQUIRED_SECONDS);
    peer.Send("mnb", forged);
    EXPECT_EQ(Checked(mn), "NEW_START_REQUIRED");
    // The hash has to be forgotten together with that state, otherwise the honest copy could not
    // repair the entry.
    EXPECT_FALSE(Seen(honest));

    peer.Send("mnb", honest);
    EXPECT_EQ(mn.Entry().GetStatus(), "PRE_ENABLED");
    EXPECT_TRUE(Seen(honest));
}

TEST_F(BroadcastTest, PingOfAnUnknownBlockStays)
{
    const TestMasternode& mn = masternodes.Make();
    CMasternodeBroadcast mnb = mn.Broadcast(-600);
    mnb.lastPing.blockHash = uint256S("01");
    // Signed after the change, so the unknown block is the only unusual thing about this ping.
    mn.Sign(mnb.lastPing);
    ASSERT_TRUE(masternodes.Announce(mnb));
    EXPECT_EQ(mn.Entry().GetStatus(), "EXPIRED");
    // The entry starts as EXPIRED although its ping is recent, and the next check puts that right
    // without a further ping.
    EXPECT_EQ(Checked(mn), "ENABLED");
}

// A flood of them costs each node one change in half a minute, and all end with the same one.
TEST_F(BroadcastTest, TheNewestWinsInWhateverOrderTheyComeAndMayHaveToWait)
{
    TestMasternode& mn = masternodes.Make();
    const CMasternodeBroadcast first = mn.Broadcast();
    ASSERT_TRUE(masternodes.Announce(first));
    // A score that a new entry would not have, to show below that the replacement resets it.
    mn.Edit([](CMasternode& entry) { entry.nPoSeScore = 3; });
    mn.addr = Address("11.9.9.9");
    const CMasternodeBroadcast older = mn.Broadcast(1);
    // Both later announcements carry the new address. The key made between them tells which one
    // won.
    mn.key.MakeNewKey(true);
    const CMasternodeBroadcast second = mn.Broadcast(2);

    // One second short of the 30 that an entry must stand.
    PassTime(29);
    EXPECT_TRUE(masternodes.Announce(second));
    // It comes after the newer one but must not push it out of the waiting place.
    EXPECT_TRUE(masternodes.Announce(older));
    mnodeman.AcceptWaitingBroadcasts(masternodes.connman);
    EXPECT_EQ(mn.Entry().addr, first.addr);
    EXPECT_TRUE(Seen(first));
    EXPECT_FALSE(Seen(second));

    PassTime(1);
    mnodeman.AcceptWaitingBroadcasts(masternodes.connman);
    EXPECT_EQ(mn.Entry().addr, mn.addr);
    EXPECT_EQ(mn.Entry().pubKeyMasternode, mn.PubKey());
    EXPECT_EQ(mn.Entry().nPoSeScore, 0);
    EXPECT_FALSE(Seen(first));
    EXPECT_TRUE(Seen(second));

    // The old one is refused from now on, though without penalty, since an honest peer may still
    // pass it on.
    EXPECT_FALSE(masternodes.Announce(first));
    EXPECT_EQ(masternodes.nDos, 0);
}

TEST_F(BroadcastTest, OfTwoBroadcastsOfOneSecondTheSameStaysInWhateverOrder)
{
    TestMasternode& mn = masternodes.Make();
    std::vector<CMasternodeBroadcast> rivals{mn.Broadcast()};
    mn.key.MakeNewKey(true);
    rivals.push_back(mn.Broadcast());
    // The operating key is not part of the hash, so the two cannot be told apart or ranked by it.
    ASSERT_EQ(rivals[0].GetHash(), rivals[1].GetHash());

    std::set<CPubKey> keys;
    for (int order = 0; order < 2; ++order) {
        // The second round starts with an empty list and the opposite order of arrival.
        mnodeman.Clear();
        for (const CMasternodeBroadcast& mnb : rivals) {
            EXPECT_EQ(peer.Send("mnb", mnb), 0);
            // After 30 seconds the listed entry may be replaced, so it is the choice between the
            // two that counts and not the waiting time.
            PassTime(30);
        }
        keys.insert(mn.Entry().pubKeyMasternode);
        // The peer that sent the other announcement is told of this one.
        EXPECT_EQ(peer.Got("mnb"), mn.Entry().pubKeyMasternode == rivals[0].pubKeyMasternode);
        std::ranges::reverse(rivals);
    }
    // Both orders must end with the same key, otherwise nodes would disagree for good depending on
    // what reached them first.
    EXPECT_EQ(keys.size(), 1u);
}

// Nobody else lists that one, and a masternode needs the entry that the others have.
TEST_F(BroadcastTest, AnyReplacesOneThatThisNodeTookWhileItsClockWasFast)
{
    const TestMasternode& mn = masternodes.Make();
    const CMasternodeBroadcast others = mn.Broadcast();
    // The clock runs five hours ahead while the second announcement is made and accepted, so the
    // entry bears a time that lies in the future once the clock is right again.
    PassTime(18000);
    const CMasternodeBroadcast early = mn.Broadcast();
    ASSERT_TRUE(masternodes.Announce(early));
    PassTime(-18000);
    // Lets the 30 seconds of the listed entry go by, so that a replacement need not wait.
    PassTime(30);
    const TestListener listener;
    const CNodeRef node = masternodes.connman.ConnectNode({listener.address, NODE_NETWORK});
    ASSERT_TRUE(node);
    // No handshake takes place here, so the version and the finished connection are set by hand.
    node->SetSendVersion(PROTOCOL_VERSION);
    node->fSuccessfullyConnected = true;
    mnodeman.CheckAndRemove(masternodes.connman);
    // A check that meets such an entry asks a connected node for its own, which shows in the bytes
    // sent under this command.
    EXPECT_GT(node->mapSendBytesPerMsgCmd["ubeg"], 0u) << "the others have another";
    // It is older than the listed one and would normally lose to it.
    EXPECT_TRUE(masternodes.Announce(others));
    EXPECT_EQ(mn.Entry().sigTime, others.sigTime);
    EXPECT_EQ(mn.Entry().lastPing.sigTime, others.sigTime);
    EXPECT_FALSE(Seen(early));
    // Its time is still 18000 - 30 = 17970 seconds ahead, far more than the 3600 allowed.
    EXPECT_FALSE(masternodes.Announce(early));
}

TEST_F(BroadcastTest, ForgeriesChangeNoListedEntry)
{
    const TestMasternode& mn = masternodes.Add();
    TestMasternode thief = masternodes.Make();
    thief.outpoint = mn.outpoint;
    mnodeman.Check();
    const std::string before = Stored();

    // The thief's announcement is consistent in itself, but its collateral key does not own this
    // output: 33 points. A foreign signature under the owner's data costs 100.
    EXPECT_EQ(peer.Send("mnb", thief.Broadcast()), 33);
    CMasternodeBroadcast forged = mn.Broadcast();
    thief.Sign(forged);
    EXPECT_EQ(peer.Send("mnb", forged), 100);

    CMasternodeBroadcast repeat = mn.Broadcast(-600);
    // A changed sequence number still passes while a changed address does not, and neither alters
    // what is stored.
    repeat.vin.nSequence = 1;
    EXPECT_TRUE(masternodes.Announce(repeat));
    repeat.addr = thief.addr;
    EXPECT_FALSE(masternodes.Announce(repeat));
    EXPECT_EQ(Stored(), before);
}

// The signature does not name the collateral, so any peer could replay it for another one.
TEST_F(BroadcastTest, AnAnnouncementSpeaksForOneOfItsOwnersCollateralsOnly)
{
    const TestMasternode& first = masternodes.Add();
    // The true announcement is one second older than the replayed one, of the same second, or one
    // second newer.
    for (const int offset : {-1, 0, 1}) {
        TestMasternode& second = masternodes.Make();
        second.collateralKey = first.collateralKey;
        // Set again after the key was exchanged, so that the output belongs to the shared owner.
        masternodes.SetCollateral(second, masternodes.Collateral(second));
        const auto replay = [&] {
            CMasternodeBroadcast mnb = first.Broadcast();
            // Only the input is exchanged. The signature remains valid, so the replay costs the
            // peer nothing.
            mnb.vin = CTxIn(second.outpoint);
            EXPECT_EQ(peer.Send("mnb", mnb), 0);
        };
        replay();
        EXPECT_EQ(peer.Send("mnb", second.Broadcast(offset)), 0);
        // Even the older one has to win, which means that time alone does not decide between them.
        EXPECT_EQ(second.Entry().pubKeyMasternode, second.PubKey()) << offset;
        PassTime(MN_MIN_BROADCAST_SECONDS + 1);
        // This replay is newer than the entry and comes after the waiting time, the two things
        // that would otherwise let it in.
        replay();
        EXPECT_EQ(second.Entry().addr, second.addr);
        EXPECT_EQ(Checked(second), "PRE_ENABLED");
    }
}

TEST_F(BroadcastTest, OurOwnFollowsTheSameRulesAndTheLocalMasternodeHearsOfIt)
{
    TestMasternode& mn = masternodes.Make();
    ASSERT_TRUE(masternodes.Announce(mn.Broadcast()));
    masternodes.RunAs(mn, masternodes.connman);
    mn.addr = Address("11.9.9.9");
    PassTime(29);
    EXPECT_TRUE(masternodes.Announce(mn.Broadcast()));
    // Accepted for waiting only: the local masternode learns of it when it enters the list, one
    // second later, and not before.
    EXPECT_EQ(activeMasternode.GetStateString(), "STARTED");
    PassTime(1);
    mnodeman.AcceptWaitingBroadcasts(masternodes.connman);
    EXPECT_EQ(activeMasternode.GetStateString(), "NOT_CAPABLE");
}

TEST_F(BroadcastTest, CreationGivesOneThatPassesOrSaysWhyNot)
{
    const TestMasternode& mn = masternodes.Make();
    std::string error;
    CMasternodeBroadcast mnb;
    const auto create = [&](const CKey& signer) {
        return CMasternodeBroadcast::Create(mn.outpoint, mn.addr, signer,
                                            mn.collateralKey.GetPubKey(), mn.key, mn.PubKey(),
                                            error, mnb);
    };
    fReindex = true;
    // During a reindex creation fails without giving a reason, so an empty error does not mean
    // success.
    EXPECT_FALSE(create(mn.collateralKey));
    fReindex = false;
    EXPECT_EQ(error, "");
    // Signed with the operating key where the collateral's key is needed.
    EXPECT_FALSE(create(mn.key));
    EXPECT_EQ(error, "Failed to sign broadcast, masternode=" + mn.outpoint.ToStringShort());
    ASSERT_TRUE(create(mn.collateralKey));
    EXPECT_TRUE(masternodes.Announce(mnb));
    EXPECT_EQ(Checked(mn), "PRE_ENABLED");

    const auto errorOf = [&](const std::string& key, bool offline) {
        EXPECT_FALSE(
            CMasternodeBroadcast::Create("1.2.3.4:1", key, "ab", "0", error, mnb, offline));
        return error;
    };
    // The state of the sync is looked at before the key, so the first call complains about the
    // sync although its key is bad too. The offline flag skips that test and gets as far as the
    // key.
    SetSyncStage(MASTERNODE_SYNC_GOVERNANCE);
    EXPECT_EQ(errorOf("secret", false),
              "Sync in progress. Must wait until sync is complete to start Masternode");
    EXPECT_EQ(errorOf("secret", true), "Invalid masternode key");
    EXPECT_EQ(errorOf(CQuenarySecret(mn.key).ToString(), true),
              "Could not allocate outpoint ab:0 for masternode 1.2.3.4:1: Failed to find "
              "Masternode UTXO: it is spent, not confirmed yet or never was. \"masternode "
              "outputs\" lists the collaterals of this wallet");
}

TEST_F(BroadcastTest, PublicNetworksWantAPublicAddressAndTheirKindOfPort)
{
    // On main the port must be 5555, and elsewhere it must be another. Main and test want a public
    // IPv4 address, while regtest also takes the local one.
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"main", "11.0.0.1:5555", true},   {"main", "11.0.0.1:5556", false},
        {"main", "10.0.0.1:5555", false},  {"main", "[2a00::1]:5555", false},
        {"test", "11.0.0.1:5555", false},  {"test", "11.0.0.1:5556", true},
        {"test", "127.0.0.1:5556", false}, {"regtest", "127.0.0.1:5556", true},
    };
    CMasternodeBroadcast mnb = masternodes.Make().Broadcast();
    LOCK(cs_main);
    // A node that does not call them needs the list all the same.
    SetLimited(NET_IPV4);
    for (const auto& [network, address, passes] : cases) {
        SelectParams(network);
        mnb.addr = Address(address);
        int points;
        EXPECT_EQ(mnb.SimpleCheck(points), passes) << network << " " << address;
    }
    // The limit is global and would otherwise reach into later tests. The last case has also left
    // regtest selected.
    SetLimited(NET_IPV4, false);
}

// Bases are built in the order of their list, so the heights are in force before the wallet and
// its chain come into being, and are restored after those are gone. The global pointer only
// borrows the wallet and is cleared before the fixture destroys it.
class WalletBroadcastTest : private ScopedHeights, public WalletTest
{
protected:
    WalletBroadcastTest() : ScopedHeights(MinedHeights()) { pwalletMain = wallet.get(); }
    ~WalletBroadcastTest() override { pwalletMain = nullptr; }
};

TEST_F(WalletBroadcastTest, CreationFromTextsWantsAGoodAddressAndAConfirmedCollateral)
{
    CKey key;
    CTxDestination miner;
    ASSERT_TRUE(ExtractDestination(chain.script, miner));
    ASSERT_TRUE(chain.keys.GetKey(std::get<CKeyID>(miner), key));
    {
        LOCK(wallet->cs_wallet);
        // The wallet gets the miner's key, whose text form also serves as the operating key below.
        ASSERT_TRUE(wallet->AddKeyPubKey(key, key.GetPubKey()));
    }
    chain.Mine(105);
    TestMasternodes masternodes(chain);

    CMutableTransaction funding;
    // Starts at minus the collateral and one coin more. Coinbases are added as inputs until the
    // sum is no longer negative.
    CAmount change = -1001 * COIN;
    for (int height = 1; change < 0; ++height) {
        funding.vin.emplace_back(chain.Coinbase(height).GetHash(), 0);
        change += chain.Coinbase(height).vout[0].nValue;
    }
    // The inputs exceed the collateral by change + 1 coin, of which 0.99 goes back with the
    // change. The fee is thus 0.01 coin.
    funding.vout = {{1000 * COIN, NewScript(), 7 * 86400},
                    {change + COIN * 99 / 100, chain.script}};
    const CTransaction tx = chain.Sign(funding);
    ASSERT_TRUE(chain.Send(tx)) << chain.RejectReason();

    CMasternodeBroadcast mnb;
    const auto errorOf = [&](const std::string& address, bool offline = false) {
        std::string error;
        const bool created =
            CMasternodeBroadcast::Create(address, CQuenarySecret(key).ToString(),
                                         tx.GetHash().ToString(), "0", error, mnb, offline);
        // Through this form a failure always has a reason here, and success leaves the text empty.
        EXPECT_EQ(created, error.empty());
        return error;
    };
    EXPECT_EQ(errorOf("localhost:1"), "Invalid address localhost:1 for masternode.");
    EXPECT_EQ(
        errorOf("11.0.0.1:5555"),
        "Invalid port 5555 for masternode 11.0.0.1:5555, 5555 is the only supported on mainnet.");
    EXPECT_EQ(errorOf("11.0.0.1:1"), "Masternode input must have at least 1 confirmations");
    // Offline, the unconfirmed collateral is enough, as it is known from the wallet's own
    // transaction.
    EXPECT_EQ(errorOf("11.0.0.1:1", true), "");
    // One block with the transaction turns the refusal above into success.
    chain.Mine(1, {tx});
    EXPECT_EQ(errorOf("11.0.0.1:1"), "");
    EXPECT_TRUE(masternodes.Announce(mnb));
}
}  // namespace
