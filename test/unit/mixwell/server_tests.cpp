/*
 * Drives the mixing server of a node that runs as masternode mns[0], with three users for the
 * seats and an outsider, each on a connection of his own. A session goes from UBACCEPT for a seat
 * through UBVIN for the entry, UBFINALTX from the server and UBSIGNFINALTX with the signatures to
 * UBCOMPLETE with the result, and the fixture's helpers have to be called in that order. The tests
 * set chance and time themselves: SetLots supplies the draws, Wait moves the session's deadlines
 * and SetMockTime the age of announcements. Who was charged is read from the mempool, where his
 * collateral then lies.
 */
#include "support/mixing.h"

#include "mempool/txmempool.h"
#include "messages/mixingbroadcast.h"
#include "primitives/payload_class.h"
#include "primitives/txorder.h"
#include "script/sighash.h"
#include "script/sign.h"

#include <algorithm>
#include <functional>

namespace
{
// Coins that each user mixes. They are outputs 0 to 2 of his payment, so the same number is also
// the index of the coin behind them, which funds the collateral.
constexpr size_t COINS = 3;

// The collateral inside the entry also pays for the seat, so both requests show the same one.
// txFinal stays empty until TakeSeatedIn has read it from the server.
struct Participant {
    std::unique_ptr<TestPeer> peer;
    CUmbrixEntry entry;
    CTransaction txFinal;
};

class ServerTest : public testing::Test, protected MixingNode
{
protected:
    // Three for the seats, and one more.
    ServerTest() : MixingNode(1)
    {
        // The node itself becomes the masternode: it answers requests for seats and signs
        // announcements and records with the key of mns[0].
        mns.RunAs(mns[0], node.connman);
        std::vector<CTransaction> payments;
        for (Participant& user : users) {
            std::vector<CTxOut> coins(COINS, CTxOut(SMALLEST, chain.script));
            coins.emplace_back(MIXING_MAX_COLLATERAL, chain.script);
            // The reference holds until the next emplace_back, which may move the elements, so it
            // is used in this round alone.
            const CTransaction& paid = payments.emplace_back(Payment(coins));
            std::vector<CTxIn> inputs;
            std::vector<CTxOut> outputs;
            for (uint32_t i = 0; i < COINS; ++i) {
                inputs.emplace_back(paid.GetHash(), i);
                // A random payee gives each output a script of its own. No key is kept, as nobody
                // spends these outputs.
                CKeyID payee;
                GetRandBytes(payee.begin(), payee.size());
                outputs.emplace_back(SMALLEST, GetScriptForDestination(payee));
            }
            user.entry = {inputs, outputs, chain.Spend(paid, MIXING_COLLATERAL, COINS)};
            user.peer = node.Connect();
        }
        chain.Mine(1, payments);
    }

    // The message of the answer, which must be a refusal exactly when the message is one.
    template <typename... Args>
    static int Ask(Participant& user, const char* command, const Args&... args)
    {
        while (user.peer->TryReceive(NetMsgType::UBSTATUSUPDATE)) continue;
        // Updates left over from earlier steps have been read away by now; otherwise one of them
        // would be taken for the answer to this command.
        user.peer->Send(command, args...);
        const auto update = user.peer->Receive<MixingStatusUpdate>(NetMsgType::UBSTATUSUPDATE);
        // The answer can arrive before the server is done with the message, and callers look at
        // its state next.
        user.peer->Sync();
        // Relies on the order of the message numbers: refusals lie below POOL_MSG_NO_ERROR, while
        // that one and POOL_MSG_ENTRIES_ADDED do not.
        EXPECT_EQ(update.nStatusUpdate == STATUS_UPDATE_REJECTED,
                  update.nMessageID < POOL_MSG_NO_ERROR);
        return update.nMessageID;
    }
    static int AskForSeat(Participant& user, int32_t nDenom = SMALLEST_SET)
    {
        return Ask(user, NetMsgType::UBACCEPT, nDenom, user.entry.txCollateral);
    }
    static int Enter(Participant& user) { return Ask(user, NetMsgType::UBVIN, user.entry); }

