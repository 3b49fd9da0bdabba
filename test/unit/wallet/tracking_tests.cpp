#include "wallet_fixture.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "script/sign.h"
#include "support/fulldisk.h"
#include "util/misc_warning.h"
#include "util/paths.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/globals.h"
#include "wallet/balances.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <future>
#include <thread>

namespace
{

class TrackingTest : public WalletTest
{
protected:
    TrackingTest()
    {
        EXPECT_TRUE(wallet->TopUpKeyPool());
        chain.Mine(110);
    }

    // A stranger's payment to the script.
    CTransaction PaymentTo(const CScript& script)
    {
        CMutableTransaction tx(chain.Spend(chain.Coinbase(++nSpent)));
        tx.vout[0].scriptPubKey = script;
        return chain.Sign(tx);
    }

    // Spends outputs of the wallet, all to one script.
    CTransaction Spend(const std::vector<CTransaction>& from, const CScript& to, CAmount fee = 1e5)
    {
        CMutableTransaction tx;
        tx.vout.emplace_back(-fee, to);
        for (const CTransaction& parent : from) {
            tx.vin.emplace_back(parent.GetHash(), 0);
            tx.vout[0].nValue += parent.vout[0].nValue;
        }
        const CTransaction bare(tx);
        for (size_t i = 0; i < from.size(); ++i) {
            const TransactionSignatureCreator creator(wallet.get(), &bare, i, SIGHASH_ALL);
            EXPECT_TRUE(
                ProduceSignature(creator, from[i].vout[0].scriptPubKey, tx.vin[i].scriptSig));
        }
        return tx;
    }

    const CWalletTx& Known(const CTransaction& tx) const
    {
        return wallet->mapWallet.at(tx.GetHash());
    }
    int Depth(const CTransaction& tx) const
    {
        LOCK(cs_main);
        return Known(tx).GetDepthInMainChain();
    }
    bool Unspent(const CTransaction& tx) const
    {
        LOCK2(cs_main, wallet->cs_wallet);
        const bool listed = wallet->OwnUnspent().contains({tx.GetHash(), 0});
        EXPECT_EQ(listed, !wallet->IsSpent(tx.GetHash(), 0));
        return listed;
    }
    // From the words of another one, on a new machine.
    void Restore()
    {
        Close();
        CWallet::Flush(true);
        std::filesystem::remove(GetDataDir() / "wallet.dat");
        std::filesystem::remove(GetDataDir() / "usedkeys.dat");
        Load();
        SetArg("-mnemonic",
               "abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon "
               "abandon about");
        EXPECT_TRUE(wallet->GenerateNewHDChain());
        ASSERT_TRUE(wallet->TopUpKeyPool());
    }
    // Gives payments to new keys, which the wallet then has forgotten but for those in its pool.
    std::vector<CTransaction> PayAndRestoreOldCopy(int count)
    {
        CWallet::Flush(false);
        const std::filesystem::path file = GetDataDir() / "wallet.dat";
        std::filesystem::copy_file(file, GetDataDir() / "backup");
        std::vector<CTransaction> payments;
        for (int i = 0; i < count; ++i) payments.push_back(PaymentTo(NewScript()));
        Close();
        CWallet::Flush(true);
        std::filesystem::rename(GetDataDir() / "backup", file);
        Load();
        return payments;
    }
    void Disconnect(int height)
    {
        CValidationState state;
        LOCK(cs_main);
        ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), chainActive[height]));
    }

    int nSpent = 0;
};

TEST_F(TrackingTest, APaymentIsFollowedFromThePoolIntoTheChainAndBack)
{
    std::vector<ChangeType> changes;
    wallet->NotifyTransactionChanged.connect(
        [&](CWallet*, const uint256&, ChangeType change) { changes.push_back(change); });
    const CTransaction stranger = PaymentTo(chain.script);
    const CTransaction payment = PaymentTo(NewScript());
    ASSERT_TRUE(chain.Send(stranger) && chain.Send(payment));
    ASSERT_EQ(wallet->mapWallet.size(), 1u);
    EXPECT_EQ(Depth(payment), 0);
    EXPECT_TRUE(Known(payment).InMempool());
    EXPECT_EQ(Known(payment).nCachedHeight, 111);
    EXPECT_TRUE(Unspent(payment));

    const CBlockIndex* block = chain.Mine(1, {payment});
    EXPECT_EQ(Known(payment).hashBlock, block->GetBlockHash());
    EXPECT_EQ(Known(payment).nIndex, 1);
    chain.Mine();
    EXPECT_EQ(Depth(payment), 2);

    // It keeps its block, which is no longer part of the chain.
    Disconnect(111);
    EXPECT_EQ(Depth(payment), 0);
    EXPECT_EQ(changes.front(), CHANGE_NEW);
    EXPECT_EQ(std::count(changes.begin(), changes.end(), CHANGE_UPDATED), changes.size() - 1);

    Load();
    EXPECT_EQ(Known(payment).nOrderPos, 0);
    EXPECT_TRUE(Unspent(payment));
    EXPECT_EQ(wallet->nOrderPosNext, 1);
}

