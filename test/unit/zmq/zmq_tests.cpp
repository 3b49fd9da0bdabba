/*
 * Checks what goes out over ZeroMQ when blocks and transactions are announced: topics, contents,
 * order and numbering. A test sets one option per topic, creates the interface from them, then
 * calls its handlers directly or registers it to hear the chain's own events. The messages come
 * back through a subscribing socket in the same process. That socket has to be connected, and its
 * early messages drained, before anything that counts is sent.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <zmq.h>

#include <algorithm>
#include <future>
#include <string>
#include <thread>
#include <vector>

#include "chain/blockindex.h"
#include "chain/chain.h"
#include "log_capture.h"
#include "primitives/block.h"
#include "serialize/streams.h"
#include "support/testchain.h"
#include "util/args.h"
#include "util/endian.h"
#include "util/paths.h"
#include "util/strencodings.h"
#include "util/sync.h"
#include "zmq/interface.h"
#include "zmq/publisher.h"
#include "zmq/thread.h"

namespace
{
// The number at the end of a message.
uint32_t Sequence(const std::vector<std::string>& message)
{
    // Anything but three frames with a four-byte last one gives 4294967295, so an empty message
    // from a timeout does not pass for an early number.
    return message.size() == 3 && message[2].size() == 4 ? ReadLE<uint32_t>(message[2].data()) : -1;
}

class Subscriber
{
public:
    // Options come before the connect, because the queue limit applies only to connections made
    // after it is set. The socket needs the context, so the order of the two members matters.
    explicit Subscriber(const std::string& address) : socket(zmq_socket(context, ZMQ_SUB))
    {
        const int patience = 60000;
        // In milliseconds: a message that never comes fails the test after a minute instead of
        // hanging it.
        zmq_setsockopt(socket, ZMQ_RCVTIMEO, &patience, sizeof(patience));
        // A SUB socket drops everything until it subscribes; a prefix of length 0 matches every
        // topic.
        zmq_setsockopt(socket, ZMQ_SUBSCRIBE, "", 0);
        const int few = 10;
        zmq_setsockopt(socket, ZMQ_RCVHWM, &few, sizeof(few));
        zmq_connect(socket, address.c_str());
    }
    ~Subscriber()
    {
        // Terminating a context blocks until its sockets are closed, so this has to come first.
        zmq_close(socket);
        zmq_ctx_term(context);
    }

    // Messages sent before the library has connected both ends are lost. Gives the number of those
    // that it took until one came.
    template <typename Publish>
    uint32_t AwaitMessage(const Publish& publish)
    {
        zmq_pollitem_t item{socket, 0, ZMQ_POLLIN, 0};
        uint32_t sent = 0;
        do {
            publish();
            ++sent;
        } while (zmq_poll(&item, 1, 20) == 0);
        return sent;
    }
    // `publish` sends one message on each of two topics, and both arrive from here on.
    template <typename Publish>
    void AwaitConnection(const Publish& publish)
    {
        // Numbers start at 0 on each topic, so neither topic may have been used before. If the
        // third call is the first to be heard, 0 to 2 are used up and the extra call below carries
        // 3 on both topics. Everything read before those two is leftover and is dropped.
        const uint32_t sent = AwaitMessage(publish);
        // Both of these arrive, behind all others.
        publish();
        for (int left = 2; left > 0;) {
            const std::vector<std::string> message = Receive();
            // A fatal assertion leaves only this function, not the test that called it.
            ASSERT_FALSE(message.empty());
            if (Sequence(message) == sent) --left;
        }
    }

    // The frames of the next message; empty when none comes.
    std::vector<std::string> Receive()
    {
        std::vector<std::string> frames;
        int more = 1;
        while (more) {
            zmq_msg_t frame;
            zmq_msg_init(&frame);
            if (zmq_msg_recv(&frame, socket, 0) == -1) return {};
            // The size is passed along because binary frames may contain zero bytes.
            frames.emplace_back(static_cast<char*>(zmq_msg_data(&frame)), zmq_msg_size(&frame));
            more = zmq_msg_more(&frame);
            zmq_msg_close(&frame);
        }
        return frames;
    }

private:
    void* context = zmq_ctx_new();
    void* socket;
};

class ZMQTest : public ChainTest
{
protected:
    ~ZMQTest()
    {
        // Options outlive the test that set them, and another test expects to start with none.
        for (const char* name : {"-zmqpubhashblock", "-zmqpubrawblock", "-zmqpubhashtx",
                                 "-zmqpubrawtx", "-zmqpubhashtxlock", "-zmqpubrawtxlock"}) {
            EraseArg(name);
        }
    }
    const std::string address = "ipc://" + (GetDataDir() / "zmq").string();
    const CBlock mined{};  // where no block matters
};

std::string Bytes(const std::string& hex)
{
    // Messages carry hashes as raw bytes, not as text: "0aff" becomes two bytes. GetHex prints a
    // hash in reverse of its order in memory, so that is the order expected in the frame.
    const auto bytes = ParseHex(hex);
    return {bytes.begin(), bytes.end()};
}

template <typename T>
std::string NetworkForm(const T& value)
{
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << value;
    return {stream.begin(), stream.end()};
}

TEST_F(ZMQTest, PublishersOfOneAddressShareItsSocketAndCountAlone)
{
    for (const char* name : {"-zmqpubhashblock", "-zmqpubrawblock", "-zmqpubhashtx", "-zmqpubrawtx",
                             "-zmqpubhashtxlock", "-zmqpubrawtxlock"}) {
        SetArg(name, address);
    }
    const auto interface = CZMQNotificationInterface::CreateWithArguments();
    ASSERT_TRUE(interface);
    const CBlockIndex* tip = chain.Mine();
    const CTransaction tx = chain.Coinbase(1);
    Subscriber subscriber(address);
    subscriber.AwaitConnection([&] { interface->NotifyTransactionLock(tx); });

    // Neither of these two calls may send anything. If this one did, its hashblock and rawblock
    // would be taken for those of the first round, and another hashblock would turn up where
    // hashtx is expected.
    interface->UpdatedBlockTip(tip, tip->pprev, true);  // initial download
    interface->UpdatedBlockTip(tip, tip, false);        // only disconnected blocks
    const std::string blockHash = Bytes(tip->GetBlockHash().GetHex());
    const std::string txHash = Bytes(tx.GetHash().GetHex());
    // The block and transaction topics count 0 and 1 here although the lock topics are already
    // further on, so the counters are separate.
    for (unsigned n = 0; n < 2; ++n) {
        interface->UpdatedBlockTip(tip, tip->pprev, false);
        interface->SyncTransaction(tx, &mined);
        auto message = subscriber.Receive();
        EXPECT_THAT(message, testing::ElementsAre("hashblock", blockHash, testing::_));
        EXPECT_EQ(Sequence(message), n);

        message = subscriber.Receive();
        EXPECT_EQ(message.at(0), "rawblock");
        CBlock block;
        CDataStream(message.at(1).begin(), message.at(1).end(), SER_NETWORK, PROTOCOL_VERSION) >>
            block;
        EXPECT_EQ(block.GetHash(), tip->GetBlockHash());
        EXPECT_EQ(Sequence(message), n);

        message = subscriber.Receive();
        EXPECT_THAT(message, testing::ElementsAre("hashtx", txHash, testing::_));
        message = subscriber.Receive();
        EXPECT_THAT(message, testing::ElementsAre("rawtx", NetworkForm(tx), testing::_));
        EXPECT_EQ(Sequence(message), n);
    }
    interface->NotifyTransactionLock(tx);
    EXPECT_EQ(subscriber.Receive().at(0), "hashtxlock");
    EXPECT_EQ(subscriber.Receive().at(0), "rawtxlock");
}

TEST_F(ZMQTest, APaymentIsNotAnnouncedAgainWhenABlockRulesItOut)
{
    SetArg("-zmqpubhashtx", address);
    SetArg("-zmqpubhashtxlock", address);
    const auto interface = CZMQNotificationInterface::CreateWithArguments();
    ASSERT_TRUE(interface);
    // The first coinbase must be buried deep enough for Send to accept a payment from it.
    chain.Mine(101);
    Subscriber subscriber(address);
    subscriber.AwaitConnection([&] {
        interface->SyncTransaction(chain.Coinbase(1), &mined);
        interface->NotifyTransactionLock(chain.Coinbase(1));
    });
    // Registered only now, so that the blocks mined above are not announced.
    RegisterValidationInterface(interface.get());
    const CTransaction payment = chain.Spend(chain.Coinbase(1));
    const CTransaction rival = chain.Spend(chain.Coinbase(1), 200000);
    ASSERT_TRUE(chain.Send(payment)) << chain.RejectReason();
    const CBlockIndex* block = chain.Mine(1, {rival});
    UnregisterValidationInterface(interface.get());
    // The payment is announced when it is accepted, then the block's own transactions in order. A
    // repeat of the payment ahead of them would take the coinbase's place.
    for (const CTransaction& tx : {payment, chain.Coinbase(block->nHeight), rival}) {
        EXPECT_EQ(subscriber.Receive().at(1), Bytes(tx.GetHash().GetHex()));
    }
}

TEST_F(ZMQTest, ABlockThatCannotBeReadIsLeftOut)
{
    SetArg("-zmqpubhashblock", address);
    SetArg("-zmqpubrawblock", address);
    const auto interface = CZMQNotificationInterface::CreateWithArguments();
    ASSERT_TRUE(interface);
    const CBlockIndex* tip = chain.Mine();
    Subscriber subscriber(address);
    subscriber.AwaitConnection([&] { interface->UpdatedBlockTip(tip, tip->pprev, false); });

    const CBlockIndex unreadable(uint256S("1234"));
    // The hash needs no block data, so hashblock still goes out.
    const std::string log = LogOf([&] { interface->UpdatedBlockTip(&unreadable, nullptr, false); });
    EXPECT_THAT(log, testing::HasSubstr("of rawblock is left out"));
    const std::vector<std::string> heard = subscriber.Receive();
    EXPECT_EQ(heard.at(0), "hashblock");
    interface->UpdatedBlockTip(tip, tip->pprev, false);
    for (const char* topic : {"hashblock", "rawblock"}) {
        const std::vector<std::string> next = subscriber.Receive();
        EXPECT_EQ(next.at(0), topic);
        // The lost rawblock used up its number. If hashblock was heard with 4, both topics
        // continue with 5, and a rawblock listener sees 4 missing.
        EXPECT_EQ(Sequence(next), Sequence(heard) + 1) << "the gap shows what is missing";
    }
}

TEST(ZMQThread, NobodyWaitsForAMessage)
{
    CZMQThread thread;
    std::promise<void> end;
    int sent = 0;
    // Holds the thread until the promise is kept. If Post waited for its task, set_value would
    // never be reached.
    thread.Post([busy = end.get_future().share()] { busy.wait(); });
    thread.Post([&] { ++sent; });
    end.set_value();
    // Run returns after the tasks posted before it, so the count can be read here.
    thread.Run([] {});
    EXPECT_EQ(sent, 1);
}

TEST_F(ZMQTest, OptionsThatCannotWorkGiveNoInterface)
{
    EXPECT_FALSE(CZMQNotificationInterface::CreateWithArguments()) << "no option";
    SetArg("-zmqpubhashblock", address);
    // One bad option is enough to refuse the whole interface, even with a good one beside it.
    SetArg("-zmqpubrawtx", "nonsense");
    EXPECT_FALSE(CZMQNotificationInterface::CreateWithArguments());
    EraseArg("-zmqpubrawtx");
    EXPECT_TRUE(CZMQNotificationInterface::CreateWithArguments()) << "the address is free again";
}

// There is nothing to compare: the test passes by finishing. One thread announces while holding
// cs_main, the other announces blocks without it. Were a publisher's lock held while waiting for
// cs_main, each could wait for the other forever.
TEST_F(ZMQTest, BlocksAndTransactionsFromSeveralThreadsDoNotBlockEachOther)
{
    SetArg("-zmqpubrawblock", address);
    SetArg("-zmqpubhashtx", address);
    const auto interface = CZMQNotificationInterface::CreateWithArguments();
    ASSERT_TRUE(interface);
    const CBlockIndex* tip = chain.Mine();
    const CTransaction tx = chain.Coinbase(1);
    std::thread pool([&] {
        for (int i = 0; i < 3000; ++i) {
            LOCK(cs_main);
            interface->SyncTransaction(tx, &mined);
        }
    });
    for (int i = 0; i < 1000; ++i) interface->UpdatedBlockTip(tip, tip->pprev, false);
    pool.join();
}
}  // namespace