    // Three seats make the session full, but entries are still refused with
    // POOL_MSG_INCOMPATIBLE_MODE until the server has had its turn. Wait(0) gives it that turn
    // without using up any of the deadline.
    void FillSeats()
    {
        for (int i = 0; i < 3; ++i) ASSERT_EQ(AskForSeat(users[i]), POOL_MSG_NO_ERROR);
        Wait(0);
    }
    void EnterAll()
    {
        FillSeats();
        TakeSeatedIn();
    }
    // Apart from FillSeats, so that a test can do something between seats and entries. The final
    // transaction is sent once the third entry is in, so reading it in the first loop would wait
    // for a message that cannot come yet.
    void TakeSeatedIn()
    {
        for (int i = 0; i < 3; ++i) ASSERT_EQ(Enter(users[i]), POOL_MSG_ENTRIES_ADDED);
        int32_t nSessionID;
        for (int i = 0; i < 3; ++i) {
            users[i].peer->Receive(NetMsgType::UBFINALTX) >> nSessionID >> users[i].txFinal;
        }
    }
    // Needs the txFinal that TakeSeatedIn has read. The final transaction is sorted, so each input
    // has to be looked up; the search compares whole inputs and works because those not yet signed
    // have an empty scriptSig on both sides. Each signature covers all outputs but just its own
    // input, so it does not depend on what the others sign.
    std::vector<CTxIn> Signatures(const Participant& user) const
    {
        CMutableTransaction tx(user.txFinal);
        std::vector<CTxIn> sigs;
        for (const CTxIn& own : user.entry.vecTxUBIn) {
            const size_t i = std::ranges::find(tx.vin, own) - tx.vin.begin();
            SignSignature(chain.keys, chain.script, tx, i, SIGHASH_ALL | SIGHASH_ANYONECANPAY);
            sigs.push_back(tx.vin[i]);
        }
        return sigs;
    }
    // Waits for no status, since not every sender here gets one. Sync makes sure that the
    // signatures were handled before the caller looks at the state.
    static void Send(Participant& user, const std::vector<CTxIn>& sigs)
    {
        user.peer->Send(NetMsgType::UBSIGNFINALTX, sigs);
        user.peer->Sync();
    }
    void Sign(Participant& user) const { Send(user, Signatures(user)); }
    static int Outcome(Participant& user)
    {
        int32_t nSessionID, nMessage;
        user.peer->Receive(NetMsgType::UBCOMPLETE) >> nSessionID >> nMessage;
        return nMessage;
    }

    static PoolState State() { return mixwellServer.GetSnapshot().nState; }
    // The numbers of those whose collateral was published.
    std::string Charged() const
    {
        // With the collaterals of users 0 and 2 in the mempool the result is "02", and it is empty
        // when nobody was charged. What an earlier session published counts too, unless the
        // mempool was cleared.
        std::string charged;
        for (int i = 0; i < 4; ++i) {
            if (mempool.exists(users[i].entry.txCollateral.GetHash())) charged += char('0' + i);
        }
        return charged;
    }
    // Lets an open session run out, removes published collaterals so that Charged starts from
    // nothing, and moves the time by 31 seconds, because a new session within 30 seconds of the
    // last announcement is refused as too recent.
    void StartOver()
    {
        SetLots({});
        Wait(30000);
        mempool.clear();
        SetMockTime(GetTime() + 31);
    }