TEST_F(TrackingTest, AConflictFreesTheOtherInputs)
{
    const CTransaction a = PaymentTo(NewScript());
    const CTransaction b = PaymentTo(NewScript());
    chain.Mine(1, {a, b});
    const CTransaction both = Spend({a, b}, NewScript());
    const CTransaction child = Spend({both}, chain.script);
    ASSERT_TRUE(chain.Send(both) && chain.Send(child));
    EXPECT_FALSE(Unspent(a) || Unspent(b) || Unspent(both));

    const CTransaction rival = Spend({a}, chain.script, 2e5);
    chain.Mine(1, {rival});
    EXPECT_EQ(Depth(both), -1);
    EXPECT_EQ(Depth(child), -1);
    EXPECT_FALSE(Unspent(a));
    EXPECT_TRUE(Unspent(b));
    {
        LOCK(wallet->cs_wallet);
        EXPECT_EQ(Known(rival).GetConflicts(), std::set<uint256>{both.GetHash()});
    }
    Load();
    EXPECT_EQ(Depth(child), -1);
    EXPECT_TRUE(Unspent(b));

    EXPECT_EQ(GetBalance(*wallet), b.vout[0].nValue);
    Disconnect(chainActive.Height());
    chain.Mine();
    EXPECT_EQ(Depth(both), 0);
    EXPECT_EQ(GetBalance(*wallet), 0);

    Load();
    chain.Mine(1, {both});
    EXPECT_EQ(Depth(both), 1);
    EXPECT_EQ(Depth(rival), -1);
}

TEST_F(TrackingTest, AConflictThatComesBackRulesOutWhatWasPaidMeanwhile)
{
    const CTransaction a = PaymentTo(NewScript());
    chain.Mine(1, {a});
    const CTransaction payment = Spend({a}, NewScript());
    ASSERT_TRUE(chain.Send(payment));
    CBlockIndex* const block = chain.Mine(1, {Spend({a}, chain.script, 2e5)});
    Disconnect(block->nHeight);
    mempool.clear();
    const CTransaction child = Spend({payment}, chain.script);
    ASSERT_TRUE(chain.Send(payment) && chain.Send(child));
    EXPECT_EQ(Depth(child), 0);

    CValidationState state;
    {
        LOCK(cs_main);
        ASSERT_TRUE(ReconsiderBlock(state, block));
    }
    ASSERT_TRUE(ActivateBestChain(state, Params()));
    EXPECT_EQ(Depth(payment), -1);
    EXPECT_EQ(Depth(child), -1);
}

// As after a kill early in a -reindex.
TEST_F(TrackingTest, AWalletWithRewardsIsReadBesideAnEmptyChain)
{
    const CScript stranger = std::exchange(chain.script, NewScript());
    CBlockIndex* const tip = chain.Mine();
    chain.script = stranger;
    ASSERT_EQ(wallet->mapWallet.size(), 1u);
    const auto setTip = [](CBlockIndex* index) {
        LOCK(cs_main);
        chainActive.SetTip(index);
    };
    setTip(nullptr);
    Load();
    setTip(tip);
    EXPECT_EQ(wallet->mapWallet.size(), 1u);
}

// Its sender can do that to any shop. The lock is one block too short for the block of the rival.
TEST_F(TrackingTest, ALockedPaymentThatWasRuledOutIsReadAgain)
{
    CMutableTransaction locked(PaymentTo(NewScript()));
    const int next = chainActive.Height() + 1;
    while (!CheckUnlockedHeight(locked.nVersion, locked.vout[0].nUnlockedHeight - next)) {
        ++locked.vout[0].nUnlockedHeight;
    }
    const CTransaction payment = chain.Sign(locked);
    ASSERT_TRUE(chain.Send(payment));
    ASSERT_TRUE(wallet->AddAccountingEntries({CAccountingEntry()}));
    chain.Mine();
    chain.Mine(1, {chain.Spend(chain.Coinbase(nSpent), 2e5)});
    EXPECT_EQ(Depth(payment), -1);

    Load();
    EXPECT_EQ(Depth(payment), -1);
    EXPECT_EQ(Known(payment).nCachedHeight, chainActive.Height() + 1);
    EXPECT_EQ(wallet->listAccountingEntries.size(), 1u);
}

TEST_F(TrackingTest, AbandoningFreesTheInputs)
{
    const CTransaction a = PaymentTo(NewScript());
    chain.Mine(1, {a});
    const CTransaction spend = Spend({a}, NewScript());
    const CTransaction child = Spend({spend}, chain.script);
    ASSERT_TRUE(chain.Send(spend) && chain.Send(child));
    EXPECT_FALSE(wallet->AbandonTransaction(a.GetHash()));
    EXPECT_FALSE(wallet->AbandonTransaction(spend.GetHash()));
    EXPECT_FALSE(wallet->AbandonTransaction(uint256()));
    mempool.clear();
    {
        const FullDisk full(1);
        EXPECT_FALSE(wallet->AbandonTransaction(spend.GetHash()));
    }
    for (int i = 0; i < 2; ++i) {
        EXPECT_FALSE(Known(spend).IsAbandoned() || Known(child).IsAbandoned());
        EXPECT_FALSE(Unspent(a));
        Close();
        CWallet::Flush(true);
        Load();
    }
    ASSERT_TRUE(wallet->AbandonTransaction(spend.GetHash()));
    EXPECT_TRUE(Known(spend).IsAbandoned() && Known(child).IsAbandoned());
    EXPECT_TRUE(Unspent(a));
    Load();
    EXPECT_TRUE(Unspent(a));

    // It turns up again after all.
    ASSERT_TRUE(chain.Send(spend));
    EXPECT_FALSE(Known(spend).IsAbandoned());
    EXPECT_FALSE(Unspent(a));
}

