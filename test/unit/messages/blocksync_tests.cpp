#include "chain/synchooks.h"
#include "messages/blocksync.h"

#include <gmock/gmock.h>

#include "chain/chain.h"
#include "consensus/validation_state.h"
#include "crypto/hash.h"
#include "log_capture.h"
#include "messages/headersync.h"
#include "messages/payloads.h"
#include "messages/peerlogic.h"
#include "messages/peerstate.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "support/heights.h"
#include "support/masternodes.h"
#include "support/reject.h"
#include "support/scriptcheckers.h"
#include "support/testpeer.h"
#include "support/unsignedblock.h"
#include "util/time.h"
#include "validation/activate.h"
#include "validation/ahead.h"
#include "validation/disk/blockfiles.h"
#include "validation/objections.h"
#include "validation/reach.h"
#include "validation/warnings.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

namespace
{
uint256 Tip()
{
    LOCK(cs_main);
    return chainActive.Tip()->GetBlockHash();
}

bool IsNoSourceKept()
{
    LOCK(cs_main);
    return mapBlockSource.empty();
}

// The blocks of a chain that the next node does not know.
std::vector<CBlock> MineElsewhere(int count)
{
    TestChain chain;
    fCheckBlockIndex = false;
    chain.Mine(count);
    std::vector<CBlock> blocks(count);
    for (int i = 0; i < count; ++i) {
        ReadBlockFromDisk(blocks[i], chainActive[i + 1], Params().GetConsensus());
    }
    return blocks;
}

std::vector<HeaderEntry> Headers(const std::vector<CBlock>& blocks, size_t from = 0,
                                 size_t to = SIZE_MAX)
{
    std::vector<HeaderEntry> headers;
    for (size_t i = from; i < std::min(to, blocks.size()); ++i) headers.push_back({blocks[i]});
    return headers;
}

// Gives the node what it asks for until it has the last block. Returns the largest request.
size_t Serve(TestPeer& peer, const std::vector<CBlock>& blocks)
{
    std::map<uint256, const CBlock*> byHash;
    for (const CBlock& block : blocks) byHash[block.GetHash()] = &block;
    size_t nLargest = 0;
    while (Tip() != blocks.back().GetHash()) {
        const auto items = peer.Receive<std::vector<CInv>>("getdata");
        nLargest = std::max(nLargest, items.size());
        for (const CInv& inv : items) peer.Send("block", *byHash.at(inv.hash));
        peer.Sync();
    }
    return nLargest;
}

std::vector<CInv> BlockItems(const std::vector<CBlock>& blocks)
{
    std::vector<CInv> items;
    for (const CBlock& block : blocks) items.emplace_back(MSG_BLOCK, block.GetHash());
    return items;
}

// As if the peer had been sending something for so long over a slow line, and the block were not
// there yet.
void LetDownloadLast(const TestNode& node, const TestPeer& peer, const uint256& block,
                     int64_t nSeconds)
{
    const NodeId id = node.NodeOf(peer)->id;
    LOCK(cs_main);
    CNodeState& state = GetNodeState(id);
    nLineSpeed = 0;
    state.nBytesBeforeDownload -= nSeconds * 5000;
    state.nDownloadingSince -= nSeconds * 1000000;
    BlockInFlight& request = mapBlocksInFlight.at(block);
    request.nBytesBefore -= nSeconds * 5000;
    request.nAskedTime -= nSeconds * 1000000;
    ASSERT_TRUE(IsDelivering(state));
}

struct Question {
    CBlockLocator locator;
    uint256 hashStop;
    SERIALIZATION_OP { READ_WRITE(self.locator, self.hashStop); }
};

class BlockSyncTest : public testing::Test
{
protected:
    const std::vector<CBlock> blocks = MineElsewhere(40);
    TestNode node;
};

// Blocks that wait in the node's queue together, so that idle threads begin with the later ones.
class WaitingBlocksTest : public BlockSyncTest
{
protected:
    // Has the node ask for the first 16 blocks.
    void Offer(TestPeer& peer)
    {
        SetMockTime(blocks.back().nTime);
        peer.Send("headers", Headers(blocks));
        ASSERT_THAT(peer.Receive<std::vector<CInv>>("getdata"), SizeIs(16));
    }
    static std::string Frame(const CBlock& block, std::string_view behind = "")
    {
        CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
        payload << block;
        payload.write(behind.data(), behind.size());
        return TestPeer::Frame("block", payload);
    }
    // Returns when the node has got all and handled none.
    void SendTogether(TestPeer& peer, const std::vector<std::string>& messages)
    {
        const CNodeRef from = node.NodeOf(peer);
        LOCK(cs_main);
        for (const std::string& message : messages) peer.SendBytes(message);
        EXPECT_TRUE(WaitUntil([&] {
            LOCK(from->cs_vProcessMsg);
            return from->vProcessMsg.size() >= messages.size() - 1;
        }));
    }

    const ScriptCheckers checkers{3};
};

class JposSyncTest : public testing::Test
{
protected:
    const ScopedHeights heights{LowHeights()};
};
}  // namespace

TEST_F(BlockSyncTest, FetchesTheChainOfAPeer)
{
    const auto peer = node.Connect({.nStartingHeight = 40});
    const auto question = peer->Receive<Question>("getheaders");
    EXPECT_THAT(question.locator.vHave, ElementsAre(Tip()));
    EXPECT_TRUE(question.hashStop.IsNull());
    SetMockTime(blocks.back().nTime);
    peer->Send("headers", Headers(blocks));
    EXPECT_EQ(Serve(*peer, blocks), 16);

    CNodeStateStats stats;
    EXPECT_TRUE(GetNodeStateStats(node.NodeOf(*peer)->id, stats));
    EXPECT_EQ(stats.nSyncHeight, 40);
    EXPECT_THAT(stats.vHeightInFlight, SizeIs(0));
    EXPECT_EQ(stats.nMisbehavior, 0);
    EXPECT_TRUE(IsNoSourceKept());
    EXPECT_GT(node.NodeOf(*peer)->nLastBlockTime, 0);
}

