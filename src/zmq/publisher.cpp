#include "zmq/publisher.h"

#include <zmq.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <iterator>
#include <map>
#include <string_view>
#include <utility>

#include "serialize/streams.h"
#include "util/endian.h"
#include "util/log.h"
#include "util/uint256.h"
#include "zmq/thread.h"

namespace
{
// One entry for each publisher that holds a socket.
std::multimap<std::string, CZMQPublisher*> mapAddressPublishers;

// All frames or none: the next message would be taken for the rest of half a message. When memory
// is short subscribers miss a number.
void SendFrames(void* socket, const std::array<std::string_view, 3>& frames)
{
    std::array<zmq_msg_t, 3> messages;
    for (size_t i = 0; i < frames.size(); ++i) {
        if (zmq_msg_init_size(&messages[i], frames[i].size()) != 0) {
            while (i > 0) zmq_msg_close(&messages[--i]);
            return;
        }
        std::memcpy(zmq_msg_data(&messages[i]), frames[i].data(), frames[i].size());
    }
    bool sent = true;
    for (zmq_msg_t& message : messages) {
        const int flags = &message == &messages.back() ? 0 : ZMQ_SNDMORE;
        sent = sent && zmq_msg_send(&message, socket, flags) != -1;
        if (!sent) zmq_msg_close(&message);
    }
}
}  // namespace

void zmqError(const char* message)
{
    LogPrintCategory("zmq", "zmq: Error: %s, errno=%s\n", message, zmq_strerror(errno));
}

bool CZMQPublisher::Initialize(void* context)
{
    const auto sharing = mapAddressPublishers.find(address);
    if (sharing != mapAddressPublishers.end()) {
        LogPrintCategory("zmq", "zmq: Reusing socket for address %s\n", address);
        psocket = sharing->second->psocket;
    } else {
        const char* problem = nullptr;
        thread.Run([&] {
            psocket = zmq_socket(context, ZMQ_PUB);
            if (!psocket) {
                problem = "Failed to create socket";
            } else if (zmq_bind(psocket, address.c_str()) != 0) {
                problem = "Failed to bind address";
                const int reason = errno;
                zmq_close(std::exchange(psocket, nullptr));
                errno = reason;
            }
        });
        if (problem) {
            zmqError(problem);
            return false;
        }
    }
    mapAddressPublishers.emplace(address, this);
    return true;
}

void CZMQPublisher::Shutdown()
{
    if (!psocket) return;
    const auto [first, last] = mapAddressPublishers.equal_range(address);
    const bool shared = std::distance(first, last) > 1;
    mapAddressPublishers.erase(
        std::find_if(first, last, [this](const auto& entry) { return entry.second == this; }));
    if (!shared) {
        LogPrintCategory("zmq", "Close socket at address %s\n", address);
        thread.Run([this] {
            const int linger = 0;
            zmq_setsockopt(psocket, ZMQ_LINGER, &linger, sizeof(linger));
            zmq_close(psocket);
        });
    }
    psocket = nullptr;
}

void CZMQPublisher::SendMessage(std::string body)
{
    std::string sequence(sizeof(nSequenceNumber), '\0');
    WriteLE(sequence.data(), nSequenceNumber);
    // A block has thousands of messages, and validation waits for none of them.
    thread.Post([socket = psocket, name = topic.GetName(), body = std::move(body), sequence] {
        SendFrames(socket, {name, body, sequence});
    });
}

void CZMQPublisher::Publish(const uint256& hash, const Serialize& serialize)
{
    LogPrintCategory("zmq", "zmq: Publish %s %s\n", topic.GetName(), hash.GetHex());
    if (topic.body == ZMQBody::hash) {
        // In the byte order of its text.
        SendMessage(std::string(std::make_reverse_iterator(hash.end()),
                                std::make_reverse_iterator(hash.begin())));
    } else if (const std::optional<CDataStream> bytes = serialize()) {
        SendMessage(std::string(bytes->data(), bytes->size()));
    } else {
        LogPrintMessage("zmq: Message %u of %s is left out: %s cannot be read\n", nSequenceNumber,
                        topic.GetName(), hash.GetHex());
    }
    ++nSequenceNumber;
}
