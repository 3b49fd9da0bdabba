#include "chain/synchooks.h"
#include "storage/databases.h"
#include "validation/tx_check.h"

#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "masternode/sync.h"
#include "payload_bytes.h"
#include "support/syntheticchain.h"

namespace
{
using Edit = std::function<void(CMutableTransaction&)>;

CMutableTransaction Payment(int version)
{
    CMutableTransaction tx;
    tx.nVersion = version;
    tx.vin.emplace_back(GetRandHash(), 0);
    tx.vout.emplace_back(COIN, CScript() << OP_1);
    return tx;
}

CMutableTransaction Coinbase(int version)
{
    CMutableTransaction tx = Payment(version);
    tx.vin[0] = CTxIn(COutPoint(), CScript() << OP_1 << OP_1);
    return tx;
}

class TxCheckTest : public SyntheticChain
{
protected:
    // The reject reason and the score, "" for a transaction that passes.
    static std::string Check(const CMutableTransaction& tx, CTxSrcType source, int height)
    {
        CValidationState state;
        if (CheckTransaction(tx, state, source, height)) return "";
        int score = 0;
        EXPECT_TRUE(state.IsInvalid(score));
        EXPECT_EQ(state.GetRejectCode(), REJECT_INVALID);
        return state.GetRejectReason() + " " + std::to_string(score);
    }

    const int V1 = g_nProtocolV1Height;
};
}  // namespace

TEST_F(TxCheckTest, EachRuleGivesItsReason)
{
    const auto reserve = [](std::vector<unsigned char> bytes) {
        return [bytes](CMutableTransaction& tx) { tx.vout[0].vReserve = bytes; };
    };
    const auto marked = [](size_t size) {
        std::vector<unsigned char> bytes{'k', 'o', 'v', 'a'};
        bytes.resize(size);
        return bytes;
    };
    const struct {
        const char* expected;
        int version;
        Edit edit;
    } cases[] = {
        {"", 103, [](auto&) {}},
        {"bad-txns-vin-empty 10", 103, [](auto& tx) { tx.vin.clear(), tx.vout.clear(); }},
        {"bad-txns-vout-empty 10", 103, [](auto& tx) { tx.vout.clear(); }},
        {"bad-txns-oversize 100", 103, [](auto& tx) { tx.vin[0].scriptSig.resize(1000000); }},
        {"bad-txns-vout-negative 100", 103, [](auto& tx) { tx.vout[0].nValue = -1; }},
        {"", 103, [](auto& tx) { tx.vout[0].nValue = MAX_MONEY; }},
        {"kova_txout: value is too large 100", 103,
         [](auto& tx) { tx.vout[0].nValue = MAX_MONEY + 1; }},
        {"kova_txout: total value is too large 100", 103,
         [](auto& tx) {
             tx.vout[0].nValue = MAX_MONEY;
             tx.vout.push_back(Payment(103).vout[0]);
         }},
        {"bad-txns-inputs-duplicate 100", 103, [](auto& tx) { tx.vin.push_back(tx.vin[0]); }},
        {"bad-txns-prevout-null 10", 103, [](auto& tx) { tx.vin.emplace_back(); }},
        {"", 102, reserve(marked(4))},
        {"", 102, reserve(marked(3000))},
        {"tx: invalid txout reserve in protocol v2 50", 102, reserve(marked(3001))},
        {"tx: invalid txout reserve in protocol v2 50", 102, reserve({'k', 'o', 'v'})},
        {"tx: invalid txout reserve in protocol v2 50", 103, reserve({'c', 'o', 'v', 'a'})},
        {"tx: invalid txout reserve in protocol v2 50", 103,
         [](auto& tx) { tx.vout[0].nUnlockedHeight = -1; }},
        {"tx: invalid txout reserve in protocol v1 50", 101, reserve(marked(5))},
        {"tx: invalid txout reserve in protocol v1 50", 101,
         [this](auto& tx) { tx.vout[0].nUnlockedHeight = V1 + 20000; }},
        {"tx: invalid txout reserve in protocol v1 50", 101,
         [](auto& tx) { tx.vout[0].nUnlockedHeight = -1; }},
    };
    for (const auto& c : cases) {
        CMutableTransaction tx = Payment(c.version);
        c.edit(tx);
        EXPECT_EQ(Check(tx, TX_SRC_BLOCK, V1), c.expected) << &c - cases;
    }
}

