// Transactions, filters and requests for data.
#include <gmock/gmock.h>

#include <filesystem>

#include "chain/chain.h"
#include "connections/local.h"
#include "connections/relay.h"
#include "consensus/limits.h"
#include "consensus/validation_state.h"
#include "log_capture.h"
#include "mempool/txmempool.h"
#include "messages/mixingbroadcast.h"
#include "messages/orphans.h"
#include "messages/peerstate.h"
#include "messages/questiontime.h"
#include "messages/txrelay.h"
#include "net/merkleblock.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "support/reject.h"
#include "support/testpeer.h"
#include "util/strencodings.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

namespace
{
// A chain with two coinbases that can be spent.
class RelayTest : public testing::Test
{
protected:
    RelayTest()
    {
        fCheckBlockIndex = false;
        node.chain.Mine(102);
        sender = node.Connect();
        listener = node.Connect({}, true);
    }

    CTransaction Payment(int height = 1) { return node.chain.Spend(node.chain.Coinbase(height)); }
    static std::vector<CInv> Items(const std::vector<CTransaction>& txs, int type = MSG_TX)
    {
        std::vector<CInv> items;
        for (const CTransaction& tx : txs) items.emplace_back(type, tx.GetHash());
        return items;
    }
    std::vector<CInv> Announced(TestPeer& peer) { return peer.Receive<std::vector<CInv>>("inv"); }
    // Else the peer hears of what is on offer every ten seconds.
    void OfferNow(TestPeer& peer)
    {
        const NodeId id = node.NodeOf(peer)->id;
        LOCK(cs_main);
        GetNodeState(id).nNextOffers = 0;
    }

    TestNode node;
    std::unique_ptr<TestPeer> sender, listener;
};

size_t CountOrphans()
{
    LOCK(cs_main);
    return mapOrphanTransactions.size() + mapOrphanTransactionsByPrev.size();
}

void TakeUp(QuestionTime& time)
{
    time.Charge(GetSteadyMicros() - 3600000000);
}

void GiveBack(QuestionTime& time)
{
    time.Charge(GetSteadyMicros() + 3600000000);
}

// Spends an unknown output, and pays no address.
CTransaction Orphan(uint64_t parent, uint32_t output = 0, size_t padding = 0)
{
    CMutableTransaction tx;
    uint256 hash;
    memcpy(hash.begin(), &parent, sizeof(parent));
    tx.vin.emplace_back(hash, output);
    tx.vin[0].scriptSig = CScript() << std::vector<unsigned char>(padding);
    return tx;
}
}  // namespace

TEST_F(RelayTest, PassesATransactionOn)
{
    const CTransaction tx = Payment();
    sender->Send("inv", Items({tx}));
    EXPECT_EQ(sender->Receive<std::vector<CInv>>("getdata"), Items({tx}));
    sender->Send("tx", tx);
    EXPECT_EQ(Announced(*listener), Items({tx}));
    listener->Send("getdata", Items({tx}));
    EXPECT_EQ(listener->Receive<CTransaction>("tx").GetHash(), tx.GetHash());
    EXPECT_GT(node.NodeOf(*sender)->nLastTXTime, 0);
    EXPECT_TRUE(mempool.exists(tx.GetHash()));

    listener->Send("inv", Items({tx}));
    EXPECT_FALSE(listener->TryReceive("getdata"));
}

TEST_F(RelayTest, NothingIsKeptOfWhatAPeerAnnouncesBeforeItsVerack)
{
    const std::vector<CInv> items = Items({Payment()});
    TestPeer peer(node.address);
    peer.SendVersion();
    peer.Receive("verack");
    peer.Send("inv", items);
    peer.Send("verack");
    EXPECT_FALSE(peer.TryReceive("getdata"));
    peer.Send("inv", items);
    EXPECT_EQ(peer.Receive<std::vector<CInv>>("getdata"), items);
}