TEST_F(BlockSyncTest, AsksOnceForWhatOneMessageAnnounces)
{
    const auto peer = node.Connect();
    peer->Receive("getheaders");
    std::vector<CInv> items = BlockItems(blocks);
    peer->Send("inv", items);
    const auto question = peer->Receive<Question>("getheaders");
    EXPECT_EQ(question.hashStop, blocks.back().GetHash());
    EXPECT_THAT(peer->Receive<std::vector<CInv>>("getdata"), SizeIs(16));
    EXPECT_FALSE(peer->TryReceive("getheaders"));

    // Blocks on their way from one peer are not requested from another.
    const auto other = node.Connect();
    other->Receive("getheaders");
    items.resize(16);
    other->Send("inv", items);
    EXPECT_FALSE(other->TryReceive("getheaders"));
    // When the first peer goes, another one may send the block.
    peer->Disconnect();
    EXPECT_TRUE(WaitUntil([&] {
        LOCK(cs_main);
        return mapBlocksInFlight.empty();
    }));
    other->Send("inv", items);
    other->Receive("getheaders");
}

TEST_F(WaitingBlocksTest, EachMessageIsJudgedByItself)
{
    const auto peer = node.Connect();
    Offer(*peer);
    std::vector<std::string> messages;
    for (int i = 0; i < 16; ++i) messages.push_back(Frame(blocks[i]));
    messages[2] = Frame(blocks[2], "and more");
    messages[4].back() ^= 1;  // against its checksum
    std::swap(messages[8], messages[9]);
    SendTogether(*peer, messages);
    peer->Sync();
    EXPECT_EQ(Tip(), blocks[3].GetHash());
    peer->Send("block", blocks[4]);
    peer->Sync();
    EXPECT_EQ(Tip(), blocks[15].GetHash());
    EXPECT_EQ(node.ScoreOf(*peer), 0);
    LOCK(cs_main);
    size_t size = 0;
    for (int height = 0; height <= 16; ++height) {
        CBlock stored;
        EXPECT_TRUE(ReadBlockFromDisk(stored, chainActive[height], Params().GetConsensus()));
        size += 8 + GetSerializeSize(stored, SER_DISK, CLIENT_VERSION);
    }
    EXPECT_EQ(vBlockFileInfo[0].nDataSize, size) << "without what followed a block";
}

TEST_F(WaitingBlocksTest, APeerThatLeavesTakesThemAlong)
{
    auto peer = node.Connect();
    Offer(*peer);
    std::vector<std::string> messages;
    for (int i = 0; i < 16; ++i) messages.push_back(Frame(blocks[i]));
    SendTogether(*peer, messages);
    peer.reset();
    const auto other = node.Connect();
    other->Send("headers", Headers(blocks));
    Serve(*other, blocks);
    for (const CBlock& block : blocks) {
        EXPECT_TRUE(WaitUntil([&] { return !BlockAhead::Find(block.GetHash()); }));
    }
}

TEST_F(WaitingBlocksTest, TheNodeEndsWhileTheyAreRead)
{
    const auto peer = node.Connect();
    Offer(*peer);
    std::vector<std::string> messages;
    for (int i = 0; i < 16; ++i) messages.push_back(Frame(blocks[i]));
    const uint256 before = Tip();
    SendTogether(*peer, messages);
    EXPECT_TRUE(WaitUntil([&] { return Tip() != before; }));
    node.connman.Interrupt();
    node.connman.Stop();
    for (const CBlock& block : blocks) {
        EXPECT_TRUE(WaitUntil([&] { return !BlockAhead::Find(block.GetHash()); }));
    }
}

TEST_F(BlockSyncTest, PunishesInvalidBlocks)
{
    const auto peer = node.Connect();
    const CBlock block = node.chain.MakeBlock({blocks[0].vtx[0]});  // a second coinbase
    SetMockTime(block.nTime);
    peer->Send("inv", BlockItems({block}));
    peer->Receive("getdata");
    peer->Send("block", block);
    const Reject reject = ReceiveReject(*peer);
    EXPECT_EQ(reject.command, "block");
    EXPECT_EQ(reject.code, 0x10);
    EXPECT_EQ(reject.reason, "bad-cb-multiple");
    EXPECT_EQ(reject.hash, block.GetHash());
    EXPECT_TRUE(peer->WaitForDisconnect());
    EXPECT_TRUE(IsNoSourceKept());
}

TEST_F(BlockSyncTest, ReadsNoMoreOfABlockThanCounts)
{
    const CBlockHeader tip = blocks[0];
    ASSERT_TRUE(node.chain.Submit(blocks[0]));
    SetMockTime(blocks.back().nTime);
    const auto peer = node.Connect();
    // The messages end after the header, so reading on would fail.
    const CBlockHeader withoutParent = blocks[5];
    peer->Send("block", withoutParent);
    EXPECT_EQ(ReceiveReject(*peer).reason, "bad-prevblk");
    peer->Send("block", tip);
    EXPECT_FALSE(peer->TryReceive("reject"));
    const CBlockHeader next = blocks[1];
    peer->Send("block", next);
    EXPECT_EQ(ReceiveReject(*peer).reason, "error parsing message");
    EXPECT_EQ(node.ScoreOf(*peer), 0);

    // So many cannot all be transactions of a block.
    peer->Send("block", next, std::vector<CTransaction>(1000));
    EXPECT_TRUE(peer->WaitForDisconnect());
    EXPECT_TRUE(IsNoSourceKept());
    const auto honest = node.Connect();
    honest->Send("block", blocks[1]);
    honest->Sync();
    EXPECT_EQ(Tip(), next.GetHash());
}

