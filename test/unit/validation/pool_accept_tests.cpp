#include "storage/databases.h"
#include "validation/pool/accept.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "mempool/policy.h"
#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "storage/coins.h"
#include "support/heights.h"
#include "support/testchain.h"
#include "util/args.h"
#include "validation/activate.h"
#include "validation/disk/flush.h"
#include "validation/globals.h"
#include "validation/pool/relayfee.h"
#include "validation/pool/review.h"

namespace
{
enum Options : unsigned { NONE = 0, LIMIT_FREE = 1, NO_ABSURD_FEE = 2, DRY_RUN = 4 };

struct Outcome {
    unsigned int code = 0;
    std::string reason;
    int score = 0;
    bool operator==(const Outcome&) const = default;
    friend std::ostream& operator<<(std::ostream& s, const Outcome& o)
    {
        return s << o.code << " \"" << o.reason << "\" " << o.score;
    }
};
const Outcome ACCEPTED;

// A chain whose first coinbases can be spent, and the node's own pool.
class MempoolAccept : public testing::Test
{
protected:
    explicit MempoolAccept(const SwitchHeights& heights = LowHeights()) : heights(heights)
    {
        chain.Mine(110);
    }
    ~MempoolAccept() override
    {
        fEnableReplacement = false;
        for (const std::string& option : options) EraseArg(option);
    }

    void Set(const std::string& option, const std::string& value)
    {
        SetArg(option, value);
        options.push_back(option);
    }

    Outcome Accept(const CTransaction& tx, unsigned flags = NONE, bool* missing = nullptr)
    {
        LOCK(cs_main);
        CValidationState state;
        const bool accepted = AcceptToMemoryPool(mempool, state, tx, flags & LIMIT_FREE, missing,
                                                 false, flags & NO_ABSURD_FEE, flags & DRY_RUN);
        EXPECT_EQ(accepted && !(flags & DRY_RUN), mempool.exists(tx.GetHash()) && accepted);
        Outcome outcome{state.GetRejectCode(), state.GetRejectReason()};
        state.IsInvalid(outcome.score);
        EXPECT_EQ(accepted, state.IsValid() && !(missing && *missing));
        return outcome;
    }

    // A draft that spends a coinbase to our script.
    CMutableTransaction Draft(int height, CAmount fee = 100000)
    {
        return CMutableTransaction(chain.Spend(chain.Coinbase(height), fee));
    }

    ScopedHeights heights;
    TestChain chain;

private:
    std::vector<std::string> options;
};
}  // namespace

TEST_F(MempoolAccept, RefusesWhatNoBlockCouldHold)
{
    const CTransaction spent = chain.Spend(chain.Coinbase(1));
    chain.Mine(1, {spent});

    EXPECT_EQ(Accept(chain.Coinbase(5)), (Outcome{16, "coinbase", 100}));
    EXPECT_EQ(Accept(spent), (Outcome{257, "txn-already-known", 0}));

    CMutableTransaction late = Draft(2);
    late.nLockTime = 1000;
    late.vin[0].nSequence = 0;
    EXPECT_EQ(Accept(chain.Sign(late)), (Outcome{64, "non-final", 0}));

    CMutableTransaction young = Draft(2);
    young.vin[0].nSequence = 1000;
    EXPECT_EQ(Accept(chain.Sign(young)), (Outcome{64, "non-BIP68-final", 0}));

    CMutableTransaction unripe = Draft(50);
    EXPECT_EQ(Accept(chain.Sign(unripe)), (Outcome{16, "bad-txns-premature-spend-of-coinbase", 0}));

    CMutableTransaction beyond = Draft(2);
    beyond.vin[0].prevout.n = 7;
    EXPECT_EQ(Accept(beyond), (Outcome{18, "bad-txns-inputs-spent", 0}));

    CMutableTransaction creating = Draft(2);
    creating.vout[0].nValue += 100001;
    EXPECT_EQ(Accept(chain.Sign(creating)), (Outcome{16, "bad-txns-in-belowout", 100}));
    EXPECT_EQ(Accept(chain.Sign(creating), DRY_RUN), (Outcome{16, "bad-txns-in-belowout", 100}));

    CMutableTransaction forged = Draft(2);
    forged.vout[0].nValue -= 1;
    const Outcome outcome = Accept(forged);
    EXPECT_EQ(outcome.code, 16u);
    EXPECT_EQ(outcome.reason.substr(0, 36), "mandatory-script-verify-flag-failed ");
    EXPECT_EQ(outcome.score, 100);
    EXPECT_EQ(mempool.size(), 0u);
}