TEST_F(RelayTest, OwnTransactionsAreOfferedUntilAPeerAsksForThem)
{
    const CTransaction taken = Payment(1), known = Payment(2), gone = Orphan(1);
    TestChain::ForceIntoPool(taken);
    TestChain::ForceIntoPool(known);
    for (const CTransaction& tx : {gone, taken, known}) OfferTransaction(tx.GetHash());
    const auto early = node.Connect({}, true);
    EXPECT_FALSE(early->TryReceive("inv")) << "it would learn who pays";
    SetMockTime(GetTime() + 60);
    for (int i = 0; i < 2; ++i) {
        const auto idle = node.Connect({}, true);
        EXPECT_EQ(Announced(*idle), Items({taken, known}));
    }
    listener->Send("getdata", Items({taken}));
    EXPECT_EQ(listener->Receive<CTransaction>("tx").GetHash(), taken.GetHash());
    listener->Send("inv", Items({known}));
    listener->Sync();
    const auto late = node.Connect({}, true);
    EXPECT_FALSE(late->TryReceive("inv"));
}

TEST_F(RelayTest, OwnTransactionsThatEveryPeerRefusesAreOfferedAgain)
{
    const CTransaction payment = Payment();
    TestChain::ForceIntoPool(payment);
    OfferTransaction(payment.GetHash());
    SetMockTime(GetTime() + 60);
    const auto fetch = [&](TestPeer& peer) {
        peer.Send("getdata", Items({payment}));
        peer.Receive("tx");
    };
    const auto refuse = [&](TestPeer& peer) {
        peer.Send("reject", std::string("tx"), uint8_t{REJECT_NONSTANDARD},
                  std::string("non-final"), payment.GetHash());
        peer.Sync();
    };
    OfferNow(*listener);
    EXPECT_EQ(Announced(*listener), Items({payment}));
    fetch(*listener);
    refuse(*listener);
    OfferNow(*listener);
    EXPECT_EQ(Announced(*listener), Items({payment}));
    fetch(*listener);
    fetch(*sender);
    refuse(*sender);
    OfferNow(*listener);
    EXPECT_FALSE(listener->TryReceive("inv"));
}

TEST_F(RelayTest, ForAMinuteNothingTellsWhoPays)
{
    const CTransaction payment = Payment();
    const CNodeRef idle = node.NodeOf(*sender);
    const auto announceAt = [&](int64_t time) {
        LOCK(cs_main);
        idle->nNextInvSend = time;
    };
    announceAt(INT64_MAX);
    TestChain::ForceIntoPool(payment);
    for (int i = 0; i < 2; ++i) {
        sender->Send("mempool");
        EXPECT_FALSE(sender->TryReceive("inv"));
    }
    announceAt(1);
    EXPECT_EQ(Announced(*sender), Items({payment})) << "with the others, and once";
    sender->Send("mempool");
    EXPECT_EQ(Announced(*sender), Items({payment})) << "the peer knows it";

    OfferTransaction(payment.GetHash());
    OfferNow(*sender);
    EXPECT_FALSE(sender->TryReceive("inv"));
    SetMockTime(GetTime() + 60);
    OfferNow(*sender);
    EXPECT_EQ(Announced(*sender), Items({payment}));
}

TEST_F(RelayTest, WhatOnlyCallersHaveTakenIsToldAtOnceToAnOutboundPeer)
{
    const CTransaction payment = Payment();
    TestChain::ForceIntoPool(payment);
    OfferTransaction(payment.GetHash());
    const auto fetch = [&](TestPeer& peer) {
        peer.Send("getdata", Items({payment}));
        peer.Receive("tx");
    };
    fetch(*sender);
    fetch(*listener);

    const auto callAnother = [&] {
        TestListener server;
        node.connman.ConnectNode(CAddress(server.address, NODE_NETWORK));
        auto called = server.Accept();
        called->Handshake();
        return called;
    };
    const auto told = callAnother();
    EXPECT_EQ(Announced(*told), Items({payment}));
    SetMockTime(GetTime() + 700);
    const auto caller = node.Connect({}, true);
    EXPECT_FALSE(caller->TryReceive("inv")) << "it may only want to know who pays";
    OfferNow(*told);
    EXPECT_EQ(Announced(*told), Items({payment})) << "it may have been catching up";
    for (int i = 0; i < 2; ++i) {
        const auto late = callAnother();
        EXPECT_EQ(Announced(*late), Items({payment}));
        fetch(*late);
        OfferNow(*told);
        EXPECT_FALSE(told->TryReceive("inv")) << "it has it from others, and would learn who pays";
    }
    EXPECT_FALSE(callAnother()->TryReceive("inv")) << "two have it";
}

