// The client against a masternode that the test plays, mostly a dishonest one.
#include "support/mixing.h"

#include "chain/chain.h"
#include "masternode/mixinghooks.h"
#include "mempool/txmempool.h"
#include "primitives/txorder.h"
#include "script/checker.h"
#include "script/interpreter.h"
#include "util/paths.h"
#include "wallet/balances.h"
#include "wallet/mixing/balances.h"
#include "wallet/mixing/mixable.h"
#include "wallet/storage/backup.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>

namespace
{
PoolState State()
{
    return mixwellClient.GetSnapshot().nState;
}

class ClientTest : public testing::Test, protected MixingWallet
{
protected:
    ClientTest()
    {
        std::vector<CAmount> amounts(12, SMALLEST);
        amounts.push_back(MIXING_MAX_COLLATERAL);
        funds = Fund(amounts);
    }

    CUmbrixEntry Enter() { return AskForEntry(TakeSeat()); }
    // With a coin and an output of another user.
    CMutableTransaction Join(const CUmbrixEntry& entry) const
    {
        CMutableTransaction tx;
        tx.vin.emplace_back(uint256S("1"), 0);
        tx.vout.emplace_back(SMALLEST, chain.script);
        entry.AddTo(tx);
        std::ranges::sort(tx.vin, CompareInputBIP69());
        std::ranges::sort(tx.vout, CompareOutputBIP69());
        return tx;
    }
    // The signatures, if the client sends any.
    std::vector<CTxIn> Offer(const CMutableTransaction& tx, int32_t nSessionID = SESSION)
    {
        masternode->Send(NetMsgType::UBFINALTX, nSessionID, tx);
        std::vector<CTxIn> sigs;
        if (auto answer = masternode->TryReceive(NetMsgType::UBSIGNFINALTX)) *answer >> sigs;
        return sigs;
    }
    void Complete(PoolMessage message)
    {
        masternode->Send(NetMsgType::UBCOMPLETE, SESSION, int32_t{message});
        masternode->Sync();
    }
    size_t Frozen() const
    {
        LOCK(wallet.cs_wallet);
        return wallet.setFrozenCoins.size();
    }