TEST_F(MempoolAccept, MissingInputsAreNoFault)
{
    CMutableTransaction orphan = Draft(2);
    orphan.vin.emplace_back(uint256S("0a"), 0);
    bool missing = false;
    EXPECT_EQ(Accept(orphan, NONE, &missing), ACCEPTED);
    EXPECT_TRUE(missing);
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(2)), NONE, &missing), ACCEPTED);
    EXPECT_FALSE(missing);
}

TEST_F(MempoolAccept, RefusedTransactionsLeaveNoCoinsInTheCache)
{
    const CTransaction coinbase = chain.Coinbase(3);
    FlushStateToDisk();
    CMutableTransaction tx = Draft(3);
    EXPECT_EQ(Accept(tx, DRY_RUN), ACCEPTED);
    EXPECT_FALSE(pcoinsTip->HaveCoinsInCache(coinbase.GetHash()));
    tx.vout[0].nValue -= 1;
    EXPECT_NE(Accept(tx), ACCEPTED);
    EXPECT_FALSE(pcoinsTip->HaveCoinsInCache(coinbase.GetHash()));

    // Coins that were in the cache before stay.
    pcoinsTip->AccessCoins(coinbase.GetHash());
    EXPECT_NE(Accept(tx), ACCEPTED);
    EXPECT_TRUE(pcoinsTip->HaveCoinsInCache(coinbase.GetHash()));
}

TEST_F(MempoolAccept, ReviewReadsNoMoreThanABlock)
{
    const auto acceptWide = [this](int coinbase, CAmount fee) {
        const CTransaction tx = chain.AddPayload(chain.Spend(chain.Coinbase(coinbase), fee), 777);
        const uint256& payment = tx.vin[0].prevout.hash;
        pcoinsTip->ModifyCoins(payment)->vout.resize(MAX_OUTPUTS_READ - 1, CTxOut(1, CScript()));
        EXPECT_EQ(Accept(tx), ACCEPTED);
        pcoinsTip->ModifyCoins(payment)->Clear();  // so no block can hold it any more
        return tx.GetHash();
    };
    const uint256 cheap = acceptWide(1, COIN);
    const uint256 dear = acceptWide(2, 2 * COIN);
    LOCK(cs_main);
    ReviewMempool(mempool);
    EXPECT_FALSE(mempool.exists(dear));
    EXPECT_TRUE(mempool.exists(cheap));
    ReviewMempool(mempool);
    EXPECT_FALSE(mempool.exists(cheap));
}

TEST_F(MempoolAccept, AppliesThePolicyOfTheNode)
{
    CMutableTransaction dust = Draft(2);
    dust.vout.emplace_back(1, chain.script);
    EXPECT_EQ(Accept(chain.Sign(dust)), (Outcome{64, "dust", 0}));

    // Sixteen signature checks hide behind a script hash.
    CScript redeem;
    for (int i = 0; i < 16; ++i) redeem << OP_CHECKSIG;
    CMutableTransaction hidden = Draft(2);
    hidden.vout[0].scriptPubKey = GetScriptForDestination(CScriptID(redeem));
    hidden = CMutableTransaction(chain.Sign(hidden));
    EXPECT_EQ(Accept(hidden), ACCEPTED);
    CMutableTransaction reveal;
    reveal.vin.emplace_back(hidden.GetHash(), 0,
                            CScript() << std::vector<unsigned char>(redeem.begin(), redeem.end()));
    reveal.vout.emplace_back(COIN, chain.script);
    EXPECT_EQ(Accept(reveal), (Outcome{64, "1-bad-txns-nonstandard-inputs", 0}));

    // A bare multisignature output counts as twenty checks.
    CMutableTransaction costly = Draft(3);
    const std::vector<unsigned char> key(33, 2);
    costly.vout[0].nValue -= COIN;
    costly.vout.emplace_back(COIN, CScript() << OP_1 << key << OP_1 << OP_CHECKMULTISIG);
    EXPECT_EQ(Accept(chain.Sign(costly)), (Outcome{64, "bad-txns-too-many-sigops", 0}));

    // The node would have to read all outputs of the payment.
    const CTransaction wide = chain.Spend(chain.Coinbase(6));
    const uint256& payment = wide.vin[0].prevout.hash;
    pcoinsTip->ModifyCoins(payment)->vout.resize(MAX_OUTPUTS_READ + 1, CTxOut(1, CScript()));
    EXPECT_EQ(Accept(wide), (Outcome{64, "spends-from-too-large-payments", 0}));
    pcoinsTip->ModifyCoins(payment)->Clear();

    const CTransaction first = chain.Spend(chain.Coinbase(4));
    EXPECT_EQ(Accept(first), ACCEPTED);
    EXPECT_EQ(Accept(first), (Outcome{257, "txn-already-in-mempool", 0}));
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(4), 900000)),
              (Outcome{258, "txn-mempool-conflict", 0}));
    Set("-limitancestorcount", "0");
    EXPECT_EQ(Accept(chain.Spend(first)), (Outcome{64, "too-long-mempool-chain", 0}));
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(5))), ACCEPTED) << "it has no ancestors";
    Set("-limitancestorcount", "-1");
    EXPECT_EQ(Accept(chain.Spend(first)), ACCEPTED);
}