TEST_F(BlockSyncTest, PunishesHeadersThatAreNoChain)
{
    SetMockTime(blocks.back().nTime);
    const auto peer = node.Connect();
    peer->Send("headers", std::vector<HeaderEntry>{{blocks[0]}, {blocks[2]}});
    peer->Sync();
    EXPECT_EQ(node.ScoreOf(*peer), 20);
    peer->Send("headers", Headers(blocks, 5, 7));
    peer->Sync();
    EXPECT_EQ(node.ScoreOf(*peer), 20) << "it may know what we lack";
}

TEST_F(BlockSyncTest, AnswersQuestionsAboutItsChain)
{
    const CBlockIndex* fork = node.chain.Mine(3)->pprev;
    const CBlockIndex* side = node.chain.MineOn(fork, 1);
    const uint256 tip = Tip();
    const auto peer = node.Connect();
    const auto ask = [&](const std::vector<uint256>& locator, const uint256& hashStop) {
        peer->Send("getheaders", CBlockLocator(locator), hashStop);
        std::vector<uint256> hashes;
        for (const HeaderEntry& entry : peer->Receive<std::vector<HeaderEntry>>("headers")) {
            hashes.push_back(entry.header.GetHash());
        }
        return hashes;
    };
    const uint256 first = chainActive[1]->GetBlockHash(), second = fork->GetBlockHash();
    EXPECT_THAT(ask({first}, uint256()), ElementsAre(second, tip));
    EXPECT_THAT(ask({side->GetBlockHash(), first}, second), ElementsAre(second));
    EXPECT_THAT(ask({uint256S("77")}, uint256()), ElementsAre(first, second, tip));
    EXPECT_THAT(ask({tip}, uint256()), ElementsAre());
    EXPECT_THAT(ask({}, side->GetBlockHash()), ElementsAre(side->GetBlockHash()));
    peer->Send("getheaders", CBlockLocator(), uint256S("77"));
    EXPECT_FALSE(peer->TryReceive("headers"));

    peer->Send("getblocks", CBlockLocator({first}), uint256());
    EXPECT_EQ(peer->Receive<std::vector<CInv>>("inv"),
              (std::vector{CInv(MSG_BLOCK, second), CInv(MSG_BLOCK, tip)}));
    peer->Send("getblocks", CBlockLocator({first}), tip);
    EXPECT_EQ(peer->Receive<std::vector<CInv>>("inv"), std::vector{CInv(MSG_BLOCK, second)});
}

TEST_F(BlockSyncTest, AnnouncesNewBlocksAsThePeerLikes)
{
    const auto byInv = node.Connect();
    const auto byHeaders = node.Connect();
    byHeaders->Send("sendheaders");
    node.chain.Mine();
    // It is not known to have the block before.
    EXPECT_EQ(byHeaders->Receive<std::vector<CInv>>("inv"), std::vector{CInv(MSG_BLOCK, Tip())});
    EXPECT_EQ(byInv->Receive<std::vector<CInv>>("inv"), std::vector{CInv(MSG_BLOCK, Tip())});

    for (TestPeer* peer : {byInv.get(), byHeaders.get()}) {
        peer->Send("getheaders", CBlockLocator({Tip()}), uint256());
        EXPECT_THAT(peer->Receive<std::vector<HeaderEntry>>("headers"), SizeIs(0));
    }
    node.chain.Mine();
    const auto headers = byHeaders->Receive<std::vector<HeaderEntry>>("headers");
    ASSERT_THAT(headers, SizeIs(1));
    EXPECT_EQ(headers[0].header.GetHash(), Tip());
    EXPECT_EQ(byInv->Receive<std::vector<CInv>>("inv"), std::vector{CInv(MSG_BLOCK, Tip())});

    // The peer that has a block is not told of it.
    const CBlock block = node.chain.MakeBlock();
    SetMockTime(block.nTime);
    byInv->Send("block", block);
    byInv->Sync();
    EXPECT_THAT(byHeaders->Receive<std::vector<HeaderEntry>>("headers"), SizeIs(1));
}

TEST_F(BlockSyncTest, AnnouncesTheTipThoughAnotherThreadTellsOfItsBlockLater)
{
    const auto byInv = node.Connect();
    const auto byHeaders = node.Connect();
    byHeaders->Send("sendheaders");
    byHeaders->Sync();
    {
        LOCK(cs_main);  // nothing is sent meanwhile
        const CBlockIndex* tip = node.chain.Mine(3);
        PeerLogicValidation(&node.connman).UpdatedBlockTip(tip->pprev, tip->pprev->pprev, false);
    }
    for (TestPeer* peer : {byInv.get(), byHeaders.get()}) {
        EXPECT_EQ(peer->Receive<std::vector<CInv>>("inv"), std::vector{CInv(MSG_BLOCK, Tip())});
    }
}

TEST_F(BlockSyncTest, FollowsAPeerToABetterChain)
{
    node.chain.Mine(3);
    const uint256 before = Tip();
    const auto peer = node.Connect();
    SetMockTime(blocks.back().nTime);
    peer->Send("headers", Headers(blocks, 0, 3));
    peer->Sync();
    EXPECT_EQ(Tip(), before) << "as long as ours";
    peer->Send("headers", Headers(blocks, 3));
    Serve(*peer, blocks);
}