TEST_F(RelayTest, APeerThatLeavesOrHasNothingPassesTheRequestOn)
{
    const CTransaction tx = Payment();
    const std::unique_ptr<TestPeer> peers[] = {node.Connect(), node.Connect(), node.Connect()};
    for (const auto& peer : peers) {
        peer->Send("inv", Items({tx}));
        peer->Sync();
    }
    EXPECT_EQ(peers[0]->Receive<std::vector<CInv>>("getdata"), Items({tx}));
    peers[0]->Disconnect();
    EXPECT_EQ(peers[1]->Receive<std::vector<CInv>>("getdata"), Items({tx}));
    peers[1]->Send("notfound", Items({tx}));
    EXPECT_EQ(peers[2]->Receive<std::vector<CInv>>("getdata"), Items({tx}));
}

TEST_F(RelayTest, OrphansWaitForTheirParents)
{
    const CTransaction parent = Payment();
    const CTransaction child = node.chain.Spend(parent);
    const CTransaction grandchild = node.chain.Spend(child);
    sender->Send("tx", grandchild);
    sender->Send("tx", child);
    EXPECT_FALSE(sender->TryReceive("reject"));
    EXPECT_EQ(CountOrphans(), 4);
    sender->Send("tx", parent);
    std::vector<CInv> announced;
    while (announced.size() < 3) {
        for (const CInv& inv : Announced(*listener)) announced.push_back(inv);
    }
    EXPECT_EQ(announced, Items({parent, child, grandchild}));
    EXPECT_EQ(CountOrphans(), 0);
    EXPECT_EQ(node.ScoreOf(*sender), 0);
}

TEST_F(RelayTest, NoTransactionIsAnnouncedBeforeItsParent)
{
    // Some are announced at once and others wait, as chance has it.
    const auto patient = node.Connect();
    patient->Sync();
    const CNodeRef seen = node.NodeOf(*patient);
    {
        LOCK(cs_main);
        seen->nNextInvSend = INT64_MAX;
    }
    std::vector<CTransaction> chain{Payment()};
    while (chain.size() < 20) chain.push_back(node.chain.Spend(chain.back()));
    for (const CTransaction& tx : chain) sender->Send("tx", tx);
    sender->Sync();
    ASSERT_TRUE(mempool.exists(chain.back().GetHash()));
    for (int pass = 0; pass < 3; ++pass) patient->Sync();

    LOCK(cs_main);
    const std::vector<CInv>& waiting = GetNodeState(seen->id).vInventoryDelayed;
    ASSERT_LE(waiting.size(), chain.size());
    EXPECT_EQ(waiting, Items({chain.end() - waiting.size(), chain.end()}));
}

TEST_F(RelayTest, PunishesWhoeverSentAnInvalidOrphan)
{
    const CTransaction parent = Payment();
    CMutableTransaction invalid(node.chain.Spend(parent));
    invalid.vin[0].scriptSig = CScript() << OP_1;
    CMutableTransaction second = invalid;
    second.nLockTime = 1;
    const auto other = node.Connect({}, true);
    other->Send("tx", CTransaction(invalid));
    other->Send("tx", CTransaction(second));
    other->Sync();
    sender->Send("tx", parent);
    sender->Sync();
    EXPECT_EQ(node.ScoreOf(*other), 100) << "once";
    EXPECT_EQ(node.ScoreOf(*sender), 0);
    EXPECT_EQ(CountOrphans(), 2);
}

TEST_F(RelayTest, NobodyIsPunishedForBeingABlockAhead)
{
    CMutableTransaction locked(Payment());
    locked.vin[0].scriptSig.clear();
    locked.vout[0].nUnlockedHeight = 102 + 80642;
    const CTransaction parent = node.chain.Sign(locked);
    sender->Send("tx", parent);
    sender->Send("tx", node.chain.Spend(parent));
    EXPECT_EQ(ReceiveReject(*sender).reason, "invalid-txin-locked");
    sender->Sync();
    EXPECT_EQ(node.ScoreOf(*sender), 0);
}