TEST_F(MempoolAccept, CountsOutputsReadBeyondWhatSizeAndCoinsAllow)
{
    const auto count = [this](const CTransaction& tx) {
        EXPECT_EQ(Accept(tx), ACCEPTED);
        LOCK(mempool.cs_pool);
        return mempool.mapTx.find(tx.GetHash())->GetOutputsRead();
    };
    const CTransaction payout = chain.Spend(chain.Coinbase(2), 100000, 0, 100);
    EXPECT_EQ(count(payout), 0u);
    // Coins that wait themselves could be spent any number of times in one block.
    const CTransaction early = chain.Spend(payout, 100000, 0);
    EXPECT_EQ(count(early), 100 - early.GetTotalSize() / 10);
    chain.Mine(1, {payout});
    EXPECT_EQ(count(chain.Spend(payout, 100000, 1)), 0u);
}

TEST_F(MempoolAccept, JudgesTheFee)
{
    const CTransaction parent = chain.Spend(chain.Coinbase(2), 100000);
    ASSERT_EQ(Accept(parent), ACCEPTED);
    // An unconfirmed coin has no age.
    EXPECT_EQ(Accept(chain.Spend(parent, 0)), (Outcome{66, "insufficient priority", 0}));
    Set("-relaypriority", "0");
    EXPECT_EQ(Accept(chain.Spend(parent, 0), DRY_RUN), ACCEPTED);

    Set("-limitfreerelay", "0");
    const CTransaction free = chain.Spend(chain.Coinbase(3), 0);
    EXPECT_EQ(Accept(free, LIMIT_FREE), (Outcome{66, "rate limited free transaction", 0}));
    Set("-limitfreerelay", "15");
    EXPECT_EQ(Accept(free, LIMIT_FREE), ACCEPTED);

    const CTransaction sample = chain.Spend(chain.Coinbase(4), 0);
    const CAmount most = 10000 * minRelayTxFee.GetFee(sample.GetTotalSize());
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(4), most + 20000), NO_ABSURD_FEE),
              (Outcome{256, "absurdly-high-fee", 0}));
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(4), most + 20000), DRY_RUN), ACCEPTED);

    // A pool without room throws the newcomer out again, and its minimum rises.
    Set("-maxmempool", "0");
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(4))), (Outcome{66, "mempool full", 0}));
    EXPECT_EQ(mempool.size(), 0u);
    Set("-maxmempool", "300");
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(4), 10000)),
              (Outcome{66, "mempool min fee not met", 0}));
}

TEST_F(MempoolAccept, LockedOutputsStayLocked)
{
    const auto lockedFor = [&](int coinbase, int version, int64_t blocks) {
        CMutableTransaction tx = Draft(coinbase);
        tx.nVersion = version;
        tx.vout[0].nUnlockedHeight = chainActive.Height() + 1 + blocks;
        return chain.Sign(tx);
    };
    const Outcome locked{64, "invalid-txin-locked", 100};
    // The version of the payment counts, not that of the transaction that spends it.
    const CTransaction oldLock = lockedFor(2, 102, 16129);
    const CTransaction newLock = lockedFor(3, 103, 80641);
    const CTransaction tooShort = lockedFor(4, 103, 80640);
    for (const CTransaction* tx : {&oldLock, &newLock, &tooShort}) {
        ASSERT_EQ(Accept(*tx), ACCEPTED);
    }
    EXPECT_EQ(Accept(chain.Spend(oldLock)), locked) << "while it waits itself";
    EXPECT_EQ(Accept(chain.Spend(newLock)), locked);
    EXPECT_EQ(Accept(chain.Spend(tooShort), DRY_RUN), ACCEPTED);

    chain.Mine(1, {oldLock, newLock});
    EXPECT_EQ(Accept(chain.Spend(oldLock)), locked);
    EXPECT_EQ(Accept(chain.Spend(newLock)), locked);

    CValidationState state;
    state.DoS(10, false, 16, "get_candy: current user got candy already");
    EXPECT_FALSE(IsSenderAtFault(state)) << "the peer may have heard of another claim first";
    state.DoS(100, false, 16, "bad-txns-forbid");
    EXPECT_TRUE(IsSenderAtFault(state));
    state = {};
    LOCK(cs_main);
    EXPECT_FALSE(AcceptToMemoryPool(mempool, state, chain.Spend(newLock), false, nullptr));
    EXPECT_FALSE(IsSenderAtFault(state)) << "the peer may be a block ahead";

    // A block is held to the same rule.
    EXPECT_FALSE(chain.Submit(chain.MakeBlock({chain.Spend(newLock)})));
    EXPECT_EQ(chain.RejectReason(), locked.reason);
}

