#include "validation/jpos_check.h"

#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "jpos/loop.h"
#include "keys/key.h"
#include "keys/message_signer.h"
#include "support/syntheticchain.h"
#include "validation/blocksignature.h"
#include "validation/signers.h"

namespace
{
constexpr int64_t LOOP_START = 1000000000;
constexpr int PUSH = 540;
constexpr int SEATS = 9;

CKey NewKey()
{
    CKey key;
    key.MakeNewKey(true);
    return key;
}

std::vector<unsigned char> ProducerPayload(const CKey& key, std::string tag = "jpos")
{
    const CKeyID id = key.GetPubKey().GetID();
    const std::string head =
        "kova" + tag + std::string("\x01\x00", 2) + std::string(id.begin(), id.end());
    std::vector<unsigned char> signature;
    CMessageSigner::SignMessage(head, signature, key);
    std::vector<unsigned char> payload(head.begin(), head.end());
    payload.insert(payload.end(), signature.begin(), signature.end());
    return payload;
}

// A selected loop of nine producers, and a block of the second one.
class JposCheckTest : public testing::Test
{
protected:
    JposCheckTest()
    {
        SetMockTime(LOOP_START + 600);
        loop.producers[1].strKeyID = producer.GetPubKey().GetID().ToString();
        loop.producers[1].nLockedTxHeight = height - 10000;  // 300000 seconds ago
    }
    ~JposCheckTest() override { SetMockTime(0); }

    CBlock MakeBlock(const std::vector<unsigned char>& payload) const
    {
        CMutableTransaction coinbase;
        coinbase.vin.resize(1);
        coinbase.vout.emplace_back(COIN, CScript() << OP_1);
        coinbase.vout[0].vReserve = payload;
        CBlock block;
        block.nTime = LOOP_START + 600;
        block.nNonce = 300000;
        block.vtx = {coinbase};
        return block;
    }

    std::string Check(CBlock block) const { return Check(block, producer); }
    std::string Check(CBlock block, const CKey& signer) const
    {
        SignBlock(block, signer);
        CValidationState state;
        if (CheckJPOSBlock(block, state, height)) {
            const char* fault = loop.FindFault(GetSigner(block), block, height);
            return fault ? fault : "";
        }
        int score = 0;
        EXPECT_TRUE(state.IsInvalid(score));
        EXPECT_EQ(score, 100);
        EXPECT_FALSE(state.MayBeCorrupted()) << "no honest node judges otherwise";
        return state.GetRejectReason();
    }

    const int height = g_nStartJPOSHeight + 100;
    JposLoop loop{std::vector<JposProducer>(SEATS), LOOP_START * 1000, PUSH};
    const CKey producer = NewKey();
    const std::vector<unsigned char> payload = ProducerPayload(producer);
};
}  // namespace

TEST_F(JposCheckTest, EachRuleGivesItsReason)
{
    const struct {
        const char* expected;
        std::function<void(CBlock&)> edit;
    } cases[] = {
        {"", [](CBlock&) {}},
        {"bad-nBits", [](CBlock& block) { block.nBits = 0x207fffff; }},
        {"bad-index", [](CBlock& block) { block.nTime = LOOP_START + 569; }},
        {"bad-blockaddress", [](CBlock& block) { block.nTime = LOOP_START + 599; }},
        {"", [](CBlock& block) { block.nTime = LOOP_START + 629; }},
        {"bad-blockaddress", [](CBlock& block) { block.nTime = LOOP_START + 630; }},
        {"bad-nNonce", [](CBlock& block) { block.nNonce = 259200; }},
        {"", [](CBlock& block) { block.nNonce = 259201; }},
        {"bad-nNonce", [](CBlock& block) { block.nNonce = 300001; }},
        {"bad-nNonce", [](CBlock& block) { block.nNonce = 0x80000000; }},
    };
    for (const auto& c : cases) {
        CBlock block = MakeBlock(payload);
        c.edit(block);
        EXPECT_EQ(Check(block), c.expected) << &c - cases;
    }
}

TEST_F(JposCheckTest, ThePayloadIsSignedByItsKey)
{
    std::vector<unsigned char> head(payload.begin(), payload.begin() + 30);
    EXPECT_EQ(Check(MakeBlock(head)), "bad-vReserve");
    head.push_back(0);
    EXPECT_EQ(Check(MakeBlock(head)), "bad-signature");
    EXPECT_EQ(Check(MakeBlock(ProducerPayload(producer, "JPOS"))), "bad-vReserve");
    std::vector<unsigned char> changed = payload;
    changed[8] = 2;
    EXPECT_EQ(Check(MakeBlock(changed)), "bad-signature");
    const CKey stranger = NewKey();
    EXPECT_EQ(Check(MakeBlock(ProducerPayload(stranger)), stranger), "bad-blockaddress");
    EXPECT_EQ(Check(MakeBlock(payload), stranger), "bad-blocksignature");

    CBlock empty = MakeBlock(payload);
    CMutableTransaction coinbase(empty.vtx[0]);
    coinbase.vout.clear();
    empty.vtx[0] = coinbase;
    EXPECT_EQ(Check(empty), "bad-vReserve");
}

TEST_F(JposCheckTest, WithoutASelectionAnyKeyWillDo)
{
    const CKey stranger = NewKey();
    const CBlock foreign = MakeBlock(ProducerPayload(stranger));
    loop.producers.clear();
    EXPECT_EQ(Check(foreign, stranger), "");
    loop.nResult = g_nSelectMasterNodeFail;
    EXPECT_EQ(Check(foreign, stranger), "bad-mnSize");
}