// A payment that was not stored on a full disk is found again at the next start.
TEST_F(TrackingTest, TheBestBlockWaitsForUnstoredPayments)
{
    const auto storedTip = [this] {
        CBlockLocator locator;
        CWalletDB(wallet->strWalletFile).ReadBestBlock(locator);
        return locator.vHave.empty() ? uint256() : locator.vHave[0];
    };
    wallet->SetBestChain(chainActive.GetLocator());
    const uint256 before = chainActive.Tip()->GetBlockHash();
    EXPECT_EQ(storedTip(), before);

    const CTransaction payment = PaymentTo(NewScript());
    std::vector<ChangeType> told;
    wallet->NotifyTransactionChanged.connect(
        [&](CWallet*, const uint256&, ChangeType change) { told.push_back(change); });
    {
        const BrokenFile broken(*wallet);
        chain.Mine(1, {payment});
        wallet->SetBestChain(chainActive.GetLocator());
    }
    EXPECT_EQ(told, std::vector<ChangeType>{CHANGE_NEW});
    EXPECT_EQ(storedTip(), before);
    EXPECT_THAT(GetMiscWarning(), testing::HasSubstr("wallet file cannot be written"));
    chain.Mine(1);
    EXPECT_EQ(storedTip(), chainActive.Tip()->GetBlockHash());
    EXPECT_EQ(GetMiscWarning(), "");
    Load();
    EXPECT_EQ(Depth(payment), 2);

    // A new payment of one's own can be taken back as a whole.
    const CTransaction spend = Spend({payment}, NewScript());
    {
        const BrokenFile broken(*wallet);
        LOCK2(cs_main, wallet->cs_wallet);
        EXPECT_FALSE(wallet->AddToWallet(CWalletTx(wallet.get(), spend), false, nullptr));
        wallet->RemoveFromMemory(spend.GetHash());
    }
    EXPECT_EQ(GetMiscWarning(), "");
    EXPECT_EQ(wallet->mapWallet.size(), 1u);
    EXPECT_EQ(wallet->mapOrderedTx.size(), 1u);
    EXPECT_TRUE(Unspent(payment));
}

TEST_F(TrackingTest, ARescanFindsThePaymentsOfAnImportedKey)
{
    CKey key;
    key.MakeNewKey(true);
    const CTransaction payment = PaymentTo(GetScriptForDestination(key.GetPubKey().GetID()));
    chain.Mine(1, {payment});
    chain.Mine(20);
    ASSERT_TRUE(wallet->AddKey(key));
    std::vector<int> progress;
    wallet->ShowProgress.connect([&](const std::string&, int part) { progress.push_back(part); });

    wallet->nTimeFirstKey = chainActive.Tip()->GetBlockTime() + 100000;  // says nothing
    bool complete;
    EXPECT_EQ(wallet->ScanForWalletTransactions(chainActive.Genesis(), true, &complete), 1);
    EXPECT_TRUE(complete);
    EXPECT_EQ(Depth(payment), 21);
    EXPECT_EQ(progress.front(), 0);
    EXPECT_EQ(progress.back(), 100);
    EXPECT_EQ(wallet->ScanForWalletTransactions(nullptr, true), 0);
}

// A coin that an old block pays to an imported key is spent while the scan has not got there.
// Others use chain and wallet all the while.
TEST_F(TrackingTest, AScanLeavesTheLocksToOthersAndMissesNoBlockThatComesIn)
{
    CKey key;
    key.MakeNewKey(true);
    const CTransaction payment = PaymentTo(GetScriptForDestination(key.GetPubKey().GetID()));
    chain.Mine(1, {payment});
    chain.Mine(100);
    ASSERT_TRUE(wallet->AddKey(key));
    const CTransaction spend = Spend({payment}, chain.script);
    int steps = 0;
    wallet->ShowProgress.connect([&](const std::string&, int part) {
        auto other = std::async(std::launch::async, [this] {
            TRY_LOCK(cs_main, chainLock);
            TRY_LOCK(wallet->cs_wallet, walletLock);
            return chainLock && walletLock;
        });
        EXPECT_TRUE(other.get());
        if (part == 0) chain.Mine(1, {spend});
        ++steps;
    });
    bool complete = false;
    EXPECT_EQ(wallet->ScanForWalletTransactions(chainActive.Genesis(), true, &complete), 2);
    EXPECT_TRUE(complete);
    EXPECT_GT(steps, 2);
    EXPECT_EQ(Depth(spend), 1);
    EXPECT_EQ(GetBalance(*wallet), 0);
}

// Each wait for the locks is longer than the scan may hold them itself.
TEST_F(TrackingTest, AScanGoesOnWhileOthersHoldTheLocksForLong)
{
    static constexpr int MAX_TURNS = 40;
    chain.Mine(20);
    std::atomic<int> turns{0};
    std::atomic<bool> done{false};
    std::future<void> other;
    wallet->ShowProgress.connect([&](const std::string&, int part) {
        if (part != 0) return;
        other = std::async(std::launch::async, [&] {
            for (; !done && turns < MAX_TURNS; ++turns) {
                {
                    LOCK(cs_main);
                    std::this_thread::sleep_for(std::chrono::milliseconds(80));
                }
                std::this_thread::sleep_for(std::chrono::microseconds(300));
            }
        });
        while (turns == 0) std::this_thread::yield();
    });
    bool complete = false;
    wallet->ScanForWalletTransactions(chainActive.Genesis(), true, &complete);
    done = true;
    other.get();
    EXPECT_TRUE(complete);
    EXPECT_LT(turns, MAX_TURNS);
}