// On a chain that adopts a rule, older nodes go on relaying what it forbids.
TEST_F(MempoolAccept, RefusesWithoutBlameWhatOtherRulesAllow)
{
    const std::vector<unsigned char> remark = FillTransferKovaData(
        {g_nAppHeaderVersion, uint256S(g_strKovaPayId), PAYLOAD_COIN_REMARK}, {"thanks"});
    std::vector<unsigned char> extended = remark;
    extended.insert(extended.end(), {0x78, 0x01});  // a field that nobody knows
    std::vector<unsigned char> longer =
        remark;  // its number takes more bytes than some decoders take
    longer.insert(longer.end(), {0xF8, 0x80, 0x80, 0x80, 0x80, 0x80, 0x00, 0x01});
    std::vector<unsigned char> record{'k', 'o', 'v', 'a', 'j', 'p', 'o', 's'};
    record.resize(100);
    const struct {
        std::vector<unsigned char> reserve;
        CAmount fee;
        const char* reason;
    } cases[] = {
        {extended, 100000, "app_tx/asset_tx: txout reserve is not in its only form"},
        {longer, 100000, "kovapay_tx: parse txout reserve failed"},
        {remark, 10, "kovapay_tx: invalid tx"},
        {record, 100000, "tx: txout holds the record of a block producer"},
    };
    for (const auto& test : cases) {
        CMutableTransaction tx = Draft(1, test.fee);
        tx.vout[0].vReserve = test.reserve;
        CValidationState state;
        LOCK(cs_main);
        EXPECT_FALSE(AcceptToMemoryPool(mempool, state, chain.Sign(tx), false, nullptr));
        EXPECT_EQ(state.GetRejectReason().find(test.reason), 0u) << state.GetRejectReason();
        EXPECT_FALSE(IsSenderAtFault(state)) << test.reason;
    }
}

namespace
{
SwitchHeights WithForkBlock()
{
    SwitchHeights heights = LowHeights();
    heights.critical = 8;
    heights.protocolV2 = 112;
    return heights;
}

class MempoolForbidden : public MempoolAccept
{
protected:
    MempoolForbidden() : MempoolAccept(WithForkBlock()) {}
};
}  // namespace

TEST_F(MempoolForbidden, OutputsFromBelowTheForkBlock)
{
    const CTransaction lastMinute = chain.Spend(chain.Coinbase(6));
    const CTransaction younger = chain.Spend(chain.Coinbase(10));
    ASSERT_EQ(Accept(lastMinute), ACCEPTED);
    ASSERT_EQ(Accept(younger), ACCEPTED);
    chain.Mine();
    EXPECT_FALSE(mempool.exists(lastMinute.GetHash())) << "it would spoil every later block";
    EXPECT_TRUE(mempool.exists(younger.GetHash()));

    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(7))), (Outcome{16, "bad-txns-forbid", 50}));
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(9))), ACCEPTED);
}