TEST_F(BlockSyncTest, FetchesABlockThatIsKeptBackFromAnotherPeer)
{
    const auto letTimePass = [](int64_t nSeconds) {
        LOCK(cs_main);
        ASSERT_THAT(mapBlocksInFlight, SizeIs(1));
        mapBlocksInFlight.begin()->second.nAskedTime -= nSeconds * 1000000;
    };
    SetMockTime(blocks[0].nTime + 10);
    const std::vector<CInv> wanted = BlockItems({blocks[0]});
    const auto liar = node.Connect();
    const auto stranger = node.Connect();
    const auto friendly = node.Connect({}, true);
    liar->Send("inv", wanted);
    EXPECT_EQ(liar->Receive<std::vector<CInv>>("getdata"), wanted);
    letTimePass(-60);  // however long a busy machine takes for what follows
    stranger->Send("inv", wanted);
    friendly->Send("headers", Headers(blocks, 0, 1));
    EXPECT_FALSE(friendly->TryReceive("getdata"));

    letTimePass(62);
    EXPECT_EQ(friendly->Receive<std::vector<CInv>>("getdata"), wanted);
    EXPECT_FALSE(stranger->TryReceive("getdata"));
    letTimePass(9);
    stranger->Send("headers", Headers(blocks, 0, 1));
    EXPECT_EQ(stranger->Receive<std::vector<CInv>>("getdata"), wanted);
    stranger->Send("block", blocks[0]);
    stranger->Sync();
    EXPECT_EQ(Tip(), blocks[0].GetHash());

    // The same without a header from any peer.
    const std::vector<CInv> next = BlockItems({blocks[1]});
    liar->Send("inv", next);
    EXPECT_EQ(liar->Receive<std::vector<CInv>>("getdata"), next);
    stranger->Send("inv", next);
    stranger->Sync();
    letTimePass(5);
    EXPECT_EQ(stranger->Receive<std::vector<CInv>>("getdata"), next);
}

// It could send anything else meanwhile, as slowly as a block comes over a slow line.
TEST_F(BlockSyncTest, WhoeverKeepsABlockBackBehindOtherMessagesIsNotWaitedForLong)
{
    SetMockTime(blocks[0].nTime + 10);
    const std::vector<CInv> wanted = BlockItems({blocks[0]});
    const auto liar = node.Connect();
    const auto friendly = node.Connect({}, true);
    liar->Send("inv", wanted);
    liar->Receive("getdata");
    LetDownloadLast(node, *liar, wanted[0].hash, 10);
    friendly->Send("headers", Headers(blocks, 0, 1));
    EXPECT_FALSE(friendly->TryReceive("getdata"));
    LetDownloadLast(node, *liar, wanted[0].hash, GetBlockSpacing(1));
    EXPECT_EQ(friendly->Receive<std::vector<CInv>>("getdata"), wanted);
}

TEST_F(BlockSyncTest, OneSlowPeerHoldsUpNoFirstSynchronisation)
{
    SetMockTime(blocks.back().nTime + 30 * 24 * 3600);
    const auto slow = node.Connect();
    const auto other = node.Connect();
    slow->Send("headers", Headers(blocks));
    EXPECT_THAT(slow->Receive<std::vector<CInv>>("getdata"), SizeIs(16));
    other->Send("headers", Headers(blocks));
    for (size_t sent = 16; sent < blocks.size(); other->Sync()) {
        for (const CInv& inv : other->Receive<std::vector<CInv>>("getdata")) {
            EXPECT_EQ(inv.hash, blocks[sent].GetHash());
            other->Send("block", blocks[sent++]);
        }
    }
    slow->Send("block", blocks[0]);
    slow->Sync();
    EXPECT_FALSE(other->TryReceive("getdata")) << "the slow one has had little time";
    const NodeId id = node.NodeOf(*slow)->id;
    {
        LOCK(cs_main);
        for (auto& [hash, block] : mapBlocksInFlight) block.nAskedTime -= 5 * 1000000;
    }
    EXPECT_EQ(Serve(*other, blocks), 1);

    // It is asked for no more than it sends.
    const auto owed = [&] {
        LOCK(cs_main);
        return GetNodeState(id).nBlocksInFlight;
    };
    EXPECT_EQ(owed(), 15);
    slow->Send("block", blocks[2]);
    slow->Sync();
    EXPECT_EQ(owed(), 13) << "it sends them in their order";
}

TEST_F(BlockSyncTest, ABlockThatIsKeptBackTakesOneOfSixteenPlaces)
{
    SetMockTime(blocks[0].nTime + 10);
    const std::vector<CInv> unknown{CInv(MSG_BLOCK, uint256S("77"))};
    const auto liar = node.Connect();
    const auto peer = node.Connect({}, true);
    liar->Send("inv", unknown);
    liar->Receive("getdata");
    peer->Send("headers", Headers(blocks));
    peer->Send("inv", unknown);
    peer->Sync();
    const auto inFlight = [id = node.NodeOf(*peer)->id] {
        LOCK(cs_main);
        return GetNodeState(id).nBlocksInFlight;
    };
    ASSERT_TRUE(WaitUntil([&] { return inFlight() == 16; }));
    {
        LOCK(cs_main);
        mapBlocksInFlight.at(unknown[0].hash).nAskedTime -= 10 * 1000000;
    }
    peer->Send("block", blocks[0]);
    peer->Sync();
    peer->Sync();
    EXPECT_EQ(inFlight(), 16);
}

