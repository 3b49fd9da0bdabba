#include "governance/spork.h"

#include "chain/chain.h"
#include "connections/role.h"
#include "keys/address.h"
#include "keys/key.h"
#include "log_capture.h"
#include "support/heights.h"
#include "support/testpeer.h"
#include "util/paths.h"
#include "util/strencodings.h"
#include "util/time.h"

#include <gmock/gmock.h>

#include <array>
#include <fstream>

using testing::HasSubstr;
using testing::Not;

namespace
{
constexpr int64_t NOW = 1700000000;
constexpr int64_t OFF = 4070908800;
constexpr int SWITCH = SPORK_9_SUPERBLOCKS_ENABLED;

CKey NewKey()
{
    CKey key;
    key.MakeNewKey(true);
    return key;
}

// A network with a spork key and three official masternodes, and a node with a peer.
class SporkTest : public testing::Test
{
protected:
    SporkTest()
    {
        SetMockTime(NOW);
        sporkManager.Clear();
        RegisterSporkMessages();
        peer = node.Connect();
    }
    ~SporkTest() override { sporkManager.Clear(); }

    SwitchHeights WithKey() const
    {
        SwitchHeights heights;
        heights.sporkKey = publicKey.c_str();
        heights.official.resize(3);
        return heights;
    }
    CSporkMessage Signed(int id, int64_t value, int64_t time = NOW) const
    {
        CSporkMessage spork{id, value, time, {}};
        EXPECT_TRUE(spork.Sign(key));
        return spork;
    }
    void Send(const CSporkMessage& spork)
    {
        peer->Send("spork", spork);
        peer->Sync();
    }
    std::vector<int> HeldIds()
    {
        peer->Send("getsporks");
        std::vector<int> ids;
        while (auto message = peer->TryReceive("spork")) {
            CSporkMessage spork;
            *message >> spork;
            EXPECT_TRUE(spork.CheckSignature());
            ids.push_back(spork.nSporkID);
        }
        return ids;
    }

    const CKey key = NewKey();
    const CPubKey pubkey = key.GetPubKey();
    const std::string publicKey = HexStr(pubkey.begin(), pubkey.end());
    const ScopedHeights heights{WithKey()};
    TestNode node;
    std::unique_ptr<TestPeer> peer;
};
}  // namespace

TEST_F(SporkTest, TheNewestSignedValueHoldsAndIsPassedOn)
{
    EXPECT_THAT(HeldIds(), testing::IsEmpty());
    EXPECT_FALSE(sporkManager.IsSporkActive(SWITCH));
    const auto other = node.Connect();
    const CSporkMessage first = Signed(SWITCH, NOW);
    Send(first);
    EXPECT_FALSE(sporkManager.IsSporkActive(SWITCH)) << "its time must have passed";
    SetMockTime(NOW + 1);
    EXPECT_TRUE(sporkManager.IsSporkActive(SWITCH));

    const std::vector item{CInv(MSG_SPORK, first.GetHash())};
    EXPECT_EQ(other->Receive<std::vector<CInv>>("inv"), item);
    other->Send("getdata", item);
    EXPECT_EQ(other->Receive<CSporkMessage>("spork").vchSig, first.vchSig);

    Send(Signed(SWITCH, 5));
    EXPECT_EQ(sporkManager.GetSporkValue(SWITCH), NOW) << "of one second the higher value holds";
    Send(Signed(SWITCH, OFF, NOW + 1));
    Send(first);
    EXPECT_EQ(sporkManager.GetSporkValue(SWITCH), OFF);
    EXPECT_FALSE(sporkManager.FindByHash(first.GetHash())) << "a thief of the key could sign any";
    // A later version may know this one.
    Send(Signed(10003, 7));
    EXPECT_EQ(HeldIds(), (std::vector{10003, SWITCH}));
    EXPECT_EQ(node.ScoreOf(*peer), 0);
}

TEST_F(SporkTest, OfOneSecondTheSameValueHoldsInWhateverOrder)
{
    const CSporkMessage low = Signed(SWITCH, 5), high = Signed(SWITCH, 6);
    for (const auto& order : {std::array{low, high}, std::array{high, low}}) {
        sporkManager.Clear();
        for (const CSporkMessage& spork : order) Send(spork);
        EXPECT_EQ(sporkManager.GetSporkValue(SWITCH), 6);
    }
}

TEST_F(SporkTest, TheNewestValuesOutlastTheProcessAndAreCheckedAgain)
{
    node.chain.Mine(12);
    SetMockTime(NOW);
    CSporkMessage forged = Signed(SPORK_13_OLD_SUPERBLOCK_FLAG, 1);
    forged.Sign(NewKey());
    ASSERT_TRUE(sporkManager.Store(forged));
    Send(Signed(SPORK_12_RECONSIDER_BLOCKS, 10));
    Send(Signed(SWITCH, 7));
    Send(Signed(SWITCH, 8, NOW + 1));

    sporkManager.Clear();
    EXPECT_THAT(LogOf([] { sporkManager.Load(); }), Not(HasSubstr("Reconsider")));
    EXPECT_EQ(HeldIds(), (std::vector<int>{SWITCH, SPORK_12_RECONSIDER_BLOCKS}));
    EXPECT_EQ(sporkManager.GetSporkValue(SWITCH), 8);
}