TEST_F(MempoolAccept, ReplacementPaysForWhatItEvicts)
{
    fEnableReplacement = true;
    const auto signalling = [&](int coinbase, CAmount fee) {
        CMutableTransaction tx = Draft(coinbase, fee);
        tx.vin[0].nSequence = 0xFFFFFFFD;
        return chain.Sign(tx);
    };
    const CTransaction old = signalling(2, 100000);
    const CTransaction child = chain.Spend(old, 100000);
    ASSERT_EQ(Accept(old), ACCEPTED);
    CMutableTransaction own = Draft(2, 500000);
    own.vin.emplace_back(old.GetHash(), 0);
    EXPECT_EQ(Accept(chain.Sign(own)), (Outcome{16, "bad-txns-spends-conflicting-tx", 10}));
    ASSERT_EQ(Accept(child), ACCEPTED);

    const Outcome poor{66, "insufficient fee", 0};
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(2), 100000)), poor) << "no better rate";
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(2), 199999)), poor) << "less than both together";
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(2), 200001)), poor) << "nothing for its own relay";

    const CTransaction stranger = chain.Spend(chain.Coinbase(3));
    ASSERT_EQ(Accept(stranger), ACCEPTED);
    CMutableTransaction adding = Draft(2, 500000);
    adding.vin.emplace_back(stranger.GetHash(), 0);
    EXPECT_EQ(Accept(chain.Sign(adding)), (Outcome{64, "replacement-adds-unconfirmed", 0}));

    const CTransaction better = chain.Spend(chain.Coinbase(2), 300000);
    EXPECT_EQ(Accept(better, DRY_RUN), ACCEPTED);
    EXPECT_TRUE(mempool.exists(old.GetHash()));
    EXPECT_EQ(Accept(better), ACCEPTED);
    EXPECT_FALSE(mempool.exists(old.GetHash()) || mempool.exists(child.GetHash()));
    EXPECT_EQ(Accept(chain.Spend(chain.Coinbase(2), 900000)),
              (Outcome{258, "txn-mempool-conflict", 0}))
        << "it did not agree to be replaced";

    // A hundred transactions may go at once.
    Set("-limitdescendantcount", "200");
    const CTransaction big = signalling(4, 100000);
    ASSERT_EQ(Accept(big), ACCEPTED);
    const CTransaction fan = chain.Spend(big, 100000, 0, 99);
    ASSERT_EQ(Accept(fan), ACCEPTED);
    for (int i = 0; i < 98; ++i) ASSERT_EQ(Accept(chain.Spend(fan, 10000, i)), ACCEPTED);
    const CTransaction rich = chain.Spend(chain.Coinbase(4), COIN);
    EXPECT_EQ(Accept(rich, DRY_RUN), ACCEPTED);
    ASSERT_EQ(Accept(chain.Spend(fan, 10000, 98)), ACCEPTED);
    EXPECT_EQ(Accept(rich), (Outcome{64, "too many potential replacements", 0}));
}

TEST_F(MempoolAccept, ReorganisationDropsWhatIsTooEarlyAgain)
{
    const int height = chainActive.Height();
    const CTransaction ripe = chain.Spend(chain.Coinbase(height - 99));
    const CTransaction older = chain.Spend(chain.Coinbase(2));
    const CTransaction child = chain.Spend(ripe);
    CMutableTransaction timed = Draft(3);
    timed.nLockTime = height;
    timed.vin[0].nSequence = 0;
    const CTransaction locked = chain.Sign(timed);
    for (const CTransaction* tx : {&ripe, &older, &child, &locked}) {
        ASSERT_EQ(Accept(*tx), ACCEPTED);
    }

    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), chainActive.Tip()));
    std::vector<uint256> left;
    mempool.queryHashes(left);
    EXPECT_EQ(left, std::vector{older.GetHash()});
    LOCK(cs_main);
    mempool.check(*pcoinsTip);
}

TEST_F(MempoolAccept, RelayFeeFollowsTheDeployment)
{
    LOCK(cs_main);
    const CBlockIndex* tip = chainActive.Tip();
    const auto setState = [&](ThresholdState state) {
        versionbitscache.maps[Consensus::DEPLOY_VIP0001] = {{nullptr, state}};
        return FollowVIP0001(tip);
    };
    EXPECT_FALSE(setState(THRESHOLD_LOCKED_IN));
    EXPECT_TRUE(fVIP0001WasLockedIn && !fVIP0001ActiveAtTip);
    EXPECT_TRUE(setState(THRESHOLD_ACTIVE));
    EXPECT_TRUE(fVIP0001WasLockedIn && fVIP0001ActiveAtTip);
    EXPECT_EQ(minRelayTxFee.Get(), CFeeRate(1000));
    EXPECT_FALSE(setState(THRESHOLD_ACTIVE));

    Set("-minrelaytxfee", "0.0001");
    EXPECT_TRUE(setState(THRESHOLD_DEFINED));
    EXPECT_EQ(minRelayTxFee.Get(), CFeeRate(1000)) << "the operator's";
    EraseArg("-minrelaytxfee");
    setState(THRESHOLD_ACTIVE);
    setState(THRESHOLD_DEFINED);
    EXPECT_EQ(minRelayTxFee.Get(), CFeeRate(10000));
}