TEST_F(BlockSyncTest, DropsPeersThatHoldUpTheDownload)
{
    const auto expectDrop = [&](auto change, const char* line) {
        const auto peer = node.Connect();
        const NodeId id = node.NodeOf(*peer)->id;
        const std::string log = LogOf([&] {
            {
                LOCK(cs_main);
                change(id, GetNodeState(id));
            }
            EXPECT_TRUE(peer->WaitForDisconnect());
        });
        EXPECT_THAT(log, HasSubstr(line));
    };
    expectDrop(
        [](NodeId id, CNodeState& state) {
            MarkBlockAsInFlight(id, uint256S("7"), nullptr);
            state.nDownloadingSince -= 3000000;
            state.nStallingSince = 1;
        },
        " is stalling block download, disconnecting");
    expectDrop(
        [](NodeId id, CNodeState& state) {
            MarkBlockAsInFlight(id, uint256S("7"), nullptr);
            state.nDownloadingSince = GetSteadyMicros() - 38000000;  // 150 s / 4 are allowed
        },
        "Timeout downloading block "
        "0000000000000000000000000000000000000000000000000000000000000007");
}

TEST(SlowLineTest, APeerThatDeliversIsLeftAlone)
{
    TestChain chain;
    LOCK(cs_main);
    CNode node(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "slow");
    AddNodeState(node);
    CNodeState& state = GetNodeState(1);
    MarkBlockAsInFlight(1, uint256S("7"), nullptr);
    state.nDownloadingSince -= 20 * 1000000;
    const struct {
        uint64_t line;
        uint64_t received;
        bool delivering;
    } CASES[] = {
        {35000, 0, false},          // silent
        {35000, 600000, true},      // as fast as the line
        {35000, 200000, true},      // the rest of the line was busy
        {35000, 15000, false},      // says a little now and then
        {10000000, 600000, false},  // could be faster
        {100000, 3200000, false},   // sends something else
        {0, 600000, true},          // nothing is known of the line
    };
    for (const auto& c : CASES) {
        nLineSpeed = c.line;
        state.nBytesReceived = c.received;
        EXPECT_EQ(IsDelivering(state), c.delivering) << c.line << " " << c.received;
    }
    nLineSpeed = 0;
    RemoveNodeState(1);
}

// Copies from others would only take up the line.
TEST(SlowLineTest, BlocksThatWaitBehindOthersOfAPeerAreNotLate)
{
    TestChain chain;
    fCheckBlockIndex = false;
    LOCK(cs_main);
    std::vector<const CBlockIndex*> headers{chainActive.Tip()};
    while (headers.size() <= 2) {
        const CBlock block = chain.MakeBlock({}, headers.back());
        SetMockTime(block.nTime);
        headers.push_back(chain.SubmitHeader(block));
    }
    CNode slow(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "slow");
    CNode other(2, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "other");
    CNode idle(3, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "idle");
    for (CNode* node : {&slow, &other, &idle}) {
        AddNodeState(*node);
        SetPreferredDownload(GetNodeState(node->id), true);
    }
    UpdateBlockAvailability(3, headers.back()->GetBlockHash());
    MarkBlockAsInFlight(1, uint256S("7"), nullptr);
    MarkBlockAsInFlight(1, headers[1]->GetBlockHash(), headers[1]);
    MarkBlockAsInFlight(2, headers[2]->GetBlockHash(), headers[2]);
    const int64_t nSpacing = GetBlockSpacing(1) * 1000000;
    const auto letPass = [&](int64_t nMicros) {
        for (auto& [hash, block] : mapBlocksInFlight) block.nAskedTime -= nMicros;
        for (const NodeId id : {1, 2}) {
            GetNodeState(id).nDownloadingSince -= nMicros;
            GetNodeState(id).nBytesReceived += nMicros / 200;
        }
    };
    const auto chosen = [] {
        NodeId staller;
        return FindNextBlocksToDownload(3, 16, staller);
    };
    letPass(nSpacing * 3 / 2);
    EXPECT_THAT(chosen(), SizeIs(0)) << "two share the line";
    TakeBlockInFlight(1, uint256S("7"));
    letPass(nSpacing * 3 / 2);
    EXPECT_THAT(chosen(), SizeIs(0)) << "it had to wait for the first one";
    letPass(nSpacing);
    EXPECT_THAT(chosen(), ElementsAre(headers[1]));
    for (const NodeId id : {1, 2, 3}) RemoveNodeState(id);
}

