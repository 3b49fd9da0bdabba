// A peer played by the test, over a real connection.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "connections/connman.h"
#include "serialize/streams.h"
#include "support/testchain.h"
#include "util/scheduler.h"

struct PeerVersion {
    int32_t nVersion = 70210;
    uint64_t nServices = NODE_NETWORK;
    int64_t nTime = 0;  // 0: the right one
    uint64_t nNonce = 1234;
    std::string strSubVer = "/Test:1.0/";
    int32_t nStartingHeight = 0;
    bool fRelay = true;
};

// Every wait ends after a minute, with an exception.
class TestPeer
{
public:
    // Connects to a node that listens there.
    explicit TestPeer(const CService& node);
    // Takes over a connection that the node opened.
    explicit TestPeer(SOCKET s);
    ~TestPeer() { Disconnect(); }
    TestPeer(const TestPeer&) = delete;

    void SendVersion(const PeerVersion& version = {});
    // Sends our "version" and waits until the connection is complete.
    void Handshake(const PeerVersion& version = {});

    template <typename... Args>
    void Send(const std::string& command, const Args&... args)
    {
        CDataStream payload(SER_NETWORK, nStreamVersion);
        (void)(payload << ... << args);
        SendRaw(command, payload);
    }
    void SendRaw(const std::string& command, const CDataStream& payload)
    {
        SendBytes(Frame(command, payload));
    }
    // A whole message, for those that are sent again and again.
    static std::string Frame(const std::string& command, const CDataStream& payload);
    void SendBytes(const std::string& bytes);

    // The oldest message of that command which no call gave yet. Waits for it.
    CDataStream Receive(const std::string& command);
    template <typename T>
    T Receive(const std::string& command)
    {
        T value{};
        Receive(command) >> value;
        return value;
    }
    // Waits until everything sent so far was handled.
    void Sync();
    // Sync, and then the message if there was one.
    std::optional<CDataStream> TryReceive(const std::string& command);
    bool WaitForDisconnect();
    void Disconnect();

    uint16_t LocalPort() const;

private:
    using Message = std::pair<std::string, CDataStream>;

    // False at the end of the connection.
    bool ReadMessage();
    bool ReadBytes(void* target, size_t length);
    std::optional<CDataStream> Take(const std::string& command);

    SOCKET s;
    int nStreamVersion = 209;
    uint64_t nPing = 0;
    std::vector<Message> inbox;
};

// Waits on the loopback for connections of the node.
class TestListener
{
public:
    TestListener();
    ~TestListener() { CloseSocket(s); }
    std::unique_ptr<TestPeer> Accept();

    CService address;

private:
    SOCKET s;
};

// A node with a chain, a miner, a pool and peers: everything runs as in the program.
class TestNode
{
public:
    explicit TestNode(ServiceFlags services = ServiceFlags(NODE_NETWORK | NODE_BLOOM),
                      bool onDisk = false, int64_t age = 0);
    ~TestNode();

    // A peer that is connected. Transactions are announced to whitelisted ones without delay.
    std::unique_ptr<TestPeer> Connect(const PeerVersion& version = {}, bool fWhitelisted = false);
    // The node's side of the connection.
    CNodeRef NodeOf(const TestPeer& peer) const;
    int ScoreOf(const TestPeer& peer) const;

    TestChain chain;
    CConnman connman;
    CService address;
    CService addressForWhitelisted;

private:
    CScheduler scheduler;
    std::unique_ptr<class PeerLogicValidation> logic;
};

// Waits for what other threads do. False when it has not come true in a minute.
bool WaitUntil(const std::function<bool()>& condition);
