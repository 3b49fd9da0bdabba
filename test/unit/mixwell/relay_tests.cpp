// Announcements and finished transactions at a node that only passes them on.
#include "support/mixing.h"

#include "chain/chain.h"
#include "mempool/txmempool.h"
#include "messages/mixingbroadcast.h"
#include "util/strencodings.h"

namespace
{
class MixingRelayTest : public testing::Test, protected MixingNode
{
protected:
    MixingRelayTest() : MixingNode(10) {}

    // The verdict is read from the relay itself: a node that accepts an announcement sends it on,
    // and the sender gets it too. The same message coming back to this peer therefore means yes.
    bool IsPassedOn(const CUmbrixQueue& queue)
    {
        peer->Send(NetMsgType::UBQUEUE, queue);
        return peer->TryReceive(NetMsgType::UBQUEUE).has_value();
    }
    // Of a new transaction without a fee.
    CUmbrixBroadcastTx Record()
    {
        const CTransaction paid = Payment({{SMALLEST, chain.script}});
        chain.Mine(1, {paid});
        CUmbrixBroadcastTx record;
        record.tx = chain.Spend(paid, 0);
        record.masternodeVin = CTxIn(mns[0].outpoint);
        record.sigTime = GetAdjustedTime();
        // Signed last, since the signature covers what was filled in above; a sigTime raised
        // afterwards spoils it. Every record names mns[0], so records made one after another
        // compete for the same permission.
        CMessageSigner::SignMessage(record.GetSignedText(), record.vchSig, mns[0].key);
        return record;
    }
    bool IsTaken(const CUmbrixBroadcastTx& record)
    {
        peer->Send(NetMsgType::UBTX, record);
        // No reply is read here, so the message has to be handled before the mempool is looked at.
        peer->Sync();
        return mempool.exists(record.tx.GetHash());
    }

