
#include <gmock/gmock.h>

#include "chain/chain.h"
#include "messages/payloads.h"
#include "messages/peerstate.h"
#include "support/testpeer.h"
#include "util/random.h"
#include "util/time.h"
#include "validation/globals.h"
#include "validation/tip.h"

using testing::SizeIs;

namespace
{
constexpr int64_t HOUR = 3600;

class HeaderSyncTest : public testing::Test
{
protected:
    // As if so many seconds had passed for the questions that this peer was asked.
    void LetTimePass(const TestPeer& peer, int64_t seconds)
    {
        const NodeId id = node.NodeOf(peer)->id;
        LOCK(cs_main);
        CNodeState& state = GetNodeState(id);
        if (state.nHeadersDeadline != 0) state.nHeadersDeadline -= seconds * 1000000;
        state.nNextHeadersTime -= seconds * 1000000;
        state.nHeadersAskedTime -= seconds * 1000000;
    }
    // Blocks that follow one another on the tip, and are not handed in.
    std::vector<HeaderEntry> MakeHeaders(int count, int64_t firstTime = 0)
    {
        std::vector<HeaderEntry> headers;
        CBlock block = node.chain.MakeBlock();
        if (firstTime != 0) block.nTime = firstTime;
        while (true) {
            TestChain::Solve(block);
            headers.push_back({block});
            if (headers.size() == size_t(count)) return headers;
            block.hashPrevBlock = block.GetHash();
            ++block.nTime;
        }
    }

    TestNode node;
};
}  // namespace

TEST_F(HeaderSyncTest, PassesOverAPeerThatIsSilent)
{
    SetMockTime(node.chain.Mine()->nTime + 7 * HOUR);
    const auto silent = node.Connect({.nStartingHeight = 10});
    silent->Receive("getheaders");
    const auto other = node.Connect({.nStartingHeight = 10});
    EXPECT_FALSE(other->TryReceive("getheaders"));
    LetTimePass(*silent, 60);
    other->Receive("getheaders");

    // New blocks wait for the answer, and then lead on at once.
    const auto headers = MakeHeaders(3);
    other->Send("inv", std::vector<CInv>{CInv(MSG_BLOCK, headers[2].header.GetHash())});
    EXPECT_FALSE(other->TryReceive("getheaders"));
    other->Send("headers", std::vector{headers[0]});
    other->Receive("getheaders");

    LetTimePass(*silent, 60);
    silent->Receive("getheaders");
    EXPECT_FALSE(node.NodeOf(*silent)->fDisconnect);
}

// It was still catching up itself when it was asked.
TEST_F(HeaderSyncTest, AsksAPeerAgainThatDidNotAnswerAndAnnouncesBlocks)
{
    SetMockTime(node.chain.Mine()->nTime + 7 * HOUR);
    const auto peer = node.Connect();
    peer->Receive("getheaders");
    LetTimePass(*peer, 6);
    const CInv announced(MSG_BLOCK, MakeHeaders(1)[0].header.GetHash());
    peer->Send("inv", std::vector{announced});
    peer->Receive("getheaders");
    // Its turn ends when it would have ended.
    const auto other = node.Connect();
    LetTimePass(*peer, 54);
    other->Receive("getheaders");
}

TEST_F(HeaderSyncTest, NobodyKeepsItsTurnByAnsweringSlowly)
{
    SetMockTime(node.chain.Mine()->nTime + 7 * HOUR);
    const auto slow = node.Connect({}, true);
    slow->Receive("getheaders");
    const auto other = node.Connect({}, true);
    const auto headers = MakeHeaders(MAX_HEADERS_RESULTS);
    LetTimePass(*slow, 50);
    slow->Send("headers", headers);
    slow->Receive("getheaders");
    LetTimePass(*slow, 10);
    other->Receive("getheaders");
    slow->Send("headers", headers);
    EXPECT_FALSE(slow->TryReceive("getheaders"));
}

// The first download ends once for the whole process.
TEST(FirstDownloadTest, EndsWhenThePeersKnowNoMore)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto run = [] {
        int step = 0;
        const auto expect = [&step](bool download) {
            ++step;
            const bool passed = WaitUntil([&] { return IsInitialBlockDownload() == download; });
            if (!passed) std::_Exit(step);
        };
        fImporting = true;
        TestNode node;
        const CBlock first = node.chain.MakeBlock();
        SetMockTime(first.nTime + 7 * HOUR);
        fImporting = false;
        expect(true);
        // Such a node answers others, or two of them would wait for each other.
        const auto peer = node.Connect({}, true);
        const auto stranger = node.Connect();
        stranger->Send("getheaders", CBlockLocator(), Params().GenesisBlock().GetHash());
        stranger->Receive("headers");
        peer->Receive("getheaders");
        expect(true);
        peer->Send("headers", std::vector<HeaderEntry>{});
        expect(false);
        const auto trusted = node.Connect({}, true);
        trusted->Receive("getheaders");
        trusted->Send("headers", std::vector<HeaderEntry>{});

        peer->Send("headers", std::vector<HeaderEntry>{{first}});
        expect(true);
        stranger->Send("getheaders", CBlockLocator(), Params().GenesisBlock().GetHash());
        if (stranger->TryReceive("headers")) std::_Exit(100);
        trusted->Send("getheaders", CBlockLocator(), Params().GenesisBlock().GetHash());
        trusted->Receive("headers");
        peer->Send("block", first);
        expect(false);
        // Peers that asked meanwhile learn of the block only by this announcement.
        stranger->Receive("inv");
        trusted->Receive("inv");

        // The network goes on. What else is announced meanwhile will not be announced again.
        CBlock next = node.chain.MakeBlock();
        next.nTime = GetTime();
        TestChain::Solve(next);
        peer->Send("headers", std::vector<HeaderEntry>{{next}});
        expect(true);
        const std::vector<CInv> payment{{MSG_TX, GetRandHash()}};
        peer->Send("inv", payment);
        while (peer->Receive<std::vector<CInv>>("getdata") != payment) continue;

        // A block that is here and held back does not have to be downloaded.
        {
            LOCK(cs_main);
            LookupBlockIndex(next.GetHash())->nChainTx = 1;
        }
        expect(false);
        std::_Exit(0);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

TEST_F(HeaderSyncTest, AsksForTheHeadersThatItLacks)
{
    const auto headers = MakeHeaders(4);
    const auto peer = node.Connect();
    peer->Receive("getheaders");
    peer->Send("headers", std::vector{headers[3]});
    peer->Receive("getheaders");
    peer->Send("headers", headers);
    EXPECT_THAT(peer->Receive<std::vector<CInv>>("getdata"), SizeIs(4));
    EXPECT_EQ(node.ScoreOf(*peer), 0);
}

TEST_F(HeaderSyncTest, AsksAgainForHeadersThatAreTooNew)
{
    const auto headers = MakeHeaders(2, GetTime() + 2 * HOUR + 100);
    const auto peer = node.Connect();
    peer->Receive("getheaders");
    for (int i = 0; i < 2; ++i) {
        peer->Send("headers", headers);
        EXPECT_FALSE(peer->TryReceive("getheaders"));
        LetTimePass(*peer, 60);
        peer->Receive("getheaders");
    }
    SetMockTime(GetTime() + 200);
    peer->Send("headers", headers);
    EXPECT_THAT(peer->Receive<std::vector<CInv>>("getdata"), SizeIs(2));
    EXPECT_EQ(node.ScoreOf(*peer), 0);
}