TEST_F(TxCheckTest, VersionsFitTheHeightAndTheSource)
{
    const struct {
        CTxSrcType source;
        int height, version;
        const char* expected;
    } cases[] = {
        {TX_SRC_BLOCK, V1 - 1, 1, ""},
        {TX_SRC_BLOCK, V1 - 1, 101, ""},
        {TX_SRC_BLOCK, V1 - 1, 102, "block_tx: bad tx version in protocol v0 50"},
        {TX_SRC_BLOCK, V1, 100, "block_tx: bad tx version in protocol v1 50"},
        {TX_SRC_BLOCK, V1, 101, ""},
        {TX_SRC_BLOCK, V1, 200, ""},
        {TX_SRC_NEW, -1, 101, "new_tx: bad tx version 50"},
        {TX_SRC_NEW, -1, 102, ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Check(Payment(c.version), c.source, c.height), c.expected)
            << c.source << " " << c.height << " " << c.version;
    }
}

TEST_F(TxCheckTest, NewVersionsAreFineWhereBlocksAreMadeOnDemand)
{
    SelectParams("regtest");
    EXPECT_EQ(Check(Payment(103), TX_SRC_BLOCK, 1), "");
    EXPECT_EQ(Check(Payment(100), TX_SRC_BLOCK, V1), "block_tx: bad tx version in protocol v1 50");
}

TEST_F(TxCheckTest, LocksHaveALength)
{
    const int J = g_nStartJPOSHeight;
    MakeChain(J - 1);
    const struct {
        int version;
        int64_t length;
        bool fits;
    } cases[] = {
        {102, 16128, false},         {102, 16129, true},     {102, 2073600, true},
        {102, 2073601, false},       {103, 80640, false},    {103, 80641, true},
        {103, 10368000, true},       {103, 10368001, false}, {103, -100, false},
        {103, INT64_MAX - J, false},
    };
    for (const auto& c : cases) {
        CMutableTransaction tx = Payment(c.version);
        tx.vout[0].nUnlockedHeight = J + c.length;
        EXPECT_EQ(Check(tx, TX_SRC_BLOCK, J),
                  c.fits ? "" : "block_tx: invalid txout unlocked height 50")
            << c.version << " " << c.length;

        // Judged by the next height, but only once there is a chain to speak of.
        masternodeSync.Reset();
        EXPECT_EQ(Check(tx, TX_SRC_NEW, -1), "");
        while (!IsBlockchainSynced()) masternodeSync.SwitchToNextStage(nullptr);
        EXPECT_EQ(Check(tx, TX_SRC_NEW, -1),
                  c.fits ? "" : "new_tx: invalid txout unlocked height 50");
        masternodeSync.Reset();
    }
}

TEST_F(TxCheckTest, AssetsCountApartFromCoins)
{
    CMutableTransaction tx = Payment(103);
    tx.vout.push_back(tx.vout[0]);
    tx.vout[0].vReserve = RawPayload(PAYLOAD_DESTROY_ASSET);
    tx.vout[0].nValue = MAX_ASSETS;
    tx.vout[1].nValue = MAX_MONEY;
    EXPECT_EQ(Check(tx, TX_SRC_BLOCK, V1), "");
    tx.vout[0].nValue++;
    EXPECT_EQ(Check(tx, TX_SRC_BLOCK, V1), "asset_txout: value is too large 100");
    tx.vout[0].nValue--;
    tx.vout[1] = tx.vout[0];
    EXPECT_EQ(Check(tx, TX_SRC_BLOCK, V1), "asset_txout: total value is too large 100");
}

