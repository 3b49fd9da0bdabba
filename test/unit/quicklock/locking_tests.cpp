// Requests and votes from peers, honest and not.
#include "fixture.h"

#include "crypto/hash.h"
#include "masternode/rules.h"
#include "mempool/txmempool.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "support/sporks.h"
#include "util/args.h"
#include "validation/pool/accept.h"
#include "wallet/wallet.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;

TEST_F(QuicklockTest, SixVotesOnEachInputLockAgainstPoolAndBlocks)
{
    const CTransaction request = Request({0, 1});
    const uint256 txid = request.GetHash();
    sender->Send("inv", std::vector{CInv(MSG_TXLOCK_REQUEST, txid)});
    EXPECT_THAT(sender->Receive<std::vector<CInv>>("getdata"), SizeIs(1));
    SendRequest(request);
    EXPECT_THAT(Announced(MSG_TXLOCK_REQUEST), ElementsAre(txid));

    SendVotes(request, 1, 10, 0);
    SendVotes(request, 6, 12, 1);
    SendVotes(request, 6, 10, 1);
    EXPECT_EQ(Signatures(request), 15);
    EXPECT_FALSE(IsLocked(request));
    EXPECT_EQ(quicklock.GetConfirmations(txid), 0);

    SendVotes(request, 1, 2, 1);
    EXPECT_EQ(quicklock.GetConfirmations(txid), 5);
    EXPECT_THAT(Heard(), ElementsAre(Pair(txid, true)));
    const std::vector<uint256> votes = Announced(MSG_TXLOCK_VOTE);
    ASSERT_THAT(votes, SizeIs(17));
    listener->Send("getdata", std::vector{CInv(MSG_TXLOCK_VOTE, votes[0])});
    EXPECT_TRUE(listener->Receive<CTxLockVote>("txlvote").CheckSignature());

    const CTransaction doubleSpend = Request({1});
    EXPECT_FALSE(chain.Send(doubleSpend));
    EXPECT_EQ(chain.RejectReason(), "tx-txlock-conflict");
    EXPECT_FALSE(chain.Submit(chain.MakeBlock({doubleSpend})));
    EXPECT_EQ(chain.RejectReason(), "conflict-tx-lock");
    chain.Mine(1, {request});
    EXPECT_TRUE(IsLocked(request));
}

TEST_F(QuicklockTest, ALockGivesWayToTheChainAfterFifteenMinutes)
{
    const CTransaction request = Request();
    Lock(request);
    const CBlockIndex* tip = chainActive.Tip();
    const CBlock rival = chain.MakeBlock({Request({0}, 1)});
    EXPECT_FALSE(chain.Submit(rival));
    EXPECT_EQ(chain.RejectReason(), "conflict-tx-lock");

    const int blocks = 900 / Params().GetConsensus().nPowBlockSpacing;
    CBlockIndex* last = chain.MineOn(LookupBlockIndex(rival.GetHash()), blocks - 1);
    EXPECT_FALSE(last->pprev->nStatus & BLOCK_FAILED_MASK);
    EXPECT_EQ(chainActive.Tip(), tip);
    EXPECT_TRUE(IsLocked(request));
    last = chain.MineOn(last, 1);
    EXPECT_EQ(chainActive.Tip(), last);
    EXPECT_FALSE(IsLocked(request));
}

TEST_F(QuicklockTest, AVoteCountsForOneMasternodeHoweverManyBorrowItsKey)
{
    const CTransaction request = Request();
    SendRequest(request);
    const CTxLockVote vote = VoteOf(1, request);
    for (int rank = 2; rank <= 10; ++rank) {
        Voter(rank).Edit([&](CMasternode& entry) {
            entry.pubKeyMasternode = Voter(1).PubKey();
            entry.lastPing = {};
        });
        CTxLockVote copy = vote;
        copy.outpointMasternode = Voter(rank).outpoint;
        Send("txlvote", copy);
    }
    EXPECT_EQ(Signatures(request), 0);
    Send("txlvote", vote);
    EXPECT_EQ(Signatures(request), 1);
}

