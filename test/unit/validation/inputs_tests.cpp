#include "validation/inputs.h"

#include "consensus/chainrules.h"
#include "consensus/validation_state.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "payload_bytes.h"
#include "script/interpreter.h"
#include "script/standard.h"
#include "storage/databases.h"
#include "storage/outputs.h"
#include "support/syntheticchain.h"
#include "validation/checkqueue.h"
#include "validation/disk/undo.h"

namespace
{
constexpr int TIP = 1000000;

class InputsTest : public SyntheticChain
{
protected:
    InputsTest() { MakeChain(TIP); }

    static CMutableTransaction Spending(std::vector<COutPoint> outpoints)
    {
        CMutableTransaction tx;
        for (const COutPoint& outpoint : outpoints) tx.vin.emplace_back(outpoint);
        tx.vout.emplace_back(COIN, CScript() << OP_1);
        return tx;
    }

    static COutPoint AddOutput(const CTxOut& out, int height = TIP - 10)
    {
        CMutableTransaction tx = Spending({COutPoint(GetRandHash(), 0)});
        tx.vout[0] = out;
        return AddCoins(tx, height);
    }

    static std::string Check(const CMutableTransaction& tx, unsigned int flags)
    {
        CValidationState state;
        const bool passed = CheckInputs(tx, state, *pcoinsTip, true, flags, false);
        EXPECT_EQ(passed, state.IsValid());
        return FormatStateMessage(state);
    }
};

// Candy at the fixed address, and transactions that claim it.
class CandyTest : public InputsTest
{
protected:
    CandyTest()
    {
        candy = CTxOut(1000, GetScriptForDestination(CQuenaryAddress(g_strPutCandyAddress).Get()));
        candy.vReserve = FillPutCandyData(AssetHeader(PAYLOAD_PUT_CANDY), {assetId, 1000, 1, ""});
        put = AddOutput(candy);
        coins = AddOutput(CTxOut(COIN, CScript() << OP_1));
    }

    CMutableTransaction Claim(const uint256& ofAsset) const
    {
        CMutableTransaction tx = Spending({coins, put});
        tx.vout.push_back(tx.vout[0]);
        tx.vout[1].nValue = 10;
        tx.vout[1].vReserve = FillGetCandyData(AssetHeader(PAYLOAD_GET_CANDY), {ofAsset, 10, ""});
        return tx;
    }

    const uint256 assetId = GetRandHash();
    CTxOut candy;
    COutPoint put, coins;
};
}  // namespace

TEST_F(InputsTest, PayloadsDecideWhatCountsAsCoins)
{
    const struct {
        uint32_t payloadClass;
        bool coins, needsConfirmation;
    } cases[] = {
        {PAYLOAD_REGISTER_APP, true, true},
        {PAYLOAD_ADD_AUTH, true, true},
        {PAYLOAD_DELETE_AUTH, true, true},
        {PAYLOAD_EXTEND_DATA, true, false},
        {PAYLOAD_COIN_REMARK, true, false},
        {PAYLOAD_ISSUE_ASSET, false, true},
        {PAYLOAD_ADD_ISSUE, false, true},
        {PAYLOAD_TRANSFER_ASSET, false, false},
        {PAYLOAD_DESTROY_ASSET, false, true},
        {PAYLOAD_CHANGE_ASSET, false, false},
        {PAYLOAD_PUT_CANDY, false, true},
        {PAYLOAD_GET_CANDY, false, true},
        {999, false, false},
    };
    for (const auto& c : cases) {
        CTxOut out(COIN, CScript() << OP_1);
        out.vReserve = RawPayload(c.payloadClass);
        for (const int height : {TIP, int(MEMPOOL_HEIGHT)}) {
            const COutPoint spent = AddOutput(out, height);
            CValidationState state;
            const bool passed =
                Consensus::CheckTxInputs(Spending({spent}), state, *pcoinsTip, TIP + 1);
            std::string expected = c.coins ? "" : "bad-txns-in-belowout";
            if (c.needsConfirmation && height != TIP) {
                expected =
                    "app_tx/asset_tx: txin need 1 confirmation at least, " + spent.ToString();
            }
            EXPECT_EQ(state.GetRejectReason(), expected) << c.payloadClass;
            EXPECT_EQ(passed, expected.empty());
        }
    }

    // Without a message an asset's value is still no coin, and a remark's still is.
    for (const auto& [payloadClass, counts] :
         {std::pair(PAYLOAD_DESTROY_ASSET, false), {PAYLOAD_COIN_REMARK, true}}) {
        CTxOut out(COIN, CScript() << OP_1);
        out.vReserve = BarePayload(payloadClass);
        CValidationState state;
        EXPECT_EQ(Consensus::CheckTxInputs(Spending({AddOutput(out)}), state, *pcoinsTip, TIP + 1),
                  counts);
    }
}