// The second import begins while the first one's scan runs. Killed after the first has ended, the
// program still owes the second its scan.
TEST_F(TrackingTest, AScanThatEndsLeavesWhatALaterImportNeeds)
{
    const auto known = [this] {
        wallet->SetBestChain(chainActive.GetLocator());
        CBlockLocator locator;
        EXPECT_TRUE(CWalletDB(wallet->strWalletFile).ReadBestBlock(locator));
        return FindForkInGlobalIndex(chainActive, locator)->nHeight;
    };
    EXPECT_EQ(known(), chainActive.Height());
    {
        const boost::signals2::scoped_connection connection =
            wallet->ShowProgress.connect([&](const std::string&, int part) {
                EXPECT_EQ(known(), 0);
                LOCK2(cs_main, wallet->cs_wallet);
                if (part == 0) wallet->NoteUnscanned(50);
            });
        wallet->ScanForWalletTransactions(chainActive.Genesis(), true);
    }
    EXPECT_LT(known(), 50);
    wallet->ScanForWalletTransactions(chainActive[50], true);
    EXPECT_EQ(known(), chainActive.Height());
}

// Without a scan, imported keys and scripts own outputs of the transactions that the wallet knows.
TEST_F(TrackingTest, ImportedKeysAndScriptsOwnWhatKnownTransactionsPayThem)
{
    std::vector<CKey> keys(6);
    for (CKey& key : keys) key.MakeNewKey(true);
    const auto pubkey = [&](int i) { return keys[i].GetPubKey(); };
    const auto import = [&](std::vector<int> which) {
        std::vector<CImportedKey> imported;
        for (const int i : which) imported.push_back({keys[i], 1, ""});
        EXPECT_TRUE(wallet->ImportKeys(imported));
    };
    const CScript redeem = GetScriptForMultisig(1, {pubkey(4)});
    const CScript odd = CScript() << 5 << OP_DROP << 1;
    const std::pair<CScript, std::function<void()>> cases[] = {
        {NewScript(), [] {}},
        {GetScriptForDestination(pubkey(0).GetID()), [&] { import({0}); }},
        {GetScriptForRawPubKey(pubkey(1)), [&] { import({1}); }},
        {GetScriptForMultisig(2, {pubkey(2), pubkey(3)}),
         [&] {
             import({2, 3});
         }},
        {GetScriptForDestination(CScriptID(redeem)),
         [&] {
             EXPECT_TRUE(wallet->AddCScript(redeem));
             import({4});
         }},
        {GetScriptForDestination(pubkey(5).GetID()),
         [&] { EXPECT_TRUE(wallet->AddWatchOnly(GetScriptForDestination(pubkey(5).GetID()))); }},
        {odd, [&] { EXPECT_TRUE(wallet->AddWatchOnly(odd)); }},
    };
    CMutableTransaction tx(chain.Spend(chain.Coinbase(1)));
    tx.vout.clear();
    for (const auto& [script, own] : cases) tx.vout.emplace_back(COIN, script);
    const CTransaction payment = chain.Sign(tx);
    chain.Mine(1, {payment});

    LOCK2(cs_main, wallet->cs_wallet);
    size_t owned = 0;
    for (const auto& [script, own] : cases) {
        own();
        EXPECT_EQ(wallet->OwnUnspent().size(), ++owned);
        EXPECT_EQ(GetBalance(*wallet) + CountBalances(*wallet).watchOnly, CAmount(owned) * COIN);
    }
    EXPECT_TRUE(wallet->RemoveWatchOnly(odd));
    EXPECT_EQ(wallet->OwnUnspent().size(), owned - 1);
    EXPECT_EQ(CountBalances(*wallet).watchOnly, COIN);
}

// There is no chain yet that could hold them.
TEST_F(TrackingTest, WaitingPaymentsAreOfferedOnceTheChainIsRebuilt)
{
    const CTransaction payment = PaymentTo(NewScript());
    ASSERT_TRUE(chain.Send(payment));
    mempool.clear();
    wallet->SetBroadcastTransactions(true);
    // Its blocks are connected after all of them are read.
    for (std::atomic<bool>* work : {&fReindex, &fImporting}) {
        *work = true;
        wallet->ReacceptWalletTransactions();
        EXPECT_FALSE(mempool.exists(payment.GetHash()));
        *work = false;
    }
    wallet->ReacceptWalletTransactions();
    EXPECT_TRUE(mempool.exists(payment.GetHash()));
}

TEST_F(TrackingTest, AnUnreadableBlockEndsTheScan)
{
    wallet->SetBestChain(chainActive.GetLocator(chainActive[50]));
    CBlockIndex* damaged = chainActive[100];
    const unsigned int position = std::exchange(damaged->nBlockFilePos, 1);
    bool complete = true;
    wallet->ScanForWalletTransactions(chainActive[50], true, &complete);
    EXPECT_FALSE(complete);
    wallet->SetBestChain(chainActive.GetLocator());
    CBlockLocator locator;
    ASSERT_TRUE(CWalletDB(wallet->strWalletFile).ReadBestBlock(locator));
    EXPECT_EQ(locator.vHave[0], chainActive[99]->GetBlockHash());

    damaged->nBlockFilePos = position;
    wallet->ScanForWalletTransactions(chainActive[50], true, &complete);
    EXPECT_TRUE(complete);
    wallet->SetBestChain(chainActive.GetLocator());
    ASSERT_TRUE(CWalletDB(wallet->strWalletFile).ReadBestBlock(locator));
    EXPECT_EQ(locator.vHave[0], chainActive.Tip()->GetBlockHash());
}