TEST_F(QuicklockTest, ForgedVotesDoNotShutTheTrueOnesOut)
{
    const CTransaction request = Request();
    SendRequest(request);
    for (int rank = 1; rank <= 10; ++rank) {
        CTxLockVote forged = VoteOf(rank, request);
        forged.vchMasternodeSig[9] ^= 1;
        Send("txlvote", forged);
    }
    // Signed, but for a coin that the transaction does not spend.
    SendVotes(request, 1, 6, 1);
    EXPECT_EQ(quicklock.ToString(), Holding(1, 0));
    EXPECT_THAT(Announced(MSG_TXLOCK_VOTE), IsEmpty());
    EXPECT_EQ(node.ScoreOf(*sender), 0);

    // Nor does a peer that announces a vote first and never delivers.
    const std::vector items{CInv(MSG_TXLOCK_VOTE, VoteOf(1, request).GetHash())};
    for (TestPeer* peer : {listener.get(), sender.get()}) {
        peer->Send("inv", items);
        EXPECT_EQ(peer->Receive<std::vector<CInv>>("getdata"), items);
    }
    SendVotes(request, 1, 6);
    EXPECT_TRUE(IsLocked(request));
}

TEST_F(QuicklockTest, VotesThatComeFirstCountWhenTheRequestComes)
{
    const CTransaction request = Request();
    SendVotes(request, 1, 6);
    EXPECT_THAT(Announced(MSG_TXLOCK_VOTE), SizeIs(6));
    EXPECT_FALSE(IsLocked(request));

    Wait(15);
    SendRequest(request);
    EXPECT_TRUE(IsLocked(request));
    EXPECT_THAT(Heard(), ElementsAre(Pair(request.GetHash(), true)));
    EXPECT_THAT(Announced(MSG_TXLOCK_VOTE), IsEmpty());
    // They are orphans no longer.
    CleanUpAfter(100);
    EXPECT_EQ(quicklock.ToString(), Holding(1, 6));
}

TEST_F(QuicklockTest, AVoteAloneMakesNoRequestOfAPayment)
{
    const CTransaction cheap = Request({0}, -FEE / 2);
    SendVotes(cheap, 1, 1);
    sender->Send("getdata", std::vector{CInv(MSG_TXLOCK_REQUEST, cheap.GetHash())});
    EXPECT_FALSE(sender->TryReceive("ix"));
    EXPECT_TRUE(chain.Send(cheap)) << chain.RejectReason();
}

TEST_F(QuicklockTest, WhatComesAfterFifteenSecondsIsTooLate)
{
    const CTransaction request = Request();
    SendRequest(request);
    SendVotes(request, 1, 4);
    Wait(15);
    SendVotes(request, 5, 5);
    EXPECT_FALSE(quicklock.IsTxLockCandidateTimedOut(request.GetHash()));

    Wait(1);
    SendVotes(request, 6, 10);
    EXPECT_EQ(Signatures(request), 5);
    EXPECT_TRUE(quicklock.IsTxLockCandidateTimedOut(request.GetHash()));
    EXPECT_THAT(Heard(), IsEmpty());
}

// Else this node would mine the rival, although all others have locked the request.
TEST_F(QuicklockTest, ARefusedRequestIsNeverTooLate)
{
    const CTransaction request = Request();
    ASSERT_TRUE(chain.Send(Request({0}, 1)));
    SendRequest(request);
    Wait(20);
    SendVotes(request, 1, 6);
    EXPECT_TRUE(IsLocked(request));
}

TEST_F(QuicklockTest, TheFifteenSecondsBeginWithTheRequest)
{
    const CTransaction request = Request();
    Send("tx", CTransaction(request));
    SendVotes(request, 1, 1);
    Wait(17);
    SendRequest(request);
    Wait(15);
    SendVotes(request, 2, 7);
    EXPECT_TRUE(IsLocked(request));
}