TEST_F(SporkTest, ADamagedFileIsWrittenAnew)
{
    std::ofstream(GetDataDir() / "sporks.dat") << "damaged";
    sporkManager.Load();
    Send(Signed(SWITCH, 7));
    sporkManager.Clear();
    sporkManager.Load();
    EXPECT_EQ(sporkManager.GetSporkValue(SWITCH), 7);
}

TEST_F(SporkTest, OtherSplitsOfASignedTextChangeNothing)
{
    const CSporkMessage off = Signed(SWITCH, OFF);
    const CSporkMessage splits[] = {
        {SWITCH, 4070908, 8001700000000, off.vchSig},
        {SWITCH, 40709088001, 700000000, off.vchSig},
        {100084, 70908800, NOW, off.vchSig},
        {1000, 84070908800, NOW, off.vchSig},
    };
    EXPECT_TRUE(splits[0].CheckSignature() && splits[1].CheckSignature() &&
                splits[3].CheckSignature());
    for (const CSporkMessage& split : splits) Send(split);
    Send(Signed(SWITCH, 0, NOW + 7201));
    EXPECT_THAT(HeldIds(), testing::IsEmpty());
    EXPECT_EQ(node.ScoreOf(*peer), 0);
    Send(Signed(SWITCH, 0, NOW + 7200));
    EXPECT_TRUE(sporkManager.IsSporkActive(SWITCH));
}

// Peers of another release pass on what its key has signed.
TEST_F(SporkTest, AnotherKeysMessagesCostNothingHideNothingAndEndInSilence)
{
    const CSporkMessage real = Signed(SWITCH, 0);
    CSporkMessage foreign = real;
    foreign.Sign(NewKey());
    for (int i = 0; i < CNode::MAX_FOREIGN_SIGNATURES - 1; ++i) Send(foreign);
    EXPECT_FALSE(sporkManager.IsSporkActive(SWITCH));
    Send(real);
    EXPECT_TRUE(sporkManager.IsSporkActive(SWITCH));

    foreign.nTimeSigned = NOW + 1;
    EXPECT_THAT(LogOf([&] { Send(foreign); }), HasSubstr("invalid signature"));
    EXPECT_EQ(LogOf([&] { Send(foreign); }), "");
    Send(Signed(SWITCH, OFF, NOW + 2));
    EXPECT_TRUE(sporkManager.IsSporkActive(SWITCH));
    EXPECT_EQ(node.ScoreOf(*peer), 0);

    peer = node.Connect();
    Send(Signed(SWITCH, OFF, NOW + 2));
    EXPECT_FALSE(sporkManager.IsSporkActive(SWITCH));
}

TEST_F(SporkTest, OfficialSeatsAreChecked)
{
    for (const int64_t refused : {1000, 1004, 7}) Send(Signed(SPORK_6_JPOS_ENABLED, refused));
    EXPECT_EQ(sporkManager.GetSporkValue(SPORK_6_JPOS_ENABLED), OFF);
    Send(Signed(SPORK_6_JPOS_ENABLED, 1003));
    EXPECT_EQ(sporkManager.GetSporkValue(SPORK_6_JPOS_ENABLED), 1003);
}

TEST_F(SporkTest, ALiteNodeTakesNone)
{
    fLiteMode = true;
    Send(Signed(SWITCH, 0));
    fLiteMode = false;
    EXPECT_FALSE(sporkManager.IsSporkActive(SWITCH));
}

TEST_F(SporkTest, OnlyTheKeysHolderSignsAndEachValueIsNewer)
{
    const std::string secret = CQuenarySecret(key).ToString();
    const std::string log = LogOf([&] {
        EXPECT_FALSE(sporkManager.SetPrivKey("nonsense"));
        EXPECT_FALSE(sporkManager.SetPrivKey(CQuenarySecret(NewKey()).ToString()));
        EXPECT_FALSE(sporkManager.UpdateSpork(SWITCH, 0, node.connman));
        EXPECT_TRUE(sporkManager.SetPrivKey(secret));
    });
    EXPECT_THAT(log, Not(testing::AnyOf(HasSubstr("nonsense"), HasSubstr(secret))));

    for (const int64_t second : {0, 1}) {
        ASSERT_TRUE(sporkManager.UpdateSpork(SWITCH, second, node.connman));
        peer->Send("getsporks");
        const auto spork = peer->Receive<CSporkMessage>("spork");
        EXPECT_EQ(std::pair(spork.nValue, spork.nTimeSigned), std::pair(second, NOW + second));
    }
}

TEST_F(SporkTest, BlocksAreReconsideredAtMostEveryTenMinutes)
{
    const CBlockIndex* tip = node.chain.Mine(12);
    const struct {
        int64_t time;
        int blocks;
        bool reconsidered;
    } steps[] = {{0, 577, false}, {1, 10, true}, {600, 10, false}, {601, 10, true}};
    for (const auto& step : steps) {
        SetMockTime(NOW + step.time);
        const std::string log =
            LogOf([&] { Send(Signed(SPORK_12_RECONSIDER_BLOCKS, step.blocks, NOW + step.time)); });
        EXPECT_EQ(log.find("-- Reconsider Last") != std::string::npos, step.reconsidered)
            << step.time;
        LOCK(cs_main);
        EXPECT_EQ(chainActive.Tip(), tip);
    }
}
