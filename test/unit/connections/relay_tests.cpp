#include "connections/relay.h"

#include <gmock/gmock.h>

#include "fixture.h"
#include "primitives/transaction.h"
#include "util/time.h"
#include "util/tinyformat.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
CDataStream Payload(const std::string& text)
{
    return CDataStream(text.begin(), text.end(), SER_NETWORK, PROTOCOL_VERSION);
}

class RelayTest : public ConnectionTest
{
protected:
    ~RelayTest() override { SetMockTime(0); }

    static std::vector<CInv> TakeInventory(CNode& node)
    {
        LOCK(node.cs_inventory);
        return std::exchange(node.vInventoryToSend, {});
    }
};
}  // namespace

TEST_F(RelayTest, RemembersTheFirstPayloadForFifteenMinutes)
{
    SetMockTime(1500000000);
    const CInv item(MSG_TX, uint256S("31"));
    RememberRelayed(item, Payload("first"));
    SetMockTime(1500000500);
    RememberRelayed(item, Payload("second"));
    EXPECT_EQ(FindRelayed(item)->size(), 5);
    EXPECT_EQ(FindRelayed(CInv(MSG_BLOCK, item.hash)), nullptr);
    SetMockTime(1500000900);
    RememberRelayed(CInv(MSG_TX, uint256S("32")), Payload("x"));
    EXPECT_NE(FindRelayed(item), nullptr);
    SetMockTime(1500000901);
    RememberRelayed(CInv(MSG_TX, uint256S("33")), Payload("x"));
    EXPECT_EQ(FindRelayed(item), nullptr);
}

TEST_F(RelayTest, AFloodPushesTheOldestOut)
{
    constexpr int COUNT = 100;
    const auto item = [](int i) { return CInv(MSG_TX, uint256S(tinyformat::format("f%d", i))); };
    for (int i = 0; i < COUNT; ++i) RememberRelayed(item(i), Payload(std::string(1'000'000, 'x')));
    size_t kept = 0;
    for (int i = 0; i < COUNT; ++i) kept += FindRelayed(item(i)) != nullptr;
    EXPECT_GT(kept, 50u);
    EXPECT_LT(kept, 80u);
    EXPECT_EQ(FindRelayed(item(0)), nullptr);
    EXPECT_NE(FindRelayed(item(COUNT - 1)), nullptr);
}

TEST_F(RelayTest, AnnouncesTransactionsToThoseWhoWantThem)
{
    const CService listen = FreeService();
    const auto connman = StartManager(listen);
    RawSocket peer(listen);
    const CNodeRef node = OnlyPeer(*connman);
    CMutableTransaction mutableTx;
    mutableTx.vin.resize(1);
    const CTransaction tx(mutableTx);
    const CInv item(MSG_TX, tx.GetHash());

    connman->RelayTransaction(tx);
    EXPECT_THAT(TakeInventory(*node), IsEmpty());
    ASSERT_NE(FindRelayed(item), nullptr);
    CDataStream stored = *FindRelayed(item);
    CTransaction read;
    stored >> read;
    EXPECT_EQ(read.GetHash(), tx.GetHash());

    node->fRelayTxes = true;
    connman->RelayTransaction(tx);
    EXPECT_THAT(TakeInventory(*node), ElementsAre(item));

    {
        LOCK(node->cs_filter);
        node->pfilter = std::make_unique<CBloomFilter>(10, 0.000001, 0, BLOOM_UPDATE_NONE);
        node->pfilter->insert(uint256S("77"));
    }
    connman->RelayTransaction(tx);
    EXPECT_THAT(TakeInventory(*node), IsEmpty());
    {
        LOCK(node->cs_filter);
        node->pfilter->insert(tx.GetHash());
    }
    connman->RelayTransaction(tx);
    EXPECT_THAT(TakeInventory(*node), ElementsAre(item));
}

TEST_F(RelayTest, AnnouncesOtherItemsByProtocolVersion)
{
    const CService listen = FreeService();
    const auto connman = StartManager(listen);
    RawSocket peer(listen);
    const CNodeRef node = OnlyPeer(*connman);
    const CInv item(MSG_SPORK, uint256S("34"));
    node->nVersion = 70209;
    connman->RelayInv(item);
    EXPECT_THAT(TakeInventory(*node), IsEmpty());
    node->nVersion = 70210;
    connman->RelayInv(item);
    EXPECT_THAT(TakeInventory(*node), ElementsAre(item));
}

TEST_F(RelayTest, WhatIsRefusedAllTheTimeStaysUnsent)
{
    const uint256 txid = uint256S("35");
    const CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress());
    EXPECT_TRUE(NoteTaker(txid, peer)) << "it is not on offer";
    OfferTransaction(txid);
    EXPECT_TRUE(NoteTaker(txid, peer));
    for (int i = 0; i < 10001; ++i) {
        ASSERT_TRUE(NoteRefusal(txid, peer.id));
        NoteTaker(txid, peer);
    }
    EXPECT_FALSE(NoteTaker(txid, peer));
}

TEST_F(RelayTest, CallersWithoutEndThatTakeAPaymentFillNoMemory)
{
    const uint256 txid = uint256S("36");
    OfferTransaction(txid);
    for (NodeId id = 0; id < 150; ++id) {
        NoteTaker(txid, CNode(id, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true));
    }
    for (NodeId id = 0; id < 99; ++id) EXPECT_FALSE(NoteRefusal(txid, id));
    EXPECT_TRUE(NoteRefusal(txid, 99)) << "later ones are not kept";
}