TEST_F(QuicklockTest, ARivalThatNobodyCouldSignLeavesNoTrace)
{
    const auto rivalOf = [&](uint32_t coin) {
        CMutableTransaction rival(Request({coin}, 1));
        rival.vin[0].scriptSig.clear();
        return CTransaction(rival);
    };
    const CTransaction first = Request({0}), second = Request({1});
    SendRequest(first);
    SendVotes(first, 1, 2);
    SendVotes(rivalOf(0), 1, 1);
    SendRequest(rivalOf(0));
    SendVotes(rivalOf(0), 2, 2);
    SendVotes(first, 3, 8);
    EXPECT_TRUE(IsLocked(first));

    // It may also come before the payment. Its sender is banned then.
    SendVotes(rivalOf(1), 1, 1, 1);
    const auto stranger = node.Connect();
    stranger->Send("ix", rivalOf(1));
    EXPECT_THROW(stranger->Sync(), std::runtime_error);
    Lock(second);
    SendVotes(second, 7, 7, 1);
    EXPECT_TRUE(IsLocked(second));
}

// Any user can announce a masternode with the public key of another.
TEST_F(QuicklockTest, AKeyHasOneVoteHoweverManyMasternodesNameIt)
{
    const CTransaction request = Request();
    std::vector<CTxLockVote> votes;
    for (int rank = 1; rank <= 3; ++rank) {
        CTxLockVote& borrowed = votes.emplace_back(VoteOf(rank, request));
        const CPubKey key = Voter(rank).PubKey();
        Voter(rank + 3).Edit([&](CMasternode& entry) { entry.pubKeyMasternode = key; });
        borrowed.outpointMasternode = Voter(rank + 3).outpoint;
    }
    SendRequest(request);
    SendVotes(request, 1, 3);
    for (const CTxLockVote& vote : votes) Send("txlvote", vote);
    EXPECT_EQ(Signatures(request), 3);
    EXPECT_FALSE(IsLocked(request));
    SendVotes(request, 7, 9);
    EXPECT_TRUE(IsLocked(request));
}

TEST_F(QuicklockTest, WhatALaterBlockCanForbidIsNeverLocked)
{
    CMutableTransaction draft(Request());
    draft.vout[0].vReserve = FillExtendData(
        {g_nAppHeaderVersion, uint256S("01"), PAYLOAD_EXTEND_DATA}, {1000, "a note"});
    const CTransaction request(chain.Sign(draft));
    EXPECT_TRUE(IsLockable(request));
    EXPECT_FALSE(quicklock.CanRequestLock(request));

    masternodes->RunAs(Voter(10), node.connman);
    {
        LOCK(cs_main);
        ASSERT_TRUE(quicklock.ProcessTxLockRequest(request, node.connman));
        quicklock.AcceptLockRequest(request);
        quicklock.Vote(request.GetHash(), node.connman);
    }
    EXPECT_EQ(Signatures(request), 0);
    SendVotes(request, 1, 6);
    EXPECT_EQ(Signatures(request), 6);
    EXPECT_FALSE(IsLocked(request));
}

TEST_F(QuicklockTest, AMasternodeThatVotesForBothIsBannedAndSpoilsTheInput)
{
    const CTransaction first = Request({0, 1}), second = Request({0});
    SendRequest(first);
    SendRequest(second);
    SendVotes(first, 1, 5, 0);
    SendVotes(first, 1, 6, 1);
    SendVotes(second, 5, 6, 0);
    EXPECT_EQ(Voter(5).Entry().nPoSeScore, MN_POSE_BAN_MAX_SCORE);
    EXPECT_EQ(Voter(6).Entry().nPoSeScore, 0);

    SendVotes(first, 7, 10, 0);
    EXPECT_EQ(Signatures(first), 6);
    EXPECT_EQ(Signatures(second), 0);
    EXPECT_THAT(Heard(), IsEmpty());
}

// It abstains for a quarter of an hour, and then the payment should be in the chain.
TEST_F(QuicklockTest, NobodyIsBannedForAVoteThatARestartMadeItForget)
{
    const CTransaction first = Request(), rival = Request({0}, 1);
    SendRequest(first);
    SendVotes(first, 5, 6);
    Wait(600);
    SendRequest(rival);
    SendVotes(rival, 5, 5);
    Wait(1);
    SendVotes(rival, 6, 6);
    EXPECT_EQ(Voter(5).Entry().nPoSeScore, MN_POSE_BAN_MAX_SCORE);
    EXPECT_EQ(Voter(6).Entry().nPoSeScore, 0);
    EXPECT_EQ(Signatures(rival), 0);
}