    Participant users[4];
    Participant& outsider = users[3];
};

// Any sender can pay a wallet such a coin, and the wallet takes it for a plain one.
TEST_F(ServerTest, ACoinWithABareHeaderCountsAsInTheChain)
{
    CTxOut coin(MIXING_MAX_COLLATERAL, chain.script);
    // As long as a payload header, with no payload behind it.
    coin.vReserve.resize(PAYLOAD_HEADER_BYTES);
    const CTransaction paid = Payment({coin});
    chain.Mine(1, {paid});
    users[0].entry.txCollateral = chain.Spend(paid, MIXING_COLLATERAL, 0);
    // The seat is granted if the server counts the value of this coin towards the collateral, as
    // the chain did when it was spent.
    EXPECT_EQ(AskForSeat(users[0]), POOL_MSG_NO_ERROR);
}

TEST_F(ServerTest, ASessionEndsInThePoolAndAtThePeers)
{
    EnterAll();
    // The outsider holds no seat and still hears both announcements: the first when the session
    // opens, the second when its seats are full.
    for (const bool fReady : {false, true}) {
        const auto queue = outsider.peer->Receive<CUmbrixQueue>(NetMsgType::UBQUEUE);
        EXPECT_EQ(queue.fReady, fReady);
        EXPECT_TRUE(queue.CheckSignature(mns[0].PubKey()));
    }
    const CTransaction& txFinal = users[0].txFinal;
    EXPECT_EQ(txFinal.vin.size(), 3 * COINS);
    EXPECT_TRUE(std::ranges::is_sorted(txFinal.vin, CompareInputBIP69()));
    EXPECT_TRUE(std::ranges::is_sorted(txFinal.vout, CompareOutputBIP69()));

    // The expected "0" means that a draw of 10 still charges the first user, and that behind an 11
    // not even a 0 charges another.
    SetLots({10, 11, 0});
    for (int i = 0; i < 3; ++i) Sign(users[i]);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(Outcome(users[i]), POOL_MSG_TX_CREATED);
    EXPECT_EQ(State(), POOL_STATE_IDLE);
    EXPECT_EQ(Charged(), "0");

    std::vector<CInv> offered;
    // Other inventory, such as blocks or plain transactions, may be offered first, so the loop
    // reads on until a record is among it.
    while (offered.empty()) {
        offered = outsider.peer->Receive<std::vector<CInv>>(NetMsgType::INV);
        std::erase_if(offered, [](const CInv& inv) { return inv.type != MSG_UBTX; });
    }
    outsider.peer->Send(NetMsgType::GETDATA, offered);
    const auto record = outsider.peer->Receive<CUmbrixBroadcastTx>(NetMsgType::UBTX);
    EXPECT_TRUE(record.CheckSignature(mns[0].PubKey()));
    // The inputs have their signatures by now, so just the outputs can be compared with the
    // unsigned transaction.
    EXPECT_EQ(record.tx.vout, txFinal.vout);
    EXPECT_TRUE(mempool.exists(record.tx.GetHash()));
    // The mixing transaction pays no fee and needs a priority to stay; the published collateral
    // pays its own and has none.
    EXPECT_EQ(mempool.mapPrioritisation.size(), 1u);

    // Peers would drop the next announcement.
    SetMockTime(GetTime() + 30);
    EXPECT_EQ(AskForSeat(outsider), POOL_MSG_TOO_RECENT);
    SetMockTime(GetTime() + 1);
    EXPECT_EQ(AskForSeat(outsider), POOL_MSG_NO_ERROR);
}

TEST_F(ServerTest, ASeatCostsACollateralOfOnesOwn)
{
    EXPECT_EQ(AskForSeat(users[0], 16), POOL_MSG_NO_MATCHING_DENOMS);
    EXPECT_EQ(AskForSeat(users[0]), POOL_MSG_NO_ERROR);
    // The first seat settled the denominations of the session, and this request differs from them.
    EXPECT_EQ(AskForSeat(users[1], 1), POOL_MSG_NO_MATCHING_DENOMS);

    CMutableTransaction withoutSignature(outsider.entry.txCollateral);
    withoutSignature.vin[0].scriptSig = CScript();
    // Spends the same coin as the collateral of users[0] but is another transaction, with one unit
    // less in its output. The three cases are a missing signature, a collateral already given for
    // a seat, and a rival for its coin.
    CMutableTransaction rival(users[0].entry.txCollateral);
    --rival.vout[0].nValue;
    for (const CTransaction& tx :
         {CTransaction(withoutSignature), users[0].entry.txCollateral, chain.Sign(rival)}) {
        EXPECT_EQ(Ask(outsider, NetMsgType::UBACCEPT, SMALLEST_SET, tx),
                  POOL_MSG_INVALID_COLLATERAL);
    }
    // Far too big a transaction gets no answer at all. Ask would wait for one, so the message is
    // sent by hand.
    rival.vout.resize(10000, rival.vout[0]);
    outsider.peer->Send(NetMsgType::UBACCEPT, SMALLEST_SET, CTransaction(rival));
    EXPECT_FALSE(outsider.peer->TryReceive(NetMsgType::UBSTATUSUPDATE)) << "could not be charged";
    // The answer depends on the stage: with one seat taken the session is incomplete, and with
    // three taken but no turn for the server yet, the same entry meets the wrong mode.
    EXPECT_EQ(Enter(users[0]), POOL_MSG_SESSION_INCOMPLETE);
    EXPECT_EQ(AskForSeat(users[1]), POOL_MSG_NO_ERROR);
    EXPECT_EQ(AskForSeat(users[2]), POOL_MSG_NO_ERROR);
    EXPECT_EQ(AskForSeat(outsider), POOL_MSG_QUEUE_FULL);
    EXPECT_EQ(Enter(users[0]), POOL_MSG_INCOMPATIBLE_MODE);

    // Changes what the node remembers of the peer. The same request was just refused for a full
    // queue, so the version is looked at first.
    node.NodeOf(*outsider.peer)->nVersion = MIXING_MIN_PEER_VERSION - 1;
    EXPECT_EQ(AskForSeat(outsider), POOL_MSG_INCOMPATIBLE_VERSION);
}

TEST_F(ServerTest, ABadEntryIsRefusedAndTheSessionGoesOn)
{
    FillSeats();
    ASSERT_EQ(Enter(users[0]), POOL_MSG_ENTRIES_ADDED);
    using Entry = CUmbrixEntry;
    // Each case spoils one thing in a copy of a good entry. Ten inputs or outputs exceed the limit
    // while the usual three do not; without its last output the entry would leave a whole coin as
    // fee; OP_NOP in front breaks the script's form, whereas a script hash is well formed but not
    // of the accepted kind. users[0] has entered before, so that the last case finds his coin in
    // use.
    const std::pair<PoolMessage, std::function<void(Entry&)>> cases[] = {
        {POOL_MSG_INVALID_COLLATERAL,
         [&](Entry& e) { e.txCollateral = users[2].entry.txCollateral; }},
        {POOL_MSG_ENTRY_TOO_LARGE, [](Entry& e) { e.vecTxUBIn.resize(10); }},
        {POOL_MSG_ENTRY_TOO_LARGE, [](Entry& e) { e.vecTxUBOut.resize(10); }},
        {POOL_MSG_INCOMPATIBLE_WITH_EXISTING,
         [](Entry& e) { e.vecTxUBOut[0].nValue = DENOMINATIONS[2]; }},
        {POOL_MSG_INCOMPATIBLE_WITH_EXISTING,
         [](Entry& e) { e.vecTxUBOut[0].nUnlockedHeight = 99999; }},
        {POOL_MSG_INCOMPATIBLE_WITH_EXISTING,
         [](Entry& e) { e.vecTxUBOut[0].vReserve.resize(PAYLOAD_HEADER_BYTES); }},
        {POOL_MSG_NON_STANDARD_PUBKEY,
         [](Entry& e) { e.vecTxUBOut[0].scriptPubKey = GetScriptForDestination(CScriptID()); }},
        {POOL_MSG_INVALID_SCRIPT, [](Entry& e) { e.vecTxUBOut[0].scriptPubKey[0] = OP_NOP; }},
        {POOL_MSG_MISSING_INPUT_TX, [](Entry& e) { e.vecTxUBIn[0].prevout.SetNull(); }},
        {POOL_MSG_FEES_TOO_HIGH, [](Entry& e) { e.vecTxUBOut.pop_back(); }},
        {POOL_MSG_INVALID_TX, [](Entry& e) { e.vecTxUBIn[0] = e.vecTxUBIn[1]; }},
        {POOL_MSG_ALREADY_HAVE_INPUT,
         [&](Entry& e) { e.vecTxUBIn[0] = users[0].entry.vecTxUBIn[0]; }},
    };
    for (const auto& [expected, spoil] : cases) {
        Entry entry = users[1].entry;
        spoil(entry);
        EXPECT_EQ(Ask(users[1], NetMsgType::UBVIN, entry), expected);
    }
    // An entry has to come from the peer that holds the seat, and once: the first has entered
    // already, the outsider has no seat, and then he shows the collateral of another's seat.
    EXPECT_EQ(Enter(users[0]), POOL_MSG_INVALID_COLLATERAL);
    EXPECT_EQ(Enter(outsider), POOL_MSG_INVALID_COLLATERAL);
    EXPECT_EQ(Ask(outsider, NetMsgType::UBVIN, users[1].entry), POOL_MSG_INVALID_COLLATERAL);
    // No refused entry may leave a priority behind.
    EXPECT_TRUE(mempool.mapPrioritisation.empty());

    EXPECT_EQ(Enter(users[1]), POOL_MSG_ENTRIES_ADDED);
    EXPECT_EQ(Enter(users[2]), POOL_MSG_ENTRIES_ADDED);
    EXPECT_EQ(State(), POOL_STATE_SIGNING);
}

TEST_F(ServerTest, OnlyTheOwnersGoodSignaturesCount)
{
    EnterAll();
    Sign(users[0]);
    Sign(users[1]);
    std::vector<CTxIn> swapped = Signatures(users[2]);
    // Each signature covers its own input, so both are wrong after the swap.
    std::swap(swapped[0].scriptSig, swapped[1].scriptSig);
    Send(users[2], swapped);
    Send(outsider, Signatures(users[2]));
    Send(users[1], Signatures(users[2]));
    // Had the good signatures counted from either of the wrong senders, the transaction would be
    // complete and the session over.
    EXPECT_EQ(State(), POOL_STATE_SIGNING);
    // The others must not be told of a rejection because of what one sender got wrong.
    while (auto update = users[0].peer->TryReceive(NetMsgType::UBSTATUSUPDATE)) {
        MixingStatusUpdate status;
        *update >> status;
        EXPECT_EQ(status.nStatusUpdate, STATUS_UPDATE_ACCEPTED);
    }
    Sign(users[2]);
    EXPECT_EQ(Outcome(users[0]), POOL_MSG_TX_CREATED);
}

TEST_F(ServerTest, ADoubleSpendEndsTheSessionWithAnError)
{
    EnterAll();
    // Spends one of the mixed coins after the final transaction has gone out. The signatures are
    // still good, so the conflict shows when the complete transaction is to enter the mempool.
    // Half of the coin is left as fee, which gets the rival in.
    CMutableTransaction spend;
    spend.vin.push_back(users[2].entry.vecTxUBIn[0]);
    spend.vout.emplace_back(SMALLEST / 2, chain.script);
    ASSERT_TRUE(chain.Send(chain.Sign(spend)));
    for (int i = 0; i < 3; ++i) Sign(users[i]);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(Outcome(users[i]), POOL_MSG_INVALID_TX);
    EXPECT_EQ(State(), POOL_STATE_IDLE);
    EXPECT_TRUE(mempool.mapPrioritisation.empty());
}

TEST_F(ServerTest, WhoHoldsTheSessionUpIsChargedByLot)
{
    // The first draw decides whether anyone pays: 33 does it, 34 does not. With two at fault a
    // second draw has the same limit, and the last one picks among them, so {0, 0, 1} with users 1
    // and 2 at fault charges user 2. If all three are at fault, nobody pays.
    const struct {
        bool fSigning;
        int nCooperating;
        std::deque<int> lots;
        const char* charged;
    } cases[] = {
        {false, 2, {33, 0}, "2"},   {false, 2, {34, 0}, ""},   {false, 1, {0, 33, 0}, "1"},
        {false, 1, {0, 34, 0}, ""}, {false, 0, {0, 0, 0}, ""}, {true, 2, {0, 0}, "2"},
        {true, 1, {0, 0, 1}, "2"},  {true, 0, {0, 0, 0}, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        c.fSigning ? EnterAll() : FillSeats();
        for (int i = 0; i < c.nCooperating; ++i)
            c.fSigning ? Sign(users[i]) : void(Enter(users[i]));
        SetLots(c.lots);
        // One step short of the deadline, which is 15000 for signing and 30000 for entries; the
        // session must still be open here and be closed by the next step.
        Wait(c.fSigning ? 14999 : 29999);
        EXPECT_NE(State(), POOL_STATE_IDLE);
        Wait(1);
        EXPECT_EQ(State(), POOL_STATE_IDLE);
        EXPECT_EQ(Charged(), c.charged);
        StartOver();
    }
}

TEST_F(ServerTest, NobodyPaysForARefusalThatMayNotBeHisFault)
{
    FillSeats();
    CUmbrixEntry theft = users[0].entry;
    theft.vecTxUBIn = users[1].entry.vecTxUBIn;
    // The server cannot tell whose coins these are before the signatures, so the entry is taken
    // and the real owner is refused afterwards. He must not pay for that.
    EXPECT_EQ(Ask(users[0], NetMsgType::UBVIN, theft), POOL_MSG_ENTRIES_ADDED);
    EXPECT_EQ(Enter(users[1]), POOL_MSG_ALREADY_HAVE_INPUT);
    SetLots({0, 0});
    Wait(30000);
    EXPECT_EQ(Charged(), "2");  // who never tried
    StartOver();

    // A user who gets in after all has to sign.
    FillSeats();
    // Stands for a coin that the server has not seen yet.
    CUmbrixEntry tooNew = users[1].entry;
    tooNew.vecTxUBIn[0].prevout.SetNull();
    EXPECT_EQ(Ask(users[1], NetMsgType::UBVIN, tooNew), POOL_MSG_MISSING_INPUT_TX);
    TakeSeatedIn();
    Sign(users[0]);
    Sign(users[2]);
    SetLots({0, 0});
    Wait(15000);
    // The refused entry excuses users[1] while entries are awaited, but not from signing once he
    // has got in.
    EXPECT_EQ(Charged(), "1");
}

TEST_F(ServerTest, ThoseWhoWereSentAwayAreNotCharged)
{
    FillSeats();
    Enter(users[0]);
    Enter(users[1]);
    // Held from before the disconnect, so that the flag can still be read afterwards.
    const CNodeRef leaving = node.NodeOf(*users[1].peer);
    users[1].peer->Disconnect();
    ASSERT_TRUE(WaitUntil([&] { return leaving->fDisconnect.load(); }));
    Enter(users[2]);
    // Skips the updates about progress until users[0] is told that the session has failed for him.
    while (users[0].peer->Receive<MixingStatusUpdate>(NetMsgType::UBSTATUSUPDATE).nStatusUpdate !=
           STATUS_UPDATE_REJECTED) {
    }
    SetLots({0, 0, 0});
    Wait(15000);
    // The last 0 picks the first at fault, so users[0] would pay if he counted too; and with all
    // three at fault nobody would.
    EXPECT_EQ(Charged(), "1");
}

TEST_F(ServerTest, WhoLeavesWithHisEntryEndsNoSession)
{
    FillSeats();
    const CNodeRef leaving = node.NodeOf(*users[0].peer);
    const auto hasLeft = [&] { return leaving->fDisconnect.load(); };
    // Asked for the time when the entry has been added.
    const std::function<int64_t()> clock = mixwellServer.clock;
    // Runs inside the server's handling of the entry, so the peer is gone after his entry was
    // added and before that handling ends.
    mixwellServer.clock = [&] {
        users[0].peer->Disconnect();
        EXPECT_TRUE(WaitUntil(hasLeft));
        return clock();
    };
    // Sent without Ask, since the sender is cut off before he could read an answer.
    users[0].peer->Send(NetMsgType::UBVIN, users[0].entry);
    EXPECT_TRUE(WaitUntil(hasLeft));
    EXPECT_EQ(Enter(users[1]), POOL_MSG_ENTRIES_ADDED);
    // The replacement refers to local variables of this test and must not outlive them.
    mixwellServer.clock = clock;
    EXPECT_EQ(Enter(users[2]), POOL_MSG_ENTRIES_ADDED);
    SetLots({0, 0});
    Wait(15000);
    // The session reached its signing deadline without him, and he alone pays: if the other two
    // were at fault as well, nobody would be charged.
    EXPECT_EQ(Charged(), "0");
}
}  // namespace
