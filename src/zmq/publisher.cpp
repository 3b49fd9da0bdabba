#include "zmq/publisher.h"

#include <zmq.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <iterator>
#include <map>
#include <string_view>

#include "serialize/streams.h"
#include "util/endian.h"
#include "util/log.h"
#include "util/uint256.h"

namespace
{
// One entry for each publisher that holds a socket.
std::multimap<std::string, CZMQPublisher*> mapAddressPublishers;

bool SendFrame(void* socket, std::string_view bytes, int flags)
{
    zmq_msg_t frame;
    if (zmq_msg_init_size(&frame, bytes.size()) != 0) {
        zmqError("Unable to initialize ZMQ msg");
        return false;
    }
    std::memcpy(zmq_msg_data(&frame), bytes.data(), bytes.size());
    if (zmq_msg_send(&frame, socket, flags) == -1) {
        zmqError("Unable to send ZMQ msg");
        zmq_msg_close(&frame);
        return false;
    }
    return true;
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
        void* const socket = zmq_socket(context, ZMQ_PUB);
        if (!socket) {
            zmqError("Failed to create socket");
            return false;
        }
        if (zmq_bind(socket, address.c_str()) != 0) {
            const int reason = errno;
            zmqError("Failed to bind address");
            zmq_close(socket);
            errno = reason;
            return false;
        }
        psocket = socket;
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
        const int linger = 0;
        zmq_setsockopt(psocket, ZMQ_LINGER, &linger, sizeof(linger));
        zmq_close(psocket);
    }
    psocket = nullptr;
}

bool CZMQPublisher::SendMessage(std::string_view body)
{
    std::string sequence(sizeof(nSequenceNumber), '\0');
    WriteLE(sequence.data(), nSequenceNumber);
    const bool sent = SendFrame(psocket, topic.GetName(), ZMQ_SNDMORE) &&
                      SendFrame(psocket, body, ZMQ_SNDMORE) && SendFrame(psocket, sequence, 0);
    if (sent) ++nSequenceNumber;
    return sent;
}

bool CZMQPublisher::Publish(const uint256& hash, const Serialize& serialize)
{
    LogPrintCategory("zmq", "zmq: Publish %s %s\n", topic.GetName(), hash.GetHex());
    if (topic.body == ZMQBody::hash) {
        // In the byte order of its text.
        return SendMessage(std::string(std::make_reverse_iterator(hash.end()),
                                       std::make_reverse_iterator(hash.begin())));
    }
    const std::optional<CDataStream> bytes = serialize();
    return bytes && SendMessage({bytes->data(), bytes->size()});
}