// Behind the block where the scan ended, a coin that it found was spent.
TEST_F(TrackingTest, ACoinSpentWhereTheScanDidNotGetIsInNoPayment)
{
    CKey key;
    key.MakeNewKey(true);
    const CTransaction payment = PaymentTo(GetScriptForDestination(key.GetPubKey().GetID()));
    chain.Mine(1, {payment});
    const int height = chainActive.Height();
    ASSERT_TRUE(wallet->AddKey(key));
    chain.Mine(1, {Spend({payment}, chain.script)});
    chainActive[height + 1]->nBlockFilePos = 1;
    bool complete = true;
    wallet->ScanForWalletTransactions(chainActive[height], true, &complete);
    EXPECT_FALSE(complete);
    EXPECT_TRUE(Unspent(payment));
    std::vector<COutput> coins;
    wallet->AvailableCoins(coins);
    EXPECT_TRUE(coins.empty());
}

// An imported key's payments were looked for when the file already knew the whole chain.
TEST_F(TrackingTest, AScanThatBrokeOffGoesOnAtTheNextStart)
{
    wallet->SetBestChain(chainActive.GetLocator());
    CBlockIndex* damaged = chainActive[30];
    const unsigned int position = std::exchange(damaged->nBlockFilePos, 1);
    wallet->ScanForWalletTransactions(chainActive.Genesis(), true);
    damaged->nBlockFilePos = position;
    CBlockLocator locator;
    ASSERT_TRUE(CWalletDB(wallet->strWalletFile).ReadBestBlock(locator));
    EXPECT_EQ(FindForkInGlobalIndex(chainActive, locator), chainActive[29]);
}

// The pool holds three keys of each kind, the other copy has used more.
TEST_F(TrackingTest, ARestoredWalletFindsThePaymentsToAllItsKeys)
{
    Restore();
    std::set<CScript> scripts;
    CAmount paid = 0;
    for (int i = 0; i < 20; ++i) {
        const CScript script = NewScript(i % 2 != 0);
        scripts.insert(script);
        const CTransaction payment = PaymentTo(script);
        paid += payment.vout[0].nValue;
        chain.Mine(1, {payment});
    }
    std::vector<CTransaction> together;  // the later keys first
    for (int i = 0; i < 10; ++i) {
        together.insert(together.begin(), PaymentTo(NewScript()));
        paid += together[0].vout[0].nValue;
    }
    chain.Mine(1, together);
    EXPECT_EQ(GetBalance(*wallet), paid);

    Restore();
    wallet->ScanForWalletTransactions(chainActive.Genesis(), true);
    EXPECT_EQ(wallet->mapWallet.size(), 30u);
    EXPECT_EQ(GetBalance(*wallet), paid);
    for (int i = 0; i < 10; ++i) {
        EXPECT_EQ(scripts.count(NewScript(i % 2 != 0)), 0u);  // no address is given out twice
    }
}

// A payer who got a later address may pay first.
TEST_F(TrackingTest, ARestoredWalletFindsPaymentsToLaterKeysInEarlierBlocks)
{
    Restore();
    std::vector<CTransaction> payments;
    for (int i = 0; i < 5; ++i) payments.push_back(PaymentTo(NewScript()));
    Restore();
    wallet->SetBestChain(chainActive.GetLocator());
    chain.Mine(1, {payments[4]});
    chain.Mine(1, {payments[1]});
    EXPECT_EQ(wallet->mapWallet.size(), 1u);
    wallet->SetBestChain(chainActive.GetLocator());
    Load();
    CBlockLocator locator;
    ASSERT_TRUE(CWalletDB(wallet->strWalletFile).ReadBestBlock(locator));
    wallet->ScanForWalletTransactions(FindForkInGlobalIndex(chainActive, locator), true);
    EXPECT_EQ(wallet->mapWallet.size(), 2u);

    Restore();
    wallet->ScanForWalletTransactions(chainActive.Genesis(), true);
    EXPECT_EQ(wallet->mapWallet.size(), 2u);
}

TEST_F(TrackingTest, ALaterKeyOwnsWhatAKnownPaymentPaidIt)
{
    Restore();
    std::vector<CScript> scripts;
    for (int i = 0; i < 6; ++i) scripts.push_back(NewScript());
    Restore();
    CMutableTransaction two(chain.Spend(chain.Coinbase(++nSpent), 1e5, 0, 2));
    two.vout[0].scriptPubKey = scripts[0];
    two.vout[1].scriptPubKey = scripts[5];
    chain.Mine(1, {chain.Sign(two)});
    EXPECT_EQ(GetBalance(*wallet), two.vout[0].nValue);

    const CTransaction next = PaymentTo(scripts[3]);
    chain.Mine(1, {next});
    EXPECT_EQ(GetBalance(*wallet), 2 * two.vout[0].nValue + next.vout[0].nValue);
}