TEST(DownloadWindowTest, WhomEverybodyWaitsForIsNamedAndRelieved)
{
    TestChain chain;
    fCheckBlockIndex = false;
    LOCK(cs_main);
    std::vector<const CBlockIndex*> headers{chainActive.Tip()};
    CDataStream lowest(SER_NETWORK, PROTOCOL_VERSION);
    while (headers.size() <= 1100) {
        const CBlock block = chain.MakeBlock({}, headers.back());
        if (lowest.empty()) lowest << block;
        SetMockTime(block.nTime);
        headers.push_back(chain.SubmitHeader(block));
    }
    SetMockTime(GetTime() + 30 * 24 * 3600);
    CNode slow(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "slow");
    CNode fast(2, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "fast");
    AddNodeState(slow);
    AddNodeState(fast);
    NodeId staller;
    EXPECT_THAT(FindNextBlocksToDownload(1, 16, staller), SizeIs(0)) << "it announced nothing";
    UpdateBlockAvailability(1, headers.back()->GetBlockHash());
    UpdateBlockAvailability(2, headers.back()->GetBlockHash());

    const auto first = FindNextBlocksToDownload(1, 2, staller);
    EXPECT_THAT(first, ElementsAre(headers[1], headers[2]));
    MarkBlockAsInFlight(1, first[0]->GetBlockHash(), first[0]);
    EXPECT_THAT(FindNextBlocksToDownload(2, 2, staller), ElementsAre(headers[2], headers[3]));
    EXPECT_EQ(nPeersWithValidatedDownloads, 1);

    for (int height = 2; height <= 1024; ++height) {
        MarkBlockAsInFlight(2, headers[height]->GetBlockHash(), headers[height]);
    }
    EXPECT_THAT(FindNextBlocksToDownload(2, 16, staller), SizeIs(0));
    EXPECT_EQ(staller, 1);
    EXPECT_THAT(FindNextBlocksToDownload(1, 16, staller), SizeIs(0));
    EXPECT_EQ(staller, -1) << "not itself";

    CNode idle(3, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "idle");
    AddNodeState(idle);
    SetPreferredDownload(GetNodeState(3), true);
    UpdateBlockAvailability(3, headers.back()->GetBlockHash());
    EXPECT_THAT(FindNextBlocksToDownload(3, 16, staller), SizeIs(0));
    // However much else it sends.
    mapBlocksInFlight.at(first[0]->GetBlockHash()).nAskedTime -= 3 * 1000000;
    GetNodeState(1).nBytesReceived += 1000000;
    ASSERT_TRUE(IsDelivering(GetNodeState(1)));
    EXPECT_THAT(FindNextBlocksToDownload(3, 16, staller), ElementsAre(headers[1]));
    // Not when the block waits for this node. It would pass the payment.
    slow.vProcessMsg.emplace_back(Params().MessageStart(), SER_NETWORK, PROTOCOL_VERSION).hdr =
        CMessageHeader(Params().MessageStart(), "tx", 0);
    CNetMessage& message =
        slow.vProcessMsg.emplace_back(Params().MessageStart(), SER_NETWORK, PROTOCOL_VERSION);
    message.hdr = CMessageHeader(Params().MessageStart(), "block", lowest.size());
    message.vRecv = lowest;
    EXPECT_THAT(FindNextBlocksToDownload(3, 16, staller), SizeIs(0));
    slow.fPauseSend = true;  // it reads no answers, so that its block waits for ever
    EXPECT_THAT(FindNextBlocksToDownload(3, 16, staller), ElementsAre(headers[1]));

    EXPECT_TRUE(TakeBlockInFlight(1, first[0]->GetBlockHash()));
    EXPECT_FALSE(TakeBlockInFlight(1, first[0]->GetBlockHash()));
    EXPECT_EQ(nPeersWithValidatedDownloads, 1);
    RemoveNodeState(2);
    EXPECT_TRUE(mapBlocksInFlight.empty());
    RemoveNodeState(1);
    RemoveNodeState(3);
}

// Else a peer that withholds one block could have the disk filled with those above it.
TEST(DownloadWindowTest, WithMuchStoredAheadOnlyTheNextBlockIsFetched)
{
    TestChain chain;
    fCheckBlockIndex = false;
    CScript script;
    script.resize(900000);
    CMutableTransaction heavy;
    heavy.vin.emplace_back(uint256S("1"), 0, script);
    heavy.vout.emplace_back(COIN, CScript() << OP_1);
    std::vector<const CBlockIndex*> headers{chain.SubmitHeader(chain.MakeBlock())};
    const auto addBlock = [&](const std::vector<CTransaction>& txs) {
        const CBlock block = chain.MakeBlock(txs, headers.back());
        SetMockTime(std::max<int64_t>(GetTime(), block.nTime));
        headers.push_back(chain.SubmitHeader(block));
        return block;
    };
    addBlock({});
    SetMockTime(GetTime() + 3600);
    LOCK(cs_main);
    CNode from(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "peer");
    AddNodeState(from);
    NodeId staller;
    const auto next = [&] {
        UpdateBlockAvailability(1, headers.back()->GetBlockHash());
        return FindNextBlocksToDownload(1, 16, staller);
    };
    EXPECT_THAT(next(), ElementsAre(headers[0], headers[1]));
    for (int i = 0; i < 75; ++i) EXPECT_TRUE(chain.Submit(addBlock({heavy})));
    EXPECT_THAT(next(), ElementsAre(headers[0]));
    RemoveNodeState(1);
}

TEST_F(JposSyncTest, FollowsThePeerAcrossTheSwitchOfTheChainMeasure)
{
    const std::vector<CBlock> blocks = MineElsewhere(205);
    TestNode node;
    fCheckBlockIndex = false;
    SetMockTime(blocks.back().nTime);
    const auto peer = node.Connect();
    peer->Send("headers", Headers(blocks, 0, 150));
    peer->Send("headers", Headers(blocks, 150));
    Serve(*peer, blocks);
    CNodeStateStats stats;
    GetNodeStateStats(node.NodeOf(*peer)->id, stats);
    EXPECT_EQ(stats.nSyncHeight, 205);
}

TEST_F(JposSyncTest, ABlockArrivesOverASlowLine)
{
    TestNode node;
    fCheckBlockIndex = false;
    node.chain.Mine(205);
    const CBlock block =
        node.chain.MakeBlock({node.chain.Spend(node.chain.Coinbase(50), 1000000, 0, 7000)});
    SetMockTime(block.nTime);
    const auto slow = node.Connect();
    const auto other = node.Connect({}, true);
    for (TestPeer* peer : {slow.get(), other.get()}) {
        peer->Send("inv", BlockItems({block}));
        peer->Sync();
    }
    slow->Receive("getdata");

    CDataStream payload(SER_NETWORK, PROTOCOL_VERSION);
    payload << block;
    const std::string message = TestPeer::Frame("block", payload);
    constexpr size_t PART = 10000;
    slow->SendBytes(message.substr(0, PART));
    const NodeId id = node.NodeOf(*slow)->id;
    EXPECT_TRUE(WaitUntil([&] {
        LOCK(cs_main);
        const CNodeState& state = GetNodeState(id);
        return state.nBytesReceived - state.nBytesBeforeDownload >= PART;
    })) << "a part of a message counts";
    LetDownloadLast(node, *slow, block.GetHash(), 9);
    EXPECT_FALSE(other->TryReceive("getdata")) << "on the same line";
    slow->SendBytes(message.substr(PART));
    EXPECT_TRUE(WaitUntil([&] { return Tip() == block.GetHash(); }));
}

