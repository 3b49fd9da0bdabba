#include "zmq/notifier.h"

#include <zmq.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <map>

#include "chain/blockindex.h"
#include "consensus/chainparams.h"
#include "primitives/block.h"
#include "serialize/streams.h"
#include "util/endian.h"
#include "util/log.h"
#include "validation/disk/blockfiles.h"

namespace
{
// One entry for each publisher that holds a socket.
std::multimap<std::string, CZMQAbstractPublishNotifier*> mapAddressPublishers;

bool SendFrame(void* socket, const void* data, size_t size, int flags)
{
    zmq_msg_t frame;
    if (zmq_msg_init_size(&frame, size) != 0) {
        zmqError("Unable to initialize ZMQ msg");
        return false;
    }
    std::memcpy(zmq_msg_data(&frame), data, size);
    if (zmq_msg_send(&frame, socket, flags) == -1) {
        zmqError("Unable to send ZMQ msg");
        zmq_msg_close(&frame);
        return false;
    }
    return true;
}

// The hash in the byte order of its text.
uint256 Reversed(uint256 hash)
{
    std::reverse(hash.begin(), hash.end());
    return hash;
}

template <typename T>
CDataStream Serialized(const T& value)
{
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << value;
    return stream;
}
}  // namespace

void zmqError(const char* message)
{
    LogPrintCategory("zmq", "zmq: Error: %s, errno=%s\n", message, zmq_strerror(errno));
}

bool CZMQAbstractPublishNotifier::Initialize(void* context)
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

void CZMQAbstractPublishNotifier::Shutdown()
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

bool CZMQAbstractPublishNotifier::SendMessage(const char* command, const void* data, size_t size)
{
    unsigned char sequence[sizeof(nSequenceNumber)];
    WriteLE(sequence, nSequenceNumber);
    const bool sent = SendFrame(psocket, command, std::strlen(command), ZMQ_SNDMORE) &&
                      SendFrame(psocket, data, size, ZMQ_SNDMORE) &&
                      SendFrame(psocket, sequence, sizeof(sequence), 0);
    if (sent) ++nSequenceNumber;
    return sent;
}

bool CZMQPublishHashBlockNotifier::NotifyBlock(const CBlockIndex* index)
{
    const uint256 hash = index->GetBlockHash();
    LogPrintCategory("zmq", "zmq: Publish hashblock %s\n", hash.GetHex());
    return SendMessage("hashblock", Reversed(hash).data, hash.size());
}

bool CZMQPublishHashTransactionNotifier::NotifyTransaction(const CTransaction& tx)
{
    const uint256 hash = tx.GetHash();
    LogPrintCategory("zmq", "zmq: Publish hashtx %s\n", hash.GetHex());
    return SendMessage("hashtx", Reversed(hash).data, hash.size());
}

bool CZMQPublishHashTransactionLockNotifier::NotifyTransactionLock(const CTransaction& tx)
{
    const uint256 hash = tx.GetHash();
    LogPrintCategory("zmq", "zmq: Publish hashtxlock %s\n", hash.GetHex());
    return SendMessage("hashtxlock", Reversed(hash).data, hash.size());
}

bool CZMQPublishRawBlockNotifier::NotifyBlock(const CBlockIndex* index)
{
    LogPrintCategory("zmq", "zmq: Publish rawblock %s\n", index->GetBlockHash().GetHex());
    CBlock block;
    if (!ReadBlockFromDisk(block, index, Params().GetConsensus())) {
        zmqError("Can't read block from disk");
        return false;
    }
    const CDataStream bytes = Serialized(block);
    return SendMessage("rawblock", bytes.data(), bytes.size());
}

bool CZMQPublishRawTransactionNotifier::NotifyTransaction(const CTransaction& tx)
{
    LogPrintCategory("zmq", "zmq: Publish rawtx %s\n", tx.GetHash().GetHex());
    const CDataStream bytes = Serialized(tx);
    return SendMessage("rawtx", bytes.data(), bytes.size());
}

bool CZMQPublishRawTransactionLockNotifier::NotifyTransactionLock(const CTransaction& tx)
{
    LogPrintCategory("zmq", "zmq: Publish rawtxlock %s\n", tx.GetHash().GetHex());
    const CDataStream bytes = Serialized(tx);
    return SendMessage("rawtxlock", bytes.data(), bytes.size());
}
