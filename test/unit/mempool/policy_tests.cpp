/*
 * Checks which transactions count as standard, by the reason that is given for a refusal. Payment
 * makes one that passes, and a test changes a single property of it, so that the reason belongs to
 * that change. Limits are tried at the last value that passes and the first that does not. Dust is
 * also computed directly from the output, and AreInputsStandard is tested over a small view of
 * coins, because it depends on what the inputs spend.
 */
#include "mempool/policy.h"

#include "keys/pubkey.h"
#include "mempool/settings.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "storage/coins.h"

#include <gtest/gtest.h>

namespace
{

using Bytes = std::vector<unsigned char>;

const CScript TO_KEY_HASH = GetScriptForDestination(CKeyID());

// The value of 10000 is above the dust threshold of 5460 for this script, so the output passes
// until a test lowers it.
CMutableTransaction Payment()
{
    CMutableTransaction tx;
    tx.vin.emplace_back(uint256S("aa"), 0, CScript() << OP_1);
    tx.vout.emplace_back(10000, TO_KEY_HASH, 0);
    return tx;
}

// An empty result means standard. The verdict and the reason must agree, which is checked on each
// call.
std::string Reason(const CMutableTransaction& tx)
{
    std::string reason;
    const bool standard = IsStandardTx(CTransaction(tx), reason);
    EXPECT_EQ(standard, reason.empty());
    return reason;
}

CScript Multisig(int required, int keys)
{
    // 33 bytes that begin with 2 have the form of a compressed key. One key repeated is enough, as
    // only the shape of the script is judged.
    Bytes key(33, 1);
    key[0] = 2;
    return GetScriptForMultisig(required, std::vector<CPubKey>(keys, CPubKey(key)));
}

// Pays a key hash that is pushed with a byte more than needed.
CScript LongPush()
{
    CScript script = TO_KEY_HASH;
    // The script begins with two opcodes and the length byte 20. Put before that byte, the opcode
    // turns it into its operand: the same 20 bytes are pushed, but not in the shortest way.
    script.insert(script.begin() + 2, OP_PUSHDATA1);
    return script;
}

// The size includes OP_RETURN, so 83 means 82 bytes after it.
CScript Data(size_t scriptSize)
{
    CScript script = CScript() << OP_RETURN;
    script.resize(scriptSize);  // pushes of nothing
    return script;
}

TEST(IsStandardTx, TakesTheKnownVersions)
{
    for (const int version : {-1, 0, 1, 101, 102, 103, 104}) {
        CMutableTransaction tx = Payment();
        tx.nVersion = version;
        EXPECT_EQ(Reason(tx), version >= 1 && version <= 103 ? "" : "version") << version;
    }
}

TEST(IsStandardTx, LimitsTheSizeWithItsPayloads)
{
    CMutableTransaction tx = Payment();
    PayloadBytes& payload = tx.vout[0].vReserve;
    payload.resize(90000);
    // The first resize gives the length field its final width, and the second one adds just what
    // is missing. The total is then 99999, and one more byte is too much.
    payload.resize(90000 + 99999 - CTransaction(tx).GetTotalSize());
    EXPECT_EQ(CTransaction(tx).GetTotalSize(), 99999u);
    EXPECT_EQ(Reason(tx), "");
    payload.push_back(0);
    EXPECT_EQ(Reason(tx), "tx-size");
}

TEST(IsStandardTx, LimitsInputScripts)
{
    CMutableTransaction tx = Payment();
    // This second input is refused for another reason, which shows whether the first one has
    // passed.
    tx.vin.emplace_back(uint256S("aa"), 1, CScript() << OP_NOP);
    EXPECT_EQ(Reason(tx), "scriptsig-not-pushonly");
    // A push of 1647 bytes takes an opcode and two length bytes: 1650, the largest size that
    // passes. One more byte and the first input is refused before the second is looked at.
    tx.vin[0].scriptSig = CScript() << Bytes(1647, 1);
    EXPECT_EQ(tx.vin[0].scriptSig.size(), 1650u);
    EXPECT_EQ(Reason(tx), "scriptsig-not-pushonly");
    tx.vin[0].scriptSig.push_back(OP_1);
    EXPECT_EQ(Reason(tx), "scriptsig-size");
}

TEST(IsStandardTx, TakesStandardOutputs)
{
    const struct {
        std::vector<CScript> outputs;
        const char* reason;
    } cases[] = {
        {{Multisig(1, 3)}, ""},
        {{Multisig(1, 4)}, "scriptpubkey"},
        {{Multisig(0, 1)}, "scriptpubkey"},
        {{CScript() << OP_1}, "scriptpubkey"},
        {{LongPush()}, "scriptpubkey"},
        {{Data(83)}, ""},
        {{Data(84)}, "scriptpubkey"},
        {{Data(10), TO_KEY_HASH, Data(10)}, "multi-op-return"},
    };
    for (const auto& c : cases) {
        CMutableTransaction tx = Payment();
        for (const CScript& script : c.outputs) {
            const bool data = script.IsProvablyUnspendable();
            // Data outputs may be worth nothing; the others need a value, or they could fail as
            // dust instead.
            tx.vout.emplace_back(data ? 0 : 10000, script, 0);
        }
        EXPECT_EQ(Reason(tx), c.reason) << tx.ToString();
    }
}

TEST(IsStandardTx, FollowsTheSettings)
{
    CMutableTransaction tx = Payment();
    tx.vout.emplace_back(10000, Multisig(2, 2), 0);
    // These settings are global, so each is set back to true before the test ends.
    fIsBareMultisigStd = false;
    EXPECT_EQ(Reason(tx), "bare-multisig");
    fIsBareMultisigStd = true;
    EXPECT_EQ(Reason(tx), "");

    tx.vout[1] = CTxOut(0, Data(10), 0);
    fAcceptDatacarrier = false;
    EXPECT_EQ(Reason(tx), "scriptpubkey");
    fAcceptDatacarrier = true;
    EXPECT_EQ(Reason(tx), "");
}

TEST(Dust, IsWhatCostsAThirdToSpend)
{
    // This is 10 per byte. An output to a key hash has 8 + 1 + 25 bytes and the input that spends
    // it 148, so the threshold is 3 * 182 * 10 = 5460.
    const CFeeRate rate(10000);
    // The scripts with 250 and 251 bytes of data are 252 and 253 bytes long, and from 253 on the
    // length takes three bytes instead of one. An output that can't be spent has no threshold.
    const std::pair<CScript, CAmount> thresholds[] = {
        {TO_KEY_HASH, 5460},
        {GetScriptForDestination(CScriptID()), 5400},
        {CScript(), 4710},
        {CScript() << Bytes(250, 1), 3 * (8 + 1 + 252 + 148) * 10},
        {CScript() << Bytes(251, 1), 3 * (8 + 3 + 253 + 148) * 10},
        {Data(10), 0},
    };
    for (const auto& [script, threshold] : thresholds) {
        const CTxOut out(0, script, 0);
        EXPECT_EQ(out.DustThreshold(rate), threshold);
        // The threshold itself is no longer dust, one less is.
        EXPECT_EQ(CTxOut(threshold, script, 0).IsDustAt(rate), false);
        EXPECT_EQ(CTxOut(threshold - 1, script, 0).IsDustAt(rate), true);
    }
    // A rate beyond all money makes everything dust.
    EXPECT_GT(CTxOut(0, TO_KEY_HASH, 0).DustThreshold(CFeeRate(INT64_MAX)), MAX_MONEY);

    CMutableTransaction tx = Payment();
    tx.vout[0].nValue = 5459;
    EXPECT_EQ(Reason(tx), "dust");
    tx.vout[0].nValue = 5460;
    EXPECT_EQ(Reason(tx), "");
}

TEST(Dust, SparesAssets)
{
    // Writes the marker to bytes 0 to 3, a tag of four characters after it if there is one, and
    // the code to bytes 38 to 41, lowest byte first: 300 becomes 44, 1, 0, 0. With less than 42
    // bytes there is no room for the code, and it is left out.
    const auto payload = [](size_t size, uint32_t code, const char* tag) {
        Bytes result(size, 0);
        for (int i = 0; i < 4; ++i) {
            result[i] = PAYLOAD_MARKER[i];
            if (*tag) result[4 + i] = tag[i];
            if (size >= 42) result[38 + i] = code >> 8 * i;
        }
        return result;
    };
    const std::pair<Bytes, const char*> cases[] = {
        {payload(42, 202, ""), ""},
        {payload(42, 300, ""), "dust"},
        {payload(41, 202, ""), "dust"},
        {payload(42, 202, "jpos"), "dust"},
    };
    for (const auto& [bytes, reason] : cases) {
        CMutableTransaction tx = Payment();
        // Worth nothing, the output passes only if its payload exempts it from the dust rule.
        tx.vout[0].nValue = 0;
        tx.vout[0].vReserve = bytes;
        EXPECT_EQ(Reason(tx), reason);
    }
}

TEST(AreInputsStandard, LooksAtWhatIsSpent)
{
    CScript checks15;
    for (int i = 0; i < 15; ++i) checks15 << OP_CHECKSIG;
    const CScript checks16 = CScript(checks15) << OP_CHECKSIG;
    const CScript threeKeys = CScript(checks15.begin(), checks15.begin() + 12);
    // The multisig counts as its 3 keys, and 12 more checks make 15, the most that passes. Counted
    // as 20, whatever its keys, it would be refused.
    CScript withMultisig = Multisig(2, 3);
    withMultisig.insert(withMultisig.end(), threeKeys.begin(), threeKeys.end());

    const auto push = [](const CScript& script) {
        return CScript() << Bytes(script.begin(), script.end());
    };
    const CScript toScriptHash = GetScriptForDestination(CScriptID());
    // For a script hash, the script that counts is the last thing pushed by scriptSig. With
    // nothing pushed there is none to judge, and opcode 2 announces two bytes that do not follow,
    // so both are refused.
    const struct {
        CScript spent;
        CScript scriptSig;
        bool standard;
    } cases[] = {
        {TO_KEY_HASH, CScript() << OP_NOP, true},
        {CScript() << OP_1, CScript(), false},
        {toScriptHash, push(checks15), true},
        {toScriptHash, push(checks16), false},
        {toScriptHash, push(withMultisig), true},
        {toScriptHash, CScript(), false},
        {toScriptHash, CScript() << opcodetype(2), false},
    };
    CCoinsView nothing;
    for (const auto& c : cases) {
        CMutableTransaction funding;
        // The output under test is the second, so that the check has to go beyond the first input
        // and use the right index.
        funding.vout = {CTxOut(5000, TO_KEY_HASH, 0), CTxOut(5000, c.spent, 0)};
        const CTransaction funded(funding);
        CCoinsViewCache view(&nothing);
        *view.ModifyNewCoins(funded.GetHash()) = CCoins(funded, 1);

        CMutableTransaction tx = Payment();
        tx.vin = {CTxIn(funded.GetHash(), 0), CTxIn(funded.GetHash(), 1, c.scriptSig)};
        EXPECT_EQ(AreInputsStandard(CTransaction(tx), view), c.standard) << tx.ToString();
    }

    CMutableTransaction coinbase = Payment();
    // A coinbase spends no coin, so it must pass even though the view is empty.
    coinbase.vin = {CTxIn()};
    const CCoinsViewCache view(&nothing);
    EXPECT_TRUE(AreInputsStandard(CTransaction(coinbase), view));
}

}  // namespace