    // A member of the derived class, so the connection is made after the node exists and is closed
    // before the node goes.
    const std::unique_ptr<TestPeer> peer = node.Connect();
};

TEST(MixingRecords, HaveTheFormThatPeersExpect)
{
    const std::string hash = std::string(63, '0') + "1";
    CUmbrixQueue queue(2, {uint256S(hash), 7}, 900, false);
    // The numbers follow each other without separators: denomination 2, time 900 and a 0 for not
    // ready make 29000.
    EXPECT_EQ(queue.GetSignedText(), "CTxIn(COutPoint(" + hash + ", 7), scriptSig=)29000");
    queue.vchSig = {0xAB};
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << queue;
    EXPECT_EQ(HexStr(stream.begin(), stream.end()),
              "0200000001" + std::string(62, '0') + "0700000000ffffffff84030000000000000001ab");

    CMutableTransaction collateral;
    collateral.nVersion = 1;
    stream.clear();
    // In the stream the collateral stands between inputs and outputs, although the constructor
    // takes it last: 00 for no inputs, ten bytes of an empty transaction, then the single output.
    stream << CUmbrixEntry({}, {CTxOut(1, CScript())}, collateral);
    EXPECT_EQ(HexStr(stream.begin(), stream.end()),
              "00"
              "01000000000000000000"
              "010100000000000000000000000000000000046b6f7661");
}

TEST_F(MixingRelayTest, AnAnnouncementIsCurrentAndItsMasternodesOwn)
{
    // The same signed text, read as another denomination in a far century.
    CUmbrixQueue misread = SignedQueue(mns[0], 12, false);
    // A digit moves from the denomination to the time. With the time 1700000000, both 12 and
    // 1700000000 or 1 and 21700000000 give 121700000000 before the final 0. The signature holds,
    // so the refusal has to come from the time.
    misread.nDenom = 1;
    misread.nTime = std::stoll("2" + std::to_string(misread.nTime));
    ASSERT_TRUE(misread.CheckSignature(mns[0].PubKey()));
    EXPECT_FALSE(IsPassedOn(misread));
    EXPECT_FALSE(IsPassedOn(SignedQueue(mns[0], 1, false, -31)));
    EXPECT_FALSE(IsPassedOn(SignedQueue(mns[0], 1, false, 31)));
    EXPECT_FALSE(IsPassedOn(SignedQueue(mns[0], 1, true)));
    EXPECT_FALSE(IsPassedOn(SignedQueue(mns.Make(), 1, false)));

    // Names mns[0] but is signed with the key of mns[1]. As mns[0] is accepted further down, a
    // refused announcement does not use up the turn of the masternode it names.
    CUmbrixQueue forged = SignedQueue(mns[1], 1, false, -30);
    forged.masternodeVin = CTxIn(mns[0].outpoint);
    EXPECT_FALSE(IsPassedOn(forged));
    EXPECT_TRUE(peer->TryReceive(NetMsgType::UBEG));
    EXPECT_TRUE(IsPassedOn(SignedQueue(mns[0], 1, false, -30)));
    EXPECT_TRUE(IsPassedOn(SignedQueue(mns[1], 1, false, 30)));
    EXPECT_EQ(mixwellClient.queues.Count(), 2);
}

TEST_F(MixingRelayTest, MasternodesTakeTurns)
{
    EXPECT_TRUE(IsPassedOn(SignedQueue(mns[0], 1, false)));
    EXPECT_TRUE(IsPassedOn(SignedQueue(mns[1], 1, false)));
    EXPECT_TRUE(IsPassedOn(SignedQueue(mns[2], 1, false)));
    // mns[1] and mns[2] have come between, but the first announcement of mns[0] is still current,
    // and another denomination does not help.
    EXPECT_FALSE(IsPassedOn(SignedQueue(mns[0], 2, false)));
    // Of ten, two others come between.
    SetMockTime(GetTime() + 31);
    // Since its last announcement mns[1] has seen just mns[2], while mns[0] has seen two others.
    // The one from mns[0] is then the second for mns[1], whose same request passes at the end.
    EXPECT_FALSE(IsPassedOn(SignedQueue(mns[1], 1, false)));
    EXPECT_TRUE(IsPassedOn(SignedQueue(mns[0], 2, false)));
    EXPECT_TRUE(IsPassedOn(SignedQueue(mns[1], 1, false)));
}

TEST_F(MixingRelayTest, OnlyATransactionThatIsTakenUsesThePermissionUp)
{
    const CUmbrixBroadcastTx old = Record(), next = Record(), oneTooMany = Record();
    chain.Mine(1, {old.tx});
    EXPECT_FALSE(IsTaken(old));
    CUmbrixBroadcastTx forged = next;
    ++forged.sigTime;
    EXPECT_FALSE(IsTaken(forged));
    EXPECT_TRUE(mempool.mapPrioritisation.empty());

    CUmbrixBroadcastTx padded = next;
    // The padding is outside the signed text and the transaction, so the signature holds and the
    // hash of next finds the record. What the node hands out must be free of the 100000 bytes.
    padded.masternodeVin.scriptSig << std::vector<unsigned char>(100000);
    EXPECT_TRUE(IsTaken(padded));
    peer->Send(NetMsgType::GETDATA, std::vector{CInv(MSG_UBTX, next.tx.GetHash())});
    EXPECT_EQ(peer->Receive<CUmbrixBroadcastTx>(NetMsgType::UBTX).masternodeVin,
              next.masternodeVin);
    EXPECT_FALSE(IsTaken(oneTooMany));
}

TEST_F(MixingRelayTest, RecordsGoWhenTheyAreDeepOrLost)
{
    const CUmbrixBroadcastTx mined = Record(), waiting = Record(), lost = Record();
    const CBlock block = chain.MakeBlock({mined.tx});
    ASSERT_TRUE(chain.Submit(block));
    ASSERT_TRUE(IsTaken(waiting));
    // Added directly, because over the network the first would be refused for being in a block and
    // the other would end up in the mempool.
    AddMixingBroadcast(mined);
    AddMixingBroadcast(lost);
    SyncMixingBroadcast(mined.tx, &block);
    // Each call runs the clean-up, so what one call removes is gone for the next and the order of
    // the calls matters.
    const auto left = [&](int depth) {
        CheckMixingBroadcasts(chainActive.Height() + depth);
        return std::vector{HaveMixingBroadcast(mined.tx.GetHash()),
                           HaveMixingBroadcast(waiting.tx.GetHash()),
                           HaveMixingBroadcast(lost.tx.GetHash())};
    };
    SetMockTime(GetTime() + 3600);
    // The block is the tip, so 24 is the last depth at which its record is kept and 25 the first
    // at which it goes. The lost one goes a second after the hour, while the mempool holds the
    // waiting one until it is cleared.
    EXPECT_EQ(left(24), (std::vector{true, true, true}));
    SetMockTime(GetTime() + 1);
    EXPECT_EQ(left(24), (std::vector{true, true, false}));
    EXPECT_EQ(left(25), (std::vector{false, true, false}));
    mempool.clear();
    EXPECT_EQ(left(25), (std::vector{false, false, false}));
    EXPECT_TRUE(mempool.mapPrioritisation.empty());
}
}  // namespace
