#include "spend_fixture.h"

#include "connections/role.h"
#include "mixwell/client.h"
#include "script/interpreter.h"
#include "script/sign.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "validation/disk/flush.h"
#include "wallet/masternode.h"
#include "wallet/mixing/balances.h"
#include "wallet/mixing/denominations.h"
#include "wallet/mixing/mixable.h"

#include <ctime>

namespace
{

constexpr auto& DENOMINATIONS = CMixwell::vecStandardDenominations;

class MixingTest : public SpendTest
{
protected:
    // A transaction that mixed an output of the one before.
    COutPoint Mix(const COutPoint& from, const std::vector<CTxOut>& outputs)
    {
        return {Insert(outputs, {CTxIn(from)}).GetHash(), 0};
    }
    int Rounds(const COutPoint& outpoint) const
    {
        LOCK(wallet->cs_wallet);
        return wallet->mixingRounds.GetRealOutpointMixwellRounds(outpoint);
    }
};

TEST_F(MixingTest, RoundsAreCountedFromTheFirstDenomination)
{
    const std::vector<CTxOut> pair(2, Coins(DENOMINATIONS[2]));
    const COutPoint made = {Insert({pair[0], Coins(COIN), Coins(300000)},
                                   {CTxIn(Insert({Coins(5 * COIN)}).GetHash(), 0)})
                                .GetHash(),
                            0};
    EXPECT_EQ(Rounds({uint256S("1"), 0}), -1);
    EXPECT_EQ(Rounds({made.hash, 1}), -2);
    EXPECT_EQ(Rounds({made.hash, 2}), -3);
    EXPECT_EQ(Rounds({made.hash, 3}), -4);

    std::vector<COutPoint> mixed = {made};
    for (int i = 1; i <= 20; ++i) mixed.push_back(Mix(mixed.back(), pair));
    // Asked for the last one first, all of the chain are right.
    for (int i = 20; i >= 0; --i) EXPECT_EQ(Rounds(mixed[i]), std::min(i, 16)) << i;

    // The least mixed input decides. Foreign inputs do not count.
    const CWalletTx& joined =
        Insert(pair, {CTxIn(mixed[5].hash, 1), CTxIn(mixed[3].hash, 1), CTxIn(uint256S("2"), 0)});
    EXPECT_EQ(Rounds({joined.GetHash(), 0}), 4);
    EXPECT_EQ(wallet->mixingRounds.GetOutpointMixwellRounds(mixed[9]),
              mixwellClient.nMixwellRounds);

    // One whose key comes in later counts from then on.
    CKey key;
    key.MakeNewKey(true);
    const CTxOut foreign(DENOMINATIONS[2], GetScriptForDestination(key.GetPubKey().GetID()));
    const COutPoint joint = Mix({Insert({foreign, pair[0]}).GetHash(), 0}, pair);
    EXPECT_EQ(Rounds(joint), 0);
    EXPECT_TRUE(wallet->ImportKeys({{key, 1, ""}}));
    EXPECT_EQ(Rounds(joint), 1);
}

TEST_F(MixingTest, BalancesTellHowFarMixingIs)
{
    const CAmount value = DENOMINATIONS[1];
    CTxOut locked = Coins(value, g_nChainHeight + 86400);
    COutPoint last(Insert({Coins(value), locked}).GetHash(), 0);
    EXPECT_EQ(GetDenominatedBalance(*wallet), value);
    EXPECT_EQ(GetAnonymizedBalance(*wallet), 0);
    last = Mix(last, {Coins(value)});
    EXPECT_EQ(GetNormalizedAnonymizedBalance(*wallet), value / 2);
    last = Mix(last, {Coins(value)});
    EXPECT_EQ(GetAnonymizedBalance(*wallet), value);
    EXPECT_EQ(GetNormalizedAnonymizedBalance(*wallet), value);
    EXPECT_EQ(GetAverageAnonymizedRounds(*wallet), 1);  // with the locked one
    EXPECT_EQ(GetDenominatedBalance(*wallet), value);

    g_nChainHeight += 86400;
    EXPECT_EQ(GetDenominatedBalance(*wallet), 2 * value);
    g_nChainHeight -= 86400;
    fLiteMode = true;
    EXPECT_EQ(GetDenominatedBalance(*wallet), 0);
    fLiteMode = false;
}

TEST_F(MixingTest, CoinsAreTalliedByAddress)
{
    const CScript second = NewScript();
    const CScript poor = NewScript();
    const CWalletTx& wtx =
        Insert({Coins(COIN), Coins(2 * COIN), CTxOut(5 * COIN, second), CTxOut(500000, poor),
                Coins(300000), Coins(DENOMINATIONS[2]), Units(COIN, uint256S("a1"))});
    const std::vector<CompactTallyItem> tally = SelectCoinsGrouppedByAddresses(*wallet);
    ASSERT_EQ(tally.size(), 2u);
    EXPECT_EQ(tally[0].nAmount, 3 * COIN);
    EXPECT_EQ(tally[0].vecTxIn.size(), 2u);
    EXPECT_EQ(tally[1].nAmount, 5 * COIN);
    EXPECT_EQ(GetAnonymizableBalance(*wallet, true), 8 * COIN);
    EXPECT_EQ(GetAnonymizableBalance(*wallet, false), 8 * COIN + DENOMINATIONS[2]);
    EXPECT_EQ(GetNeedsToBeAnonymizedBalance(*wallet), 8 * COIN + DENOMINATIONS[2]);
    EXPECT_EQ(GetNeedsToBeAnonymizedBalance(*wallet, 9 * COIN), 0);

    LOCK2(cs_main, wallet->cs_wallet);
    wallet->setFrozenCoins.insert({wtx.GetHash(), 1});
    EXPECT_EQ(GetAnonymizableBalance(*wallet, true), 6 * COIN);
    wallet->setFrozenCoins.clear();
    EXPECT_EQ(GetAnonymizableBalance(*wallet, true), 8 * COIN);
}

TEST_F(MixingTest, InputsFitTheSession)
{
    Insert({Coins(DENOMINATIONS[1]), Coins(DENOMINATIONS[2]), Coins(DENOMINATIONS[2])});
    Insert({Coins(3 * COIN), Coins(200000)});
    LOCK2(cs_main, wallet->cs_wallet);
    const std::vector<MixableCoin> coins = ListMixableCoins(*wallet);
    MixingSelection selected;
    const auto select = [&](int denoms, CAmount least) {
        return SelectCoinsByDenominations(coins, denoms, least, 100 * COIN, 0, 2, selected);
    };
    EXPECT_TRUE(select(2 | 4, DENOMINATIONS[1] + 2 * DENOMINATIONS[2]));
    ASSERT_EQ(selected.coins.size(), 3u);
    EXPECT_EQ(InputFrom(selected.coins[0]).scriptPrevOut, mine);
    EXPECT_FALSE(select(1 | 2, DENOMINATIONS[1]));  // there is none of the largest
    EXPECT_FALSE(select(16, 1));
    EXPECT_EQ(CountInputsWithAmount(*wallet, DENOMINATIONS[2]), 2);

    EXPECT_EQ(SelectCoinsUmbrix(coins, 10 * COIN, 2).nValue,
              DENOMINATIONS[1] + 2 * DENOMINATIONS[2]);
    EXPECT_EQ(SelectCoinsUmbrix(coins, 2 * DENOMINATIONS[2], 2).nValue, 2 * DENOMINATIONS[2]);
    EXPECT_EQ(SelectCoinsUmbrix(coins, 10 * COIN, 0).nValue, 0);
}

// Else the client could make no entry for a seat that it took.
TEST_F(MixingTest, ARareDenominationIsNeverLeftToTheLot)
{
    Insert(std::vector<CTxOut>(200, Coins(DENOMINATIONS[1])));
    Insert({Coins(DENOMINATIONS[0]), Coins(DENOMINATIONS[3])});
    for (const int denoms : {1 | 2, 2 | 8, 1 | 2 | 8}) {
        for (int tries = 0; tries < 10; ++tries) {
            LOCK2(cs_main, wallet->cs_wallet);
            MixingSelection selected;
            ASSERT_TRUE(SelectCoinsByDenominations(ListMixableCoins(*wallet), denoms,
                                                   DENOMINATIONS[1], 20 * COIN, 0, 2, selected));
            std::vector<CTxOut> spent;
            for (const COutput& coin : selected.coins) spent.push_back(coin.tx->vout[coin.i]);
            ASSERT_EQ(CMixwell::GetDenominations(spent), denoms);
            ASSERT_LE(selected.nValue, 20 * COIN);
        }
    }
}

TEST_F(MixingTest, ACollateralIsValidAndSigned)
{
    CMutableTransaction collateral;
    std::string reason;
    EXPECT_FALSE(HasCollateralInputs(*wallet));
    EXPECT_FALSE(CreateCollateralTransaction(*wallet, collateral, reason));
    EXPECT_EQ(reason,
              "Mixwell requires a collateral transaction and could not locate an "
              "acceptable input!");
    const CTransaction funds = Fund({300000, 100000, 500000});
    ASSERT_TRUE(CreateCollateralTransaction(*wallet, collateral, reason)) << reason;
    ASSERT_EQ(collateral.vout.size(), 1u);
    EXPECT_EQ(collateral.vout[0].nValue, 200000);
    EXPECT_TRUE(CMixwell::IsCollateralValid(collateral));

    CMutableTransaction twofold(collateral);
    twofold.vin.emplace_back(funds.GetHash(), 3);
    ASSERT_TRUE(SignSignature(*wallet, mine, twofold, 1, SIGHASH_ALL));
    EXPECT_FALSE(CMixwell::IsCollateralValid(twofold)) << "each input costs time";

    // A participant could take it back without loss.
    CMutableTransaction cheap(collateral);
    cheap.vout[0].nValue = 200001;
    EXPECT_FALSE(CMixwell::IsCollateralValid(cheap));
    CMutableTransaction overflowing(collateral);
    overflowing.vout.resize(3, CTxOut(std::numeric_limits<CAmount>::max(), mine));
    EXPECT_FALSE(CMixwell::IsCollateralValid(overflowing));
    CMutableTransaction toScript(collateral);
    toScript.vout[0].scriptPubKey = GetScriptForDestination(CScriptID(uint160()));
    EXPECT_FALSE(CMixwell::IsCollateralValid(toScript));
    EXPECT_FALSE(CMixwell::IsCollateralValid(CTransaction()));
}

// Any peer may name one, and cs_main is held during the check.
TEST_F(MixingTest, ACoinOfAWideTransactionCostsNoMoreToLookUp)
{
    const auto cost = [&](size_t nOutputs) {
        const COutPoint coin(Fund(std::vector<CAmount>(nOutputs, 100000)).GetHash(), 1);
        const std::clock_t start = std::clock();
        for (int i = 0; i < 2000; ++i) EXPECT_EQ(CMixwell::GetCoinValue(coin), 100000);
        return std::clock() - start;
    };
    const std::clock_t narrow = cost(1);
    EXPECT_LT(cost(2000), 10 * narrow + CLOCKS_PER_SEC / 20);

    const uint256 payout = Fund({COIN}).GetHash();
    FlushStateToDisk();
    EXPECT_EQ(CMixwell::GetCoinValue({payout, 1}), COIN);
    EXPECT_FALSE(pcoinsTip->HaveCoinsInCache(payout)) << "many would fill the memory";
}

TEST_F(MixingTest, AMasternodeFindsItsCollateralAndKey)
{
    const CAmount amount = 1000 * COIN;
    const int64_t unlock = g_nChainHeight + 6 * 86400;
    const CWalletTx& wtx = Insert({Coins(amount), Coins(amount, unlock), Coins(amount, unlock)});
    LOCK2(cs_main, wallet->cs_wallet);
    wallet->setFrozenCoins.insert({wtx.GetHash(), 1});
    COutPoint outpoint;
    CPubKey pubkey;
    CKey key;
    ASSERT_TRUE(GetMasternodeOutpointAndKeys(*wallet, outpoint, pubkey, key));
    EXPECT_EQ(outpoint, COutPoint(wtx.GetHash(), 1));
    EXPECT_EQ(GetScriptForDestination(pubkey.GetID()), mine);
    EXPECT_EQ(key.GetPubKey(), pubkey);
    const std::string txid = wtx.GetHash().ToString();
    EXPECT_TRUE(GetMasternodeOutpointAndKeys(*wallet, outpoint, pubkey, key, txid, "2"));
    EXPECT_EQ(outpoint.n, 2u);
    EXPECT_FALSE(GetMasternodeOutpointAndKeys(*wallet, outpoint, pubkey, key, txid, "0"));
}

TEST_F(MixingTest, ALockedSeedGivesNoCollateralKey)
{
    wallet->GenerateNewHDChain();
    ASSERT_TRUE(wallet->NewKeyPool());  // the keys in stock do not follow from the seed
    mine = NewScript();
    Insert({Coins(1000 * COIN, g_nChainHeight + 6 * 86400)});
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    COutPoint outpoint;
    CPubKey pubkey;
    CKey key;
    EXPECT_FALSE(GetMasternodeOutpointAndKeys(*wallet, outpoint, pubkey, key));
    ASSERT_TRUE(wallet->Unlock("secret"));
    EXPECT_TRUE(GetMasternodeOutpointAndKeys(*wallet, outpoint, pubkey, key));
}

TEST_F(MixingTest, AProposalPaysItsFee)
{
    Fund({10 * COIN});
    CWalletTx wtx;
    ASSERT_TRUE(GetBudgetSystemCollateralTX(*wallet, wtx, uint256S("77"), 5 * COIN, false));
    const auto fee = std::find_if(wtx.vout.begin(), wtx.vout.end(),
                                  [](const CTxOut& out) { return out.nValue == 5 * COIN; });
    ASSERT_NE(fee, wtx.vout.end());
    EXPECT_EQ(fee->scriptPubKey.size(), 34u);
    EXPECT_EQ(fee->scriptPubKey[0], OP_RETURN);
    EXPECT_EQ(fee->scriptPubKey[2], 0x77);

    // No other transaction uses the key of its change.
    CWalletTx next;
    ASSERT_TRUE(GetBudgetSystemCollateralTX(*wallet, next, uint256S("78"), 5 * COIN, false));
    ASSERT_EQ(next.vout.size(), 2u);
    for (const CTxOut& out : next.vout) {
        EXPECT_EQ(std::ranges::count(wtx.vout, out.scriptPubKey, &CTxOut::scriptPubKey), 0);
    }
}

TEST(Denominations, AreNamedByBits)
{
    EXPECT_EQ(CMixwell::GetDenominationsToString(0), "non-denom");
    EXPECT_EQ(CMixwell::GetDenominationsToString(15), "10.0001+1.00001+0.100001+0.0100001");
    EXPECT_EQ(CMixwell::GetDenominationsToString(16), "out-of-bounds");
    std::vector<int> bits = {7};
    EXPECT_FALSE(CMixwell::GetDenominationsBits(16, bits));
    EXPECT_EQ(bits, std::vector<int>{7});
    EXPECT_TRUE(CMixwell::GetDenominationsBits(9, bits));
    EXPECT_EQ(bits, (std::vector<int>{0, 3}));
    EXPECT_FALSE(CMixwell::GetDenominationsBits(0, bits));
    EXPECT_TRUE(bits.empty());

    const CScript script;
    std::vector<CTxOut> outputs = {{DENOMINATIONS[1], script}, {DENOMINATIONS[3], script}};
    EXPECT_EQ(CMixwell::GetDenominations(outputs), 10);
    std::set<int> drawn;
    for (int i = 0; i < 200; ++i) drawn.insert(CMixwell::GetDenominations(outputs, true));
    EXPECT_EQ(drawn, (std::set<int>{0, 2, 8}));
    outputs.emplace_back(COIN, script);
    EXPECT_EQ(CMixwell::GetDenominations(outputs), 0);

    EXPECT_EQ(CMixwell::GetMessageByID(POOL_MSG_ALREADY_HAVE_INPUT), "Already have that input.");
    EXPECT_EQ(CMixwell::GetMessageByID(POOL_MSG_ENTRIES_ADDED), "Your entries added successfully.");
    EXPECT_EQ(CMixwell::GetMessageByID(static_cast<PoolMessage>(22)), "Unknown response.");
}

}  // namespace