TEST_F(TrackingTest, APaymentToMoreKeysThanThePoolHasLeadsToTheNext)
{
    Restore();
    CMutableTransaction many(chain.Spend(chain.Coinbase(++nSpent), 1e5, 0, 20));
    for (CTxOut& out : many.vout) out.scriptPubKey = NewScript();
    const CTransaction next = PaymentTo(NewScript());
    Restore();
    chain.Mine(1, {chain.Sign(many)});
    chain.Mine(1, {next});
    EXPECT_EQ(wallet->mapWallet.size(), 2u);
}

// The seed is there, so no key is lost for good.
TEST_F(TrackingTest, KeysThatTheFileHasLostAreDerivedAgain)
{
    wallet->GenerateNewHDChain();
    std::vector<CTransaction> payments;
    for (int i = 0; i < 6; ++i) payments.push_back(PaymentTo(NewScript(i % 2 != 0)));
    chain.Mine(1, payments);
    const auto lose = [&](bool change) {
        const std::string type = "hdpubkey";
        for (const auto& [id, key] : std::map(wallet->mapHdPubKeys)) {
            if ((key.nChangeIndex != 0) != change) continue;
            ASSERT_TRUE(
                CWalletDB(wallet->strWalletFile).Erase(std::pair(type, key.extPubKey.pubkey)));
        }
        CWalletDB(wallet->strWalletFile).WriteBestBlock(chainActive.GetLocator());
        Load();
    };
    const auto keys = wallet->mapHdPubKeys.size();
    lose(true);
    EXPECT_EQ(wallet->mapHdPubKeys.size(), keys);
    CBlockLocator locator;
    CWalletDB(wallet->strWalletFile).ReadBestBlock(locator);
    EXPECT_TRUE(locator.IsNull());

    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    lose(false);
    EXPECT_LT(wallet->mapHdPubKeys.size(), keys);
    ASSERT_TRUE(wallet->Unlock("secret"));
    EXPECT_GE(wallet->mapHdPubKeys.size(), keys);
    wallet->SetBestChain(chainActive.GetLocator());
    CWalletDB(wallet->strWalletFile).ReadBestBlock(locator);
    EXPECT_TRUE(locator.IsNull());
    Load();
    wallet->ScanForWalletTransactions(chainActive.Genesis(), true);
    EXPECT_EQ(wallet->mapWallet.size(), 6u);
    CAmount paid = 0;
    for (const CTransaction& tx : payments) paid += tx.vout[0].nValue;
    EXPECT_EQ(GetBalance(*wallet), paid);
}

// The same for a backup that is locked: it has to be unlocked once. Its pool holds three keys.
TEST_F(TrackingTest, ALockedBackupLooksAgainForPaymentsToLaterKeys)
{
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    wallet->SetBestChain(chainActive.GetLocator());
    CWallet::Flush(false);
    const std::filesystem::path file = GetDataDir() / "wallet.dat";
    std::filesystem::copy_file(file, GetDataDir() / "backup");
    ASSERT_TRUE(wallet->Unlock("secret"));
    std::vector<CTransaction> payments;
    for (int i = 0; i < 5; ++i) payments.push_back(PaymentTo(NewScript()));

    const auto expectFound = [&](size_t locked, size_t unlocked) {
        Close();
        CWallet::Flush(true);
        std::filesystem::copy_file(GetDataDir() / "backup", file,
                                   std::filesystem::copy_options::overwrite_existing);
        chain.messages.clear();
        for (const size_t found : {locked, unlocked}) {
            Load();
            CBlockLocator locator;
            ASSERT_TRUE(CWalletDB(wallet->strWalletFile).ReadBestBlock(locator));
            wallet->ScanForWalletTransactions(FindForkInGlobalIndex(chainActive, locator), true);
            wallet->SetBestChain(chainActive.GetLocator());
            EXPECT_EQ(wallet->mapWallet.size(), found);
            EXPECT_THAT(chain.messages, testing::Contains(testing::HasSubstr("Unlock it")));
            ASSERT_TRUE(wallet->Unlock("secret"));
            ASSERT_TRUE(wallet->TopUpKeyPool());
        }
    };
    chain.Mine(1, {payments[1], payments[4]});  // of the pool's keys one is left
    expectFound(1, 2);
    chain.Mine(1, {payments[0], payments[2], payments[3]});
    expectFound(3, 5);
}

// Nothing tells it at its start that keys were given out since.
TEST_F(TrackingTest, ALockedBackupWithAnEmptyPoolLooksAgainAsWell)
{
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    for (const bool change : {false, true}) {
        for (CPubKey key; wallet->GetKeyFromPool(key, change);) continue;
    }
    wallet->SetBestChain(chainActive.GetLocator());
    CWallet::Flush(false);
    const std::filesystem::path file = GetDataDir() / "wallet.dat";
    std::filesystem::copy_file(file, GetDataDir() / "backup");
    ASSERT_TRUE(wallet->Unlock("secret"));
    const CTransaction payment = PaymentTo(NewScript());
    Close();
    CWallet::Flush(true);
    std::filesystem::rename(GetDataDir() / "backup", file);

    chain.Mine(1, {payment});
    for (const size_t found : {0, 1, 1}) {
        Load();
        CBlockLocator locator;
        ASSERT_TRUE(CWalletDB(wallet->strWalletFile).ReadBestBlock(locator));
        EXPECT_EQ(locator.IsNull(), wallet->mapWallet.size() < found);
        wallet->ScanForWalletTransactions(FindForkInGlobalIndex(chainActive, locator), true);
        wallet->SetBestChain(chainActive.GetLocator());
        EXPECT_EQ(wallet->mapWallet.size(), found);
        ASSERT_TRUE(wallet->Unlock("secret"));
        ASSERT_TRUE(wallet->TopUpKeyPool());
        wallet->SetBestChain(chainActive.GetLocator());
    }
}