TEST_F(RelayTest, APayerWhoIsABlockAheadHearsThatThePaymentIsNotKept)
{
    CMutableTransaction early(Payment());
    early.nLockTime = chainActive.Height() + 1;
    early.vin[0].nSequence = 0;
    const CTransaction payment = node.chain.Sign(early);
    for (const char* command : {"ix", "tx"}) {
        sender->Send(command, payment);
        const Reject reject = ReceiveReject(*sender);
        EXPECT_EQ(reject.command, command);
        EXPECT_EQ(reject.hash, payment.GetHash());
    }
    EXPECT_EQ(node.ScoreOf(*sender), 0);
    node.chain.Mine();
    sender->Send("tx", payment);
    sender->Sync();
    EXPECT_TRUE(mempool.exists(payment.GetHash()));
}

TEST_F(RelayTest, RefusedTransactionsHaveAnotherChanceAfterABlock)
{
    const CTransaction tx = Payment();
    CMutableTransaction dust(tx);
    dust.vout[0].nValue = 1;
    const CTransaction refused = node.chain.Sign(dust);
    sender->Send("tx", refused);
    const Reject reject = ReceiveReject(*sender);
    EXPECT_EQ(reject.command, "tx");
    EXPECT_EQ(reject.code, 0x40);
    EXPECT_EQ(reject.reason, "dust");
    EXPECT_EQ(reject.hash, refused.GetHash());

    sender->Send("inv", Items({refused}));
    EXPECT_FALSE(sender->TryReceive("getdata"));
    node.chain.Mine();
    const auto other = node.Connect();
    other->Send("inv", Items({refused}));
    EXPECT_EQ(other->Receive<std::vector<CInv>>("getdata"), Items({refused}));
}

TEST_F(RelayTest, SpecialTransactionsOnlyPay)
{
    const CTransaction tx = Payment();
    const auto withPayload = [&](uint32_t payloadClass) {
        return node.chain.AddPayload(tx, payloadClass);
    };
    CMutableTransaction locked(tx);
    locked.vout[0].nUnlockedHeight = 100000;
    const struct {
        CTransaction tx;
        std::string lockRequest, mixing;
    } cases[] = {
        {locked, "quicklock tx is conflicted with locked txout",
         "mixwell tx is conflicted with locked txout"},
        {withPayload(PAYLOAD_REGISTER_APP),
         "quicklock tx is conflicted with app txout (beyond create extend txout)",
         "mixwell tx is conflicted with app txout"},
        {withPayload(PAYLOAD_EXTEND_DATA), "", "mixwell tx is conflicted with app txout"},
        {withPayload(PAYLOAD_PUT_CANDY), "quicklock tx is conflicted with asset txout",
         "mixwell tx is conflicted with asset txout"},
    };
    for (const auto& [special, lockRequest, mixing] : cases) {
        std::string log = LogOf([&, &special = special] {
            sender->Send("ix", special);
            sender->Sync();
        });
        if (lockRequest.empty()) {
            EXPECT_THAT(log, HasSubstr("ProcessTxLockRequest -- accepted"));
        } else {
            EXPECT_THAT(log, HasSubstr("ProcessMessages(ix, "));
            EXPECT_THAT(log, HasSubstr(lockRequest + "\n"));
        }
        CUmbrixBroadcastTx record;
        record.tx = special;
        log = LogOf([&] {
            sender->Send("ubtx", record);
            sender->Sync();
        });
        EXPECT_THAT(log, HasSubstr(mixing + "\n"));
    }
    EXPECT_EQ(node.ScoreOf(*sender), 0);
}

TEST_F(RelayTest, ANodeForBlocksTakesTransactionsFromFriendsOnly)
{
    fRelayTxes = false;
    sender->Send("inv", Items({Payment()}));
    EXPECT_FALSE(sender->TryReceive("getdata"));
    sender->Send("tx", Payment());
    sender->Sync();
    EXPECT_EQ(mempool.size(), 0);
    listener->Send("tx", Payment());
    listener->Sync();
    EXPECT_EQ(mempool.size(), 1);
    fRelayTxes = true;
}

