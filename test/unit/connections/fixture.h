#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <boost/thread/thread.hpp>
#include <chrono>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "connections/connman.h"
#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "support/tempdir.h"
#include "util/args.h"
#include "util/scheduler.h"

// Waits for what other threads do. False when it has not come true in time.
template <typename Condition>
bool Eventually(Condition condition, std::chrono::seconds limit = std::chrono::seconds(60))
{
    const auto end = std::chrono::steady_clock::now() + limit;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}

// A connection of the test's own, without any manners.
class RawSocket
{
public:
    explicit RawSocket(const CService& to);
    explicit RawSocket(SOCKET s) : s(s) {}
    ~RawSocket() { Close(); }
    RawSocket(const RawSocket&) = delete;

    void Send(const std::string& bytes);
    // Exactly that many bytes, or fewer when the other side closes.
    std::string Receive(size_t count);
    bool IsClosed() { return Receive(1).empty(); }
    void Close();

private:
    SOCKET s;
};

// Listens on the loopback.
class Listener
{
public:
    Listener();
    ~Listener() { CloseSocket(s); }
    SOCKET Accept();

    CService service;

private:
    SOCKET s;
};

// The bytes of a message.
std::string Frame(const std::string& command, const std::string& payload);
// A free port of the loopback.
CService FreeService();

// Connection managers on the loopback of the regression-test network, with a handler that notes the
// messages to all of them.
class ConnectionTest : public testing::Test, public CNodeHandler
{
protected:
    ConnectionTest();
    ~ConnectionTest() override;

    static CConnman::Options DefaultOptions();
    // Listens on the given address, if there is one.
    std::unique_ptr<CConnman> StartManager(const CService& listen = CService(),
                                           CConnman::Options options = DefaultOptions(),
                                           bool fWhitelisted = false);
    std::string ReceivedPayload(CConnman& by, const std::string& command);
    static CNodeRef OnlyPeer(CConnman& connman);

    bool ProcessMessages(CNode* node, CConnman& connman, std::atomic<bool>& fInterrupt) override;
    bool SendMessages(CNode* node, CConnman& connman, std::atomic<bool>& fInterrupt) override;
    void InitializeNode(CNode* node, CConnman& connman) override;
    void FinalizeNode(NodeId id, bool& fUpdateConnectionTime) override;

    TemporaryDataDir dataDir;
    CScheduler scheduler;
    std::atomic<bool> fHandleMessages{true};
    std::function<void(CNode*, CConnman&)> onSendMessages;  // set before a manager starts
    std::atomic<int> nInitialized{0};
    std::atomic<int> nFinalized{0};
    std::mutex mutex;
    std::map<std::pair<CConnman*, std::string>, std::string> received;  // by command
};