TEST_F(QuicklockTest, ALockIsShownWhileSixVotedForNothingElse)
{
    // Nobody sends the rival itself.
    const CTransaction payment = Request(), rival = Request({0}, 1);
    CWallet wallet;
    wallet.AddToWallet(CWalletTx(&wallet, payment), true, nullptr);
    pwalletMain = &wallet;
    Lock(payment);
    ASSERT_TRUE(IsLocked(payment));
    const int told = nCompleteTXLocks;
    SendVotes(rival, 6, 6);
    EXPECT_FALSE(IsLocked(payment));
    EXPECT_EQ(nCompleteTXLocks, told + 1) << "the windows look again";
    EXPECT_EQ(quicklock.GetConfirmations(payment.GetHash()), 0);
    EXPECT_FALSE(chain.Send(rival));
    EXPECT_EQ(chain.RejectReason(), "tx-txlock-conflict");
    CleanUpAfter(10);
    SendVotes(payment, 7, 7);
    EXPECT_TRUE(IsLocked(payment));
    EXPECT_EQ(nCompleteTXLocks, told + 2);
    EXPECT_THAT(Heard(), SizeIs(1));
    pwalletMain = nullptr;

    // With another key it is still the same masternode.
    CKey key;
    key.MakeNewKey(true);
    TestMasternode& changed = Voter(7);
    changed.key = key;
    changed.Edit([&](CMasternode& entry) { entry.pubKeyMasternode = key.GetPubKey(); });
    Send("txlvote", MakeLockVote(changed, rival.GetHash(), Coin(0)));
    EXPECT_FALSE(IsLocked(payment));
    CleanUpAfter(61);
    EXPECT_FALSE(IsLocked(payment));
    EXPECT_TRUE(quicklock.IsTxLockCandidateTimedOut(payment.GetHash()));
    uint256 owner;
    EXPECT_TRUE(quicklock.GetLockedOutPointTxHash(Coin(0), owner));
}

TEST_F(QuicklockTest, VotesForARivalAlsoTellWhenTheyComeFirstOrFindNoPlace)
{
    const CTransaction second = Request({1}), third = Request({2});
    SendVotes(Request({1}, 1), 6, 6, 1);
    Lock(second);
    EXPECT_EQ(Signatures(second), 6);
    EXPECT_FALSE(IsLocked(second));
    EXPECT_THAT(Heard(), IsEmpty());
    SendVotes(second, 7, 7, 1);
    EXPECT_THAT(Heard(), ElementsAre(Pair(second.GetHash(), true)));

    Lock(third);
    ASSERT_TRUE(IsLocked(third));
    const TestMasternode& cheat = Voter(6);
    for (int number = 0; number < 1000; ++number) {
        sender->Send("txlvote", MakeLockVote(cheat, SerializeHash(number), Coin(3)));
        if (number % 50 == 0) sender->Sync();
    }
    const CTxLockVote vote = VoteOf(6, Request({2}, 1), 2);
    Send("txlvote", vote);
    EXPECT_FALSE(quicklock.AlreadyHave(vote.GetHash()));
    EXPECT_FALSE(IsLocked(third));
}

// Others wait until all pools drop them.
TEST_F(QuicklockTest, AMasternodeVotesOnlyForWhatPaysForItsSize)
{
    const auto wide = [&](uint32_t coin, CAmount fee) {
        CMutableTransaction tx(Request({coin}, fee - FEE));
        tx.vout[0].nValue /= 300;
        tx.vout.resize(300, tx.vout[0]);
        return chain.Sign(tx);
    };
    const CAmount needed = GetLockFee(1, GetSerializeSize(wide(0, FEE), SER_NETWORK, 0));
    ASSERT_GT(needed, FEE);
    const CTransaction cheap = wide(0, needed - 1000), fair = wide(1, needed + 1000);
    EXPECT_TRUE(IsLockable(cheap));
    EXPECT_FALSE(quicklock.CanRequestLock(cheap));
    EXPECT_TRUE(quicklock.CanRequestLock(fair));

    masternodes->RunAs(Voter(10), node.connman);
    SetArg("-relaypriority", "0");  // or the coins would have to be old
    SendRequest(cheap);
    EraseArg("-relaypriority");
    SendRequest(fair);
    EXPECT_TRUE(mempool.exists(cheap.GetHash()));
    EXPECT_EQ(Signatures(cheap), 0);
    EXPECT_EQ(Signatures(fair), 1);
    SendVotes(cheap, 1, 6);
    EXPECT_TRUE(IsLocked(cheap)) << "as older masternodes would have it";
}

