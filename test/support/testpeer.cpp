/*
 * Plays the other side of the network protocol over real sockets, and runs a node for it to talk
 * to. TestNode listens on two ports and starts the connection threads; Connect opens a TestPeer to
 * one of them and completes the handshake. A peer frames and sends messages, and keeps what it
 * reads in an inbox until a call asks for that command. Sync uses ping and pong to find out when
 * the node has caught up, and WaitUntil polls for effects that no message shows.
 */
#include "support/testpeer.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <chrono>
#include <cstring>
#include <stdexcept>
#include <thread>

#include "consensus/chainparams.h"
#include "crypto/hash.h"
#include "messages/peerlogic.h"
#include "messages/peerstate.h"
#include "util/args.h"
#include "util/endian.h"
#include "util/time.h"

namespace
{
// Limits each single recv of a peer, but the whole of a wait in WaitUntil.
constexpr std::chrono::seconds PATIENCE{60};

// Binds to a free port of the loopback, below those that other tests reserve (see ports.h).
CService Listen(CConnman& connman, bool fWhitelisted)
{
    // The start depends on the process, so that tests running side by side seldom compete: process
    // 23456 begins at 13456. Ports in use are passed over.
    for (uint16_t port = 10000 + getpid() % 10000;; ++port) {
        const CService address = LookupNumeric("127.0.0.1", port);
        std::string error;
        if (connman.BindListenPort(address, error, fWhitelisted)) return address;
        if (port == 65535) throw std::runtime_error("no free port: " + error);
    }
}
}  // namespace