TEST_F(RelayTest, RelaysAgainForFriends)
{
    const CTransaction tx = Payment();
    ASSERT_TRUE(node.chain.Send(tx));
    const std::string log = LogOf([&] {
        listener->Send("tx", tx);
        listener->Sync();
    });
    EXPECT_THAT(log, HasSubstr("Force relaying tx " + tx.GetHash().ToString()));
}

TEST_F(RelayTest, AFilterChoosesWhatAPeerHears)
{
    const CTransaction first = Payment(1), second = Payment(2);
    CBloomFilter filter(10, 0.000001, 5, BLOOM_UPDATE_NONE);
    filter.insert(second.GetHash());
    listener->Send("filterload", filter);
    listener->Sync();
    sender->Send("tx", first);
    sender->Send("tx", second);
    EXPECT_EQ(Announced(*listener), Items({second}));

    SetMockTime(GetTime() + 60);
    listener->Send("mempool");
    EXPECT_EQ(Announced(*listener), Items({second}));
    listener->Send("filteradd",
                   std::vector<unsigned char>(first.GetHash().begin(), first.GetHash().end()));
    listener->Send("mempool");
    EXPECT_THAT(Announced(*listener), SizeIs(2));

    node.chain.Mine(1, {first, second});
    const uint256 tip = chainActive.Tip()->GetBlockHash();
    listener->Send("filterload", filter);
    listener->Send("getdata", std::vector{CInv(MSG_FILTERED_BLOCK, tip)});
    auto merkleBlock = listener->Receive<CMerkleBlock>("merkleblock");
    std::vector<uint256> matches;
    EXPECT_EQ(merkleBlock.partialTree.ExtractMatches(matches),
              merkleBlock.blockHeader.hashMerkleRoot);
    EXPECT_THAT(matches, ElementsAre(second.GetHash()));
    EXPECT_EQ(listener->Receive<CTransaction>("tx").GetHash(), second.GetHash());

    listener->Send("filterclear");
    listener->Send("getdata", std::vector{CInv(MSG_FILTERED_BLOCK, tip)});
    listener->Receive("merkleblock");
    for (int i = 0; i < 3; ++i) listener->Receive("tx");
}

TEST_F(RelayTest, CostlyQuestionsWaitForTheirTurn)
{
    const CTransaction tx = Payment();
    ASSERT_TRUE(node.chain.Send(tx));
    SetMockTime(GetTime() + 60);
    const CNodeRef remote = node.NodeOf(*listener);
    const auto waits = [&] {
        LOCK(remote->cs_vProcessMsg);
        return !remote->vProcessMsg.empty();
    };
    TakeUp(questionTime);
    listener->Send("mempool");
    EXPECT_EQ(Announced(*listener), Items({tx}));  // it has not asked before
    TakeUp(seldomQuestionTime);
    listener->Send("mempool");
    EXPECT_TRUE(WaitUntil(waits));
    for (int i = 0; i < 3; ++i) sender->Sync();  // others are served
    EXPECT_TRUE(waits());
    EXPECT_FALSE(
        questionTime.IsUp(GetSteadyMicros() + 10000000));  // however long the question took
    GiveBack(questionTime);
    GiveBack(seldomQuestionTime);
    EXPECT_EQ(Announced(*listener), Items({tx}));
}

TEST_F(RelayTest, WhileRefusedPaymentsHaveTakenTheirTimeOthersWaitAndNothingElse)
{
    QuestionTime& ordinary = refusedPayments.TimeFor(500);
    QuestionTime& large = refusedPayments.TimeFor(50000);
    const CTransaction first = Payment(1);
    const CTransaction second = node.chain.Spend(first);
    TakeUp(large);
    sender->Send("tx", first);
    sender->Sync();
    EXPECT_TRUE(mempool.exists(first.GetHash())) << "an ordinary one";
    GiveBack(large);
    TakeUp(ordinary);
    sender->Send("tx", second);
    sender->Send("getdata", std::vector{CInv(MSG_BLOCK, chainActive.Tip()->GetBlockHash())});
    sender->Receive("block");
    EXPECT_FALSE(mempool.exists(second.GetHash()));
    GiveBack(ordinary);
    sender->Sync();
    EXPECT_TRUE(mempool.exists(second.GetHash()));
}