// Otherwise a copy would push it ahead, to where that gives out addresses next.
TEST_F(TrackingTest, AWalletThatStayedKeepsItsPlaceBesideACopy)
{
    SetArg("-keypool", "100");
    for (const bool fHD : {false, true}) {
        SCOPED_TRACE(fHD);
        if (fHD) Restore();
        ASSERT_TRUE(wallet->TopUpKeyPool());
        std::vector<CScript> ready;
        for (const auto& [nIndex, entry] : wallet->keyPool.External()) {
            ready.push_back(GetScriptForDestination(entry.vchPubKey.GetID()));
        }
        chain.Mine(1, {PaymentTo(ready[60])});
        for (int i = 0; i < 55; ++i) EXPECT_EQ(NewScript(), ready[i]);
        for (int i = 0; i < 9; ++i) EXPECT_EQ(std::ranges::count(ready, NewScript()), 0);
    }
}

// As when its folder is carried between two computers. Its words must lead to the next payment.
TEST_F(TrackingTest, AWalletThatMovesOftenStaysInReachOfItsWords)
{
    SetArg("-keypool", "5");
    Restore();
    const auto move = [&](int times) {
        for (int i = 0; i < times; ++i) {
            Close();
            CWallet::Flush(true);
            std::filesystem::remove(GetDataDir() / "usedkeys.dat");
            Load();
        }
        return wallet->mapHdPubKeys.at(wallet->keyPool.External().begin()->second.vchPubKey.GetID())
            .extPubKey.nChild;
    };
    EXPECT_EQ(move(12), 100u);
    // Those that were given out are others' and none of the hundred.
    for (int i = 0; i < 150; ++i) {
        CPubKey pubkey;
        ASSERT_TRUE(wallet->GetKeyFromPool(pubkey, false));
        wallet->SetAddressBook(pubkey.GetID(), "", "receive");
    }
    EXPECT_EQ(move(3), 250u);
    const CTransaction payment = PaymentTo(NewScript());
    chain.Mine(1, {payment});
    EXPECT_EQ(move(12), 351u);

    Restore();
    wallet->PassOverUsedKeys(true);
    wallet->ScanForWalletTransactions(chainActive.Genesis(), true);
    EXPECT_EQ(GetBalance(*wallet), payment.vout[0].nValue);
}

TEST_F(TrackingTest, AWalletFromElsewhereLeavesAllKeysBeforeAPaidOne)
{
    SetArg("-keypool", "100");
    for (const bool restarted : {false, true}) {
        SCOPED_TRACE(restarted);
        ASSERT_TRUE(wallet->TopUpKeyPool());
        std::vector<CScript> ready;
        for (const auto& [nIndex, entry] : wallet->keyPool.External()) {
            ready.push_back(GetScriptForDestination(entry.vchPubKey.GetID()));
        }
        std::filesystem::remove(GetDataDir() / "usedkeys.dat");
        Load();
        if (restarted) Load();
        EXPECT_EQ(NewScript(), ready[10]);
        chain.Mine(1, {PaymentTo(ready[90])});
        EXPECT_EQ(std::ranges::count(ready, NewScript()), 0);
    }
}

// Without a seed, later keys are only in later copies.
TEST_F(TrackingTest, AnOldBackupThatLacksKeysSaysSo)
{
    const std::vector<CTransaction> payments = PayAndRestoreOldCopy(5);
    chain.Mine(1, {payments[1]});
    ASSERT_EQ(chain.messages.size(), 1u);
    EXPECT_THAT(chain.messages[0], testing::HasSubstr("restored or moved"));
    chain.Mine(1, {payments[0], payments[2]});
    chain.Mine(1, {payments[3], payments[4]});
    EXPECT_EQ(wallet->mapWallet.size(), 3u);
    EXPECT_EQ(chain.messages.size(), 1u);

    // The addresses were given out, whatever this copy knows of that.
    EXPECT_EQ(wallet->addressBook.size(), 3u);
    const CTransaction change = Spend({payments[0]}, NewScript());
    ASSERT_TRUE(chain.Send(change));
    EXPECT_EQ(wallet->addressBook.size(), 3u);
}

TEST_F(TrackingTest, AnEmptiedPoolMakesNoCopyOld)
{
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    std::vector<CTransaction> payments;
    for (int round = 0; round < 2; ++round) {
        Load();
        for (CPubKey key; wallet->GetKeyFromPool(key, false);) {
            payments.push_back(PaymentTo(GetScriptForDestination(key.GetID())));
        }
        ASSERT_TRUE(wallet->Unlock("secret"));
        ASSERT_TRUE(wallet->TopUpKeyPool());
        wallet->Lock();
    }
    ASSERT_EQ(payments.size(), 6u);
    std::set<CKeyID> fresh;
    wallet->keyPool.GetAllReserveKeys(fresh);
    chain.Mine(1, payments);
    EXPECT_TRUE(chain.messages.empty());
    std::set<CKeyID> left;
    wallet->keyPool.GetAllReserveKeys(left);
    EXPECT_EQ(left, fresh);
}