TestPeer::TestPeer(SOCKET s) : s(s)
{
    const int on = 1;
    // Small messages leave at once instead of waiting to be joined with later ones.
    setsockopt(s, IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
}

TestPeer::TestPeer(const CService& node) : TestPeer(socket(AF_INET, SOCK_STREAM, 0))
{
    sockaddr_storage address;
    socklen_t length = sizeof(address);
    node.GetSockAddr(reinterpret_cast<sockaddr*>(&address), &length);
    if (connect(s, reinterpret_cast<sockaddr*>(&address), length) != 0) {
        // The other constructor has finished by now, so the destructor runs despite the exception
        // and closes the socket.
        throw std::runtime_error("cannot connect to the node");
    }
}

void TestPeer::SendVersion(const PeerVersion& version)
{
    const CAddress nobody(CService(), NODE_NETWORK);
    // GetTime follows the mocked clock of the TestChain, so the default agrees with the node's
    // time.
    Send("version", version.nVersion, version.nServices, version.nTime ? version.nTime : GetTime(),
         nobody, nobody, version.nNonce, version.strSubVer, version.nStartingHeight,
         version.fRelay);
}

void TestPeer::Handshake(const PeerVersion& version)
{
    SendVersion(version);
    Receive("version");
    Receive("verack");
    Send("verack");
    // Only now, as the messages of the handshake itself are exchanged in the initial version.
    nStreamVersion = version.nVersion;
    Receive("sendheaders");
    Sync();
}

std::string TestPeer::Frame(const std::string& command, const CDataStream& payload)
{
    CMessageHeader header(Params().MessageStart(), command, payload.size());
    // The checksum is the beginning of this hash, as many bytes as its field holds.
    const uint256 hash = Hash(payload.begin(), payload.end());
    memcpy(header.checksum, hash.begin(), sizeof(header.checksum));
    CDataStream message(SER_NETWORK, INIT_PROTO_VERSION);
    message << header << payload;
    return std::string(message.begin(), message.end());
}

// One send may take only part of the bytes, hence the loop. A failure is not reported, since the
// node may rightly have hung up; the next read shows it. MSG_NOSIGNAL keeps a closed connection
// from killing the test with SIGPIPE.
void TestPeer::SendBytes(const std::string& bytes)
{
    for (size_t sent = 0; sent < bytes.size();) {
        const ssize_t count = send(s, bytes.data() + sent, bytes.size() - sent, MSG_NOSIGNAL);
        if (count <= 0) return;
        sent += count;
    }
}

bool TestPeer::ReadBytes(void* target, size_t length)
{
    const timeval limit{PATIENCE.count(), 0};
    setsockopt(s, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof(limit));
    for (size_t done = 0; done < length;) {
        const ssize_t count = recv(s, static_cast<char*>(target) + done, length - done, 0);
        // Silence for the whole limit is an error, whereas a closed or reset connection below is
        // an answer that tests may expect.
        if (count < 0 && (errno == EAGAIN || errno == EWOULDBLOCK)) {
            throw std::runtime_error("the node says nothing");
        }
        if (count <= 0) return false;
        done += count;
    }
    return true;
}

// Reads the header for the size, then as many bytes of payload; for a size of zero that succeeds
// without touching the socket. A message cut off by the end of the connection is dropped.
bool TestPeer::ReadMessage()
{
    CDataStream bytes(SER_NETWORK, nStreamVersion);
    bytes.resize(CMessageHeader::HEADER_SIZE);
    if (!ReadBytes(bytes.data(), bytes.size())) return false;
    CMessageHeader header(Params().MessageStart());
    bytes >> header;
    CDataStream payload(SER_NETWORK, nStreamVersion);
    payload.resize(header.nMessageSize);
    if (!ReadBytes(payload.data(), payload.size())) return false;
    inbox.emplace_back(header.GetCommand(), std::move(payload));
    return true;
}

std::optional<CDataStream> TestPeer::Take(const std::string& command)
{
    const auto found = std::ranges::find_if(
        inbox, [&](const Message& message) { return message.first == command; });
    if (found == inbox.end()) return std::nullopt;
    // Moved out first, because erasing destroys the entry.
    CDataStream payload = std::move(found->second);
    inbox.erase(found);
    return payload;
}

// Looks in the inbox before reading. Messages of other commands that arrive meanwhile stay there
// in their order for later calls.
CDataStream TestPeer::Receive(const std::string& command)
{
    while (true) {
        if (auto payload = Take(command)) return *payload;
        if (!ReadMessage()) throw std::runtime_error("disconnected in place of " + command);
    }
}

void TestPeer::Sync()
{
    // The node handles a peer's messages in order, so the pong with this number comes after all
    // that was sent earlier. Pongs with other numbers are skipped.
    Send("ping", ++nPing);
    while (Receive<uint64_t>("pong") != nPing) continue;
}

std::optional<CDataStream> TestPeer::TryReceive(const std::string& command)
{
    Sync();
    // Whatever the node sent before the pong is in the inbox by now, so there is no need to wait.
    return Take(command);
}

// Gives true or throws when the node stays silent too long. What is read on the way remains in the
// inbox.
bool TestPeer::WaitForDisconnect()
{
    while (ReadMessage()) continue;
    return true;
}

void TestPeer::Disconnect()
{
    // Both a test and the destructor may call this, so the socket is looked at first.
    if (s != INVALID_SOCKET) CloseSocket(s);
}

uint16_t TestPeer::LocalPort() const
{
    sockaddr_in address{};
    socklen_t length = sizeof(address);
    getsockname(s, reinterpret_cast<sockaddr*>(&address), &length);
    return ntohs(address.sin_port);
}

TestListener::TestListener() : s(socket(AF_INET, SOCK_STREAM, 0))
{
    sockaddr_in any{};
    any.sin_family = AF_INET;
    any.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    auto* bound = reinterpret_cast<sockaddr*>(&any);
    socklen_t length = sizeof(any);
    // Port zero lets the system choose; getsockname then writes the chosen port back, so it must
    // come after bind and before the address is stored.
    if (bind(s, bound, length) != 0 || listen(s, 5) != 0 || getsockname(s, bound, &length) != 0) {
        throw std::runtime_error("cannot listen");
    }
    address.SetSockAddr(bound);
}

std::unique_ptr<TestPeer> TestListener::Accept()
{
    // The new peer owns the accepted socket and closes it.
    return std::make_unique<TestPeer>(accept(s, nullptr, nullptr));
}

// The chain is the first member, so parameters and chain state are ready before anything here uses
// them.
TestNode::TestNode(ServiceFlags services, bool onDisk, int64_t age) : chain(onDisk, age)
{
    SetArg("-dnsseed", "0");
    address = Listen(connman, false);
    addressForWhitelisted = Listen(connman, true);
    logic = std::make_unique<PeerLogicValidation>(&connman);
    // The receivers are registered before Start, so that the first connection already finds them.
    RegisterValidationInterface(logic.get());
    RegisterNodeSignals(GetNodeSignals());
    std::string error;
    connman.Start(scheduler, error,
                  {.nLocalServices = services,
                   .nRelevantServices = NODE_NETWORK,
                   .nMaxConnections = 125,
                   .nMaxOutbound = 8,
                   .nMaxFeeler = 1,
                   .nBestHeight = 0,
                   .nSendBufferMaxSize = 1000000,
                   .nReceiveFloodSize = 5000000});
}

TestNode::~TestNode()
{
    UnregisterValidationInterface(logic.get());
    connman.Interrupt();
    // Waits for the threads, which Interrupt has told to end. The node signals stay registered
    // until then, because closing connections still uses them.
    connman.Stop();
    UnregisterNodeSignals(GetNodeSignals());
}

std::unique_ptr<TestPeer> TestNode::Connect(const PeerVersion& version, bool fWhitelisted)
{
    auto peer = std::make_unique<TestPeer>(fWhitelisted ? addressForWhitelisted : address);
    peer->Handshake(version);
    return peer;
}

// The port of the peer's end identifies the connection. The node accepts in a thread of its own
// and may not have it listed yet, hence the wait.
CNodeRef TestNode::NodeOf(const TestPeer& peer) const
{
    CNodeRef found;
    WaitUntil([&] {
        for (CNodeRef& node : connman.CopyNodeVector()) {
            if (node->addr.GetPort() == peer.LocalPort()) found = std::move(node);
        }
        return found != nullptr;
    });
    if (!found) throw std::runtime_error("the node does not know the peer");
    return found;
}

int TestNode::ScoreOf(const TestPeer& peer) const
{
    CNodeStateStats stats;
    GetNodeStateStats(NodeOf(peer)->id, stats);
    return stats.nMisbehavior;
}

bool WaitUntil(const std::function<bool()>& condition)
{
    const auto end = std::chrono::steady_clock::now() + PATIENCE;
    while (!condition()) {
        // Looked at only after the condition has failed, so a condition that holds at the start
        // succeeds without sleeping.
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}