// Or this node would mine what all others refuse.
TEST_F(QuicklockTest, TheVotesDecideAgainstAPaymentThatCameFirst)
{
    const CTransaction first = Request({0}), second = Request({1});
    ASSERT_TRUE(chain.Send(Request({0}, 1)));
    Lock(first);
    EXPECT_TRUE(IsLocked(first));

    // Behind another rival the request is not kept, and has to be asked for.
    ASSERT_TRUE(chain.Send(Request({1}, 1)));
    SendRequest(Request({1}, 2));
    SendVotes(second, 1, 5, 1);
    SendRequest(second);
    SendVotes(second, 6, 6, 1);
    EXPECT_THAT(sender->Receive<std::vector<CInv>>("getdata"),
                ElementsAre(CInv(MSG_TXLOCK_REQUEST, second.GetHash())));
    SendRequest(second);
    EXPECT_THAT(Heard(), ElementsAre(Pair(first.GetHash(), true), Pair(second.GetHash(), true)));
    EXPECT_EQ(mempool.size(), 2u);
}

// It can have hundreds of coins and take 100 KB, and honest peers would send it.
TEST_F(QuicklockTest, ARequestIsFetchedOnceHoweverManyVotesItHas)
{
    const CTransaction request = Request({0, 1, 2});
    ASSERT_TRUE(chain.Send(Request({0}, 1)));
    SendRequest(Request({0}, 2));
    SendVotes(request, 1, 6, 1);
    EXPECT_THAT(sender->Receive<std::vector<CInv>>("getdata"), SizeIs(1));
    SendRequest(request);
    SendVotes(request, 7, 10, 1);
    SendVotes(request, 1, 10, 2);
    EXPECT_TRUE(AsksFor({MSG_TX, uint256S("01")})) << "and for nothing before";
    SendVotes(request, 1, 6);
    EXPECT_TRUE(IsLocked(request));
    EXPECT_THAT(Announced(MSG_TXLOCK_REQUEST), Contains(request.GetHash())) << "peers may lack it";

    // Nor does one come again that can no longer be locked.
    const CTransaction late = Request({0, 3}, 3);
    chain.Mine(1, {request});
    SendVotes(late, 1, 6, 3);
    EXPECT_THAT(sender->Receive<std::vector<CInv>>("getdata"), SizeIs(1));
    SendRequest(late);
    SendVotes(late, 7, 10, 3);
    EXPECT_TRUE(AsksFor({MSG_TX, uint256S("02")}));
}

// Else the nodes that have only the votes would take a rival's block, and the others refuse it.
TEST_F(QuicklockTest, ARequestWithVotesIsRelayedAlsoWhenThePoolHasNoRoom)
{
    const CTransaction request = Request();
    SendVotes(request, 1, 6);
    SetArg("-maxmempool", "0");
    SendRequest(request);
    EraseArg("-maxmempool");
    EXPECT_TRUE(IsLocked(request));
    EXPECT_THAT(Announced(MSG_TXLOCK_REQUEST), ElementsAre(request.GetHash()));
}