    CTransaction funds;
};

TEST_F(ClientTest, AnHonestSession)
{
    EXPECT_EQ(mixwellClient.GetStatus(), "Mixwell is idle.");
    EXPECT_EQ(TakeSeat(), SMALLEST_SET);
    EXPECT_TRUE(CMixwell::IsCollateralValid(txCollateral));
    EXPECT_TRUE(IsMixingWithMasternode(listener.address));
    std::map<std::string, int> texts;
    for (int i = 0; i < 7; ++i) ++texts[mixwellClient.GetStatus()];
    const std::string waiting = "Submitted to masternode, waiting in queue .";
    EXPECT_EQ(texts, (decltype(texts){{waiting, 4}, {waiting + ".", 2}, {waiting + "..", 1}}));

    const CUmbrixEntry entry = AskForEntry(SMALLEST_SET);
    EXPECT_EQ(entry.txCollateral.GetHash(), txCollateral.GetHash());
    EXPECT_EQ(Frozen(), entry.vecTxUBIn.size() + 1);
    EXPECT_TRUE(mempool.mapPrioritisation.empty());
    SendStatus(POOL_STATE_ACCEPTING_ENTRIES, 1, STATUS_UPDATE_ACCEPTED, POOL_MSG_ENTRIES_ADDED);
    EXPECT_EQ(mixwellClient.GetStatus(),
              "Mixwell request complete: Your transaction was accepted into the pool!");

    const CMutableTransaction tx = Join(entry);
    EXPECT_TRUE(Offer(tx, SESSION + 1).empty());
    const std::vector<CTxIn> sigs = Offer(tx);
    ASSERT_EQ(sigs.size(), entry.vecTxUBIn.size());
    for (const CTxIn& in : sigs) {
        const size_t i = std::ranges::find(tx.vin, in.prevout, &CTxIn::prevout) - tx.vin.begin();
        EXPECT_TRUE(VerifyScript(in.scriptSig, mine, STANDARD_VERIFY_FLAGS,
                                 MutableTransactionSignatureChecker(&tx, i)));
    }
    EXPECT_EQ(State(), POOL_STATE_SIGNING);
    EXPECT_TRUE(Offer(tx).empty());

    Complete(POOL_MSG_TX_CREATED);
    EXPECT_EQ(State(), POOL_STATE_IDLE);
    EXPECT_EQ(Frozen(), 0u);
    EXPECT_FALSE(IsMixingWithMasternode(listener.address));
    mixwellClient.fMixwellMultiSession = false;
    EXPECT_FALSE(Step());
    EXPECT_EQ(mixwellClient.GetStatus(), "Last successful Mixwell action was too recent.");
}

TEST_F(ClientTest, KeysThatCannotBeListedAsUsedAreShownToNobody)
{
    const int nDenom = TakeSeat();
    const std::filesystem::path used = GetDataDir() / "usedkeys.dat";
    std::filesystem::remove(used);
    std::filesystem::create_directory(used);
    masternode->Send(NetMsgType::UBQUEUE, SignedQueue(mns[0], nDenom, true));
    EXPECT_FALSE(masternode->TryReceive(NetMsgType::UBVIN));
    EXPECT_EQ(State(), POOL_STATE_IDLE);
    EXPECT_EQ(Frozen(), 0u);
}

// Else the masternode would know whose payments it sees. It could also join the signatures of two
// sessions, and pay once for both.
TEST_F(ClientTest, KeysThatTheMasternodeHasSeenAreNeverGivenOutAgain)
{
    const std::function<void()> endings[] = {
        [&] { Complete(POOL_MSG_INVALID_TX); },
        [&] { SendStatus(POOL_STATE_SIGNING, 3, STATUS_UPDATE_REJECTED, POOL_MSG_NO_ERROR); },
        [&] { Wait(40000); },
        [&] { mixwellClient.ResetPool(); },
        [&] { Complete(POOL_MSG_TX_CREATED); },
    };
    std::set<CScript> seen;
    for (size_t i = 0; i < 2 * std::size(endings); ++i) {
        const CUmbrixEntry entry = Enter();
        if (i % 2 == 0) {
            ASSERT_FALSE(Offer(Join(entry)).empty());
        }
        // Also in the file, should the program end now.
        std::set<CKeyID> pool;
        CWallet restarted("wallet.dat");
        bool fFirstRun;
        ASSERT_EQ(restarted.LoadWallet(fFirstRun), WALLET_LOAD_OK);
        restarted.keyPool.GetAllReserveKeys(pool);
        for (const CTxOut& out : entry.vecTxUBOut) {
            EXPECT_TRUE(seen.insert(out.scriptPubKey).second);
        }
        for (const CKeyID& id : pool) EXPECT_FALSE(seen.contains(GetScriptForDestination(id)));
        endings[i / 2]();
        Wait(10000);
        ASSERT_EQ(State(), POOL_STATE_IDLE);
    }
}

TEST_F(ClientTest, SignsNothingThatDoesNotPayItInFull)
{
    using Tx = CMutableTransaction;
    const auto own = [&](Tx& tx) {
        return std::ranges::find_if(tx.vout, [&](const CTxOut& out) { return wallet.IsMine(out); });
    };
    const std::function<void(Tx&)> cheats[] = {
        [&](Tx& tx) { tx.vout.erase(own(tx)); },
        [&](Tx& tx) { own(tx)->nUnlockedHeight = 1000000; },
        [&](Tx& tx) { own(tx)->vReserve.push_back(0); },
        [&](Tx& tx) { tx.vout.insert(own(tx), CTxOut(*own(tx))); },
        [&](Tx& tx) { tx.nVersion = 101; },  // its signatures do not cover locks
        [&](Tx& tx) { std::swap(tx.vin.front(), tx.vin.back()); },
        [&](Tx& tx) { std::swap(tx.vout.front(), tx.vout.back()); },
        [&](Tx& tx) { tx.vin.pop_back(); },
    };
    for (const auto& cheat : cheats) {
        SCOPED_TRACE(&cheat - cheats);
        const CUmbrixEntry entry = Enter();
        Tx tx = Join(entry);
        cheat(tx);
        EXPECT_TRUE(Offer(tx).empty());
        ASSERT_EQ(State(), POOL_STATE_IDLE);
        EXPECT_EQ(Frozen(), 0u);
    }
}

// The line may be cut before the joint transaction comes.
TEST_F(ClientTest, NoPaymentRestsOnCoinsThatWereSignedFor)
{
    const CAmount balance = GetBalance(wallet);
    // The reason why not; empty when it can be made.
    const auto pay = [&](CWallet& from, CAmount amount) {
        CRecipient payee;
        payee.scriptPubKey = chain.script;
        payee.nAmount = amount;
        payee.fSubtractFeeFromAmount = true;
        CWalletTx wtx;
        CReserveKey changeKey(&from);
        CAmount fee;
        int changePosition;
        std::string reason;
        from.CreateTransaction({payee}, wtx, changeKey, fee, changePosition, reason);
        return reason;
    };
    ASSERT_EQ(pay(wallet, balance), "");
    ASSERT_FALSE(Offer(Join(Enter())).empty());
    Wait(25000);
    Wait(10000);
    EXPECT_EQ(Frozen(), 0u);
    EXPECT_EQ(GetBalance(wallet), balance);

    const std::string reason =
        "Some coins are still taking part in mixing. They can be spent in a few minutes.";
    EXPECT_EQ(pay(wallet, balance), reason);
    EXPECT_EQ(pay(wallet, SMALLEST), "");
    CWallet restarted("wallet.dat");
    bool fFirstRun;
    ASSERT_EQ(restarted.LoadWallet(fFirstRun), WALLET_LOAD_OK);
    EXPECT_EQ(pay(restarted, balance), reason);

    // They can be mixed again at once.
    Enter();
    mixwellClient.ResetPool();
    chain.Mine(5);
    EXPECT_EQ(pay(wallet, balance), reason);
    chain.Mine();
    EXPECT_EQ(pay(wallet, balance), "");
}

TEST_F(ClientTest, OnlyItsMasternodeIsHeard)
{
    const auto stranger = node.Connect();
    TakeSeat();
    stranger->Send(NetMsgType::UBQUEUE, SignedQueue(mns[0], SMALLEST_SET, true));
    stranger->Send(NetMsgType::UBSTATUSUPDATE, MixingStatusUpdate{SESSION, 1, 0, 0, 5});
    stranger->Send(NetMsgType::UBCOMPLETE, SESSION, int32_t{POOL_MSG_TX_CREATED});
    stranger->Sync();
    for (const MixingStatusUpdate& outOfBounds : {MixingStatusUpdate{SESSION, 6, 0, 0, 5},
                                                  {SESSION, 1, 0, -1, 5},
                                                  {SESSION, 1, 0, 0, 22}}) {
        masternode->Send(NetMsgType::UBSTATUSUPDATE, outOfBounds);
    }
    masternode->Sync();
    ASSERT_EQ(State(), POOL_STATE_QUEUE);

    stranger->Send(NetMsgType::UBFINALTX, SESSION, Join(AskForEntry(SMALLEST_SET)));
    EXPECT_FALSE(stranger->TryReceive(NetMsgType::UBSIGNFINALTX));
    EXPECT_EQ(State(), POOL_STATE_ACCEPTING_ENTRIES);
}

TEST_F(ClientTest, AStalledSessionEndsAlsoWhenMixingIsOff)
{
    TakeSeat();
    {
        LOCK(wallet.cs_wallet);
        wallet.setFrozenCoins.insert(txCollateral.vin[0].prevout);
    }
    AskForEntry(SMALLEST_SET);
    mixwellClient.fEnableMixwell = false;
    SendStatus(POOL_STATE_ACCEPTING_ENTRIES, 2, STATUS_UPDATE_ACCEPTED, POOL_MSG_NO_ERROR);
    Wait(39999);
    for (const int noProgress : {1, 2, 4}) {
        SendStatus(POOL_STATE_ACCEPTING_ENTRIES, noProgress, STATUS_UPDATE_ACCEPTED,
                   POOL_MSG_NO_ERROR);
    }
    EXPECT_EQ(State(), POOL_STATE_ACCEPTING_ENTRIES);
    Wait(1);
    EXPECT_EQ(mixwellClient.GetStatus(),
              "Mixwell request incomplete: Session timed out. Will retry...");
    EXPECT_EQ(Frozen(), 1u);  // the user's
    Wait(9999);
    EXPECT_EQ(State(), POOL_STATE_ERROR);
    Wait(1);
    EXPECT_EQ(State(), POOL_STATE_IDLE);
}

TEST_F(ClientTest, JoinsWhatFitsAndStopsAtNineInputs)
{
    mixwellClient.nLiquidityProvider = 1;
    mixwellClient.nMixwellRounds = 99999;
    const auto announce = [&](int nDenom) {
        mixwellClient.queues.Add(SignedQueue(mns[0], nDenom, false));
    };
    EXPECT_FALSE(Step());
    announce(1);
    announce(SMALLEST_SET | 1);
    EXPECT_FALSE(Step());

    // How many coins the wallet selects is drawn by lot; that it can enter is not.
    Fund(std::vector<CAmount>(30, DENOMINATIONS[2]));
    Fund(std::vector<CAmount>(18, SMALLEST));
    size_t nMost = 0;
    for (int tries = 0; tries < 100 && nMost < 9; ++tries) {
        announce(SMALLEST_SET | 4);
        ASSERT_TRUE(Step());
        ASSERT_EQ(ReceiveRequest(), SMALLEST_SET | 4);
        SendStatus(POOL_STATE_QUEUE, 0, STATUS_UPDATE_ACCEPTED, POOL_MSG_NO_ERROR);
        masternode->Send(NetMsgType::UBQUEUE, SignedQueue(mns[0], SMALLEST_SET | 4, true));
        CUmbrixEntry entry;
        if (auto answer = masternode->TryReceive(NetMsgType::UBVIN)) *answer >> entry;
        ASSERT_EQ(CMixwell::GetDenominations(entry.vecTxUBOut), SMALLEST_SET | 4);
        nMost = std::max(nMost, entry.vecTxUBIn.size());
        mixwellClient.ResetPool();
    }
    EXPECT_EQ(nMost, 9u);
}

class AutomaticTest : public testing::Test, protected MixingWallet
{
protected:
    // How many coins of each amount the one transaction in the pool makes, change left out.
    std::map<CAmount, int> MineWhatWasMade()
    {
        std::vector<uint256> txids;
        mempool.queryHashes(txids);
        if (txids.size() != 1) return {};
        const CTransaction tx = *mempool.get(txids[0]);
        std::map<CAmount, int> made;
        for (const CTxOut& out : tx.vout) {
            EXPECT_EQ(wallet.IsMine(out), MINE_SPENDABLE);
            if (out.scriptPubKey != mine) ++made[out.nValue];
        }
        chain.Mine(1, {tx});
        return made;
    }
    // What a client that waits for the next block shows.
    static std::string Status()
    {
        mixwellClient.fMixwellMultiSession = false;
        const int nBlocks = mixwellClient.nBlocksToWait.exchange(1000);
        const std::string status = mixwellClient.GetStatus();
        mixwellClient.nBlocksToWait = nBlocks;
        mixwellClient.fMixwellMultiSession = true;
        return status;
    }
    using Made = std::map<CAmount, int>;
};

TEST_F(AutomaticTest, DenominatesFromTheSmallestUp)
{
    Fund({SMALLEST + MIXING_MAX_COLLATERAL - 1});
    EXPECT_FALSE(Step());
    EXPECT_EQ(Status(), "Not enough funds to anonymize.");
    Fund({COIN + COIN / 5});
    EXPECT_TRUE(mixwellClient.DoAutomaticDenominating(node.connman, true));
    EXPECT_EQ(mempool.size(), 0u);
    ASSERT_TRUE(Step());
    EXPECT_EQ(MineWhatWasMade(),
              (Made{{MIXING_MAX_COLLATERAL, 1}, {SMALLEST, 11}, {DENOMINATIONS[2], 10}}));
}

TEST_F(AutomaticTest, MakesWhatItHasPlentyOfOnlyWhenNothingElseFits)
{
    std::vector<CAmount> amounts(101, SMALLEST);
    amounts.insert(amounts.end(), {MIXING_MAX_COLLATERAL, COIN / 8});
    Fund(amounts);
    ASSERT_TRUE(Step());
    EXPECT_EQ(Status(), "Too many 0.010000 denominations, removing.");
    EXPECT_EQ(MineWhatWasMade(), (Made{{DENOMINATIONS[2], 1}}));
    ASSERT_TRUE(Step());
    EXPECT_EQ(MineWhatWasMade(), (Made{{SMALLEST, 2}}));
}

TEST_F(AutomaticTest, BreaksADenominationUpForACollateral)
{
    Fund({DENOMINATIONS[2]});
    ASSERT_TRUE(Step());
    EXPECT_EQ(MineWhatWasMade(), (Made{{MIXING_MAX_COLLATERAL, 1}}));
}

TEST_F(AutomaticTest, GoesOnOnlyWithKeysThatABackupHolds)
{
    Fund({COIN});
    const struct {
        int nBackups, nKeys;
        bool fAutoBackups, fGoesOn, fStaysOn;
        const char* status;
    } cases[] = {
        {-1, 500, true, false, true,
         "ERROR! Failed to create automatic backup, see debug.log for details."},
        {-2, 500, true, false, true,
         "WARNING! Failed to replenish keypool, please unlock your wallet to do so., see debug.log "
         "for details."},
        {0, 500, true, false, false, "Automatic backups disabled, no mixing available."},
        {10, 49, true, false, false, "Very low number of keys left: 49, no mixing available."},
        {10, 50, false, false, true, "Very low number of keys left: 50"},
        {10, 100, false, true, true, "Very low number of keys left: 50"},
        {10, 99, true, true, true, "Very low number of keys left: 99"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.status);
        mixwellClient.fEnableMixwell = true;
        mixwellClient.fAutoBackups = c.fAutoBackups;
        nWalletBackups = c.nBackups;
        wallet.keyPool.nKeysLeftSinceAutoBackup = c.nKeys;
        EXPECT_EQ(mixwellClient.DoAutomaticDenominating(node.connman, true), c.fGoesOn);
        EXPECT_EQ(mixwellClient.fEnableMixwell, c.fStaysOn);
        EXPECT_EQ(Status(), c.status);
    }
    EXPECT_LE(wallet.keyPool.nKeysLeftSinceAutoBackup,
              20);  // the last case made a backup of the pool
}

TEST_F(AutomaticTest, OffersOnlyWhatTheMasternodeWouldTake)
{
    const CScript watched = GetScriptForDestination(CKeyID());
    wallet.AddWatchOnly(watched);
    chain.Mine(1, {Payment({{SMALLEST, watched}, {MIXING_MAX_COLLATERAL, watched}})});
    EXPECT_FALSE(HasCollateralInputs(wallet));

    Fund({6 * SMALLEST});
    ASSERT_TRUE(Step());
    EXPECT_FALSE(Step());
    {
        LOCK2(cs_main, wallet.cs_wallet);
        EXPECT_TRUE(ListMixableCoins(wallet).empty());
    }
    MineWhatWasMade();
    LOCK2(cs_main, wallet.cs_wallet);
    EXPECT_EQ(ListMixableCoins(wallet).size(), 5u);
}

TEST_F(AutomaticTest, SeesACoinThatMatures)
{
    const CScript others = std::exchange(chain.script, mine);
    chain.Mine();
    chain.script = others;
    EXPECT_EQ(GetAnonymizableBalance(wallet), 0);
    chain.Mine(101);
    EXPECT_GT(GetAnonymizableBalance(wallet), 0);
}
}  // namespace