TEST_F(JposSyncTest, InventedHeadersHideNoBlock)
{
    TestNode node;
    fCheckBlockIndex = false;
    node.chain.Mine(200);
    const CBlock real = node.chain.MakeBlock();
    SetMockTime(real.nTime + 10);

    // Headers of produced blocks cost nothing.
    const auto liar = node.Connect();
    for (uint32_t i = 0; i < 20; ++i) {
        CBlockHeader invented = real;
        invented.nNonce = real.nNonce - 1 - i;
        liar->Send("headers", std::vector<HeaderEntry>{{invented}});
    }
    liar->Sync();
    EXPECT_EQ(node.ScoreOf(*liar), 0);

    const auto honest = node.Connect();
    honest->Send("headers", std::vector<HeaderEntry>{{real}});
    EXPECT_EQ(honest->Receive<std::vector<CInv>>("getdata"), BlockItems({real}));
    honest->Send("block", real);
    honest->Sync();
    EXPECT_EQ(Tip(), real.GetHash());

    // The next block takes the place of the invented best header.
    node.chain.Mine();
    LOCK(cs_main);
    EXPECT_EQ(GetBestHeader(), chainActive.Tip());
}

TEST_F(JposSyncTest, InventedHeadersDoNotHoldUpTheFirstDownload)
{
    constexpr size_t SPOILED = 210;
    const std::vector<CBlock> blocks = MineElsewhere(250);
    TestNode node;
    fCheckBlockIndex = false;
    SetMockTime(blocks.back().nTime + 2 * 86400);
    const auto honest = node.Connect();
    honest->Receive("getheaders");
    honest->Send("headers", Headers(blocks, 0, SPOILED));
    honest->Sync();
    auto liar = node.Connect();
    for (const uint32_t nonce : {1, 2}) {
        CBlockHeader invented = blocks[SPOILED];
        invented.nNonce = nonce;
        liar->Send("headers", std::vector<HeaderEntry>{{invented}});
    }
    liar->Sync();
    liar.reset();

    honest->Send("headers", Headers(blocks, SPOILED));
    for (int i = 0; i < 1000 && Tip() != blocks.back().GetHash(); ++i) {
        if (auto request = honest->TryReceive("getdata")) {
            std::vector<CInv> items;
            *request >> items;
            for (const CInv& item : items) {
                honest->Send("block", *std::ranges::find(blocks, item.hash, &CBlock::GetHash));
            }
        }
        if (honest->TryReceive("getheaders")) honest->Send("headers", Headers(blocks, SPOILED));
    }
    EXPECT_EQ(Tip(), blocks.back().GetHash());
}

TEST_F(JposSyncTest, AHeaderWithoutItsBlockHoldsNothingBack)
{
    TestNode node;
    fCheckBlockIndex = false;
    node.chain.Mine(205);
    const auto follow = [&] {
        masternodeSync.UpdatedBlockTip(node.chain.Mine(), false, nullptr);
        return IsBlockchainSynced();
    };
    masternodeSync.Reset();
    follow();
    ASSERT_TRUE(follow());

    // A chain of them, each with as much active time as its height allows.
    std::vector<HeaderEntry> invented{{node.chain.MakeBlock()}};
    invented[0].header.nTime += 6000;
    while (invented.size() < 20) {
        HeaderEntry next = invented.back();
        next.header.hashPrevBlock = next.header.GetHash();
        next.header.nTime += 30;
        next.header.nNonce += 30;
        invented.push_back(next);
    }
    const auto liar = node.Connect();
    liar->Send("headers", invented);
    liar->Sync();
    EXPECT_TRUE(follow());
    // As after a restart.
    masternodeSync.Reset();
    follow();
    EXPECT_TRUE(follow());
    masternodeSync.Reset();

    ++invented[0].header.nNonce;
    liar->Send("headers", std::vector{invented[0]});
    EXPECT_TRUE(liar->WaitForDisconnect()) << "no collateral is older than the chain";
}

TEST_F(JposSyncTest, WhatAPeerAddsToAHeightIsBounded)
{
    TestNode node;
    fCheckBlockIndex = false;
    const CBlockIndex* tip = node.chain.Mine(205);
    SetMockTime(tip->nTime + 60);
    const auto entriesAt = [](int height) {
        LOCK(cs_main);
        int count = 0;
        for (const CBlockIndex& index : mapBlockIndex) count += index.nHeight == height;
        return count;
    };
    // Every block from a whitelisted peer counts as requested.
    const auto flood = [&](bool requested, int count, const std::function<CBlock()>& make) {
        const auto liar = node.Connect({}, requested);
        for (int i = 0; i < count; ++i) liar->Send("block", make());
        liar->Sync();
    };
    const auto sibling = [&] { return node.chain.MakeBlock({}, tip->pprev); };
    flood(false, 40, sibling);
    EXPECT_EQ(entriesAt(205), 16);
    flood(true, 40, sibling);
    EXPECT_EQ(entriesAt(205), 18);
    const auto forged = [&] {
        CBlock block = sibling();
        ++block.nNonce;
        block.UpdateHash();
        return block;
    };
    for (int i = 0; i < 25; ++i) flood(true, 2, forged);
    for (int i = 0; i < 25; ++i) flood(true, 2, sibling);
    EXPECT_EQ(entriesAt(205), 64) << "however often it connects anew";

    const CBlockIndex* ahead = node.chain.SubmitHeader(node.chain.MakeBlock());
    flood(false, 40, [&] { return node.chain.MakeBlock({}, ahead); });
    EXPECT_EQ(entriesAt(207), 16);
    flood(true, 40, [&] { return node.chain.MakeGreedyBlock(); });
    EXPECT_EQ(entriesAt(206), 18);

    // A valid block on the tip always finds room.
    const CBlock real = node.chain.MakeBlock();
    flood(false, 1, [&] { return real; });
    EXPECT_EQ(Tip(), real.GetHash());
}