TEST_F(QuicklockTest, VotesGiveNoCoinToWhatItsOwnerDidNotSign)
{
    const CTransaction payment = Request({0}, 1);
    CMutableTransaction draft(Request());
    draft.vin[0].scriptSig.clear();
    const CTransaction forged(draft);
    SendVotes(forged, 1, 6);
    EXPECT_THAT(sender->Receive<std::vector<CInv>>("getdata"), SizeIs(1));
    const auto stranger = node.Connect();
    stranger->Send("ix", forged);
    EXPECT_THROW(stranger->Sync(), std::runtime_error);
    ASSERT_TRUE(chain.Send(payment));

    // Honest peers would be banned for it.
    SendRequest(forged);
    SendVotes(forged, 7, 7);
    EXPECT_TRUE(AsksFor({MSG_TX, uint256S("01")})) << "and for nothing before";
    EXPECT_FALSE(quicklock.HasTxLockRequest(forged.GetHash()));
    EXPECT_THAT(Announced(MSG_TXLOCK_REQUEST), IsEmpty());
    chain.Mine(1, {payment});
}

TEST_F(QuicklockTest, TwoLocksOnOneCoinAreBothDropped)
{
    const CTransaction first = Request({0, 1}), second = Request({0});
    Lock(first);
    // The list changes, so that six others may vote.
    std::vector<TestMasternode*> voters;
    for (int rank = 1; rank <= 12; ++rank) voters.push_back(&Voter(rank));
    for (int i : {0, 1})
        voters[i]->Edit([](CMasternode& entry) { entry.nProtocolVersion = 70209; });
    SendRequest(second);
    SendVotes(second, 7, 12);

    uint256 owner;
    for (const CTransaction& request : {first, second}) {
        EXPECT_EQ(Signatures(request), -1);
        EXPECT_TRUE(quicklock.AlreadyHave(request.GetHash()));
        EXPECT_FALSE(quicklock.GetLockedOutPointTxHash(request.vin.back().prevout, owner));
    }

    // The votes are forgotten first; if one side alone gets its votes again, it is locked.
    CleanUpAfter(61);
    EXPECT_EQ(quicklock.ToString(), Holding(0, 0));
    for (const uint32_t coin : {0, 1}) SendVotes(first, 3, 8, coin);
    EXPECT_TRUE(IsLocked(first));
    CleanUpAfter(3600);
    EXPECT_FALSE(quicklock.AlreadyHave(second.GetHash()));
}

TEST_F(QuicklockTest, OfRefusedRequestsOnlyOneTrueDoubleSpendIsKeptAndRelayed)
{
    const auto unsignedCopy = [](const CTransaction& tx) {
        CMutableTransaction copy(tx);
        copy.vin[0].scriptSig.clear();
        return CTransaction(copy);
    };
    SendRequest(Request());
    EXPECT_THAT(Announced(MSG_TXLOCK_REQUEST), SizeIs(1));

    const CTransaction rival = Request({0}, 1);
    CMutableTransaction nonStandard(unsignedCopy(Request({1})));
    nonStandard.vout[0].nValue = 1;
    const bool required = std::exchange(fRequireStandard, true);
    SendRequest(nonStandard);
    fRequireStandard = required;
    SendRequest(unsignedCopy(rival));
    EXPECT_EQ(quicklock.ToString(), Holding(1, 0));

    SendRequest(rival);
    SendRequest(rival);
    SendRequest(Request({1, 0}, 2));
    EXPECT_EQ(quicklock.ToString(), Holding(2, 0));
    EXPECT_THAT(Announced(MSG_TXLOCK_REQUEST), ElementsAre(rival.GetHash()));
    EXPECT_EQ(node.ScoreOf(*sender), 0);

    // When the rival has gone there is room for another.
    CleanUpAfter(61);
    SendRequest(Request({0}, 3));
    EXPECT_THAT(Announced(MSG_TXLOCK_REQUEST), SizeIs(1));
}

TEST_F(QuicklockTest, NoDoubleSpendIsRelayedForWhichPeersWouldPunishUs)
{
    CMutableTransaction draft(Request({0}, 1));
    draft.vout[0].vReserve =
        FillTransferKovaData({g_nAppHeaderVersion, uint256(), PAYLOAD_COIN_REMARK}, {"no id"});
    const CTransaction rival = chain.Sign(draft);
    // So it goes at a node that has not heard of the other spend yet.
    SendRequest(rival);
    ASSERT_EQ(node.ScoreOf(*sender), 50);

    Send("tx", CTransaction(Request()));
    ASSERT_EQ(mempool.size(), 1u);
    SendRequest(rival);
    EXPECT_THAT(Announced(MSG_TXLOCK_REQUEST), IsEmpty());
}

