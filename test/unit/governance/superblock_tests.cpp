// Schedules, the choice among triggers, and the blocks that pay them.
#include "consensus/subsidy.h"
#include "consensus/superblocks.h"
#include "fixture.h"
#include "jpos/assembler.h"
#include "masternode/votes.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "storage/databases.h"
#include "support/sporks.h"
#include "util/args.h"
#include "util/money.h"
#include "validation/activate.h"
#include "validation/disk/load.h"
#include "validation/payee_feed.h"
#include "validation/payeehooks.h"

namespace
{

template <typename Function>
std::string ErrorOf(Function function)
{
    try {
        function();
    } catch (const std::exception& e) {
        return e.what();
    }
    return "";
}

class Superblock : public GovernanceTest
{
protected:
    using GovernanceTest::GovernanceTest;

    // A trigger that so many masternodes want funded.
    uint256 Propose(int at, const std::string& addresses, const std::string& amounts, int votes)
    {
        const uint256 hash = Store(SignedObject(mns[0], TriggerData(at, addresses, amounts)));
        while (votes-- > 0) EXPECT_EQ(Cast(SignedVote(mns[votes], hash)), "");
        return hash;
    }

    const std::string a = TestAddress(1), b = TestAddress(2), c = TestAddress(3);
};

TEST(PaymentSchedule, Amounts)
{
    const std::pair<const char*, CAmount> good[] = {
        {"0", 0}, {"0.00000001", 1}, {"1.000000000", COIN}, {"37000000", 37000000 * COIN}};
    for (const auto& [text, amount] : good) EXPECT_EQ(ParsePaymentAmount(text), amount);
    const std::pair<const char*, const char*> bad[] = {
        {"", "is empty"},
        {"1.0000000000000000000", "too long"},
        {"-1", "invalid character"},
        {"1e3", "invalid character"},
        {".5", "leading decimal point"},
        {"1.2.3", "too many decimal points"},
        {"5.", "ParseFixedPoint failed for string: 5."},
        {"01", "ParseFixedPoint failed"},
        {"1.000000001", "ParseFixedPoint failed"},
        {"37000000.00000001", "outside of valid money range"},
    };
    for (const auto& entry : bad) {
        EXPECT_THAT(ErrorOf([&] { ParsePaymentAmount(entry.first); }), HasSubstr(entry.second));
    }
}

TEST_F(Superblock, ATriggerWithABadScheduleIsStoredButNeverDue)
{
    EXPECT_EQ(ParsePaymentSchedule("|" + a + "||" + b, "1|2|").size(), 2u);
    const std::array<std::string, 3> cases[] = {
        {a + "|" + b, "1", "Mismatched payments and amounts"},
        {"|", "", "Error no payments"},
        {"nobody", "1", "Invalid Kova Address : nobody"},
    };
    for (const auto& entry : cases) {
        EXPECT_EQ(ErrorOf([&] { ParsePaymentSchedule(entry[0], entry[1]); }),
                  "CSuperblock::ParsePaymentSchedule -- " + entry[2]);
        Propose(1500, entry[0], entry[1], 3);
    }
    EXPECT_FALSE(IsSuperblockTriggered(1500));
}

TEST_F(Superblock, TheCoinbaseMustMakeEachPaymentInOrderAndSpendable)
{
    Propose(1500, a + "|" + a + "|" + b, "1|1|2", 1);
    constexpr CAmount REWARD = 10 * COIN;
    CMutableTransaction honest;
    honest.vout.emplace_back(REWARD, chain.script);
    std::vector<CTxOut> payments(7);
    CreateSuperblock(honest, 1500, payments);
    ASSERT_EQ(payments, std::vector(honest.vout.begin() + 1, honest.vout.end()));
    EXPECT_TRUE(IsSuperblockValid(honest, 1500, REWARD));
    EXPECT_FALSE(IsSuperblockValid(honest, 1510, REWARD));
    EXPECT_EQ(GetSuperblockPaymentsString(1500), a + ", " + a + ", " + b);

    using Outputs = std::vector<CTxOut>;
    const std::function<void(Outputs&)> cheats[] = {
        [](Outputs& out) { out[0].nValue += 1; },
        [](Outputs& out) { out[3].nValue -= 1; },
        [](Outputs& out) { out.resize(2); },
        [](Outputs& out) { std::swap(out[2], out[3]); },
        [](Outputs& out) { out[2].scriptPubKey = out[0].scriptPubKey; },
        [](Outputs& out) { out[3].nUnlockedHeight = 10000000; },
        [](Outputs& out) { out[3].vReserve.resize(PAYLOAD_HEADER_BYTES + 1, 0xEE); },
        // The chain would record this masternode as paid, for which there is no vote.
        [&](Outputs& out) {
            const CAmount share =
                GetMasternodePayment(1500, CTransaction(honest).GetValueOut(false));
            out[0].nValue -= share;
            out.insert(out.begin() + 1, CTxOut(share, mns[0].Payee()));
        },
    };
    for (const auto& cheat : cheats) {
        CMutableTransaction coinbase = honest;
        cheat(coinbase.vout);
        EXPECT_FALSE(IsSuperblockValid(coinbase, 1500, REWARD)) << &cheat - cheats;
    }
}

TEST_F(Superblock, TheAdmissibleTriggerWithTheMostVotesWins)
{
    const CAmount limit = GetSuperblockPaymentsLimit(1500);
    Propose(1500, c, FormatMoney(limit + 1), 3);
    Propose(1501, c, "0", 3);
    Propose(1510, c, "1", 3);
    Propose(1500, c, "1", 0);
    EXPECT_FALSE(IsSuperblockTriggered(1500));
    EXPECT_FALSE(IsSuperblockTriggered(1501));
    EXPECT_EQ(GetSuperblockPaymentsString(1500), "error");

    const uint256 first = Propose(1500, a, FormatMoney(limit), 1);
    const uint256 second = Propose(1500, b, "1", 1);
    EXPECT_TRUE(IsSuperblockTriggered(1500));
    EXPECT_EQ(GetSuperblockPaymentsString(1500), first < second ? a : b);
    Cast(SignedVote(mns[2], std::max(first, second)));
    EXPECT_EQ(GetSuperblockPaymentsString(1500), first < second ? b : a);
}

TEST_F(Superblock, AStaleFundingFlagTriggersNothing)
{
    const uint256 trigger = Propose(1500, a, "1", 1);
    EXPECT_TRUE(IsSuperblockTriggered(1500));
    Cast(SignedVote(mns[1], trigger, VOTE_SIGNAL_FUNDING, VOTE_OUTCOME_NO));
    Pass(4 * 3600);
    mnodeman.Check();
    ASSERT_EQ(mnodeman.CountEnabled(), 0);
    EXPECT_FALSE(IsSuperblockTriggered(1500));
}

// Else whoever fills the pool stops the chain at this height.
TEST_F(Superblock, HasRoomForItsPaymentsHoweverFullThePoolIs)
{
    fCheckBlockIndex = false;
    chain.Mine(1499 - chainActive.Height());
    mns.Add();
    const ScopedSpork superblocks(SPORK_9_SUPERBLOCKS_ENABLED, 0);
    constexpr int PAYMENTS = 190;
    std::string addresses, amounts;
    for (int i = 0; i < PAYMENTS; ++i) {
        addresses += '|' + a;
        amounts += "|0.1";
    }
    Propose(1500, addresses, amounts, 2);

    constexpr CAmount FEE = 1000000;
    SetArg("-blockmaxsize", "1000000");
    for (const size_t padding : {0, 3000}) {  // by signature operations, and by bytes
        for (int height = 1; height <= 700; ++height) {
            CMutableTransaction tx(chain.Spend(chain.Coinbase(height), FEE));
            tx.vout.resize(4, CTxOut(0, CScript() << OP_CHECKMULTISIG));
            tx.vout.emplace_back(0, CScript() << OP_RETURN << std::vector<uint8_t>(padding));
            TestChain::ForceIntoPool(chain.Sign(tx));
        }
        const CBlock block = CreateNewBlock(Params(), chain.script)->block;
        EXPECT_EQ(block.vtx[0].vout.size(), 1u + PAYMENTS);
        EXPECT_GT(block.vtx.size(), 250u);
        mempool.clear();
    }
    EraseArg("-blockmaxsize");
}

struct ProducedSuperblock : Superblock {
    ProducedSuperblock() : Superblock(LowHeights()) {}
};

TEST_F(ProducedSuperblock, IsRefusedWithoutThePaymentsAndConnectedWithThem)
{
    SetSyncStage(MASTERNODE_SYNC_INITIAL);
    fCheckBlockIndex = false;
    chain.Mine(1499 - chainActive.Height());
    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    g_nLocalStartSavePayeeHeight = 1499;  // too late to know whose turn it is
    mns.Add();
    const ScopedSpork superblocks(SPORK_9_SUPERBLOCKS_ENABLED, 0);
    Propose(1500, a + "|" + b, "1.5|1", 2);

    EXPECT_EQ(GetRequiredPaymentsString(1500), a + ", " + b);
    EXPECT_FALSE(IsBlockPayeeValid(chain.MakeBlock().vtx[0], 1500, 100 * COIN));
    EXPECT_FALSE(chain.Submit(chain.MakeBlock()));
    EXPECT_EQ(chain.RejectReason(), "bad-cb-amount");

    CBlock block = chain.MakeBlock();
    CMutableTransaction coinbase(block.vtx[0]);
    CTxOut masternodePayment;
    std::vector<CTxOut> payments;
    FillBlockPayments(coinbase, 1500, coinbase.vout[0].nValue, masternodePayment, payments);
    ASSERT_EQ(payments.size(), 2u);
    block.vtx[0] = coinbase;
    chain.Solve(block);
    EXPECT_TRUE(chain.Submit(block)) << chain.RejectReason();
    EXPECT_EQ(chain.Coinbase(1500).vout.at(1).nValue, 3 * COIN / 2);

    // Once the superblock is in the chain, the trigger is not needed any more.
    const ScopedSpork none(SPORK_9_SUPERBLOCKS_ENABLED, ScopedSpork::OFF);
    EXPECT_TRUE(CVerifyDB().VerifyDB(Params(), pcoinsTip.get(), 4, 2));
}

}  // namespace