TEST_F(TxCheckTest, NoUnitsFromNothing)
{
    for (uint32_t code = PAYLOAD_ISSUE_ASSET; code <= PAYLOAD_GET_CANDY; ++code) {
        CMutableTransaction tx = Payment(103);
        tx.vout[0].vReserve = BarePayload(code);
        EXPECT_EQ(Check(tx, TX_SRC_BLOCK, V1), "asset_txout: invalid txout reserve 50") << code;
        EXPECT_EQ(Check(tx, TX_SRC_NEW, -1), "asset_txout: invalid txout reserve 50") << code;

        CMutableTransaction coinbase = Coinbase(103);
        coinbase.vout[0].vReserve = RawPayload(code);
        EXPECT_EQ(Check(coinbase, TX_SRC_BLOCK, V1), "asset_txout: invalid txout reserve 50")
            << code;
    }
    CMutableTransaction tx = Payment(103);
    tx.vout[0].vReserve = BarePayload(PAYLOAD_COIN_REMARK);
    EXPECT_EQ(Check(tx, TX_SRC_BLOCK, V1), "");
}

TEST_F(TxCheckTest, CoinbasesHaveAShape)
{
    for (const auto& [size, expected] :
         {std::pair(1, "bad-cb-length 100"), {2, ""}, {100, ""}, {101, "bad-cb-length 100"}}) {
        CMutableTransaction tx = Coinbase(103);
        tx.vin[0].scriptSig.resize(size);
        EXPECT_EQ(Check(tx, TX_SRC_BLOCK, V1), expected) << size;
    }
    CMutableTransaction locked = Coinbase(103);
    locked.vout[0].nUnlockedHeight = V1 + 100000;
    EXPECT_EQ(Check(locked, TX_SRC_BLOCK, V1), "");
    locked.vout[0].vReserve.push_back(0);
    EXPECT_EQ(Check(locked, TX_SRC_BLOCK, V1), "coinsbase: invalid txout reserve 50");
    locked.vout[0].nUnlockedHeight = 0;
    EXPECT_EQ(Check(locked, TX_SRC_BLOCK, V1), "");
}

TEST_F(TxCheckTest, AssetInputsNeedAnAssetOutput)
{
    CMutableTransaction asset = Payment(103);
    asset.vout[0].vReserve = RawPayload(PAYLOAD_TRANSFER_ASSET);
    const CTxIn assetIn(AddCoins(asset, 5));
    const CTxIn coinIn(AddCoins(Payment(103), 5));
    const CTxIn missingIn(GetRandHash(), 0);
    const struct {
        std::vector<CTxIn> inputs;
        bool givesAssets;
        const char* expected;
    } cases[] = {
        {{coinIn}, false, ""},
        {{coinIn, assetIn}, false, "bad tx"},
        {{coinIn, assetIn}, true, ""},
        {{coinIn, missingIn}, true, "3-bad-txns-inputs-spent"},
    };
    for (const auto& c : cases) {
        CMutableTransaction tx = c.givesAssets ? asset : Payment(103);
        tx.vin = c.inputs;
        CValidationState state;
        EXPECT_EQ(CheckAssetTxInputAndOutput(tx, state, *pcoinsTip), c.expected[0] == 0);
        EXPECT_EQ(state.GetRejectReason(), c.expected);
    }
}

TEST(ForbiddenInputs, AreThoseFromBeforeTheFork)
{
    const int old = g_nCriticalHeight - 1;
    EXPECT_FALSE(ExistForbidTxin(g_nProtocolV2Height - 1, {old}));
    EXPECT_TRUE(ExistForbidTxin(g_nProtocolV2Height, {g_nCriticalHeight, old}));
    EXPECT_FALSE(ExistForbidTxin(g_nProtocolV2Height, {g_nCriticalHeight}));
}