TEST_F(RelayTest, PeersWhosePaymentsAreTakenGoBeforeOthers)
{
    RefusedPayments refused;
    const int64_t nStart = GetSteadyMicros();
    TakeUp(refused.TimeFor(500));
    const auto getWait = [&](const CNode& from) {
        int64_t now = nStart;
        while (refused.MustWait(from, 500, now)) now += 10000;
        return now;
    };
    const CNodeRef known = node.NodeOf(*sender);
    const CNodeRef stranger = node.NodeOf(*listener);
    known->nLastTXTime = 1;
    EXPECT_GT(getWait(*known), nStart);
    EXPECT_GT(getWait(*stranger), getWait(*known) + 100000);
}

TEST_F(RelayTest, ARefusedPaymentIsChargedForItsTimeAndNotInPoints)
{
    // For each of many inputs a wrong signature, eight times. The last input leaves too much on the
    // stack.
    const std::vector<unsigned char> key =
        ParseHex("0279be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798");
    const std::vector<unsigned char> signature = ParseHex(
        "3044022011111111111111111111111111111111111111111111111111111111111111110220"
        "111111111111111111111111111111111111111111111111111111111111111101");
    CScript costly;
    for (int i = 0; i < 7; ++i) costly << OP_2DUP << OP_CHECKSIG << OP_NOT << OP_VERIFY;
    costly << OP_CHECKSIG << OP_NOT;
    const CScript untidy = CScript() << OP_1 << OP_1;
    const auto bytesOf = [](const CScript& script) {
        return std::vector<unsigned char>(script.begin(), script.end());
    };
    constexpr int COSTLY = 400;
    CMutableTransaction coins(Payment(1));
    const CAmount value = coins.vout[0].nValue / (COSTLY + 1);
    coins.vout.assign(COSTLY, CTxOut(value, GetScriptForDestination(CScriptID(costly))));
    coins.vout.emplace_back(value, GetScriptForDestination(CScriptID(untidy)));
    const CTransaction funding = node.chain.Sign(coins);
    node.chain.Mine(1, {funding});

    CMutableTransaction payment;
    for (int i = 0; i <= COSTLY; ++i) {
        payment.vin.emplace_back(funding.GetHash(), i);
        CScript& script = payment.vin.back().scriptSig;
        if (i < COSTLY) script << signature << key;
        script << bytesOf(i < COSTLY ? costly : untidy);
    }
    payment.vout.emplace_back(value, GetScriptForDestination(CScriptID(untidy)));
    const CNodeRef remote = node.NodeOf(*sender);
    remote->nLastTXTime = 1;
    const int64_t nStart = GetSteadyMicros();
    sender->Send("tx", payment);
    sender->Receive("reject");
    EXPECT_EQ(node.ScoreOf(*sender), 0);
    QuestionTime& large = refusedPayments.TimeFor(50000);
    EXPECT_TRUE(WaitUntil([&] { return remote->nLastTXTime == 0; }));
    EXPECT_TRUE(large.IsUp(nStart + 100000));
    GiveBack(large);
}

TEST_F(RelayTest, NothingIsReadThatIsTooLongForATransaction)
{
    const std::string garbage(MAX_TX_BYTES + 1000, char(0xFF));
    for (const char* command : {"ix", "ubtx"}) {
        sender->Send(command, garbage);
        EXPECT_FALSE(sender->TryReceive("reject")) << command;
        EXPECT_EQ(node.ScoreOf(*sender), 0);
    }
    sender->Send("tx", garbage);
    EXPECT_TRUE(sender->WaitForDisconnect());
}