TEST_F(InputsTest, ValuesAndMaturity)
{
    CValidationState missing;
    EXPECT_FALSE(Consensus::CheckTxInputs(Spending({COutPoint(GetRandHash(), 0)}), missing,
                                          *pcoinsTip, TIP + 1));
    EXPECT_EQ(FormatStateMessage(missing), ", Inputs unavailable (code 0)");

    const CTxOut half(COIN / 2, CScript() << OP_1);
    EXPECT_EQ(Check(Spending({AddOutput(half), AddOutput(half)}), MANDATORY_VERIFY_FLAGS),
              " (code 0)");
    EXPECT_EQ(Check(Spending({AddOutput(half)}), MANDATORY_VERIFY_FLAGS),
              "bad-txns-in-belowout, value in (0.50) < value out (1.00) (code 16)");
    const CTxOut all(MAX_MONEY, CScript() << OP_1);
    EXPECT_EQ(Check(Spending({AddOutput(all), AddOutput(half)}), MANDATORY_VERIFY_FLAGS),
              "kova_txout: bad-txns-inputvalues-outofrange (code 16)");

    const CMutableTransaction coinbase = Spending({COutPoint(GetRandHash(), 0)});
    const CMutableTransaction tx = Spending({AddCoins(coinbase, TIP + 1 - 99, true)});
    EXPECT_EQ(Check(tx, MANDATORY_VERIFY_FLAGS),
              "bad-txns-premature-spend-of-coinbase, tried to spend coinbase at depth 99 (code "
              "16)");
    AddCoins(coinbase, TIP + 1 - 100, true);
    EXPECT_EQ(Check(tx, MANDATORY_VERIFY_FLAGS), " (code 0)");
}

TEST_F(InputsTest, ScriptsRunAtOnceOrLater)
{
    const CScript expectsOne = CScript() << OP_1 << OP_EQUAL;
    CMutableTransaction tx = Spending({AddOutput(CTxOut(COIN, expectsOne))});
    const struct {
        std::vector<unsigned char> scriptSig;
        const char* standard;
        const char* mandatory;
    } cases[] = {
        {{OP_1}, " (code 0)", " (code 0)"},
        // Pushes the same number the long way.
        {{1, 1},
         "non-mandatory-script-verify-flag (Data push larger than necessary) (code 64)",
         " (code 0)"},
        {{OP_2},
         "mandatory-script-verify-flag-failed (Script evaluated without error but finished with a "
         "false/empty top stack element) (code 16)",
         "mandatory-script-verify-flag-failed (Script evaluated without error but finished with a "
         "false/empty top stack element) (code 16)"},
    };
    for (const auto& c : cases) {
        tx.vin[0].scriptSig = CScript(c.scriptSig.begin(), c.scriptSig.end());
        EXPECT_EQ(Check(tx, STANDARD_VERIFY_FLAGS), c.standard);
        EXPECT_EQ(Check(tx, MANDATORY_VERIFY_FLAGS), c.mandatory);
    }

    const CTransaction failing(tx);
    CValidationState state;
    EXPECT_TRUE(CheckInputs(failing, state, *pcoinsTip, false, 0, false));
    std::vector<CScriptCheck> checks;
    EXPECT_TRUE(CheckInputs(failing, state, *pcoinsTip, true, 0, false, &checks));
    ASSERT_EQ(checks.size(), 1u);
    CCheckQueueControl<CScriptCheck> control(&scriptCheckQueue);
    control.Add(checks);
    EXPECT_FALSE(control.Wait());
}