// Neither side takes the headers of the other, so only the owner can lead back.
TEST_F(JposSyncTest, AChainThatLeftOursFarBelowTheTipIsToldToTheOwner)
{
    const std::vector<CBlock> branch = MineElsewhere(205);
    TestNode node;
    fCheckBlockIndex = false;
    for (int height = 1; height <= 200; ++height) {
        ASSERT_TRUE(node.chain.Submit(branch[height - 1]));
    }
    node.chain.Mine(1001);
    pblocktree->WriteSettledHeight(chainActive.Height());
    LoadSettledHeight();
    const auto peer = node.Connect();
    peer->Send("headers", Headers(branch, 190));
    peer->Sync();
    node.chain.Mine();
    const std::string wayBack = "invalidateblock " + chainActive[201]->GetBlockHash().ToString();
    EXPECT_THAT(GetWarnings("gui"), testing::HasSubstr(wayBack));

    CValidationState state;
    ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), chainActive[201]));
    peer->Send("headers", Headers(branch, 190));
    Serve(*peer, {branch.begin() + 200, branch.end()});
    EXPECT_EQ(GetWarnings("gui"), "");
}

TEST_F(JposSyncTest, ABetterBranchFindsRoomWhateverStrangersSent)
{
    std::vector<CBlock> branch = MineElsewhere(207);
    TestNode node;
    fCheckBlockIndex = false;
    for (int height = 1; height <= 204; ++height)
        ASSERT_TRUE(node.chain.Submit(branch[height - 1]));
    const CBlockIndex* fork = node.chain.Mine()->pprev;
    SetMockTime(branch.back().nTime);
    for (int i = 0; i < 10; ++i) {
        const auto stranger = node.Connect({}, true);
        for (int j = 0; j < 6; ++j) stranger->Send("block", node.chain.MakeBlock({}, fork));
        stranger->Sync();
    }
    branch.erase(branch.begin(), branch.begin() + 204);
    const auto honest = node.Connect();
    honest->Send("headers", Headers(branch, 0));
    Serve(*honest, branch);
}

TEST_F(JposSyncTest, ABlockOutOfTurnCostsNothingAndWhatStandsOnItIsFetched)
{
    TestNode node;
    fCheckBlockIndex = false;
    node.chain.Mine(200);
    const TestMasternodes tooFew(node.chain, 1);
    const uint256 tip = Tip();
    const auto peer = node.Connect();
    const CBlockIndex* prev = nullptr;
    for (int i = 0; i < 2; ++i) {
        const CBlock block = node.chain.MakeBlock({}, prev);
        SetMockTime(block.nTime);
        peer->Send("headers", std::vector<HeaderEntry>{{block}});
        EXPECT_EQ(peer->Receive<std::vector<CInv>>("getdata"), BlockItems({block}));
        peer->Send("block", block);
        peer->Receive("reject");
        LOCK(cs_main);
        prev = LookupBlockIndex(block.GetHash());
    }
    EXPECT_EQ(Tip(), tip);
    EXPECT_EQ(node.ScoreOf(*peer), 0);
}

// An older version of the program relays such a block, and those above it, in good faith.
TEST_F(JposSyncTest, AnUnsignedBlockCostsTheConnectionAndNoBan)
{
    TestNode node;
    fCheckBlockIndex = false;
    node.chain.Mine(200);
    const uint256 tip = Tip();
    const CBlock block = WithoutSignature(node.chain.MakeBlock());
    SetMockTime(block.nTime + 60);
    const auto kept = node.Connect({}, true);
    kept->Send("headers", std::vector<HeaderEntry>{{block}});
    kept->Receive("getdata");
    kept->Send("block", block);
    EXPECT_EQ(ReceiveReject(*kept).reason, "bad-blocksignature");
    const CBlockIndex* refused = nullptr;
    {
        LOCK(cs_main);
        refused = LookupBlockIndex(block.GetHash());
    }
    const std::vector<HeaderEntry> next{{node.chain.MakeBlock({}, refused)}};
    kept->Send("headers", next);
    kept->Sync();
    EXPECT_EQ(node.ScoreOf(*kept), 0);
    const auto peer = node.Connect();
    peer->Send("headers", next);
    EXPECT_TRUE(peer->WaitForDisconnect());
    EXPECT_EQ(Tip(), tip);
}

TEST_F(JposSyncTest, AClockThatIsSlowCostsNoPeer)
{
    TestNode node;
    fCheckBlockIndex = false;
    node.chain.Mine(200);
    const CBlock block = node.chain.MakeBlock();
    SetMockTime(block.nTime - 61);
    const auto peer = node.Connect();
    peer->Send("headers", std::vector<HeaderEntry>{{block}});
    EXPECT_EQ(peer->Receive<std::vector<CInv>>("getdata"), BlockItems({block}));
    peer->Send("block", block);
    EXPECT_FALSE(peer->TryReceive("getdata")) << "it would be refused again";
    EXPECT_EQ(node.ScoreOf(*peer), 0);

    SetMockTime(block.nTime - 60);
    EXPECT_EQ(peer->Receive<std::vector<CInv>>("getdata"), BlockItems({block}));
    peer->Send("block", block);
    peer->Sync();
    EXPECT_NE(Tip(), block.GetHash());

    // It is followed half a slot before its time, without a further message from any peer.
    SetMockTime(block.nTime - 15);
    ASSERT_TRUE(TakeReview());
    CValidationState state;
    ActivateBestChain(state, Params());
    EXPECT_EQ(Tip(), block.GetHash());
}
