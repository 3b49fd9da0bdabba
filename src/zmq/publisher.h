// The topics that outside programs can subscribe to, and the publisher of one of them. The
// notification interface owns and guards the publishers.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>

class CDataStream;
class uint256;

enum class ZMQEvent { block, transaction, transactionLock };
enum class ZMQBody { hash, bytes };

// Each has an option of its own, "-zmqpub" and the name. Events are published in this order.
struct ZMQTopic {
    const char* name;
    ZMQEvent event;
    ZMQBody body;
};
inline constexpr ZMQTopic zmqTopics[] = {
    {"hashblock", ZMQEvent::block, ZMQBody::hash},
    {"hashtx", ZMQEvent::transaction, ZMQBody::hash},
    {"hashtxlock", ZMQEvent::transactionLock, ZMQBody::hash},
    {"rawblock", ZMQEvent::block, ZMQBody::bytes},
    {"rawtx", ZMQEvent::transaction, ZMQBody::bytes},
    {"rawtxlock", ZMQEvent::transactionLock, ZMQBody::bytes},
};

// Logs a failure of the ZeroMQ library with its reason.
void zmqError(const char* message);

// Publishers with the same address share one socket, which the last of them closes. Each is
// destroyed only after Shutdown.
class CZMQPublisher
{
public:
    // A block or a transaction in its network form; nothing when it cannot be read.
    using Serialize = std::function<std::optional<CDataStream>()>;

    CZMQPublisher(const ZMQTopic& published, const std::string& endpoint)
        : topic(published), address(endpoint)
    {
    }

    std::string GetType() const { return std::string("pub") + topic.name; }
    const std::string& GetAddress() const { return address; }
    ZMQEvent GetEvent() const { return topic.event; }

    // After a failure errno has the reason.
    bool Initialize(void* context);
    void Shutdown();

    // False when the publisher no longer works.
    bool Publish(const uint256& hash, const Serialize& serialize);

private:
    // Sends the topic, the body and the sequence number as one message.
    bool SendMessage(const void* data, size_t size);

    const ZMQTopic& topic;
    const std::string address;
    void* psocket = nullptr;
    uint32_t nSequenceNumber = 0;  // messages sent so far
};
