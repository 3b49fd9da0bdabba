#include "fixture.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <cstring>

#include "crypto/hash.h"
#include "support/ports.h"
#include "util/endian.h"

namespace
{
SOCKET TcpSocket()
{
    const SOCKET s = socket(AF_INET, SOCK_STREAM, 0);
    const timeval limit{60, 0};
    setsockopt(s, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof(limit));
    return s;
}
}  // namespace

RawSocket::RawSocket(const CService& to) : s(TcpSocket())
{
    sockaddr_storage address;
    socklen_t length = sizeof(address);
    EXPECT_TRUE(to.GetSockAddr(reinterpret_cast<sockaddr*>(&address), &length));
    EXPECT_EQ(connect(s, reinterpret_cast<sockaddr*>(&address), length), 0);
}

void RawSocket::Send(const std::string& bytes)
{
    for (size_t sent = 0; sent < bytes.size();) {
        const ssize_t count = send(s, bytes.data() + sent, bytes.size() - sent, MSG_NOSIGNAL);
        if (count <= 0) return;
        sent += count;
    }
}

std::string RawSocket::Receive(size_t count)
{
    std::string bytes(count, '\0');
    const ssize_t nRead = recv(s, bytes.data(), count, MSG_WAITALL);
    bytes.resize(std::max<ssize_t>(nRead, 0));
    return bytes;
}

void RawSocket::Close()
{
    if (s != INVALID_SOCKET) CloseSocket(s);
}

Listener::Listener() : s(TcpSocket())
{
    sockaddr_in any{};
    any.sin_family = AF_INET;
    any.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    auto* address = reinterpret_cast<sockaddr*>(&any);
    socklen_t length = sizeof(any);
    EXPECT_EQ(bind(s, address, length), 0);
    EXPECT_EQ(listen(s, 5), 0);
    EXPECT_EQ(getsockname(s, address, &length), 0);
    service.SetSockAddr(address);
}

SOCKET Listener::Accept()
{
    return accept(s, nullptr, nullptr);
}

std::string Frame(const std::string& command, const std::string& payload)
{
    CMessageHeader header(Params().MessageStart(), command, payload.size());
    const uint256 hash = Hash(payload.begin(), payload.end());
    memcpy(header.checksum, hash.begin(), sizeof(header.checksum));
    CDataStream stream(SER_NETWORK, INIT_PROTO_VERSION);
    stream << header;
    return std::string(stream.begin(), stream.end()) + payload;
}

CService FreeService()
{
    return LookupNumeric("127.0.0.1", FreePort());
}

ConnectionTest::ConnectionTest()
{
    SelectParams(CBaseChainParams::REGTEST);
    SetArg("-dnsseed", "0");
    GetNodeSignals().handler = this;
}

ConnectionTest::~ConnectionTest()
{
    GetNodeSignals().handler = nullptr;
}

CConnman::Options ConnectionTest::DefaultOptions()
{
    return {.nLocalServices = NODE_NETWORK,
            .nRelevantServices = NODE_NETWORK,
            .nMaxConnections = 125,
            .nMaxOutbound = 8,
            .nMaxFeeler = 1,
            .nBestHeight = 77,
            .nSendBufferMaxSize = 1000000,
            .nReceiveFloodSize = 5000000};
}

std::unique_ptr<CConnman> ConnectionTest::StartManager(const CService& listen,
                                                       CConnman::Options options, bool fWhitelisted)
{
    auto connman = std::make_unique<CConnman>();
    std::string error;
    if (listen.IsValid()) {
        EXPECT_TRUE(connman->BindListenPort(listen, error, fWhitelisted)) << error;
    }
    EXPECT_TRUE(connman->Start(scheduler, error, options)) << error;
    return connman;
}

std::string ConnectionTest::ReceivedPayload(CConnman& by, const std::string& command)
{
    std::lock_guard lock(mutex);
    const auto found = received.find({&by, command});
    return found == received.end() ? "" : found->second;
}

CNodeRef ConnectionTest::OnlyPeer(CConnman& connman)
{
    if (!Eventually([&] { return connman.GetNodeCount(CConnman::CONNECTIONS_ALL) == 1; })) {
        throw std::runtime_error("there is not exactly one peer");
    }
    return std::move(connman.CopyNodeVector().front());
}

bool ConnectionTest::ProcessMessages(CNode* node, CConnman& connman, std::atomic<bool>& fInterrupt)
{
    if (!fHandleMessages) return false;
    bool fMore;
    if (const auto msg = node->TakeMessage(connman.GetReceiveFloodSize(), fMore)) {
        std::lock_guard lock(mutex);
        received[{&connman, msg->hdr.GetCommand()}].assign(msg->vRecv.begin(), msg->vRecv.end());
    }
    return fMore;
}

bool ConnectionTest::SendMessages(CNode* node, CConnman& connman, std::atomic<bool>& fInterrupt)
{
    if (onSendMessages) onSendMessages(node, connman);
    return true;
}

void ConnectionTest::InitializeNode(CNode* node, CConnman& connman)
{
    ++nInitialized;
}

void ConnectionTest::FinalizeNode(NodeId id, bool& fUpdateConnectionTime)
{
    ++nFinalized;
}