TEST_F(RelayTest, ServesOneBlockAtATime)
{
    std::vector<CInv> items;
    for (int height = 1; height <= 3; ++height) {
        items.emplace_back(MSG_BLOCK, chainActive[height]->GetBlockHash());
    }
    items.insert(items.begin() + 1, CInv(MSG_BLOCK, uint256S("7")));  // passed over
    items.emplace_back(MSG_TX, uint256S("7"));
    {
        const CNodeRef remote = node.NodeOf(*sender);
        LOCK(cs_main);
        remote->hashContinue = items[2].hash;
    }
    sender->Send("getdata", items);
    for (const int i : {0, 2, 3}) {
        EXPECT_EQ(sender->Receive<CBlock>("block").GetHash(), items[i].hash);
    }
    EXPECT_EQ(sender->Receive<std::vector<CInv>>("notfound"), std::vector{items.back()});
    EXPECT_THAT(Announced(*sender),
                ElementsAre(CInv(MSG_BLOCK, chainActive.Tip()->GetBlockHash())));
}

TEST_F(RelayTest, ADamagedBlockIsServedToNobodyAndDoesNotStopTheNode)
{
    const uint256 damaged = chainActive[1]->GetBlockHash();
    const CInv next(MSG_BLOCK, chainActive[2]->GetBlockHash());
    listener->Send("filterload", CBloomFilter(10, 0.001, 0, BLOOM_UPDATE_ALL));
    // In a transaction, in their number, and in the header.
    for (const int place : {100, 80, 40}) {
        const FilePtr file = OpenBlockFile({0, chainActive[1]->nBlockFilePos + place});
        std::fputs("damaged", file.get());
        std::fflush(file.get());
        const std::string log = LogOf([&] {
            // What does not fit into one round is served in the next, outside of any message.
            const CInv filtered(MSG_FILTERED_BLOCK, damaged);
            listener->Send("getdata",
                           std::vector{filtered, filtered, CInv(MSG_BLOCK, damaged), next});
            EXPECT_EQ(listener->Receive<CBlock>("block").GetHash(), next.hash);
        });
        EXPECT_THAT(log, HasSubstr("cannot load block " + damaged.ToString() + " from disk"));
    }
    std::filesystem::remove(GetBlockPosFilename({0, 0}, "blk"));
    sender->Send("getdata", std::vector{next});
    EXPECT_FALSE(sender->TryReceive("block"));
}

TEST_F(RelayTest, SideBranchesAreServedForAMonth)
{
    const CBlockIndex* side = node.chain.MineOn(chainActive.Tip()->pprev, 1);
    node.chain.Mine(2);
    const std::vector items{CInv(MSG_BLOCK, side->GetBlockHash())};
    const std::string log = LogOf([&] {
        sender->Send("getdata", items);
        EXPECT_FALSE(sender->TryReceive("block")) << "nobody checked its scripts";
    });
    EXPECT_THAT(log, HasSubstr("ignoring request from peer="));
}

TEST(OrphansTest, AreBoundedAndIndexed)
{
    LOCK(cs_main);
    const CTransaction first = Orphan(7), second = Orphan(7, 1);
    EXPECT_TRUE(AddOrphanTx(first, 1));
    EXPECT_FALSE(AddOrphanTx(first, 2));
    EXPECT_TRUE(AddOrphanTx(second, 2));
    ASSERT_EQ(mapOrphanTransactionsByPrev.size(), 1);
    EXPECT_THAT(mapOrphanTransactionsByPrev.begin()->second, SizeIs(2));
    EraseOrphansFor(1);
    EXPECT_THAT(mapOrphanTransactionsByPrev.begin()->second, ElementsAre(second.GetHash()));
    EraseOrphansFor(2);
    EXPECT_TRUE(mapOrphanTransactionsByPrev.empty());

    const size_t padding = 5000 - Orphan(1, 0, 1000).GetTotalSize() + 1000;
    EXPECT_TRUE(AddOrphanTx(Orphan(1, 0, padding), 1));
    EXPECT_FALSE(AddOrphanTx(Orphan(2, 0, padding + 1), 1));
    for (uint64_t parent = 100; parent < 200; ++parent) AddOrphanTx(Orphan(parent), 1);
    EXPECT_EQ(LimitOrphanTxSize(100), 1);
    EXPECT_EQ(LimitOrphanTxSize(0), 100);
    EXPECT_TRUE(mapOrphanTransactionsByPrev.empty());
}