TEST_F(QuicklockTest, AMasternodeVotesOnceForWhatItsPoolHolds)
{
    TestMasternode& self = Voter(10);
    masternodes->RunAs(self, node.connman);
    const CTransaction request = Request({0, 1});
    Send("tx", request);
    EXPECT_THAT(Announced(MSG_TXLOCK_VOTE), IsEmpty());

    SendRequest(request);
    SendRequest(request);
    EXPECT_THAT(Announced(MSG_TXLOCK_REQUEST), SizeIs(1));
    EXPECT_EQ(Signatures(request), 2);
    CTxLockVote own;
    ASSERT_TRUE(quicklock.GetTxLockVote(VoteOf(10, request, 1).GetHash(), own));
    EXPECT_TRUE(own.IsValid(nullptr, node.connman));

    // Not for one that its pool refuses, and never again on the same coin.
    const CTransaction refused = Request({0, 2}), later = Request({1, 3});
    SendRequest(refused);
    EXPECT_EQ(Signatures(refused), 0);
    EmptyPool();
    SendRequest(later);
    EXPECT_THAT(Announced(MSG_TXLOCK_VOTE), ElementsAre(VoteOf(10, later, 3).GetHash()));

    masternodes->RunAs(Voter(11), node.connman);
    SendRequest(Request({2}, 1));
    EXPECT_EQ(Signatures(Request({2}, 1)), 0);
}

TEST_F(QuicklockTest, AMasternodeStandsByItsVoteWhenTheRequestHasGone)
{
    masternodes->RunAs(Voter(10), node.connman);
    const CTransaction first = Request({0}), rival = Request({0, 1});
    const auto loseRequests = [] {
        EmptyPool();
        CleanUpAfter(61);
        EXPECT_EQ(quicklock.ToString(), Holding(0, 0));
    };
    SendRequest(first);
    ASSERT_THAT(Announced(MSG_TXLOCK_VOTE), SizeIs(1));
    loseRequests();

    // A peer whose clean-up comes a little later would ban it for a second vote on the coin.
    SendRequest(rival);
    EXPECT_THAT(Announced(MSG_TXLOCK_VOTE), ElementsAre(VoteOf(10, rival, 1).GetHash()));
    loseRequests();

    SendRequest(first);
    EXPECT_EQ(Signatures(first), 1);
}

TEST_F(QuicklockTest, ARestartedMasternodeVotesAgainAfterAQuarterOfAnHour)
{
    masternodes->RunAs(Voter(10), node.connman);
    quicklock.AbstainAfterStart();
    SetMockTime(GetTime() + 899);
    SendRequest(Request({0}));
    EXPECT_EQ(Signatures(Request({0})), 0);
    SetMockTime(GetTime() + 1);
    SendRequest(Request({1}));
    EXPECT_EQ(Signatures(Request({1})), 1);
}

TEST_F(QuicklockTest, SwitchesAndSynchronisationDecideWhatCounts)
{
    const CTransaction request = Request();
    SendRequest(request);
    {
        const ScopedSpork off(SPORK_2_QUICKLOCK_ENABLED, ScopedSpork::OFF);
        SendVotes(request, 1, 6);
        EXPECT_EQ(Signatures(request), -3);
        EXPECT_FALSE(quicklock.CanRequestLock(request));
    }
    const CTxLockVote early = VoteOf(1, request);
    SetSyncStage(MASTERNODE_SYNC_LIST);
    Send("txlvote", early);
    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    EXPECT_EQ(Signatures(request), 0);
    {
        const ScopedSpork off(SPORK_3_QUICKLOCK_BLOCK_FILTERING, ScopedSpork::OFF);
        SendVotes(request, 1, 6);
        EXPECT_FALSE(IsLocked(request));
        EXPECT_THAT(Heard(), IsEmpty());
    }
    EXPECT_TRUE(IsLocked(request));

    fEnableQuicklock = false;
    EXPECT_FALSE(IsLocked(request));
    EXPECT_EQ(Signatures(request), -1);
    fEnableQuicklock = true;
}
