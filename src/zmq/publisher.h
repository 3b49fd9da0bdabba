// The topics that outside programs can subscribe to, and the publisher of one of them. The
// notification interface owns and guards the publishers.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "util/options.h"

class CDataStream;
class CZMQThread;
class uint256;

enum class ZMQEvent { block, transaction, transactionLock };
enum class ZMQBody { hash, bytes };

// Events are published in this order.
struct ZMQTopic {
    OptionOf<const char*> option;  // where it is published
    ZMQEvent event;
    ZMQBody body;

    // The option's name without "-zmqpub".
    std::string GetName() const { return std::string((*option).name.substr(7)); }
};
inline constexpr ZMQTopic zmqTopics[] = {
    {"-zmqpubhashblock", ZMQEvent::block, ZMQBody::hash},
    {"-zmqpubhashtx", ZMQEvent::transaction, ZMQBody::hash},
    {"-zmqpubhashtxlock", ZMQEvent::transactionLock, ZMQBody::hash},
    {"-zmqpubrawblock", ZMQEvent::block, ZMQBody::bytes},
    {"-zmqpubrawtx", ZMQEvent::transaction, ZMQBody::bytes},
    {"-zmqpubrawtxlock", ZMQEvent::transactionLock, ZMQBody::bytes},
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

    CZMQPublisher(const ZMQTopic& published, CZMQThread& worker)
        : topic(published), address(GetTextOption(published.option)), thread(worker)
    {
    }

    std::string GetType() const { return "pub" + topic.GetName(); }
    const std::string& GetAddress() const { return address; }
    ZMQEvent GetEvent() const { return topic.event; }

    bool Initialize(void* context);
    void Shutdown();

    // A message that cannot be made is left out, and the log says so.
    void Publish(const uint256& hash, const Serialize& serialize);

private:
    // Sends the topic, the body and the sequence number as one message.
    void SendMessage(std::string body);

    const ZMQTopic& topic;
    const std::string address;
    CZMQThread& thread;
    void* psocket = nullptr;
    uint32_t nSequenceNumber = 0;  // of the next message; by a gap subscribers see what they missed
};