TEST_F(TrackingTest, CopiesOfAPaymentShareWhatIsKnownAboutIt)
{
    const CTransaction a = PaymentTo(NewScript());
    chain.Mine(1, {a});
    const CTransaction spend = Spend({a}, chain.script);
    CWalletTx wtx(wallet.get(), spend);
    wtx.mapValue["comment"] = "rent";
    wtx.strFromAccount = "home";
    CMutableTransaction malleated(spend);
    malleated.vin[0].scriptSig << OP_0;
    LOCK2(cs_main, wallet->cs_wallet);
    ASSERT_TRUE(wallet->AddToWallet(wtx, false, nullptr));
    ASSERT_TRUE(wallet->AddToWallet(CWalletTx(wallet.get(), malleated), false, nullptr));
    EXPECT_EQ(Known(malleated).mapValue.at("comment"), "rent");
    EXPECT_EQ(Known(malleated).strFromAccount, "home");
    EXPECT_EQ(Known(malleated).nOrderPos, 2);
}

// Its producer changed the signatures, which needs no key. Blocks allow that, pools do not.
TEST_F(TrackingTest, APaymentIsSentAgainWhenItsCopyHasLostTheBlock)
{
    const CTransaction a = PaymentTo(NewScript());
    chain.Mine(1, {a});
    const CTransaction payment = Spend({a}, NewScript());
    ASSERT_TRUE(chain.Send(payment));
    CMutableTransaction copy(payment);
    copy.vin[0].scriptSig.insert(copy.vin[0].scriptSig.begin(), OP_0);
    const CBlockIndex* block = chain.Mine(1, {copy});
    EXPECT_EQ(Depth(payment), -1);
    wallet->SetBroadcastTransactions(true);
    chain.MineOn(block->pprev, 2);
    wallet->ReacceptWalletTransactions();
    EXPECT_TRUE(Known(payment).InMempool());
    EXPECT_EQ(GetBalance(*wallet), payment.vout[0].nValue);
}

TEST_F(TrackingTest, RequestsAreCounted)
{
    const CTransaction payment = PaymentTo(NewScript());
    ASSERT_TRUE(chain.Send(payment));
    const uint256& hash = payment.GetHash();
    GetMainSignals().Inventory(hash);
    EXPECT_EQ(Known(payment).GetRequestCount(), -1);
    GetMainSignals().ResetRequestCount(hash);
    Load();
    EXPECT_EQ(Known(payment).GetRequestCount(), 0);
    EXPECT_TRUE(Known(payment).WaitsForPeer());
    for (int i = 0; i < 3; ++i) GetMainSignals().Inventory(hash);
    EXPECT_EQ(Known(payment).GetRequestCount(), 3);
    Load();
    EXPECT_FALSE(Known(payment).WaitsForPeer());
    GetMainSignals().ResetRequestCount(hash);
    chain.Mine(1, {payment});
    EXPECT_EQ(Known(payment).GetRequestCount(), 1);  // another producer's block has it
    EXPECT_TRUE(wallet->UpdatedTransaction(hash));
    EXPECT_FALSE(wallet->UpdatedTransaction(uint256()));
}

TEST_F(TrackingTest, TheCommandRunsForEachChange)
{
    const std::filesystem::path log = GetDataDir() / "notified";
    SetArg("-walletnotify", "echo %s-%s >> '" + log.string() + "'");
    const CTransaction payment = PaymentTo(NewScript());
    ASSERT_TRUE(chain.Send(payment));
    chain.Mine(1, {payment});
    EraseArg("-walletnotify");
    std::string first, second;
    for (int i = 0; i < 6000 && second.empty(); ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        std::ifstream file(log);
        std::getline(file, first);
        std::getline(file, second);
    }
    EXPECT_EQ(first, payment.GetHash().GetHex() + "-" + payment.GetHash().GetHex());
    EXPECT_EQ(second, first);
}

TEST_F(TrackingTest, TheTimeToShowLiesBetweenItsNeighbours)
{
    struct {
        int64_t previous, received, block, shown;
    } const cases[] = {
        {1000, 1100, 900, 1000},
        {1500, 1300, 2000, 1500},
        {1601, 1300, 2000, 1300},  // from the future: not counted
        {1000, 1300, 1200, 1200},
    };
    for (const auto& test : cases) {
        Load();
        LOCK2(cs_main, wallet->cs_wallet);
        wallet->mapOrderedTx.clear();
        CAccountingEntry entry;
        entry.nTime = test.previous;
        wallet->mapOrderedTx.emplace(0, CWallet::TxPair(nullptr, &entry));
        CWalletTx wtx(wallet.get(), PaymentTo(chain.script));
        wtx.hashBlock = chainActive.Tip()->GetBlockHash();
        wtx.nIndex = 0;
        const uint32_t blockTime = std::exchange(chainActive.Tip()->nTime, test.block);
        SetMockTime(test.received);
        ASSERT_TRUE(wallet->AddToWallet(wtx, false, nullptr));
        chainActive.Tip()->nTime = blockTime;
        EXPECT_EQ(Known(wtx).GetTxTime(), test.shown);
        wallet->mapOrderedTx.clear();
    }
}

}  // namespace