TEST_F(InputsTest, SpendingKeepsWhatUndoNeeds)
{
    CMutableTransaction source = Spending({COutPoint(GetRandHash(), 0)});
    source.vout.push_back(CTxOut(2 * COIN, CScript() << OP_2, 77));
    const COutPoint first = AddCoins(source, 500, true);
    const COutPoint second(first.hash, 1);

    const CTransaction tx(Spending({first, second}));
    CTxUndo undo;
    UpdateCoins(tx, *pcoinsTip, undo, TIP + 1);
    ASSERT_EQ(undo.vprevout.size(), 2u);
    EXPECT_EQ(undo.vprevout[0].txout, source.vout[0]);
    EXPECT_EQ(undo.vprevout[0].nHeight, 0u);
    EXPECT_EQ(undo.vprevout[1].txout, source.vout[1]);
    EXPECT_EQ(undo.vprevout[1].nHeight, 500u);
    EXPECT_TRUE(undo.vprevout[1].fFromCoinbase);
    EXPECT_EQ(undo.vprevout[1].nVersion, source.nVersion);
    EXPECT_FALSE(pcoinsTip->HaveCoins(first.hash));
    EXPECT_EQ(pcoinsTip->AccessCoins(tx.GetHash())->nHeight, TIP + 1);

    for (const int i : {1, 0}) {
        EXPECT_TRUE(ApplyTxInUndo(undo.vprevout[i], *pcoinsTip, tx.vin[i].prevout));
    }
    CCoins expected(source, 500);
    expected.fCoinBase = true;
    EXPECT_EQ(*pcoinsTip->AccessCoins(first.hash), expected);
}

TEST_F(InputsTest, CountsSignatureOperations)
{
    const CScript redeem = CScript() << OP_2 << OP_CHECKMULTISIG;
    const CScript toScript = GetScriptForDestination(CScriptID(redeem));
    CMutableTransaction tx =
        Spending({AddOutput(CTxOut(COIN, toScript)), AddOutput(CTxOut(COIN, redeem))});
    tx.vin[0].scriptSig << std::vector<unsigned char>(redeem.begin(), redeem.end());
    tx.vin[1].scriptSig << OP_CHECKSIG;
    tx.vout[0].scriptPubKey = redeem;
    EXPECT_EQ(GetLegacySigOpCount(tx), 21u);
    EXPECT_EQ(GetP2SHSigOpCount(tx, *pcoinsTip), 2u);
}

TEST_F(CandyTest, AClaimSpendsNothingAndNeedsNoSignature)
{
    const CTransaction claim(Claim(assetId));
    EXPECT_FALSE(IsCandyClaim(claim.vin[0], *pcoinsTip));
    EXPECT_TRUE(IsCandyClaim(claim.vin[1], *pcoinsTip));
    EXPECT_EQ(Check(CMutableTransaction(claim), STANDARD_VERIFY_FLAGS), " (code 0)");

    CTxUndo undo;
    UpdateCoins(claim, *pcoinsTip, undo, TIP + 1);
    EXPECT_EQ(undo.vprevout.size(), 1u);
    EXPECT_FALSE(pcoinsTip->HaveCoins(coins.hash));
    EXPECT_EQ(pcoinsTip->AccessCoins(put.hash)->vout[0], candy);
}

TEST_F(CandyTest, OnlyCleanClaimsGoWithoutSignature)
{
    CMutableTransaction withTransfer = Claim(assetId);
    withTransfer.vout[0].vReserve = RawPayload(PAYLOAD_TRANSFER_ASSET);
    CMutableTransaction withJunk = Claim(assetId);
    withJunk.vin[1].scriptSig << OP_1;  // would spend the candy of all others
    CMutableTransaction withoutClaim = Claim(assetId);
    withoutClaim.vout.pop_back();
    for (const CMutableTransaction& tx :
         {withTransfer, withJunk, withoutClaim, Claim(GetRandHash())}) {
        EXPECT_EQ(Check(tx, MANDATORY_VERIFY_FLAGS).substr(0, 35),
                  "mandatory-script-verify-flag-failed");
    }
    EXPECT_FALSE(IsCandyClaim(withJunk.vin[1], *pcoinsTip));
}
